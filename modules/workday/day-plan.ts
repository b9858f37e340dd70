import { asRecord } from "../../lib/parse";
import { elements, engine, host, state } from "./page";
import { paintBoard } from "./view/board";

/** The plan editor reports its new goal. Only the goal changes: the rows and their draft stay as they are. */
function adoptCityPlan(event: Event): void {
  const { city, businessDate, cityPlan } = asRecord(event instanceof CustomEvent && event.detail);
  const { defined, amountMinor, revision } = asRecord(cityPlan);
  const isOpenDay = city === host.city.code() && businessDate === state.date;
  if (!isOpenDay || defined === false || typeof amountMinor !== "number" || !Number.isInteger(amountMinor)) return;
  state.plan = String(amountMinor / 100);
  if (typeof revision === "number") state.dayRevision = revision;
  elements.planInput.value = state.plan;
  engine.saveDraft();
  paintBoard();
}

export function followDayPlan(): void {
  addEventListener("tarkel:day-plan-updated", adoptCityPlan, { signal: host.signal });
}
