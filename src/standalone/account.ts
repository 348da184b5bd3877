import { loadAccounts } from '../accounts/accounts';
import { getOrCreateOrvoDeviceIdentity } from '../accounts/offlineIdentity';
import { createStandaloneAccount, standaloneModeAvailable } from '../accounts/standaloneAccount';
import type { AccountRecord } from '../model/account';
import { type OfflineProfile, saveOfflineProfile, standaloneProfileMissing } from './offlineProfile';
import { standaloneUserId } from './project';

/**
 * Makes the phone's account for work without a server, or gives the one it has. It gets its store when the user sets a PIN.
 * The checks come before anything is written.
 */
export async function setUpStandaloneAccount(profile: OfflineProfile): Promise<AccountRecord> {
  if (!(await standaloneModeAvailable())) throw new Error('standalone_server_session_active');
  const identity = await getOrCreateOrvoDeviceIdentity();
  if (!identity) throw new Error('standalone_orvo_only');
  if (standaloneProfileMissing(profile).length > 0) throw new Error('standalone_profile_incomplete');
  const userId = standaloneUserId(identity.uuid);
  // The profile of an account that is there already lies behind its PIN.
  const isNew = !(await loadAccounts('active')).some(({ user_id }) => user_id === userId);
  if (isNew) await saveOfflineProfile(profile);
  return createStandaloneAccount(userId, profile.name.trim());
}
