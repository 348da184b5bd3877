import { displayProjectName } from '../kit/projectName';
import { joined } from '../lib/joined';
import type { DeviceRecord } from '../model/account';

/** The project that the phone belongs to, as profile screens name it. */
export const projectLine = ({ project_id, project_name }: DeviceRecord): string =>
  joined([project_id, displayProjectName(project_name)]);
