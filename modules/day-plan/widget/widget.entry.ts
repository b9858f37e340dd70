// The day plan on other screens: the workday's card, a button, and the board of all cities. None of them loads the editor.
import type { DayPlanRefresh } from "../../../contracts/day-plan";
import { defineEntry } from "../../../lib/define-entry";
import { globals } from "../../../lib/globals";
import { planOptions, scopeOf } from "../options";
import { type Board, createBoard } from "./board";
import { createHeldPlans } from "./held-plans";
import { createKpi, type Kpi } from "./kpi";

/** Those on view. One whose element has left the page is forgotten. */
function visible<Mount extends Kpi | Board>(mounts: Map<HTMLElement, Mount>): Mount[] {
  // Deleting the current entry while walking a Map is allowed and skips none of the rest. The
  // widget is ended before it is forgotten, which unbinds its clicks.
  for (const [element, mount] of mounts) {
    if (element.isConnected) continue;
    mount.end();
    mounts.delete(element);
  }
  // A widget inside a hidden part of the page stays mounted but is left out, so a refresh spends
  // no read on it.
  return [...mounts].flatMap(([element, mount]) => (element.closest("[hidden]") ? [] : [mount]));
}

export default defineEntry({
  offers: ["mountDayPlans"],
  offersQuietly: ["mountDayPlanKpi", "refreshDayPlan"],
  ifLoaded: ["refreshDayPlanKpis", "destroyDayPlan", "showDayPlanInWidgets"],
  mount(host) {
    const kpis = new Map<HTMLElement, Kpi>();
    const boards = new Map<HTMLElement, Board>();
    // Runs at each stored answer and repaints the hidden widgets too, so they are current when
    // they come back into sight.
    const plans = createHeldPlans(host, () => {
      for (const kpi of kpis.values()) kpi.paint();
    });
    const kpisOf = ({ city }: DayPlanRefresh) => visible(kpis).filter((kpi) => !city || kpi.options().city === city);

    // Works for an element that carries neither kind of widget: it is then just emptied.
    function destroyDayPlan(element: HTMLElement): void {
      for (const mounts of [kpis, boards]) {
        mounts.get(element)?.end();
        mounts.delete(element);
      }
      element.replaceChildren();
    }

    return {
      destroyDayPlan,
      showDayPlanInWidgets: plans.take,

      async mountDayPlanKpi(element, { force, canContinue, ...target }) {
        if (!element.isConnected || canContinue?.() === false) return undefined;
        const options = planOptions(target);
        // A board and a button cannot share an element, as both would patch it and answer its
        // clicks.
        if (boards.has(element)) destroyDayPlan(element);
        const kpi = kpis.get(element) ?? createKpi(host, element, plans, options);
        kpis.set(element, kpi);
        // Shows what is already held for the scope before load() waits for anything. A standing
        // widget is reused, which is how its tab and roster survive.
        kpi.show(options);
        return kpi.load(force);
      },

      async mountDayPlans(element, target) {
        const options = planOptions(target);
        const standing = boards.get(element);
        // A board of the same scope stays as it is, without a new read.
        if (standing && scopeOf(standing.options) === scopeOf(options)) return;
        destroyDayPlan(element);
        const board = createBoard(host, element, options);
        // Registered before the wait, so a second mount during the read finds this board.
        boards.set(element, board);
        await board.load();
      },

      async refreshDayPlanKpis(refresh) {
        if (refresh.canContinue?.() === false) return;
        const ofWorkday = kpisOf(refresh).filter((kpi) => kpi.options().surface === "workday");
        await Promise.all(ofWorkday.map((kpi) => kpi.load()));
      },

      async refreshDayPlan(refresh) {
        if (refresh.canContinue?.() === false) return;
        // Must come before the loads, which would otherwise find answers that still hold. It also
        // cuts off reads under way, so their older answers are not stored.
        if (refresh.force) plans.outdate();
        const loads = [...kpisOf(refresh), ...visible(boards)].map((mount) => mount.load());
        // One failed part must not keep the caller from waiting for the others.
        await Promise.allSettled([...loads, globals.refreshDayPlanEditor(refresh)]);
      },
    };
  },
});
