/*
 * Shows the app's version and lets the user check the server's compatibility and look for an
 * update. Each check runs on a press, keeps its own busy state and last result, and has that
 * result put into words under its row. Where updates come from depends on how the app was
 * distributed: a store build opens its store listing, while another build asks its server and may
 * then offer a download button. Without a server the rows that need one are left out.
 */
import { useState } from 'react';
import { Button } from '../../kit/phone/phoneControls';
import { ErrorNotice, ListRow } from '../../kit/phone/phoneLists';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { APP_VERSION } from '../../platform/appVersion';
import { androidPackageId } from '../../platform/build';
import { openAddress } from '../../platform/dialogs';
import { isOrvoVariant, isPlayDistribution } from '../../server/variant';
import {
  type CompatibilityResult,
  checkForUpdate,
  checkServerCompatibility,
  type UpdateResult,
} from '../../shell/background/updateCheck';
import { RowsCard } from '../rows';
import { genericFailure, type SectionProps } from '../useSettings';

/**
 * A revision such as '3f9a1c7be042' is shown as '3f9a1c7b'.
 */
const SHORT_REVISION = 8;

function compatibilityText(result: CompatibilityResult): string {
  // The first two cases must return early, as what remains is treated as compatible.
  if (result.status === 'unknown') return t('serverUnreachable');
  if (result.status === 'mismatch') return t('serverCompatibilityMismatch');
  const version = result.buildRevision?.slice(0, SHORT_REVISION);
  // A missing or empty revision still counts as compatible, just without a version in the text.
  return version ? t('serverCompatibleWith', { version }) : t('serverCompatibleAny');
}

function updateText(result: UpdateResult): string {
  if (result.status === 'available') return t('updateAvailable', { version: result.version });
  return t(result.status === 'current' ? 'updateCurrent' : 'updateUnknown');
}

/** In the store's app or, without one, on its web page. */
async function openPlayListing(): Promise<void> {
  const id = androidPackageId();
  // Without an id there is no listing to open; the error reaches the user through the notice under
  // the card.
  if (!id) throw new Error('no_package_id');
  const query = `details?id=${encodeURIComponent(id)}`;
  // The web page is tried when the market address can't be opened. If that fails too, the
  // rejection goes to the caller.
  await openAddress(`market://${query}`).catch(() => openAddress(`https://play.google.com/store/apps/${query}`));
}

/**
 * Ties one question to the server together with its busy state and answer. Calling it twice below
 * gives two separate pairs, so one running check doesn't disable the other row.
 */
function useServerCheck<Result>(server: string | undefined, ask: (server: string) => Promise<Result>) {
  const { busy, run } = useAction();
  const [result, setResult] = useState<Result>();
  // Does nothing when there is no server. The result is set only once the question resolves, so
  // the earlier answer stays visible until then. The void keeps the promise from reaching the
  // press handler.
  return { busy, result, check: () => void (server && run(() => ask(server).then(setResult))) };
}

export function AboutSection({ settings: { shell, router } }: SectionProps) {
  const listing = useAction();
  const { check: checkCompatibilityNow, ...compatibility } = useServerCheck(shell.server, checkServerCompatibility);
  const { check: checkNow, ...update } = useServerCheck(shell.server, checkForUpdate);
  const hasServer = shell.server !== undefined;
  const fromStore = isPlayDistribution();
  // Set only after a check found an update. Store builds have no row that starts this check, so
  // the download button doesn't appear there.
  const download = update.result?.status === 'available' ? update.result.url : undefined;

  return (
    <>
      <RowsCard label={t('settingsAbout')}>
        <ListRow
          label={t('appVersionRowLabel')}
          value={isOrvoVariant() ? t('appVersionValueVariant', { version: APP_VERSION, variant: 'Orvo' }) : APP_VERSION}
        />
        {hasServer && (
          <ListRow
            action
            label={t('serverCompatibilityCheck')}
            secondary={compatibility.result && compatibilityText(compatibility.result)}
            secondaryTone={compatibility.result?.status === 'compatible' ? undefined : 'destructive'}
            disabled={compatibility.busy}
            onPress={checkCompatibilityNow}
          />
        )}
        <ListRow label={t('openSourceLicensesTitle')} onPress={() => router.push('/open-source-licenses')} />
        {fromStore && (
          <ListRow
            action
            label={t('updateCheck')}
            secondary={t('updatePlayStore')}
            onPress={() => void listing.attempt(openPlayListing, genericFailure)}
          />
        )}
        {!fromStore && hasServer && (
          <ListRow
            action
            label={t('updateCheck')}
            secondary={update.result && updateText(update.result)}
            disabled={update.busy}
            onPress={checkNow}
          />
        )}
      </RowsCard>
      <ErrorNotice text={listing.message} />
      {download !== undefined && (
        <Button label={t('updateDownload')} onPress={() => void openAddress(download).catch(() => {})} />
      )}
    </>
  );
}
