// Names who changed the open day. A change counts as seen only once a merge has brought it to the screen.
import { globals } from "../../lib/globals";
import { accepted, readJson } from "../../lib/net/api";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { host, ownId, state } from "./page";
import { plainName } from "./roster";
import { renderWorkdayPresence } from "./workday-peers";

let context = { key: "" };
/** The context whose first read has placed the cursor. The cursor cannot say so itself: an empty day leaves it at 0. */
let placedFor: typeof context | undefined;
let isPolling = false;

/** A new record whenever the person, screen, city or day differs, so that leaving and coming back is a change too. */
export function presenceContext(): typeof context {
  const { profile, route, date, dayId, portalMode } = state;
  const key = JSON.stringify([profile?.accountId, ownId(), route, host.city.code(), date, dayId, portalMode]);
  if (key !== context.key) context = { key };
  return context;
}

function announce(changes: unknown): void {
  for (const { actorUid, actorName, action, summary } of asRecords(changes)) {
    if (asNumber(actorUid, Number.NaN) === asNumber(ownId())) continue;
    state.workdayStale = true;
    if (action !== "work_day.commit")
      host.toast(`${plainName(asText(actorName)) || "Кто-то"}: ${asText(summary)}`, "news");
  }
}

async function poll(city: string): Promise<void> {
  const started = presenceContext();
  const dayId = asText(state.dayId);
  const isFirstRead = placedFor !== started;
  if (isFirstRead) {
    state.presenceChangesSeenId = 0;
    state.workdayStale = false;
  }
  const query = { city, date: state.date, since: String(state.presenceChangesSeenId), ...(dayId && { dayId }) };
  const { changes, lastId } = accepted(await readJson(host.transport, "/api/presence/changes", query), "");
  if (presenceContext() !== started) return;
  if (!isFirstRead) announce(changes);

  if (state.workdayStale) {
    const merged = await globals.mergeServerShifts();
    if (presenceContext() !== started) return;
    state.workdayStale = merged !== true;
    renderWorkdayPresence();
  }
  if (state.workdayStale || typeof lastId !== "number" || lastId < 0) return;
  state.presenceChangesSeenId = lastId;
  placedFor = started;
}

/** Every failure is silent: the cursor stays, and the next tick asks again. */
export async function pollPresenceChanges(): Promise<void> {
  presenceContext();
  const { portalMode, bootHalted, route, date } = state;
  const city = host.city.code();
  if (isPolling || portalMode || bootHalted || route !== "today" || document.hidden || !city || !date) return;
  isPolling = true;
  await poll(city).catch(() => {});
  isPolling = false;
}
