/*
 * Builds the table of hiring sources: how many candidates each one brought, how far they got and
 * what they cost. The milestone columns share one builder and differ in the counters their
 * percentage is taken from. Spending arrives as a list of its own and is joined to the rows by
 * source code while the last column is drawn.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { asFigure, asNumber, asRecords, asText } from "../../../lib/parse";
import { chipHtml } from "../../../lib/screen/look/controls";
import { type LedgerColumn, ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { type HiringReport, type SourceRow, shareOf } from "./report";

/** The only money of the analysis that comes in kopecks. */
function minorText(amount: unknown, currency: unknown): string {
  // 125000 is shown as 1250. An empty currency code becomes `undefined`, which leaves the currency
  // to the formatter.
  return globals.formatMoney(asNumber(amount) / 100, asText(currency) || undefined);
}

type Spending = HiringReport["spending"][number] | undefined;

/**
 * Tries the single total first, then the totals by currency, and falls back to words. Sums in
 * different currencies stay side by side, joined by a plus sign, because they cannot be added up.
 */
function spentText(spending: Spending): string {
  const { spendMinor, currencyCode, spendByCurrency } = spending ?? {};
  // Compared with null, not tested for truth, so that a known spend of 0 is still shown as an
  // amount.
  if (asFigure(spendMinor) !== null) return minorText(spendMinor, currencyCode);
  const sums = asRecords(spendByCurrency).map((sum) => minorText(sum.amountMinor, sum.currencyCode));
  // No sums join into an empty text, which is falsy, and so the words take over.
  return sums.join(" + ") || "нет привязанных расходов";
}

function costHtml(spending: Spending): Html {
  const { costPerHireMinor: hire, costPerFiveShiftsMinor: stayed, currencyCode } = spending ?? {};
  const costs = [
    asFigure(hire) === null ? "стоимость найма —" : `нанятый ${minorText(hire, currencyCode)}`,
    `5 смен ${asFigure(stayed) === null ? "—" : minorText(stayed, currencyCode)}`,
  ];
  // Must repeat the conditions of `spentText`: otherwise the words for no spending would be styled
  // as an amount, or an amount as a note.
  const isSpent = asFigure(spending?.spendMinor) !== null || asRecords(spending?.spendByCurrency).length > 0;
  return html`<span class="${isSpent ? "amount" : "note"}">${spentText(spending)}</span> <span class="note">${costs.join(" · ")}</span>`;
}

/** Its share is that among the counters of `base`, added up. */
function milestone(
  key: keyof SourceRow,
  label: string,
  ...base: readonly (keyof SourceRow)[]
): LedgerColumn<SourceRow> {
  return {
    key,
    label,
    cell(row) {
      // For those who came the base is `showed` plus `missed`: 6 who came and 2 who did not make
      // 8, however many interviews were arranged.
      const among = sumOf(base, (counter) => asNumber(row[counter]));
      const [value, share] = [asNumber(row[key]), shareOf(row[key], among)];
      // A null share prints nothing, while a share of 0 still prints as a percentage; a plain
      // truth test would hide both.
      return html`${value ? html`<b>${formatNumber(value)}</b>` : html`<span class="muted">0</span>`}<span class="note hiring-share">${share !== null && `${share}%`}</span>`;
    },
  };
}

export function sourcesHtml({ sources, spending }: HiringReport): Html {
  const columns: LedgerColumn<SourceRow>[] = [
    {
      key: "source",
      label: "Источник",
      cell: ({ sourceTitle, sourceCode, candidates }) =>
        html`${chipHtml(asText(sourceTitle) || asText(sourceCode))} <span class="note">${asNumber(candidates)} кандидатов</span>`,
    },
    milestone("interviews", "Собес", "candidates"),
    // Of those who came or did not: the other meetings are still to come.
    milestone("showed", "Пришли", "showed", "missed"),
    milestone("hired", "Нанято", "showed"),
    milestone("fiveShifts", "5 смен", "firstShift"),
    milestone("retained30d", "30 дней", "eligibleRetained30d"),
    {
      key: "spend",
      label: "Расход",
      isText: true,
      // A source without spending finds no entry, and `costHtml` turns that `undefined` into words
      // and dashes.
      cell: (row) => costHtml(spending.find(({ sourceCode }) => sourceCode === row.sourceCode)),
    },
  ];
  return html`<section class="stack hiring-sources">
    <h3 class="analysis-heading">Источники и экономика <span class="note">CRM и неявка не считаются источниками</span></h3>
    ${
      sources.length > 0
        ? ledgerHtml({
            label: "Источники и экономика",
            columns,
            rows: sources,
            row: (row) => ({ key: asText(row.sourceCode) }),
          })
        : html`<div class="panel">${emptyHtml({ icon: "users", title: "Новых кандидатов пока нет" })}</div>`
    }
    <p class="note">Расходы считаются только после одобрения и только если при создании выбран источник найма. Старые комментарии не угадываем.</p>
  </section>`;
}
