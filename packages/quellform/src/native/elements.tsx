/** React Native's elements, rendered in the colours and text size of the form's theme. */
import { Image, Modal, Pressable, ScrollView, Text, TextInput, View } from 'react-native';
import Svg, { Circle, Path } from 'react-native-svg';
import type { QuestionControlPrimitives } from '../controls/types';
import type { FormHost } from '../form/types';
import { applyNativeTheme } from '../theme/themeBridge';
import { themedElement } from '../theme/themedElement';
import { PartialSelect } from './PartialSelect';

/**
 * Wraps an element so that its style passes through applyNativeTheme. As `element` is unknown, the
 * compiler doesn't check that it accepts Props.
 */
const themed = <Props extends { style?: unknown }>(name: string, element: unknown) =>
  themedElement<Props>(name, element, applyNativeTheme);

/**
 * Image, Modal and the SVG parts go in as they are, without themed styles; PartialSelect applies
 * the theme itself.
 */
export const controlElements: QuestionControlPrimitives = {
  View: themed('WhoVaNativeView', View),
  Text: themed('WhoVaNativeText', Text),
  TextInput: themed('WhoVaNativeTextInput', TextInput),
  Pressable: themed('WhoVaNativePressable', Pressable),
  Image,
  Modal,
  PartialSelect,
  Svg: Svg as QuestionControlPrimitives['Svg'],
  SvgPath: Path as QuestionControlPrimitives['SvgPath'],
};

/**
 * Spreading the control elements gives the form the very same components, not a second set of
 * wrappers.
 */
export const formElements: FormHost = {
  ...controlElements,
  ScrollView: themed('WhoVaNativeScrollView', ScrollView),
  SvgCircle: Circle as FormHost['SvgCircle'],
};
