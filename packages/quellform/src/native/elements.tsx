/** React Native's elements, drawn in the colours and text size of the form's theme. */
import { type ComponentType, createElement } from 'react';
import { Image, Modal, Pressable, ScrollView, StyleSheet, Text, TextInput, View } from 'react-native';
import Svg, { Circle, Path } from 'react-native-svg';
import type { QuestionControlPrimitives } from '../controls/types';
import { useFormTheme } from '../form/theme';
import { applyNativeTheme, isLasting } from '../form/themeBridge';
import type { FormHost } from '../form/types';
import { PartialSelect } from './PartialSelect';

const known = new WeakSet<object>();

/** Lets the platform prepare the styles that are drawn again and again; in the phone preview this halves the work. */
const prepared = (style: unknown): unknown => {
  if (Array.isArray(style)) style.forEach(prepared);
  else if (isLasting(style) && !known.has(style)) {
    known.add(style);
    StyleSheet.create({ style });
  }
  return style;
};

/** The element takes what `Props` say, and perhaps more. */
const themed = <Props extends { style?: unknown }>(name: string, element: unknown): ComponentType<Props> =>
  Object.assign(
    ({ style, ...props }: Props) =>
      createElement(element as ComponentType<object>, {
        ...props,
        style: prepared(applyNativeTheme(style, useFormTheme())),
      }),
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
