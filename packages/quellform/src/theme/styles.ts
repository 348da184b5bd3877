/** The looks of the form around its controls: the page of a section, the section navigation and the problems dialog. */
import { centred, round } from './controlStyles';
import { defaultFormTheme } from './theme';
import { role } from './themeBridge';

export { controlStyles } from './controlStyles';

const covering = { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 } as const;
const scrim = () => role(covering, {}, { keys: { backgroundColor: 'scrim' } });
const smallTag = {
  alignSelf: 'flex-start',
  marginBottom: 4,
  borderRadius: 4,
  overflow: 'hidden',
  paddingHorizontal: 6,
  paddingVertical: 1,
  fontSize: 11,
  lineHeight: 16,
} as const;

/** The prompt's column in the wide layout. */
const PROMPT = { percent: 36, maxWidth: 300, gap: 24 } as const;

export const answerWidthBesidePrompt = (cardWidth: number): number =>
  Math.max(0, cardWidth - Math.min(PROMPT.maxWidth, (cardWidth * PROMPT.percent) / 100) - PROMPT.gap);

export const formStyles = {
  // page
  root: role({ flex: 1 }, { backgroundColor: 'canvas' }),
  page: role({ flex: 1 }, { overflow: 'pageScroll' }),
  shell: role({ width: '100%' }, { scrollMarginTop: 'scrollMargin' }),
  content: role(
    { width: '100%', maxWidth: 760, alignSelf: 'center', padding: 20 },
    { padding: 'formPadding', maxWidth: 'formMaxWidth' },
  ),
  layoutRow: role({ flexDirection: 'row', alignItems: 'flex-start', gap: 32 }),
  mainColumn: role({ flex: 1, minWidth: 0 }),
  progress: role({ marginBottom: 8, fontSize: 13, lineHeight: 18, fontWeight: '600' }, { color: 'muted' }),
  sectionTitle: role(
    // It gets the focus with each new section, which needs no frame around it.
    {
      marginBottom: 12,
      fontSize: 22,
      lineHeight: 30,
      fontWeight: '700',
      color: defaultFormTheme.text,
      outlineStyle: 'solid',
      outlineWidth: 0,
    },
    { color: 'brandDeep' },
  ),
  sectionCard: role(
    { borderWidth: 1, borderRadius: 12, paddingHorizontal: 16, overflow: 'hidden' },
    { backgroundColor: 'surface', borderColor: 'border', borderRadius: 'cardRadius' },
  ),
  sectionCardPhone: role(
    {
      borderWidth: 0,
      elevation: 1,
      shadowColor: 'transparent',
      shadowOpacity: 0.06,
      shadowRadius: 6,
      shadowOffset: { width: 0, height: 1 },
    },
    {},
    { keys: { shadowColor: 'shadow' } },
  ),
  /** Lets the card's edge take the place of the last question's line. */
  cardRows: role({ marginBottom: -1 }),

  // question card
  question: role(
    { paddingVertical: 16, borderBottomWidth: 1 },
    { borderBottomColor: 'border', scrollMarginTop: 'scrollMargin' },
  ),
  questionError: role({ borderLeftWidth: 3, marginLeft: -16, paddingLeft: 13 }, { borderLeftColor: 'dangerBorder' }),
  /** As wide as the card, without moving what stands in it. */
  questionHighlight: role({ marginHorizontal: -16, paddingHorizontal: 16 }, { backgroundColor: 'brandSoft' }),
  note: role(
    { borderLeftWidth: 3, marginHorizontal: -16, paddingLeft: 13, paddingRight: 16 },
    { backgroundColor: 'brandSoft', borderLeftColor: 'brand' },
  ),
  questionRow: role({ flexDirection: 'row', gap: PROMPT.gap }),
  questionLead: role({ width: `${PROMPT.percent}%`, maxWidth: PROMPT.maxWidth, flexGrow: 0, flexShrink: 0 }),
  questionBody: role({ flex: 1, minWidth: 0 }),
  questionHeader: role({ flexDirection: 'row', alignItems: 'flex-start', gap: 8 }),
  label: role({ marginBottom: 8, fontSize: 16, lineHeight: 24, fontWeight: '600' }, { color: 'ink' }),
  labelWithStatus: role({ flex: 1 }),
  labelInstruction: role({ fontStyle: 'italic', fontWeight: '500' }, { color: 'guidance' }),
  instructionTag: role(
    { ...smallTag, fontWeight: '700', letterSpacing: 0.4, textTransform: 'uppercase' },
    { color: 'guidance', backgroundColor: 'brandSoft' },
  ),
  codeChip: role(smallTag, { color: 'muted', backgroundColor: 'canvas' }),
  questionStatusBadge: role(
    { ...round(22), ...centred },
    { backgroundColor: 'brand' },
    { keys: { backgroundColor: 'success' } },
  ),
  questionStatusBadgeText: role(
    { fontSize: 13, lineHeight: 16, fontWeight: '700' },
    {},
    { keys: { color: 'onPrimary' } },
  ),
  required: role({}, { color: 'danger' }),
  hint: role({ marginBottom: 8, fontSize: 14, lineHeight: 20 }, { color: 'muted' }),
  guidance: role({ marginBottom: 8, fontSize: 14, lineHeight: 20 }, { color: 'guidance' }),
  english: role({ marginBottom: 8, fontSize: 13, lineHeight: 19, fontStyle: 'italic' }, { color: 'muted' }),
  error: role({ marginTop: 8, fontSize: 14, lineHeight: 20 }, { color: 'danger' }),

  // suggestions under a question
  assistHint: role({ marginTop: 8, fontSize: 13, lineHeight: 18 }, { color: 'muted' }),
  assistBox: role(
    { marginTop: 8, gap: 8, borderRadius: 8, padding: 10 },
    { backgroundColor: 'brandSoft', borderRadius: 'controlRadius' },
  ),
  assistText: role({ fontSize: 14, lineHeight: 20 }, { color: 'ink' }),
  assistButtons: role({ flexDirection: 'row', flexWrap: 'wrap', gap: 8 }),
  assistButton: role(
    { minHeight: 44, borderWidth: 1, borderRadius: 8, paddingHorizontal: 14, ...centred },
    { backgroundColor: 'surface', borderColor: 'brand', borderRadius: 'controlRadius' },
  ),
  assistButtonText: role({ fontSize: 14, lineHeight: 20, fontWeight: '700' }, { color: 'brandDeep' }),

  // footer
  navigation: role({ flexDirection: 'row', alignItems: 'center' }),
  footer: role({ gap: 8, marginTop: 16 }),
  footerBar: role(
    { height: 56, gap: 8, borderTopWidth: 1, paddingHorizontal: 12 },
    { backgroundColor: 'surface', borderTopColor: 'border' },
  ),
  navButton: role({
    minHeight: 44,
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 0,
    flexDirection: 'row',
    gap: 8,
    paddingHorizontal: 8,
  }),
  navText: role({ flexShrink: 1, textAlign: 'center' }),
  navSmallText: role({ fontSize: 14 }),
  draftStatus: role(
    { marginTop: 8, marginBottom: 24, fontSize: 13, lineHeight: 18, textAlign: 'right' },
    { color: 'muted' },
  ),

  // preview of the answers
  previewIntro: role({ marginBottom: 16, fontSize: 14, lineHeight: 20 }, { color: 'muted' }),
  previewAnswer: role({ fontSize: 16, lineHeight: 24 }, { color: 'ink' }),
  previewEmpty: role({ paddingVertical: 16, fontSize: 14, lineHeight: 20 }, { color: 'muted' }),
};

