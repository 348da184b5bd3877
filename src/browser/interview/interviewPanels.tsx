/** The prompts and panels that stand above the questionnaire, or in its place. */
import { type ReactNode, useEffect, useRef } from 'react';
import { type HostInstance, StyleSheet, Text, View } from 'react-native';
import { ConfirmRefusal } from '../../interview/consent/ConfirmRefusal';
import { RespondentConsentPanel } from '../../interview/consent/consentPanels';
import { RefusalPanel } from '../../interview/consent/RefusalPanel';
import { welcomeMessage } from '../../interview/loading/intakeNote';
import { heading } from '../../kit/accessibility';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { MenuChoiceRow } from '../../kit/choices';
import { Button } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import type { InterviewAttachments } from '../attachments/useInterviewAttachments';
import { Headline, Note } from '../shell/pageParts';
import { OwnSignInPrompt } from '../shell/SessionNotice';
import { draftChangeText } from './interviewTexts';
import type { DraftConsent } from './useDraftConsent';
import type { DraftSaving } from './useDraftSaving';
import type { RevisionSending } from './useRevisionSending';

/** Asked in the interview's language, whatever the texts of the app. */
const GRANT_TEXTS = {
  en: {
    title: 'Confirm consent',
    message: 'Has the respondent now agreed to the interview? Removed answers will not be restored.',
    confirmLabel: 'Yes, consent granted',
  },
  hi: {
    title: 'सहमति की पुष्टि करें',
    message: 'क्या उत्तरदाता ने अब साक्षात्कार के लिए सहमति दी है? हटाए गए उत्तर वापस नहीं आएंगे।',
    confirmLabel: 'हाँ, सहमति दी',
  },
};

const Prompt = ({ testID, text, children }: { testID: string; text: string; children: ReactNode }) => (
  <Notice tone="warning" testID={testID} action={<Row>{children}</Row>}>
    {text}
  </Notice>
);

/** The decision that the draft store needs of the user, if any. */
export function SavePrompt({ saving, loginUrl }: { saving: DraftSaving; loginUrl: string }) {
  const { busy, staleChange } = saving;
  if (saving.sessionEnded) {
    return (
      <Prompt testID="session-ended-prompt" text={t('sessionEndedKept')}>
        <OwnSignInPrompt />
        <Button size="sm" label={t('signInAgainAction')} onPress={() => window.open(loginUrl, '_blank', 'noopener')} />
        <Button size="sm" kind="secondary" label={t('sessionEndedResume')} loading={busy} onPress={saving.resume} />
      </Prompt>
    );
  }
  if (staleChange) {
    const choice = staleChange.refusal ? 'staleRefusalKeep' : saving.overtaken ? 'staleChoiceKept' : 'staleChoiceHeld';
    return (
      <Prompt testID="stale-choice-prompt" text={`${draftChangeText(staleChange)}\n${t(choice)}`}>
        <Button size="sm" kind="secondary" label={t('staleKeepNewer')} disabled={busy} onPress={saving.keepNewer} />
        {!staleChange.refusal && (
          <Button size="sm" kind="secondary" label={t('staleUseMine')} loading={busy} onPress={saving.keepMine} />
        )}
      </Prompt>
    );
  }
  return (
    saving.saveHeld && (
      <Prompt testID="save-held-prompt" text={t('saveHeldKept')}>
        <Button size="sm" kind="secondary" label={t('saveHeldRetry')} loading={busy} onPress={saving.retrySave} />
      </Prompt>
    )
  );
}

export function TaggedNote({ testID, children }: { testID?: string; children: string }) {
  return (
    <Text testID={testID} aria-live="polite" style={useUiStyles().muted}>
      {children}
    </Text>
  );
}

export function AttachmentNotices({ attachments }: { attachments: InterviewAttachments }) {
  const { status, notices, held } = attachments;
  return (
    <>
      {status !== '' && <TaggedNote testID="web-attachments-status">{status}</TaggedNote>}
      {notices.length > 0 && (
        <Prompt testID="web-attachments-notices" text={notices.join('\n')}>
          <Button size="sm" kind="secondary" label={t('dismiss')} onPress={attachments.dismissNotices} />
        </Prompt>
      )}
      {held.map(({ id, text }) => (
        <Prompt key={id} testID="web-attachment-held" text={text}>
          <Button
            size="sm"
            kind="secondary"
            label={t('webAttachmentDelete')}
            onPress={() => attachments.deleteHeld(id)}
          />
        </Prompt>
      ))}
    </>
  );
}

