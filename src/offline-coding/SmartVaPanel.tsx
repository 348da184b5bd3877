/** Runs SmartVA on the phone and says how that went. The workspace shows the result itself. */
import { Text } from 'react-native';
import { heading } from '../kit/accessibility';
import { Button } from '../kit/phone/phoneControls';
import { Card, Notice } from '../kit/phone/phoneLists';
import { useUiStyles } from '../kit/phone/ui';
import { formatWhen } from '../language/dateText';
import { t } from '../language/i18n';
import type { CaseSession } from './caseSession';
import { type CaseState, currentSmartVa, smartVaVersion } from './caseState';

interface SmartVaPanelProps {
  session: CaseSession;
  state: CaseState;
  hasAccess: boolean;
}

export const SmartVaPanel = (props: SmartVaPanelProps) => (
  <Card testID="local-smartva">
    {props.state.opened?.smartvaOptions ? <Run {...props} /> : <OptionsNeeded {...props} />}
  </Card>
);

/**
 * Offers one of two buttons: a retry after the engine failed to start, or else a run, which is
 * disabled while busy or as long as no engine version is known.
 */
function Run({ session, state }: SmartVaPanelProps) {
  const styles = useUiStyles();
  const { smartvaBusy: busy, smartvaEngine: engine } = state;
  // Undefined when there is no result that counts as current, for instance after a run that
  // stopped. The button then says run and not regenerate.
  const result = currentSmartVa(state);
  // Being busy hides the failure, so during a restart the retry button gives way to the disabled
  // run button.
  const failedToStart = engine === 'failed' && !busy;
  // A message from the session goes before the general one about the failed start.
  const message = state.smartvaMessage || (failedToStart ? t('localSmartVaFailed') : '');
  return (
    <>
      <Text {...heading(2)} style={styles.headline}>
        {t('localSmartVaTitle')}
      </Text>
      <Text style={styles.muted}>{t('localSmartVaNote')}</Text>
      {result && (
        <Text style={styles.muted}>
          {t('localSmartVaUpdated', { date: formatWhen(result.updated_at) })}
          {' · '}
          {t('localSmartVaVersion', { version: result.engine_version ?? '—' })}
        </Text>
      )}
      {message ? <Notice tone="error">{message}</Notice> : null}
      {failedToStart ? (
        <Button kind="secondary" label={t('retry')} onPress={() => void session.restartSmartVa()} />
      ) : (
        <Button
          kind="secondary"
          label={t(result ? 'localSmartVaRegenerate' : 'localSmartVaRun')}
          disabled={busy || !smartVaVersion(state)}
          onPress={() => void session.runSmartVa()}
        />
      )}
      {busy && <Text style={styles.muted}>{t('localSmartVaWorking')}</Text>}
      {engine === 'unavailable' && <Notice tone="info">{t('localSmartVaUnavailable')}</Notice>}
    </>
  );
}

/**
 * Shown as long as the opened case holds no SmartVA options. The repair takes the project's
 * present ones, and once they are in the state the panel changes to `Run`.
 */
function OptionsNeeded({ session, state: { smartvaBusy, smartvaMessage }, hasAccess }: SmartVaPanelProps) {
  const styles = useUiStyles();
  // Kept in a variable to compare with the session's message, which may be the same text and would
  // then appear twice.
  const needed = t('localSmartVaOptionsNeeded');
  return (
    <>
      <Text style={styles.muted}>{needed}</Text>
      {smartvaMessage && smartvaMessage !== needed ? <Notice tone="error">{smartvaMessage}</Notice> : null}
      <Button
        kind="secondary"
        label={t('localSmartVaUseCurrentSettings')}
        disabled={smartvaBusy || !hasAccess}
        onPress={() => void session.repairSmartVaOptions()}
      />
    </>
  );
}
