// The consent notice that is built into the app, for interviews without a project server. Texts in square brackets are
// filled before the notice is shown. Without a better value they read "the study team": every sentence must stay true
// and complete then.
import type { ConsentMode, NoticePurpose } from '../../model/consent';
import { computeUtf8Sha256HexSync } from './noticeDigest';

/**
 * The unfilled notice in all its languages, with a fingerprint of the content.
 * getStandaloneConsentNotice picks one language from it, fills the names in and copies version and
 * sha256 into the notice, from where they go into the record of the decision.
 */
export interface ConsentNoticeBundle {
  /**
   * Stands outside the hashed content, so a change here leaves sha256 and version as they are.
   */
  schema: 1;
  /**
   * Derived from sha256, so it moves with the wording and needs no raising by hand.
   */
  version: string;
  /** Names the content in every record of a decision. */
  sha256: string;
  /**
   * Language code to text, with the placeholders still in it. Keys must be lower case, because the
   * language asked for is lowercased before the lookup. A code without an own key here gives no
   * notice at all.
   */
  text: Record<string, string>;
  /**
   * Needs the same language codes as the texts: a language that has a text but no entry here would
   * give a notice with an empty list of purposes, not an error.
   */
  purposes: Record<string, NoticePurpose[]>;
  allowed_modes: ConsentMode[];
}

/**
 * Blank lines and order carry meaning here: the test expects nine paragraphs, the fourth holding a
 * heading and the numbered items. These must follow the order of PURPOSES, and the first word of
 * each must match its required flag. The number seven is also written out in the prose, so another
 * purpose means changing those sentences too. [PROJECT NAME] and [ORGANISATION] are matched
 * literally and stay in English in every language; other brackets may be translated, since they
 * are found by their brackets alone. Any edit, even to a space, changes sha256 and version.
 */