export const navigationStyles = {
  // status circle of a section
  circle: role(
    { ...round(22), borderWidth: 2, overflow: 'hidden', ...centred },
    { backgroundColor: 'surface', borderColor: 'controlBorder' },
  ),
  circleSmall: role(round(20)),
  circleComplete: role({}, { borderColor: 'brand' }),
  circleIssues: role({}, { borderColor: 'danger' }),
  circleActive: role({}, { backgroundColor: 'brand', borderColor: 'brand' }),
  circleGlyph: role({ fontSize: 13, lineHeight: 16, fontWeight: '700' }, { color: 'brand' }),
  circleGlyphSmall: role({ fontSize: 12, lineHeight: 14 }),
  circleGlyphIssues: role({}, { color: 'danger' }),
  circleGlyphActive: role({}, {}, { keys: { color: 'onPrimary' } }),
  circleDot: role(round(8), {}, { keys: { backgroundColor: 'onPrimary' } }),
  circleHalf: role({ position: 'absolute', top: 0, bottom: 0, left: 0, width: '50%' }, { backgroundColor: 'brand' }),

  // list of sections
  rail: role({ position: 'relative', width: 236, flexShrink: 0 }, { position: 'stickyRail' }),
  groupLabel: role(
    {
      marginTop: 8,
      marginBottom: 8,
      fontSize: 12,
      lineHeight: 16,
      fontWeight: '700',
      letterSpacing: 0.4,
      textTransform: 'uppercase',
    },
    { color: 'muted' },
  ),
  step: role({ minHeight: 40, flexDirection: 'row', gap: 12 }),
  stepRoomy: role({}, undefined, { overlay: role({ minHeight: 48 }) }),
  stepEntry: role({ opacity: 1 }, { opacity: 'entryTransition' }),
  stepEntering: role({ opacity: 0 }),
  stepRail: role({ width: 22, alignItems: 'center' }),
  stepLine: role({ width: 2, minHeight: 14, flexGrow: 1 }, { backgroundColor: 'border' }),
  stepLineDone: role({}, { backgroundColor: 'brand' }),
  stepText: role({ flex: 1, paddingBottom: 14, fontSize: 14, lineHeight: 22 }, { color: 'muted' }),
  stepTextStrong: role({}, { color: 'ink' }),
  stepTextIssues: role({}, { color: 'dangerStrong' }),
  moreNote: role({ marginLeft: 34, fontSize: 13, lineHeight: 18, fontStyle: 'italic' }, { color: 'muted' }),
  moreNoteInline: role({ fontSize: 12, lineHeight: 16, fontStyle: 'italic' }, { color: 'muted' }),

  // header of the narrower layout
  header: role({ marginBottom: 16 }),
  strip: role({
    width: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    marginBottom: 8,
    overflow: 'hidden',
  }),
  dotButton: role({ minWidth: 48, minHeight: 48, ...centred }),
  stripLine: role({ height: 2, minWidth: 12, flexGrow: 1 }, { backgroundColor: 'border' }),
  stripLineDone: role({}, { backgroundColor: 'brand' }),
  stripCount: role({ fontSize: 12, lineHeight: 16, fontWeight: '600' }, { color: 'muted' }),
  headerRow: role({
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
  }),
  headerLead: role({ flexShrink: 1, minWidth: 0 }),
  headerText: role({ fontSize: 14, lineHeight: 20, fontWeight: '700' }, { color: 'ink' }),
  headerHint: role({ fontSize: 13, lineHeight: 20, fontWeight: '600' }, { color: 'muted' }),
  headerHintRow: role({ flexShrink: 0, flexDirection: 'row', alignItems: 'center', gap: 8 }),
  menuBars: role({ gap: 3 }),
  menuBar: role({ width: 14, height: 2, borderRadius: 1 }, { backgroundColor: 'muted' }),

  // drawer
  overlay: role({ ...covering, zIndex: 1000 }, { position: 'overlayPosition' }),
  scrim: scrim(),
  panel: role(
    {
      position: 'absolute',
      top: 0,
      right: 0,
      bottom: 0,
      width: 320,
      maxWidth: '85%',
      paddingHorizontal: 16,
      paddingVertical: 10,
    },
    { backgroundColor: 'surface' },
  ),
  panelHeader: role({ flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' }),
  panelTitle: role(
    { fontSize: 16, lineHeight: 24, fontWeight: '700', color: defaultFormTheme.text },
    { color: 'brandDeep' },
    { overlay: role({ fontSize: 20, lineHeight: 28, fontWeight: '600' }, { color: 'ink' }) },
  ),
  panelList: role({ flex: 1 }),
  closeButton: role({ ...round(44), ...centred }),
  closeGlyph: role(
    { fontSize: 18, lineHeight: 22, color: defaultFormTheme.text },
    { color: 'brandDeep' },
    { overlay: role({}, { color: 'ink' }) },
  ),
};

export const problemsStyles = {
  overlay: role(
    { ...covering, zIndex: 1000, alignItems: 'center', justifyContent: 'flex-end' },
    { position: 'overlayPosition' },
  ),
  scrim: scrim(),
  panel: role(
    {
      width: '100%',
      maxWidth: 640,
      maxHeight: '80%',
      borderTopLeftRadius: 16,
      borderTopRightRadius: 16,
      paddingHorizontal: 16,
      paddingTop: 8,
      paddingBottom: 12,
    },
    { backgroundColor: 'surface' },
  ),
  header: role({ flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 }),
  title: role({ flex: 1, fontSize: 18, lineHeight: 26, fontWeight: '700' }, { color: 'brandDeep' }),
  close: role({ width: 44, height: 44, ...centred }),
  closeGlyph: role({ fontSize: 18, lineHeight: 22 }, { color: 'brandDeep' }),
  list: role({ flexShrink: 1 }),
  row: role(
    { flexDirection: 'row', alignItems: 'center', gap: 12, borderTopWidth: 1, paddingVertical: 12 },
    { borderTopColor: 'border' },
  ),
  rowText: role({ flex: 1 }),
  where: role({ fontSize: 14, lineHeight: 20, fontWeight: '600' }, { color: 'ink' }),
  reason: role({ fontSize: 14, lineHeight: 20 }, { color: 'dangerStrong' }),
  go: role(
    { minWidth: 64, minHeight: 44, borderRadius: 8, paddingHorizontal: 12, ...centred },
    { backgroundColor: 'brand', borderRadius: 'controlRadius' },
  ),
  goText: role({ fontSize: 15, lineHeight: 22, fontWeight: '700' }, {}, { keys: { color: 'onPrimary' } }),
  empty: role({ paddingVertical: 16, fontSize: 14, lineHeight: 20 }, { color: 'muted' }),
};
