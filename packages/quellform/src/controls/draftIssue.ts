import { useEffect } from 'react';
import type { ValidationIssue } from '../engine/types';
import type { ControlProps } from './host';

/** Reports what is wrong with an unfinished entry; the problem goes when the control goes. */
export const useDraftIssue = ({ question, onDraftIssue }: Pick<ControlProps, 'question' | 'onDraftIssue'>) => {
  const { name } = question;
  useEffect(() => () => onDraftIssue?.(name), [name, onDraftIssue]);
  return (issue?: ValidationIssue) => (issue ? onDraftIssue?.(name, issue) : onDraftIssue?.(name));
};
