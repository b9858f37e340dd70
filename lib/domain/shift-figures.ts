import type { CheckItem } from "../../contracts/checks";
import type { WorkdayRow } from "../../contracts/workday";
import type { PlanProgress, PlanTone, TierInfo, WorkdayStripData } from "../../contracts/workday-view";
import { pluralize } from "../text";
import { isTakingsText, parseMoney } from "./money";
import { planPercent } from "./plan-percent";
import { usualShiftPlan } from "./usual-money";

/** The hue class of a level's badge, by its letter. */
export const BETA_STATUS_HUE: Readonly<Record<string, string>> = {
  0: "",
  П: "st-blue",
  СП: "st-sp",
  Н: "st-amber",
  Ш: "st-green",
  СШ: "st-teal",
  ПРО: "st-violet",
  ИФ: "st-pink",
};

const TIERS = [
  { cls: "rev-tier-epic", from: 10_000, to: 25_000, rgb: [226, 178, 62] },
  { cls: "rev-tier-good", from: 6000, to: 10_000, rgb: [38, 190, 126] },
  { cls: "rev-tier-mid", from: 3000, to: 6000, rgb: [58, 146, 224] },
  { cls: "rev-tier-low", from: 0, to: 3000, rgb: [176, 106, 52] },
] as const;

export function planTone(pct: number): PlanTone {
  return pct >= 100 ? "done" : pct >= 50 ? "mid" : "low";
}

export function planProgress(takings: number, plan: number, currency = "RUB"): PlanProgress {
  const goal = Math.max(1, plan || usualShiftPlan(currency));
  const pct = planPercent(Math.max(0, takings || 0), goal);
  return { pct, width: Math.min(100, pct), tone: planTone(pct), plan: goal };
}

export function revTierInfo(takings: number): TierInfo | null {
  const whole = Math.round(takings);
  const tier = whole > 0 && TIERS.find(({ from }) => whole >= from);
  return tier ? { cls: tier.cls, rgb: tier.rgb, i: Math.min(1, (whole - tier.from) / (tier.to - tier.from)) } : null;
}

/** Tells two sums of one tier apart by how far they are into it. Gold is one colour for all. */
export function tierTint(
  info: TierInfo | null,
  baseAlpha: number,
  spanAlpha: number,
): { background: string; border: string } | null {
  if (!info || info.cls === "rev-tier-epic") return null;
  const colour = (alpha: number) => `rgba(${info.rgb.join(", ")}, ${alpha.toFixed(3)})`;
  return { background: colour(baseAlpha + info.i * spanAlpha), border: colour(0.42 + info.i * 0.42) };
}

/** «АВ»; a card without a name invites one with a plus. */
export function betaInitials(name: string | null | undefined): string {
  const words = (name ?? "").trim().split(/\s+/).slice(0, 2);
  const letters = words.map((word) => [...word][0] ?? "").join("");
  return letters.toUpperCase() || "+";
}

export function dayIsUnread(data: WorkdayStripData): boolean {
  return data.readState === "pending" || data.readState === "error";
}

/** A sum that cannot be trusted yet is a dash, never a guess. */
export function workdayFinanceDisplay(data: WorkdayStripData, confirmedText: string): string {
  const trusted = dayIsUnread(data) ? data.readPreview : data.financeState === "";
  return trusted ? confirmedText : "—";
}

export function workdayChecksDisplay(data: WorkdayStripData, confirmedText: string): string {
  return data.checksState === "" || data.checksPreview ? confirmedText : "—";
}

/**
 * Whether the takings are below the shift's checks. A new check is read a moment before the takings that it
 * raised, so what the row's own tally does not count yet is no shortfall. Nor is a check that leaves with an answer on its way.
 */
export function fallsShortOfChecks(row: WorkdayRow, checksTotal: number, checks: readonly CheckItem[]): boolean {
  const booked = checks.filter((check) => !check.voided && check.shiftId === String(row.savedId));
  const onTheirWay = Math.max(0, booked.reduce((sum, check) => sum + check.amount, 0) - row._checkTotal);
  const payment = row._checksInQuestion?.payment?.amount ?? 0;
  return checksTotal > 0 && isTakingsText(row.revenue) && parseMoney(row.revenue) + onTheirWay + payment < checksTotal;
}

export function shiftsInWords(count: number): string {
  return `${count} ${pluralize(count, "выход", "выхода", "выходов")}`;
}
