// One value of a logged record in a person's words, and its sums in the money of the event's own city.
import type { CityRecord } from "../../../contracts/city";
import type { AuditEvent } from "../../../contracts/history";
import { asNumber, asRecord } from "../../parse";
import { cityFacts, cityTitleByCode, resolveAuditCityCode } from "../city";
import { parseTimestamp } from "../dates";
import { levelOfCode, STATUS_CODES } from "../levels";
import { formatAmount } from "../money";
import { SHIFT_STATUS_MAP } from "../shift-board";
import { EMP_STATUS_MAP } from "../staff-tables";
import { EQUIP_KIND_MAP, EQUIP_STATUS_MAP, INV_CATEGORY_MAP, INV_STATUS_MAP } from "../stock-tables";
import { cleanText, isFilled, isSet } from "./values";

export type Cities = readonly CityRecord[];
type OfCity = Pick<AuditEvent, "city">;
type Labels = Readonly<Record<string, string>>;

export const NO_VALUE = "—";

export const APPROVAL_LABELS: Labels = { pending: "на одобрении", approved: "одобрен", rejected: "отклонён" };
export const KIND_LABELS: Labels = { expense: "расход", ad: "реклама" };
export const STATUS_LABELS: Labels = {
  ...APPROVAL_LABELS,
  open: "открыт",
  closed: "закрыт",
  draft: "черновик",
  active: "активен",
  inactive: "неактивен",
  issued: "выдан",
  warehouse: "на складе",
  repair: "в ремонте",
  written_off: "списан",
  sent: "отправлено",
  settled: "завершён",
};

const WHOLE_SUMS = ["amount", "revenue", "bonus", "plan", "cost", "price"];
const NAIVE_TIMESTAMP = /^\d{4}-\d{2}-\d{2}[ T]\d{2}:\d{2}(:\d{2}(\.\d+)?)?$/;

export function labelIn(labels: Labels, code: unknown): string | undefined {
  const key = String(code ?? "");
  return Object.hasOwn(labels, key) ? labels[key] : undefined;
}

/** Older events name their city by its title. */
export function cityCodeOf({ city }: OfCity, cities: Cities): string {
  return resolveAuditCityCode(cities, cleanText(city));
}

/** Where goods were moved "from" and "to". The reader may not have that city: then the log's own name for it counts. */
export function cityOnTheWay(event: { detail?: unknown }, end: "from" | "to", cities: Cities): string {
  const detail = asRecord(event.detail);
  const code = cleanText(detail[end]);
  const isKnown = cities.some((city) => city.code === code);
  return (!isKnown && cleanText(detail[`${end}Title`])) || cityTitleByCode(cities, code);
}

/** Whole units. What is no number is zero. */
export function cityMoney(amount: unknown, event: OfCity, cities: Cities): string {
  const { currency, locale } = cityFacts(cities, cityCodeOf(event, cities));
  return formatAmount(asNumber(amount), currency, locale);
}

function isHundredths(key: string): boolean {
  return /(Minor|_minor)$/.test(key);
}

/** Empty for nothing; a text that is no level stays as it came. */
export function levelText(value: unknown): string {
  const text = cleanText(value);
  const letter = text && levelOfCode(text.toUpperCase());
  return STATUS_CODES.includes(letter) ? letter : text;
}

/** What codes are called, and what is said of one that nobody knows: a code is never shown. */
const CODES: Readonly<Record<string, { label(code: string): string | undefined; unknown: string }>> = {
  category: {
    // A category that a person typed is a name of its own.
    label: (code) => labelIn(INV_CATEGORY_MAP, code) ?? (/^[\w.-]+$/.test(code) ? undefined : code),
    unknown: "категория изменена",
  },
  status: {
    label: (code) =>
      INV_STATUS_MAP[code]?.label ??
      EQUIP_STATUS_MAP[code]?.label ??
      labelIn(STATUS_LABELS, code) ??
      EMP_STATUS_MAP[code]?.label ??
      SHIFT_STATUS_MAP[code]?.label,
    unknown: "статус изменён",
  },
  kind: { label: (code) => labelIn({ ...KIND_LABELS, ...EQUIP_KIND_MAP }, code), unknown: "тип изменён" },
  approval: { label: (code) => labelIn(APPROVAL_LABELS, code), unknown: "статус изменён" },
};

const isLevel = (key: string) => ["level", "levelCode", "level_code"].includes(key);

function percentText(value: unknown): string {
  const share = Number(value);
  if (!Number.isFinite(share)) return cleanText(value, NO_VALUE);
  // Shares are set to a tenth of a per cent: 12.5% that became 13% is a change.
  return `${Math.abs(share) <= 1 ? Math.round(share * 1000) / 10 : Math.round(share)}%`;
}

export function fieldText(key: string, value: unknown, event: OfCity, cities: Cities): string {
  if (!isFilled(value) || (typeof value === "string" && /^(none|null|undefined)$/i.test(value.trim()))) return NO_VALUE;
  if (isHundredths(key)) return cityMoney(asNumber(value) / 100, event, cities);
  if (WHOLE_SUMS.includes(key)) return cityMoney(value, event, cities);
  const codes = Object.hasOwn(CODES, key) ? CODES[key] : undefined;
  if (codes) return codes.label(String(value)) ?? codes.unknown;
  if (isLevel(key)) return levelText(value) || "уровень изменён";
  if (key.endsWith("Pct")) return percentText(value);
  if (typeof value === "boolean") return value ? "да" : "нет";
  if (Array.isArray(value)) return value.length ? `${value.length} знач.` : "пусто";
  if (typeof value === "object") return "состав данных изменён";
  const text = String(value).trim();
  const moment = NAIVE_TIMESTAMP.test(text) ? parseTimestamp(text) : null;
  return moment
    ? moment.toLocaleString("ru-RU", {
        day: "2-digit",
        month: "2-digit",
        year: "numeric",
        hour: "2-digit",
        minute: "2-digit",
        timeZone: cityFacts(cities, cityCodeOf(event, cities)).timezone,
      })
    : cleanText(value, NO_VALUE);
}

/** One side of a row that the server has prepared. A code that is known here has one name on every screen. */
export function preparedText(key: string, label: string, prepared: unknown, raw: unknown): string {
  if (isLevel(key) || label === "Уровень") return levelText(isFilled(raw) ? raw : prepared) || NO_VALUE;
  const codes = Object.hasOwn(CODES, key) ? CODES[key] : undefined;
  const known = codes && isFilled(raw) ? codes.label(String(raw)) : undefined;
  if (known) return known;
  const text = cleanText(isSet(prepared) ? prepared : raw, NO_VALUE);
  return codes && text !== NO_VALUE && text === cleanText(raw) ? codes.unknown : text;
}
