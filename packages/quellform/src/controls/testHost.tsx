/** The question controls over React Native's own elements, for tests. */
import { Image, Modal, Pressable, Text, TextInput, View } from 'react-native';
import type { QuestionControlPrimitives } from './types';

export const testElements: QuestionControlPrimitives = { View, Text, TextInput, Pressable, Image, Modal };
