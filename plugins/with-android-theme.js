const { AndroidConfig, withAndroidColors, withAndroidColorsNight, withAndroidStyles } = require('expo/config-plugins');

const { Colors, Styles } = AndroidConfig;

/** `primary` of src/kit/theme/palettes.ts. */
const ACCENT = { light: '#1f4d60', dark: '#6fb6d6' };

const setAccent = (value) => (colors) => {
  colors.modResults = Colors.assignColorValue(colors.modResults, { name: 'colorAccent', value });
  return colors;
};

function applyAccent(styles) {
  styles.modResults = Styles.assignStylesValue(styles.modResults, {
    add: true,
    parent: Styles.getAppThemeGroup(),
    name: 'colorAccent',
    value: '@color/colorAccent',
  });
  return styles;
}

/** Gives the app's colour to what Android draws itself: alerts, the date dialog, the text cursor. */
module.exports = (config) => {
  const light = withAndroidColors(config, setAccent(ACCENT.light));
  return withAndroidStyles(withAndroidColorsNight(light, setAccent(ACCENT.dark)), applyAccent);
};
