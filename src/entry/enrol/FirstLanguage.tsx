import { Text, View } from 'react-native';
import { MenuChoiceRow } from '../../kit/choices';
import { Card } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { useUiLanguages } from '../../server/uiPacks';

interface FirstLanguageProps {
  /** The code of the language in which the phone shows the question. */
  value: string;
  onChoose: (code: string) => void;
}

/** The first thing that a new phone asks. */
export function FirstLanguage({ value, onChoose }: FirstLanguageProps) {
  const styles = useUiStyles();
  const title = t('chooseLanguageTitle');
  return (
    <Screen title={title}>
      <Text style={styles.muted}>{t('chooseLanguageHint')}</Text>
      <Card>
        <View accessibilityRole="radiogroup" accessibilityLabel={title} testID="first-language">
          {useUiLanguages().map(({ code, label, language }) => (
            <MenuChoiceRow
              key={code}
              label={label}
              language={language}
              selected={code === value}
              onPress={() => onChoose(code)}
            />
          ))}
        </View>
      </Card>
    </Screen>
  );
}
