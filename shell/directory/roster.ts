// Keeps the current city's employees and points in the app state, and nobody else's.
import type { DirectoryRequest, RosterContext, RosterReadOptions, RosterReadResult } from "../../contracts/directory";
import type { SignedInProfile } from "../../contracts/profile";
import type { Reply } from "../../contracts/reply";
import { parseEmployee } from "../../lib/domain/roster";
import { globals } from "../../lib/globals";
import { asRecords } from "../../lib/parse";
import { currentCity } from "../city-shell/current-city";
import { elements, state } from "../state";
import { readPoints } from "./points";
import { RosterError, requestRoster } from "./roster-request";
import { captureList, paintEmployeeSuggestions, paintPointSuggestions } from "./suggestions";

type Projection = "full" | "directory";

interface RosterAnswer {
  data: Reply;
  serial: number;
  city: string;
  isCurrent(): boolean;
}

const always = () => true;

function isSavedCopy(reply: Reply): boolean {
  return "offlineSavedAt" in reply;
}

/** A painter or a listener that fails must not fail the read. */
function attempt(warning: string, step: () => void): void {
  try {
    step();
  } catch (error) {
    console.warn(`[directory] ${warning}`, error);
  }
}

const inFlight = new Map<Projection, Promise<RosterAnswer>>();
let scope: { key: string; profile: SignedInProfile | null } | undefined;
let generation = 0;
let lastSerial = 0;
let admittedSerial = 0;
let holdsSavedCopy = false;
let tellOfClearing = () => {};

/** For the menu's badges, which count under the same context and so cannot be called by name from here. */
export function whenRosterIsCleared(listener: () => void): void {
  tellOfClearing = listener;
}

function isInShell(): boolean {
  const { profile, bootHalted, portalMode } = state;
  return Boolean(profile?.role) && profile?.role !== "employee" && !bootHalted && !portalMode;
}

/** Disowns the running reads. Unless it is cleared, the old roster serves lookups until a new one arrives. */
export function invalidateEmployeeRoster({ clear = false } = {}): void {
  generation++;
  inFlight.clear();
  state.empDirCity = "";
  if (!clear) return;
  holdsSavedCopy = false;
  Object.assign(state, { empDir: [], pointDir: [], pointDirCity: "" });
  attempt("scope render failed", () => {
    paintEmployeeSuggestions();
    paintPointSuggestions();
  });
  attempt("scope clear failed", tellOfClearing);
}

/** Capturing it is also what notices another city, person or right, and clears the roster then. */
export function employeeRosterContext(): RosterContext {
  const { profile, cities, portalMode, portalAs, bootHalted } = state;
  const city = currentCity();
  const allowed = profile?.hiring_only !== true && profile?.access_role !== "recruiter" && isInShell();
  const offline = [globalThis.TarkelOfflineReads?.accessGeneration(), globalThis.TarkelOfflineAccess?.generation?.()];
  const key = JSON.stringify([city, profile, cities, portalMode, portalAs, bootHalted, allowed, offline]);
  if (scope?.key !== key || scope.profile !== profile) {
    // Remembered first: a listener of the clearing may capture a context itself.
    scope = { key, profile };
    invalidateEmployeeRoster({ clear: true });
  }
  const captured = generation;
  const isCurrent = () => employeeRosterContext().generation === captured && isInShell();
  return { city, generation, allowed, isCurrent };
}

async function ask(context: RosterContext, projection: Projection): Promise<RosterAnswer> {
  const serial = ++lastSerial;
  const offlineAccessStays = globalThis.TarkelOfflineAccess?.capture() ?? always;
  try {
    const data = await requestRoster(context.city, projection === "directory");
    const isCurrent = () => context.isCurrent() && (!isSavedCopy(data) || offlineAccessStays());
    return { data, serial, city: context.city, isCurrent };
  } catch (error) {
    if (error instanceof RosterError && [401, 403].includes(error.status) && context.isCurrent()) {
      invalidateEmployeeRoster({ clear: true });
      error.rosterIsCurrent = employeeRosterContext().isCurrent;
    }
    throw error;
  }
}

/** A full read serves everybody; a directory read only those who need no more. */
function joinOrAsk(context: RosterContext, projection: Projection) {
  const running = inFlight.get("full") ?? inFlight.get(projection);
  if (running) return running;
  // The slot is free before any caller goes on, so a read begun from a continuation is a fresh one.
  const answer: Promise<RosterAnswer> = ask(context, projection).finally(() => {
    if (inFlight.get(projection) === answer) inFlight.delete(projection);
  });
  inFlight.set(projection, answer);
  return answer;
}

function admit({ data, serial, city }: RosterAnswer): void {
  admittedSerial = serial;
  holdsSavedCopy = isSavedCopy(data);
  state.empDir = asRecords(data.employees).map(parseEmployee);
  state.empDirCity = city;
  attempt("employee render failed", () => {
    paintEmployeeSuggestions();
    // The cards are often drawn before the roster arrives.
    globals.hydrateEmployeeAvatars();
  });
}

export async function readEmployeeRoster(options: RosterReadOptions = {}): Promise<RosterReadResult> {
  const { directoryOnly = false, canContinue = always } = options;
  if (!canContinue()) return { data: null, isCurrent: () => false };
  const lists = [captureList(() => elements.employeeNamesList), captureList(() => elements.traineeNamesList)];
  const listsStay = () => lists.every((stays) => stays());
  const { profile } = state;
  const actor = profile?.uid ?? profile?.id ?? profile?.telegram_user_id ?? profile?.telegramUserId;
  // Without an actor nobody can tell whose read is in flight, so none is shared.
  if (!actor) invalidateEmployeeRoster();
  const context = employeeRosterContext();
  if (!context.allowed) throw new Error("Профиль не подтверждён");

  const answer = await joinOrAsk(context, directoryOnly ? "directory" : "full");
  const isCurrent = () => canContinue() && answer.isCurrent() && (!directoryOnly || listsStay());
  if (isCurrent() && listsStay() && answer.serial > admittedSerial) admit(answer);
  return { data: answer.data, isCurrent };
}

async function refreshRoster(context: RosterContext, canContinue: () => boolean): Promise<void> {
  try {
    const options = { directoryOnly: state.route !== "team", canContinue };
    const { isCurrent } = await readEmployeeRoster(options);
    // News of the cities can overtake the read of the same city's people, and nobody else would ask again.
    if (!isCurrent() && canContinue() && !state.empDirCity && currentCity() === context.city) {
      await readEmployeeRoster(options);
    }
  } catch {
    // A saved copy is not shown again once the server has failed to confirm it.
    if (holdsSavedCopy && context.isCurrent()) invalidateEmployeeRoster({ clear: true });
  }
}

export async function ensureDirectory(request: DirectoryRequest = false): Promise<boolean | undefined> {
  const options = typeof request === "object" ? request : { points: request };
  const { canContinue = always } = options;
  if (!canContinue()) return false;
  if (request === true) invalidateEmployeeRoster();
  const context = employeeRosterContext();
  if (!context.allowed) return undefined;
  const forcePoints = Boolean(options.points);
  await Promise.all([
    (holdsSavedCopy || state.empDirCity !== context.city) && refreshRoster(context, canContinue),
    (forcePoints || state.pointDirCity !== context.city) &&
      readPoints(employeeRosterContext(), forcePoints, canContinue),
  ]);
  return options.canContinue && canContinue() && context.isCurrent();
}
