/** The cards that tell about a code: its details, its place in the hierarchy, and its related terms. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { isExtension } from '../../coding/icd11/expression';
import {
  type DorisDetails,
  type DorisHierarchy,
  type DorisOption,
  type PickerItem,
  parseDorisDetails,
  parseDorisHierarchy,
  parseDorisRelated,
  type RelatedChapter,
} from '../../coding/icd11/guidanceReplies';
import { BulletItem } from '../../kit/choices';
import {
  Alert,
  Body,
  Button,
  font,
  gap,
  HIT_SLOP,
  Input,
  Label,
  Muted,
  SectionTitle,
  useUi,
} from '../../kit/desk/formKit';
import { Touchable } from '../../kit/Touchable';
import { controls } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { ContextBadges } from './ContextBadges';
import { LoadView, Panel, useCardLoad } from './cardParts';
import type { Post } from './usePost';

interface CardProps {
  post: Post;
  onClose: () => void;
}

export function DetailsCard({
  item,
  post,
  onHierarchy,
  onClose,
}: CardProps & { item: PickerItem; onHierarchy: () => void }) {
  const { code } = item;
  const state = useCardLoad(() => post('details', { code }).then(parseDorisDetails), [code]);
  return (
    <Panel testID="picker-details" title={`${code} — ${item.title}`} onClose={onClose}>
      <LoadView state={state} loading="Loading WHO code details…">
        {(details) => <Details details={details} />}
      </LoadView>
      <Button
        variant="outline"
        size="sm"
        label="Hierarchy"
        accessibilityLabel={`Hierarchy of ${code}`}
        onPress={onHierarchy}
        style={sheet.start}
      />
    </Panel>
  );
}

function Details({ details }: { details: DorisDetails }) {
  const { coding_note, definition, fully_specified_name, inclusions, exclusions, truncated } = details;
  const empty = [coding_note, definition, fully_specified_name, inclusions, exclusions].every(({ length }) => !length);
  return (
    <>
      {coding_note ? (
        <Alert variant="warning">
          <Body>☰ Coding note: {coding_note}</Body>
        </Alert>
      ) : null}
      <Section label="Definition" content={definition} />
      <Section label="Fully specified name" content={fully_specified_name} />
      <Section label="Includes" content={inclusions} />
      <Section
        label="Exclusions"
        content={exclusions.map(({ code, title }) => (code ? `${title} (${code})` : title))}
      />
      {empty && <Muted>No additional WHO details were returned.</Muted>}
      {truncated && <Muted>More WHO details exist than are shown here.</Muted>}
    </>
  );
}

function Section({ label, content }: { label: string; content: string | string[] }) {
  if (content.length === 0) return null;
  return (
    <View style={{ gap: gap.xs }}>
      <Label>{label}</Label>
      {typeof content === 'string' ? (
        <Body>{content}</Body>
      ) : (
        <View role="list">
          {[...new Set(content)].map((entry) => (
            <View key={entry} role="listitem">
              <BulletItem textStyle={sheet.bullet}>{entry}</BulletItem>
            </View>
          ))}
        </View>
      )}
    </View>
  );
}

type OnEntry = (entry: DorisOption) => void;

interface HierarchyActions {
  onNode: OnEntry;
  onUse: OnEntry;
  onBuild: OnEntry;
}

export function HierarchyCard({ code, post, onClose, ...actions }: CardProps & HierarchyActions & { code: string }) {
  const state = useCardLoad(() => post('hierarchy', { code }).then(parseDorisHierarchy), [code]);
  return (
    <Panel testID="picker-hierarchy" title="See in hierarchy" onClose={onClose}>
      <LoadView state={state} loading="Loading the WHO hierarchy…">
        {(hierarchy) => <Hierarchy key={hierarchy.selected.code} hierarchy={hierarchy} {...actions} />}
      </LoadView>
    </Panel>
  );
}

function Hierarchy({ hierarchy, onNode, onUse, onBuild }: HierarchyActions & { hierarchy: DorisHierarchy }) {
  const { selected, ancestors, siblings, children, related_maternal, related_perinatal } = hierarchy;
  const [filter, setFilter] = useState('');
  const wanted = filter.trim().toLowerCase();
  const usable = Boolean(selected.code && selected.uri) && children.length === 0 && !isExtension(selected.code);
  const context = (label: string, entries: DorisOption[]) =>
    entries.length > 0 && <Muted>{`${label}: ${entries.map(({ title }) => title).join('; ')}`}</Muted>;
  return (
    <>
      <Label>{`Selected: ${selected.code}${selected.title && ` — ${selected.title}`}`}</Label>
      {ancestors.length > 0 && <EntryList label="Ancestor path" entries={ancestors} onPress={onNode} />}
      {siblings.length > 0 && <EntryList label="Siblings" entries={siblings} onPress={onNode} />}
      {children.length > 0 && (
        <>
          <Input
            testID="picker-hierarchy-filter"
            accessibilityLabel={t('icd11FilterChildCodes')}
            placeholder={t('icd11FilterChildCodes')}
            value={filter}
            onChangeText={setFilter}
            autoCorrect={false}
          />
          <EntryList
            label="Children"
            entries={children.filter(({ code, title }) => `${code} ${title}`.toLowerCase().includes(wanted))}
            onPress={onNode}
          />
        </>
      )}
      {context('Maternal context', related_maternal)}
      {context('Perinatal context', related_perinatal)}
      <View style={sheet.buttons}>
        <Button size="sm" label="Use this code" disabled={!usable} onPress={() => onUse(selected)} />
        {usable && (
          <Button
            variant="outline"
            size="sm"
            label="Build expression for this stem"
            onPress={() => onBuild(selected)}
          />
        )}
      </View>
      {hierarchy.truncated && <Muted>Some hierarchy choices were omitted; refine the code if needed.</Muted>}
    </>
  );
}

/** A chapter has its number for a code, but can't be looked up by it. */
const CHAPTER_NUMBER = /^(?:\d\d|[VX])$/;

