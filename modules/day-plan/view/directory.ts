// The editor's two side reads: the city's people and its points.
import { withQuery } from "../../../lib/net/api";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { failureText, PlanRefusal, request } from "../reads";
import { type DayPlanEditorState, isCurrent, isSameActor, type PlanDirectory } from "../state";
import { inLowerCase } from "./parts";
import { render } from "./render";

/**
 * Written in lower case because activePeople lowers a status before looking it up here.
 */
const GONE = ["fired", "merged", "dismissed"];

/**
 * Accepts three shapes of reply: a bare array, an array under the given member, or one under
 * items, in that order. A reply with none of them gives an empty list and no error.
 */
function listIn(reply: unknown, member: string): unknown[] {
  return [reply, asRecord(reply)[member], asRecord(reply).items].find(Array.isArray) ?? [];
}

/**
 * Drops entries without an id and those whose status is in GONE. A missing status does not exclude
 * a person, and one without a usable name stays selectable under a placeholder.
 */
export function activePeople(reply: unknown): PlanDirectory["people"] {
  return asRecords(listIn(reply, "employees"))
    .filter(({ id, status }) => asText(id) && !GONE.includes(asText(status).toLowerCase()))
    .map(({ id, full_name, fullName, name, fio }) => ({
      id: asText(id),
      name: asText(full_name || fullName || name || fio) || "Без имени",
    }));
}

/** A name given twice stands at its first place, in its last spelling. */
export function normalizePoints(reply: unknown): string[] {
  const nameOf = (entry: unknown) => asText(asRecord(entry).name || asRecord(entry).title || entry).trim();
  const names = listIn(reply, "points").map(nameOf).filter(Boolean);
  // Setting an existing Map key replaces its value but keeps its position, so «Пирс», «Мост»,
  // «пирс» become «пирс», «Мост».
  return [...new Map(names.map((name) => [inLowerCase(name), name])).values()];
}

/**
 * Joins a point's name and aliases into one text, filed under the name exactly as spelled.
 * Archived and merged points are left out, so they have no search text.
 */
function searchTexts(items: unknown): PlanDirectory["pointSearch"] {
  const active = asRecords(items).filter(({ archived, mergedInto }) => !archived && !mergedInto);
  return new Map(active.map(({ name, aliases }) => [asText(name), [name, aliases].flat().map(asText).join(" ")]));
}

function mainNames(items: unknown): PlanDirectory["mainNames"] {
  // Archived points stay in, unlike in searchTexts, so rows that still use one can be resolved to
  // its main name. If two cards share a spelling, the later card wins.
  const cards = asRecords(items).filter(({ mergedInto }) => !mergedInto);
  const named = ({ name, aliases }: Record<string, unknown>) =>
    [name, aliases].flat().map((own) => [inLowerCase(asText(own)), asText(name)] as const);
  return new Map(cards.flatMap(named));
}

/**
 * Both loaders run at once and fill the same object. Creating it once and changing it in place
 * keeps whichever finishes second from wiping the other's lists.
 */
function directoryOf(state: DayPlanEditorState): PlanDirectory {
  state.directory ??= { people: [], points: [], pointSearch: new Map(), mainNames: new Map(), canManagePoints: false };
  return state.directory;
}

/** True for the server's own list, false on a failure or a saved copy, nothing for an answer that came too late. */
export async function loadPoints(state: DayPlanEditorState, canContinue = () => true): Promise<boolean | undefined> {
  const { city } = state.options;
  // Each call takes a new number, which makes an earlier call still waiting for its reply stale.
  const generation = ++state.pointsGeneration;
  const isWanted = () =>
    isCurrent(state) && isSameActor(state) && canContinue() && state.pointsGeneration === generation;
  let isFresh = false;
  state.pointsLoading = true;
  state.pointsError = "";
  try {
    const reply = await request(state.host, withQuery("/api/points", { city }));
    // Checked after the wait and before any write. A stale call leaves the loading flag alone,
    // since the newer call owns it by then.
    if (!isWanted()) return undefined;
    // Just the reply is lowered, so the city in the options has to be in lower case already. The
    // error goes to the catch below and leaves the lists of an earlier read in place.
    if (reply.city && asText(reply.city).toLowerCase() !== city)
      throw new Error("Список точек относится к другому городу");
    const lists = directoryOf(state);
    lists.points = normalizePoints(reply);
    lists.pointSearch = searchTexts(reply.items);
    lists.mainNames = mainNames(reply.items);
    lists.canManagePoints = asRecord(reply.capabilities).manage === true;
    state.pointsLoadedAt = Date.now();
    isFresh = reply.offlineSavedAt === undefined;
  } catch (error) {
    if (!isWanted()) return undefined;
    state.pointsError = failureText(error);
  }
  state.pointsLoading = false;
  render(state);
  return isFresh;
}

async function loadPeople(state: DayPlanEditorState, isWanted: () => boolean): Promise<void> {
  state.directoryLoading = true;
  state.directoryError = "";
  try {
    const reply = await request(state.host, withQuery("/api/employees", { city: state.options.city }));
    if (!isWanted()) return;
    directoryOf(state).people = activePeople(reply);
  } catch (error) {
    if (!isWanted()) return;
    // A refusal for lack of rights gets a fixed sentence, while other failures carry their own
    // text.
    const isForbidden = error instanceof PlanRefusal && error.status === 403;
    state.directoryError = isForbidden
      ? "Справочник сотрудников недоступен"
      : `Справочник сотрудников: ${failureText(error)}`;
  }
  state.directoryLoading = false;
  render(state);
}

/** Reads both lists side by side. What an earlier read brought stays until a newer one succeeds. */
export async function directory(state: DayPlanEditorState): Promise<void> {
  // The shared check also goes to loadPoints, which adds its own counter. A separate reload of
  // points can thus overtake this one without discarding the people. Each loader catches its own
  // request failure, so one failing does not cost the other's result.
  const generation = ++state.directoryGeneration;
  const isWanted = () => isCurrent(state) && isSameActor(state) && state.directoryGeneration === generation;
  await Promise.all([loadPeople(state, isWanted), loadPoints(state, isWanted)]);
}
