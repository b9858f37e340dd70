// The one road of the board's commands, and what became of those that wait on the device.

import type { Host } from "../../contracts/host";
import type { OutboxEntry, WriteBody } from "../../contracts/outbox";
import type { Reply } from "../../contracts/reply";
import type { ShiftSlot } from "../../contracts/shifts";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { paintAttribute } from "../../lib/dom/paint";
import { isQuickStatus } from "../../lib/domain/offline-catalogue";
import { SHIFT_STATUS_MAP } from "../../lib/domain/shift-board";
import { globals } from "../../lib/globals";
import { asRecord, asText } from "../../lib/parse";
import { isAwaited } from "../../lib/screen/answer";
import { createCommand } from "../../lib/screen/command";
import { type FollowedWrite, followWrite, followWrites } from "../../lib/screen/follow";
import { isFailed, type Outcome, refusal } from "../../lib/screen/outcome";
import { refusedChoiceText } from "../../lib/screen/refused-choice";
import { tellRefused } from "../../lib/screen/refused-writes";
import { refusalInShort } from "../../lib/screen/theirs";
import type { Source } from "./week";

export interface ShiftCommand {
  path: string;
  method?: "DELETE";
  body: object;
  operation: `shift.${"slot" | "template"}.${string}`;
  current: unknown;
  entityKey: string;
  /** How the device's queue names it. */
  title: string;
}

export type ShiftWrites = ReturnType<typeof createShiftWrites>;

const NOT_READY = "Офлайн-сохранение ещё не готово. Данные формы сохранены.";

export const notLoaded = () => refusal("Сначала загрузите этот раздел при подключении.");

const UPDATE = "shift.slot.update";
const SENT_FIELDS = ["name", "phone", "status", "slot_time"] as const;

export const isAbout = (subject: "slot" | "template", { body }: Pick<FollowedWrite, "body">) =>
  asText(body.offlineOperation).startsWith(`shift.${subject}.`);

type Refused = Extract<FollowedWrite, { state: "refused" }>;

const theirsIn = ({ conflict }: OutboxEntry) => asRecord(conflict?.current);

function refusedStatusText({ body, message, entry }: Refused): string {
  const [own, theirs] = [body.status, theirsIn(entry).status].map((code) => SHIFT_STATUS_MAP[asText(code)]?.label);
  const isTheirsNew = theirsIn(entry).status !== asRecord(body.expectedCurrent).status;
  return refusedChoiceText({ name: asText(body.name), own, theirs: isTheirsNew ? theirs : undefined, message });
}

