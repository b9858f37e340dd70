// What stands out in a city's last two weeks. The running day is in none of it: it is not finished.
import type { Insight, InsightSeverity, InsightsReply } from "../../contracts/home-notes";
import { addDaysIso } from "../../lib/domain/dates";
import { formatAmount, sumOf } from "../../lib/domain/money";
import { planReached } from "../../lib/domain/verdicts";
import type { City } from "../ground/world";
import { workOn } from "../summary/periods";
import { businessDate } from "../workday/days";
import { type DayMoney, financeOf } from "../workday/finance";
import { unclosedDays } from "./alerts";

/**
 * The reply lists its insights in this order, because insightsReply walks the array and collects
 * the findings of one severity at a time.
 */
const SEVERITIES: readonly InsightSeverity[] = ["critical", "warn", "info"];
/** In per cent of the week before. */
const NOTABLE_CHANGE = 10;
/**
 * Also in per cent, and it has to stay above NOTABLE_CHANGE: the falls between the two are the
 * ones reported as "warn".
 */
const CRITICAL_FALL = 25;
const NOTABLE_SPENDING = 30;
const DAYS_BELOW_PLAN = 3;

interface Fortnight {
  city: City;
  /** Oldest first. */
  days: (DayMoney & { plan: number })[];
  money(amount: number): string;
}

/**
 * Compares the older seven days with the newer seven by whichever amount the caller picks, and
 * prepares the texts both trends share. For 80 000 and then 60 000 the change is -25 and the
 * metric reads "−25%".
 */
function weekOnWeek({ days, money }: Fortnight, amountOf: (day: DayMoney) => number) {
  // The split holds only while days has fourteen entries, oldest first.
  const [before, after] = [sumOf(days.slice(0, 7), amountOf), sumOf(days.slice(7), amountOf)];
  // After a week that summed to zero or less there is nothing to divide by, so the change is 0 and
  // neither trend reports it.
  const change = before > 0 ? Math.round(((after - before) / before) * 100) : 0;
  const shown = {
    metric: `${change > 0 ? "+" : "−"}${Math.abs(change)}%`,
    detail: `${money(after)} за 7 дней против ${money(before)} неделей раньше`,
    sparkline: days.map(amountOf),
  };
  return { change, shown };
}

function takingsTrend(fortnight: Fortnight): Insight | undefined {
  const { change, shown } = weekOnWeek(fortnight, (day) => day.baseSum);
  // The limits include their own value: +10 is already a rise, -10 to -24 a warning, and -25 or
  // lower critical. They are applied to the rounded per cent, so a rise of 9.5 counts as 10.
  if (Math.abs(change) < NOTABLE_CHANGE) return undefined;
  if (change > 0) return { severity: "info", title: "Сбор растёт", ...shown, link_route: "summary" };
  return {
    severity: change <= -CRITICAL_FALL ? "critical" : "warn",
    title: "Сбор падает",
    ...shown,
    link_route: "summary",
  };
}

function spendingTrend(fortnight: Fortnight): Insight | undefined {
  const { change, shown } = weekOnWeek(fortnight, (day) => day.expense);
  // Only growth is reported, from 30 per cent up. Spending that falls gives no insight.
  return change >= NOTABLE_SPENDING
    ? { severity: "warn", title: "Расходы выросли", ...shown, link_route: "finance" }
    : undefined;
}

function losses({ days, money }: Fortnight): Insight | undefined {
  // Only the newer week is searched, and a day at exactly zero is no loss. The sparkline still
  // draws all fourteen days.
  const lost = days.slice(7).filter(({ net }) => net < 0);
  if (!lost.length) return undefined;
  return {
    severity: "critical",
    title: "Дни в минусе",
    detail: `Дней с убытком за неделю: ${lost.length}`,
    metric: money(sumOf(lost, ({ net }) => net)),
    sparkline: days.map(({ net }) => net),
    link_route: "summary",
  };
}

function missedPlans({ days, money }: Fortnight): Insight | undefined {
  // A day for which planReached gives null counts as fulfilled, so it can't add to the missed
  // ones.
  const missed = days.slice(7).filter(({ plan, sum }) => (planReached(sum, plan) ?? 100) < 100);
  if (missed.length < DAYS_BELOW_PLAN) return undefined;
  return {
    severity: "warn",
    title: "План не выполняется",
    detail: `Дней ниже плана за неделю: ${missed.length}`,
    metric: money(sumOf(missed, ({ plan, sum }) => sum - plan)),
    sparkline: days.map(({ sum }) => sum),
    link_route: "summary",
  };
}

function leftOpen({ city }: Fortnight): Insight | undefined {
  const { length } = unclosedDays(city);
  if (!length) return undefined;
  const detail = "Пока день не закрыт, он не входит в статистику";
  return { severity: "warn", title: "Есть незакрытые дни", detail, metric: String(length), link_route: "summary" };
}

export function insightsReply(city: City): InsightsReply {
  const today = businessDate(city);
  // Place 0 is fourteen days ago and place 13 is yesterday, which gives the oldest-first order and
  // leaves out today.
  const days = Array.from({ length: 14 }, (_, place) => workOn(city, addDaysIso(today, place - 14)));
  const fortnight: Fortnight = {
    city,
    days: days.map((work) => ({ ...financeOf(work), plan: work.plan })),
    money: (amount) => formatAmount(amount, city.currencyCode, city.locale),
  };
  // Within one severity the findings keep the order of this array, so losses come before a
  // critical fall in takings. A finder that returns undefined adds nothing.
  const found = [losses, takingsTrend, missedPlans, spendingTrend, leftOpen].flatMap((find) => find(fortnight) ?? []);
  const ofSeverity = (wanted: InsightSeverity) => found.filter(({ severity }) => severity === wanted);
  return {
    ok: true,
    city: city.code,
    insights: SEVERITIES.flatMap(ofSeverity),
    summary: {
      critical: ofSeverity("critical").length,
      warn: ofSeverity("warn").length,
      info: ofSeverity("info").length,
    },
  };
}
