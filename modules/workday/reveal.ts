// Shows the shift, sale or check that a notification or a change names, also behind a filter, a folded group or a long list.
import type { RevealTarget } from "../../contracts/screen";
import { asText } from "../../lib/parse";
import { GONE_PATIENCE_MS, revealSoon } from "../../lib/screen/reveal";
import { elements, state } from "./page";
import { exitRangeMode } from "./range-reports/range-mode";
import { paintBoard } from "./view/board";
import { paintChecksFeed } from "./view/checks-feed";

function unfoldShift(id: string): void {
  const row = state.rows.find(({ savedId }) => asText(savedId) === id);
  if (!row || (state._betaOpen.has(row.id) && state._betaShiftFilter === "all" && !state._betaClosedCollapsed)) return;
  state._betaOpen.add(row.id);
  state._betaShiftFilter = "all";
  state._betaClosedCollapsed = false;
  paintBoard();
}

/** Unfolds the feed and lists it as far as the check. */
export function findCheckLine(id: string): Element | null {
  state._betaChecksOpen = true;
  state._checkSought = id;
  paintChecksFeed();
  state._checkSought = undefined;
  return elements.todayPage.querySelector(`#betaChecks [data-check-row="${CSS.escape(id)}"]`);
}

const FINDERS: Readonly<Record<string, (id: string, shiftId: string) => Element | null>> = {
  shift(id) {
    unfoldShift(id);
    return elements.betaList.querySelector(`[data-saved-id="${CSS.escape(id)}"]`);
  },
  /** Goods that were sold are listed in their shift's card. */
  sale(id, shiftId) {
    unfoldShift(shiftId);
    return elements.betaList.querySelector(`[data-addon-sale-id="${CSS.escape(id)}"]`);
  },
  check: findCheckLine,
  day: () => elements.todayPage.querySelector("#betaStrip"),
};

export async function revealRecord({ kind, id, shiftId, isDeleted }: RevealTarget): Promise<boolean> {
  const find = FINDERS[kind];
  if (!find || !id) return false;
  if (state.rangeMode) await exitRangeMode();
  return revealSoon(() => find(asText(id), asText(shiftId)), isDeleted ? GONE_PATIENCE_MS : undefined);
}
