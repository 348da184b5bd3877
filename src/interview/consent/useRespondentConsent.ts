import { useState } from 'react';
import { textOrEmpty } from '../../lib/guards';
import type { Answers } from '../../model/draft';
import { CONSENT_QUESTION, refusalAnswers } from '../../store/consent/consentAnswers';

/** What a screen does about a refused interview. */
export interface RefusalActions {
  /** The consent notice was refused, as opposed to the questionnaire's own question. */
  consentRefused: boolean;
  saveRefusal: (makeAnswers: (answers: Answers) => Answers) => unknown;
  reopenConsent: () => unknown;
  grantWhoConsent: () => unknown;
}

/** Where an interview stands between consent and refusal. Shared with the browser front end. */
export function useRespondentConsent() {
  /** The questionnaire's consent question was answered with "no". */
  const [whoRefused, setWhoRefused] = useState(false);
  const [refusalAge, setRefusalAge] = useState('');
  const [refusalSex, setRefusalSex] = useState('');
  const [changingConsent, setChangingConsent] = useState(false);
  const [confirmWhoGrant, setConfirmWhoGrant] = useState(false);

  function restoreFrom(answers: Answers | null | undefined): void {
    setWhoRefused(answers?.[CONSENT_QUESTION] === 'no');
    setRefusalAge(textOrEmpty(answers?.refusal_age_group));
    setRefusalSex(textOrEmpty(answers?.refusal_sex));
  }

  const refusalHandlers = ({ consentRefused, saveRefusal, reopenConsent }: RefusalActions) => ({
    onSave: () =>
      saveRefusal((answers) =>
        refusalAnswers({
          ...answers,
          ...(whoRefused && { [CONSENT_QUESTION]: 'no' }),
          refusal_age_group: refusalAge,
          refusal_sex: refusalSex,
        }),
      ),
    onChangeConsent: () => (consentRefused ? reopenConsent() : setConfirmWhoGrant(true)),
  });

  return {
    whoRefused,
    setWhoRefused,
    refusalAge,
    setRefusalAge,
    refusalSex,
    setRefusalSex,
    changingConsent,
    setChangingConsent,
    confirmWhoGrant,
    setConfirmWhoGrant,
    restoreFrom,
    refusalHandlers,
  };
}
