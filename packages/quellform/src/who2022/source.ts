/** The WHO 2022 questionnaire itself, before the builder adds the system's own questions. Never changed. */

import questionnaire from './questionnaire.json';
import { instrumentOf, type Questionnaire } from './survey';

export const whoVa2022Source = instrumentOf(questionnaire as Questionnaire);
