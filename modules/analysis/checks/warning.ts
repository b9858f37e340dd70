// Checks that belong to no exit: the warning that stands wherever a figure rests on them.
import type { CheckConsistency } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { cityTitleOrCode } from "../../../lib/domain/city";
import { isIsoDate } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { asNumber, asNumbers, asRecord, asText, isRecord } from "../../../lib/parse";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { noticeHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";

/** Days of one city whose checks the dialog shows. */
export interface SourceChecks {
  city: string;
  dates: string[];
}

/** Servers that know one city only send the single query. */
type Finding = Partial<CheckConsistency> & { checksQuery?: CheckConsistency["checksQueries"][number] };

const CITY_CODE = /^[\w-]{1,100}$/;

/** Nothing for what cannot be asked for. */
export function parseSourceChecks(query: unknown): SourceChecks | undefined {
  if (!isRecord(query) || !Array.isArray(query.dates)) return undefined;
  const [city, dates] = [asText(query.city), query.dates.map(asText)];
  return CITY_CODE.test(city) && dates.length > 0 && dates.every(isIsoDate) ? { city, dates } : undefined;
}

export function readConsistency(value: unknown): CheckConsistency {
  const figures = asNumbers(value, ["orphanCount", "orphanTotal"]);
  return { ...(asRecord(value) as unknown as CheckConsistency), ...figures };
}

/**
 * Nothing without a finding. The screen opens the dialog from every tab, so a tab only shows this.
 *
 *   ${checkWarningHtml(city.checkConsistency, (amount) => formatAmount(amount, city.currencyCode, locale))}
 */
export function checkWarningHtml(finding: Finding | undefined, money: (amount: number) => string): Html | false {
  const count = asNumber(finding?.orphanCount);
  if (!finding || count <= 0) return false;
  const queries = finding.checksQueries ?? (finding.checksQuery ? [finding.checksQuery] : []);
  const buttons = queries
    .filter(({ endpoint }) => endpoint === "/api/checks")
    .map(parseSourceChecks)
    .filter((query) => query !== undefined)
    .map((query) =>
      buttonHtml({
        label: `Показать исходные чеки · ${cityTitleOrCode(globals.state?.cities ?? [], query.city)}`,
        isSmall: true,
        marks: { "data-analysis-checks": JSON.stringify(query) },
      }),
    );
  const checks = `${count} ${pluralize(count, "Чек", "Чека", "Чеков")}`;
  return noticeHtml({
    tone: "warn",
    icon: "receipt",
    text: html`<b>Найдены чеки без выхода</b> ${`${checks} без связанного выхода, на ${money(asNumber(finding.orphanTotal))}.`} <span class="note">Средний чек рассчитан по исходным чекам; денежные записи не изменены.</span>`,
    actions: buttons,
  });
}
