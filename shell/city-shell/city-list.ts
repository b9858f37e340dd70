import type { CityRecord } from "../../contracts/city";
import type { StillCurrent } from "../../contracts/globals/shell";
import type { SignedInProfile } from "../../contracts/profile";
import type { StartupCitiesRead } from "../../contracts/state";
import { citiesInUse } from "../../lib/domain/cities-in-use";
import { cityFacts } from "../../lib/domain/city";
import { cityOfTab, firstCityCode } from "../../lib/domain/first-city";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { differsOnlyInCities, profileKey } from "../../lib/domain/profile-key";
import { readJsonSafe } from "../../lib/net/api";
import { confirmedProfile } from "../../lib/net/confirmed-profile";
import { asRecords, asText } from "../../lib/parse";
import { loadPrefs } from "../appearance-preferences/record";
import { syncBusinessDateToCityTz } from "../business-date";
import { ensureDirectory, invalidateEmployeeRoster } from "../directory/roster";
import { liveRefresh } from "../live/live-refresh";
import { fetchScoped, fetchWithTimeout } from "../network/requests";
import { SAVED_ACCESS_FORGOTTEN } from "../network/session-guard";
import { refreshNavBadges } from "../routing/nav-badges";
import { applyScreenAccess } from "../screen-access";
import { updateClock } from "../shell-clock";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { setCurrentCity } from "./city-change";
import { reloadCityScopedScreen } from "./city-screens";
import { hasCity, scopedCities } from "./current-city";
import { renewOfflineWork } from "./saved-reads";
import { renderCitySwitcher } from "./switcher";

const CITIES_URL = "/api/cities";
const PROFILE_URL = "/api/me";
/** Both attempts of the first read share it: the start-up gives up on its stage after 12 s. */
const FIRST_READ_MS = 10_000;
const LATE_RETRY_MS = 5000;
const REFRESH_ATTEMPTS = 5;

function codesOf(cities: readonly CityRecord[]): string {
  return cities.map(({ code }) => code).join();
}

let newestRefresh = 0;

/** Nothing for a failed read and for any reply that is not the list. */
async function citiesOf(request: Promise<Response | undefined>): Promise<CityRecord[] | undefined> {
  const response = await request.catch(() => undefined);
  const reply = response?.ok ? await readJsonSafe(response) : undefined;
  if (reply?.ok !== true || !Array.isArray(reply.cities)) return undefined;
  return asRecords(reply.cities)
    .map((city) => ({ ...city, code: asText(city.code) }))
    .filter(({ code }) => code);
}

function captureAccess(): StillCurrent {
  const { profile } = state;
  const access = () =>
    JSON.stringify([
      state.profile,
      globalThis.TarkelOfflineReads?.accessGeneration(),
      state.portalAs,
      state.portalMode,
    ]);
  const captured = access();
  return () => !state.bootHalted && state.profile === profile && access() === captured;
}

/** `saved` is the city of a start without a network, which may be another tab's. */
function firstChoice(saved = ""): string {
  const { cities, profile } = state;
  if (saved || isHiringOnly(profile)) {
    return cityOfTab(profile, cities) ?? (hasCity(cities, saved) ? saved : (cities[0]?.code ?? ""));
  }
  // Without a list, the profile's own cities are used. Reads of any other city would be refused, and that erases the saved copies.
  const own = (profile?.cities ?? []).map((code) => ({ code }));
  return firstCityCode(cities.length ? cities : own, loadPrefs().defaultCity, profile);
}

function beginInFirstCity(): void {
  state.summaryCity = firstChoice(state.summaryCity);
  if (!isHiringOnly(state.profile)) syncBusinessDateToCityTz();
}

function dropStartupRead(): void {
  state._startupCitiesRead?.controller.abort();
  state._startupCitiesRead = null;
}

async function readFirstList(early: StartupCitiesRead | null, isCurrent: StillCurrent) {
  const deadline = Date.now() + FIRST_READ_MS;
  const ask = () => citiesOf(fetchWithTimeout(CITIES_URL, { cache: "no-store" }, deadline - Date.now()));
  const cities = await (early ? citiesOf(early.promise.then(({ response }) => response?.clone())) : ask());
  return cities ?? (isCurrent() && Date.now() < deadline ? ask() : undefined);
}

/** A regional manager without a city can still look up in «Регион» what they are owed. Others have nothing to open. */
const needsCity = (profile: SignedInProfile | null) => isHiringOnly(profile) || !profile?.can_view_regional;

/**
 * The first read and the first choice. It never throws: after a failed read the list is simply still empty. Answers
 * whether the person has no city to work in.
 */
export async function ensureCities(): Promise<boolean> {
  state.cities = scopedCities(state.cities);
  if (state.cities.length || !state._startupCitiesRead?.valid()) dropStartupRead();
  if (state.cities.length) {
    beginInFirstCity();
    return false;
  }

  const early = state._startupCitiesRead;
  const hasSameAccess = captureAccess();
  const isCurrent = () => hasSameAccess() && (early?.valid() ?? true);
  const cities = await readFirstList(early, isCurrent);
  const stillCurrent = isCurrent();
  if (state._startupCitiesRead === early) state._startupCitiesRead = null;
  if (!stillCurrent) return false;

  if (cities) {
    invalidateEmployeeRoster({ clear: true });
    state.cities = scopedCities(cities);
  } else {
    setTimeout(refreshCities, LATE_RETRY_MS);
  }
  beginInFirstCity();
  return cities !== undefined && !state.cities.length && needsCity(state.profile);
}

