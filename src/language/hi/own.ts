import type { ownTexts as English } from '../en/own';
import type { Translated } from '../en/types';

export const ownTexts: Translated<typeof English> = {
  dataLocked: 'काम पूरा होने से पहले ऐप लॉक हो गया। कुछ नहीं बदला। अनलॉक करके फिर से कोशिश करें।',
  dataBackupCheck: 'ऐप यह नहीं देख सकता कि फ़ाइल पहुँची या नहीं। देख लें कि वह वहीं है जहाँ आप उसे सेव करना चाहते थे।',
  dataRestoreOlderTitle: 'नए रिकॉर्ड लें?',
  dataRestoreOlder: 'बैकअप के {count} रिकॉर्ड इस फ़ोन के रिकॉर्ड से नए हैं। उन्हें लेने पर इस फ़ोन के रिकॉर्ड बदल जाएँगे।',
  dataRestoreTake: 'नए रिकॉर्ड लें',
  dataRestoreKeep: 'इस फ़ोन के रखें',
  dataRestoreOthers: 'बाकी सभी रिकॉर्ड हर हाल में वापस आ जाएँगे।',
  profileNameHint: 'अंग्रेज़ी अक्षर A से Z और खाली जगह',
  profileAgeHint: '18 से 89, या न बताना हो तो 99',
  datePickerDay: 'दिन',
  datePickerMonth: 'महीना',
  refusalRefreshFailed: 'सर्वर से इनकार की स्थिति नहीं मिल सकी। इंटरनेट जाँचें और फिर प्रयास करें।',
  refusalFetched: 'सर्वर पर इनकार दर्ज है। पुराने उत्तर हटा दिए गए हैं; आगे बढ़ने के लिए सहमति की फिर पुष्टि करें।',
  grantConsentTitle: 'सहमति की पुष्टि करें',
  grantConsentMessage: 'क्या उत्तरदाता ने अब साक्षात्कार के लिए सहमति दी है? हटाए गए उत्तर वापस नहीं आएंगे।',
  grantConsentAction: 'हाँ, सहमति दी',
  registrationRefused: 'इंटरव्यू के लिए मना कर दिया गया। इसे दर्ज करने के लिए सीधा इंटरव्यू शुरू करें।',
  queuedRefusalTitle: 'इनकार दर्ज करें?',
  queuedRefusalMessage: 'यह दर्ज मृत्यु भेजी नहीं जाएगी। इसकी सहमति पर लिए गए इंटरव्यू का हर जवाब, रिकॉर्डिंग और फ़ोटो मिट जाएगा, चाहे इंटरव्यू पूरा हो चुका हो। यह वापस नहीं हो सकता।',
  queuedRefusalAction: 'हाँ, इनकार दर्ज करें',
  registrationChanged: 'यह दर्ज जानकारी बदल गई है। नई जानकारी देखें और अपना सुधार फिर से करें।',
  registrationHoldsInterview: 'एक इंटरव्यू इस दर्ज मृत्यु के भेजे जाने का इंतज़ार कर रहा है। दर्ज जानकारी सुधारें, ताकि दोनों भेजे जा सकें। इसे छोड़ना हो तो पहले "इंटरव्यू" में जाकर इंटरव्यू हटाएँ; वह पूरा हो चुका हो तो पहले उसे फिर से खोलें।',
  state_closed: 'बंद',
};
