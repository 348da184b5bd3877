import { updateNoticeInventory } from '../scripts/notices.js';

export default () => void updateNoticeInventory();
