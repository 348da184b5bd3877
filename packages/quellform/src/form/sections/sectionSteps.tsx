/** The sections as steps: the circle that tells a section's state, and the vertical list of all of them. */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { navigationStyles as styles } from '../../theme/styles';
import { domElement } from '../../theme/themeBridge';
import { useElements } from '../elements';
import { onNextFrame } from '../handlers';
import type { SectionItem, SectionStatus } from './sections';

const STEP_INDENT = 16;
/**
 * Deeper steps share the indent of this depth: depth 1 gives 16, and depths 2 and 5 both give 2 *
 * 16 = 32.
 */
const STEP_INDENT_MAX_DEPTH = 2;

/** What a screen reader hears after the section's name. */
const sectionStatusSuffix: Record<SectionStatus, string> = {
  empty: '',
  started: ', started',
  complete: ', completed',
  issues: ', has issues',
};

/**
 * The circle is hidden from screen readers, so this text carries the state for them: "3. birth"
 * with issues becomes "3. birth, has issues".
 */
export const stepName = ({ label, status }: SectionItem): string => label + sectionStatusSuffix[status];

/**
 * A check or an exclamation mark takes precedence and shows whether or not the section is active.
 * Without one, the active section gets a dot, even when it is started; the half circle is left for
 * a started section elsewhere. An empty section gets no test ID.
 */
export function StepCircle({ item, small = false }: { item: SectionItem; small?: boolean }) {
  const { View, Text } = useElements();
  const { name, status, active } = item;
  const glyph = status === 'complete' ? '✓' : status === 'issues' ? '!' : '';
  return (
    <View
      aria-hidden
      {...(status !== 'empty' && { testID: `section-status-${name}` })}
      style={[
        styles.circle,
        small && styles.circleSmall,
        status === 'complete' && styles.circleComplete,
        status === 'issues' && styles.circleIssues,
        active && styles.circleActive,
      ]}
    >
      {status === 'started' && !active && <View style={styles.circleHalf} />}
      {active && glyph === '' && <View style={styles.circleDot} />}
      {glyph !== '' && (
        <Text
          style={[
            styles.circleGlyph,
            small && styles.circleGlyphSmall,
            status === 'issues' && styles.circleGlyphIssues,
            active && styles.circleGlyphActive,
          ]}
        >
          {glyph}
        </Text>
      )}
    </View>
  );
}

/** The names that have been rendered once; a name that is new among them fades in. */
function useShownNames(items: readonly SectionItem[]): ReadonlySet<string> {
  const names = items.map(({ name }) => name);
  // Starts with the names of the first render, so that the list doesn't fade in as a whole when it
  // mounts.
  const [shown, setShown] = useState(() => new Set(names));
  // As one string the names compare by value, so a new array with the same names doesn't run the
  // effect again. A name must not contain a line break.
  const list = names.join('\n');
  // A new name has to be rendered once with the entering style before the next frame takes that
  // away. The set is replaced, not added to, so a name that leaves and returns fades in again.
  useEffect(() => onNextFrame(() => setShown(new Set(list.split('\n')))), [list]);
  return shown;
}

/** The phone reads out a selected button, a browser the current step. */
export const currentStep = (active: boolean): object => ({
  accessibilityState: { selected: active },
  ...(active && { 'aria-current': 'step' }),
});

const SCROLL_MARGIN = 8;

/** In a browser, keeps the active step in sight of the box that scrolls. */
const showInBox = (box: HTMLElement, step: HTMLElement) => {
  // The step's place within the scrolled content: with the box scrolled by 100 and the step 30
  // below its upper edge, 130.
  const top = box.scrollTop + step.getBoundingClientRect().top - box.getBoundingClientRect().top;
  const bottom = top + step.offsetHeight;
  // A step in full view moves nothing. With scrollTop 100 and a height of 300, a step from 380 to
  // 420 ends below 400, so the box scrolls to 420 - 300 + 8 = 128.
  if (top < box.scrollTop) box.scrollTop = top - SCROLL_MARGIN;
  else if (bottom > box.scrollTop + box.clientHeight) box.scrollTop = bottom - box.clientHeight + SCROLL_MARGIN;
};

interface VerticalStepperProps {
  items: readonly SectionItem[];
  onSelect: (name: string) => void;
  roomy?: boolean;
  scrollBox?: RefObject<unknown>;
}

export function VerticalStepper({ items, onSelect, roomy = false, scrollBox }: VerticalStepperProps) {
  const { View, Text, Pressable } = useElements();
  const shown = useShownNames(items);
  const activeStep = useRef<unknown>(null);
  // Is -1 when no step is active; the name is then undefined and no connecting line counts as
  // done.
  const activeIndex = items.findIndex(({ active }) => active);
  const activeName = items[activeIndex]?.name;

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change of section scrolls
  useEffect(() => {
    const box = domElement(scrollBox?.current, 'scrollTop');
    const step = domElement(activeStep.current, 'offsetTop');
    if (box && step) showInBox(box, step);
  }, [activeName, scrollBox]);

  return items.map((item, index) => {
    const { name, label, status, active, depth, groupLabel } = item;
    const indent = { marginLeft: Math.min(depth, STEP_INDENT_MAX_DEPTH) * STEP_INDENT };
    return (
      <View key={name} style={[styles.stepEntry, !shown.has(name) && styles.stepEntering]}>
        {groupLabel !== undefined && <Text style={[styles.groupLabel, indent]}>{groupLabel}</Text>}
        <Pressable
          {...(active && {
            // Only the active step has a ref. React clears the old ref before it sets the new one,
            // and both before the effect runs, so the effect measures the step that is active now.
            ref: (node: unknown) => {
              activeStep.current = node;
            },
          })}
          role="button"
          aria-label={stepName(item)}
          {...currentStep(active)}
          testID="section-slider-item"
          onPress={() => onSelect(name)}
          style={[styles.step, roomy && styles.stepRoomy, indent]}
        >
          <View style={styles.stepRail}>
            <StepCircle item={item} />
            {index < items.length - 1 && <View style={[styles.stepLine, index < activeIndex && styles.stepLineDone]} />}
          </View>
          <Text
            style={[
              styles.stepText,
              (active || status === 'complete') && styles.stepTextStrong,
              status === 'issues' && styles.stepTextIssues,
            ]}
          >
            {label}
          </Text>
        </Pressable>
      </View>
    );
  });
}
