/** One category of a case's answers. */
import { memo, type ReactNode, useMemo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import type { CategoryDetail, CategoryItem, CategorySubcategory } from '../../coding/contracts/category';
import { heading } from '../../kit/accessibility';
import { Icon, sectionIcon } from '../../kit/icons';
import { Card } from '../../kit/phone/phoneLists';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import type { JsonValue } from '../../lib/check';
import { collectPaths } from '../../store/media/attachmentPaths';
import { AttachmentGallery } from '../media/AttachmentGallery';
import { ImageViewerProvider } from '../media/ImageViewerProvider';
import type { RenderMedia } from '../media/renderMedia';
import { answerText, splitFieldId, subcategoryHeading } from './answerText';
import {
  type CategoryCard,
  type CategoryNav,
  categoryCards,
  categoryMode,
  groupDiseaseHistory,
  navEntry,
  summaryPlacement,
} from './categoryLayout';
import { PanelHeading } from './PanelHeading';
import { QuestionRows } from './QuestionRows';

interface MediaProps {
  renderMedia?: RenderMedia | undefined;
  /** Changes with the case and the category. */
  workspaceIdentity: string;
}

interface CategoryPanelProps extends MediaProps {
  category: CategoryDetail;
  categoryNav?: CategoryNav;
  afterContent?: ReactNode;
}

export function CategoryPanel({ category, categoryNav, afterContent, ...media }: CategoryPanelProps) {
  const cards = useMemo(() => categoryCards(category, categoryNav), [category, categoryNav]);
  const images = useMemo(() => {
    const items = cards.flatMap((card) => card.items);
    return collectPaths(items, true).attachments.filter(({ kind }) => kind === 'image' || kind === 'local');
  }, [cards]);
  return (
    <ImageViewerProvider images={images} renderMedia={media.renderMedia}>
      <View role="group" aria-label={category.label} style={sheet.panel}>
        {summaryPlacement(categoryMode(category, categoryNav), category.summary_items) === 'before' ? (
          <SymptomSummary items={category.summary_items} />
        ) : (
          <CategoryTitle label={category.label} iconName={navEntry(category.code, categoryNav)?.icon_name} />
        )}
        <Cards cards={cards} {...media} />
        {afterContent}
      </View>
    </ImageViewerProvider>
  );
}

export function CategoryTitle({ label, iconName }: { label: string; iconName?: string | null | undefined }) {
  const { ui, typography } = useTheme();
  return (
    <View style={sheet.title}>
      {iconName ? <Icon name={sectionIcon(iconName)} size={24} color={ui.primary} /> : null}
      <Text {...heading(2)} style={[typography.heading, sheet.titleText, { color: ui.foreground }]}>
        {label}
      </Text>
    </View>
  );
}

// A category can have hundreds of rows, and the screen around them renders with every request.
const Cards = memo(({ cards, ...media }: MediaProps & { cards: CategoryCard[] }) =>
  cards.map((card, at) =>
    'history' in card ? (
      <DiseaseHistoryCard key="history" items={card.items} titled={card.history === 'titled'} {...media} />
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: gathered subcategories may share a code
      <SubcategoryCard key={at} subcategory={card} {...media} />
    ),
  ),
);

function SubcategoryCard({ subcategory, ...media }: MediaProps & { subcategory: CategorySubcategory }) {
  const { label, items, render_mode } = subcategory;
  const title = subcategoryHeading(label);
  return (
    <Card style={sheet.card}>
      {title ? <PanelHeading>{title}</PanelHeading> : null}
      {render_mode === 'media_gallery' ? (
        <AttachmentGallery items={items} label={label} {...media} />
      ) : (
        <QuestionRows items={items} renderMedia={media.renderMedia} />
      )}
    </Card>
  );
}

function DiseaseHistoryCard({ items, titled, renderMedia }: MediaProps & { items: CategoryItem[]; titled: boolean }) {
  const { ui, mode } = useTheme();
  const styles = useUiStyles();
  const { positive, negative, remaining } = groupDiseaseHistory(items);
  const questions = (labels: string[]) => labels.map((label) => splitFieldId(label).text);
  const alarming = { backgroundColor: ui.destructiveSoft, color: mode === 'dark' ? ui.foreground : ui.destructiveText };
  return (
    <View role="group" aria-label="Disease history summary" style={[styles.card, sheet.card]}>
      {titled && <PanelHeading>Disease / Co-morbidity</PanelHeading>}
      <PanelHeading level={3}>Diagnosed by Health Professional</PanelHeading>
      <Text style={[styles.text, sheet.box, alarming]}>
        {questions(positive).join('\n') || 'No positive diagnoses found.'}
      </Text>
      <PanelHeading level={3}>Absent</PanelHeading>
      <Text style={[styles.text, sheet.box, { backgroundColor: ui.successTint }]}>
        {questions(negative).join(', ') || 'No negative diagnoses found.'}
      </Text>
      {remaining.length > 0 && (
        <>
          <PanelHeading level={3}>Medical History (Responses)</PanelHeading>
          <QuestionRows items={remaining} renderMedia={renderMedia} />
        </>
      )}
    </View>
  );
}

function SymptomSummary({ items }: { items: JsonValue[] }) {
  const { ui, typography } = useTheme();
  return (
    <Card>
      <PanelHeading>Symptoms on VA Interview</PanelHeading>
      <Row>
        {items.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: symptoms may repeat, and the order is fixed
          <Text key={at} style={[typography.subhead, sheet.chip, { backgroundColor: ui.muted, color: ui.foreground }]}>
            {answerText(item)}
          </Text>
        ))}
      </Row>
    </Card>
  );
}

const sheet = StyleSheet.create({
  panel: { gap: spacing.sm },
  title: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: spacing.xs },
  titleText: { flexShrink: 1, textAlign: 'center' },
  card: { gap: spacing.xs },
  box: { overflow: 'hidden', borderRadius: radius.md, padding: spacing.sm },
  chip: {
    maxWidth: '100%',
    overflow: 'hidden',
    borderRadius: spacing.md,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xxs,
  },
});