export function RevisionReasons({ revision, busy }: { revision: RevisionSending; busy: boolean }) {
  const { timesAsked } = revision;
  const chosen = revision.reasons.find(({ code }) => code === revision.reason);
  const list = useRef<HostInstance & Partial<Pick<Element, 'scrollIntoView'>>>(null);
  // "Complete" is pressed far below.
  useEffect(() => {
    if (timesAsked > 0) list.current?.scrollIntoView?.({ block: 'center' });
  }, [timesAsked]);
  return (
    <Card>
      <Headline>{t('revisionReason')}</Headline>
      <View ref={list} role="radiogroup" aria-label={t('revisionReason')}>
        {revision.reasons.map(({ code, label }) => (
          <MenuChoiceRow
            key={code}
            label={t(label)}
            selected={code === revision.reason}
            disabled={busy || revision.isPending}
            onPress={() => revision.chooseReason(code)}
          />
        ))}
      </View>
      {chosen && <Note>{t(chosen.message)}</Note>}
      {revision.isPending && (
        <Row>
          <Button kind="secondary" label={t('revisionRetry')} loading={busy} onPress={revision.retry} />
        </Row>
      )}
      {revision.wasDropped && <Note>{t('revisionNewSnapshot')}</Note>}
    </Card>
  );
}

/** Asks for consent, or records what a refusal leaves. */
export function ConsentStep({
  consent,
  saving,
  locale,
}: {
  consent: DraftConsent;
  saving: DraftSaving;
  locale: string;
}) {
  if (!consent.status) {
    return consent.loadError ? (
      <RetryNotice text={consent.loadError} onRetry={consent.reload} />
    ) : (
      <Note>{t('loading')}</Note>
    );
  }
  return (
    <Card style={sheet.reading}>
      {consent.isAsking ? (
        <RespondentConsentPanel
          // What was agreed to of another notice isn't ticked on this one.
          key={[locale, ...(consent.config?.notice_versions ?? []).map((notice) => notice.notice_version_id)].join()}
          config={consent.config}
          language={locale}
          clientDraftId={consent.status.client_draft_id ?? null}
          busy={saving.busy}
          onDecision={consent.decide}
        />
      ) : (
        <RefusalPanel
          locale={locale}
          age={consent.refusalAge}
          sex={consent.refusalSex}
          busy={saving.busy}
          onAge={consent.setRefusalAge}
          onSex={consent.setRefusalSex}
          onSave={consent.onSave}
          onChangeConsent={consent.onChangeConsent}
          onNew={saving.leaveToCollection}
        />
      )}
      {consent.unconfirmed && <ConfirmRefusal {...consent.unconfirmed} />}
      {consent.confirmWhoGrant && (
        <ConfirmDialog
          {...GRANT_TEXTS[locale.startsWith('hi') ? 'hi' : 'en']}
          confirmDisabled={saving.busy}
          onConfirm={consent.grantWhoConsent}
          onCancel={() => consent.setConfirmWhoGrant(false)}
        />
      )}
    </Card>
  );
}

export const RetryNotice = ({ text, onRetry }: { text: string; onRetry: () => void }) => (
  <Notice
    tone="error"
    action={
      <Row>
        <Button size="sm" kind="secondary" label={t('retry')} onPress={onRetry} />
      </Row>
    }
  >
    {text}
  </Notice>
);

export function WelcomeCard({ note, onStart }: { note: string; onStart: () => void }) {
  const styles = useUiStyles();
  return (
    <Card testID="interview-welcome-card" style={sheet.reading}>
      <Text testID="interview-welcome-title" {...heading(2)} style={styles.headline}>
        {t('beforeYouBegin')}
      </Text>
      <Text testID="interview-welcome-note" style={styles.text}>
        {welcomeMessage(note, t('beforeYouBegin'))}
      </Text>
      <Button testID="interview-welcome-start" label={t('startQuestionnaire')} onPress={onStart} />
    </Card>
  );
}

const sheet = StyleSheet.create({ reading: { width: '100%', maxWidth: 768, alignSelf: 'center' } });
