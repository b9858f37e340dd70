// The plan's card: the open day's own target, and the day plan's widget, which knows only today and tomorrow.
import { warnOnFailure } from "../../../lib/async";
import { parseMoney } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { captureDay, isDayClosed } from "../closing/open-day";
import { elements, host, state } from "../page";
import { whenIdle } from "./idle";

/** What the widget was last mounted for. */
let mounted = { day: "", figures: "" };
let isDue = false;

function mountWidget(force = false): void {
  const { dayPlanKpiHost } = elements;
  if (!dayPlanKpiHost || !host.city.code() || !state.date) return;
  // The widget takes the place of today's target, and goes on showing it while it reads its own.
  const isToday = state.planManaged && state.date === host.city.businessDate();
  const seedCityPlanMinor = isToday ? parseMoney(state.plan) * 100 || null : null;
  const day = { ...captureDay(), seedCityPlanMinor, currencyCode: host.city.currency() };
  warnOnFailure("[workday] day plan", () => globals.mountDayPlanKpi(dayPlanKpiHost, { ...day, force }));
}

/** The widget's code and its read come after the cards are drawn. */
function mountWhenIdle(): void {
  if (isDue) return;
  isDue = true;
  const mount = () => {
    isDue = false;
    if (!host.signal.aborted) mountWidget();
  };
  whenIdle(mount);
}

/** Runs on every key, so all but a change of the day or of its saved target ends at the comparison. */
export function paintPlanCard(): void {
  const { dayPlanCard, dayPlanKpiHost } = elements;
  const { date, planManaged, plan, dayId } = state;
  const day = `${host.city.code()}|${date}`;
  const figures = dayId ? `${planManaged ? plan : "typed"}|${isDayClosed()}` : "";
  const before = mounted;
  if (day === before.day && figures === before.figures) return;
  mounted = { day, figures };

  dayPlanCard?.classList.toggle("is-managed", planManaged === true);
  dayPlanCard?.classList.toggle("is-today", date === host.city.businessDate());
  // A colleague's new target must not stand beside the old one for the 30 seconds that the widget holds its read.
  if (dayPlanKpiHost?.firstChild) mountWidget(day === before.day && before.figures !== "" && figures !== "");
  else mountWhenIdle();
}

/** On a live tick. It also asks again for a widget whose code did not come. */
export function refreshPlanCard(canContinue: () => boolean): void {
  elements.dayPlanCard?.classList.toggle("is-today", state.date === host.city.businessDate());
  if (!elements.dayPlanKpiHost?.firstChild) mountWhenIdle();
  else warnOnFailure("[workday] day plan", () => globals.refreshDayPlanKpis({ city: host.city.code(), canContinue }));
}

export function startPlanCard(): void {
  mounted = { day: "", figures: "" };
}
