/**
 * Builds the data packs from the tables in data/:
 *
 *   npm run packs                        for the practice terms, as committed
 *   npm run packs -- FILE.xlsx [FOLDER]  for every code of WHO's "Simple Tabulation" of ICD-11 MMS
 *
 * With FOLDER they are written there instead of into the app. Nothing is written unless every pack can be built.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import {
  allowabilityPack,
  practiceCodes,
  practiceTermsPack,
  readTables,
  vaCauseListPack,
  vaDefinitionsPack,
} from './packs/build';
import { listedCodes } from './packs/listing';

const root = fileURLToPath(new URL('..', import.meta.url));
const [workbook, folder] = process.argv.slice(2);

function readListing(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch {
    throw new Error(`There is no file to read at ${path}`);
  }
}

try {
  const tables = readTables();
  const stems = workbook ? listedCodes(readListing(workbook)) : practiceCodes(tables);
  const allowability = allowabilityPack(tables, stems);
  const packs = {
    'src/coding/packs/vaDefinitions.generated.json': vaDefinitionsPack(tables, stems),
    'src/coding/packs/allowability.generated.json': allowability,
    'src/coding/packs/vaCauseList.generated.json': vaCauseListPack(tables),
    'data/practice-terms.generated.json': practiceTermsPack(tables),
  };
  if (folder) mkdirSync(folder, { recursive: true });
  for (const [path, pack] of Object.entries(packs))
    writeFileSync(folder ? join(folder, basename(path)) : join(root, path), `${JSON.stringify(pack)}\n`);
  console.log(`${stems.length} stem codes have a VA cause; ${allowability.count} may be the underlying cause.`);
  if (workbook && !folder) console.log("These packs are made from WHO's listing: build with them, don't commit them.");
} catch (error) {
  console.error(`${(error as Error).message}. Nothing was changed.`);
  process.exitCode = 1;
}
