import { Paragraph } from '../browser/shell/pageParts';
import { WebShell } from '../browser/shell/WebShell';
import { t } from '../language/i18n';

/** The page of a path whose screen does not exist yet. */
export const ComingLater = () => (
  <WebShell title={t('appName')}>
    <Paragraph>{t('screenComingLater')}</Paragraph>
  </WebShell>
);
