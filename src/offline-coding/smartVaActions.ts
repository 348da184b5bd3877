// What a coder can do about SmartVA in an open case.
import { isSmartVaOptionsSnapshot, type SmartVaOptionsSnapshot } from '../coding/smartvaOptions';
import { offlineSmartvaEngine } from '../engines/appEngines';
import { runLocalSmartVa } from '../engines/smartva/localRun';
import { getLocalSmartVa } from '../engines/smartva/resultStore';
import { t } from '../language/i18n';
import type { JsonObject } from '../lib/guards';
import type { AccountRecord } from '../model/account';
import { getOfflineProfile } from '../standalone/offlineProfile';
import {
  projectSmartVaSnapshot,
  standaloneSmartVaSnapshot,
  standaloneSmartVaSnapshotFromAnswers,
} from '../standalone/smartvaOptions';
import { DEFAULT_COVERED_FIELDS } from '../store/consent/consentStore';
import { getMeta, setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { getCachedReferenceData } from '../sync/reference/referencePack';
import { draftAnswersSha256 } from '../sync/upload/submission';
import { accessRevoked, assertAllowed, assertConsentNotRefused, caseRow, type LocalCase } from './caseAccess';
import { type CaseState, type ChangeState, currentSmartVa, smartVaVersion } from './caseState';
import type { OpenedOfflineCase } from './openedCase';

/**
 * Shared by the three places that find no usable options; `action` drops the error and shows the
 * text of its own failure key instead.
 */
const optionsUnavailable = () => new Error('options_unavailable');

async function presentOptions(local: LocalCase, opened: OpenedOfflineCase, { standalone }: AccountRecord) {
  const row = await caseRow(local);
  // A missing row fails this comparison too, so the code below can rely on `row`.
  if (row?.project_id !== opened.projectId) throw accessRevoked();
  if (standalone) {
    const profile = await getOfflineProfile();
    const { data, instrumentId, instrumentVersion } = opened.draft;
    // The answers are tried first; the snapshot from the profile alone is used only when they give
    // null or undefined.
    return (
      (await standaloneSmartVaSnapshotFromAnswers(profile, data, instrumentId, instrumentVersion)) ??
      standaloneSmartVaSnapshot(profile, instrumentId, instrumentVersion)
    );
  }
  const projects = (await getCachedReferenceData(local.db))?.projects ?? [];
  // Without cached reference data the project list is empty, so the targets are undefined and
  // `projectSmartVaSnapshot` has to deal with that.
  const targets = projects.find(({ project }) => project.project_id === opened.projectId)?.project.smartva_targets;
  return projectSmartVaSnapshot(targets, { siteId: row.site_id ?? '', orgUnitId: opened.row.org_unit_id });
}

/** Options that are frozen already are never replaced. */
async function freezeOptions(local: LocalCase, snapshot: SmartVaOptionsSnapshot): Promise<SmartVaOptionsSnapshot> {
  await assertAllowed(local);
  const key = META.draftConfig + local.draftId;
  const config = await getMeta<JsonObject | null>(local.db, key);
  // A valid stored snapshot wins over the new one. A stored value that fails the check raises an
  // error instead of being overwritten, and only an absent one is filled in.
  if (isSmartVaOptionsSnapshot(config?.smartva)) return config.smartva;
  if (config?.smartva) throw optionsUnavailable();
  // The spread keeps the other settings of the draft's configuration; spreading null or undefined
  // simply adds nothing.
  await setMeta(local.db, key, { ...config, smartva: snapshot });
  return snapshot;
}

export function createSmartVaActions(
  local: LocalCase,
  state: () => CaseState,
  change: ChangeState,
  account: () => AccountRecord,
) {
  const { db, draftId } = local;
  // Computed anew on each call, so the run and the state update after it each hash the answers as
  // they are then.
  const answersHash = () => draftAnswersSha256(db, draftId);

  /** One at a time, and only in an open case. */
  const action = (failureKey: string, work: (opened: OpenedOfflineCase) => Promise<void>) => async () => {
    // Nothing is awaited between this check and setting the flag, so no other call can slip in
    // between. A refused call returns silently, without a message.
    const { opened, smartvaBusy } = state();
    if (!opened || smartvaBusy) return;
    change({ smartvaBusy: true, smartvaMessage: '' });
    try {
      await work(opened);
    } catch {
      change({ smartvaMessage: t(failureKey) });
    } finally {
      // Runs after success and failure alike; a flag left set would make each later action return
      // at the guard.
      change({ smartvaBusy: false });
    }
  };

  async function probeSmartVa(): Promise<void> {
    // Without frozen options there is nothing to score with, so the engine is not even started.
    if (!state().opened?.smartvaOptions) return change({ smartvaEngine: 'unavailable' });
    const start = await offlineSmartvaEngine().init();
    // A start that succeeds without a version counts as 'unavailable', like the error of that
    // name; any other error becomes 'failed'.
    if (start.ok && start.version) change({ smartvaEngine: { version: start.version } });
    else change({ smartvaEngine: start.ok || start.error === 'unavailable' ? 'unavailable' : 'failed' });
  }

  async function score({ draft, smartvaOptions: options }: OpenedOfflineCase): Promise<void> {
    try {
      // Comes before the run, so refused consent stops the scoring before the engine sees the
      // draft.
      const { consent } = await assertConsentNotRefused(local);
      if (!options) throw optionsUnavailable();
      // With consent no field is sealed; without it the default covered fields are.
      const smartvaRow = await runLocalSmartVa({
        db,
        draftId,
        envelope: JSON.stringify(draft),
        options,
        sealedFields: consent ? [] : DEFAULT_COVERED_FIELDS,
        answersHash,
        engine: offlineSmartvaEngine(),
        // Passed as a function so that the run can check access again while it is under way.
        assertAllowed: () => assertAllowed(local),
      });
      // The row and the hash go into the state in one change, so no reader sees a new result
      // beside an old hash.
      change({ smartvaRow, smartvaHash: await answersHash() });
    } catch (error) {
      // Shows whatever result the store holds after the failure, then rethrows so that `action`
      // sets the message.
      change({ smartvaRow: await getLocalSmartVa(db, draftId) });
      throw error;
    }
  }

  return {
    probeSmartVa,
    runSmartVa: action('localSmartVaFailed', score),

    /** After the engine has failed to start. */
    restartSmartVa: action('localSmartVaFailed', async (opened) => {
      // A start that reports failure doesn't throw here; the outcome lands in the state, which is
      // why the version is read from there next.
      await probeSmartVa();
      if (!smartVaVersion(state())) throw new Error('init_failed');
      // A result that is still current is kept, and only the engine is restarted.
      if (!currentSmartVa(state())) await score(opened);
    }),

    repairSmartVaOptions: action('localSmartVaOptionsNeeded', async (opened) => {
      await assertAllowed(local);
      const snapshot = await presentOptions(local, opened, account());
      if (!snapshot) throw optionsUnavailable();
      const smartvaOptions = await freezeOptions(local, snapshot);
      // The case may have been closed or replaced during the awaits. The options are already
      // stored by then, but the state of another case must not be overwritten with this one.
      if (state().opened !== opened) return;
      // Must come before the probe, which reads the options from the state and would otherwise
      // report 'unavailable'.
      change({ opened: { ...opened, smartvaOptions }, smartvaEngine: undefined });
      await probeSmartVa();
    }),
  };
}