function EntryList({ label, entries, onPress }: { label: string; entries: DorisOption[]; onPress: OnEntry }) {
  return (
    <View>
      <Label>{label}</Label>
      {entries.map((entry) =>
        entry.code && !CHAPTER_NUMBER.test(entry.code) ? (
          <CodeLink key={entry.code} entry={entry} onPress={onPress} />
        ) : (
          <Muted key={entry.uri + entry.title} style={sheet.block}>
            ▷ {entry.title}
          </Muted>
        ),
      )}
    </View>
  );
}

function CodeLink({ entry, onPress }: { entry: DorisOption; onPress: OnEntry }) {
  const { t } = useUi();
  return (
    <Touchable
      accessibilityLabel={`${entry.code} ${entry.title}`}
      hitSlop={HIT_SLOP}
      onPress={() => onPress(entry)}
      style={sheet.link}
    >
      <Body style={{ color: t.primary, fontWeight: '500' }}>{`${entry.code} — ${entry.title}`}</Body>
    </Touchable>
  );
}

export interface RelatedCardProps extends CardProps {
  item: PickerItem;
  chapter: RelatedChapter;
  onCode: OnEntry;
  onChapter: (chapter: RelatedChapter) => void;
}

export function RelatedCard({ item, chapter, post, onCode, onChapter, onClose }: RelatedCardProps) {
  const { code } = item;
  const state = useCardLoad(() => post('related', { code, chapter }).then(parseDorisRelated), [code, chapter]);
  const title = chapter === 'maternal' ? 'Pregnancy related terms' : 'Perinatal related terms';
  return (
    <Panel testID="picker-related" title={title} onClose={onClose}>
      <LoadView state={state} loading="Loading WHO related terms…">
        {({ composite, terms, truncated }) => (
          <>
            {composite || terms.length > 0 ? (
              <>
                <SectionTitle>{`${code} — ${item.title}`}</SectionTitle>
                <ContextBadges item={item} onRelated={onChapter} />
                {composite && (
                  <Alert variant="warning">
                    <CodeLink entry={composite} onPress={onCode} />
                  </Alert>
                )}
                <View>
                  {terms.map((term) => (
                    <CodeLink key={term.code + term.uri} entry={term} onPress={onCode} />
                  ))}
                </View>
              </>
            ) : (
              <Muted>No related terms were returned for this code.</Muted>
            )}
            {truncated && <Muted>WHO returned a shortened list.</Muted>}
          </>
        )}
      </LoadView>
    </Panel>
  );
}

const sheet = StyleSheet.create({
  start: { alignSelf: 'flex-start' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: gap.sm },
  bullet: { fontSize: font.body, lineHeight: 22 },
  block: { paddingVertical: gap.xs },
  link: { minHeight: controls.minTouchTarget, justifyContent: 'center' },
});
