/** React Native's elements, drawn in the colours and text size of the form's theme. */
import { type ComponentType, createElement } from 'react';
import { Image, Modal, Pressable, ScrollView, Text, TextInput, View } from 'react-native';
import Svg, { Circle, Path } from 'react-native-svg';
import type { QuestionControlPrimitives } from '../controls/types';
import { useFormTheme } from '../form/theme';
import { applyNativeTheme } from '../form/themeBridge';
import type { FormHost } from '../form/types';
import { PartialSelect } from './PartialSelect';

/** The element takes what `Props` say, and perhaps more. */
const themed = <Props extends { style?: unknown }>(name: string, element: unknown): ComponentType<Props> =>
  Object.assign(
    ({ style, ...props }: Props) =>
      createElement(element as ComponentType<object>, { ...props, style: applyNativeTheme(style, useFormTheme()) }),
    { displayName: name },
  ) as ComponentType<Props>;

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

export const formElements: FormHost = {
  ...controlElements,
  ScrollView: themed('WhoVaNativeScrollView', ScrollView),
  SvgCircle: Circle as FormHost['SvgCircle'],
};
