/** What stands in the place of the questionnaire: messages, the consent notice, a refusal, a draft that can only be read. */
import { useState } from 'react';
import { Text } from 'react-native';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { Button } from '../kit/phone/phoneControls';
import { Notice } from '../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { useBackWithin } from '../kit/useBackWithin';
import { t, translate } from '../language/i18n';
import type { ConsentEnvelope } from '../model/consent';
import type { AnswerValue } from '../model/draft';
import { ConfirmRefusal } from './consent/ConfirmRefusal';
import { RespondentConsentPanel } from './consent/consentPanels';
import { RefusalPanel } from './consent/RefusalPanel';
import type { InterviewConsent } from './consent/useInterviewConsent';
import type { LoadedInterview } from './loading/loadedInterview';

/** Some texts speak the interview's language: its built-in translations are English and Hindi. */
export const inInterviewLanguage = (locale: string, key: string): string =>
  translate(locale.startsWith('hi') ? 'hi' : 'en', key);

interface MessageViewProps {
  message: string;
  title?: string | undefined;
  action?: { label: string; onPress: () => void } | undefined;
  onCancel: () => void;
}

export function MessageView({ message, title = t('appName'), action, onCancel }: MessageViewProps) {
  return (
    <Screen title={title}>
      <Notice tone="error">{message}</Notice>
      {action && <Button {...action} />}
      <Button kind="secondary" label={t('cancel')} onPress={onCancel} />
    </Screen>
  );
}

function answerText(value: AnswerValue): string {
  if (Array.isArray(value)) return value.join(', ');
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '');
}

export function ReadOnlyView({ interview, onCancel }: { interview: LoadedInterview; onCancel: () => void }) {
  const styles = useUiStyles();
  const { questions } = interview.definition.instrument;
  const labels = new Map(questions.map(({ name, label }) => [name, label.en]));
  return (
    <Screen title={t('standaloneDraftReadOnlyTitle')}>
      <Notice tone="warning">{t('standaloneDraftReadOnly')}</Notice>
      {Object.entries(interview.readOnlyData ?? {}).map(([name, value]) => (
        <Text key={name} selectable style={styles.text}>
          {`${labels.get(name) || name}: ${answerText(value)}`}
        </Text>
      ))}
      <Button kind="secondary" label={t('cancel')} onPress={onCancel} />
    </Screen>
  );
}

interface ConsentViewProps {
  consent: InterviewConsent;
  draftId: string;
  locale: string;
  onLeave: () => void;
}

export function ConsentView({ consent, draftId, locale, onLeave }: ConsentViewProps) {
  const { respondent } = consent;
  const isFirst = !respondent.changingConsent;
  const keepDecision = () => respondent.setChangingConsent(false);
  const { state } = consent;
  const wouldErase = isFirst ? state.kind === 'ask' && state.hasBegun : !consent.isRefused;
  /** Waits for the respondent to be sure. */
  const [refusal, setRefusal] = useState<ConsentEnvelope>();
  useBackWithin(isFirst ? undefined : () => consent.busy || keepDecision());
  return (
    <Screen title={t('consentHeading')}>
      <RespondentConsentPanel
        config={consent.config}
        language={locale}
        clientDraftId={draftId}
        hasHeading={false}
        busy={consent.busy}
        onDecision={(envelope) => {
          if (envelope.decision === 'refused' && wouldErase) setRefusal(envelope);
          else void consent.recordConsent(envelope);
        }}
      />
      <Button kind="secondary" label={t('cancel')} disabled={consent.busy} onPress={isFirst ? onLeave : keepDecision} />
      {refusal && (
        <ConfirmRefusal
          onConfirm={() => {
            setRefusal(undefined);
            void consent.recordConsent(refusal);
          }}
          onCancel={() => setRefusal(undefined)}
        />
      )}
    </Screen>
  );
}

export function RefusalView({ consent, locale, onLeave }: Omit<ConsentViewProps, 'draftId'>) {
  const { respondent, refusal } = consent;
  return (
    <Screen title={t('appName')}>
      {consent.refusalFetched && <Notice tone="warning">{inInterviewLanguage(locale, 'refusalFetched')}</Notice>}
      <RefusalPanel
        locale={locale}
        busy={consent.busy}
        age={respondent.refusalAge}
        sex={respondent.refusalSex}
        onAge={respondent.setRefusalAge}
        onSex={respondent.setRefusalSex}
        onSave={() => void refusal.onSave()}
        onChangeConsent={() => void refusal.onChangeConsent()}
        onNew={onLeave}
      />
      {respondent.confirmWhoGrant && (
        <ConfirmDialog
          title={inInterviewLanguage(locale, 'grantConsentTitle')}
          message={inInterviewLanguage(locale, 'grantConsentMessage')}
          confirmLabel={inInterviewLanguage(locale, 'grantConsentAction')}
          onConfirm={() => void consent.grantWhoConsent()}
          onCancel={() => respondent.setConfirmWhoGrant(false)}
        />
      )}
    </Screen>
  );
}
