/**
 * Joins the Hindi UI texts into one table.
 *
 * Hindi is what field staff say, in the polite "करें" form, with the English words they use themselves: इंटरव्यू,
 * इंटरव्यूअर, केस, कोडर, कोडिंग, रिव्यू, सुपरवाइज़र, डेटा मैनेजर, एडमिन, प्रोजेक्ट, साइट, यूनिट, सर्वर, सिंक, ड्राफ़्ट, डुप्लीकेट, साइन इन,
 * अकाउंट, प्रोफ़ाइल, फ़िल्टर, ट्रेनिंग, सेव करना, एनरोल करना. Kept Hindi: मृत्यु, मृत्यु का कारण, दर्ज करना (register), सहमति (consent),
 * प्रश्नावली (questionnaire), जानकारी देने वाले (informant), क्षेत्र (area), भूमिका (role), जमा (submitted), आँकड़े (statistics), हटाना (delete).
 */

import { caseTexts } from './hi/cases';
import { codingTexts } from './hi/coding';
import { entryTexts } from './hi/entry';
import { errorTexts } from './hi/errors';
import { helpTexts } from './hi/help';
import { interviewTexts } from './hi/interviews';
import { officeTexts } from './hi/office';
import { ownTexts } from './hi/own';
import { settingsTexts } from './hi/settings';
import { shellTexts } from './hi/shell';
import { standaloneTexts } from './hi/standalone';
import { supervisionTexts } from './hi/supervision';
import type { TextTable } from './strings';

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
