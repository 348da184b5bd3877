import type { ComponentType } from 'react';
import { t } from '../../language/i18n';
import { useAppState } from '../session/appState';
import { TrainingScope } from '../session/TrainingScope';
import { Paragraph } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';

export function TrainingNone() {
  // Renders again when the language changes.
  useAppState();
  return (
    <WebShell title={t('trainingTitle')}>
      <Paragraph>{t('trainingNone')}</Paragraph>
    </WebShell>
  );
}

/** The same page, working on the training project. */
export const inTraining = (Page: ComponentType) => () => (
  <TrainingScope fallback={<TrainingNone />}>
    <Page />
  </TrainingScope>
);
