// Where the record of a waiting write is, so that a person can go on with what they typed. Its own screen has the text.
import type { Host } from "../../../contracts/host";
import type { OutboxEntry } from "../../../contracts/outbox";
import type { RevealTarget } from "../../../contracts/screen";
import { pathName } from "../../../lib/domain/offline-catalogue";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { openRecord } from "../../../lib/screen/open-record";
import { revealSoon } from "../../../lib/screen/reveal";
import { dayOf } from "./describe";

interface Place {
  route: string;
  /** As the screen calls the record. */
  kind?: string;
  /** The record's id in the address. */
  id?: string;
}

/** By the address; the first that fits counts. */
const SCREENS: readonly [RegExp, string, string?][] = [
  [/^\/api\/(work-day\/(city-)?duels)/, "duels"],
  [/^\/api\/work-day/, "today", "shift"],
  [/^\/api\/checks\/([^/]+)/, "today", "check"],
  [/^\/api\/leads(?:\/([^/]+))?/, "leads", "lead"],
  [/^\/api\/interviews(?:\/([^/]+))?/, "interviews", "interview"],
  [/^\/api\/shift-slots/, "shifts", "booking"],
  [/^\/api\/shift-/, "shifts"],
  [/^\/api\/employees/, "team", "employee"],
  [/^\/api\/expenses(?:\/([^/]+))?/, "finance", "expense"],
  [/^\/api\/payroll/, "payroll"],
  [/^\/api\/(inventory-audit|inventory\/audit)/, "inventory"],
  [/^\/api\/inventory(?:\/(\d[^/]*))?/, "inventory", "inventory"],
  [/^\/api\/document-folders/, "documents"],
  [/^\/api\/documents(?:\/([^/]+))?/, "documents", "document"],
  [/^\/api\/tasks(?:\/(\d+))?/, "tasks", "task"],
  [/^\/api\/posts(?:\/([^/]+))?/, "posts", "post"],
  [/^\/api\/galleries/, "galleries"],
  [/^\/api\/summary-notes/, "summary"],
  [/^\/api\/dir\//, "dir"],
  [/^\/api\/(audit|audit-review)/, "history"],
  [/^\/api\/team-chat/, "chats"],
  [/^\/api\/cities(?:\/([^/]+))?/, "settings", "city"],
];

/** The cabinet has tabs in the place of screens. */
const TABS: readonly [RegExp, string][] = [
  [/^\/api\/(my\/check|my\/addon-sales)/, "today"],
  [/^\/api\/my\/enroll/, "slots"],
  [/^\/api\/my\/availability/, "availability"],
  [/^\/api\/my\/galleries/, "photos"],
  [/^\/api\/my\/(city-)?duels/, "duels"],
  [/^\/api\/my\/(profile|avatar|password)/, "profile"],
  [/^\/api\/academy/, "academy"],
  [/^\/api\/team-chat/, "chats"],
];

function placeOf({ path, body }: OutboxEntry): Place | undefined {
  const name = pathName(path);
  for (const [form, route, kind] of SCREENS) {
    const found = form.exec(name);
    if (found) return { route, kind, id: asText(found[1] ?? (kind === "shift" ? body.shift_id : body.id)) };
  }
  return undefined;
}

const cityOf = ({ body }: OutboxEntry): string => asText(body.expectedCity ?? body.city);

/** The day of a new booking has its place on the board before the booking has an id. */
const recordOf = ({ kind, id }: Place): RevealTarget | undefined =>
  kind && (id || kind === "booking") ? { kind, id, isEdited: true } : undefined;

/** On its own screen a new record is its card among what waits. */
function cardOf({ id }: OutboxEntry): Element | undefined {
  const cards = document.querySelectorAll(`[data-offline-actions] [data-key="${CSS.escape(id)}"]`);
  return [...cards].find((card) => card.getClientRects().length > 0);
}

/** The open screen's own card of a new record leads nowhere further. */
export function isShownHere({ state, city }: Host, entry: OutboxEntry): boolean {
  const place = placeOf(entry);
  if (!place || place.route !== state.route || recordOf(place)) return false;
  return place.route !== "today" && [city.code(), ""].includes(cityOf(entry));
}

/** Nothing for a write that no screen of this person shows. */
export function openerOf(host: Host, entry: OutboxEntry): (() => unknown) | undefined {
  const { path, body } = entry;
  const city = cityOf(entry);
  if (host.state.portalMode) {
    const tab = TABS.find(([form]) => form.test(path))?.[1];
    return tab && globalThis.TarkelPortalShell?.portalTabAvailable(tab) ? () => globals.setPortalTab(tab) : undefined;
  }
  if (pathName(path) === "/api/operations/day-plan") {
    const { date, surface, viewUid } = body as { date?: string; surface?: "director" | "regional"; viewUid?: string };
    const cityTitle = host.state.cities.find(({ code }) => code === city)?.title;
    return () => globals.openDayPlan({ city, cityTitle, date, surface, viewUid });
  }
  const place = placeOf(entry);
  if (!place) return undefined;
  const { route } = place;
  return async () => {
    const target = { route, city, date: dayOf(entry), record: recordOf(place), isDeleted: false };
    if ((await openRecord(host, target)) === "unmarked") await revealSoon(() => cardOf(entry));
  };
}