/** The list of cities came only after the start. The page stays in its city if the person works there. */
async function makeLateFirstChoice(): Promise<void> {
  const isOwn = state.profile?.cities?.includes(state.summaryCity) && hasCity(state.cities, state.summaryCity);
  const code = isOwn ? state.summaryCity : firstChoice();
  const stays = code === state.summaryCity;
  if (!(await setCurrentCity(code))) return;
  if (!isHiringOnly(state.profile)) syncBusinessDateToCityTz();
  if (!stays) return;
  updateClock();
  reloadCityScopedScreen();
  refreshNavBadges();
}

interface Grant {
  profile: SignedInProfile;
  cities: CityRecord[];
}

/** Undefined if there is no answer, or if more than the cities has changed: then the page is loaded again. */
async function readProfile(): Promise<SignedInProfile | undefined> {
  const request = fetchWithTimeout(PROFILE_URL, { cache: "no-store" }, FIRST_READ_MS);
  const profile = await confirmedProfile(await request.catch(() => undefined));
  if (!profile) return undefined;
  if (profileKey(profile) === profileKey(state.profile)) return state.profile ?? undefined;
  if (differsOnlyInCities(state.profile, profile)) return profile;
  liveRefresh.awaitsAccess = true;
  return undefined;
}

/** The profile and its cities, of one moment: screens offer the listed cities, and writes name those of the profile. */
async function readGrant(isProfileStale: boolean): Promise<Grant | undefined> {
  const listed = await citiesOf(fetchScoped(CITIES_URL, { cache: "no-store" }));
  if (!listed) return undefined;
  const isMoved = state.cities.length > 0 && codesOf(listed) !== codesOf(state.cities);
  const profile = isMoved || isProfileStale ? await readProfile() : state.profile;
  return profile ? { profile, cities: scopedCities(listed, profile) } : undefined;
}

/**
 * Anna loses a city while its screen is open. The screen's reads are refused, and each refusal makes answers that are on their way
 * count as outdated, the new list of cities too. So the list is asked for again at once.
 */
async function readFreshGrant(isProfileStale: boolean): Promise<Grant | undefined> {
  const refresh = ++newestRefresh;
  for (let attempt = 0; attempt < REFRESH_ATTEMPTS && !state.portalMode && !state.bootHalted; attempt++) {
    const hasSameAccess = captureAccess();
    const grant = await readGrant(isProfileStale);
    if (refresh !== newestRefresh) return undefined;
    if (hasSameAccess()) return grant;
  }
  return undefined;
}

/** Listens for the closing of the forms that keep a withdrawn city open. */
let closing: AbortController | undefined;

/**
 * A form that is open would vanish with its city, and what was typed with it. It stays until its person has closed it, and they
 * read at once why it can't be saved.
 */
function onceFormsAreClosed(cities: readonly CityRecord[], leave: () => unknown): void {
  // Asked anew at every refresh: a dialog that is taken off the page as it closes says nothing.
  if (!document.querySelector("dialog[open]")) {
    closing?.abort();
    closing = undefined;
    return void leave();
  }
  if (closing) return;
  closing = new AbortController();
  const { title } = cityFacts(cities, state.summaryCity);
  showToast(`${title} больше не принимает изменений. Введённое можно только скопировать.`, "error");
  const goOn = () => onceFormsAreClosed(cities, leave);
  document.addEventListener("close", goOn, { capture: true, signal: closing.signal });
}

function leaveForCityInUse(): void {
  const inUse = citiesInUse(state.cities);
  const [first = state.cities[0]] = inUse;
  if (first && !hasCity(inUse, state.summaryCity)) void setCurrentCity(first.code);
}

function reloadWithoutCity(): void {
  state.cities = [];
  state.summaryCity = "";
  location.reload();
}

export async function refreshCities(isProfileStale = false): Promise<void> {
  // The cabinet has no list to renew. All of it is of one city, so in another one the page begins anew.
  if (isProfileStale && state.portalMode) dispatchEvent(new Event(SAVED_ACCESS_FORGOTTEN));
  const grant = await readFreshGrant(isProfileStale);
  if (!grant) return;

  const { profile, cities } = grant;
  const before = state.cities;
  if (!cities.length && needsCity(state.profile)) return onceFormsAreClosed(before, reloadWithoutCity);

  const changed = codesOf(cities) !== codesOf(before);
  const hasNews = JSON.stringify(cities) !== JSON.stringify(before);
  if (changed || profile !== state.profile) {
    invalidateEmployeeRoster({ clear: true });
    Object.assign(state, { profile, cities });
    applyScreenAccess();
  }
  // After a refused request the offline layer has forgotten the person, and has to be told again.
  if (changed || isProfileStale) renewOfflineWork();
  if (changed) {
    if (!before.length) return makeLateFirstChoice();
    showToast(cities.length > before.length ? "Доступ к новому городу выдан" : "Список городов обновлён");
    renderCitySwitcher();
  } else if (hasNews) {
    // A city was renamed, or its zone or shares were changed.
    state.cities = cities;
    renderCitySwitcher();
    updateClock();
  }

  // Asked at every refresh: unconfirmed edits may have refused the last attempt to leave a withdrawn city. One that was
  // archived just now is left too, but may be chosen again while it owes somebody.
  const { summaryCity } = state;
  const isArchivedNow = hasCity(citiesInUse(before), summaryCity) && !hasCity(citiesInUse(cities), summaryCity);
  if (cities.length && summaryCity && (isArchivedNow || !hasCity(cities, summaryCity))) {
    onceFormsAreClosed(before, leaveForCityInUse);
  } else if (hasNews) {
    // The roster is read for these very cities, so any news of them empties the open day's suggestions.
    if (changed) refreshNavBadges();
    if (state.route === "today") ensureDirectory();
  }
}
