import { useEffect, useRef, useState } from 'react';
import type { ScrollViewInstance } from 'react-native';
import { errorText } from '../kit/errorText';
import { getOfflineProfile, type OfflineProfile } from './offlineProfile';

/** The profile stored on this phone, for a page that changes it, and what went wrong there last. */
export function useStoredProfile() {
  const [profile, setProfile] = useState<OfflineProfile | null>(null);
  const [error, setError] = useState('');
  const scroll = useRef<ScrollViewInstance>(null);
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

  // The message stands below the button, at the end of a long form.
  useEffect(() => {
    if (error) scroll.current?.scrollToEnd({ animated: true });
  }, [error]);
  return { profile, setProfile, error, setError, scroll };
}
