// One widget on one element. It paints only what is held for its own scope, so no late answer can land in it.
import type { DayPlan, DayPlanOptions } from "../../../contracts/day-plan";
import type { Host } from "../../../contracts/host";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { currentActorKey, scopeOf } from "../options";
import { nextDate } from "../values";
import { type CardState, cardHtml, planButtonHtml } from "./card";
import type { HeldPlans } from "./held-plans";

export type Kpi = ReturnType<typeof createKpi>;

const newCard = (): CardState => ({ selected: "today", expanded: false, todayDate: "", tomorrowDate: "" });

export function createKpi(host: Host, element: HTMLElement, plans: HeldPlans, first: DayPlanOptions) {
  const life = new AbortController();
  let options = first;
  let card = newCard();

  /** On the workday the caller's date only tells one mount from another: the tabs choose the plan. */
  function shown(): DayPlanOptions {
    const afterClosing = options.workdayClosed && nextDate(options.date);
    const date = options.surface === "workday" ? card.selected : afterClosing || options.date;
    return date === options.date ? options : { ...options, date, actualMinor: null, seedCityPlanMinor: null };
  }

  function paint(): void {
    const held = plans.of(shown());
    const workflow = held.plan?.workflow;
    if (workflow) card = { ...card, todayDate: workflow.operationalDate, tomorrowDate: workflow.nextDate };
    patch(element, options.surface === "workday" ? cardHtml(held, options, card) : planButtonHtml(held, shown()));
  }

  async function load(force = false): Promise<DayPlan | undefined> {
    await plans.ensure(shown(), force);
    return plans.of(shown()).plan;
  }

  function change(changes: Partial<CardState>): Promise<unknown> {
    card = { ...card, ...changes };
    paint();
    return load();
  }

  function openEditor(): unknown {
    if (options.actorKey !== currentActorKey()) return undefined;
    const target = shown();
    return globals.openDayPlan({ ...target, date: plans.of(target).plan?.businessDate ?? target.date });
  }

  const click = {
    "dp-open": openEditor,
    "dp-widget-retry": () => load(true),
    "dp-widget-toggle": () => change({ expanded: !card.expanded }),
    "dp-widget-date": (key: string) => change({ selected: key === "tomorrow" ? key : "today" }),
  };
  bindActions(host, element, { click }, AbortSignal.any([host.signal, life.signal]));

  return {
    options: () => options,
    paint,
    load,
    /** The chosen tab and the open roster last for as long as the scope does. */
    show(next: DayPlanOptions): void {
      if (scopeOf(next) !== scopeOf(options)) card = newCard();
      options = next;
      paint();
    },
    end: () => life.abort(),
  };
}
