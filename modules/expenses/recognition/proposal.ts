// What the text of a receipt suggests. A person confirms it: nothing here is saved.
import { isCalendarDate } from "../../../lib/domain/dates";
import { MAX_AMOUNT } from "../../../lib/domain/money";

export interface ReceiptOcrProposal {
  amount: number | null;
  /** Empty when none was found. */
  date: string;
  category: string;
}

const TOTAL_LINE = /итог|к оплате|всего|сумма|total/i;
const SIDE_LINE = /скидк|сдач|налог|ндс|безнал|наличн/i;
/** A plain integer is a till's or a tax number more often than a sum. */
const SUM = /(?:\b\d{1,3}(?: \d{3})+(?:[.,]\d{2})?|\d+[.,]\d{2})(?!\d)/g;

const MONTH = "(?<month>0?[1-9]|1[0-2])";
const DAY = String.raw`(?<day>0?[1-9]|[12]\d|3[01])`;
const DATES = [
  String.raw`\b(?<year>20\d\d)[-./]${MONTH}[-./]${DAY}\b`,
  String.raw`\b${DAY}[-./]${MONTH}[-./](?<year>20\d\d|\d\d)\b`,
];
/**
 * In "Итого за 30.07.2026 12,00" the piece 30.07 would otherwise pass for a sum and win over 12.
 */
const ANY_DATE = /\b\d{1,4}[-./]\d{1,2}[-./]\d{2,4}\b/g;

/** The earlier rule wins. */
const CATEGORY_RULES: readonly (readonly [category: string, fragments: RegExp])[] = [
  ["Реклама", /реклам|таргет|авито|яндекс директ|продвижен|vk ads/i],
  ["Аренда", /аренд|помещен|коворкинг/i],
  ["Техника", /фотоаппарат|объектив|камера|аккумулятор|штатив|вспышк|карта памяти|техник/i],
  ["Канцелярия", /канцеляр|бумаг|ручк|маркер|скотч|папк/i],
  ["Реф. система", /реферал|рекомендац/i],
  ["ЗП", /зарплат|оплата труда|аванс сотруд/i],
  ["коррекция", /коррекц|возврат/i],
];

function receiptOcrAmount(text: string): number | null {
  // The 14.07 of a date is not fourteen roubles.
  const lines = text.replaceAll("\u00a0", " ").replace(ANY_DATE, "|").split("\n");
  const candidates = lines.flatMap((line) => {
    // A line with words of both sorts counts as a total. Side lines stay in as a last resort:
    // beside a total of 0,00, which is filtered out below, a discount of 50,00 is what gets
    // proposed.
    const score = TOTAL_LINE.test(line) ? 1000 : SIDE_LINE.test(line) ? -300 : 0;
    return (line.match(SUM) ?? []).map((sum) => ({ score, value: Number(sum.replaceAll(" ", "").replace(",", ".")) }));
  });
  // Score goes before size, so 1234.5 on a total line beats 2000 on a cash line. Between equal
  // scores the larger sum wins.
  const [best] = candidates
    .filter(({ value }) => value > 0 && value <= MAX_AMOUNT)
    .sort((one, other) => other.score - one.score || other.value - one.value);
  return best?.value ?? null;
}

/**
 * Takes the first match of each pattern and tries the year-first form before the day-first one.
 */
function receiptOcrDate(text: string): string {
  const dates = DATES.map((pattern) => {
    const { year = "", month = "", day = "" } = new RegExp(pattern).exec(text)?.groups ?? {};
    // Both 26 and 2026 become 2026. Without a match this gives 20-00-00, which is no calendar date
    // and drops out below, as 31.02.2026 does.
    return `20${year.slice(-2)}-${month.padStart(2, "0")}-${day.padStart(2, "0")}`;
  });
  return dates.find(isCalendarDate) ?? "";
}

function receiptOcrCategory(text: string): string {
  // The order of the rules decides, not the order in the text: a receipt that lists a camera and
  // then rent is filed under rent.
  return CATEGORY_RULES.find(([, fragments]) => fragments.test(text))?.[0] ?? "Прочее";
}

export function receiptOcrProposalFromText(text: string): ReceiptOcrProposal {
  return { amount: receiptOcrAmount(text), date: receiptOcrDate(text), category: receiptOcrCategory(text) };
}
