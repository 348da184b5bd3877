import { type StyleProp, View, type ViewStyle } from 'react-native';
import type { VaDefinition } from '../../coding/contracts/vaDefinitions';
import { definitionPlainText } from '../../coding/packs/vaDefinitions';
import { Alert, Body, FieldHint, gap, Label, Muted } from '../../kit/desk/formKit';
import { t } from '../../language/i18n';
import { useVaDefinition, type VaDefinitionSource } from './useVaDefinition';

/** An older server names no bucket; `withoutBucket` words its answer. `definition` is undefined when there is none. */
function describe(found: VaDefinition | null, withoutBucket: (found: VaDefinition) => string) {
  if (!found) return { cause: 'VA cause: not mapped' };
  const definition = definitionPlainText(found.definition_html);
  if (!found.bucket_label) return { cause: withoutBucket(found), definition };
  return {
    section: found.bucket_section,
    cause: `VA cause: ${found.bucket_label} (${found.va_code})`,
    definition: found.has_definition === false ? undefined : definition,
  };
}

const DefinitionText = ({ text }: { text: string }) =>
  text ? <Body>{text}</Body> : <Muted>No definition text for this VA cause.</Muted>;

const Attribution = () => <FieldHint testID="tamsel-addition">{t('tamselAddition')}</FieldHint>;

export interface AssociatedVaCodesProps {
  api: VaDefinitionSource;
  code: string;
  showDefinition?: boolean | undefined;
  attribution?: boolean | undefined;
  style?: StyleProp<ViewStyle>;
}

/** Names the VA cause under which a code will be counted. */
export function AssociatedVaCodes({ api, code, showDefinition, attribution, style }: AssociatedVaCodesProps) {
  const found = useVaDefinition(api, code);
  if (found === undefined) return null;
  const { section, cause, definition } = describe(
    found,
    ({ va_code, title }) => `Associated VA codes: ${va_code} ${title}`,
  );
  return (
    <View style={style}>
      <Alert variant="warning" testID={showDefinition ? 'va-definition-note' : 'associated-va-codes'}>
        <View style={{ gap: gap.xs }}>
          {section ? <Muted>{section}</Muted> : null}
          <Label>{cause}</Label>
          {showDefinition && definition !== undefined && (
            <>
              <Label>Case definition</Label>
              <DefinitionText text={definition} />
            </>
          )}
          {showDefinition && attribution && <Attribution />}
        </View>
      </Alert>
    </View>
  );
}

export function VaCauseSummary({ found }: { found: VaDefinition | null }) {
  const { section, cause, definition } = describe(found, ({ va_code, title }) => `VA cause: ${va_code} — ${title}`);
  return (
    <View style={{ gap: gap.xs }}>
      {section ? <Muted>{section}</Muted> : null}
      <Label>{cause}</Label>
      {definition !== undefined && <DefinitionText text={definition} />}
      <Attribution />
    </View>
  );
}
