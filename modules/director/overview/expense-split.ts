/*
 * Draws the month's spending as ranked bars, the largest first, out of four sums from the KPIs.
 * Sums of zero or less drop out before the total is taken, so the percentages are shares of the
 * bars shown and not of «Общий расход». Notes under the bars name the amounts that make the two
 * totals differ.
 */
import type { DirectorKpis } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { sumOf } from "../../../lib/domain/money";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { railBlockHtml } from "../../../lib/screen/look/panels";
import { percent } from "../../../lib/screen/rail-figures";
import { roubles } from "../format";

const CAPTION = "Куда ушли деньги";

/** The referral bonus and what came back are left out on purpose. «Общий расход» beside it holds them, so a line says so. */
export function expenseSplitHtml({ adExpense, expense, bonus, dirExpense, referralBonus }: DirectorKpis): Html {
  const parts = [
    { label: "Расход АД", value: adExpense },
    { label: "Расход", value: expense },
    { label: "Бонус", value: bonus },
    { label: "Дир-расход", value: dirExpense },
  ]
    .filter(({ value }) => value > 0)
    .sort((one, other) => other.value - one.value);
  // Only positive parts remain, so zero means that none is left, and the return below also keeps
  // `percent` from a zero divisor. Parts of 300 and 100 give 75% and 25%.
  const total = sumOf(parts, ({ value }) => value);
  if (total === 0) return railBlockHtml({ caption: CAPTION, note: "Расходов за месяц нет" });
  const rows = parts.map((part) => ({ ...part, after: `${percent(part.value, total)}%` }));
  const body = html`${rankedBarsHtml({ rows, tone: "bad", size: "thin", format: roubles })}${
    referralBonus !== 0 && html`<p class="note">Без агронабора ${roubles(referralBonus)}: он есть в «Общем расходе»</p>`
  }${dirExpense < 0 && html`<p class="note">Без возврата ${roubles(-dirExpense)}: он вычтен в «Общем расходе»</p>`}`;
  return railBlockHtml({ caption: CAPTION, figure: roubles(total), body });
}
