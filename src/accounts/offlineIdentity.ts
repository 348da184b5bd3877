/** The phone's own identity for coding on the phone and for standalone work; it lasts as long as the installation. */
import { singleFlight } from '../lib/singleFlight';
import { randomUUID } from '../platform/crypto';
import { getSecureItem, setSecureItem } from '../platform/secureStore';
import { isOrvoPhone } from '../server/variant';

export interface OfflineDeviceIdentity {
  uuid: string;
  created_at: string;
}

const STORED_IDENTITY = 'offline_device_identity';

const identityFlight = singleFlight<OfflineDeviceIdentity>();

function parseIdentity(stored: string | null): OfflineDeviceIdentity | undefined {
  try {
    const { uuid, created_at } = JSON.parse(stored ?? '{}') ?? {};
    const valid = typeof uuid === 'string' && uuid && typeof created_at === 'string' && created_at;
    return valid ? { uuid, created_at } : undefined;
  } catch {
    return undefined;
  }
}

async function loadOrCreate(): Promise<OfflineDeviceIdentity> {
  const known = parseIdentity(await getSecureItem(STORED_IDENTITY));
  if (known) return known;
  const identity = { uuid: randomUUID(), created_at: new Date().toISOString() };
  await setSecureItem(STORED_IDENTITY, JSON.stringify(identity));
  return identity;
}

/** Null except on a phone in the Orvo variant. */
export async function getOrCreateOrvoDeviceIdentity(
  extra?: Record<string, unknown>,
  hasEngine?: () => boolean,
): Promise<OfflineDeviceIdentity | null> {
  if (!isOrvoPhone(extra, hasEngine)) return null;
  // Two callers on a new installation must not make two identities.
  return identityFlight.run(loadOrCreate);
}
