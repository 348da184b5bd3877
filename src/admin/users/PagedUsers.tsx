import type { ReactNode } from 'react';
import { ErrorLine, Note } from '../../browser/shell/pageParts';
import { Button } from '../../kit/phone/phoneControls';
import { t } from '../../language/i18n';
import type { UserPages } from './useUserPages';

/** What stands around a list of accounts: its failure, its count, and the way to the next page. */
export function PagedUsers({ pages, children }: { pages: UserPages; children: ReactNode }) {
  const { users, total, loading, error, isCurrent, showMore } = pages;
  const hasMore = users.length < total;
  return (
    <>
      <ErrorLine>{isCurrent && hasMore ? '' : error}</ErrorLine>
      {users.length > 0 ? (
        <Note>{t('usersCount', { shown: users.length, total })}</Note>
      ) : (
        !loading && !error && <Note>{t('usersNone')}</Note>
      )}
      {children}
      {loading ? (
        <Note>{t('loading')}</Note>
      ) : (
        hasMore && (
          <>
            {/* The first line of a long list is out of sight from here. */}
            <ErrorLine>{error}</ErrorLine>
            <Button kind="secondary" label={t('usersLoadMore')} onPress={showMore} style={{ alignSelf: 'center' }} />
          </>
        )
      )}
    </>
  );
}
