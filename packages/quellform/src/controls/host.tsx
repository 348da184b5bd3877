/** Carries one host's elements to the controls that it renders. */
import { type ComponentType, createContext, useContext } from 'react';
import { ENGLISH_UI_MESSAGES, type UiMessages } from '../engine/messages';
import type { PlatformServices } from '../platformServices';
import type { QuestionControlElement, QuestionControlPrimitives, QuestionControlProps } from './types';

/** What a control is rendered with: everything that it was given, and always messages. */
export interface ControlProps extends QuestionControlProps {
  messages: UiMessages;
}

const HostContext = createContext<QuestionControlPrimitives | undefined>(undefined);

export const useHost = (): QuestionControlPrimitives => {
  const host = useContext(HostContext);
  if (!host) throw new Error('A question control was drawn without its host');
  return host;
};

/** The host's services, each replaced by the form's where the form gives one. */
export const useServices = (platform: PlatformServices | undefined): PlatformServices => ({
  ...useHost().platform,
  ...platform,
});

export const bindToHost = (
  host: QuestionControlPrimitives,
  name: string,
  Control: ComponentType<ControlProps>,
): QuestionControlElement => {
  const Bound = (props: QuestionControlProps) => (
    <HostContext value={host}>
      <Control {...props} messages={props.messages ?? ENGLISH_UI_MESSAGES} />
    </HostContext>
  );
  Bound.displayName = name;
  return Bound;
};
