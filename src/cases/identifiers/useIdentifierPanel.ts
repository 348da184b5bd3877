import { useEffect, useState } from 'react';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { isRecord, isText } from '../../lib/guards';
import { useLatest } from '../../lib/useLatest';
import { useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import { ApiError, type CsrfContext } from '../../model/errors';
import type { CaseIdentifierEntry } from '../../model/identifiers';
import { loadIdentifierTypes, putCaseIdentifiers } from '../../server/browser/identifierRequests';
import { ErrorCode } from '../../server/errorCodes';
import {
  type IdentifierValues,
  identifierChanges,
  identifierFieldErrors,
  identifierIssues,
  identifierValues,
  identifierWarnings,
  isBadgeOnly,
} from '../../store/cases/identifiers';
import { identifierIssueText } from '../fields/identifierTexts';

/** What is read of a list row or of a case in full. */
export interface IdentifiedCase {
  death_id: string;
  project_id?: string | null | undefined;
  updated_at?: string | null | undefined;
  identifiers?: readonly CaseIdentifierEntry[] | null | undefined;
  can_edit_identifiers?: boolean | null | undefined;
}

export interface IdentifierPanelProps {
  row: IdentifiedCase;
  casesUrl: string;
  csrf: CsrfContext;
  /** The server's case is no longer `row`: the caller reloads it. */
  onChanged: () => void;
}

/** Taken from the row when the panel opens; a later row does not reach it. */
interface Editing {
  /** The values and the version that the server holds. */
  baseline: IdentifierValues;
  version: string | null | undefined;
  values: IdentifierValues;
  errors: Record<string, string>;
  warnings: Record<string, string>;
  message: string;
  /** Saved with a warning, which the caller's reload could take off the page: it waits for the panel to close. */
  isSaved?: true;
}

const without = (texts: Record<string, string>, code: string) =>
  Object.fromEntries(Object.entries(texts).filter(([other]) => other !== code));

export function useIdentifierPanel({ row, casesUrl, csrf, onChanged }: IdentifierPanelProps) {
  const projectId = row.project_id ?? '';
  // Cached once they are here, so a refreshed case asks again only for what had failed.
  const types = useLoad([projectId], () => loadIdentifierTypes(projectId, csrf), { version: row });
  const [editing, setEditing] = useState<Editing>();
  const [wasStale, setWasStale] = useState(false);
  const action = useAction();
  const latest = useLatest();
  const change = (next: Partial<Editing>) => setEditing((before) => before && { ...before, ...next });

  function finish(): void {
    setEditing(undefined);
    onChanged();
  }
  const close = () => (editing?.isSaved ? finish() : setEditing(undefined));
  // The numbers are saved, even if the page is left before the warning is answered.
  const tellOnLeaving = useStableCallback(() => editing?.isSaved && onChanged());
  useEffect(() => () => void tellOnLeaving(), [tellOnLeaving]);

  function open(): void {
    const values = identifierValues(row.identifiers);
    setWasStale(false);
    setEditing({ baseline: values, version: row.updated_at, values, errors: {}, warnings: {}, message: '' });
  }

  function explain(error: unknown): void {
    const { status, code } = error instanceof ApiError ? error : { status: 0, code: undefined };
    if (status === 409 && code === ErrorCode.DEATH_STALE) {
      setWasStale(true);
      finish();
    } else if (status === 409 && code === ErrorCode.CASE_CLOSED) {
      change({ message: t('idCaseClosed') });
    } else {
      const errors = identifierFieldErrors(error);
      const otherwise = code === ErrorCode.CSRF_FAILED ? 'csrfRefreshed' : 'serverError';
      change({ errors, message: t(Object.keys(errors).length > 0 ? 'serverValidation' : otherwise) });
    }
  }

  async function save({ baseline, version, values }: Editing): Promise<void> {
    const issues = identifierIssues(types.data ?? [], values);
    const errors = (types.data ?? []).flatMap((type) => {
      const issue = issues[type.code];
      return issue ? [[type.code, identifierIssueText(type, issue)]] : [];
    });
    if (errors.length > 0) return change({ errors: Object.fromEntries(errors) });
    // A user who cannot see the values must not clear them.
    const mayClear = !isBadgeOnly(row.identifiers);
    const changed = Object.entries(identifierChanges(baseline, values)).filter(([, value]) => mayClear || value);
    if (changed.length === 0) return close();
    const changes = Object.fromEntries(changed);

    change({ errors: {}, message: '' });
    const isCurrent = latest.watch();
    try {
      const reply = await putCaseIdentifiers(casesUrl, row.death_id, changes, version, csrf);
      if (!isCurrent()) return;
      const warnings = identifierWarnings(reply);
      if (Object.keys(warnings).length === 0) return finish();
      const saved = isRecord(reply?.case) ? reply.case.updated_at : undefined;
      const held = { baseline: { ...baseline, ...changes }, version: isText(saved) ? saved : version };
      change({ ...held, warnings, message: t('idSaved'), isSaved: true });
    } catch (error) {
      if (isCurrent()) explain(error);
    }
  }

  return {
    types,
    wasStale,
    open,
    panel: editing && {
      ...editing,
      saving: action.busy,
      close,
      save: () => void action.run(() => save(editing)),
      onChange: (code: string, value: string) =>
        change({ values: { ...editing.values, [code]: value }, errors: without(editing.errors, code) }),
      onContinue(code: string) {
        const warnings = without(editing.warnings, code);
        if (Object.keys(warnings).length === 0) close();
        else change({ warnings });
      },
      onEdit: () => change({ warnings: {}, message: '' }),
    },
  };
}
