import builtIn from '../../src/coding/case-view/displayPack.generated.json';
import { buildDisplayPack } from './build';

test('the built-in display pack fits the questionnaire (if not: npm run display-pack)', () => {
  expect(builtIn).toEqual(buildDisplayPack());
});
