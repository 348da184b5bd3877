/** The questionnaire on the phone: its form, its single controls, and the engine's own names. */
import { createWhoVaQuestionControls } from './controls/createWhoVaQuestionControls';
import { createWhoVaForm } from './form/createWhoVaForm';
import { loadWhoVa2022Instrument } from './loadInstrument';
import { controlElements, formElements } from './native/elements';
import { focusNativeNode, scrollToNativeQuestion } from './native/focus';

export { finishRecordings } from './controls/pendingAnswers';
export type * from './controls/types';
export type * from './form/types';
export { type NativeImageAdapter, processNativeImageAttachment } from './native/imageAttachment';
export type * from './platformServices';
export * from './surface';

export const WhoVaForm = createWhoVaForm(
  { ...formElements, scrollToQuestion: scrollToNativeQuestion, focusNode: focusNativeNode },
  loadWhoVa2022Instrument,
);

export const WhoVaQuestionControls = createWhoVaQuestionControls(controlElements);
