import type { EditingMark, PresenceEntry } from "../../contracts/presence";
import { sendJson } from "../../lib/net/api";
import { presenceContext } from "./change-feed";
import { host, routeLabel, state } from "./page";
import { createRosterReader, rosterKey } from "./roster";
import { renderPresenceStack } from "./stack";
import { renderEditingLocks, renderWorkdayPresence } from "./workday-peers";

const PING_LIMIT_MS = 8000;
/** Without answers nobody is known to be there, and a pencil on a card would be a lie. */
const ROSTER_LIFE_MS = 30_000;
/** Going from one field to the next must not flash the mark off and on for colleagues. */
const EDITING_CLEAR_MS = 1500;

const roster = createRosterReader();
let isPinging = false;
/** What the last heartbeat said, if it was heard. */
let known = "";
let expiryTimer: ReturnType<typeof setTimeout> | undefined;
let editingTimer: ReturnType<typeof setTimeout> | undefined;

export function renderPresence(): void {
  renderPresenceStack();
  renderWorkdayPresence();
  renderEditingLocks();
}

function applyPresenceActive(people: PresenceEntry[]): void {
  const looksDifferent = rosterKey(people) !== rosterKey(state.presenceActive);
  state.presenceActive = people;
  if (looksDifferent) renderPresence();
}

function whereabouts() {
  const { route, date, presenceEditing } = state;
  const onWorkday = route === "today";
  return {
    route,
    routeLabel: routeLabel(route),
    city: host.city.code(),
    day: onWorkday ? date : "",
    editing: onWorkday ? presenceEditing : null,
  };
}

/** Every failure is silent: the next heartbeat tries again. */
export async function sendPresencePing(): Promise<void> {
  presenceContext();
  const { portalMode, bootHalted } = state;
  if (isPinging || portalMode || bootHalted || document.hidden || globalThis.TarkelObserverMode?.isReadOnly()) return;
  isPinging = true;
  const reported = whereabouts();
  const ping = { ...reported, needAvatars: roster.neededAvatars() };
  const answer = await sendJson(host.transport, "POST", "/api/presence/ping", ping, PING_LIMIT_MS).catch(
    () => undefined,
  );
  isPinging = false;
  known = answer?.reply.ok === true ? JSON.stringify(reported) : "";
  if (answer?.reply.ok !== true || !Array.isArray(answer.reply.active)) return;

  applyPresenceActive(roster.read(answer.reply.active));
  clearTimeout(expiryTimer);
  expiryTimer = setTimeout(() => applyPresenceActive([]), ROSTER_LIFE_MS);
  // A move made while this heartbeat was under way should not wait for the next tick.
  if (JSON.stringify(whereabouts()) !== JSON.stringify(reported)) sendPresencePing();
}

/** After what may have been a move. The colleagues need not be told again that somebody stays where they are. */
export function reportMove(): void {
  if (JSON.stringify(whereabouts()) !== known) void sendPresencePing();
}

function reportEditing(mark: EditingMark | null): void {
  if (state.presenceEditing?.slotId === mark?.slotId && state.presenceEditing?.field === mark?.field) return;
  state.presenceEditing = mark;
  sendPresencePing();
}

export function setEditing(target: EventTarget | null): void {
  if (state.route !== "today" || !(target instanceof HTMLElement)) return;
  const slotId = target.closest<HTMLElement>("[data-row-id]")?.dataset.rowId;
  if (!slotId) return;
  clearTimeout(editingTimer);
  reportEditing({ slotId, field: target.dataset.field ?? "" });
}

export function clearEditingSoon(): void {
  clearTimeout(editingTimer);
  editingTimer = setTimeout(() => reportEditing(null), EDITING_CLEAR_MS);
}
