import { useRef } from 'react';
import { type HostInstance, View } from 'react-native';
import { t } from '../../language/i18n';
import { SupervisionList } from '../../supervision/SupervisionList';
import { ErrorLine } from '../shell/pageParts';
import { useCanSupervise, useWebSupervisionHost } from './useWebSupervisionHost';

export function SupervisionPanel() {
  const host = useWebSupervisionHost();
  const canSupervise = useCanSupervise();
  const top = useRef<HostInstance & Partial<Pick<Element, 'scrollIntoView'>>>(null);
  if (!host) return null;
  if (!canSupervise) return <ErrorLine>{t('serverForbidden')}</ErrorLine>;
  return (
    <View>
      {/* The page that holds the panel owns the scroll view. */}
      <View ref={top} />
      <SupervisionList host={host} scrollToTop={() => top.current?.scrollIntoView?.({ block: 'end' })} />
    </View>
  );
}
