/** The cause-of-death page of a local case: whose it is, SmartVA's advice, and the editor once its engine runs. */
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { offlineEngine } from '../engines/appEngines';
import { Button } from '../kit/phone/phoneControls';
import { Card, Notice } from '../kit/phone/phoneLists';
import { useUiStyles } from '../kit/phone/ui';
import { spacing, useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { DorisPanel } from '../workspace/certificate/DorisPanel';
import type { DorisPanelProps } from '../workspace/certificate/editor';
import type { CaseSession } from './caseSession';
import type { CaseState } from './caseState';
import { caseFacts } from './caseTexts';
import type { OpenedOfflineCase } from './openedCase';
import { SmartVaPanel } from './SmartVaPanel';

interface CauseColumnProps {
  session: CaseSession;
  state: CaseState;
  opened: OpenedOfflineCase;
  hasAccess: boolean;
  panel: DorisPanelProps;
}

export function CauseColumn({ session, state, opened, hasAccess, panel }: CauseColumnProps) {
  const styles = useUiStyles();
  const { doris } = state;
  return (
    <View style={sheet.column}>
      <Card>
        <Text selectable style={styles.text}>
          {opened.row.client_draft_id}
        </Text>
        <Text style={styles.muted}>{caseFacts(opened).join('\n')}</Text>
      </Card>
      <SmartVaPanel session={session} state={state} hasAccess={hasAccess} />
      {hasAccess && doris === 'blocked' && (
        <Card>
          <Notice tone="error">{t('offlineDorisInitBlocked')}</Notice>
          <Button kind="secondary" label={t('retry')} onPress={() => void session.startEngine(true)} />
        </Card>
      )}
      {hasAccess && (doris === 'idle' || doris === 'starting') && <EngineStarting />}
      {/* Hidden, not unmounted: an engine that stops must not cost the coder anything that was typed. */}
      <View style={!(hasAccess && doris === 'ready') && sheet.hidden}>
        <DorisPanel {...panel} />
      </View>
      {!hasAccess && <Notice tone="error">Offline coding access for this project is unavailable.</Notice>}
    </View>
  );
}

function EngineStarting() {
  const styles = useUiStyles();
  const { ui } = useTheme();
  const [percent, setPercent] = useState<number>();
  useEffect(() => offlineEngine().onProgress((progress) => setPercent(progress.percent)), []);
  return (
    <Card>
      <View aria-live="polite" style={sheet.column}>
        <ActivityIndicator accessibilityLabel={t('loading')} color={ui.primary} />
        <Text style={styles.muted}>{t('offlineDorisStarting') + (percent === undefined ? '' : ` ${percent}%`)}</Text>
      </View>
    </Card>
  );
}

const sheet = StyleSheet.create({ column: { gap: spacing.sm }, hidden: { display: 'none' } });
