/** The coders' certificate editor for anybody to try, without signing in. Nothing is sent or kept. */
import { useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useEngineScreen } from '../../engines/useEngineScreen';
import { Button, ChoiceRow } from '../../kit/phone/phoneControls';
import { Card, Notice, SeparatedRows } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { DorisPanel } from '../../workspace/certificate/DorisPanel';
import { SettingsNeeded } from '../SettingsNeeded';
import { DORIS_DEMO_BLANK, DORIS_DEMO_EXAMPLES, demoExample } from './demoApi';
import { useDorisDemo } from './useDorisDemo';
import { useEnabledAtOpening } from './useEnabledAtOpening';

const nothing = () => {};

export function DorisDemo() {
  const styles = useUiStyles();
  const { ui } = useTheme();
  const { enabled, atOpening } = useEnabledAtOpening();
  const [continued, setContinued] = useState(false);
  useEngineScreen();

  if (atOpening === undefined) {
    return (
      <Screen title={t('dorisDemoTitle')}>
        <ActivityIndicator accessibilityLabel={t('loading')} color={ui.primary} />
      </Screen>
    );
  }
  if (!enabled) return <SettingsNeeded text={t('dorisDemoDisabledBody')} />;
  if (atOpening || continued) return <DemoView />;
  return (
    <Screen title={t('dorisDemoTitle')}>
      <Text style={styles.text}>{t('icd11DorisContinueBody')}</Text>
      <Button label={t('icd11DorisContinue')} onPress={() => setContinued(true)} />
    </Screen>
  );
}

function DemoView() {
  const styles = useUiStyles();
  const { id, pick, start, panel } = useDorisDemo();
  const purpose = demoExample(id)?.purpose;
  const choices = [{ id: DORIS_DEMO_BLANK, label: t('dorisDemoBlank') }, ...DORIS_DEMO_EXAMPLES];
  return (
    <Screen title={t('dorisDemoTitle')}>
      <Text style={styles.text}>{t('dorisDemoIntro')}</Text>
      <View role="radiogroup" aria-label={t('dorisDemoTitle')}>
        <Card grouped>
          <SeparatedRows choice>
            {choices.map((choice) => (
              <ChoiceRow
                key={choice.id}
                label={choice.label}
                selected={choice.id === id}
                onPress={() => pick(choice.id)}
              />
            ))}
          </SeparatedRows>
        </Card>
      </View>
      {purpose ? <Text style={styles.muted}>{purpose}</Text> : null}
      {start.error ? (
        <>
          <Notice tone="error">
            {start.error === 'init_blocked'
              ? t('offlineDorisInitBlocked')
              : `${t('dorisDemoEngineFailed')} (${start.error})`}
          </Notice>
          <Button kind="secondary" label={t('dorisDemoRetry')} onPress={start.retry} />
        </>
      ) : start.ready ? (
        <DorisPanel key={panel.identity.vaSid} {...panel} onSaved={nothing} onDone={nothing} demo />
      ) : (
        <Starting progress={start.progress} />
      )}
    </Screen>
  );
}

function Starting({ progress }: { progress: string }) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  return (
    <View
      accessible
      accessibilityRole="progressbar"
      accessibilityLabel={t('dorisDemoStarting')}
      style={{ gap: spacing.xs }}
    >
      <ActivityIndicator aria-hidden color={ui.primary} />
      <Text style={styles.muted}>{t('dorisDemoStarting')}</Text>
      {progress ? <Text style={styles.muted}>{progress}</Text> : null}
    </View>
  );
}
