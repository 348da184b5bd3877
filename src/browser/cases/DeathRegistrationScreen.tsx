/** Registers a death or corrects one, and lists the deaths that were reported. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { RefusalPanel } from '../../interview/consent/RefusalPanel';
import { Button } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { Row } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { t, uiLocale } from '../../language/i18n';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { DeathsListPanel } from '../deaths/DeathsListPanel';
import { useAppState } from '../session/appState';
import { guardedNavigate } from '../shell/navigationGuard';
import { ErrorLine, Note } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { SupervisionPanel } from '../supervision/SupervisionPanel';
import { ButtonChoice } from './RegistrationFieldControl';
import { RegistrationFormView, UnitField } from './RegistrationFormView';
import { withoutRefusal } from './registrationForm';
import { type RegistrationPage, useRegistrationPage } from './useRegistrationPage';
import { type RegistrationSaving, useRegistrationSaving } from './useRegistrationSaving';

export function DeathRegistrationScreen() {
  // `adopted` pairs the bootstrap last seen with a counter that serves as the key of
  // `Registration`. A new bootstrap object raises the counter, and React then discards the old
  // form with its state.
  const { bootstrap } = useAppState();
  // Another session starts from nothing, and hears nothing of the requests of the one before.
  const [adopted, setAdopted] = useState({ bootstrap, generation: 0 });
  // Setting state while rendering makes React render again at once, before the children. The
  // condition ends it: on the second pass both bootstraps are the same object. It stands before
  // the early return so that losing the bootstrap is noticed as well.
  if (adopted.bootstrap !== bootstrap) setAdopted({ bootstrap, generation: adopted.generation + 1 });
  if (!bootstrap) return <WebShell title={t('registrationTitle')} />;
  return <Registration key={adopted.generation} bootstrap={bootstrap} />;
}

/**
 * `page` holds the form, the lists and the messages, and `saving` builds on it, so the hooks run
 * in this order. A refusal takes precedence over both list and form, in the title as in the
 * content.
 */
function Registration({ bootstrap }: { bootstrap: ClientBootstrap }) {
  const page = useRegistrationPage(bootstrap);
  const saving = useRegistrationSaving(page);
  const { form, isList } = page;
  // Read from the form, not kept as separate state. The refusal panel therefore stays until
  // `withoutRefusal` has been applied to the form, which brings the registration back.
  const isRefused = form.decision?.decision === 'refused';
  // Loading counts as editing, so the title already speaks of a correction before `form.edited` is
  // there.
  const formTitle = form.edited || page.opening.loading ? 'editRegistration' : 'registrationTitle';
  const listHelp = page.showsSupervision ? 'supervision' : 'myRegisteredDeaths';
  return (
    <WebShell title={t(isRefused ? 'interviewTitle' : isList ? 'reportedDeaths' : formTitle)}>
      {/* Hidden, not unmounted: a half-ticked consent notice survives a look at another tab. */}
      <View style={page.isVisible ? sheet.content : sheet.hidden}>
        {isRefused ? (
          <Card>
            <MissingUnit page={page} saving={saving} />
            <RefusalPanel
              {...saving.refusal}
              locale={uiLocale()}
              busy={saving.busy}
              onChangeConsent={() => page.setForm(withoutRefusal)}
            />
            <ErrorLine>{page.error}</ErrorLine>
          </Card>
        ) : (
          <>
            <ContextualHelpBanner screen={isList ? listHelp : 'deathRegistration'} />
            {!isList && page.hasList && (
              <Row>
                <Button
                  size="sm"
                  kind="secondary"
                  label={t('reportedDeaths')}
                  disabled={saving.busy}
                  // The list gives a correction up; a new registration waits for the way back.
                  onPress={() => (form.edited ? guardedNavigate(() => page.showList()) : page.showList())}
                />
              </Row>
            )}
            {page.notice !== '' && <Notice tone="success">{page.notice}</Notice>}
            {isList ? <Lists page={page} /> : <FormOrReason page={page} saving={saving} />}
          </>
        )}
      </View>
    </WebShell>
  );
}

/** The respondent may refuse before the unit is chosen, and the server takes no refusal without it. */
function MissingUnit(props: { page: RegistrationPage; saving: RegistrationSaving }) {
  // Decided once, when the panel appears. If it followed the form, the field would vanish the
  // moment a unit was picked, and a wrong choice could not be put right here.
  const [isMissing] = useState(() => !props.page.form.place.org_unit_id);
  return isMissing && <UnitField {...props} />;
}

/**
 * Shows either the supervision panel or the full list, with a switch between them for those who
 * have both. The button for a new registration sits in the header of the full list.
 */
function Lists({ page }: { page: RegistrationPage }) {
  // Without a context there is nowhere to register a death, so the list is shown without the
  // button.
  const canRegister = page.contexts.length > 0;
  return (
    <>
      <ErrorLine>{page.error}</ErrorLine>
      {page.hasTwoLists && (
        <ButtonChoice
          label={t('reportedDeaths')}
          options={[
            { value: 'supervision', label: t('supervisionViewAttention') },
            { value: 'all', label: t('supervisionViewAll') },
          ]}
          value={page.showsSupervision ? 'supervision' : 'all'}
          onChange={(list) => page.showSupervision(list === 'supervision')}
        />
      )}
      {page.showsSupervision ? (
        <SupervisionPanel />
      ) : (
        <DeathsListPanel headerAction={canRegister && <Button label={t('registerDeath')} onPress={page.showForm} />} />
      )}
    </>
  );
}

/**
 * The checks run from the most temporary reason to the form itself: still loading, failed or
 * locked, no site to register at, and then the form. A later check relies on the earlier ones
 * having returned.
 */
function FormOrReason({ page, saving }: { page: RegistrationPage; saving: RegistrationSaving }) {
  const { form, opening } = page;
  if (opening.loading) return <Note>{t('loading')}</Note>;
  // An empty form in place of the one that failed to load would register the death a second time.
  if (opening.error || form.edited?.locked) {
    // Retry is offered for a failed load alone, as loading again is no answer to a locked death.
    // The load error's text comes first, then the page's error, then the general message that the
    // death can't be edited.
    return (
      <>
        <Notice tone="error">{opening.error?.text || page.error || t('supervisionDeathNotEditable')}</Notice>
        <Row>
          {opening.error && <Button label={t('retry')} onPress={opening.reload} />}
          <Button kind="secondary" label={t('cancel')} onPress={page.cancel} />
        </Row>
      </>
    );
  }
  // Having no site blocks a new registration but not a correction, which is why `form.edited` is
  // asked as well.
  if (page.contexts.length === 0 && !form.edited) return <Note>{page.error || t('noSites')}</Note>;
  return <RegistrationFormView page={page} saving={saving} />;
}

const sheet = StyleSheet.create({ content: { gap: spacing.sm }, hidden: { display: 'none' } });
