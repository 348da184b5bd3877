import { Text, View } from 'react-native';
import { monoFont, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import type { CaseIdentifierEntry } from '../../model/identifiers';

export type IdentifierFact = CaseIdentifierEntry;

export const MONOSPACE = monoFont;

export interface IdentifierFactsProps {
  identifiers: readonly IdentifierFact[] | null | undefined;
  variant: 'card' | 'detail';
}

/** A case's registration numbers, or only whether they are recorded for a user who may not see them. */
export function IdentifierFacts({ identifiers, variant }: IdentifierFactsProps) {
  const styles = useUiStyles();
  const isDetail = variant === 'detail';
  const shown = (identifiers ?? []).filter((fact) => isDetail || !('value' in fact) || fact.value);
  if (shown.length === 0) return null;

  function line(fact: IdentifierFact) {
    const { code, label, value, present } = fact;
    if (!('value' in fact)) {
      return (
        <Text key={code} testID={`identifier-badge-${code}`} style={styles.muted}>
          {t(present === true ? 'idBadgeRecorded' : 'idBadgeMissing', { label })}
        </Text>
      );
    }
    return value ? (
      <Text key={code} testID={`identifier-value-${code}`} style={isDetail ? styles.text : styles.muted}>
        {`${label}: `}
        <Text style={{ fontFamily: MONOSPACE }}>{value}</Text>
      </Text>
    ) : (
      <Text key={code} style={styles.muted}>{`${label}: ${t('idNotYetIssued')}`}</Text>
    );
  }

  return (
    <View testID="identifier-facts" style={{ gap: 2 }}>
      {shown.map(line)}
    </View>
  );
}
