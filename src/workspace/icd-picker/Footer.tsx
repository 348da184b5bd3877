/*
 * Shows at the picker's lower edge what would be taken: a selected code with "OK" and "Clear", or
 * the preview of an expression with the builder's buttons. All it displays comes from `state`, and
 * presses go back through the picker's methods, whose results arrive as new state. Its own refs
 * serve only to move the focus to "OK" and to scroll a message into view.
 */
import { useEffect, useRef } from 'react';
import {
  type HostInstance,
  ScrollView,
  type ScrollViewInstance,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Alert, Button, FieldHint, FieldWarning, gap, Label, Muted, useUi } from '../../kit/desk/formKit';
import { putKeyboardAway, useKeyboardOpen } from '../../kit/phone/keyboard';
import { BuildButtons } from './BuildCard';
import type { Picker, PickerState } from './picker';

/**
 * The share applies to the window's height, and the bottom inset is added on top so that it takes
 * no room from the content. In a window of 800 with an inset of 34 the limit is 224 + 34 = 258.
 */
const MAX_HEIGHT_SHARE = 0.28;

/** The staged code, or the expression being built, with the buttons that take it. */
export function Footer({ picker, state }: { picker: Picker; state: PickerState }) {
  const { t, phone } = useUi();
  const { height } = useWindowDimensions();
  const keyboardOpen = useKeyboardOpen();
  const insets = useSafeAreaInsets();
  // An open keyboard already covers the window's lower edge, so the inset would only be an empty
  // strip above it.
  const bottom = keyboardOpen ? 0 : insets.bottom;
  const { selection, footer, verifying } = state;
  // A selection takes precedence over a preview. The caption, the warning and the choice of
  // buttons all follow from this line, so the two can't be mixed. With neither, `item` is empty
  // and the footer says that no code is selected.
  const preview = selection ? null : state.preview;
  const item = selection ?? preview?.built;
  // The muted colour has too little contrast on the footer's tint.
  const onTint = { color: t.accentForeground };

  // With a keyboard, "OK" would be some sixty tab stops from the result that was just chosen.
  const ok = useRef<HostInstance>(null);
  // "OK" is disabled while verifying, and a disabled button can't hold the focus. The effect
  // therefore also runs when `verifying` ends, and focuses the button again if the selection is
  // still there.
  useEffect(() => {
    if (selection && !verifying) ok.current?.focus();
  }, [selection, verifying]);

  // In a low window the text has room for the code alone, and whatever is said about it would stay out of sight.
  const text = useRef<ScrollViewInstance>(null);
  const isIncomplete = preview && !preview.complete;
  // Runs when the content changes its size, which is when a message has been laid out and can be
  // scrolled to. With neither a message nor a warning the text stays where it is, with the code in
  // view.
  const showMessage = () => {
    if (footer || isIncomplete) text.current?.scrollToEnd({ animated: false });
  };

  // Above a small phone's keyboard an empty footer would leave room for one result.
  if (keyboardOpen && !item && !footer) return null;
  return (
    <View
      testID="picker-footer"
      style={[
        sheet.footer,
        !phone && sheet.sideBySide,
        { backgroundColor: t.accent, borderTopColor: t.primary, paddingBottom: gap.sm + bottom },
        { maxHeight: MAX_HEIGHT_SHARE * height + bottom },
      ]}
    >
      <ScrollView
        ref={text}
        onContentSizeChange={showMessage}
        style={phone ? sheet.text : sheet.wideText}
        contentContainerStyle={{ gap: 2 }}
      >
        {item ? (
          <View testID={selection ? 'picker-selection' : 'picker-building'}>
            <FieldHint style={[sheet.caption, onTint]}>{selection ? 'SELECTED' : 'BUILDING'}</FieldHint>
            <Label>
              <Label
                testID={selection ? undefined : 'build-preview'}
                style={{ fontFamily: 'monospace', color: t.primary }}
              >
                {item.code}
              </Label>
              {` — ${item.title}`}
            </Label>
          </View>
        ) : (
          <Muted style={onTint}>No code selected</Muted>
        )}
        {isIncomplete && <FieldWarning>Required axis missing</FieldWarning>}
        {footer &&
          (footer.error ? (
            <Alert variant="destructive">{footer.text}</Alert>
          ) : (
            <Muted style={onTint}>{footer.text}</Muted>
          ))}
      </ScrollView>
      {preview ? (
        <BuildButtons preview={preview} onUse={picker.stageBuilt} />
      ) : (
        <View style={sheet.buttons}>
          <Button
            ref={ok}
            label="OK"
            accessibilityLabel="Use the selected code"
            disabled={!selection || verifying}
            onPress={() => {
              // The promise isn't awaited: the footer learns of the outcome only through `state`.
              putKeyboardAway();
              void picker.confirm();
            }}
            style={sheet.ok}
          />
          <Button
            variant="outline"
            label="Clear"
            accessibilityLabel="Clear the selected code"
            disabled={!selection || verifying}
            onPress={picker.clearSelection}
          />
        </View>
      )}
    </View>
  );
}

/**
 * On a phone `text` may shrink but not grow. When the footer reaches its maximum height, the text
 * scrolls and the buttons keep their size.
 */
const sheet = StyleSheet.create({
  footer: { gap: gap.sm, borderTopWidth: 2, paddingHorizontal: gap.md, paddingTop: gap.sm },
  sideBySide: { flexDirection: 'row', alignItems: 'center', gap: gap.lg },
  text: { flexGrow: 0, flexShrink: 1 },
  wideText: { flex: 1, maxHeight: '100%' },
  caption: { fontWeight: '600', letterSpacing: 0.5 },
  buttons: { flexDirection: 'row', gap: gap.sm },
  ok: { flexGrow: 1, minWidth: 120 },
});
