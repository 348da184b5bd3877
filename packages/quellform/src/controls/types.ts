/**
 * What a host hands to the question controls, and what every control is given. Types only.
 * The elements are React Native's or look like them; besides its properties they are given the attributes below, which
 * mean something in a browser and are ignored elsewhere.
 */
import type { ComponentType, ReactNode, Ref } from 'react';
import type {
  HostInstance,
  ImageProps,
  ModalProps,
  PressableProps,
  StyleProp,
  TextInputInstance,
  TextInputProps,
  TextProps,
  TextStyle,
  ViewProps,
} from 'react-native';
import type { UiMessages } from '../engine/messages';
import type { AnswerMap, AnswerValue, QuestionRecord, ValidationIssue } from '../engine/types';
import type { AudioPlayerProps, PlatformServices } from '../platformServices';

interface BrowserAttributes {
  'aria-controls'?: string | undefined;
  'aria-describedby'?: string | undefined;
  'aria-invalid'?: boolean | undefined;
  'aria-pressed'?: boolean | undefined;
  'aria-readonly'?: boolean | undefined;
  lang?: string | undefined;
  dataSet?: Record<string, string | number> | undefined;
}

export interface Focusable {
  focus(): void;
}

interface ElementRef {
  ref?: Ref<HostInstance> | undefined;
}

export type ViewElementProps = ViewProps & BrowserAttributes & ElementRef;
export type TextElementProps = TextProps & BrowserAttributes & ElementRef;
export type PressableElementProps = PressableProps & BrowserAttributes & ElementRef;

export type TextInputElementProps = Omit<TextInputProps, 'ref'> &
  BrowserAttributes & {
    ref?: Ref<TextInputInstance> | undefined;
    /** A browser renders its own field of this kind, with the value "HH:MM", "YYYY-MM-DDTHH:MM" or "YYYY-MM". */
    type?: 'time' | 'datetime-local' | 'month' | undefined;
  };

export interface DateInputElementProps extends BrowserAttributes {
  /** "YYYY-MM-DD" or empty. */
  value: string;
  onChangeText: (value: string) => void;
  min?: string | undefined;
  max?: string | undefined;
  locale?: string | undefined;
  readOnly?: boolean | undefined;
  disabled?: boolean | undefined;
  accessibilityLabel?: string | undefined;
  'aria-hidden'?: boolean | undefined;
  tabIndex?: 0 | -1 | undefined;
  style?: StyleProp<TextStyle> | undefined;
  testID?: string | undefined;
  ref?: Ref<DateInputHandle> | undefined;
}

export interface DateInputHandle {
  showPicker(): void;
  focus?(): void;
}

export interface SelectOption {
  value: string;
  label: string;
}

export interface SelectElementProps {
  /** Empty where nothing is chosen. */
  value: string;
  onValueChange: (value: string) => void;
  options: readonly SelectOption[];
  /** Text of the empty option, with which a choice is taken back. */
  emptyOptionLabel?: string | undefined;
  /** Offers to type four digits, which choose the option of that value. */
  typedEntry?: boolean | undefined;
  disabled?: boolean | undefined;
  accessibilityLabel?: string | undefined;
  style?: StyleProp<TextStyle> | undefined;
  testID?: string | undefined;
  ref?: Ref<Focusable> | undefined;
}

export interface SvgElementProps {
  width: number;
  height: number;
  viewBox: string;
  fill?: string | undefined;
  'aria-hidden'?: boolean | undefined;
  focusable?: boolean | undefined;
  children?: ReactNode;
}

export interface SvgPathElementProps {
  d: string;
  fill?: string | undefined;
  stroke?: string | undefined;
  strokeWidth?: number | undefined;
  strokeLinecap?: 'round' | undefined;
  strokeLinejoin?: 'round' | undefined;
}

/** A host's elements. Each resolves the style roles that it is given against the form's theme. */
export interface QuestionControlPrimitives {
  View: ComponentType<ViewElementProps>;
  Text: ComponentType<TextElementProps>;
  TextInput: ComponentType<TextInputElementProps>;
  Pressable: ComponentType<PressableElementProps>;
  /** Drawn invisibly; the date control opens its calendar. */
  DateInput?: ComponentType<DateInputElementProps> | undefined;
  Select?: ComponentType<SelectElementProps> | undefined;
  PartialSelect?: ComponentType<SelectElementProps> | undefined;
  AudioPlayer?: ComponentType<AudioPlayerProps> | undefined;
  Image?: ComponentType<ImageProps> | undefined;
  Modal?: ComponentType<ModalProps> | undefined;
  /** Both or neither; without them icons are text. */
  Svg?: ComponentType<SvgElementProps> | undefined;
  SvgPath?: ComponentType<SvgPathElementProps> | undefined;
  RichText?: ComponentType<{ source: string }> | undefined;
  platform?: PlatformServices | undefined;
}

export interface QuestionControlProps {
  question: QuestionRecord;
  value: AnswerValue;
  data: AnswerMap;
  locale: string;
  /** What is wrong with the answer. The control only marks itself; the texts are shown around it. */
  issues: readonly ValidationIssue[];
  /** Without a value it clears the answer. */
  onAnswer: (value?: AnswerValue) => void;
  /** Reports what is wrong with an unfinished entry, or without an issue that nothing is. */
  onDraftIssue?: ((question: string, issue?: ValidationIssue) => void) | undefined;
  messages?: UiMessages | undefined;
  platform?: PlatformServices | undefined;
  /** Adds the English wording to translated choices. */
  showEnglish?: boolean | undefined;
  /** The most columns in which short choices may stand. */
  choiceColumns?: number | undefined;
  /** The width that the choices have. Without it they measure it themselves, and stand in one column until then. */
  choiceWidth?: number | undefined;
}

export type QuestionControlElement = ComponentType<QuestionControlProps>;

export interface QuestionControls {
  /** Draws the control that the question asks for. */
  Control: QuestionControlElement;
  Text: QuestionControlElement;
  Integer: QuestionControlElement;
  Decimal: QuestionControlElement;
  Date: QuestionControlElement;
  Time: QuestionControlElement;
  DateTime: QuestionControlElement;
  Barcode: QuestionControlElement;
  Range: QuestionControlElement;
  GeoPoint: QuestionControlElement;
  SingleChoice: QuestionControlElement;
  MultipleChoice: QuestionControlElement;
  Confirm: QuestionControlElement;
  Audio: QuestionControlElement;
  Image: QuestionControlElement;
  File: QuestionControlElement;
  Note: QuestionControlElement;
  Calculated: QuestionControlElement;
  System: QuestionControlElement;
}
