import { Notice } from '../kit/phone/phoneLists';

/** The message of the last failure, if there is one. */
export const ErrorNotice = ({ text }: { text: string }) => (text ? <Notice tone="error">{text}</Notice> : null);
