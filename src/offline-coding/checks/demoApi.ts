// What stands behind the certificate editor in the demo: the phone's DORIS, and nothing that could store or send.
import type { WorkspaceRecord } from '../../coding/contracts/workspace';
import type { DorisCertificate } from '../../coding/icd11/certificate';
import type { CaseApi } from '../../coding/workspaceApi';
import { jsonCopy } from '../../engines/icd11/canonicalJson';
import { DORIS_DEMO_FIXTURE } from '../../engines/icd11/demoExamples';
import { createOfflineDorisEditor, type OfflineDorisEditor } from '../../engines/icd11/offlineDorisEditor';
import type { WhoEngine } from '../../engines/icd11/whoEngineApi';
import { t } from '../../language/i18n';
import type { JsonRecord } from '../../lib/check';
import { ApiError } from '../../model/errors';

export const DORIS_DEMO_BLANK = 'blank';

export const DORIS_DEMO_EXAMPLES = DORIS_DEMO_FIXTURE.examples.map(({ observed: _, ...example }) => example);

export const demoExample = (id: string) => DORIS_DEMO_EXAMPLES.find((example) => example.id === id);

export const demoCertificate = (id: string): DorisCertificate =>
  jsonCopy(demoExample(id)?.certificate ?? { ICDVersion: 'ICD11' });

/** Every pick is a case of its own, so the editor starts afresh. */
export const demoVaSid = (id: string, load = 0): string => `demo-${id}-${load}`;

export const demoWorkspace = (id: string, load = 0): WorkspaceRecord => ({
  case: {
    va_sid: demoVaSid(id, load),
    instance_name: demoVaSid(id, load),
    form_type_code: 'DORIS_DEMO',
    project_mode: 'unmasked_doris',
    icd_classification: 'icd11',
    workflow_state: 'coding',
    narrative_qa_enabled: false,
    social_autopsy_enabled: false,
  },
  categories: [],
  default_category: '',
  step: 'initial',
  assessments: { initial: null, initial_prefill: null, final: null, not_codeable: null },
  smartva: null,
  other_conditions_options: null,
  narrative_qa: null,
  social_autopsy: null,
  doris: { initial_certificate: demoCertificate(id) as JsonRecord, prefill_provenance: {}, saved_processing: null },
});

const unavailable = () => Promise.reject(new Error('doris_demo_unavailable'));

function noSave(): Promise<never> {
  const error = t('dorisDemoNoSave');
  return Promise.reject(new ApiError(400, 'doris_demo', undefined, undefined, { error, messages: [error] }));
}

export const createDorisDemoEditor = (engine: WhoEngine): OfflineDorisEditor =>
  createOfflineDorisEditor(engine, { get: unavailable, save: unavailable });

/** `before` runs ahead of each DORIS operation, and may refuse it. */
export const createDorisDemoApi = (editor: OfflineDorisEditor, before: () => Promise<unknown>): CaseApi => ({
  searchDorisTerms: (_, query, options) =>
    before().then(() => editor.onTerms(query, options?.limit, options?.subtreeUris)),
  getDorisCodeInfo: (_, code) => before().then(() => editor.onCodeInfo(code)),
  checkDorisSelection: (_, code, uri) => before().then(() => editor.onSelectionCheck(code, uri)),
  processDoris: (_, _role, revision, certificate) => before().then(() => editor.onProcess(revision, certificate)),
  getVaDefinitionForIcd: () => Promise.reject(new Error('va_definition_unavailable')),
  saveInitial: noSave,
  saveFinal: noSave,
  saveNotCodeable: noSave,
  getWorkspace: unavailable,
  getCategory: unavailable,
  searchIcd: unavailable,
  runSmartva: unavailable,
  getSmartvaStatus: unavailable,
  saveNarrativeQuality: unavailable,
  saveSocialAutopsy: unavailable,
  getNote: unavailable,
  saveNote: unavailable,
  getWorkflowEvents: unavailable,
});
