import { waitAtMost, warnOnFailure } from "../../lib/async";
import { REMEMBERED_CITY_KEY } from "../../lib/domain/first-city";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { writeStored } from "../../lib/storage";
import { invalidateEmployeeRoster } from "../directory/roster";
import { refreshNavBadges } from "../routing/nav-badges";
import { applyRoute } from "../routing/router";
import { visits } from "../routing/visits";
import { hydrateSalaryRates } from "../salary-previews";
import { updateClock } from "../shell-clock";
import { state } from "../state";
import { reloadCityScopedScreen } from "./city-screens";
import { hasCity, scopedCities } from "./current-city";
import { renderCitySwitcher } from "./switcher";

/** The old city's screen stays up during this wait; rates that come later still apply when they arrive. */
const SALARY_RATES_WAIT_MS = 1000;

// Two counters, because a later choice that is refused must not leave an earlier, accepted one half done.
let newestChoice = 0;
let newestEntry = 0;

async function screenLetsGo(choice: number): Promise<boolean> {
  const isWanted = () => choice === newestChoice;
  const mayLeave = await visits.mayLeave({ reason: "city", isWanted });
  if (isWanted() && !mayLeave) renderCitySwitcher();
  return isWanted() && mayLeave === true;
}

/** Only a screen that may object is waited for: everywhere else the city has changed when the call returns. */
const screenMayObject = () => visits.openScreen()?.mayLeave !== undefined;

function enterCity(code: string): number {
  invalidateEmployeeRoster({ clear: true });
  state.summaryCity = code;
  dispatchEvent(new CustomEvent("tarkel:city-changed", { detail: { city: code } }));
  return ++newestEntry;
}

function showCity(code: string): void {
  writeStored(REMEMBERED_CITY_KEY, code);
  renderCitySwitcher();
  updateClock();
}

/** A choice in one of the two switchers. False when it was refused or a newer one took over. */
export async function setCurrentCity(code: string): Promise<boolean> {
  const hiringOnly = isHiringOnly(state.profile);
  if (!code || (hiringOnly && !hasCity(scopedCities(state.cities), code))) return false;
  const choice = ++newestChoice;
  if (code === state.summaryCity) {
    renderCitySwitcher();
    return true;
  }

  invalidateEmployeeRoster();
  const holdsEdits = screenMayObject();
  if (holdsEdits && !(await screenLetsGo(choice))) return false;
  const entry = enterCity(code);
  const rates = hiringOnly ? undefined : hydrateSalaryRates();
  // The old city's fields must go at once: whatever is typed into them from here on would never be sent.
  if (!holdsEdits) await waitAtMost(rates, SALARY_RATES_WAIT_MS);
  if (entry !== newestEntry) return false;

  showCity(code);
  reloadCityScopedScreen();
  refreshNavBadges();
  return true;
}

/** A choice on a board: the open screen begins a new visit for that city. */
export async function selectCity(code: string): Promise<boolean> {
  if (isHiringOnly(state.profile)) return setCurrentCity(code);
  if (!code) return true;
  const choice = ++newestChoice;
  if (code === state.summaryCity) return true;

  invalidateEmployeeRoster();
  if (screenMayObject() && !(await screenLetsGo(choice))) return false;
  enterCity(code);
  // The workday that is opened next must not preview salaries by the old city's rates.
  hydrateSalaryRates();
  showCity(code);
  warnOnFailure("[router] city reload failed", applyRoute);
  return true;
}
