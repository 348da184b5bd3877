/*
 * Lets the user enter an existing PIN, with the digits and the choice between the two forms both
 * held in the unlock state. The boxes also offer a link that switches to the longer form.
 */
import { Field } from '../../kit/phone/Field';
import { FieldLabel, PasswordInput, TextLink } from '../../kit/phone/phoneControls';
import { t } from '../../language/i18n';
import { PIN_MAX_LENGTH, PIN_MIN_LENGTH } from '../../store/db/storeKeys';
import { PinBoxes } from './PinBoxes';
import type { UnlockState } from './useUnlock';

/** Boxes for the usual PIN of six digits, or a field for a longer one. */
export function PinEntry({ state }: { state: UnlockState }) {
  const { pin, setPin } = state;
  if (!state.longPin) {
    return (
      <>
        <PinBoxes label={t('pin')} value={pin} onChange={setPin} shakeSignal={state.shakeCount} />
        <TextLink label={t('pinLonger')} disabled={state.busy} onPress={state.useLongPin} testID="pin-longer-link" />
      </>
    );
  }
  // Pasted text can hold more than digits, so everything else is removed before the length is cut.
  // The keyboard's submit key does nothing while the PIN is shorter than PIN_MIN_LENGTH.
  return (
    <Field>
      <FieldLabel label={t('pin')} />
      <PasswordInput
        accessibilityLabel={t('pin')}
        showLabel={t('pinShow')}
        hideLabel={t('pinHide')}
        keyboardType="number-pad"
        autoComplete="off"
        importantForAutofill="no"
        autoFocus
        maxLength={PIN_MAX_LENGTH}
        value={pin}
        onChangeText={(text) => setPin(text.replace(/\D/g, '').slice(0, PIN_MAX_LENGTH))}
        onSubmitEditing={() => pin.length >= PIN_MIN_LENGTH && state.unlock()}
      />
    </Field>
  );
}
