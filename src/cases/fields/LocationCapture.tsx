/** Records where a household lives, with one tap. Nothing that goes wrong here keeps a form from being saved. */
import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { type Locator, locator as phoneLocator } from '../../platform/location';
import { createWarmUp, fixOf, type LocationFix, readPosition } from './locationFix';

interface NativeLocationCaptureProps {
  value: LocationFix | null;
  /** Null when the user takes the position back. */
  onChange: (fix: LocationFix | null) => void;
  disabled?: boolean | undefined;
  /** Follow the phone's position, so that a capture has it at once. */
  watching?: boolean | undefined;
  locator?: Locator | undefined;
}

/**
 * These values are also the translation keys that are handed to `t`, so both have to change
 * together.
 */
type Failure = 'locationDenied' | 'locationUnavailable' | 'locationTimeout';

function useCapture({ onChange, watching = false, locator = phoneLocator }: NativeLocationCaptureProps) {
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<Failure>();
  // Made once, with the locator of the first render, so that its subscription and best position
  // survive later renders.
  const [warmUp] = useState(() => createWarmUp(locator));
  // A capture can outlast many renders, its three attempts alone taking up to 33 seconds. Reading
  // through this ref hands the result to the present `onChange`.
  const latest = useRef({ onChange, watching });
  const isShown = useRef(true);
  const captures = useRef(0);

  useEffect(() => {
    latest.current = { onChange, watching };
  });
  useEffect(() => {
    // Set here as well as initially, because React's strict mode runs the cleanup once and then
    // the effect again; the flag would otherwise stay false.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  useEffect(() => {
    if (!watching) return undefined;
    void warmUp.start();
    // Stopping also forgets the best position, so a form that no longer watches gets no fix from
    // the warm-up.
    return warmUp.stop;
  }, [watching, warmUp]);

  async function findFix(): Promise<LocationFix | Failure> {
    if ((await locator.requestPermission()) !== 'granted') return 'locationDenied';
    // It could not start before while the permission was missing.
    if (latest.current.watching) void warmUp.start();
    // `readPosition` asks `usable` before each attempt, so a watch that was started just above can
    // still shorten this capture.
    const { position, timedOut } = await readPosition(locator, warmUp.usable);
    if (!position) return timedOut ? 'locationTimeout' : 'locationUnavailable';
    return fixOf(position) ?? 'locationUnavailable';
  }

  async function capture(): Promise<void> {
    captures.current += 1;
    const own = captures.current;
    setBusy(true);
    setFailure(undefined);
    // Whatever throws on the way, the permission request included, ends as a failure text and
    // leaves the form usable.
    const found = await findFix().catch((): Failure => 'locationUnavailable');
    // Only the newest capture of a component that is still mounted may report. An older one must
    // not clear `busy` or overwrite the result of its successor.
    if (own !== captures.current || !isShown.current) return;
    setBusy(false);
    // Failures are strings and fixes are objects, so the type alone decides.
    if (typeof found === 'string') setFailure(found);
    else latest.current.onChange(found);
  }

  return {
    busy,
    failure,
    capture: () => void capture(),
    clear: () => {
      setFailure(undefined);
      onChange(null);
    },
  };
}

export function NativeLocationCapture(props: NativeLocationCaptureProps) {
  const { value, disabled = false } = props;
  const styles = useUiStyles();
  const { busy, failure, capture, clear } = useCapture(props);
  // With the buttons off during a capture, a second tap cannot start another one, and a position
  // that was just cleared is not filled in again by a capture still running.
  const isOff = disabled || busy;
  return (
    <View style={{ gap: spacing.xs }}>
      {value ? (
        <>
          <Text style={styles.text}>
            {value.accuracy_m === null
              ? t('locationCapturedNoAccuracy')
              : t('locationCaptured', { meters: Math.round(value.accuracy_m) })}
          </Text>
          <Row>
            <Button kind="secondary" label={t('locationRetake')} disabled={isOff} loading={busy} onPress={capture} />
            <Button kind="secondary" label={t('locationClear')} disabled={isOff} onPress={clear} />
          </Row>
        </>
      ) : (
        <Button
          kind="secondary"
          label={t(busy ? 'locationCapturing' : 'locationCapture')}
          disabled={isOff}
          loading={busy}
          onPress={capture}
        />
      )}
      <ErrorText text={failure && t(failure)} />
      {!value && !failure && <Text style={styles.muted}>{t('locationHelp')}</Text>}
    </View>
  );
}