const text = {
  en: `[PROJECT NAME]: your consent to an interview about a death

We are sorry for your loss. This visit is made for [ORGANISATION]. When somebody dies at home, often nobody knows the cause. We ask the family about the illness and the last weeks of life, so that doctors can find the most likely cause. When it is known what people die of, health services can prevent other deaths.

About you, we write down your name, your phone number, your address and how you knew the person who died. About the person who died, we write down the name, age, sex and address, when and where they died, and what you tell us about the illness and the treatment. Identity numbers are written down only if you choose to give them.

This is why we collect it, and who sees it:
1. Required: we record the death and complete this interview. The interviewer and the people who check the interviews see your answers.
2. Required: we may phone you or visit you again to complete or clarify an answer. The same people see your phone number and address.
3. Optional: we may send you SMS or WhatsApp messages about this interview.
4. Required: doctors and coders read the answers and decide the cause of death. They do not see your name, phone number or address.
5. Required: the death is counted in government and statistical reports. These show only totals and summaries, never names.
6. Optional: the answers may be shared with researchers, after everything that could identify you or your family was removed.
7. Optional: computer programs on the systems of [ORGANISATION] in India may remove names from what you tell us in your own words, check and translate it, and suggest symptoms. They do not decide the cause of death.

Your answers are stored on this phone in encrypted form, and the app is protected by a PIN. They are shown only to people who need them for the seven points above.

We keep your answers only for as long as they are needed for these points. You can learn how long that is, and what happens afterwards, from [RETENTION PERIOD AND WHAT HAPPENS AFTER].

You are free to decide. You may say no, leave out any question or stop at any time, and you need not say why. The care that your family receives stays the same. You may ask to see your answers, to have them corrected or deleted, or to be left out of the study, also later: write to [DELETION AND EXCLUSION EMAIL] or call [PHONE]. If you want to complain about how your information is handled, speak to [DATA PROTECTION OFFICER].

If you have a question about this visit, ask [DISTRICT CONTACT NAME, EMAIL, PHONE]. If you want to know more about how a cause of death is found, ask [INSTITUTION NAME, EMAIL, PHONE]. For anything else, you can turn to [EMAIL, PHONE].

Please tell me now for each of the seven numbered points whether you say yes or no. I can read any of them again.`,
  hi: `[PROJECT NAME] की ओर से: एक मृत्यु के बारे में बातचीत के लिए आपकी सहमति

आपके परिवार में जो दुख आया है, उसका हमें अफ़सोस है। यह मुलाक़ात [ORGANISATION] की ओर से है। जब किसी की मृत्यु घर पर होती है, तो अक्सर कारण पता नहीं चलता। हम परिवार से बीमारी और आख़िरी हफ़्तों के बारे में पूछते हैं, ताकि डॉक्टर मृत्यु का सबसे संभावित कारण जान सकें। जब पता हो कि लोगों की मृत्यु किन कारणों से होती है, तो स्वास्थ्य सेवाएँ दूसरी मौतें रोक सकती हैं।

आपके बारे में हम आपका नाम, फ़ोन नंबर, पता और मृतक से आपका रिश्ता लिखते हैं। मृतक के बारे में हम नाम, उम्र, लिंग और पता, मृत्यु कब और कहाँ हुई, और बीमारी और इलाज के बारे में आपकी बताई बातें लिखते हैं। पहचान पत्र के नंबर तभी लिखे जाते हैं जब आप ख़ुद देना चाहें।

यह जानकारी हम इन कामों के लिए लेते हैं, और इसे ये लोग देखते हैं:
1. ज़रूरी: हम मृत्यु दर्ज करते हैं और यह बातचीत पूरी करते हैं। आपके जवाब बातचीत करने वाले और बातचीत की जाँच करने वाले लोग देखते हैं।
2. ज़रूरी: कोई जवाब पूरा या साफ़ करने के लिए हम आपको फ़ोन कर सकते हैं या फिर मिलने आ सकते हैं। आपका फ़ोन नंबर और पता यही लोग देखते हैं।
3. आपकी इच्छा पर: हम इस बातचीत के बारे में आपको SMS या WhatsApp संदेश भेज सकते हैं।
4. ज़रूरी: डॉक्टर और कोडर जवाब पढ़कर मृत्यु का कारण तय करते हैं। वे आपका नाम, फ़ोन नंबर या पता नहीं देखते।
5. ज़रूरी: यह मृत्यु सरकारी और सांख्यिकी रिपोर्टों में गिनी जाती है। इनमें सिर्फ़ कुल संख्या और सार होता है, किसी का नाम नहीं।
6. आपकी इच्छा पर: जवाब शोध करने वालों को दिए जा सकते हैं। पहले उनमें से वह सब हटाया जाता है जिससे आपकी या आपके परिवार की पहचान हो सके।
7. आपकी इच्छा पर: भारत में [ORGANISATION] के सिस्टम पर चलने वाले कंप्यूटर प्रोग्राम आपकी अपने शब्दों में बताई बातों से नाम हटा सकते हैं, उन्हें जाँच सकते हैं, उनका अनुवाद कर सकते हैं और लक्षण सुझा सकते हैं। मृत्यु का कारण वे तय नहीं करते।

आपके जवाब इस फ़ोन पर एन्क्रिप्ट करके रखे जाते हैं और ऐप पर PIN लगा है। जवाब सिर्फ़ उन लोगों को दिखाए जाते हैं जिन्हें ऊपर के सात कामों के लिए उनकी ज़रूरत है।

हम आपके जवाब उतने ही समय तक रखते हैं जितने समय तक इन कामों के लिए ज़रूरी हों। यह कितना समय है और उसके बाद क्या होगा, यह आप [जानकारी रखने का समय और उसके बाद क्या होगा] से जान सकते हैं।

फ़ैसला आपका है। आप मना कर सकते हैं, कोई भी सवाल छोड़ सकते हैं या कभी भी रुक सकते हैं, और इसका कारण बताना ज़रूरी नहीं है। इससे आपके परिवार के इलाज पर कोई असर नहीं पड़ेगा। आप अपने जवाब देख सकते हैं, उन्हें ठीक करवा सकते हैं, मिटवा सकते हैं या अध्ययन से बाहर रहने को कह सकते हैं, बाद में भी: इसके लिए [जानकारी मिटवाने और बाहर रहने का ईमेल] को लिखें या [फ़ोन] को फ़ोन करें। आपकी जानकारी जैसे रखी जाती है उससे शिकायत हो, तो [डेटा सुरक्षा अधिकारी] से बात करें।

इस मुलाक़ात के बारे में कोई सवाल हो, तो [ज़िले के संपर्क का नाम, ईमेल, फ़ोन] से पूछें। मृत्यु का कारण कैसे पता किया जाता है, यह जानना हो, तो [संस्थान का नाम, ईमेल, फ़ोन] से पूछें। किसी और बात के लिए आप [ईमेल, फ़ोन] से संपर्क कर सकते हैं।

अब कृपया नंबर वाली सातों बातों में से हर एक पर हाँ या नहीं कहें। आप चाहें तो कोई भी बात फिर से पढ़ी जा सकती है।`,
};

