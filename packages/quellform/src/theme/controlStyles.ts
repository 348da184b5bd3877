/** The looks of the question controls. */
import type { ImageStyle } from 'react-native';
import { defaultFormTheme } from './theme';
import { role } from './themeBridge';

const picture = (style: ImageStyle): ImageStyle => style;

export const centred = { alignItems: 'center', justifyContent: 'center' } as const;
export const round = (size: number) => ({ width: size, height: size, borderRadius: size / 2 });

export const controlStyles = {
  // text fields
  input: role(
    { minHeight: 44, borderWidth: 1, borderRadius: 8, paddingHorizontal: 12, paddingVertical: 9, fontSize: 16 },
    { color: 'ink', backgroundColor: 'surface', borderColor: 'controlBorder', borderRadius: 'controlRadius' },
    { overlay: role({ borderWidth: 2 }, { borderColor: 'border' }) },
  ),
  // The border shows the focus; a browser's own outline would double it.
  inputFocused: role({ borderWidth: 2, outlineStyle: 'solid', outlineWidth: 0 }, { borderColor: 'brand' }),
  narrativeInput: role({ minHeight: 160, textAlignVertical: 'top' }),
  inputError: role({}, { borderColor: 'danger' }, { overlay: role({}, { borderColor: 'dangerSoft' }) }),
  // In a theme of high contrast the borders are too dark to write on.
  inputReadOnly: role(
    { backgroundColor: defaultFormTheme.surfaceAlt },
    { backgroundColor: 'border' },
    { keys: { backgroundColor: 'surfaceAlt' } },
  ),
  searchInput: role({ marginTop: 8 }),

  // choices
  choice: role(
    {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      marginTop: 8,
      borderWidth: 1,
      borderRadius: 8,
      paddingHorizontal: 12,
      paddingVertical: 11,
    },
    { backgroundColor: 'surface', borderColor: 'controlBorder', borderRadius: 'controlRadius' },
    { overlay: role({}, { borderColor: 'surface' }) },
  ),
  choiceSelected: role(
    {},
    { backgroundColor: 'brandSoft', borderColor: 'brand' },
    { overlay: role({}, { borderColor: 'brandSoft' }) },
  ),
  choiceGroup: role(
    { marginTop: 8, borderWidth: 1, borderRadius: 8, overflow: 'hidden' },
    { backgroundColor: 'surface', borderColor: 'border', borderRadius: 'controlRadius' },
  ),
  choiceGrouped: role({}, undefined, { overlay: role({ marginTop: 0, borderWidth: 0, borderRadius: 0 }) }),
  choiceSeparator: role({ height: 1, marginLeft: 46 }, { backgroundColor: 'border' }),
  choiceText: role({ fontSize: 16, lineHeight: 24 }, { color: 'inkSubtle' }),
  choiceTextFill: role({ flex: 1 }),
  choiceTextSelected: role({}, undefined, { overlay: role({ fontWeight: '600' }) }),
  choiceEnglish: role(
    { fontSize: 13, lineHeight: 19, fontStyle: 'italic' },
    { color: 'muted' },
    { overlay: role({ fontSize: 16, lineHeight: 24, fontStyle: 'normal', fontWeight: '400' }, { color: 'ink' }) },
  ),
  choiceIndicator: role(
    { width: 22, height: 22, flexShrink: 0, borderWidth: 2, ...centred },
    { backgroundColor: 'surface', borderColor: 'controlBorder' },
  ),
  choiceIndicatorRadio: role({ borderRadius: 11 }),
  choiceIndicatorCheckbox: role({ borderRadius: 4 }),
  choiceIndicatorSelected: role({}, { borderColor: 'brand' }),
  choiceIndicatorRadioDot: role(round(10), { backgroundColor: 'brand' }),
  choiceIndicatorCheckboxSelected: role({}, { backgroundColor: 'brand' }),
  choiceIndicatorCheck: role({ fontSize: 14, lineHeight: 16, fontWeight: '700' }, {}, { keys: { color: 'onPrimary' } }),

  // arrangements of choices
  choiceRow: role({ flexDirection: 'row', flexWrap: 'wrap', marginTop: 7 }),
  choiceInline: role({ marginTop: 0, marginRight: 7, marginBottom: 7 }),
  choicePacked: role({ flexGrow: 0, flexBasis: 'auto' }),
  choiceLikert: role({
    flexGrow: 1,
    flexBasis: 0,
    flexDirection: 'column',
    marginTop: 0,
    marginRight: 7,
    marginBottom: 7,
    paddingHorizontal: 4,
    ...centred,
  }),
  choiceBare: role({ borderWidth: 0, backgroundColor: 'transparent' }, { backgroundColor: 'surface' }),
  choiceGrid: role({ flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 8 }),
  choiceCell: role({ marginTop: 0 }),
  dropdownList: role({ marginTop: 4 }),

  // numbers, stars and units
  numberRow: role({ flexDirection: 'row', alignItems: 'center', gap: 8 }),
  numberInput: role({ flexShrink: 1, textAlign: 'center' }),
  stepButton: role(
    { width: 44, height: 44, borderWidth: 1, borderRadius: 8, ...centred },
    { backgroundColor: 'surface', borderColor: 'controlBorder', borderRadius: 'controlRadius' },
    { overlay: role({}, { backgroundColor: 'brandSoft' }) },
  ),
  stepGlyph: role(
    { fontSize: 22, lineHeight: 26, fontWeight: '700', color: defaultFormTheme.text },
    { color: 'brandDeep' },
  ),
  unit: role({ fontSize: 16, lineHeight: 24 }, { color: 'muted' }),
  star: role({ minHeight: 44, paddingHorizontal: 3, paddingVertical: 2, ...centred }),
  starFilled: role({ fontSize: 26 }, { color: 'brand' }),
  starEmpty: role({ fontSize: 26 }, { color: 'controlBorder' }),

  // dates and times
  dateGroup: role({ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 }),
  dateField: role(
    {
      minHeight: 44,
      maxWidth: '100%',
      flexDirection: 'row',
      alignItems: 'center',
      borderWidth: 1,
      borderRadius: 8,
    },
    { backgroundColor: 'surface', borderColor: 'controlBorder', borderRadius: 'controlRadius' },
    { overlay: role({}, { borderColor: 'border' }) },
  ),
  datePart: role(
    {
      minHeight: 40,
      borderWidth: 0,
      paddingHorizontal: 4,
      paddingVertical: 0,
      textAlign: 'center',
    },
    { backgroundColor: 'surface' },
  ),
  datePartDay: role({ width: 44 }),
  datePartMonth: role({ minWidth: 72 }),
  datePartYear: role({ width: 68 }),
  dateSeparator: role({ fontSize: 16, lineHeight: 24 }, { color: 'muted' }),
  hiddenPicker: role({ position: 'absolute', width: 1, height: 1, opacity: 0 }),
  timeInput: role({ width: 144, maxWidth: '100%' }),
  dateTimeInput: role({ width: 256, maxWidth: '100%' }),
  dateButton: role({ flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 }),
  dateButtonText: role({ flex: 1, fontSize: 16, lineHeight: 24 }, { color: 'ink' }),
  dateButtonPlaceholder: role({}, { color: 'muted' }),
  formatHint: role({ width: '100%', marginTop: 4, fontSize: 13, lineHeight: 18 }, { color: 'muted' }),

  hint: role({ fontSize: 14, lineHeight: 20 }, { color: 'muted' }),
  /** For assistive technology only. */
  hidden: role({ position: 'absolute', width: 1, height: 1, overflow: 'hidden', opacity: 0 }),

  // buttons
  actionRow: role({ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'stretch', gap: 8, marginTop: 8 }),
  button: role(
    { minHeight: 44, borderRadius: 8, paddingHorizontal: 18, paddingVertical: 12, ...centred },
    { backgroundColor: 'brand', borderRadius: 'controlRadius' },
  ),
  buttonSecondary: role({}, { backgroundColor: 'border' }, { keys: { backgroundColor: 'primarySoft' } }),
  buttonError: role({}, { backgroundColor: 'danger' }),
  buttonSecondaryError: role({ borderWidth: 1 }, { borderColor: 'danger' }),
  buttonDanger: role({}, { backgroundColor: 'dangerSoft' }),
  buttonDisabled: role({ opacity: 0.45 }),
  buttonCompact: role({ paddingHorizontal: 12, paddingVertical: 8 }),
  buttonText: role(
    { fontSize: 16, lineHeight: 20, fontWeight: '700' },
    { color: 'surface' },
    { keys: { color: 'onPrimary' } },
  ),
  buttonTextSecondary: role(
    { fontSize: 16, lineHeight: 20, fontWeight: '700', color: defaultFormTheme.text },
    { color: 'brandDeep' },
  ),
  buttonTextDanger: role({ fontSize: 16, lineHeight: 20, fontWeight: '700' }, { color: 'dangerStrong' }),
  actionButton: role({
    minHeight: 48,
    flexGrow: 1,
    flexDirection: 'row',
    gap: 8,
    paddingHorizontal: 10,
  }),
  actionButtonText: role({ flexShrink: 1, textAlign: 'center' }),
  textDangerButton: role({ minHeight: 48, paddingHorizontal: 10, ...centred }),

  // recordings
  recordingStatus: role({ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, marginTop: 8 }),
  recordingDot: role(round(12), { backgroundColor: 'danger' }),
  recordingDotPaused: role({}, { backgroundColor: 'muted' }),
  recordingTrack: role(
    { width: '100%', height: 4, borderRadius: 2, overflow: 'hidden' },
    { backgroundColor: 'border' },
  ),
  recordingFill: role({ height: 4 }, { backgroundColor: 'brand' }),
  audioTimer: role({ fontSize: 16, lineHeight: 24, fontVariant: ['tabular-nums'] }, { color: 'ink' }),

  // pictures and files
  imageFrame: role(
    { minHeight: 220, marginTop: 8, borderRadius: 8, overflow: 'hidden', justifyContent: 'center' },
    { backgroundColor: 'imageBackground', borderRadius: 'controlRadius' },
  ),
  image: picture({ width: '100%', height: 260, resizeMode: 'contain' }),
  attachmentName: role({ marginTop: 4, fontSize: 14, lineHeight: 20 }, { color: 'inkSubtle' }),
  attachmentError: role({ marginTop: 8, fontSize: 14, lineHeight: 20 }, { color: 'danger' }),
  viewerOverlay: role(
    { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: 1000 },
    {},
    { keys: { backgroundColor: 'scrim' } },
  ),
  viewerImage: picture({ width: '100%', height: '80%', resizeMode: 'contain' }),
  viewerBar: role({ flexDirection: 'row', justifyContent: 'flex-end', gap: 12, padding: 16 }),
};
