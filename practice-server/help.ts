/*
 * Serves a handful of fixed guide pages and an empty reply for the contextual help of a screen.
 * The guides are a table from slug to title and paragraphs, from which the routes are made once,
 * when addHelp runs. A new entry in the table is therefore enough to get a new page.
 */
import { page } from './html';
import { atWork, type Routes } from './practice';

// The guide pages that the help panels link to. A real server has longer ones, and may reword the panels themselves.

const GUIDES: Record<string, [title: string, ...paragraphs: string[]]> = {
  'getting-started': [
    'Getting started',
    'A death is registered, the family is asked for consent and interviewed, and a doctor then names the cause.',
    'What you see depends on your roles. The home page lists the work that is open to you.',
  ],
  'data-collection': [
    'Collecting data',
    'Ask for consent before the first question. Answers are saved as you go, and you can come back to an interview.',
    'On a phone, finished interviews wait until there is a network and are then sent by themselves.',
  ],
  'coding-workflow': [
    'Coding a case',
    'Take a case from the queue. It is yours until you save its final cause, report it as not codeable or release it.',
    'Read every category, then name the cause. In a masked project you see SmartVA’s result only after your first step.',
    'A reviewer may then confirm or change the cause. Until one has taken the case, you can recode it for a week.',
  ],
  'viewing-history': [
    'Looking back at a case',
    'Your coded and reviewed cases open read-only, with their causes, their certificate and every step of their history.',
  ],
  'mentoring-institutes': [
    'Mentoring institutes',
    'The staff of an institute follow the coders of a district and write notes on their cases. A note changes no cause.',
  ],
  'user-roles': [
    'Roles',
    'Reporters register deaths, interviewers hold interviews, and supervisors sort out mistakes in both.',
    'Coders name causes, reviewers check them, and data managers follow and export the whole project.',
  ],
};

export const addHelp: Routes = (app, practice) => {
  // Every property of the reply is optional: this server rewords nothing.
  app.get('/api/v1/help/contextual/:screen', (c) => {
    // The user it returns is not needed; the call stands here for what atWork does with the
    // request before the reply.
    atWork(c, practice);
    return c.json({});
  });

  // The first string of an entry is the title and the rest are paragraphs, however many there are.
  for (const [slug, [title, ...paragraphs]] of Object.entries(GUIDES)) {
    // page escapes the title but not the content, so a paragraph is inserted as HTML and a literal
    // & or < in it must be written as an entity.
    app.get(`/help/${slug}`, (c) => c.html(page(title, paragraphs.map((text) => `<p>${text}</p>`).join('\n'))));
  }
};
