import { Children, type ReactNode } from 'react';

/** Whether the children are nothing but text, which the phone only renders inside a text view. */
export const isText = (children: ReactNode): boolean => {
  const parts = Children.toArray(children);
  return parts.length > 0 && parts.every((part) => typeof part === 'string' || typeof part === 'number');
};
