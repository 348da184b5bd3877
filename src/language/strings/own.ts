import type { Texts } from './types';

/**
 * Sentences that a screen needs beside the shared keys, which the server's language packs translate too.
 * Add a line here, in both languages, instead of writing a text into a screen.
 */
export const ownTexts = {
  screenComingLater: ['This screen is not part of the app yet.', 'यह स्क्रीन अभी ऐप में नहीं है।'],
  profileNameHint: ['Letters A to Z and spaces', 'अंग्रेज़ी अक्षर A से Z और खाली जगह'],
  profileAgeHint: ['18 to 89, or 99 if not stated', '18 से 89, या न बताना हो तो 99'],
  datePickerDay: ['Day', 'दिन'],
  datePickerMonth: ['Month', 'महीना'],
  refusalRefreshFailed: ["Could not refresh the server's refusal. Check the connection and try again.", 'सर्वर से इनकार की स्थिति नहीं मिल सकी। इंटरनेट जाँचें और फिर प्रयास करें।'],
  refusalFetched: ['The server recorded a refusal. Previous answers were removed; confirm consent again to continue.', 'सर्वर पर इनकार दर्ज है। पुराने उत्तर हटा दिए गए हैं; आगे बढ़ने के लिए सहमति की फिर पुष्टि करें।'],
  grantConsentTitle: ['Confirm consent', 'सहमति की पुष्टि करें'],
  grantConsentMessage: ['Has the respondent now agreed to the interview? Removed answers will not be restored.', 'क्या उत्तरदाता ने अब साक्षात्कार के लिए सहमति दी है? हटाए गए उत्तर वापस नहीं आएंगे।'],
  grantConsentAction: ['Yes, consent granted', 'हाँ, सहमति दी'],
  registrationRefused: ['The interview was refused. Start a direct interview to save the refusal.', 'इंटरव्यू के लिए मना कर दिया गया। इसे दर्ज करने के लिए सीधा इंटरव्यू शुरू करें।'],
  registrationChanged: ['This registration changed. Review the latest values and make your correction again.', 'यह दर्ज जानकारी बदल गई है। नई जानकारी देखें और अपना सुधार फिर से करें।'],
} as const satisfies Texts;
