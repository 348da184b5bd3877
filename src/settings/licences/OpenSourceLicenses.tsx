import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { Button, FieldHint } from '../../kit/phone/phoneControls';
import { Card, ErrorNotice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { openAddress } from '../../platform/dialogs';
import {
  SMARTVA_COPYRIGHT,
  SMARTVA_MIT_NOTICE,
  TAMSEL_COPYRIGHT,
  TAMSEL_MIT_NOTICE,
  WHO_ICD11_CONTENT_LICENSE_URL,
  WHO_ICD11_SOFTWARE_TERMS_URL,
  WHO_VA_NOTICE,
} from './notices';
import { loadThirdPartyNotices } from './thirdPartyNotices';

const BLOCK = /(?:[^\n]*(?:\n|$)){1,200}/g;
const BLOCK_PAUSE_MS = 30;

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card>
      <Text {...heading(2)} style={useUiStyles().headline}>
        {title}
      </Text>
      {children}
    </Card>
  );
}

const NoticeText = ({ text }: { text: string }) => (
  <Text selectable style={useUiStyles().muted}>
    {text}
  </Text>
);

/** The notices are wrapped at 80 characters, which a phone would wrap once more into ragged halves. */
const unwrapped = (notice: string) => notice.replace(/([^\n])\n(?=[^\n=-])/g, '$1 ');

/** Block by block: laying out ten thousand lines at once would freeze a cheap phone. */
function LongText({ text }: { text: string }) {
  const blocks = useMemo(() => text.match(BLOCK)?.filter(Boolean) ?? [], [text]);
  const [shown, setShown] = useState(1);
  useEffect(() => {
    if (shown >= blocks.length) return;
    const timer = setTimeout(() => setShown(shown + 1), BLOCK_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [shown, blocks]);
  return (
    <View>
      {blocks.slice(0, shown).map((block, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the blocks never move
        <NoticeText key={at} text={block.replace(/\n$/, '')} />
      ))}
    </View>
  );
}

/** The notices without a page around them; the browser front end has its own. */
export function LicenceNotices() {
  const styles = useUiStyles();
  const terms = useAction();
  const inventory = useAction();
  const [notices, setNotices] = useState('');
  const [expanded, setExpanded] = useState(false);

  const openExternalTerms = (url: string) =>
    void terms.attempt(
      () => openAddress(url),
      () => t('licenseOpenTermsError'),
    );
  const toggleThirdPartyNotices = () =>
    void inventory.attempt(async () => {
      if (!notices) setNotices(await loadThirdPartyNotices());
      setExpanded(!expanded);
    });

  return (
    <>
      <Section title="Tamsel">
        <FieldHint>{`MIT License · Copyright ${TAMSEL_COPYRIGHT}`}</FieldHint>
        <NoticeText text={unwrapped(TAMSEL_MIT_NOTICE)} />
      </Section>
      <Section title="SmartVA Analyze">
        <FieldHint>{`MIT License · Copyright ${SMARTVA_COPYRIGHT}`}</FieldHint>
        <FieldHint>{t('licenseSmartVaDescription')}</FieldHint>
        <NoticeText text={unwrapped(SMARTVA_MIT_NOTICE)} />
      </Section>
      <Section title={t('licenseWhoVaTitle')}>
        <NoticeText text={unwrapped(WHO_VA_NOTICE)} />
      </Section>
      <Section title={t('licenseWhoIcd11Title')}>
        <Text style={styles.text}>{t('icd11Citation')}</Text>
        <FieldHint>{t('licenseWhoIcd11TermsNote')}</FieldHint>
        <Button
          kind="secondary"
          label={t('licenseViewContentTerms')}
          onPress={() => openExternalTerms(WHO_ICD11_CONTENT_LICENSE_URL)}
        />
        <Button
          kind="secondary"
          label={t('licenseViewSoftwareTerms')}
          onPress={() => openExternalTerms(WHO_ICD11_SOFTWARE_TERMS_URL)}
        />
        <ErrorNotice text={terms.message} />
      </Section>
      <Section title={t('licenseThirdPartyNotices')}>
        <FieldHint>{t('licenseThirdPartyScope')}</FieldHint>
        <Button
          kind="secondary"
          label={t(expanded ? 'licenseThirdPartyHide' : 'licenseThirdPartyNotices')}
          expanded={expanded}
          loading={inventory.busy}
          onPress={toggleThirdPartyNotices}
        />
        <ErrorNotice text={inventory.message} />
        {expanded && <LongText text={notices} />}
      </Section>
    </>
  );
}

export const OpenSourceLicenses = () => (
  <Screen title={t('openSourceLicensesTitle')}>
    <LicenceNotices />
  </Screen>
);
