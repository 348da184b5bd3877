import { StyleSheet } from 'react-native';
import { useUiStyles } from '../../kit/phone/ui';
import { controls, spacing } from '../../kit/theme/theme';

/** The outline and size of a field that stands among the questionnaire's own, on a ground of its own colour. */
export function useFieldEdge(edge: boolean) {
  const { inputHairline } = useUiStyles();
  return edge && [inputHairline, sheet.size];
}

const sheet = StyleSheet.create({
  size: { minHeight: controls.minTouchTarget, paddingHorizontal: spacing.sm },
});
