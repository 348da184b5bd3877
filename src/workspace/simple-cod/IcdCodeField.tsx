import { useEffect, useRef } from 'react';
import { type HostInstance, Text, View } from 'react-native';
import type { IcdClassification, WorkspaceIdentity } from '../../coding/contracts/workspace';
import { definitionPlainText } from '../../coding/packs/vaDefinitions';
import type { CaseApi } from '../../coding/workspaceApi';
import { heading } from '../../kit/accessibility';
import { resultKeys, resultStop } from '../../kit/desk/arrowKeys';
import { errorText } from '../../kit/errorText';
import { CardInput } from '../../kit/phone/CardInput';
import { Button, ErrorText, FieldHint } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { useScrollIntoView } from '../../kit/scrollIntoView';
import { spacing, useTheme } from '../../kit/theme/theme';
import { useFocused } from '../../kit/useFocused';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import { isSessionEnd } from '../../model/errors';
import { randomUUID } from '../../platform/crypto';
import { openAddress } from '../../platform/dialogs';
import { isAccountGate } from '../../sync/upload/uploadErrors';
import { isAllocationLost } from '../allocationLost';
import { useKeptState } from '../keptEntries';
import { useDebouncedSearch } from '../useDebouncedSearch';
import { RequiredLabel, ResultLine, TintedBox, TintedHint } from './parts';
import type { SearchChoice } from './simpleCodForm';

const MIN_QUERY_LENGTH = 2;
const MAX_TEXT_LENGTH = 100;
const MAX_RESULTS = 30;
/** Long enough for the keyboard to have come up. */
const SCROLL_DELAY_MS = 300;

const WHO_BROWSERS: Record<IcdClassification, { label: string; address: string }> = {
  icd10: { label: 'ICD-10 Browser', address: 'https://icd.who.int/browse10/2019/en' },
  icd11: { label: 'ICD-11 Browser', address: 'https://icd.who.int/browse/2026-01/mms/en' },
};

interface ReferenceLinksProps {
  classification: IcdClassification;
  onShowSelectedCodes: () => void;
  onShowDefinitions?: (() => void) | undefined;
}

export interface IcdCodeFieldProps extends ReferenceLinksProps {
  label: string;
  hint?: string | undefined;
  /** The chosen code; empty for none. */
  value: string;
  title?: string | undefined;
  api: Pick<CaseApi, 'searchIcd' | 'getVaDefinitionForIcd'>;
  identity: WorkspaceIdentity;
  onAllocationLost: () => void;
  onChange: (code: string) => void;
  onChoice?: ((choice: SearchChoice | undefined) => void) | undefined;
}

/** Trying again helps only once the user has signed in or accepted the terms. */
const failureText = (error: unknown) =>
  isSessionEnd(error) || isAccountGate(error) ? errorText(error) : 'Unable to search ICD codes. Try again.';

function useCodeSearch({
  label,
  value,
  title,
  api,
  identity,
  classification,
  onChange,
  onChoice,
  ...props
}: IcdCodeFieldProps) {
  const { value: typed, change: changeTyped } = useKeptState(`search ${label}`, '');
  const { value: picked, change: changePicked } = useKeptState(`picked ${label}`, { code: '', text: '' });
  const query = value ? '' : typed.trim();
  const { data, error, loading } = useDebouncedSearch(
    query.length >= MIN_QUERY_LENGTH ? [api, identity.vaSid, classification, query] : null,
    async () => {
      const searchId = randomUUID();
      return { searchId, ...(await api.searchIcd(identity.vaSid, classification, query, { searchId })) };
    },
    { errorText: failureText },
  );

  const lost = isAllocationLost(error?.cause);
  const onAllocationLost = useStableCallback(props.onAllocationLost);
  useEffect(() => {
    if (lost) onAllocationLost();
  }, [lost, onAllocationLost]);

  const chosenText = picked.code === value ? picked.text : [value, title].filter(Boolean).join(' ');
  return {
    text: value ? chosenText : typed,
    missing: value ? 0 : MIN_QUERY_LENGTH - query.length,
    reply: data,
    searching: loading,
    failure: lost ? undefined : error?.text,
    type(text: string) {
      if (!value) return changeTyped(() => text.slice(0, MAX_TEXT_LENGTH));
      onChange('');
      onChoice?.(undefined);
    },
    pick(rank: number) {
      const { icd_code: code, icd_to_display: text = '' } = data?.results[rank] ?? {};
      if (!data || !code) return;
      changeTyped(() => '');
      changePicked(() => ({ code, text }));
      onChange(code);
      onChoice?.({ searchId: data.searchId, code, rank });
    },
  };
}

