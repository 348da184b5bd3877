// The project's own words before the first question.
import type { LoadedInterview } from './loadedInterview';

const INTAKE_EXTENSION = 'intake_screen';
const ENGLISH_HEADING = 'Before you begin';

/** Empty when there is nothing to say, or the interview has been begun already. */
export function dueIntakeNote({ config, project, hasStartedSection }: LoadedInterview): string {
  if (hasStartedSection || !config.enabledExtensions.includes(INTAKE_EXTENSION)) return '';
  return (config.intakeNote ?? project.form_options.intake_note ?? '').trim();
}

/** Notes are often written with the screen's heading in front, which stands above them already. */
export function welcomeMessage(note: string, heading: string): string {
  for (const known of [heading, ENGLISH_HEADING]) {
    if (note.slice(0, known.length).toLocaleLowerCase() !== known.toLocaleLowerCase()) continue;
    const rest = /^\s*:\s*(.+)$/s.exec(note.slice(known.length))?.[1];
    if (rest) return rest.charAt(0).toLocaleUpperCase() + rest.slice(1);
  }
  return note;
}
