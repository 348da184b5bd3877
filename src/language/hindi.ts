/**
 * Joins the Hindi UI texts into one table.
 *
 * Hindi is what field staff say, in the polite "करें" form, with the English words they use themselves: इंटरव्यू,
 * इंटरव्यूअर, केस, कोडर, कोडिंग, रिव्यू, सुपरवाइज़र, डेटा मैनेजर, एडमिन, प्रोजेक्ट, साइट, यूनिट, सर्वर, सिंक, ड्राफ़्ट, डुप्लीकेट, साइन इन,
 * अकाउंट, प्रोफ़ाइल, फ़िल्टर, ट्रेनिंग, सेव करना, एनरोल करना. Kept Hindi: मृत्यु, मृत्यु का कारण, दर्ज करना (register), सहमति (consent),
 * प्रश्नावली (questionnaire), जानकारी देने वाले (informant), क्षेत्र (area), भूमिका (role), जमा (submitted), आँकड़े (statistics), हटाना (delete).
 */
import type { TextTable } from './strings';
import { caseTexts } from './strings/hindi/cases';
import { codingTexts } from './strings/hindi/coding';
import { entryTexts } from './strings/hindi/entry';
import { errorTexts } from './strings/hindi/errors';
import { helpTexts } from './strings/hindi/help';
import { interviewTexts } from './strings/hindi/interviews';
import { officeTexts } from './strings/hindi/office';
import { ownTexts } from './strings/hindi/own';
import { settingsTexts } from './strings/hindi/settings';
import { shellTexts } from './strings/hindi/shell';
import { standaloneTexts } from './strings/hindi/standalone';
import { supervisionTexts } from './strings/hindi/supervision';

export const hindi: TextTable = {
  ...caseTexts,
  ...codingTexts,
  ...entryTexts,
  ...errorTexts,
  ...helpTexts,
  ...interviewTexts,
  ...officeTexts,
  ...ownTexts,
  ...settingsTexts,
  ...shellTexts,
  ...standaloneTexts,
  ...supervisionTexts,
};
