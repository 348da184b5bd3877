/** Creates accounts from a spreadsheet. The server reads the file; every count and reason shown is its own. */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { Card, ErrorLine, Note } from '../../browser/shell/pageParts';
import { browserErrorText } from '../../kit/browserErrorText';
import { Table, TableRow } from '../../kit/desk/Table';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { Line, Notice } from '../adminParts';
import type { Transport } from '../adminRequest';
import { downloadTemplate, pickUploadFile } from './uploadFile';
import type { AccountFile, ImportResult, ImportRow } from './userRecords';
import { applyUpload, previewUpload } from './userRequests';

/**
 * A status without an entry here is handed to `t` as it is by `statusOf`.
 */
const STATUS_KEYS = { new: 'usersUploadNew', exists: 'usersUploadExists', invalid: 'usersUploadInvalid' };

/**
 * `pickFile` resolves to null when no file was chosen. It defaults to `pickUploadFile`, and a
 * caller can pass another picker.
 */
interface AccountUploadProps {
  request: Transport;
  pickFile?: () => Promise<AccountFile | null>;
}

/**
 * Works in two steps: `choose` sends the file for a preview, and `apply` sends the same file again
 * to create the accounts. Each step has its own action, so its error appears in its own place,
 * while `busy` covers both.
 */
function useAccountUpload({ request, pickFile = pickUploadFile }: AccountUploadProps) {
  const choosing = useAction();
  const applying = useAction();
  const busy = choosing.busy || applying.busy;
  // Holds either a preview or the outcome of an apply, told apart by `applied`. A new preview
  // replaces the whole object, so the flag goes with it.
  const [result, setResult] = useState<ImportResult & { applied?: true }>();
  /** Set only while `result` is the preview of the file chosen last: nothing unseen may be applied. */
  const [previewed, setPreviewed] = useState<AccountFile>();

  const choose = () =>
    choosing.attempt(async () => {
      // The error of an earlier apply would otherwise stand under the preview of the next file.
      applying.setMessage('');
      const file = await pickFile();
      // Leaving the picker without a file keeps the current preview, which can still be applied.
      if (!file) return;
      // Cleared before the request: if the new preview fails, the old result stays on the screen
      // but can no longer be applied.
      setPreviewed(undefined);
      setResult(await previewUpload(request, file));
      setPreviewed(file);
    }, browserErrorText);

  const apply = (file: AccountFile) =>
    applying.attempt(async () => {
      // If the request fails, neither state changes, so the preview stays and the same file can be
      // tried again. After a success the file is cleared, which takes the button away and prevents
      // a second apply.
      setResult({ ...(await applyUpload(request, file)), applied: true });
      setPreviewed(undefined);
    }, browserErrorText);

  // `apply` is undefined while there is no previewed file, and the component draws its button only
  // when it is set.
  return {
    busy,
    error: choosing.message,
    applyError: applying.message,
    result,
    choose,
    apply: previewed && (() => apply(previewed)),
  };
}

export function AccountUpload(props: AccountUploadProps) {
  // Before the first result the "choose" button shows the progress. Once there is a result, the
  // apply button does so if it is drawn. With `counts.new` at 0 that button is drawn but disabled.
  const { busy, error, applyError, result, choose, apply } = useAccountUpload(props);
  return (
    <View testID="account-upload" style={{ gap: spacing.sm }}>
      <Card>
        <Note>{t('usersUploadHelp')}</Note>
        <Row>
          <Button kind="secondary" label={t('usersUploadTemplate')} onPress={downloadTemplate} />
          <Button label={t('usersUploadChoose')} disabled={busy} loading={busy && !result} onPress={choose} />
        </Row>
      </Card>
      <ErrorLine>{error}</ErrorLine>
      {result && (
        <>
          <Notice>
            {result.applied
              ? t('usersUploadCreated', { count: result.created ?? 0 })
              : t('usersUploadCounts', result.counts)}
          </Notice>
          <ImportRows rows={result.rows ?? []} />
          <ErrorLine>{applyError}</ErrorLine>
          {apply && (
            <Row>
              <Button
                label={t('usersUploadApply', { count: result.counts.new })}
                disabled={!result.counts.new}
                loading={busy}
                onPress={apply}
              />
            </Row>
          )}
        </>
      )}
    </View>
  );
}

/**
 * Draws the same rows as stacked lines on a narrow screen and as a table otherwise. `row.row`, the
 * number shown for each row, is also the React key, so it must be unique within a result.
 */
function ImportRows({ rows }: { rows: readonly ImportRow[] }) {
  const styles = useUiStyles();
  const { narrow } = useTheme();
  // Without rows there is no empty card and no table with headings only.
  if (rows.length === 0) return null;
  // Shared by both layouts. Only `invalid` gets the error style; a phone clash on a row with
  // another status is added as muted text.
  const statusOf = ({ status, reason, phone_clash }: ImportRow) => (
    <Text style={status === 'invalid' ? styles.error : styles.muted}>
      {joined([t(STATUS_KEYS[status] ?? status), reason, phone_clash && t('usersUploadPhoneClash')])}
    </Text>
  );
  if (narrow) {
    return (
      <Card>
        {rows.map((row) => (
          <View key={row.row} testID="upload-row">
            <Line strong>{joined([String(row.row), row.name])}</Line>
            <Line>{joined([row.email, row.phone])}</Line>
            {statusOf(row)}
          </View>
        ))}
      </Card>
    );
  }
  // The order must match the `cells` array below, which is filled by position.
  const columns = [
    { key: 'row', title: '#', width: 32, numeric: true, rowHeader: true },
    { key: 'name', title: t('usersColName') },
    { key: 'email', title: t('email') },
    { key: 'phone', title: t('usersGridPhone') },
    { key: 'status', title: t('usersColStatus') },
  ];
  return (
    <Table label={t('usersViewUpload')} columns={columns}>
      {rows.map((row) => (
        <TableRow key={row.row} testID="upload-row" cells={[row.row, row.name, row.email, row.phone, statusOf(row)]} />
      ))}
    </Table>
  );
}
