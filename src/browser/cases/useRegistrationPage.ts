// Which view the registration page shows, and the form behind it.
import { type Href, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useMemo, useState } from 'react';
import { fetchProjectConsentConfig } from '../../interview/consent/projectConsentConfig';
import { browserErrorText } from '../../kit/browserErrorText';
import { t } from '../../language/i18n';
import { useInFront } from '../../lib/useInFront';
import { useLoad } from '../../lib/useLoad';
import type { ConsentEnvelope } from '../../model/consent';
import { intakeContextFromAccess, SUPERVISION_ROLES } from '../../server/accessSummary';
import { getLocalStationLaunchToken } from '../../server/api';
import { loadIdentifierTypes } from '../../server/browser/identifierRequests';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { routeParam, SUPERVISOR_EDIT } from '../../shell/navigation';
import { guardedNavigate, withdrawLeave } from '../shell/navigationGuard';
import { useNavigationGuard } from '../shell/useNavigationGuard';
import { caseRoutes } from './caseRoutes';
import { emptyForm, hasInformantData, type RegistrationForm } from './registrationForm';
import { loadRegistration } from './registrationRequests';

const NO_LINES = { error: '', notice: '' };

/** Who has to agree before the informant's details are saved: the respondent, or on a local station its operator. */
function useRegistrationConsent({ csrf }: ClientBootstrap, form: RegistrationForm) {
  const { decision, edited, place } = form;
  const isStation = getLocalStationLaunchToken() !== undefined;
  const [stationRecord, setStationRecord] = useState<ConsentEnvelope | null>(null);
  // A station asks for no project configuration, so `isRequired` is false there. The respondent's
  // consent and the station's record thus exclude each other.
  const config = useLoad(isStation || !place.project_id ? null : [place.project_id], () =>
    fetchProjectConsentConfig(place.project_id, csrf),
  );
  const isRequired = config.data?.consent_required === true;
  const hasInformant = hasInformantData(form);
  // A new registration is asked about whenever consent is required. A correction of the remarks
  // alone is not, but one with a new informant phone is. Once a decision was made it stays in
  // view, even if the phone is set back.
  const isAsked = isRequired && (!edited || hasInformant || decision !== undefined);
  const isStationNeeded = isStation && hasInformant;
  // For a new registration the informant's fields open with a granted decision, while a decision
  // of either kind is enough to stop blocking the save. A needed station record takes precedence
  // in `toSend`.
  return {
    config: config.data,
    reload: config.reload,
    isStation,
    isAsked,
    isStationNeeded,
    setStationRecord,
    informantClosed: isRequired && !edited && decision?.decision !== 'granted',
    respondentBlocks: isAsked && !decision,
    stationBlocks: isStationNeeded && !stationRecord,
    toSend: (isStationNeeded && stationRecord) || (isAsked ? decision : undefined),
  };
}

export type RegistrationPage = ReturnType<typeof useRegistrationPage>;

