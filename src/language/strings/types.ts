/**
 * UI texts of one area: key to its English and its Hindi text, side by side so that a reader sees both.
 *
 * Hindi is what field staff say, in the polite "करें" form, with the English words they use themselves: इंटरव्यू,
 * इंटरव्यूअर, केस, कोडर, कोडिंग, रिव्यू, सुपरवाइज़र, डेटा मैनेजर, एडमिन, प्रोजेक्ट, साइट, यूनिट, सर्वर, सिंक, ड्राफ़्ट, डुप्लीकेट, साइन इन,
 * अकाउंट, प्रोफ़ाइल, फ़िल्टर, ट्रेनिंग, सेव करना, एनरोल करना. Kept Hindi: मृत्यु, मृत्यु का कारण, दर्ज करना (register), सहमति (consent),
 * प्रश्नावली (questionnaire), जानकारी देने वाले (informant), क्षेत्र (area), भूमिका (role), जमा (submitted), आँकड़े (statistics), हटाना (delete).
 */
export type Texts = Readonly<Record<string, readonly [english: string, hindi: string]>>;
