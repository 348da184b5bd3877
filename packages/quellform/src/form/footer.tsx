/** The way forward and back, and in the browser the draft's own buttons. */
import { memo } from 'react';
import type { UiMessages } from '../engine/messages';
import type { DraftStatus } from './draftController';
import { useElements } from './elements';
import { controlStyles, formStyles as styles } from './styles';
import { useFormTheme } from './theme';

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

interface FormFooterProps {
  canGoBack: boolean;
  /** Whether another section follows. */
  canGoForward: boolean;
  canSave: boolean;
  compact: boolean;
  draftStatus: DraftStatus;
  messages: UiMessages;
  narrow: boolean;
  onBack: () => void;
  onNext: () => void;
  onPreview: () => void;
  onSave: () => void;
}

export const FormFooter = memo(function FormFooter({
  canGoBack,
  canGoForward,
  canSave,
  compact,
  draftStatus,
  messages,
  narrow,
  onBack,
  onNext,
  onPreview,
  onSave,
}: FormFooterProps) {
  const { View, Text, Pressable } = useElements();
  const theme = useFormTheme();
  const quiet =
    compact && theme?.disabledBackground && theme.disabledText
      ? { button: { backgroundColor: theme.disabledBackground }, text: { color: theme.disabledText } }
      : { button: controlStyles.buttonDisabled };

  const button = (
    label: string,
    onPress: () => void,
    { icon, primary = false, enabled = true }: { icon?: FooterIconName; primary?: boolean; enabled?: boolean } = {},
  ) => (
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
      {icon && icon !== 'next' && <FooterIcon name={icon} />}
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
      {icon === 'next' && <FooterIcon name="next" />}
    </Pressable>
  );

  return (
    <View testID="form-footer" style={[styles.navigation, compact ? styles.footerBar : styles.footer]}>
      {button(messages.back, onBack, { enabled: canGoBack })}
      {!compact &&
        button(draftStatus === 'saving' ? messages.saving : messages.saveDraft, onSave, {
          icon: 'save',
          enabled: canSave,
        })}
      {!compact && button(messages.previewAnswers, onPreview, { icon: 'preview' })}
      {button(canGoForward ? messages.next : messages.complete, onNext, { icon: 'next', primary: true })}
    </View>
  );
});
