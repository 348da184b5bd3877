import { join } from 'node:path';
import { PRACTICE } from './accounts';
import { createPracticeServer } from './server';

// npm start runs this. PORT, DEATHS (how many there are from the start), STATE_FILE (to keep everything) and PHONE_DIR and
// APP_DIR (front ends built elsewhere) change it.

const { PORT, DEATHS, STATE_FILE, PHONE_DIR, APP_DIR } = process.env;
const root = process.cwd();
const server = createPracticeServer({
  log: (line) => console.log(line),
  staticDirs: { phone: PHONE_DIR ?? join(root, 'dist-preview'), app: APP_DIR ?? join(root, 'dist-web') },
  // The statistics name a cause only from five deaths on: with far fewer deaths, all are "other causes".
  deaths: Number(DEATHS || 300),
  ...(STATE_FILE && { stateFile: STATE_FILE }),
});

server.listen(PORT ? Number(PORT) : 8080).then(
  ({ origin }) => {
    console.log(
      [
        `Start here          ${origin}/   (a way in for each role)`,
        `Phone preview       ${origin}/phone/`,
        `Browser front end   ${origin}/app/`,
        '',
        `Sign in as ${PRACTICE.interviewer.email}. Every account's password is ${PRACTICE.password}.`,
      ].join('\n'),
    );
  },
  (error: NodeJS.ErrnoException) => {
    const isTaken = error.code === 'EADDRINUSE';
    console.error(isTaken ? `Port ${PORT ?? 8080} is in use. Choose another: PORT=8081 npm start` : error);
    process.exitCode = 1;
  },
);
