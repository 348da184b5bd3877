/*
 * Builds the questionnaire text that a project's interviews are held on and serves it together
 * with the SHA-256 of that text. The route settles project, version and extensions, then asks
 * definitionOf, which keeps one promise per combination in a map of the module. Interviews name
 * that same hash later, so text and hash must come from here alone.
 */
import { anyText, optional, text } from '../checks';
import { atWork, projectOf, queryOf, Refused, type Routes, sha256 } from '../practice';
import type { Project } from '../state';

// The questionnaire definitions of the projects. Each text is made once for all servers of the process, at its first
// use: building a questionnaire takes longer than starting the server.

interface Published {
  text: string;
  sha256: string;
}
const published = new Map<string, Promise<Published>>();

async function publish(version: string, extensions: string[]): Promise<Published> {
  const { createWhoVa2022Instrument } = await import('@corvelle/quellform/who2022');
  const text = JSON.stringify({ ...createWhoVa2022Instrument(extensions), version, engineVersion: 1, extensions });
  return { text, sha256: sha256(text) };
}

export function definitionOf(version: string, extensions: string[]): Promise<Published> {
  // Repeats and order are dropped: ["b","a","b"] and ["a","b"] give one key, one text and one
  // hash.
  const sorted = [...new Set(extensions)].sort();
  const key = JSON.stringify([version, sorted]);
  // The promise is stored before it settles, so two requests at the same moment share one build.
  const made = published.get(key) ?? publish(version, sorted);
  published.set(key, made);
  return made;
}

export const currentVersion = (project: Project): string => project.definition_versions.at(-1) ?? '';

export const addDefinitions: Routes = (app, practice) => {
  app.get('/api/v1/instruments/:code/definition', async (c) => {
    const who = atWork(c, practice);
    const asked = queryOf(c, { project_id: text(), version: optional(text()), extensions: optional(anyText) });
    const project = projectOf(c, practice, who, asked.project_id);
    const version = asked.version ?? currentVersion(project);
    const extensions = asked.extensions?.split(',').filter(Boolean) ?? project.extensions;
    // A project without versions yields '' above, which its list does not hold, so it ends in 404.
    if (c.req.param('code') !== 'WHO_2022_VA' || !project.definition_versions.includes(version)) {
      throw new Refused(404, 'not_found');
    }
    const definition = await definitionOf(version, extensions);
    const headers = { 'X-Definition-SHA256': definition.sha256, ETag: `"${definition.sha256}"` };
    if (c.req.header('if-none-match') === headers.ETag) return c.body(null, 304, headers);
    return c.body(definition.text, 200, { ...headers, 'Content-Type': 'application/json' });
  });
};
