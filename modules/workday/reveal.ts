// Shows the shift or the check that a notification names, also behind a filter, a folded group or a long list.
import type { RevealTarget } from "../../contracts/screen";
import { asText } from "../../lib/parse";
import { revealSoon } from "../../lib/screen/reveal";
import { elements, state } from "./page";
import { exitRangeMode } from "./range-reports/range-mode";
import { renderBetaView } from "./view/board";
import { paintChecksFeed } from "./view/checks-feed";

const FINDERS: Readonly<Record<string, (id: string) => Element | null>> = {
  shift(id) {
    if (state.rows.some(({ savedId }) => asText(savedId) === id)) {
      if (state._betaShiftFilter !== "all" || state._betaClosedCollapsed) {
        state._betaShiftFilter = "all";
        state._betaClosedCollapsed = false;
        renderBetaView();
      }
    }
    return elements.betaList.querySelector(`[data-saved-id="${CSS.escape(id)}"]`);
  },
  check(id) {
    state._betaChecksOpen = true;
    state._betaCheckSought = id;
    paintChecksFeed();
    state._betaCheckSought = undefined;
    return elements.todayPage.querySelector(`#betaChecks [data-check-row="${CSS.escape(id)}"]`);
  },
};

export async function revealRecord({ kind, id }: RevealTarget): Promise<boolean> {
  const find = FINDERS[kind];
  if (!find || !id) return false;
  if (state.rangeMode) await exitRangeMode();
  return revealSoon(() => find(asText(id)));
}