export function useRegistrationPage(bootstrap: ClientBootstrap) {
  const { access, capabilities, csrf } = bootstrap;
  const { intake, registeredDeaths } = capabilities;
  const router = useRouter();
  const route = useLocalSearchParams();
  // The names are matched by position, so both lists must keep the same order.
  const [view, preset, deathId, registered, from] = ['view', 'preset', 'deathId', 'registered', 'from'].map((name) =>
    routeParam(route, name),
  );
  const fromSupervisor = from === SUPERVISOR_EDIT;
  const supervises = access.roles.some((role) => SUPERVISION_ROLES.includes(role));
  const hasOwnList = intake || registeredDeaths;
  const routes = caseRoutes(bootstrap);

  // Keeps the places where this user may register deaths in the browser. An interview-only mode,
  // for one, drops out.
  const contexts = useMemo(
    () =>
      intakeContextFromAccess(access, 'register_death').filter(({ web_intake_mode: mode }) =>
        ['death_register', 'both'].includes(mode),
      ),
    [access],
  );
  // The first permitted place is preselected. With none the project is '', and neither identifier
  // types nor a consent configuration are requested.
  const firstPlace = {
    project_id: contexts[0]?.project_id ?? '',
    site_id: contexts[0]?.site_id ?? '',
    org_unit_id: '',
  };
  const [form, setForm] = useState(() => emptyForm(firstPlace));
  const [lines, setLines] = useState(NO_LINES);
  const [listMode, setListMode] = useState(view === 'mine');
  // The route can change while the page stays mounted, and the initial state would not follow it.
  useEffect(() => setListMode(view === 'mine'), [view]);
  useNavigationGuard(
    () => form.dirty,
    undefined,
    undefined,
    () => form,
  );

  // What was loaded or saved meanwhile still arrives: dropping it would let the same death be registered twice.
  const isVisible = useInFront();
  const [wasVisible, setWasVisible] = useState(isVisible);
  // State is set during rendering, so the old view is not drawn first; the comparison keeps this
  // from looping. Leaving the page resets its list mode and messages but not the form.
  if (wasVisible !== isVisible) {
    setWasVisible(isVisible);
    if (!isVisible) {
      setListMode(false);
      setLines(NO_LINES);
    }
  }

  /** A registration that is still being typed stays for the way back, unless it is `done`. */
  function showList(done = false, notice = ''): void {
    // Works on the form as it is at the time of the update. A correction is dropped and the first
    // place preselected again, a finished registration gives way to an empty form at the same
    // place, and an unsaved one is kept.
    setForm((held) => {
      if (held.edited) return emptyForm(firstPlace);
      return done || held.created ? emptyForm(held.place) : held;
    });
    setLines({ error: '', notice });
    setListMode(true);
    // Clearing the id takes the key from `opening`, so picking the same registration later loads
    // it afresh.
    router.setParams({ view: 'mine', deathId: undefined, registered: undefined });
  }

  const opening = useLoad(
    deathId ? [deathId, registered, from] : null,
    async (isCurrent) => {
      const isOwn = registered === 'mine' && registeredDeaths;
      // Who has the list of registered deaths but not intake can't open a case by its id, and gets
      // the list instead. Coming from supervision is exempt.
      if (!isOwn && !fromSupervisor && !intake && registeredDeaths) return showList(true);
      const loaded = await loadRegistration(bootstrap, deathId ?? '', isOwn ? 'mine' : 'case');
      // The error type is the signal for `errorText` below, which shows the general server message
      // for it.
      if (!loaded) throw new RangeError('registration_unavailable');
      // An answer for an earlier id must not replace the form of the current one.
      if (!isCurrent()) return;
      setForm(loaded);
      setLines(NO_LINES);
      // While `view` is still "mine" the list would cover the loaded form. Removing it makes the
      // effect above switch the list off.
      if (view) router.setParams({ view: undefined });
    },
    { errorText: (error) => (error instanceof RangeError ? t('serverError') : browserErrorText(error)) },
  );

  const projectId = form.place.project_id;
  const types = useLoad(projectId ? [projectId] : null, () => loadIdentifierTypes(projectId, csrf));
  // Empty until the types have arrived. `shownTypes` is also empty for a correction whose
  // identifiers may not be edited.
  const activeTypes = types.data ?? [];

  function leave(): void {
    // Supervision comes first, because its users may have the own list too and would otherwise end
    // up there.
    if (fromSupervisor) router.replace(routes.supervision as Href);
    else if (form.edited && registeredDeaths) showList();
    else if (router.canGoBack()) router.back();
    else router.replace('/');
  }

  // Without a list of their own, supervisors see the list by default; a registration opened from
  // supervision is the exception, and shows the form as long as `listMode` is off.
  const isList = (hasOwnList || supervises) && (listMode || (!hasOwnList && !(deathId && fromSupervisor)));
  return {
    bootstrap,
    contexts,
    routes,
    form,
    setForm,
    ...lines,
    // Replaces both lines at once: an error removes an earlier notice, and a call without
    // arguments clears the two.
    say: (next: Partial<typeof NO_LINES> = {}) => setLines({ ...NO_LINES, ...next }),
    consent: useRegistrationConsent(bootstrap, form),
    activeTypes,
    shownTypes: form.edited?.identifiersEditable === false ? [] : activeTypes,
    typesFailed: types.error !== undefined,
    reloadTypes: types.reload,
    opening,
    isVisible,
    isList,
    hasList: hasOwnList || supervises,
    hasTwoLists: hasOwnList && supervises,
    showsSupervision: supervises && (preset === 'supervision' || !hasOwnList),
    fromSupervisor,
    showList,
    showSupervision: (shown: boolean) => router.setParams({ preset: shown ? 'supervision' : undefined }),
    showForm(): void {
      setLines(NO_LINES);
      setListMode(false);
      router.setParams({ view: undefined });
    },
    replace: (pathname: string, params: Record<string, string> = {}) => router.replace({ pathname, params } as Href),
    cancel: () =>
      guardedNavigate(() => {
        // `form` below is still the one of this render, so `form.edited` is set there even though
        // `leave` has just asked for an empty form.
        leave();
        // The list is part of this page, whose next form has to be guarded again.
        if (form.edited && registeredDeaths && !fromSupervisor) withdrawLeave();
      }),
  };
}
