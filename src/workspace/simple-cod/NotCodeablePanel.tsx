import { Button } from '../../kit/phone/phoneControls';
import { SingleChoice } from '../panels/choiceControls';
import { Headline, LongTextField, Notice, RequiredLabel } from './parts';

const REASONS = [
  { value: 'narration_language', label: 'I cannot read this narrative language.' },
  {
    value: 'narration_doesnt_match',
    label: "Narrative content doesn't match with the deceased whose VA form has been filled",
  },
  { value: 'no_info', label: 'There is no information available in Questions as well as Narration' },
  { value: 'form_is_empty', label: 'Form is empty' },
  { value: 'others', label: 'Others' },
];

export interface NotCodeablePanelProps {
  reason: string;
  other: string;
  sending: boolean;
  onReason: (reason: string) => void;
  onOther: (other: string) => void;
  onReport: () => void;
}

export function NotCodeablePanel({ reason, other, sending, onReason, onOther, onReport }: NotCodeablePanelProps) {
  return (
    <>
      <Headline>VA Form Not Codeable</Headline>
      <Notice
        title="Please note:"
        items={[
          'Once reported an error, this VA form will be flagged for review by the Site PI.',
          'Tamsel saves the Not Codeable outcome locally first. ODK Central revision status is updated separately and any failure is logged for follow-up.',
        ]}
      />
      <RequiredLabel label="Please describe the reason for why the VA form could not be coded" />
      <SingleChoice
        name="simple_cod_not_codeable"
        label="Not-codeable reason"
        choices={REASONS}
        value={reason || undefined}
        readOnly={sending}
        onChange={onReason}
      />
      {reason === 'others' && (
        <LongTextField
          required
          label="Please brief the other issue"
          placeholder="Brief about the issue here."
          value={other}
          onChangeText={onOther}
        />
      )}
      <Button
        kind="danger"
        label="Report Issue"
        loading={sending}
        disabled={!reason || (reason === 'others' && !other.trim())}
        onPress={onReport}
      />
    </>
  );
}
