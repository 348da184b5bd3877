/** One interview held as a draft on the server, or the revision of a submitted one. */
import { type Href, useRouter } from 'expo-router';
import { type ReactNode, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { filesOnServer } from '../../interview/revision/revisionRules';
import { Button } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { Row } from '../../kit/phone/ui';
import { useWhoFormTheme } from '../../kit/theme/formTheme';
import { spacing, useTheme } from '../../kit/theme/theme';
import { questionnaireLocales, t } from '../../language/i18n';
import { useFormPackRevision } from '../../server/uiPacks';
import { lockedNames } from '../../store/drafts/prefill';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { Note, STICKY } from '../shell/pageParts';
import { LanguageMenu } from '../shell/UiLanguageSwitcher';
import { WebShell, type WebShellProps } from '../shell/WebShell';
import { bandClearanceCss, FORM_ELEMENT_ID, INTERVIEW_FORM_CSS, interviewUiTranslations } from './formSetup';
import { InterviewCaseStrip } from './InterviewCaseStrip';
import type { OpenInterview } from './interviewLoading';
import {
  AttachmentNotices,
  ConsentStep,
  RetryNotice,
  RevisionReasons,
  SavePrompt,
  TaggedNote,
  WelcomeCard,
} from './interviewPanels';
import { savedStatusText, unsavedRevisionText } from './interviewTexts';
import { type InterviewProps, useInterview } from './useInterview';
import { useInterviewOpening } from './useInterviewOpening';

export function InterviewScreen() {
  const { runtime, interview, ...page } = useInterviewOpening();
  const router = useRouter();
  if (interview.data) return <Interview interview={interview.data} {...page} />;
  const failed = runtime.error ? runtime : interview;
  const text = runtime.error ? `${t('interviewTitle')}: ${t('serverUnavailable')}` : interview.error?.text;
  return (
    <Page>
      {text ? (
        <>
          <RetryNotice text={text} onRetry={failed.reload} />
          <BackButton onPress={() => router.replace(page.returnRoute as Href)} />
        </>
      ) : (
        <Note>{t('loading')}</Note>
      )}
    </Page>
  );
}

function Page({ children, ...page }: WebShellProps) {
  return (
    <WebShell wide title={t('interviewTitle')} {...page}>
      <View style={sheet.page}>
        <ContextualHelpBanner screen="interview" />
        {children}
      </View>
    </WebShell>
  );
}

const BackButton = ({ onPress }: { onPress: () => void }) => (
  <Row>
    <Button size="sm" kind="secondary" label={t('backToCollection')} onPress={onPress} />
  </Row>
);

/** Stays in view, so that a failed save is seen from the last question too. Questions scroll to just below it. */
function TopBand({ children }: { children: ReactNode }) {
  const { ui } = useTheme();
  const [height, setHeight] = useState(0);
  return (
    <View
      onLayout={({ nativeEvent }) => setHeight(Math.ceil(nativeEvent.layout.height))}
      style={[STICKY, sheet.band, { backgroundColor: ui.page }]}
    >
      <style>{bandClearanceCss(height + spacing.xs)}</style>
      {children}
    </View>
  );
}

function Interview(props: InterviewProps) {
  const { bootstrap, detail, options, server } = props.interview;
  const page = useInterview(props);
  const { attachments, saving, consent, revision, language, summary, welcomeNote, dismissWelcome } = page;
  const { locale } = language;
  const errorLine = saving.error !== '' && <Notice tone="error">{saving.error}</Notice>;
  if (language.isForbidden) return <Page>{errorLine}</Page>;

  const locales = questionnaireLocales(options.available_locales);
  const menu = locales.length > 0 && (
    <LanguageMenu
      id="questionnaire-language"
      name={t('formLanguage')}
      languages={locales}
      current={locale}
      busy={saving.busy}
      onSelect={language.select}
    />
  );
  return (
    <Page title={t(server ? 'interviewTitle' : 'revisionTitle')} headerAction={menu || undefined}>
      <style>{INTERVIEW_FORM_CSS}</style>
      <TopBand>
        {consent.isRefused ? (
          <BackButton onPress={saving.leaveToCollection} />
        ) : (
          <InterviewCaseStrip
            showLiveSummary
            prefill={detail.draft.death_id || !server ? detail.prefill : undefined}
            uniqueId={detail.draft.unique_id}
            locationLabel={props.interview.location}
            saveStatus={server ? savedStatusText(saving.saved) : revision.isChanged ? t('saveStateUnsaved') : undefined}
            answers={summary}
            onBack={saving.leaveToCollection}
          />
        )}
        <SavePrompt saving={saving} loginUrl={bootstrap.links.login} />
        {errorLine}
        <AttachmentNotices attachments={attachments} />
      </TopBand>
      {!server && !props.bySupervisor && <RevisionReasons revision={revision} busy={saving.busy} />}
      {language.englishFallback && <Note>{t('questionnaireEnglishFallback')}</Note>}
      {props.interview.adopted && <TaggedNote testID="form-adopted-notice">{t('formDefinitionAdopted')}</TaggedNote>}
      {attachments.unavailable && (
        <TaggedNote testID="web-attachments-unavailable">{t('webAttachmentsUnavailable')}</TaggedNote>
      )}
      {consent.isAsking || consent.isRefused ? (
        <ConsentStep consent={consent} saving={saving} locale={locale} />
      ) : saving.overtaken ? null : welcomeNote ? (
        <WelcomeCard note={welcomeNote} onStart={dismissWelcome} />
      ) : (
        <Questionnaire interview={props.interview} page={page} />
      )}
      {consent.whoNo.dialog}
      {page.earlyEnd.dialog}
    </Page>
  );
}

function Questionnaire({ interview, page }: { interview: OpenInterview; page: ReturnType<typeof useInterview> }) {
  const { detail, draftId, runtime, server, store } = interview;
  const { attachments, isSubmitting, language, restored, revision, saving } = page;
  const theme = useWhoFormTheme();
  const packRevision = useFormPackRevision();
  const locked = useMemo(() => lockedNames(detail.prefill), [detail.prefill]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts change with the packs
  const uiTranslations = useMemo(() => {
    // The form's store holds a revision in memory only.
    const draftSaved = revision.isChanged ? unsavedRevisionText() : '';
    return interviewUiTranslations(runtime, server ? {} : { draftSaved, draftId: draftSaved });
  }, [runtime, packRevision, server, revision.isChanged]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: its text changes with the language
  const files = useMemo(
    () => (server ? attachments.platform : filesOnServer()),
    [server, attachments.platform, language.locale],
  );
  // Until it has read its draft the form looks like an empty interview, and saves nothing that is typed into it.
  const isReady = restored !== undefined && restored !== 'error';
  return (
    <>
      {!restored && <Note>{t('loading')}</Note>}
      {restored === 'error' && (
        <Row>
          <Button kind="secondary" label={t('retry')} onPress={page.retryRestore} />
        </Row>
      )}
      <div
        id={FORM_ELEMENT_ID}
        inert={isSubmitting}
        style={{ minWidth: 0, visibility: isReady ? undefined : 'hidden', opacity: isSubmitting ? 0.6 : undefined }}
      >
        <runtime.WhoVaForm
          key={page.formKey}
          theme={theme}
          instrument={language.instrument}
          locale={language.locale}
          showEnglish={language.locale !== 'en'}
          uiTranslations={uiTranslations}
          draftId={draftId}
          draftStore={store}
          autoSaveDraftIntervalMs={saving.sessionEnded || saving.saveHeld ? false : undefined}
          lockedQuestionNames={locked}
          platform={files}
          {...page.formProps}
        />
      </div>
    </>
  );
}

const sheet = StyleSheet.create({
  page: { gap: spacing.xs },
  band: { gap: spacing.xxs },
});
