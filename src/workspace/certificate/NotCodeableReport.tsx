import { memo } from 'react';
import { View } from 'react-native';
import { Alert, Button, gap, Input, Muted } from '../../kit/desk/formKit';
import { ChipChoice } from '../certificate-form/controls';
import { DRAFT_RESTORED, useNotCodeableReason } from '../keptEntries';

const REASONS = [
  { value: 'narration_language', label: 'Narration language' },
  { value: 'narration_doesnt_match', label: 'Narration does not match' },
  { value: 'no_info', label: 'No information' },
  { value: 'form_is_empty', label: 'Form is empty' },
  { value: 'others', label: 'Other' },
];

export interface NotCodeableReportProps {
  busy: boolean;
  sending: boolean;
  error: string;
  onSubmit: (reason: string, other: string) => Promise<void>;
}

export const NotCodeableReport = memo(function NotCodeableReport({
  busy,
  sending,
  error,
  onSubmit,
}: NotCodeableReportProps) {
  const { reason, other, restored, setReason, setOther } = useNotCodeableReason();
  return (
    <View style={{ gap: gap.md }}>
      <Muted>Report not codeable</Muted>
      {restored && <Muted>{DRAFT_RESTORED}</Muted>}
      <ChipChoice
        name="doris_not_codeable"
        label="Not-codeable reason"
        value={reason}
        options={REASONS}
        disabled={sending}
        onChange={setReason}
        onClear={reason && !sending ? () => setReason('') : undefined}
      />
      {reason === 'others' && (
        <Input
          accessibilityLabel="Other not-codeable reason"
          placeholder="Reason"
          value={other}
          editable={!sending}
          onChangeText={setOther}
        />
      )}
      {error ? <Alert variant="destructive">{error}</Alert> : null}
      <Button
        variant="outline"
        label="Submit not-codeable report"
        disabled={busy || !reason || (reason === 'others' && !other.trim())}
        loading={sending}
        onPress={() => void onSubmit(reason, other)}
        style={{ alignSelf: 'flex-start' }}
      />
    </View>
  );
});
