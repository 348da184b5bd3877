/** Carries one host's elements to everything that its form renders. */
import { type ComponentType, createContext, useContext } from 'react';
import type { QuestionControlElement } from '../controls/types';
import type { RichTextProps } from './richText';
import type { FormHost } from './types';

export interface FormElements extends FormHost {
  RichText: ComponentType<RichTextProps>;
  /** Draws the control that a question asks for. */
  Control: QuestionControlElement;
  /** Questions whose long instruction has been shown in full once; it starts folded from then on. */
  seenLongPrompts: Set<string>;
  /** By draft, the question that was last worked on: another language or a lock takes the form off the screen. */
  atWork: Map<string, string>;
}

export const FormElementsContext = createContext<FormElements | undefined>(undefined);

export const useElements = (): FormElements => {
  const elements = useContext(FormElementsContext);
  if (!elements) throw new Error('A part of the questionnaire form was drawn outside it');
  return elements;
};
