import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { WorkspaceTransport } from '../coding/workspaceApi';
import { heading } from '../kit/accessibility';
import { Checkbox } from '../kit/choices';
import { errorText } from '../kit/errorText';
import { ModalWindow } from '../kit/ModalWindow';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Row, useUiStyles } from '../kit/phone/ui';
import { useAction } from '../kit/useAction';
import { t } from '../language/i18n';
import { useLoad } from '../lib/useLoad';
import { getCodingLanguageChoices, type LanguageChoice, saveCodingLanguages } from './codingLanguages';

export interface CodingLanguagesModalProps {
  request: WorkspaceTransport;
  onClose: () => void;
  onSaved: () => void;
}

const labelOf = ({ code, name }: LanguageChoice) =>
  name.toLowerCase() === code.toLowerCase() ? name : `${name} (${code})`;

export function CodingLanguagesModal({ request, onClose, onSaved }: CodingLanguagesModalProps) {
  const styles = useUiStyles();
  const insets = useSafeAreaInsets();
  const saving = useAction();
  const { data: choices, error } = useLoad([request], () => getCodingLanguageChoices(request), { errorText });
  const [ticked, setTicked] = useState<string[]>();
  const offered = choices?.available.map(({ code }) => code) ?? [];
  const selection = (ticked ?? choices?.mine ?? []).filter((code) => offered.includes(code));
  const tick = (code: string, isOn: boolean) =>
    setTicked(offered.filter((other) => (other === code ? isOn : selection.includes(other))));
  const save = () =>
    saving.attempt(async () => {
      await saveCodingLanguages(request, selection);
      onSaved();
    });

  return (
    <ModalWindow label={t('codingLanguagesTitle')} onClose={onClose} animation="slide">
      <View style={[styles.safe, { paddingTop: insets.top, paddingBottom: insets.bottom }]}>
        <View style={styles.body}>
          <Text {...heading(1)} style={styles.title}>
            {t('codingLanguagesTitle')}
          </Text>
          <ErrorText text={error?.text ?? saving.message} />
          {!choices && !error && <Text style={styles.muted}>{t('loading')}</Text>}
          {choices && selection.length === 0 && <Text style={styles.muted}>{t('codingLanguagesNoneSelected')}</Text>}
          <Row>
            {choices && (
              <Button
                label={t('save')}
                disabled={selection.length === 0}
                loading={saving.busy}
                onPress={() => void save()}
              />
            )}
            <Button kind="secondary" label={t('codingLanguagesClose')} onPress={onClose} />
          </Row>
        </View>
        <ScrollView contentContainerStyle={[styles.body, { gap: 0 }]}>
          {choices?.available.map((choice) => (
            <Checkbox
              key={choice.code}
              label={labelOf(choice)}
              checked={selection.includes(choice.code)}
              disabled={saving.busy}
              onChange={(isOn) => tick(choice.code, isOn)}
            />
          ))}
        </ScrollView>
      </View>
    </ModalWindow>
  );
}
