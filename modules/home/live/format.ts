// The live board's figures as texts. Null is a figure that the server cannot tell yet: a dash, never 0.
import type { Figure } from "../../../contracts/live-board";
import { globals } from "../../../lib/globals";
import { asFigure, asNumber } from "../../../lib/parse";
import type { Tone } from "../../../lib/screen/look/tone";
import { moneyOf } from "../format";

type Given = Figure | undefined;

const DASH = "—";

const isKnown = (value: Given): value is number => asFigure(value) !== null;
const toTenths = (value: number) => Math.round(value * 10) / 10;

/** Every amount is written in its own city's currency, and a total in the reply's. */
export function moneyIn(currency = "RUB") {
  const tnMoney = (value: Given) => moneyOf(globals)(value === null ? null : asNumber(value), currency);
  return {
    tnMoney,
    tnMoneyOrDash: (value: Given) => (asNumber(value) ? tnMoney(value) : DASH),
    tnSigned: (value: Given) => `${asNumber(value) > 0 ? "+" : ""}${tnMoney(value)}`,
    tnRate: (value: Given) => (value === null ? DASH : `${tnMoney(value)}/ч`),
  };
}

export const tnPct = (value: Given) => (isKnown(value) ? `${Math.round(value)}%` : DASH);
export const tnPct1 = (value: Given) => (isKnown(value) ? `${toTenths(value)}%` : DASH);
export const tnInt = (value: Given) => asNumber(value).toLocaleString("ru-RU");
export const tnFloat1 = (value: Given) => tnInt(toTenths(asNumber(value)));

/** For a line that is left out without its figure. */
export const pctIfKnown = (value: Given) => (isKnown(value) ? tnPct1(value) : "");

export const lagTone = (lag: Given): Tone => (asNumber(lag) ? "warn" : "good");

export function liveAgo(minutes: Given): string {
  const passed = asFigure(minutes) ?? -1;
  if (passed < 0) return "";
  if (passed === 0) return "только что";
  return passed < 60 ? `${passed} мин назад` : `${Math.floor(passed / 60)} ч назад`;
}

type RiskTone = "bad" | "warn" | "good";

const RISK_TONES = new Map<string, RiskTone>([
  ["risk", "bad"],
  ["behind", "bad"],
  ["watch", "warn"],
  ["ok", "good"],
]);

export const RISK_LABELS: Record<RiskTone, string> = { bad: "Под риском", warn: "Внимание", good: "В графике" };

export function liveRiskTone(level: string | null | undefined): RiskTone | undefined {
  return RISK_TONES.get(String(level).toLowerCase());
}

export const LEVEL_COUNTS = [
  ["П", "p"],
  ["Н", "n"],
  ["Ш", "sh"],
  ["СШ", "ssh"],
  ["ПРО", "pro"],
] as const;
