// Holds what is typed into the two forms, per city and date, and keeps a copy on the device.

import type { DuelSideKind } from "../../../contracts/arena";
import { canonicalJson, isCanonicallyEqual } from "../../../lib/canonical-json";
import { onThisClock } from "../../../lib/net/server-clock";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { type DaySources, dayKey, parseDaySources, sourcesOf } from "../commands/sources";
import type { Arena } from "../context";
import { type Composition, compositionOf, type Drafts } from "./composition";
import { readCityDraft, readPhotoDraft } from "./drafts";

const SAVE_PAUSE_MS = 250;
const KINDS = ["photo", "city"] as const;

/** The forms of one city and date. */
interface Desk {
  city: string;
  date: string;
  /** A form that nobody has touched has no draft. */
  drafts: Partial<Drafts>;
  /** What was typed to find somebody in each form's list. */
  searches: Record<DuelSideKind, string>;
  /** The day tokens under which the drafts were begun. */
  days: DaySources;
  /** The command that each form was last sent as. Its receipt clears the form, unless that was changed since. */
  sent: Partial<Record<DuelSideKind, { key: string; isChanged: boolean }>>;
  saveTimer?: ReturnType<typeof setTimeout>;
}

export type Editor = ReturnType<typeof createEditor>;

export function createEditor({ host, model, repaint, reads }: Arena) {
  const desks = new Map<string, Desk>();
  const restored = new Set<Desk>();
  const restoreListeners: (() => void)[] = [];

  const deviceKey = ({ city, date }: Desk) => `arena-editor:${city}:${date}`;
  const actor = () => canonicalJson(globalThis.TarkelOfflineOperations?.actor() ?? {});

  function currentDesk(): Desk {
    const [city, { date }] = [host.city.code(), host.state];
    const searches = { photo: "", city: "" };
    const desk = desks.get(dayKey(city, date)) ?? { city, date, drafts: {}, searches, days: new Map(), sent: {} };
    desks.set(dayKey(city, date), desk);
    return desk;
  }

  function composition(): Composition {
    const { city, date, drafts, searches } = currentDesk();
    const scope = dayKey(city, date);
    const fresh = { photo: readPhotoDraft({}, scope), city: readCityDraft({}, scope, city) };
    return compositionOf(model(), { ...fresh, ...drafts }, searches);
  }

  function save(desk: Desk): void {
    const writer = actor();
    const day = dayKey(desk.city, desk.date);
    const lease = (sourcesOf(model()).days.get(day) ?? desk.days.get(day))?.capability;
    clearTimeout(desk.saveTimer);
    if (!lease) return;
    desk.saveTimer = setTimeout(async () => {
      const { drafts, days, sent } = desk;
      const value = { photo: drafts.photo ?? null, city: drafts.city ?? null, sources: [...days], sent, actor: writer };
      if (host.signal.aborted || actor() !== writer) return;
      try {
        await globalThis.TarkelOfflineOperations?.saveDraft(deviceKey(desk), value, onThisClock(lease.expiresAt));
      } catch (error) {
        if (actor() === writer)
          host.toast(errorMessage(error, "Черновик Арены пока не сохранён на устройстве"), "error");
      }
    }, SAVE_PAUSE_MS);
  }

  function edit<Kind extends DuelSideKind>(kind: Kind, change: Partial<Drafts[Kind]>): void {
    const desk = currentDesk();
    const shown: Drafts = composition();
    const next: Drafts[Kind] = { ...shown[kind], ...change };
    const sent = desk.sent[kind];
    // Leaving a field reports its value once more.
    if (sent && !isCanonicallyEqual(next, shown[kind])) sent.isChanged = true;
    desk.drafts[kind] = next;
    if (!desk.days.size) desk.days = sourcesOf(model()).days;
    save(desk);
    repaint();
  }

  /** Once per city and date, and never over what has been typed meanwhile. */
  async function restore(): Promise<void> {
    const desk = currentDesk();
    if (restored.has(desk)) return;
    restored.add(desk);
    const stored = asRecord(await globalThis.TarkelOfflineOperations?.getDraft(deviceKey(desk)).catch(() => undefined));
    if (stored.actor !== actor()) return;
    const scope = dayKey(desk.city, desk.date);
    if (stored.photo) desk.drafts.photo ??= readPhotoDraft(stored.photo, scope);
    if (stored.city) desk.drafts.city ??= readCityDraft(stored.city, scope, desk.city);
    if (!desk.days.size) desk.days = parseDaySources(stored.sources);
    for (const kind of KINDS) {
      const { key, isChanged } = asRecord(asRecord(stored.sent)[kind]);
      if (key) desk.sent[kind] ??= { key: asText(key), isChanged: isChanged === true };
    }
    for (const listener of restoreListeners) listener();
    repaint();
    await reads.loadArenaSectionData();
  }

  function noteSent(kind: DuelSideKind, key: string): void {
    const desk = currentDesk();
    desk.sent[kind] = { key, isChanged: false };
    save(desk);
  }

  /** The command has ended, so its day tokens are spent. Answers which form it was sent from. */
  function settle(key: string, isAccepted: boolean): DuelSideKind | undefined {
    for (const desk of desks.values()) {
      const kind = KINDS.find((each) => desk.sent[each]?.key === key);
      if (!kind) continue;
      if (isAccepted && !desk.sent[kind]?.isChanged) {
        delete desk.drafts[kind];
        desk.searches[kind] = "";
      }
      delete desk.sent[kind];
      save(desk);
      desk.days = new Map();
      return kind;
    }
    return undefined;
  }

  function dropFrozenDays(): void {
    for (const desk of desks.values()) desk.days = new Map();
  }
  addEventListener("tarkel:offline-access-paused", dropFrozenDays, { signal: host.signal });

  return {
    composition,
    edit,
    restore,
    noteSent,
    settle,
    onRestore: (listener: () => void) => void restoreListeners.push(listener),
    frozenDays: () => currentDesk().days,
    isCrossCity: () => currentDesk().drafts.photo?.crossCity === true,
    searchPicker(kind: DuelSideKind, text: string): void {
      currentDesk().searches[kind] = text;
      repaint();
    },
  };
}
