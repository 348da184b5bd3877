import { fireEvent, screen } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { allocate } from '../../../practice-server/coding/workflow';
import { forgetEntries } from '../../store/drafts/caseEntries';
import { openBrowserApp } from '../../testing/testBrowserApp';
import { SIGNED_OUT_KEY } from '../session/sessionStore';

const browserAsks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
const signOutElsewhere = () => fireEvent(window, Object.assign(new Event('storage'), { key: SIGNED_OUT_KEY }));

test('grades and delays that are not saved go neither with the page unasked nor with a sign-out in another tab', async () => {
  const { coder, projects } = PRACTICE;
  openBrowserApp(
    ({ interviews }) => {
      const held = [...interviews.values()].find(({ project_id }) => project_id === projects.tree.projectId);
      if (!held) throw new Error('no interview');
      allocate(held, { at: new Date().toISOString(), user_id: coder.userId, role: 'coder' });
      return `/workspace?vaSid=${held.va_sid}&mode=coding&section=social_autopsy`;
    },
    coder,
    undefined,
    { deaths: 3 },
  );
  const remark = await screen.findByLabelText('Social autopsy remark', {}, { timeout: 5000 });
  expect(browserAsks()).toBe(false);
  fireEvent.change(remark, { target: { value: 'No road' } });
  expect(browserAsks()).toBe(true);
  signOutElsewhere();
  screen.getByDisplayValue('No road');
  forgetEntries({});
  expect(browserAsks()).toBe(false);
  signOutElsewhere();
  expect(screen.queryByDisplayValue('No road')).toBeNull();
});
