/** An institute admin's list of faculty and residents, with inviting and removing. */
import { StyleSheet, Text, type TextInputProps, View } from 'react-native';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { useNavigationGuard } from '../../browser/shell/useNavigationGuard';
import { Pill } from '../../cases/filters/filterFields';
import { Button } from '../../kit/phone/phoneControls';
import { Row } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { CsrfContext } from '../../model/errors';
import { Group, Input, Line, SmallButton, Subheading } from '../adminParts';
import {
  type CodingLanguage,
  type InstituteStaffMember,
  type MentorInstitute,
  mayRemove,
  type StaffForm,
} from './mentoringRules';
import { Tag } from './Tag';
import { type StaffRoster, useStaffRoster } from './useStaffRoster';

interface InstituteStaffRosterProps {
  institute: MentorInstitute;
  csrf: CsrfContext;
  languages: readonly CodingLanguage[];
  currentUserId: string;
  isPlatformAdmin: boolean;
}

const ADD_STAFF = 'Add Faculty / Resident Staff';

export function InstituteStaffRoster(props: InstituteStaffRosterProps) {
  const { institute, csrf, languages, currentUserId, isPlatformAdmin } = props;
  const { ui, typography } = useTheme();
  const roster = useStaffRoster(institute, csrf, languages.length);
  const { members, notice, formOpen } = roster;
  return (
    <Card>
      <View>
        <Headline>{`Staff Roster — ${institute.institute_name}`}</Headline>
        <Note>{`Manage medical college faculty and resident doctors for ${institute.institute_code}.`}</Note>
      </View>
      {notice ? (
        <Text
          role="status"
          style={[typography.subhead, sheet.box, { backgroundColor: ui.successTint, color: ui.foreground }]}
        >
          {notice}
        </Text>
      ) : null}
      <ErrorLine>{roster.error}</ErrorLine>
      {roster.loading ? (
        <Note>{t('loading')}</Note>
      ) : members.length === 0 ? (
        !roster.error && <Note>No staff members registered yet.</Note>
      ) : (
        <View role="list">
          {members.map((member) => (
            <Member
              key={member.user_id}
              member={member}
              instituteName={institute.institute_name}
              removable={mayRemove(member, currentUserId, isPlatformAdmin)}
              roster={roster}
            />
          ))}
        </View>
      )}
      <Row>
        <Button kind="secondary" label={formOpen ? 'Cancel Add Staff' : ADD_STAFF} onPress={roster.toggleForm} />
      </Row>
      {formOpen && <InvitationForm roster={roster} languages={languages} />}
    </Card>
  );
}

interface MemberProps {
  member: InstituteStaffMember;
  instituteName: string;
  removable: boolean;
  roster: StaffRoster;
}

function Member({ member, instituteName, removable, roster }: MemberProps) {
  const { ui } = useTheme();
  const { user_id, name, email, job_title } = member;
  const active = member.account_status === 'active';
  const asked = removable && roster.askedId === user_id;
  return (
    <View role="listitem" style={[sheet.member, { borderColor: ui.separator }]}>
      <View style={sheet.who}>
        <Row>
          <Line strong>{name}</Line>
          <Tag label={member.is_admin ? 'Institute Admin' : 'Mentor Staff'} />
          <Tag tone={active ? 'success' : 'warning'} label={active ? 'Active' : 'Invited'} />
        </Row>
        <Note>{[email || 'No email', job_title].filter(Boolean).join(' • ')}</Note>
      </View>
      {removable && !asked && <SmallButton label="Remove from Institute" onPress={() => roster.askToRemove(user_id)} />}
      {asked && (
        <View role="alert" style={[sheet.box, sheet.question, { backgroundColor: ui.destructiveSoft }]}>
          <Line>{`Remove ${name} from ${instituteName}? Any active mentoring roles they hold in this institute's districts will be deactivated.`}</Line>
          <Row>
            <SmallButton
              kind="danger"
              label="Confirm Removal"
              loading={roster.removing}
              onPress={() => roster.handleConfirmRemove(member)}
            />
            <SmallButton label="Cancel" disabled={roster.removing} onPress={roster.cancelRemoval} />
          </Row>
          {/* The top of a long roster is out of sight from here. */}
          <ErrorLine>{roster.removalError}</ErrorLine>
        </View>
      )}
    </View>
  );
}

const EMAIL: TextInputProps = { placeholder: 'name@college.example', inputMode: 'email', autoCapitalize: 'none' };

const FIELDS: [Exclude<keyof StaffForm, 'selectedLanguages'>, label: string, TextInputProps][] = [
  ['name', 'Full Name *', { placeholder: 'Dr. Full Name', autoCapitalize: 'words' }],
  ['email', 'Email *', EMAIL],
  ['emailConfirm', 'Confirm Email *', EMAIL],
  ['jobTitle', 'Designation / Job Title', { placeholder: 'Assistant Professor, Community Medicine' }],
  ['phone', 'Mobile Number (Optional, 10 digits)', { placeholder: '9000000000', inputMode: 'tel' }],
];

function InvitationForm({ roster, languages }: { roster: StaffRoster; languages: readonly CodingLanguage[] }) {
  const { form, changeForm } = roster;
  useNavigationGuard(
    () => Object.values(form).some(({ length }) => length > 0),
    undefined,
    undefined,
    () => form,
  );
  const chosen = form.selectedLanguages;
  const toggle = (code: string) =>
    changeForm({
      selectedLanguages: chosen.includes(code) ? chosen.filter((other) => other !== code) : [...chosen, code],
    });
  return (
    <>
      <Subheading>{ADD_STAFF}</Subheading>
      {FIELDS.map(([field, label, input]) => (
        <Group key={field} label={label}>
          <Input
            {...input}
            accessibilityLabel={label}
            autoComplete="off"
            value={form[field]}
            onChangeText={(text) => changeForm({ [field]: text })}
          />
        </Group>
      ))}
      {languages.length > 0 && (
        <Group label="Coding Languages *">
          <Row>
            {languages.map(({ language_code: code, language_name }) => (
              <Pill
                key={code}
                label={language_name}
                a11yLabel={(label) => label}
                selected={chosen.includes(code)}
                onPress={() => toggle(code)}
              />
            ))}
          </Row>
        </Group>
      )}
      <ErrorLine>{roster.formError}</ErrorLine>
      <Row>
        <Button label="Send Invitation" loading={roster.saving} onPress={roster.handleCreateStaff} />
      </Row>
    </>
  );
}

const sheet = StyleSheet.create({
  box: { padding: spacing.sm, borderRadius: radius.md },
  question: { width: '100%', gap: spacing.xs },
  member: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: spacing.xs,
    paddingVertical: spacing.sm,
    borderTopWidth: 1,
  },
  who: { flexGrow: 1, flexShrink: 1, flexBasis: 260, gap: spacing.xxs },
});
