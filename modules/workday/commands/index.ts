// Follows the day's commands from the outbox to their end: confirmed, refused or removed, in whichever tab or page.
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { asNumber, asText } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { showSaveState } from "../controller/painting";
import { BEHIND_REFUSED } from "../writes";
import {
  commandsOfDay,
  commandsOnDevice,
  commandsThatCount,
  createQueueing,
  hasBeenRefused,
  isOfThisDay,
  refusalOf,
  stillGoing,
} from "./outbox";
import { mayReplace, releaseRow, showCommandOnRow, takeRowReceipt } from "./rows";

/** A pause or a lost connection announces nothing, so a waiting flush also looks by itself. */
const LOOK_AGAIN_MS = 1000;

export function createDayCommands(context: WorkdayContext) {
  const { state, parts, view } = context;
  let endings = 0;
  /** Flushes that wait for the next change of the outbox. */
  const sleepers = new Set<() => void>();
  let changes = 0;

  const isOnScreen = () => state.route === "today" && !state.portalAs && context.isActiveWorkdayScope();
  const rowAwaiting = (key: string) => state.rows.find((row) => row._offlinePendingClientKey === key);
  const awaitedKeys = () =>
    [...state.rows.map((row) => row._offlinePendingClientKey), parts.drafts.currentPlan().command?.key].flatMap(
      (key) => key ?? [],
    );

  function showNews(): void {
    parts.drafts.persistDraft();
    view.refreshSummary();
  }

  function takeConfirmation(command: WriteBody, receipt: Reply): void {
    const key = asText(command.clientKey);
    // Before the first read the day has no id yet, but its draft knows the keys.
    const isOurs = state.dayId === null ? awaitedKeys().includes(key) : isOfThisDay(context, command);
    if (!isOurs || !isOnScreen()) return;
    const row = rowAwaiting(key);
    if (row) takeRowReceipt(row, command, receipt);
    if (row?._unsynced) parts.rowCommands.saveAnew(row);
    if (command.offlineOperation === "workday.plan") {
      const revision = asNumber(receipt.revision) || undefined;
      parts.drafts.takePlanCommand({ kind: "delivered", key, amount: asNumber(command.plan), revision });
    }
    endings += 1;
    parts.merge.noteAcknowledgedWrite();
    if (asText(command.offlineOperation).startsWith("check.")) void parts.checks.loadCityChecks({ live: true });
    showNews();
    showSaveState(context, "saved");
  }

  function takeRemoval(key: string): void {
    const row = rowAwaiting(key);
    if (row) {
      releaseRow(row);
      row._isTakenBack = true;
      parts.rowCommands.saveAnew(row);
    } else parts.drafts.takePlanCommand({ kind: "removed" });
    endings += 1;
    showNews();
    showSaveState(context, "draft-saved");
  }

  function showStanding(key: string, entry: OutboxEntry, isStuck: boolean): void {
    const row = rowAwaiting(key);
    // Behind a refused plan it waits until somebody has taken that one out.
    const trouble = hasBeenRefused(entry) ? refusalOf(entry) : isStuck ? BEHIND_REFUSED : undefined;
    const isNews = row
      ? showCommandOnRow(row, entry)
      : parts.drafts.takePlanCommand({ kind: "waits", failures: entry.attempts, trouble });
    if (!isNews) return;
    if (row && hasBeenRefused(entry) && mayReplace(row, entry)) parts.rowCommands.saveAnew(row);
    showNews();
    showSaveState(context, "draft-saved");
  }

  /** Looks up what became of the commands that the rows and the plan wait for. */
  async function follow(): Promise<void> {
    // Taken before the outbox is read: a key that is given later belongs to a command that this look may not see.
    const keys = awaitedKeys();
    if (keys.length === 0 || !isOnScreen()) return;
    const isCurrent = context.captureWriteOwner();
    // What it takes out is told of as removed.
    await commandsThatCount(context);
    const waiting = await commandsOnDevice();
    const entryOf = (key: string) => waiting?.find(({ body }) => body.clientKey === key);
    const ended = keys.every(entryOf) ? undefined : await globalThis.TarkelPWA?.actionsSnapshot();
    // A closed outbox shows nothing, which does not mean that its commands are gone.
    if (!waiting || !globalThis.TarkelOfflineResources?.scope() || !isCurrent() || !isOnScreen()) return;
    const going = stillGoing(waiting);
    for (const key of keys.filter((each) => awaitedKeys().includes(each))) {
      const entry = entryOf(key);
      const confirmation = ended?.confirmed.find(({ body }) => body.clientKey === key);
      if (entry) showStanding(key, entry, !going.includes(entry));
      else if (confirmation) takeConfirmation(confirmation.body, confirmation.receipt);
      else takeRemoval(key);
    }
  }

  function followAside(): void {
    // Storage that cannot be read says so itself, and the next read of the day looks again.
    follow().catch((error) => console.warn("[offline commands]", error));
  }

  function nextChange(): Promise<void> {
    return new Promise((resolve) => {
      const timer = context.setTimer(wake, LOOK_AGAIN_MS);
      function wake(): void {
        context.clearTimer(timer);
        sleepers.delete(wake);
        resolve();
      }
      sleepers.add(wake);
    });
  }

  /** Ends when none of the day's commands waits, or when waiting is of no use. */
  async function whenDelivered(isTimeUp: () => boolean): Promise<void> {
    for (let isFirstLook = true; ; isFirstLook = false) {
      const seen = changes;
      const waiting = stillGoing(await commandsOfDay(context));
      const isHopeless = !context.isOnline() || isTimeUp();
      if (waiting.length === 0 || isHopeless) return follow();
      if (isFirstLook) void globalThis.TarkelPWA?.flushQueue();
      if (changes === seen) await nextChange();
    }
  }

  return {
    /** Hands a write of the open day to the device's outbox. Only while `offlineDayReady()`. */
    queue: createQueueing(context),
    /** Waiting and failed, oldest first. Without an outbox there are none. */
    ofDay: () => commandsThatCount(context),
    takeConfirmation,
    follow: followAside,
    whenDelivered,
    /** Rises whenever a command of the day is confirmed or removed. */
    endingCount: () => endings,
    noteOutboxChange() {
      changes += 1;
      for (const wake of sleepers) wake();
      followAside();
    },
  };
}
