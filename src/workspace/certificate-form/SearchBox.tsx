import { memo, useEffect, useRef, useState } from 'react';
import { type HostInstance, StyleSheet, TextInput, View } from 'react-native';
import { font, gap, uiRadius, useUi } from '../../kit/desk/formKit';
import { Strokes } from '../../kit/Strokes';
import { Touchable } from '../../kit/Touchable';
import { useFocused } from '../../kit/useFocused';
import { useStableCallback } from '../../lib/useStableCallback';
import { AUTO_SEARCH_DELAY_MS, AUTO_SEARCH_MIN_CHARS, MAX_QUERY_LENGTH, SEARCH_PROMPT } from '../icd-picker/autoSearch';
import { useEntryError } from './entryErrors';

const MAGNIFIER = 'M3 10a7 7 0 1 0 14 0a7 7 0 1 0 -14 0M15.3 15.3l6 6';

export interface SearchBoxProps {
  label: string;
  iconLabel: string;
  onOpen: (query: string) => void;
  /** It doesn't open by itself, because a picker is open already. */
  suspended?: boolean | undefined;
  /** What stands in it looks like a part of the certificate. */
  onCertificate?: boolean | undefined;
}

/** Opens the ICD-11 picker with what was typed: on return, on the magnifier, or when the coder pauses. */
export const SearchBox = memo(function SearchBox(props: SearchBoxProps) {
  const { label, iconLabel, onOpen, suspended = false, onCertificate = false } = props;
  const { t, phone, controlHeight } = useUi();
  const [text, setText] = useState('');
  const [focused, focus] = useFocused({});
  const button = useRef<HostInstance>(null);
  const opened = useRef(false);
  const open = useStableCallback(() => {
    opened.current = true;
    setText('');
    // A coder who pauses between two words types the second one in the picker.
    onOpen(text.trimStart());
  });

  const left = onCertificate ? text.trim() : '';
  useEntryError(label, left && `"${left}" is not on the certificate yet. Search for it, or empty the field.`);

  useEffect(() => {
    if (suspended || text.trim().length < AUTO_SEARCH_MIN_CHARS) return;
    const timer = setTimeout(open, AUTO_SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [text, suspended, open]);

  // The focus comes back from the picker; to the button, because the field would bring an on-screen keyboard up.
  useEffect(() => {
    if (suspended || !opened.current) return;
    opened.current = false;
    button.current?.focus();
  }, [suspended]);

  return (
    <View
      style={[
        sheet.box,
        { minHeight: controlHeight, backgroundColor: t.background, borderColor: focused ? t.ring : t.input },
        focused && { boxShadow: `0 0 0 1px ${t.ring}` },
      ]}
    >
      <TextInput
        {...focus}
        accessibilityLabel={label}
        placeholder={SEARCH_PROMPT}
        placeholderTextColor={t.mutedForeground}
        value={text}
        onChangeText={setText}
        onSubmitEditing={open}
        returnKeyType="search"
        maxLength={MAX_QUERY_LENGTH}
        autoCorrect={false}
        autoCapitalize="none"
        style={[sheet.input, { color: t.foreground, fontSize: phone ? font.title : font.body }]}
      />
      <Touchable
        ref={button}
        accessibilityLabel={iconLabel}
        onPress={open}
        style={[sheet.button, { height: controlHeight - 2 }]}
      >
        <Strokes path={MAGNIFIER} color={t.mutedForeground} size={16} strokeWidth={2.4} />
      </Touchable>
    </View>
  );
});

const sheet = StyleSheet.create({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    flexGrow: 1,
    flexShrink: 1,
    minWidth: 200,
    borderWidth: 1,
    borderRadius: uiRadius.md,
  },
  input: {
    flex: 1,
    alignSelf: 'stretch',
    minWidth: 0,
    paddingLeft: gap.md,
    paddingVertical: 0,
    // The box shows the focus; a browser's own outline would double it.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  button: { width: 40, alignItems: 'center', justifyContent: 'center' },
});
