/*
 * Searches within the subtrees it is given while the coder types, and offers the hits as rows to
 * choose from. The debounced text becomes a `terms` request through `post`, and a pressed row goes
 * to `onChoose`. A choice that is refused and a search that failed share one alert, and `onActive`
 * hears whenever results appear or go.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import type { PickerItem } from '../../coding/icd11/guidanceReplies';
import { Alert, gap, Input, Muted } from '../../kit/desk/formKit';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useDebouncedSearch } from '../useDebouncedSearch';
import { MAX_QUERY_LENGTH, MAX_TERMS, MIN_QUERY_LENGTH } from './autoSearch';
import { OptionRow } from './cardParts';
import { errorMessage } from './pickerErrors';
import type { Post } from './usePost';

export interface ScopedSearchProps {
  label: string;
  subtreeUris: string[];
  post: Post;
  isActive: (code: string) => boolean;
  /** May refuse the result by throwing. */
  onChoose: (result: PickerItem) => void | Promise<void>;
  /** Told whether results are showing. */
  onActive?: ((active: boolean) => void) | undefined;
}

/** A search within the part of ICD-11 that an axis may take its values from. */
export function ScopedSearch({ label, subtreeUris, post, isActive, onChoose, onActive }: ScopedSearchProps) {
  const [text, setText] = useState('');
  const query = text.trim();
  const choice = useAction();
  // With fewer than two characters after trimming, null is passed in place of keys, so " a "
  // doesn't count as a query.
  const { data, error } = useDebouncedSearch(
    query.length >= MIN_QUERY_LENGTH ? [] : null,
    () => post('terms', { query, limit: MAX_TERMS, subtree_uris: subtreeUris }),
    { version: text, errorText: errorMessage },
  );
  // Undefined until there is data, which differs from an empty list: undefined shows nothing,
  // while an empty list shows the no-match text and still counts as showing.
  const results = data?.items.filter(({ code, uri }) => code && uri);
  const showing = results !== undefined;
  useEffect(() => onActive?.(showing), [onActive, showing]);

  const choose = (result: PickerItem) =>
    choice.attempt(async () => {
      // The text is cleared only once the choice is accepted. When `onChoose` throws, `setText` is
      // skipped and the results stay for another try.
      await onChoose(result);
      setText('');
    }, errorMessage);
  const failure = choice.message || error?.text;

  return (
    <View style={{ gap: gap.xs }}>
      <Input
        accessibilityLabel={`search in axis: ${label}`}
        placeholder={`search in axis: ${label}`}
        value={text}
        onChangeText={(typed) => {
          // A refusal belongs to the text before this one. Left in place it would also hide a
          // search error, because `failure` prefers it.
          setText(typed);
          choice.setMessage('');
        }}
        maxLength={MAX_QUERY_LENGTH}
        autoCorrect={false}
        autoCapitalize="none"
      />
      {failure ? <Alert variant="destructive">{failure}</Alert> : null}
      {results?.map((result) => (
        <OptionRow
          key={result.code + result.uri}
          accessibilityLabel={`${result.code} ${result.title}`}
          selected={isActive(result.code)}
          disabled={choice.busy}
          onPress={() => void choose(result)}
        >
          {`${result.code} — ${result.title}`}
        </OptionRow>
      ))}
      {results?.length === 0 && <Muted>{t('icdNoMatchesInAxis')}</Muted>}
      {data?.truncated && <Muted>Showing the first 20 matches. Refine the search to narrow them.</Muted>}
    </View>
  );
}
