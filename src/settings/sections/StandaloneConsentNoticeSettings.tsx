/** Edits the notices that a standalone interviewer reads out. Consent given before keeps the text that it was given to. */
import { Fragment, useEffect, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { heading } from '../../kit/accessibility';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Button, ErrorText, FieldHint, TextField } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { useAction } from '../../kit/useAction';
import { useLeaveGuard } from '../../kit/useLeaveGuard';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import {
  loadStandaloneNoticeSettings,
  MAX_STANDALONE_NOTICE_LENGTH,
  STANDALONE_NOTICE_LANGUAGES,
  type StandaloneNoticeSettings,
  saveStandaloneNoticeSettings,
  validStandaloneNoticeText,
} from '../../standalone/consentNotices';
import { anyUnlocked } from '../../store/db/interviewerDb';

const HEADINGS = { en: 'standaloneConsentNoticeEnglish', hi: 'standaloneConsentNoticeHindi' };

/** What was typed and not saved outlives a lock, as after a phone call of a minute. Leaving the settings asks, and drops it. */
let unsaved: Partial<StandaloneNoticeSettings> = {};

/**
 * The fields show the saved texts with `edits` laid over them. `edits` starts from the module's
 * `unsaved`, so a new mount continues where the typing stopped.
 */
export function StandaloneConsentNoticeSettings() {
  const styles = useUiStyles();
  const { activity } = useAppState();
  const { data: saved, error, update } = useLoad([], loadStandaloneNoticeSettings);
  const [edits, setEdits] = useState(unsaved);
  const [justSaved, setJustSaved] = useState(false);
  const { busy, message, setMessage, attempt } = useAction();
  useEffect(
    () => () => {
      // Runs on unmount. If an account is still unlocked, the user has left the screen and the
      // draft is dropped. After a lock none is unlocked, so the draft waits for the next mount.
      if (anyUnlocked()) unsaved = {};
    },
    [],
  );
  // Compares the texts, not whether an edit exists: typing a letter and deleting it again counts
  // as unchanged.
  const changed = STANDALONE_NOTICE_LANGUAGES.some(
    (language) => (edits[language] ?? saved?.[language]) !== saved?.[language],
  );
  const { handler, holds } = useLeaveGuard(true);
  const [leaving, setLeaving] = useState<{ proceed: () => void }>();
  // The guard reads these refs later, so they are refreshed whenever `changed` differs; otherwise
  // it would decide on an old value. With no account unlocked `holds` answers false, so a lock is
  // not held up by the question.
  useEffect(() => {
    holds.current = () => changed && anyUnlocked();
    // `proceed` is wrapped in an object because a React state setter would call a bare function as
    // an updater instead of storing it.
    handler.current = (proceed) => setLeaving({ proceed });
  }, [handler, holds, changed]);
  // The early returns stand after the hooks, which React needs to run in the same order on each
  // render.
  if (error) return <ErrorText text={t('standaloneConsentNoticeLoadError')} />;
  if (!saved) return <FieldHint>{t('standaloneConsentNoticeLoading')}</FieldHint>;

  const texts = { ...saved, ...edits };
  const allValid = STANDALONE_NOTICE_LANGUAGES.every((language) => validStandaloneNoticeText(texts[language]));

  function edit(language: keyof typeof HEADINGS, text: string): void {
    activity(); // Typing is no touch.
    // The module variable and the state receive the same object. `save` relies on that identity,
    // so they must be set together.
    unsaved = { ...unsaved, [language]: text };
    setEdits(unsaved);
    setJustSaved(false);
    setMessage('');
  }

  async function save(): Promise<void> {
    await saveStandaloneNoticeSettings(texts);
    // `edits` is the object from the render in which the save was pressed. Typing during the save
    // puts a new object in `unsaved`, the comparison fails and the newer draft is kept: with "A"
    // being saved and "AB" typed meanwhile, "AB" survives.
    if (unsaved === edits) unsaved = {};
    // Makes the saved texts the new basis without another load. `changed` then turns false and the
    // "saved" hint can show, unless something was typed in the meantime.
    update(() => texts);
    setJustSaved(true);
  }

  return (
    <>
      <FieldHint>{t('standaloneConsentNoticeIntro')}</FieldHint>
      {STANDALONE_NOTICE_LANGUAGES.map((language) => (
        <Fragment key={language}>
          <Text {...heading(3)} style={styles.headline}>
            {t(HEADINGS[language])}
          </Text>
          <TextField
            onCard
            multiline
            accessibilityLabel={t(HEADINGS[language])}
            maxLength={MAX_STANDALONE_NOTICE_LENGTH}
            style={sheet.notice}
            value={texts[language]}
            onChangeText={(text) => edit(language, text)}
          />
        </Fragment>
      ))}
      {changed && <FieldHint>{t('leaveBody')}</FieldHint>}
      {!allValid && <ErrorText text={t('standaloneConsentNoticeInvalid')} />}
      <Button
        label={t('standaloneConsentNoticeSave')}
        disabled={!changed || !allValid}
        loading={busy}
        onPress={() => void attempt(save, () => t('standaloneConsentNoticeSaveError'))}
      />
      {justSaved && !changed && <FieldHint>{t('standaloneConsentNoticeSaved')}</FieldHint>}
      <ErrorText text={message} />
      {leaving && (
        <ConfirmDialog
          destructive
          title={t('leaveTitle')}
          message={t('leaveBody')}
          confirmLabel={t('leaveWithoutSaving')}
          cancelLabel={t('leaveStay')}
          onConfirm={leaving.proceed}
          onCancel={() => setLeaving(undefined)}
        />
      )}
    </>
  );
}

const sheet = StyleSheet.create({ notice: { height: 220, paddingVertical: 8, textAlignVertical: 'top' } });
