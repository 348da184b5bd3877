/*
 * Lets the user choose the theme, the text size and high contrast. The values and their setters
 * come from `useTheme`, and nothing is stored here, so each control shows the theme's current
 * state and hands a new choice straight to the matching setter.
 */
import { SegmentedControl } from '../../kit/phone/phoneControls';
import { ListRow } from '../../kit/phone/phoneLists';
import { useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { LabelledRow, RowSwitch, RowsCard } from '../rows';

/** Belongs to no account; the browser front end shows it too. */
export function DisplaySection() {
  // `preference` is the choice itself, not the look that results from it, which is why "system"
  // can be shown as a third option beside light and dark. Nothing waits for the setters: their
  // results are discarded with `void`, and the controls stay usable during a change.
  const { preference, setPreference, textSize, setTextSize, highContrast, setHighContrast } = useTheme();
  return (
    <RowsCard label={t('settingsDisplay')} footer={t('textSizeNote')}>
      <LabelledRow label={t('appearance')}>
        <SegmentedControl
          compact
          accessibilityLabel={t('appearance')}
          options={[
            { value: 'light', label: t('themeLight') },
            { value: 'dark', label: t('themeDark') },
            { value: 'system', label: t('themeSystemShort') },
          ]}
          value={preference}
          onChange={(theme) => void setPreference(theme)}
        />
      </LabelledRow>
      <LabelledRow label={t('textSize')}>
        <SegmentedControl
          compact
          accessibilityLabel={t('textSize')}
          options={[
            { value: 'small', label: t('textSizeSmall') },
            { value: 'medium', label: t('textSizeMedium') },
            { value: 'large', label: t('textSizeLarge') },
          ]}
          value={textSize}
          onChange={(size) => void setTextSize(size)}
        />
      </LabelledRow>
      <ListRow
        label={t('highContrast')}
        trailing={
          <RowSwitch
            label={t('highContrast')}
            hint={t('highContrastNote')}
            value={highContrast}
            onChange={(on) => void setHighContrast(on)}
          />
        }
      />
    </RowsCard>
  );
}
