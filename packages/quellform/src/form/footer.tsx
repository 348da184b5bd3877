/** The way forward and back, and in the browser the draft's own buttons. */
import { memo } from 'react';
import type { UiMessages } from '../engine/messages';
import { controlStyles, formStyles as styles } from '../theme/styles';
import { useFormTheme } from '../theme/theme';
import { type DraftStatusSource, useDraftStatus } from './draftStatus';
import { useElements } from './elements';

type FooterIconName = 'save' | 'preview' | 'next';

const ICON_PATHS: Record<FooterIconName, string[]> = {
  save: ['M5 3h11l4 4v13a1 1 0 01-1 1H5a1 1 0 01-1-1V4a1 1 0 011-1z', 'M8 3v5h7V3M8 21v-7h8v7'],
  preview: ['M2 12s3.6-7 10-7 10 7 10 7-3.6 7-10 7-10-7-10-7z'],
  next: ['M5 12h14M13 6l6 6-6 6'],
};

/** An outline that a page may recolour by its stroke; nothing where the host draws no vectors. */
function FooterIcon({ name }: { name: FooterIconName }) {
  const { Svg, SvgPath, SvgCircle } = useElements();
  const theme = useFormTheme();
  if (!Svg || !SvgPath || !SvgCircle) return null;
  const outline = {
    fill: 'none',
    stroke: name === 'next' ? (theme?.onPrimary ?? '#ffffff') : (theme?.primary ?? '#004687'),
    strokeWidth: 2,
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
  } as const;
  return (
    <Svg width={20} height={20} viewBox="0 0 24 24" fill="none" aria-hidden focusable={false}>
      {ICON_PATHS[name].map((path) => (
        <SvgPath key={path} d={path} {...outline} />
      ))}
      {name === 'preview' && <SvgCircle cx={12} cy={12} r={3} {...outline} />}
    </Svg>
  );
}

interface ButtonProps {
  label: string;
  onPress: () => void;
  icon?: FooterIconName;
  primary?: boolean;
  enabled?: boolean;
  compact?: boolean;
  narrow: boolean;
}

function FooterButton({ label, onPress, icon, primary = false, enabled = true, compact = false, narrow }: ButtonProps) {
  const { Text, Pressable } = useElements();
  const theme = useFormTheme();
  // Four buttons side by side leave a narrow page no room for more than their words.
  const hasIcon = icon !== undefined && (compact || !narrow);
  const quiet =
    compact && theme?.disabledBackground && theme.disabledText
      ? { button: { backgroundColor: theme.disabledBackground }, text: { color: theme.disabledText } }
      : { button: controlStyles.buttonDisabled };
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-disabled={!enabled}
      disabled={!enabled}
      onPress={onPress}
      style={[
        controlStyles.button,
        !primary && controlStyles.buttonSecondary,
        styles.navButton,
        !enabled && quiet.button,
      ]}
    >
      {hasIcon && icon !== 'next' && <FooterIcon name={icon} />}
      <Text
        {...(compact && { numberOfLines: 1 })}
        style={[
          primary ? controlStyles.buttonText : controlStyles.buttonTextSecondary,
          styles.navText,
          narrow && styles.navSmallText,
          !enabled && quiet.text,
        ]}
      >
        {label}
      </Text>
      {hasIcon && icon === 'next' && <FooterIcon name="next" />}
    </Pressable>
  );
}

interface SaveProps {
  canSave: boolean;
  draftStatus: DraftStatusSource;
  messages: UiMessages;
  narrow: boolean;
  onSave: () => void;
}

function SaveButton({ canSave, draftStatus, messages, narrow, onSave }: SaveProps) {
  const saving = useDraftStatus(draftStatus) === 'saving';
  const label = saving ? messages.saving : messages.saveDraft;
  return <FooterButton label={label} icon="save" enabled={canSave && !saving} narrow={narrow} onPress={onSave} />;
}

export function DraftStatusLine({
  draftId,
  draftStatus,
  messages,
}: Pick<SaveProps, 'draftStatus' | 'messages'> & { draftId: string }) {
  const { Text } = useElements();
  const status = useDraftStatus(draftStatus);
  const texts = {
    idle: messages.draftId(draftId),
    saving: messages.draftId(draftId),
    saved: messages.draftSaved(draftId),
    error: messages.draftSaveFailed,
  };
  return (
    <Text aria-live="polite" style={styles.draftStatus}>
      {texts[status]}
    </Text>
  );
}

interface FormFooterProps extends SaveProps {
  canGoBack: boolean;
  /** Whether another section follows. */
  canGoForward: boolean;
  compact: boolean;
  onBack: () => void;
  onNext: () => void;
  onPreview: () => void;
}

export const FormFooter = memo(function FormFooter(props: FormFooterProps) {
  const { View } = useElements();
  const { canGoBack, canGoForward, compact, messages, narrow, onBack, onNext, onPreview } = props;
  const look = { compact, narrow };
  return (
    <View testID="form-footer" style={[styles.navigation, compact ? styles.footerBar : styles.footer]}>
      <FooterButton {...look} label={messages.back} enabled={canGoBack} onPress={onBack} />
      {!compact && (
        <>
          <SaveButton {...props} />
          <FooterButton {...look} label={messages.previewAnswers} icon="preview" onPress={onPreview} />
        </>
      )}
      <FooterButton
        {...look}
        primary
        label={canGoForward ? messages.next : messages.complete}
        icon="next"
        onPress={onNext}
      />
    </View>
  );
});
