import { useEffect, useState } from 'react';
import type { TitleLookup } from '../../coding/icd11/checkTexts';
import type { CaseApi } from '../../coding/workspaceApi';
import { useLatest } from '../../lib/useLatest';
import { stemAndKnownTitle, suggestedDorisCodes } from './results';

export interface TitleSource {
  api: Pick<CaseApi, 'getDorisCodeInfo'>;
  vaSid: string;
}

/** Looks each code's title up. Titles appear as they arrive; a code whose lookup fails goes without. */
export function useCodeTitles({ api, vaSid }: TitleSource, codes: readonly string[]): TitleLookup {
  const [titles, setTitles] = useState<ReadonlyMap<string, string>>(new Map());
  const latest = useLatest();
  const wanted = codes.join('\n');
  useEffect(() => {
    const isCurrent = latest.start();
    for (const code of wanted.split('\n').filter(Boolean)) {
      api.getDorisCodeInfo(vaSid, code).then(
        ({ item }) => isCurrent() && setTitles((before) => new Map(before).set(code, item.title)),
        () => {},
      );
    }
  }, [api, vaSid, wanted, latest]);
  return (code) => titles.get(code);
}

/** The codes that DORIS suggests, and the title of their stem. */
export function useSuggestion(source: TitleSource, processing: unknown, certificate: unknown) {
  const codes = suggestedDorisCodes(processing);
  const { stem, title } = stemAndKnownTitle(processing, certificate);
  const titleOf = useCodeTitles(source, title || codes.length === 0 ? [] : [stem]);
  return { codes, title: title || titleOf(stem) };
}
