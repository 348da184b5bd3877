/**
 * The questionnaire form, rendered with one host's elements. A mounted form runs one interview: it shows a section at a
 * time, keeps the draft saved and tells the host what happens.
 */
import { useEffect, useState } from 'react';
import { createWhoVaQuestionControls } from '../controls/createWhoVaQuestionControls';
import type { InstrumentDefinition } from '../engine/types';
import { formStyles as styles } from '../theme/styles';
import { FormThemeContext } from '../theme/theme';
import { type FormElements, FormElementsContext, useElements } from './elements';
import { useHandler } from './handlers';
import { ReadyForm } from './readyForm';
import { createRichText } from './richText';
import type { FormHost, WhoVaFormElement, WhoVaFormProps } from './types';

type LoadInstrument = () => Promise<InstrumentDefinition>;

/** The given questionnaire, or the default one once it is loaded. */
function useInstrument(
  { instrument, onInstrumentError }: WhoVaFormProps,
  loadDefault: LoadInstrument | undefined,
): { instrument?: InstrumentDefinition | undefined; failed: boolean } {
  const [loaded, setLoaded] = useState<InstrumentDefinition>();
  const [failed, setFailed] = useState(false);
  const reportError = useHandler((error: Error) => onInstrumentError?.(error));
  const isMissing = instrument === undefined;
  useEffect(() => {
    if (!isMissing) return;
    let current = true;
    const load = async () => {
      if (!loadDefault) throw new Error('No instrument or default instrument loader was provided');
      return loadDefault();
    };
    load().then(
      (definition) => {
        if (current) setLoaded(definition);
      },
      (error) => {
        if (!current) return;
        setFailed(true);
        reportError(error instanceof Error ? error : new Error(String(error)));
      },
    );
    return () => {
      current = false;
    };
  }, [isMissing, loadDefault, reportError]);
  return { instrument: instrument ?? loaded, failed };
}

function FormContents({ loadDefault, ...props }: WhoVaFormProps & { loadDefault: LoadInstrument | undefined }) {
  const { View, Text } = useElements();
  const { instrument, failed } = useInstrument(props, loadDefault);
  if (instrument) return <ReadyForm {...props} instrument={instrument} />;
  return (
    <View style={styles.root}>
      {failed ? (
        <Text role="alert" style={styles.error}>
          The questionnaire could not be loaded.
        </Text>
      ) : (
        <Text aria-live="polite" style={styles.hint}>
          Loading questionnaire…
        </Text>
      )}
    </View>
  );
}

export function createWhoVaForm(host: FormHost, loadDefault?: LoadInstrument): WhoVaFormElement {
  const RichText = createRichText(host.Text);
  const elements: FormElements = {
    ...host,
    RichText,
    Control: createWhoVaQuestionControls({ ...host, RichText }).Control,
    seenLongPrompts: new Set(),
    atWork: new Map(),
  };
  const draw = (props: WhoVaFormProps) => (
    <FormElementsContext value={elements}>
      <FormThemeContext value={props.theme}>
        <FormContents {...props} loadDefault={loadDefault} />
      </FormThemeContext>
    </FormElementsContext>
  );
  return Object.assign(draw, { displayName: 'WhoVaForm' });
}
