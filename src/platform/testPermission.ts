import type { Permission } from './types';

export type TestedPermission = 'camera' | 'gallery' | 'microphone' | 'location';

const open = (): Permission => ({ granted: false, canAskAgain: true });

/** What the phone of the test grants, and what its user answers when asked. */
export const permissions = {
  now: { camera: open(), gallery: open(), microphone: open(), location: open() } as Record<
    TestedPermission,
    Permission
  >,
  agrees: true,
};

export async function askTestPermission(name: TestedPermission): Promise<Permission> {
  const { granted, canAskAgain } = permissions.now[name];
  if (!granted && canAskAgain) permissions.now[name] = { granted: permissions.agrees, canAskAgain: permissions.agrees };
  return permissions.now[name];
}

export function resetPermissions(): void {
  permissions.now = { camera: open(), gallery: open(), microphone: open(), location: open() };
  permissions.agrees = true;
}
