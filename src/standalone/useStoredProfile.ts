import { useEffect, useState } from 'react';
import { errorText } from '../kit/errorText';
import { getOfflineProfile, type OfflineProfile } from './offlineProfile';

/** The profile stored on this phone, for a page that changes it, and what went wrong there last. */
export function useStoredProfile() {
  const [profile, setProfile] = useState<OfflineProfile | null>(null);
  const [error, setError] = useState('');
  useEffect(() => {
    let shown = true;
    getOfflineProfile().then(
      (stored) => shown && setProfile(stored),
      (failure) => shown && setError(errorText(failure)),
    );
    return () => {
      shown = false;
    };
  }, []);
  return { profile, setProfile, error, setError };
}
