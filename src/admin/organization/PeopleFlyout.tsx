import { useEffect } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { Row } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { RoleChip, RoleChips } from '../../shell/RoleChip';
import { roleCodeOfLabel } from '../../shell/roles';
import { Line, Overlay } from '../adminParts';
import type { OrgPerson } from './api';
import type { OpenedUnit } from './orgModel';

export interface FlyoutTarget {
  id: string;
  title: string;
  /** Left out where they have to be fetched. */
  people?: OrgPerson[] | undefined;
}

const CLOSE_ID = 'org-people-close';
export const peopleButtonId = (unitId: string) => `org-people-${unitId}`;
const focus = (id: string) => document.getElementById(id)?.focus();

/** The close button is the panel's only control, so the focus stays there until it returns to the unit's count. */
function useFlyoutFocus(unitId: string) {
  useEffect(() => {
    const keep = (event: KeyboardEvent) => {
      if (event.key !== 'Tab') return;
      event.preventDefault();
      focus(CLOSE_ID);
    };
    focus(CLOSE_ID);
    document.addEventListener('keydown', keep, true);
    return () => {
      document.removeEventListener('keydown', keep, true);
      // Once the modal has let go of the focus.
      setTimeout(() => focus(peopleButtonId(unitId)));
    };
  }, [unitId]);
}

interface PeopleFlyoutProps {
  target: FlyoutTarget;
  entry: OpenedUnit | undefined;
  onClose: () => void;
}

export function PeopleFlyout({ target, entry, onClose }: PeopleFlyoutProps) {
  const { ui } = useTheme();
  useFlyoutFocus(target.id);
  const people = target.people ?? (entry?.detail && (entry.detail.people ?? []));
  return (
    <Overlay label={target.title} onClose={onClose} layout={sheet.right} style={sheet.panel}>
      <ScrollView contentContainerStyle={sheet.body}>
        <View style={sheet.header}>
          <Headline>{target.title}</Headline>
          <Touchable id={CLOSE_ID} onPress={onClose} style={[sheet.close, { backgroundColor: ui.primaryTint }]}>
            <Line strong>{t('orgClose')}</Line>
          </Touchable>
        </View>
        {people ? (
          <PeopleList people={people} />
        ) : entry?.error ? (
          <ErrorLine>{entry.error}</ErrorLine>
        ) : (
          <Row>
            <ActivityIndicator aria-hidden color={ui.primary} />
            <Note>{t('loading')}</Note>
          </Row>
        )}
      </ScrollView>
    </Overlay>
  );
}

function PeopleList({ people }: { people: readonly OrgPerson[] }) {
  const { ui } = useTheme();
  if (people.length === 0) return <Note>{t('orgNoPeople')}</Note>;
  return (
    <View role="list">
      {people.map(({ name, roles }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: people come without ids, and names repeat
        <View key={at} role="listitem" style={[sheet.person, { borderColor: ui.separator }]}>
          <Line strong>{name}</Line>
          <RoleChips>
            {roles?.map((label) => (
              <RoleChip key={label} role={roleCodeOfLabel(label) ?? ''} label={label} />
            ))}
          </RoleChips>
        </View>
      ))}
    </View>
  );
}

const sheet = StyleSheet.create({
  right: { alignItems: 'flex-end' },
  panel: { flex: 1, width: '88%', maxWidth: 360 },
  body: { padding: spacing.md, gap: spacing.sm },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: spacing.xs },
  close: {
    minHeight: controls.compactHeight,
    justifyContent: 'center',
    paddingHorizontal: spacing.sm,
    borderRadius: radius.md,
  },
  person: { gap: spacing.xxs, paddingVertical: spacing.xs, borderTopWidth: 1 },
});
