/** Carries one host's elements to the controls that it draws. */
import { createContext, useContext } from 'react';
import type { PlatformServices } from '../platformServices';
import type { QuestionControlElement, QuestionControlPrimitives, QuestionControlProps } from './types';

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
  Control: QuestionControlElement,
): QuestionControlElement => {
  const Bound = (props: QuestionControlProps) => (
    <HostContext value={host}>
      <Control {...props} />
    </HostContext>
  );
  Bound.displayName = name;
  return Bound;
};
