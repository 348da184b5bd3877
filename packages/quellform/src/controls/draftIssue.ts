import { useEffect } from 'react';
import type { ValidationIssue } from '../engine/types';
import type { ControlProps } from './host';
import { halfEntries } from './pendingAnswers';

/** Reports what is wrong with an unfinished entry; the problem goes when the control goes. */
export const useDraftIssue = ({ question, onDraftIssue }: Pick<ControlProps, 'question' | 'onDraftIssue'>) => {
  const { name } = question;
  useEffect(() => () => onDraftIssue?.(name), [name, onDraftIssue]);
  return (issue?: ValidationIssue) => (issue ? onDraftIssue?.(name, issue) : onDraftIssue?.(name));
};

/** Keeps the interviewer from going on past an entry that is half done; without a message it is not. */
export const useHalfEntry = (question: string, message: string | undefined) => {
  useEffect(() => {
    if (message === undefined) return;
    halfEntries.set(question, { question, code: 'type', message });
    return () => void halfEntries.delete(question);
  }, [question, message]);
};
