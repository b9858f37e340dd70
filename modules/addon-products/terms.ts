// A product's terms as they are typed and shown: whole units in the fields, minor units on the wire.
import type { AddonTerms } from "../../contracts/addon-catalogue";
import { parseTimestamp } from "../../lib/domain/dates";
import { formatAmount, formatNumber } from "../../lib/domain/money";
import { commissionMinor } from "../../lib/domain/salary";
import { mostPerCheck } from "../../lib/domain/usual-money";
import type { Fields } from "../../lib/screen/form-fields";
import type { MoneyRules } from "../../lib/screen/money-field";

const MONEY_RULES: Record<Exclude<keyof AddonTerms, "commission_pct">, MoneyRules> = {
  cost_minor: {},
  recommended_price_minor: { zero: "Укажи рекомендованную цену" },
  alert_price_minor: { zero: "Укажи порог предупреждения" },
};

/** The network's prices are roubles, whichever city is open. */
export function addonMoney(minor: number): string {
  return formatAmount(minor / 100, "RUB", "ru-RU");
}

/** «05.03.25, 14:07» by the device's clock. */
export function addonDateTime(value: string): string {
  const [day, month, year, hour, minute] = Array<"2-digit">(5).fill("2-digit");
  return parseTimestamp(value)?.toLocaleString("ru-RU", { day, month, year, hour, minute }) ?? (value || "—");
}

/** One unit at the recommended price, by the payroll's own rule. */
export function economyOf({
  cost_minor,
  recommended_price_minor,
  commission_pct,
}: Omit<AddonTerms, "alert_price_minor">) {
  const photographer = commissionMinor({ line_total_minor: recommended_price_minor, commission_pct });
  return { photographer, company: recommended_price_minor - photographer - cost_minor };
}

/** NaN for a text that is no number; an empty one is 0. */
export function percentIn(text: string): number {
  const plain = text.trim().replace(",", ".");
  return /^-?\d*\.?\d*$/.test(plain) ? Number(plain) : Number.NaN;
}

export function termText(term: keyof AddonTerms, value: number | null | undefined): string {
  if (typeof value !== "number") return "";
  return String(term === "commission_pct" ? value : Math.round(value / 100));
}

export function readTerm(fields: Fields, term: keyof AddonTerms, name: string = term, currency = "RUB"): number {
  if (term !== "commission_pct") {
    const most = mostPerCheck(currency);
    return fields.money(name, { ...MONEY_RULES[term], max: [most, `Не больше ${formatNumber(most)}`] }) * 100;
  }
  const percent = percentIn(fields.text(name));
  return percent >= 0 && percent <= 100 ? percent : fields.refuse("Процент должен быть от 0 до 100", name);
}