export function createShiftWrites(host: Host, repaint: () => void) {
  const command = createCommand(host, { failure: "Ошибка", keyField: false });
  const creation = createCommand(host, { failure: "Ошибка" });
  const listeners: ((write: FollowedWrite) => unknown)[] = [];
  let known: FollowedWrite[] = [];
  /** Changes of bookings that this page has sent and that are not among `known` yet, with their keys once they have them. */
  const unheard = new Map<WriteBody, string>();

  const ofCity = () => known.filter(({ body }) => body.expectedCity === host.city.code());
  const hasRefused = () => ofCity().some(({ state }) => state === "refused");

  async function send(source: Source, { path, method, body, ...offline }: ShiftCommand): Promise<Outcome> {
    const { city, readPath, isLeased } = source;
    const write = { path, method, body: { city, ...body }, about: offline.entityKey };
    const isNew = offline.operation.endsWith(".create");
    if (!isLeased) return navigator.onLine ? (isNew ? creation : command).send(write) : notLoaded();
    if (!globalThis.TarkelOfflineOperations) return refusal(NOT_READY);
    if (offline.operation === UPDATE) unheard.set(write.body, "");
    const outcome = await command.send({
      ...write,
      offline: { ...offline, domain: "shifts", city, readPath },
    });
    const isKnown = outcome.kind !== "queued" || known.some(({ key }) => key === outcome.key);
    if (isKnown) unheard.delete(write.body);
    else if (unheard.has(write.body)) unheard.set(write.body, outcome.key);
    return outcome;
  }

  /** For a command without a form. `done` hears the server's reply, and the key of one that came as a receipt. */
  async function run(source: Source, write: ShiftCommand, done: (reply: Reply, queuedKey: string) => unknown) {
    const outcome = await send(source, write);
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    else if (outcome.kind === "accepted") await done(outcome.reply, "");
    else if (outcome.kind === "queued") {
      followWrite(host, outcome.key, (end) => end.state === "confirmed" && done(end.reply, end.key));
    }
  }

  /** A command that goes straight through shows no card: the board would jump at every status. */
  function showQueueIn(place: HTMLElement): void {
    const isHeldUp = ofCity().some((write) => write.state === "waiting" && (write.delay || !navigator.onLine));
    place.toggleAttribute("hidden", !hasRefused() && !isHeldUp);
    paintAttribute(place, "data-city", host.city.code());
    if (!place.hidden) void globals.renderWaitingActions(place);
  }

  const editsOf = (slotId: unknown) =>
    known.filter(({ state, body }) => state !== "removed" && body.offlineOperation === UPDATE && body.id === slotId);
  const isRefusedText = ({ state, body }: FollowedWrite) => state === "refused" && !isQuickStatus(body);

  /** Nothing is left to say: the person has chosen another status since, or the colleague the same one. */
  function isSettled(write: Refused): boolean {
    const later = known.slice(known.indexOf(write) + 1);
    return (
      later.some(({ body }) => isQuickStatus(body) && body.id === write.body.id) ||
      theirsIn(write.entry).status === write.body.status
    );
  }

  /** A refused text that comes back has the status of before. It needs the last one until it is saved or given up. */
  function dropSettledStatuses(): void {
    for (const write of ofCity())
      if (write.state === "refused" && isQuickStatus(write.body) && isSettled(write)) {
        const own = editsOf(write.body.id);
        if (own.at(-1) !== write || !own.some(isRefusedText)) void globalThis.TarkelPWA?.discardRejected(write.entry);
      }
  }

  function hear(writes: FollowedWrite[]): void {
    known = writes;
    for (const [body, sentKey] of unheard) if (writes.some(({ key }) => key === sentKey)) unheard.delete(body);
    for (const write of ofCity().filter(({ isNews, state }) => isNews && state !== "waiting")) {
      if (write.state === "refused" && !isAwaited(write.key)) {
        // Its form or the card of the queue says the rest.
        if (!isQuickStatus(write.body)) tellRefused(host, refusalInShort(write));
        else if (!isSettled(write)) tellRefused(host, refusedStatusText(write));
      }
      for (const listener of listeners) listener(write);
    }
    dropSettledStatuses();
    repaint();
  }

  followWrites(host, { where: (body) => isAbout("slot", { body }) || isAbout("template", { body }) }, hear);
  for (const type of ["online", "offline"]) addEventListener(type, repaint, { signal: host.signal });

  return {
    send,
    run,
    showQueueIn,
    /** A command of the board's city was confirmed, refused or removed, here or in another tab. */
    onEnded: (listener: (write: FollowedWrite) => unknown) => void listeners.push(listener),
    /**
     * A new booking or template joins those that wait, whatever a later read has shown. The device is asked: `known` may
     * be seconds behind it.
     */
    async waitingBaselineOf(entityKey: string): Promise<unknown> {
      const city = host.city.code();
      const entries = (await globalThis.TarkelPWA?.queuedEntries()) ?? [];
      const isOfWeek = ({ status, body }: OutboxEntry) =>
        status === "pending" && body.entityKey === entityKey && body.expectedCity === city;
      return entries.find(isOfWeek)?.body.expectedCurrent;
    },
    /**
     * The slot with this person's own changes that the week does not show yet. Every command carries the whole booking,
     * and would else take back the one before it.
     */
    withOwnChanges(slot: ShiftSlot): ShiftSlot {
      const own = editsOf(slot.id);
      // What waits behind a refused text has that in it, too, and may be refused in a moment.
      const hasRefusedText = own.some(isRefusedText);
      const isAhead = ({ state, body }: FollowedWrite) =>
        (state === "waiting" && !hasRefusedText) ||
        (state === "confirmed" && isCanonicallyEqual(body.expectedCurrent, slot._offlineCurrent));
      const unheardOfSlot = [...unheard.keys()].filter(({ id }) => id === slot.id);
      const changed = { ...slot };
      for (const body of [...own.filter(isAhead).map((write) => write.body), ...unheardOfSlot])
        for (const name of SENT_FIELDS) if (body[name] !== undefined) changed[name] = asText(body[name]);
      return changed;
    },
    /**
     * What was typed into a booking and refused, with the status that was chosen last. Whatever follows it about that booking would
     * wait for ever, so `keys` names what was typed behind it, too.
     */
    refusedEditOf(slotId: string): { body: WriteBody; keys: string[] } | undefined {
      const own = editsOf(slotId);
      const edit = own.find(isRefusedText);
      if (!edit) return undefined;
      // Each carries the whole booking, too.
      const behind = own.filter(({ state, body }) => state === "waiting" && !isQuickStatus(body));
      const { expectedCurrent } = edit.body;
      const body = { ...(behind.at(-1) ?? edit).body, status: own.at(-1)?.body.status, expectedCurrent };
      return { body, keys: [edit.key, ...behind.map(({ key }) => key)] };
    },
    waitingSlotIds(): Set<string> {
      const waiting = ofCity().filter((write) => write.state === "waiting" && isAbout("slot", write));
      return new Set(waiting.flatMap(({ body }) => [body.id, body.ids].flat().map((id) => asText(id))));
    },
  };
}
