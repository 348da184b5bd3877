/** The questionnaire's radio rows and check boxes, in the app's colours, for questions that are no part of an interview. */
import { type QuestionControlProps, WhoVaQuestionControls } from '@corvelle/quellform/native';
import { FormThemeContext } from '@corvelle/quellform/surface';
import { useWindowDimensions } from 'react-native';
import { choiceColumnsFor, useWhoFormTheme } from '../../kit/theme/formTheme';
import { isText } from '../../lib/guards';
import { type Choice, choiceQuestion } from './choiceQuestion';

interface ChoicesProps {
  /** Part of each choice's test id. */
  name: string;
  /** For screen readers; the caller shows the question. */
  label: string;
  choices: readonly Choice[];
  readOnly?: boolean | undefined;
  /** The most columns; by default as many as suit the window and the labels. */
  columns?: number | undefined;
}

type ControlProps = ChoicesProps &
  Pick<QuestionControlProps, 'value' | 'onAnswer'> & { control: 'singleChoice' | 'multipleChoice' };

function Choices({ name, label, control, choices, readOnly, columns, value, onAnswer }: ControlProps) {
  const { width } = useWindowDimensions();
  const labels = choices.map((choice) => choice.label);
  return (
    <FormThemeContext value={useWhoFormTheme()}>
      <WhoVaQuestionControls.Control
        question={choiceQuestion(name, label, control, choices, readOnly)}
        value={value}
        data={{}}
        locale="en"
        issues={[]}
        choiceColumns={columns ?? choiceColumnsFor(width, labels)}
        onAnswer={onAnswer}
      />
    </FormThemeContext>
  );
}

export const SingleChoice = ({
  onChange,
  ...props
}: ChoicesProps & { value: string | undefined; onChange: (value: string) => void }) => (
  <Choices {...props} control="singleChoice" onAnswer={(answer) => isText(answer) && onChange(answer)} />
);

export const MultipleChoice = ({
  onChange,
  ...props
}: ChoicesProps & { value: string[]; onChange: (values: string[]) => void }) => (
  <Choices
    {...props}
    control="multipleChoice"
    onAnswer={(answer) => Array.isArray(answer) && onChange(answer.map(String))}
  />
);
