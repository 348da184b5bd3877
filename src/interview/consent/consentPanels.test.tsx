/*
 * Renders the respondent's consent panel with made-up notices and presses its buttons by their
 * accessible names, as a screen reader would find them. The notice helper gives each text a
 * matching digest, because the panel leaves out a notice whose text and digest differ. The draw
 * helper collects the decisions that the panel hands out, and the tests compare those records with
 * what was ticked and pressed. The last test uses the built-in notice to check that its text and
 * its ticks are numbered alike.
 */
import { render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import type { ConsentConfig, ConsentEnvelope, NoticeVersion } from '../../model/consent';
import { sha256HexSync } from '../../platform/crypto';
import { sandboxProjectConsentConfig } from '../../store/consent/consentConfig';
import { getStandaloneConsentNotice } from '../../store/consent/standaloneConsent';
import { RespondentConsentPanel } from './consentPanels';

/**
 * The digest is in upper case, so the tests also need a comparison that ignores case. Purpose b
 * stands before a, which lets the order in a decision show that it was sorted. Changes are spread
 * last and don't renew the digest.
 */
const notice = (language: string, text: string, changes: Partial<NoticeVersion> = {}): NoticeVersion => ({
  notice_version_id: `n-${language}`,
  version: 1,
  language,
  text,
  text_sha256: sha256HexSync(text).toUpperCase(),
  purposes: [
    { code: 'b', label: 'Researchers may read it', required: false },
    { code: 'a', label: 'The death is recorded', required: true },
  ],
  covered_fields: [],
  allowed_modes: ['spoken', 'signed'],
  witness_allowed: true,
  ...changes,
});

/**
 * The returned array is the one that onDecision pushes to, so it fills up while the test goes on
 * pressing.
 */
function draw(notices: NoticeVersion[], language = 'hi') {
  const decisions: ConsentEnvelope[] = [];
  const config: ConsentConfig = { ...sandboxProjectConsentConfig(), notice_versions: notices };
  const props = { config, language, clientDraftId: 'd1', onDecision: (made: ConsentEnvelope) => decisions.push(made) };
  render(<RespondentConsentPanel {...props} />);
  return decisions;
}
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));
/**
 * The name of a tick includes its badge, as in "The death is recorded (required)", hence patterns
 * and not plain strings.
 */
const tick = (name: RegExp) => userEvent.click(screen.getByRole('checkbox', { name }));

test('the notice is read in the respondent’s language, and each purpose is asked for', async () => {
  const decisions = draw([notice('en', 'May we ask?\n\nThank you.'), notice('hi', 'क्या हम पूछें?')]);
  screen.getByText('क्या हम पूछें?');
  // Ticks everything in the Hindi notice, so that the switch to English can be seen to clear it:
  // the hint is back and agreeing is disabled.
  await press('Select all');
  await press('en');
  screen.getByText('Thank you.');
  screen.getByText('To record agreement, mark every required purpose.');
  expect(screen.getByRole('button', { name: 'Respondent agrees' }).getAttribute('aria-disabled')).toBe('true');

  // Just the required purpose is ticked. That is enough to agree, and b is recorded as not
  // granted.
  await tick(/^The death is recorded \(required\)$/);
  await tick(/^A witness was present$/);
  await press('Signed');
  await press('Respondent agrees');
  // Purpose a is still ticked at this point, yet the refusal records both purposes as not granted.
  await press('Respondent refuses');
  expect(decisions).toMatchObject([
    {
      decision: 'granted',
      client_draft_id: 'd1',
      notice_language: 'en',
      purposes: [
        { code: 'a', granted: true },
        { code: 'b', granted: false },
      ],
      mode: 'signed',
      witness_present: true,
    },
    {
      decision: 'refused',
      purposes: [
        { code: 'a', granted: false },
        { code: 'b', granted: false },
      ],
    },
  ]);
  // Two decisions in the same panel are two records, each with an id of its own.
  expect(decisions[0]?.client_id).not.toBe(decisions[1]?.client_id);
});

test('a notice whose text was changed is never shown; without another there is nothing to decide', () => {
  // The text is replaced after the helper made the digest, so the two no longer match.
  draw([{ ...notice('hi', 'क्या हम पूछें?'), text: 'Sign here.' }]);
  screen.getByText(/has no consent notice yet/);
  expect(screen.queryByRole('button')).toBeNull();
});

test('a notice that allows one way only leaves nothing to choose', async () => {
  // The notice is in English while the panel is asked for Hindi, and is shown all the same. As
  // 'spoken' isn't allowed here, the mode falls to the one that is.
  const decisions = draw([notice('en', 'May we ask?', { allowed_modes: ['tap'], witness_allowed: false })]);
  expect(screen.queryByRole('button', { name: 'Spoken' })).toBeNull();
  expect(screen.queryByRole('checkbox', { name: /witness/ })).toBeNull();
  await press('Respondent refuses');
  expect(decisions).toMatchObject([{ mode: 'tap', witness_present: false }]);
});

test('the ticks of the built-in notice carry the numbers of its points', () => {
  const builtIn = getStandaloneConsentNotice('en') as NoticeVersion;
  draw([builtIn], 'en');
  // Takes number and kind from the start of the notice's points: "2. Optional:" gives 2 and
  // Optional.
  const points = [...builtIn.text.matchAll(/^(\d)\. (Required|Optional):/gm)];
  const ticks = screen.getAllByRole('checkbox', { name: /^\d\. / }).map((box) => box.getAttribute('aria-label'));
  // The label has to start with the same number and end with the same kind in brackets. Case is
  // ignored, since the badge and the text may write the kind differently.
  expect(ticks).toEqual(
    points.map(([, number, kind]) => expect.stringMatching(RegExp(`^${number}\\. .*\\(${kind}\\)$`, 'i'))),
  );
  expect(ticks[2]).toContain('SMS');
});
