/*
 * Shows one switch for a shared preference. The hook supplies the value and tells whether it is
 * ready; a flip goes through `attempt` to the setter. No copy of the value is kept here, so the
 * switch shows what the hook reports, and a failed save gives a message under the card.
 */
import { setIcd11DorisEnabled, useIcd11DorisPreference } from '../../app-state/icd11Doris';
import { ErrorNotice, ListRow } from '../../kit/phone/phoneLists';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { isOrvoVariant } from '../../server/variant';
import { RowSwitch, RowsCard } from '../rows';
import type { SectionProps } from '../useSettings';

export function CodingSection({ settings: { account } }: SectionProps) {
  const { ready, enabled } = useIcd11DorisPreference();
  const { message, attempt } = useAction();
  const changeIcd11DorisPreference = (on: boolean) =>
    void attempt(
      () => setIcd11DorisEnabled(on),
      () => t('icd11DorisPreferenceSaveError'),
    );
  // A standalone account takes precedence over this choice in the footer; with no account loaded,
  // the text picked here is used.
  const serverScope = isOrvoVariant() ? 'icd11DorisPreferenceScope' : 'icd11DorisPreferenceScopeOnline';
  return (
    <>
      <RowsCard
        label={t('settingsSectionCoding')}
        footer={t(account?.standalone ? 'icd11DorisPreferenceScopeStandalone' : serverScope)}
      >
        <ListRow
          label={t('codingOnPhone')}
          trailing={
            <RowSwitch
              label={t('codingOnPhone')}
              value={enabled}
              disabled={!ready}
              onChange={changeIcd11DorisPreference}
            />
          }
        />
      </RowsCard>
      <ErrorNotice text={message} />
    </>
  );
}
