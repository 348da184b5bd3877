/** The administrator's list of withdrawals of consent, across projects. */
import { useState } from 'react';
import { Text } from 'react-native';
import { Field } from '../../kit/phone/Field';
import { Button, FieldLabel, TextField } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { SupervisionCaseDetail } from '../../supervision/SupervisionCaseDetail';
import { type ConsentWithdrawal, listConsentWithdrawals } from '../../supervision/supervisionApi';
import type { SupervisionHost } from '../../supervision/supervisionHost';
import { channelLabel } from '../../supervision/supervisionTexts';
import { useFilteredPages } from '../../supervision/useFilteredPages';
import { ErrorLine, Note, Paragraph } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { useWebSupervisionHost } from './useWebSupervisionHost';

const MAX_PROJECT_ID = 6;

export function WithdrawnCasesScreen() {
  const host = useWebSupervisionHost();
  return <WebShell title={t('navWithdrawnCases')}>{host && <WithdrawnCases host={host} />}</WebShell>;
}

const useWithdrawals = (host: SupervisionHost, projectId: string, includeUndone: boolean) =>
  useFilteredPages<ConsentWithdrawal>(host, [projectId, includeUndone], async (cursor) => {
    const page = await listConsentWithdrawals(host.request, { projectId, includeUndone, cursor });
    return { rows: page.withdrawals ?? [], next: page.next_cursor || null };
  });

function WithdrawnCases({ host }: { host: SupervisionHost }) {
  const styles = useUiStyles();
  const [typed, setTyped] = useState('');
  const [projectId, setProjectId] = useState('');
  const [includeUndone, setIncludeUndone] = useState(false);
  const [openId, setOpenId] = useState<string>();
  const [status, setStatus] = useState('');
  const { rows, loading, error, hasMore, loadMore, refresh } = useWithdrawals(host, projectId, includeUndone);
  const close = () => setOpenId(undefined);
  const apply = () => setProjectId(typed.trim());

  if (openId) {
    const onDone = (message: string) => {
      close();
      setStatus(message);
      refresh();
    };
    return <SupervisionCaseDetail host={host} deathId={openId} onBack={close} onDone={onDone} />;
  }
  return (
    <>
      <Note>{t('withdrawnCasesIntro')}</Note>
      {status !== '' && (
        <Text role="status" style={styles.text}>
          {status}
        </Text>
      )}
      <Field>
        <FieldLabel label={t('withdrawnCasesProject')} />
        <TextField
          accessibilityLabel={t('withdrawnCasesProject')}
          maxLength={MAX_PROJECT_ID}
          autoCapitalize="characters"
          autoCorrect={false}
          value={typed}
          onChangeText={setTyped}
          onSubmitEditing={apply}
        />
      </Field>
      <Row>
        <Button size="sm" kind="secondary" label={t('withdrawnCasesApply')} onPress={apply} />
        <Button
          size="sm"
          kind={includeUndone ? 'primary' : 'secondary'}
          pressed={includeUndone}
          label={t('withdrawnCasesIncludeUndone')}
          onPress={() => setIncludeUndone(!includeUndone)}
        />
      </Row>
      {!hasMore && <ErrorLine>{error?.text}</ErrorLine>}
      {rows.length === 0 && !error && <Note>{t(loading ? 'loading' : 'withdrawnCasesEmpty')}</Note>}
      {rows.map((row) => (
        <WithdrawalCard key={row.withdrawal_id} row={row} onOpen={() => setOpenId(row.death_id)} />
      ))}
      {hasMore && (
        <>
          <ErrorLine>{error?.text}</ErrorLine>
          <Button size="sm" kind="secondary" label={t('loadMore')} loading={loading} onPress={() => void loadMore()} />
        </>
      )}
    </>
  );
}

const WithdrawalCard = ({ row, onOpen }: { row: ConsentWithdrawal; onOpen: () => void }) => (
  <Card testID={`withdrawal-${row.unique_id}`}>
    <Paragraph>
      {t('withdrawnCasesRow', {
        unique_id: row.unique_id,
        project: row.project_name,
        requested_on: row.requested_on,
        recorded_at: row.recorded_at.slice(0, 10),
        channel: channelLabel(row.channel),
        recorded_by: row.recorded_by_name,
      })}
    </Paragraph>
    {row.undone && <Note>{t('withdrawnCasesUndone')}</Note>}
    <Row>
      <Button size="sm" kind="secondary" label={t('withdrawnCasesOpen')} onPress={onOpen} />
    </Row>
  </Card>
);
