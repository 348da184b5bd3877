// What the browser front end does before its first page.
import { guardHistorySteps } from '../browser/shell/historySteps';

guardHistorySteps();
