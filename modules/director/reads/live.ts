// The live refresh. Checks move the cursor all day, so between the minutes only a director's expense reloads the board.
import type { LiveReloadContext } from "../../../contracts/live";
import { liveSig } from "../../../lib/net/live-signature";
import { readExpenses } from "./finance-figures";
import type { MonthRead } from "./month-read";
import { isExpenses, MAIN_READS } from "./replies";
import type { ReadScope } from "./scope";

type LiveRefresh = Pick<LiveReloadContext, "probe" | "canContinue" | "currentSince">;

export function createLiveReload(scope: ReadScope, { renew }: MonthRead) {
  const { data } = scope;
  /** Only «Финансы» reads the expenses, so what the other views have taken in is remembered apart. */
  let applied: { month: string; signature: string } | undefined;

  return async function refreshDirLive({ probe, canContinue, currentSince }: LiveRefresh) {
    const month = scope.month();
    const reload = async (since?: number) => (await renew({ canContinue, currentSince: since })) && canContinue();
    if (!probe || scope.view() === "today") return reload(currentSince);
    if (data.dirLoading) return false;
    const isCurrent = scope.captureDirectorRead({ projection: false, canContinue });
    const expenses = await scope.get(MAIN_READS.expenses(month), { canContinue: isCurrent }).catch(() => undefined);
    if (!expenses || !isCurrent()) return false;
    const signature = liveSig(isExpenses(expenses) && readExpenses(expenses));
    const isRemembered = applied?.month === month && scope.view() !== "finance";
    if (signature === (isRemembered ? applied?.signature : liveSig(data.dirExpenses)) || !(await reload()))
      return false;
    applied = { month, signature };
    return true;
  };
}
