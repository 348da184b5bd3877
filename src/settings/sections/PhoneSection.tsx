/*
 * Lets the user switch between the active and the demo slot and choose the app's language. A
 * standalone account gets no slot control and a different footer. The switch runs through the
 * section action, whose busy flag locks the control and whose message appears under the card.
 */
import { SegmentedControl } from '../../kit/phone/phoneControls';
import { ErrorNotice } from '../../kit/phone/phoneLists';
import { t } from '../../language/i18n';
import type { Slot } from '../../model/account';
import { UiLanguageRow } from '../../shell/sheets/LanguageSheet';
import { LabelledRow, RowsCard } from '../rows';
import { genericFailure, type SectionProps, useSectionAction } from '../useSettings';

export function PhoneSection({ settings }: SectionProps) {
  const { app, account } = settings;
  const action = useSectionAction(settings);

  function chooseSlot(slot: Slot): void {
    // Pressing the slot already in use must not start a switch.
    if (slot === app.slot) return;
    void action.attempt(async () => {
      // `switchSlot` can report failure by returning false as well as by throwing. Both end in the
      // same text: false through `report`, an exception through the second argument of `attempt`.
      if (!(await app.switchSlot(slot))) action.report(genericFailure());
    }, genericFailure);
  }

  return (
    <>
      <RowsCard
        label={t('settingsPhone')}
        footer={t(account?.standalone ? 'questionnaireLanguageNote' : 'settingsPhoneNote')}
      >
        {!account?.standalone && (
          <LabelledRow label={t('settingsSlot')}>
            <SegmentedControl
              compact
              accessibilityLabel={t('settingsSlot')}
              options={[
                { value: 'active', label: t('slotActive') },
                { value: 'demo', label: t('slotDemo') },
              ]}
              value={app.slot}
              disabled={action.busy}
              onChange={chooseSlot}
            />
          </LabelledRow>
        )}
        <UiLanguageRow label={t('appLanguage')} />
      </RowsCard>
      <ErrorNotice text={action.message} />
    </>
  );
}