/**
 * One row per numbered item of the notice, in the same order, with both labels side by side so
 * that the languages can't differ in codes or flags. The code is what a decision is stored under,
 * so renaming one separates new records from old ones. A label may hold placeholders, as the last
 * row does; they are filled together with the text. The order here isn't that of a record, where
 * the choices are sorted: record_and_interview comes first here but after messages there.
 */
const PURPOSES: [code: string, required: boolean, en: string, hi: string][] = [
  ['record_and_interview', true, 'Record the death and complete the interview', 'मृत्यु दर्ज करना और बातचीत पूरी करना'],
  [
    'contact_followup',
    true,
    'Contact me by phone or visit to complete or clarify the answers',
    'जवाब पूरे या साफ़ करने के लिए मुझे फ़ोन करना या मिलने आना',
  ],
  [
    'messages',
    false,
    'Send me SMS or WhatsApp messages about this interview',
    'इस बातचीत के बारे में मुझे SMS या WhatsApp संदेश भेजना',
  ],
  [
    'cause_of_death_coding',
    true,
    'Doctors and coders decide the cause of death (without my name, phone or address)',
    'डॉक्टर और कोडर मृत्यु का कारण तय करें (मेरे नाम, फ़ोन या पते के बिना)',
  ],
  [
    'statistics_reports',
    true,
    'Use counts and summaries in government and statistical reports',
    'सरकारी और सांख्यिकी रिपोर्टों में कुल संख्या और सार का इस्तेमाल करना',
  ],
  [
    'research_sharing',
    false,
    'Share de-identified answers in research repositories',
    'पहचान हटाकर जवाब शोध के संग्रहों में देना',
  ],
  [
    'narrative_automated_processing',
    false,
    'Programs on the systems of [ORGANISATION] in India may remove names from my account, check and translate it and suggest symptoms, without deciding the cause of death',
    'भारत में [ORGANISATION] के सिस्टम पर चलने वाले प्रोग्राम मेरी बताई बातों से नाम हटाएँ, उन्हें जाँचें, उनका अनुवाद करें और लक्षण सुझाएँ, पर मृत्यु का कारण तय न करें',
  ],
];

/**
 * Filled by the first call and kept as long as the module is loaded. The content comes from
 * constants, so it can't go stale.
 */
let bundle: ConsentNoticeBundle | undefined;

/**
 * Builds the bundle once, on first use, and hands the same object to each caller. It must
 * therefore not be changed by those who get it; getStandaloneConsentNotice makes new purpose
 * objects and a new list of modes for that reason. Nothing in it is asynchronous, so two callers
 * can't build it at the same time.
 */
export function consentNoticeBundle(): ConsentNoticeBundle {
  if (bundle) return bundle;
  // Exactly what is hashed. JSON.stringify writes keys in the order in which they stand, so even
  // moving label before code would give another sha256 with the same words. In the Hindi row the
  // empty place between the commas skips the English label. The satisfies clause checks the modes
  // without widening them to plain strings.
  const content = {
    text,
    purposes: {
      en: PURPOSES.map(([code, required, label]) => ({ code, label, required })),
      hi: PURPOSES.map(([code, required, , label]) => ({ code, label, required })),
    },
    allowed_modes: ['spoken', 'tap', 'signed'] satisfies ConsentMode[],
  };
  // Taken before any name is filled in, so two projects with different names share this value,
  // while the text_sha256 of their notices differs. A record holds both: this one tells which
  // wording was built in, the other what was shown.
  const sha256 = computeUtf8Sha256HexSync(JSON.stringify(content));
  // The version is a short form for reading: a digest that begins with 0f3a9c41d2e7b6 gives
  // "seed-0f3a9c41d2e7". The full digest stands next to it for exact comparison.
  bundle = { schema: 1, version: `seed-${sha256.slice(0, 12)}`, sha256, ...content };
  return bundle;
}
