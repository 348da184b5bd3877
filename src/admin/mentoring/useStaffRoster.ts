import { useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useAction } from '../../kit/useAction';
import { useLoad } from '../../lib/useLoad';
import { ApiError, type CsrfContext } from '../../model/errors';
import {
  createMentorInstituteStaff,
  listMentorInstituteStaff,
  removeMentorInstituteStaff,
} from '../../server/browser/mentoringRequests';
import { replyOf } from '../adminRequest';
import {
  EMPTY_STAFF_FORM,
  type InstituteStaffMember,
  type MentorInstitute,
  type StaffForm,
  validateStaffForm,
} from './mentoringRules';

export function useStaffRoster(institute: MentorInstitute, csrf: CsrfContext, languagesOffered: number) {
  const { institute_code: code, institute_name } = institute;
  const roster = useLoad(
    [code],
    async () => (await replyOf<{ staff?: InstituteStaffMember[] }>(listMentorInstituteStaff(code, csrf))).staff ?? [],
    { version: csrf, errorText: browserErrorText },
  );
  const invitation = useAction();
  const removal = useAction();
  const [notice, setNotice] = useState('');
  const [formOpen, setFormOpen] = useState(false);
  const [form, setForm] = useState(EMPTY_STAFF_FORM);
  const [askedId, setAskedId] = useState<string>();

  /** A first request may have gone through without its reply: then the member is there already, or gone. */
  function failureText(error: unknown): string {
    if (error instanceof ApiError && error.status < 500) void roster.reload();
    return browserErrorText(error);
  }

  const handleCreateStaff = () =>
    invitation.attempt(async () => {
      const checked = validateStaffForm(form, languagesOffered);
      if ('error' in checked) return invitation.setMessage(checked.error);
      const { staff } = await replyOf<{ staff?: InstituteStaffMember }>(
        createMentorInstituteStaff(code, checked.payload, csrf),
      );
      if (staff && roster.data) roster.update((members) => [...members, staff]);
      else void roster.reload();
      setNotice(
        `Invitation sent to ${checked.email}. Once verified, the District Programme Manager can assign their district roles.`,
      );
      setForm(EMPTY_STAFF_FORM);
      setFormOpen(false);
    }, failureText);

  const handleConfirmRemove = ({ user_id, name }: InstituteStaffMember) =>
    removal.attempt(async () => {
      await removeMentorInstituteStaff(code, user_id, csrf);
      roster.update((members) => members.filter((member) => member.user_id !== user_id));
      setNotice(`${name} removed from ${institute_name}.`);
      setAskedId(undefined);
    }, failureText);

  return {
    members: roster.data ?? [],
    loading: roster.loading && !roster.data,
    error: roster.error?.text,
    notice,
    askedId,
    removing: removal.busy,
    removalError: removal.message,
    askToRemove(userId: string) {
      setNotice('');
      removal.setMessage('');
      setAskedId(userId);
    },
    cancelRemoval: () => setAskedId(undefined),
    handleConfirmRemove,
    formOpen,
    form,
    formError: invitation.message,
    saving: invitation.busy,
    toggleForm() {
      invitation.setMessage('');
      setFormOpen(!formOpen);
    },
    changeForm: (patch: Partial<StaffForm>) => setForm((before) => ({ ...before, ...patch })),
    handleCreateStaff,
  };
}

export type StaffRoster = ReturnType<typeof useStaffRoster>;
