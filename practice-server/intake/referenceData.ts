import { optional, text } from '../checks';
import { atWork, projectOf, queryOf, Refused, type Routes, sha256 } from '../practice';
import type { Project } from '../state';
import { AREA_ANSWERS, LOCKED_QUESTIONS } from './cases';
import { currentVersion, definitionOf } from './definitions';
import { consentConfig } from './notices';

// What a phone takes along into the field: form options, prefill, identifiers, notices and translations.

const LANGUAGES = [
  { code: 'en', label: 'English' },
  { code: 'hi', label: 'हिन्दी' },
];
const NARRATION = [
  { code: 'english', label: 'English' },
  { code: 'hindi', label: 'Hindi' },
];

const UI_STRINGS = { cancel: 'रद्द करा', save: 'जतन करा', back: 'मागे', edit: 'बदला', settings: 'सेटिंग्ज' };
const UI_PACK = {
  version: sha256(JSON.stringify(UI_STRINGS)),
  strings: UI_STRINGS,
  form: { saveDraft: 'मसुदा जतन करा' },
};
const UI_LANGUAGES = [
  {
    locale: 'mr',
    native_name: 'मराठी',
    bcp47_tag: 'mr-IN',
    direction: 'ltr',
    version: UI_PACK.version,
    reviewed: 0.1,
  },
];
const UI_LIST = { version: sha256(JSON.stringify(UI_LANGUAGES)), languages: UI_LANGUAGES };

async function formOptions(project: Project) {
  const definition = await definitionOf(currentVersion(project), project.extensions);
  return {
    web_intake_mode: project.web_intake_mode,
    instrument_version: currentVersion(project),
    definition_sha256: definition.sha256,
    enabled_extensions: project.extensions,
    form_types: [{ instrument_code: 'WHO_2022_VA', is_default: true }],
    available_locales: LANGUAGES,
    default_locale: 'en',
    translation_versions: { hi: 1 },
    narration_languages: NARRATION,
  };
}

export const addReferenceData: Routes = (app, practice) => {
  const project = (c: Parameters<typeof projectOf>[0], id: string | undefined) => {
    const who = atWork(c, practice);
    return { ...who, project: projectOf(c, practice, who, id ?? '') };
  };

  app.get('/api/v1/organization/:project/form-options', async (c) =>
    c.json(await formOptions(project(c, c.req.param('project')).project)),
  );

  app.get('/api/v1/intake/projects/:project/prefill-policy', (c) => {
    const { user, project: asked } = project(c, c.req.param('project'));
    const names = new Map(asked.units.map((unit) => [unit.path, unit.unit_name]));
    const district = (path: string) => names.get(path.split('.').slice(0, -1).join('.'));
    return c.json({
      direct: {
        interviewer: { name: user.name, id: user.user_id },
        answers: AREA_ANSWERS,
        lockedQuestionNames: LOCKED_QUESTIONS,
      },
      units: Object.fromEntries(
        asked.units
          .filter((unit) => unit.selectable)
          .map((unit) => [unit.org_unit_id, { answers: { Id10055: `${unit.unit_name}, ${district(unit.path)}` } }]),
      ),
      answer_fields: {},
      locked_fields: [],
    });
  });

  app.get('/api/v1/intake/identifier-types', (c) =>
    c.json({ identifier_types: project(c, queryOf(c, { project_id: text() }).project_id).project.identifier_types }),
  );

  app.get('/api/v1/intake/consent-config', (c) =>
    c.json(consentConfig(project(c, queryOf(c, { project_id: text() }).project_id).project)),
  );

  app.get('/api/v1/instruments/:code/translations/:locale', async (c) => {
    // The browser asks without a project.
    const { project_id } = queryOf(c, { project_id: optional(text()) });
    if (project_id) project(c, project_id);
    else atWork(c, practice);
    if (c.req.param('code') !== 'WHO_2022_VA' || c.req.param('locale') !== 'hi') throw new Refused(404, 'not_found');
    const { WHO_VA_2022_TRANSLATIONS } = await import('@corvelle/quellform/who2022/translations');
    return c.json(await WHO_VA_2022_TRANSLATIONS.locales.hi.load());
  });

  const versioned = (path: string, body: { version: string }) =>
    app.get(path, (c) => (c.req.header('if-none-match') === `"${body.version}"` ? c.body(null, 304) : c.json(body)));
  versioned('/api/v1/ui-strings', UI_LIST);
  versioned('/api/v1/ui-strings/mr', UI_PACK);
};
