import type { Permission } from '../types';
import { awayFromApp, type PhonePermission, phoneSettings, setPhone } from './phone';
import { showSheet } from './sheet';

const questions: Record<PhonePermission, string> = {
  camera: 'Allow Tamsel to take pictures?',
  gallery: 'Allow Tamsel to access photos on this device?',
  microphone: 'Allow Tamsel to record audio?',
  location: "Allow Tamsel to access this device's location?",
};

export const permissionState = (name: PhonePermission): Permission => ({
  granted: phoneSettings().allowed.includes(name),
  canAskAgain: !phoneSettings().refused.includes(name),
});

/** The system's prompt; once the answer is settled it is given without asking again. */
export async function askPermission(name: PhonePermission): Promise<Permission> {
  const now = permissionState(name);
  if (now.granted || !now.canAskAgain) return now;
  const yes = await awayFromApp(() =>
    showSheet('', questions[name], [
      { label: "Don't allow", value: false },
      { label: 'While using the app', value: true, strong: true },
    ]),
  );
  const { allowed, refused } = phoneSettings();
  setPhone(yes ? { allowed: [...allowed, name] } : { refused: [...refused, name] });
  return permissionState(name);
}
