// Names who changed the open day. A change counts as seen only once a merge has brought it to the screen.
import { accepted, readJson } from "../../lib/net/api";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { bridge } from "./bridge";
import { plainName } from "./roster";
import { renderWorkdayPresence } from "./workday-peers";

let context = { key: "" };
/** The context whose first read has placed the cursor. The cursor cannot say so itself: an empty day leaves it at 0. */
let placedFor: typeof context | undefined;
let isPolling = false;

/** A new record whenever the person, screen, city or day differs, so that leaving and coming back is a change too. */
export function presenceContext(): typeof context {
  const { profile, route, date, dayId, portalMode } = bridge().getState();
  const { currentUserId, currentCity } = bridge();
  const key = JSON.stringify([profile?.accountId, currentUserId(), route, currentCity(), date, dayId, portalMode]);
  if (key !== context.key) context = { key };
  return context;
}

function announce(changes: unknown): void {
  const ownId = asNumber(bridge().currentUserId());
  for (const { actorUid, actorName, action, summary } of asRecords(changes)) {
    if (asNumber(actorUid, Number.NaN) === ownId) continue;
    bridge().getState().workdayStale = true;
    if (action !== "work_day.commit")
      bridge().showToast(`${plainName(asText(actorName)) || "Кто-то"}: ${asText(summary)}`, "news");
  }
}

async function poll(city: string): Promise<void> {
  const state = bridge().getState();
  const started = presenceContext();
  const dayId = asText(state.dayId);
  const isFirstRead = placedFor !== started;
  if (isFirstRead) {
    state.presenceChangesSeenId = 0;
    state.workdayStale = false;
  }
  const query = { city, date: state.date, since: String(state.presenceChangesSeenId), ...(dayId && { dayId }) };
  const { changes, lastId } = accepted(await readJson(bridge(), "/api/presence/changes", query), "");
  if (presenceContext() !== started) return;
  if (!isFirstRead) announce(changes);

  if (state.workdayStale) {
    const merged = await bridge().mergeServerShifts();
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
  const { portalMode, bootHalted, route, date } = bridge().getState();
  const city = bridge().currentCity();
  if (isPolling || portalMode || bootHalted || route !== "today" || document.hidden || !city || !date) return;
  isPolling = true;
  await poll(city).catch(() => {});
  isPolling = false;
}
