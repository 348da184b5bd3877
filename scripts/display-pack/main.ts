// npm run display-pack
import { writeFileSync } from 'node:fs';
import { buildDisplayPack } from './build';

/**
 * The path is resolved against this script, so the working directory doesn't matter.
 */
const file = new URL('../../src/coding/case-view/displayPack.generated.json', import.meta.url);
writeFileSync(file, `${JSON.stringify(buildDisplayPack())}\n`);
