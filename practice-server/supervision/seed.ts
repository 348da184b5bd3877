import { DAY_MS } from '../../src/lib/dates';
import { PRACTICE } from '../accounts';
import { setAside } from '../coding/workflow';
import { nextUniqueId, type Practice } from '../practice';
import { seedLife } from '../seeds/coding';
import { ageIn, familyName, givenName, seededId, seedInterview, seedWholeInterview } from '../seeds/interviews';
import { STORIES, type Story } from '../seeds/stories';
import type { Death } from '../state';

// One case for everything that a supervisor decides, on every server that has deaths at all. They lie in a block of
// their own, where only the surveyor interviews, and so leave the other interviewers' lists as they are.

/** Apart from the numbers of all other seeded cases. */
const FIRST_NUMBER = 900_000;
const { tree } = PRACTICE.projects;
const { surveyor, severalProjects, supervisor, secondCoder, supervised: SUPERVISED } = PRACTICE;

export function seedSupervision(practice: Practice, deaths: number): void {
  if (deaths === 0) return;
  const daysAgo = (days: number) => new Date(practice.now() - days * DAY_MS).toISOString();
  const storyOf = (sex: string) => STORIES.find((story) => story.sex === sex && story.years >= 12) as Story;
  let number = FIRST_NUMBER;

  function death(name: string, sex: 'female' | 'male', more: Partial<Death> = {}): Death {
    number += 1;
    const record: Death = {
      death_id: seededId('death', number),
      client_death_id: null,
      unique_id: nextUniqueId(practice, tree.projectId),
      project_id: tree.projectId,
      site_id: tree.siteId,
      org_unit_id: tree.supervisedUnitId,
      state: 'registered',
      registered_by: surveyor.userId,
      registered_at: daysAgo(20 - (number - FIRST_NUMBER)),
      updated_at: daysAgo(1),
      fields: {
        deceased_name: name,
        deceased_sex: sex,
        date_of_death: daysAgo(60).slice(0, 10),
        age_years: String(ageIn(storyOf(sex), number)),
        place_of_death: 'Home',
        address_village_ward: 'Upper Fern',
        informant_name: `${givenName(sex !== 'male', number)} ${familyName(number)}`,
        informant_phone: `90000${String(number).slice(-5)}`,
      },
      identifiers: {},
      fix: null,
      consent: null,
      last_contact_at: null,
      next_visit_at: null,
      received: '',
      ...more,
    };
    practice.state.deaths.set(record.death_id, record);
    return record;
  }

  const visit = ({ project_id, site_id, org_unit_id, death_id, unique_id }: Death, user_id: string, days: number) => ({
    ...{ project_id, site_id, org_unit_id, death_id, unique_id },
    ...{ number, user_id, at: daysAgo(days) },
  });

  function interview(record: Death, userId: string = surveyor.userId, days = 1) {
    const { deceased_sex = '', date_of_death: diedOn } = record.fields;
    const options = { diedOn, withFiles: false, fullName: record.fields.deceased_name };
    return seedWholeInterview(practice, visit(record, userId, days), storyOf(deceased_sex), options);
  }
  const submitted = { state: 'submitted', last_contact_at: daysAgo(1) } as const;

  const first = death(SUPERVISED.reportedTwice, 'female');
  death(SUPERVISED.reportedTwice, 'female', { oversight: { flag: 'duplicate', duplicate_of: first.death_id } });
  death(SUPERVISED.cancelFlag, 'male', { oversight: { flag: 'cancel' } });
  death(SUPERVISED.overdue, 'male', {
    state: 'scheduled',
    last_contact_at: daysAgo(9),
    next_visit_at: daysAgo(4),
    oversight: {
      visit_note: {
        date: daysAgo(9).slice(0, 10),
        address: 'Last house above the spring, Upper Fern',
        remarks: 'The family is away for the harvest.',
      },
    },
  });

  const stuck = death(SUPERVISED.stuck, 'female', {
    state: 'paused',
    registered_at: daysAgo(50),
    updated_at: daysAgo(45),
  });
  const partial = 'partially_completed';
  const [Id10017, Id10018] = SUPERVISED.stuck.split(' ');
  const begun = { Id10013: 'yes', Id10017, Id10018, Id10019: 'female', interview_outcome: partial };
  seedInterview(practice, visit(stuck, surveyor.userId, 45), begun, partial);

  const twice = death(SUPERVISED.twoInterviews, 'male', submitted);
  interview(twice);
  number += 1;
  const second = Object.assign(interview(twice, severalProjects.userId, 0.5), { superseded: true });
  setAside(second, { at: second.completed_at });

  interview(death(SUPERVISED.submitted, 'female', submitted));

  const coded = interview(death(SUPERVISED.coded, 'male', submitted), surveyor.userId, 6);
  seedLife(practice, coded, storyOf('male'), { fate: 'coded', coderId: secondCoder.userId });

  const withdrawal = {
    withdrawal_id: seededId('withdrawal', number),
    requested_by: "The informant's son",
    requested_on: daysAgo(2).slice(0, 10),
    channel: 'phone' as const,
    contact_reference: null,
    note: 'He will call again after the family has talked.',
    recorded_by: supervisor.userId,
    recorded_at: daysAgo(1),
    undone: false,
  };
  const withdrawn = death(SUPERVISED.withdrawn, 'female', { ...submitted, oversight: { withdrawals: [withdrawal] } });
  interview(withdrawn, surveyor.userId, 4).work.withdrawn = true;
}
