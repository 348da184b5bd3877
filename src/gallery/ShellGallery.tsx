/** The shell's sheets, toasts and list states, with the app's own texts, to be looked at. */
import { useState } from 'react';
import { BottomSheet, SheetRow } from '../kit/phone/BottomSheet';
import { IosDatePickerHost, requestIosDate } from '../kit/phone/iosDate';
import { Button } from '../kit/phone/phoneControls';
import { Card, Notice } from '../kit/phone/phoneLists';
import { OfflineNotice, SkeletonCards, StateView } from '../kit/phone/stateViews';
import { Row, Screen } from '../kit/phone/ui';
import { ToastProvider, useToast } from '../kit/toasts';
import { t, type UiLanguage } from '../language/i18n';
import { LanguageRow, LanguageSheet } from '../shell/sheets/LanguageSheet';

/**
 * Fills in what the samples have in common. The language tag is the code with the region added, so
 * 'hi' becomes 'hi-IN'; reviewed counts as 1 unless it is given.
 */
const language = (code: string, label: string, reviewed = 1): UiLanguage => ({
  code,
  label,
  language: `${code}-IN`,
  direction: 'ltr',
  reviewed,
  bundled: true,
});
/**
 * The order matters: the first LanguageRow takes slice(0, 2), which is just the two entries with
 * reviewed at 1. The second row and the sheet get all four, including those at 0.4 and 0.2.
 */
const LANGUAGES = [
  language('en', 'English'),
  language('hi', 'हिन्दी'),
  language('mr', 'मराठी', 0.4),
  language('bn', 'বাংলা', 0.2),
];

/**
 * Sheets is a component of its own because it calls useToast, which needs the provider above it.
 * The date picker's host is mounted beside it for requestIosDate.
 */
export function ShellGallery() {
  return (
    <ToastProvider>
      <Sheets />
      <IosDatePickerHost />
    </ToastProvider>
  );
}

function Sheets() {
  const toast = useToast();
  // One value for three sheets, so opening one closes another. The sheets stay in the tree and are
  // shown through visible.
  const [sheet, setSheet] = useState<'own' | 'full' | 'language' | null>(null);
  // Shared by both language rows and the language sheet: a choice made in one shows in the others.
  const [code, setCode] = useState('en');
  const [date, setDate] = useState('1977-02-28');
  // Also the handler of the toast's action and of the links in the error state, where it changes
  // nothing if no sheet is open.
  const close = () => setSheet(null);
  // When the picker gives back no date, the one from before the request is kept, so the button's
  // label never becomes empty that way.
  const askForDate = async () => setDate((await requestIosDate(date)) ?? date);
  return (
    <Screen title={t('worklistTitle')}>
      <Row>
        <Button size="sm" label={t('settingsAccount')} onPress={() => setSheet('own')} />
        <Button size="sm" label={t('chooseUnit')} onPress={() => setSheet('full')} />
        <Button size="sm" label={t('settingsLanguage')} onPress={() => setSheet('language')} />
        <Button size="sm" label={date} onPress={() => void askForDate()} />
      </Row>
      <Row>
        <Button
          size="sm"
          kind="secondary"
          label={t('sendNow')}
          onPress={() => {
            // Two toasts from one press show how a second is handled while the first has just
            // appeared. The line break in the first tests a text of two lines.
            toast.show({ kind: 'error', text: `${t('registerSaveFailed')}\nRef: HTTP 500 · 09:05Z · v0.3.31` });
            toast.show({ kind: 'success', text: t('syncResult', { sent: 3, failed: 0, remaining: 0 }) });
          }}
        />
        <Button
          size="sm"
          kind="secondary"
          label={t('settingsAbout')}
          onPress={() =>
            toast.show({
              kind: 'info',
              text: t('enrolCheckServer'),
              action: { label: t('viewDetails'), onPress: close },
            })
          }
        />
      </Row>
      <Card grouped>
        <LanguageRow label={t('appLanguage')} languages={LANGUAGES.slice(0, 2)} value={code} onChoose={setCode} />
        <LanguageRow label={t('appLanguage')} languages={LANGUAGES} value={code} onChoose={setCode} />
      </Card>
      <OfflineNotice />
      <StateView title={t('stateEmptyTitle')} hint={t('stateEmptyHint')} />
      <StateView
        kind="error"
        title={t('stateErrorTitle')}
        hint={t('settingsLoadFailed')}
        actionLabel={t('demoTryAgain')}
        onAction={close}
        links={[
          { label: t('settings'), onPress: close },
          { label: t('settingsHelp'), onPress: close },
        ]}
      />
      <SkeletonCards count={2} />
      <BottomSheet visible={sheet === 'own'} title={t('settingsAccount')} onClose={close}>
        <SheetRow label={t('settings')} detail={t('highContrastNote')} onPress={close} />
        <SheetRow busy label={t('sendNow')} />
        <SheetRow disabled label={t('profileAccessTitle')} />
        <SheetRow tone="danger" label={t('profileDelete')} onPress={close} />
      </BottomSheet>
      <BottomSheet full cards visible={sheet === 'full'} title={t('chooseUnit')} onClose={close}>
        <Notice>{t('locationHelp')}</Notice>
      </BottomSheet>
      <LanguageSheet
        visible={sheet === 'language'}
        title={t('settingsLanguage')}
        languages={LANGUAGES}
        value={code}
        onChoose={setCode}
        onClose={close}
      />
    </Screen>
  );
}
