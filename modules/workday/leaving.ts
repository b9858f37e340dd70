// Nothing that was typed is left behind unseen: not for another screen, city or date, and not with the page.

import type { Host } from "../../contracts/host";
import type { Departure } from "../../contracts/screen";
import type { WorkdayRow } from "../../contracts/workday";
import { hasConflict } from "../../lib/domain/workday-row";
import { isTypedSince } from "./commands/rows";
import type { WorkdayOperations } from "./controller/operations";
import { finishCorrection } from "./open-correction";

type Writes = Pick<
  WorkdayOperations,
  | "flushWorkdayPending"
  | "sendWorkdayPending"
  | "resumeWorkdayWrites"
  | "hasPendingWorkdayWrites"
  | "pendingSaveError"
  | "saveDraft"
  | "persistDraft"
  | "isPlanSafe"
>;

const REFUSALS: Readonly<Record<Departure["reason"], string>> = {
  route: "Раздел не переключён: изменения рабочего дня ещё не подтверждены сервером.",
  city: "Город не переключён: изменения рабочего дня ещё не подтверждены сервером.",
  date: "Дата не переключена: изменения рабочего дня ещё не подтверждены сервером.",
};

export function createLeaving({ state, toast, signal }: Pick<Host, "state" | "toast" | "signal">, writes: Writes) {
  /** Taken away, or lent until this morning: the server takes nothing for it any more, and nobody is kept waiting for that. */
  function hasLostCity(): boolean {
    const { summaryCity: city, cities, profile } = state;
    return city !== "" && !cities.some(({ code }) => code === city) && !profile?.cities?.includes(city);
  }

  function leaveLostCity(): true {
    if (writes.hasPendingWorkdayWrites()) {
      writes.saveDraft();
      toast(`Доступ к городу закончился. ${writes.pendingSaveError()}`.trim(), "error");
    }
    return true;
  }

  /** Whatever is unconfirmed lies in the device's outbox, which sends it from any screen. */
  function onlyQueuedWritesRemain(): boolean {
    if (!writes.hasPendingWorkdayWrites()) return true;
    const unsynced = state.rows.filter((row) => row._unsynced || row._pendingSave);
    const isQueued = (row: WorkdayRow) => row._offlinePendingClientKey && !isTypedSince(row) && !hasConflict(row);
    return writes.isPlanSafe() && unsynced.every(isQueued);
  }

  /** Some wait for a choice on their card, which the person has to find. */
  function tellRefusal(reason: Departure["reason"]): void {
    toast(`${REFUSALS[reason]} ${writes.pendingSaveError()}`.trim(), "error");
  }

  /** Without a network it waits only for the outbox, which sends the edits from any screen. The rest stays in the draft. */
  async function mayHideDay({ isWanted }: Departure): Promise<boolean> {
    await finishCorrection();
    if (await writes.flushWorkdayPending()) return true;
    if (!isWanted()) return false;
    const mayGo = !navigator.onLine || onlyQueuedWritesRemain();
    if (mayGo) writes.saveDraft();
    else tellRefusal("route");
    return mayGo;
  }

  /** Another day takes the rows' place, and edits go out only while their own is open. */
  async function mayReplaceDay({ reason, isWanted }: Departure): Promise<boolean> {
    await finishCorrection();
    const isSettled = await writes.flushWorkdayPending();
    if (!isWanted()) return false;
    if (isSettled) writes.saveDraft();
    else tellRefusal(reason);
    return isSettled;
  }

  const hasUnsent = () => state.route === "today" && writes.hasPendingWorkdayWrites();

  /**
   * A phone may end a hidden page without another word. The draft goes first: only that write is sure to finish. It also
   * holds what nothing sends yet, such as a new card or half a route.
   */
  function secureEdits(): void {
    if (state.route !== "today") return;
    writes.persistDraft();
    if (hasUnsent()) void writes.sendWorkdayPending();
  }

  document.addEventListener("visibilitychange", () => document.hidden && secureEdits(), { signal });
  // The day of a tab that was hidden long ago must not replace what another tab has drafted since.
  addEventListener("pagehide", () => (document.hidden && !hasUnsent()) || secureEdits(), { signal });
  // Somebody may be typing: half a sum would go out, and count for colleagues until the rest has come.
  addEventListener("online", () => hasUnsent() && writes.resumeWorkdayWrites(), { signal });

  return (departure: Departure) => {
    if (hasLostCity()) return leaveLostCity();
    return departure.reason === "route" ? mayHideDay(departure) : mayReplaceDay(departure);
  };
}
