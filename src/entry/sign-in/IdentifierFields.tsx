/** Who signs in: an e-mail address, a mobile number or, in the demo, a user name. */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { Field } from '../../kit/phone/Field';
import { FieldLabel, SegmentedControl, TextField } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { normalizeUsername } from '../enrol/demoRules';
import { MOBILE_MAX_CHARS, nextMobileDigits, normalizeMobileIdentifier } from './signInCodes';

/**
 * The kinds a user can choose between; 'username' is missing because only the demo sets it.
 */
type IdentifierKind = 'email' | 'mobile';

export interface Identifier {
  kind: IdentifierKind | 'username';
  text: string;
  setText: (text: string) => void;
  setKind: (kind: IdentifierKind) => void;
  /** As the server takes it; none while a mobile number is not complete. */
  typed: () => string | undefined;
  /**
   * True as soon as `typed` gives some text. The form of an e-mail address is not checked, so a
   * single letter is enough.
   */
  ready: boolean;
}

/**
 * Keeps the chosen kind and the raw text, and derives the rest on each render. For a mobile
 * number, '90000 00017' is typed as '+919000000017', while nine digits give undefined and leave
 * `ready` false.
 */
export function useIdentifier(inDemo = false): Identifier {
  const [chosen, setChosen] = useState<IdentifierKind>('email');
  const [text, setText] = useState('');
  const kind = inDemo ? 'username' : chosen;
  const typed = () =>
    kind === 'mobile' ? normalizeMobileIdentifier(text) : kind === 'username' ? normalizeUsername(text) : text.trim();
  return {
    kind,
    text,
    setText,
    setKind(next) {
      // Choosing the same kind again keeps the text. A real change empties it, because an e-mail
      // address makes no sense in a field for digits.
      if (next === chosen) return;
      setChosen(next);
      setText('');
    },
    typed,
    ready: Boolean(typed()),
  };
}

export interface IdentifierFieldsProps {
  identifier: Identifier;
  busy: boolean;
  emailPlaceholder?: string | undefined;
  onKindChange: () => void;
}

/**
 * The mobile field shows +91 as a fixed prefix and keeps only the digits after it. Each edit goes
 * through `nextMobileDigits` together with the old text, so that an eleventh digit can be refused:
 * '9000000017' stays as it was.
 */
export function IdentifierFields({ identifier, busy, emailPlaceholder, onKindChange }: IdentifierFieldsProps) {
  const styles = useUiStyles();
  const { kind, text, setText } = identifier;
  // 'email' and 'mobile' serve as translation keys too, so a new kind needs a text of the same
  // name.
  const label = t(kind === 'username' ? 'demoSignInUsername' : kind);
  const plain = { accessibilityLabel: label, value: text, editable: !busy };
  return (
    <>
      {kind !== 'username' && (
        <SegmentedControl
          accessibilityLabel={t('signInIdentifierType')}
          options={[
            { value: 'email', label: t('email') },
            { value: 'mobile', label: t('mobile') },
          ]}
          value={kind}
          disabled={busy}
          onChange={(next) => {
            // The kind changes first, then the parent is told; `SignIn` uses that to clear its
            // message.
            identifier.setKind(next);
            onKindChange();
          }}
        />
      )}
      <Field>
        <FieldLabel label={label} />
        {kind === 'mobile' ? (
          <View style={styles.phoneInputRow}>
            <Text accessibilityLabel={t('countryCodeIndia')} style={styles.phonePrefix}>
              +91
            </Text>
            <TextField
              {...plain}
              style={styles.phoneInput}
              keyboardType="phone-pad"
              autoComplete="tel"
              maxLength={MOBILE_MAX_CHARS}
              onChangeText={(next) => setText(nextMobileDigits(text, next))}
            />
          </View>
        ) : (
          <TextField
            {...plain}
            placeholder={kind === 'email' ? emailPlaceholder : undefined}
            keyboardType={kind === 'email' ? 'email-address' : 'default'}
            autoCapitalize="none"
            autoCorrect={false}
            autoComplete="username"
            onChangeText={setText}
          />
        )}
      </Field>
    </>
  );
}
