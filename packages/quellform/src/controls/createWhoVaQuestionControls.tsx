/** The question controls, rendered with one host's elements. */
import type { ComponentType } from 'react';
import { AudioControl } from './audio';
import { ConfirmControl, MultipleChoiceControl, SingleChoiceControl } from './choices';
import { DateControl } from './date';
import { BarcodeControl, DateTimeControl, GeoPointControl, TextControl, TimeControl } from './fields';
import { FilePicker } from './file';
import { bindToHost, type ControlProps } from './host';
import { ImagePicker } from './image';
import { DecimalControl, IntegerControl, RangeControl } from './numbers';
import type { QuestionControlPrimitives, QuestionControls } from './types';

/**
 * Stands in for kinds of question that have nothing to enter, so that each name in the map still
 * has a component to draw.
 */
const Nothing = () => null;

/**
 * The Record type demands an entry for each control name except Control, so a name added to
 * QuestionControls fails to compile until it gets one here.
 */
const controls: Record<Exclude<keyof QuestionControls, 'Control'>, ComponentType<ControlProps>> = {
  Text: TextControl,
  Integer: IntegerControl,
  Decimal: DecimalControl,
  Date: DateControl,
  Time: TimeControl,
  DateTime: DateTimeControl,
  Barcode: BarcodeControl,
  Range: RangeControl,
  GeoPoint: GeoPointControl,
  SingleChoice: SingleChoiceControl,
  MultipleChoice: MultipleChoiceControl,
  Confirm: ConfirmControl,
  Audio: AudioControl,
  Image: ImagePicker,
  File: FilePicker,
  Note: Nothing,
  Calculated: Nothing,
  System: Nothing,
};

/** By the control that a question asks for. */
const controlNames: Readonly<Record<string, keyof typeof controls>> = {
  text: 'Text',
  integer: 'Integer',
  decimal: 'Decimal',
  date: 'Date',
  time: 'Time',
  datetime: 'DateTime',
  barcode: 'Barcode',
  range: 'Range',
  geopoint: 'GeoPoint',
  singleChoice: 'SingleChoice',
  multipleChoice: 'MultipleChoice',
  confirm: 'Confirm',
  audio: 'Audio',
  image: 'Image',
  file: 'File',
};

/**
 * Picks the component by the question's control at each drawing. Kinds that are not in the table,
 * such as "note", draw nothing.
 */
function Control(props: ControlProps) {
  const name = controlNames[props.question.control];
  if (!name) return null;
  const Chosen = controls[name];
  return <Chosen {...props} />;
}

/**
 * Binds each control, and Control itself, to the given elements under its own name. Control draws
 * from the unbound map, so the host reaches the chosen component through Control's own binding.
 * Building an object from entries loses the key names for the type checker, hence the cast.
 */
export const createWhoVaQuestionControls = (primitives: QuestionControlPrimitives): QuestionControls =>
  Object.fromEntries(
    Object.entries({ Control, ...controls }).map(([name, control]) => [name, bindToHost(primitives, name, control)]),
  ) as unknown as QuestionControls;
