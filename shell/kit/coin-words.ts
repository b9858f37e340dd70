import { pluralize } from "../../lib/text";

// The sign, or any whole word: older phones cannot look behind a match, so the word is tested afterwards.
const SIGN_OR_WORD = /₽|руб\.(?![\p{L}\p{N}_])|[\p{L}\p{N}_]+/giu;
const UNIT = /^(?:₽|rub|руб(?:\.|лями|лях|лям|лём|лем|лей|ля|ли|ль|лю|ле)?)$/i;

const CASE_FORMS: Readonly<Record<string, string>> = {
  рубль: "пикс",
  рубля: "пикса",
  рублей: "пиксов",
  рубли: "пиксы",
  рублям: "пиксам",
  рублём: "пиксом",
  рублем: "пиксом",
  рублю: "пиксу",
  рубле: "пиксе",
  рублях: "пиксах",
  рублями: "пиксами",
};

/** Where a text names the rouble: "₽", "RUB", "руб." and the cases of "рубль", but not "рубеж". */
export function findUnits(text: string): { unit: string; start: number; end: number }[] {
  if (!/₽|руб|rub/i.test(text)) return [];
  return [...text.matchAll(SIGN_OR_WORD)]
    .filter(([word]) => UNIT.test(word))
    .map(({ 0: unit, index }) => ({ unit, start: index, end: index + unit.length }));
}

/** The coin's word agrees with the amount before it; without one it takes the case of the unit as written. */
export function unitName(textBefore: string, unit: string): string {
  const [digits] = /\d[\d\s]*(?:[.,]\d+\s*)?$/.exec(textBefore) ?? [];
  if (!digits) return CASE_FORMS[unit.toLowerCase()] ?? "пиксы";
  const amount = Number(digits.replace(/\s/g, "").replace(",", "."));
  return Number.isInteger(amount) ? pluralize(amount, "пикс", "пикса", "пиксов") : "пикса";
}
