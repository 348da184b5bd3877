import { View } from 'react-native';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { spacing } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { type CodeNowProps, useCodeNow } from './useCodeNow';

/** Lets an interviewer who also codes take their own interview without going through the queue. */
export function CodeNowButton(props: CodeNowProps) {
  const { phase, message, dialog, start, cancel, confirmRelease } = useCodeNow(props);
  const isLoading = phase === 'loading' || phase === 'waiting';
  return (
    <View style={{ gap: spacing.xs, flexShrink: 1 }}>
      {phase !== 'heldByAnother' && (
        <Button label={t('codeNow')} disabled={props.disabled} loading={isLoading} onPress={start} />
      )}
      {phase === 'waiting' && <Button kind="secondary" label={t('cancel')} onPress={cancel} />}
      {phase === 'releaseOffered' && (
        <Button kind="danger" label={t('codeNowReleaseAction')} onPress={confirmRelease} />
      )}
      <ErrorText text={message} />
      {dialog}
    </View>
  );
}
