/** A mentor follows the coders of a district and writes notes on their cases. */
import { useState } from 'react';
import { View } from 'react-native';
import { useAppState } from '../../browser/session/appState';
import { guardedNavigate } from '../../browser/shell/navigationGuard';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { WebShell } from '../../browser/shell/WebShell';
import { browserErrorText } from '../../kit/browserErrorText';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { Select } from '../../kit/Select';
import { useLoad } from '../../lib/useLoad';
import type { CsrfContext } from '../../model/errors';
import { getMentorCoders, getMentorDistricts } from '../../server/browser/mentoringRequests';
import { Line, SmallButton } from '../adminParts';
import { replyOf } from '../adminRequest';
import { CoderCases } from './CoderCases';

export const MENTOR_PERIODS = [
  { key: '30d', label: 'Last 30 days' },
  { key: '90d', label: 'Last 90 days' },
  { key: '12m', label: 'Last 12 months' },
  { key: 'all', label: 'All time' },
];

const DISTRICT_LABEL = 'Project – District Office';

interface MentorDistrict {
  district_id: string;
  name: string;
  project_name: string;
}

type Counts = Record<'ready' | 'coded' | 'reviewed_agreed' | 'reviewed_changed' | 'not_codeable' | 'recodes', number>;

interface CoderRow extends Counts {
  /** Left out where the mentor may not open the coder. */
  coder_id?: string | null;
  label: string;
  last_active?: string | null;
}

interface Coders {
  coders?: CoderRow[];
  names_visible: boolean;
  truncated: boolean;
}

export function MentorViewScreen() {
  const { bootstrap } = useAppState();
  return (
    <WebShell title="Mentor view">
      {bootstrap && <MentorView csrf={bootstrap.csrf} userId={bootstrap.user.user_id} />}
    </WebShell>
  );
}

function useMentorView(csrf: CsrfContext) {
  const options = { version: csrf, errorText: browserErrorText };
  const districts = useLoad(
    [],
    async () => (await replyOf<{ districts?: MentorDistrict[] }>(getMentorDistricts(csrf))).districts ?? [],
    options,
  );
  const [view, setView] = useState<{ district?: string; period: string; coder?: CoderRow }>({ period: 'all' });
  const { period, coder } = view;
  /** Closes the coder's cases, and with them any note that is still being written. */
  const moveTo = (next: typeof view) => guardedNavigate(() => setView(next));
  const district = view.district ?? districts.data?.[0]?.district_id ?? '';
  const table = useLoad(
    district ? [district, period] : null,
    () => replyOf<Coders>(getMentorCoders(district, period, csrf)),
    options,
  );
  return {
    districts: districts.data,
    district,
    period,
    coder,
    table: table.data,
    error: (districts.error ?? table.error)?.text,
    chooseDistrict: (id: string) => id !== district && moveTo({ district: id, period }),
    choosePeriod: (key: string) => key !== period && moveTo({ district, period: key }),
    openCoder: (row?: CoderRow) => moveTo({ district, period, ...(row && { coder: row }) }),
  };
}

export function MentorView({ csrf, userId }: { csrf: CsrfContext; userId: string }) {
  const styles = useUiStyles();
  const { districts, district, period, coder, table, error, ...actions } = useMentorView(csrf);
  return (
    <>
      <ErrorLine>{error}</ErrorLine>
      {!districts && !error && <Note>Loading...</Note>}
      {districts?.length ? (
        <Card>
          <Select
            label={DISTRICT_LABEL}
            placeholder={DISTRICT_LABEL}
            options={districts.map(({ district_id, project_name, name }) => ({
              value: district_id,
              label: `${project_name} – ${name}`,
            }))}
            value={district}
            onChange={actions.chooseDistrict}
          />
          <View role="tablist" style={styles.row}>
            {MENTOR_PERIODS.map(({ key, label }) => (
              <SmallButton
                key={key}
                kind={key === period ? 'primary' : 'secondary'}
                label={label}
                selected={key === period}
                onPress={() => actions.choosePeriod(key)}
              />
            ))}
          </View>
        </Card>
      ) : null}
      {coder?.coder_id ? (
        <CoderCases
          district={district}
          coderId={coder.coder_id}
          label={coder.label}
          period={period}
          csrf={csrf}
          userId={userId}
          onBack={() => actions.openCoder()}
        />
      ) : (
        table && (
          <>
            <CoderTable rows={table.coders ?? []} namesVisible={table.names_visible} onOpen={actions.openCoder} />
            {table.truncated && <Note>Showing the first 500 coders.</Note>}
          </>
        )
      )}
    </>
  );
}

const countsLine = ({ ready, coded, reviewed_agreed, reviewed_changed, not_codeable, recodes }: Counts) =>
  `Ready for them ${ready} - Coded ${coded} - Reviewed, agreed ${reviewed_agreed} - Reviewed, changed ${reviewed_changed} - Not codeable ${not_codeable} - Recodes ${recodes}`;

interface CoderTableProps {
  rows: readonly CoderRow[];
  namesVisible: boolean;
  onOpen: (row: CoderRow) => void;
}

function CoderTable({ rows, namesVisible, onOpen }: CoderTableProps) {
  if (rows.length === 0) return <Note>No coders hold a coding grant in this district.</Note>;
  return (
    <>
      {!namesVisible && (
        <Note>Your grant in this project does not show coder names, so case lists and notes are not available.</Note>
      )}
      {rows.map((row) => (
        <Card key={row.coder_id ?? row.label} testID="mentor-coder">
          <View>
            <Headline>{row.label}</Headline>
            <Line>{countsLine(row)}</Line>
            {row.last_active ? <Note>{`Last signed in ${row.last_active}`}</Note> : null}
          </View>
          {row.coder_id ? (
            <Row>
              <SmallButton label="View coded cases" onPress={() => onOpen(row)} />
            </Row>
          ) : null}
        </Card>
      ))}
    </>
  );
}
