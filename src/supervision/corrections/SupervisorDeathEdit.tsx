/** A supervisor corrects the registration of a reported death; only what changed is sent. */
import { FormThemeContext } from '@corvelle/quellform/surface';
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { type LayoutChangeEvent, type ScrollViewInstance, Text, View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { RedirectHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { NativeLocationCapture } from '../../cases/fields/LocationCapture';
import {
  DeceasedCard,
  Entries,
  IdentifiersCard,
  InformantSection,
  NotesCard,
} from '../../cases/registration/RegisterCards';
import type { FormProps } from '../../cases/registration/RegisterFields';
import { PLACE_FIELDS } from '../../cases/registration/registrationFields';
import { useFormOff, usePiece } from '../../cases/registration/useRegistration';
import { Button } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useWhoFormTheme } from '../../kit/theme/formTheme';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import { useStore } from '../../lib/createStore';
import { useStableCallback } from '../../lib/useStableCallback';
import type { AccountRecord } from '../../model/account';
import { goBack } from '../../shell/goBack';
import { routeParam } from '../../shell/navigation';
import { createDeathEdit } from './deathEdit';

export function SupervisorDeathEdit() {
  const params = useLocalSearchParams();
  const account = useAccount(routeParam(params, 'userId'));
  const deathId = routeParam(params, 'deathId');
  if (!account || !deathId) return <RedirectHome />;
  return <DeathEditForm key={`${account.user_id}|${deathId}`} {...{ account, deathId }} />;
}

interface DeathEditProps {
  account: AccountRecord;
  deathId: string;
}

function useDeathEdit({ account, deathId }: DeathEditProps) {
  const { holdRefresh } = useAppState();
  const router = useRouter();
  const { show } = useToast();
  const scroll = useRef<ScrollViewInstance>(null);
  const tops = useRef({ identifiers: 0, informant: 0 });

  const leave = useStableCallback((said?: string) => {
    if (said) show({ kind: 'success', text: said });
    // The user may have left while the request was under way.
    if (scroll.current) goBack(router, account);
  });
  const [edit] = useState(() => {
    const showCard = (card: keyof typeof tops.current) => () =>
      setTimeout(() => scroll.current?.scrollTo({ y: tops.current[card], animated: false }));
    return createDeathEdit(account.user_id, deathId, {
      leave,
      showMessage: () => setTimeout(() => scroll.current?.scrollToEnd({ animated: true })),
      showInformant: showCard('informant'),
      showIdentifiers: showCard('identifiers'),
    });
  });
  useEffect(() => void edit.load(), [edit]);
  useEffect(holdRefresh, [holdRefresh]);

  const measure = (card: keyof typeof tops.current) => (event: LayoutChangeEvent) => {
    tops.current[card] = event.nativeEvent.layout.y;
  };
  return { ...edit, scroll, leave, measure };
}

function DeathEditForm(props: DeathEditProps) {
  const styles = useUiStyles();
  const theme = useWhoFormTheme();
  const { form, warnings, scroll, leave, measure } = useDeathEdit(props);
  const warned = useStore(warnings);
  const ready = usePiece(form, (state) => state.ready);
  const opening = usePiece(form, (state) => state.opening);
  const message = usePiece(form, (state) => state.message);
  const saving = usePiece(form, (state) => state.saving);
  const locked = usePiece(form, (state) => state.readOnly);
  const title = t('supervisionEditDeath');

  if (!ready) {
    return (
      <Screen title={title} scrollRef={scroll}>
        {opening ? <Notice tone="error">{opening}</Notice> : <Text style={styles.muted}>{t('loading')}</Text>}
      </Screen>
    );
  }
  const footer = !locked && <Button label={t('save')} loading={saving} onPress={() => void form.actions.save()} />;
  return (
    <Screen title={title} scrollRef={scroll} footer={footer}>
      <FormThemeContext value={theme}>
        <DeceasedCard form={form} />
        <PlaceCard form={form} />
        <View onLayout={measure('identifiers')}>
          <IdentifiersCard form={form} warnings={warned} onContinue={() => leave()} onEdit={() => warnings.set({})} />
        </View>
        <View onLayout={measure('informant')}>
          <InformantSection form={form} />
        </View>
        <NotesCard form={form} />
        {message !== '' && <Notice tone="error">{message}</Notice>}
      </FormThemeContext>
    </Screen>
  );
}

/** Without the site, which a correction cannot change. */
const PlaceCard = ({ form }: FormProps) => (
  <Card label={t('registerSectionPlace')}>
    <Entries form={form} names={PLACE_FIELDS} />
    <NativeLocationCapture
      value={usePiece(form, (state) => state.location)}
      disabled={useFormOff(form)}
      onChange={(location) => form.session.edit({ location })}
    />
  </Card>
);
