/** The questionnaire form and its controls in a browser page. */
import { Image, Modal, Pressable, ScrollView, Text, TextInput, View } from 'react-native';
import { createWhoVaQuestionControls } from '../controls/createWhoVaQuestionControls';
import type { QuestionControlPrimitives, TextInputElementProps } from '../controls/types';
import type { InstrumentDefinition } from '../engine/types';
import { createWhoVaForm } from '../form/createWhoVaForm';
import type { FormHost } from '../form/types';
import { applyWebTheme, domElement, prefersReducedMotion } from '../theme/themeBridge';
import { themedElement } from '../theme/themedElement';
import { DateInput, Select, TimeInput, WebAudioPlayer } from './fields';
import { navigation } from './navigation';

const themed = <Props extends { style?: unknown }>(name: string, element: unknown) =>
  themedElement<Props>(name, element, applyWebTheme);

const FOCUSABLE = 'input, textarea, select, button, [role="radio"], [role="checkbox"], [role="button"]';

export const scrollToWebQuestion = (row: unknown): void => {
  const element = domElement(row, 'scrollIntoView');
  element?.scrollIntoView({ block: 'start', behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
  element?.querySelector<HTMLElement>(FOCUSABLE)?.focus({ preventScroll: true });
};

const PlainTextInput = themed<TextInputElementProps>('WhoVaWebTextInput', TextInput);

const controlElements: QuestionControlPrimitives = {
  View: themed('WhoVaWebView', View),
  Text: themed('WhoVaWebText', Text),
  TextInput: ({ type, ...props }) => (type ? <TimeInput {...props} type={type} /> : <PlainTextInput {...props} />),
  Pressable: themed('WhoVaWebPressable', Pressable),
  Image: themed('WhoVaWebImage', Image),
  Modal,
  DateInput,
  Select,
  PartialSelect: Select,
  AudioPlayer: WebAudioPlayer,
  Svg: (props) => <svg {...props} />,
  SvgPath: (props) => <path {...props} />,
};

const formHost: FormHost = {
  ...controlElements,
  ScrollView: themed('WhoVaWebScrollView', ScrollView),
  SvgCircle: (props) => <circle {...props} />,
  navigation,
  scrollToQuestion: scrollToWebQuestion,
};

export const createWhoVaWebForm = (loadDefault: () => Promise<InstrumentDefinition>) =>
  createWhoVaForm(formHost, loadDefault);

export const WhoVaQuestionControls = createWhoVaQuestionControls(controlElements);