/** A cause of death, picked from a search of the case's classification. */
export function IcdCodeField(props: IcdCodeFieldProps) {
  const { label, hint, value, api, classification } = props;
  const styles = useUiStyles();
  const { text, missing, reply, searching, failure, type, pick } = useCodeSearch(props);
  const [focused, focus] = useFocused({});

  const anchor = useRef<HostInstance>(null);
  const scrollIntoView = useScrollIntoView();
  // biome-ignore lint/correctness/useExhaustiveDependencies: results change the page's length under the keyboard
  useEffect(() => {
    if (!focused) return;
    const timer = setTimeout(() => scrollIntoView(anchor.current), SCROLL_DELAY_MS);
    return () => clearTimeout(timer);
  }, [focused, reply, searching, scrollIntoView]);

  const rows = reply?.results.slice(0, MAX_RESULTS).map((row, rank) => ({ ...row, rank })) ?? [];
  const groups = Object.entries({
    'Focused matches': rows.filter(({ tier }) => tier === 'focused'),
    'Term matches': rows.filter(({ tier }) => tier !== 'focused'),
  }).filter(([, members]) => members.length > 0);

  return (
    <View {...resultKeys} style={{ gap: spacing.xs }}>
      <RequiredLabel label={label} />
      <ReferenceLinks {...props} />
      {hint ? <FieldHint>{hint}</FieldHint> : null}
      <View ref={anchor} collapsable={false}>
        <CardInput
          {...focus}
          {...resultStop}
          multiline
          scrollEnabled={false}
          submitBehavior="blurAndSubmit"
          // A browser knows only the older property, and needs a handler to take the return key for a submit.
          {...({ blurOnSubmit: true, onSubmitEditing: () => {} } as object)}
          accessibilityLabel={label}
          placeholder="Search ICD codes..."
          value={text}
          onChangeText={type}
          autoCorrect={false}
          autoCapitalize="none"
        />
      </View>
      {missing > 0 && (focused || text !== '') && <FieldHint>{`Please enter ${missing} or more characters`}</FieldHint>}
      {searching && <FieldHint>Searching…</FieldHint>}
      <ErrorText text={failure} />
      {reply && rows.length === 0 && <FieldHint>{reply.excludedMessage ?? 'No results found'}</FieldHint>}
      {groups.map(([name, members]) => (
        <View key={name}>
          <Text {...heading(3)} style={styles.muted}>
            {name}
          </Text>
          {members.map(({ rank, icd_to_display }) => (
            <ResultLine key={rank} text={icd_to_display} onPress={() => pick(rank)} />
          ))}
        </View>
      ))}
      {value ? (
        <>
          <FieldHint>Selected code: {value}</FieldHint>
          <VaDefinitionNote api={api} code={value} classification={classification} fieldLabel={label} />
        </>
      ) : null}
    </View>
  );
}

function ReferenceLinks({ classification, onShowSelectedCodes, onShowDefinitions }: ReferenceLinksProps) {
  const { label, address } = WHO_BROWSERS[classification];
  return (
    <View style={useUiStyles().row}>
      <Button kind="secondary" size="sm" label={label} onPress={() => void openAddress(address).catch(() => {})} />
      <Button kind="secondary" size="sm" label="Selected ICD Codes" onPress={onShowSelectedCodes} />
      {onShowDefinitions && <Button kind="secondary" size="sm" label="VA Definitions" onPress={onShowDefinitions} />}
    </View>
  );
}

interface VaDefinitionNoteProps extends Pick<IcdCodeFieldProps, 'api' | 'classification'> {
  code: string;
  fieldLabel: string;
}

function VaDefinitionNote({ api, code, classification, fieldLabel }: VaDefinitionNoteProps) {
  const styles = useUiStyles();
  const { typography } = useTheme();
  const found = useLoad([api, code, classification], () => api.getVaDefinitionForIcd(code, classification)).data;
  if (!found) return null;
  const { icd_code, va_code, title, bucket_label, bucket_section, has_definition } = found;
  const definition = bucket_label && has_definition === false ? '' : definitionPlainText(found.definition_html);
  return (
    <TintedBox testID="va-definition">
      <TintedHint>{`VA definition · ${fieldLabel} · ${icd_code}`}</TintedHint>
      {bucket_label && bucket_section ? <TintedHint>{bucket_section}</TintedHint> : null}
      <Text style={styles.fieldLabel}>
        {bucket_label ? `VA cause: ${bucket_label} (${va_code})` : `${va_code} ${title}`}
      </Text>
      {definition ? <Text style={[styles.text, typography.subhead]}>{definition}</Text> : null}
      <TintedHint>{t('tamselAddition')}</TintedHint>
    </TintedBox>
  );
}
