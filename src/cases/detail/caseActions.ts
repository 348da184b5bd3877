import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import type { CaseAction } from '../../model/cases';
import type { StoreHandle } from '../../model/storeHandle';
import { randomUUID } from '../../platform/crypto';
import { openAddress, shareText } from '../../platform/dialogs';
import { deleteAction, queueAction } from '../../store/cases/caseActions';
import { type DeathFix, deathDirectionsUrls, deathPhoneUrl, deathShareUrl } from '../../store/cases/deathActions';
import { discardRegistration } from '../../store/cases/registrations';
import { type ActionForm, actionContent, type CaseRecords, canFollowUp } from './caseActionRules';

export interface CaseRoute {
  projectId?: string | undefined;
  deathId?: string | undefined;
  /** Of a registration that waits on the phone. */
  clientDeathId?: string | undefined;
}

/** What the screen lends to its actions. */
interface CaseActionHost {
  route: CaseRoute;
  db?: StoreHandle | undefined;
  records: CaseRecords;
  form?: ActionForm | undefined;
  busy: boolean;
  setBusy: (busy: boolean) => void;
  setMessage: (message: string) => void;
  closeForm: () => void;
  /** Begins to watch whether the screen still shows what it shows now. */
  watch: () => () => boolean;
  /** Reads everything anew, unless the screen has moved on. */
  load: (db: StoreHandle, isCurrent: () => boolean) => Promise<void>;
  leave: () => void;
}

const always = () => true;

/** What the interviewer does about a death, apart from the interview. New on each render: it acts on what is shown. */
export function useCaseActions(host: CaseActionHost) {
  const { route, db, records, form, busy, setBusy, setMessage, load } = host;

  /** One action at a time. What comes of it late no longer touches a screen that has moved on. */
  async function act(work: (isCurrent: () => boolean) => Promise<unknown>, isCurrent = host.watch()): Promise<void> {
    if (busy) return;
    setBusy(true);
    setMessage('');
    try {
      await work(isCurrent);
    } catch (error) {
      if (isCurrent()) setMessage(errorText(error));
    }
    if (isCurrent()) setBusy(false);
  }

  async function saveAction(): Promise<void> {
    if (!db || !form || busy) return;
    if (!canFollowUp(records)) return setMessage(t('caseActionsUnavailable'));
    const content = actionContent(form);
    if (typeof content === 'string') return setMessage(t(content));
    const { found, registration } = records;
    await act(async (isCurrent) => {
      await queueAction(db, {
        ...content,
        client_id: form.editingId ?? randomUUID(),
        project_id: found?.project_id ?? registration?.project_id ?? route.projectId ?? '',
        death_id: route.deathId,
        client_death_id: route.clientDeathId,
      });
      if (!isCurrent()) return;
      host.closeForm();
      setMessage(t('queued'));
      await load(db, isCurrent);
    });
  }

  return {
    saveAction,
    async discard({ client_id }: CaseAction): Promise<void> {
      if (!db) return;
      await act(async (isCurrent) => {
        await deleteAction(db, client_id);
        if (isCurrent()) await load(db, isCurrent);
      });
    },
    async discardThisRegistration(withInterviews: boolean): Promise<void> {
      const { clientDeathId } = route;
      if (!db || !clientDeathId) return;
      await act(async (isCurrent) => {
        await discardRegistration(db, clientDeathId, withInterviews);
        if (isCurrent()) host.leave();
      });
    },
    async callPhone(phone: string): Promise<void> {
      const url = deathPhoneUrl(phone);
      if (url) await act(() => openAddress(url));
    },
    /** Turn-by-turn navigation where the phone has it, any map otherwise. */
    openDirections: (fix: DeathFix): Promise<void> =>
      act(async () => {
        let failure: unknown;
        for (const url of deathDirectionsUrls(fix)) {
          try {
            return await openAddress(url);
          } catch (error) {
            failure = error;
          }
        }
        throw failure;
      }, always),
    shareLocation: (fix: DeathFix): Promise<void> => act(() => shareText(deathShareUrl(fix)), always),
  };
}
