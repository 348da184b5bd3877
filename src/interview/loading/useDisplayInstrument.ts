import type { InstrumentDefinition } from '@corvelle/quellform/surface';
import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { errorText } from '../../kit/errorText';
import { uiLocaleBeside } from '../../language/i18n';
import { isSessionEnd } from '../../model/errors';
import { standaloneTranslationsForDraft } from '../../standalone/translations';
import { translationsForDraft } from '../../sync/reference/questionnaireTranslations';
import type { LoadedInterview } from './loadedInterview';
import { applyTranslations } from './translations';

export interface DisplayInstrument {
  instrument: InstrumentDefinition;
  locale: string;
  /** Some or all questions are shown in English instead of this language. */
  fallsBack: boolean;
}

/** The translation, and whether English stands in for some of it. */
async function translationOf(userId: string, interview: LoadedInterview, locale: string) {
  const { db, projectId, project, config } = interview;
  const { instrumentCode, translationVersion } = config;
  if (interview.standalone) {
    const found = await standaloneTranslationsForDraft(db, projectId, instrumentCode, locale, translationVersion);
    return { pack: found.translations, fallsBack: found.partial };
  }
  const current = project.form_options.translation_versions?.[locale];
  const pack = await translationsForDraft(userId, db, projectId, instrumentCode, locale, translationVersion, current);
  return { pack, fallsBack: locale !== 'en' && !pack };
}

/** The questionnaire in the wanted language; undefined while its translation is on the way, a text when it failed. */
export function useDisplayInstrument(
  userId: string,
  interview: LoadedInterview,
  locale: string,
): DisplayInstrument | string | undefined {
  const { chooseUiLocale, reload } = useAppState();
  const router = useRouter();
  const [display, setDisplay] = useState<DisplayInstrument | string>();
  const { instrument } = interview.definition;

  // biome-ignore lint/correctness/useExhaustiveDependencies: other changes of the interview leave its questions as they are
  useEffect(() => {
    let current = true;
    setDisplay(undefined);
    const beside = uiLocaleBeside(locale, interview.project.form_options.available_locales);
    const follow = () => chooseUiLocale(beside).catch(() => {});
    translationOf(userId, interview, locale)
      .then(async ({ pack, fallsBack }) => {
        if (!current) return;
        const translated = applyTranslations(instrument, pack, locale);
        await follow();
        if (current) setDisplay({ instrument: translated, locale, fallsBack });
      })
      .catch(async (error) => {
        if (!current) return;
        if (isSessionEnd(error)) {
          await reload();
          if (current) goHome(router);
          return;
        }
        await follow();
        if (current) setDisplay(errorText(error));
      });
    return () => {
      current = false;
    };
  }, [userId, interview.db, instrument, locale]);

  return display;
}
