import { sha256 as digest, fields, flag, list, nullable, oneOf, optional, text, time, uuid } from '../checks';
import { Refused, sha256 } from '../practice';
import type { Consent, Project } from '../state';

// What the families of the practice projects are told and asked, and the checks of their decision.

const TEXTS = {
  en: `Consent for an interview about a death

We ask families about the illness and the events before a death, so that doctors can find its cause. This helps the health services to see what people die of here, and what could be prevented.

The interview takes about forty minutes. You may leave out any question and stop at any time, without giving a reason. Nothing changes in the care that you and your family receive.

We write down your answers, your name and how to reach you. Doctors who look for the cause see the answers, but not your name, phone number or address. We keep the answers for five years and then erase them.

If you want your answers erased, or have a complaint, call or write to the office named on this card.

Please say yes or no to each of the points that I read to you now.`,
  hi: `मृत्यु के बारे में बातचीत के लिए सहमति

हम परिवारों से मृत्यु से पहले की बीमारी और घटनाओं के बारे में पूछते हैं, ताकि डॉक्टर मृत्यु का कारण जान सकें। इससे स्वास्थ्य सेवाओं को पता चलता है कि यहाँ लोगों की मृत्यु किन कारणों से होती है और किसे रोका जा सकता है।

बातचीत में लगभग चालीस मिनट लगते हैं। आप कोई भी सवाल छोड़ सकते हैं और बिना कारण बताए कभी भी रुक सकते हैं। इससे आपको और आपके परिवार को मिलने वाले इलाज में कोई फ़र्क नहीं पड़ेगा।

हम आपके जवाब, आपका नाम और आपसे संपर्क का तरीका लिखते हैं। कारण ढूँढने वाले डॉक्टर जवाब देखते हैं, पर आपका नाम, फ़ोन नंबर या पता नहीं। हम जवाब पाँच साल रखते हैं, फिर मिटा देते हैं।

अगर आप अपने जवाब मिटवाना चाहें या कोई शिकायत हो, तो इस कार्ड पर लिखे दफ़्तर को फ़ोन करें या लिखें।

अब मैं जो बातें पढ़ूँ, कृपया हर एक पर हाँ या नहीं कहें।`,
};

const PURPOSES: [code: string, required: boolean, en: string, hi: string][] = [
  ['record_and_interview', true, 'Record the death and ask the questions', 'मृत्यु दर्ज करना और सवाल पूछना'],
  [
    'contact_followup',
    true,
    'Call or visit me again if an answer is unclear',
    'कोई जवाब साफ़ न हो तो फिर फ़ोन करना या मिलना',
  ],
  ['messages', false, 'Send me messages about this interview', 'इस बातचीत के बारे में मुझे संदेश भेजना'],
  ['cause_of_death_coding', true, 'Let doctors find the cause of death', 'डॉक्टरों को मृत्यु का कारण जानने देना'],
  ['statistics_reports', true, 'Count the death in reports, without names', 'बिना नाम के रिपोर्टों में गिनना'],
  ['research_sharing', false, 'Share the answers for research, without names', 'बिना नाम के जवाब शोध के लिए देना'],
  ['narrative_automated_processing', false, 'Let programs read my account', 'प्रोग्रामों को मेरा बयान पढ़ने देना'],
];

const INFORMANT = ['name', 'phone', 'phone_2'].map((end) => `informant_${end}`);
const ADDRESS = ['address', ...['house_street', 'village_ward', 'landmark'].map((end) => `address_${end}`)];
/** What may be written down about the informant only once the informant agreed. */
export const COVERED_FIELDS = [...INFORMANT, ...ADDRESS, 'Id10007'];

const NOTICES = (['en', 'hi'] as const).map((language) => ({
  notice_version_id: `practice-${language}-1`,
  version: 1,
  language,
  text: TEXTS[language],
  text_sha256: sha256(TEXTS[language]),
  purposes: PURPOSES.map(([code, required, en, hi]) => ({ code, required, label: language === 'hi' ? hi : en })),
  covered_fields: COVERED_FIELDS,
  allowed_modes: ['spoken', 'tap', 'signed'],
  witness_allowed: true,
}));

const office = { name: 'Practice study office', email: 'office@practice.example', phone: '+919000000100' };

export const consentConfig = (project: Project) => ({
  project_id: project.project_id,
  consent_required: project.consent_required,
  notice_versions: NOTICES,
  contacts: { deletion: office, mentor_institution: office, central_team: office, dpo: office, districts: {} },
  retention: { period_days: 1825, expiry_action: 'erase' },
  refusal_behaviour: 'interview_without_informant_data',
});

export const consentEnvelope = fields({
  client_id: uuid,
  client_draft_id: nullable(uuid),
  notice_version_id: text(),
  notice_language: text(),
  notice_sha256: digest,
  decision: oneOf('granted', 'refused'),
  purposes: list(fields({ code: text(), granted: flag })),
  mode: oneOf('spoken', 'tap', 'signed'),
  witness_present: flag,
  supersedes_client_id: nullable(uuid),
  recorded_at: time,
});
export const optionalConsent = optional(consentEnvelope);

/** Refuses a decision that no notice of the project could have led to. */
export function checkConsent(project: Project, consent: Consent): void {
  const notice = NOTICES.find((candidate) => candidate.notice_version_id === consent.notice_version_id);
  // The phone has notices of its own for training, named after their text.
  const builtIn = project.training && consent.notice_version_id === `standalone-${consent.notice_sha256}`;
  const isShown = notice?.text_sha256 === consent.notice_sha256 && notice.language === consent.notice_language;
  if (!builtIn && !isShown) throw new Refused(422, 'consent_notice_unavailable');
  const granted = new Set(consent.purposes.filter((purpose) => purpose.granted).map((purpose) => purpose.code));
  const asked = PURPOSES.every(([code]) => consent.purposes.some((purpose) => purpose.code === code));
  const required = PURPOSES.every(([code, isRequired]) => !isRequired || granted.has(code));
  if (!asked || (consent.decision === 'granted' && !required)) throw new Refused(422, 'consent_invalid');
}
