// The blocks beside the table.
import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import type { PayrollReport, PayrollRow } from "../../contracts/payroll";
import { html, typed } from "../../lib/dom/html";
import { sumOf } from "../../lib/domain/money";
import { leftToPay, overpaidOf, takenOff } from "../../lib/domain/payouts";
import { emptyBlock, listBlock, type Row } from "../../lib/screen/rail-blocks";
import { money, percent, ratio } from "../../lib/screen/rail-figures";
import { fmtPct } from "../../lib/text";

/**
 * `filter` returns a new array, so the sort leaves the report's own rows in their order. Rows with
 * a zero or negative figure are dropped, which makes the length of the result a count of people
 * who got something.
 */
function largest(rows: readonly PayrollRow[], figure: "payout" | "bonus"): PayrollRow[] {
  return rows.filter((row) => row[figure] > 0).sort((one, other) => other[figure] - one[figure]);
}

function payBlockFot({ totals }: PayrollReport): Html {
  return listBlock("ФОТ за период", money(totals.payout), [
    ["Выручка", money(totals.revenue)],
    ["ЗП", money(totals.salary)],
    ["Бонусы", money(totals.bonus)],
    ["Стажёры", money(totals.trainee)],
    ["Начислено", money(totals.payout)],
  ]);
}

/** What one person got too much is not taken off what colleagues are owed. */
function payBlockPaid({ rows, totals }: PayrollReport): Html {
  const { payout } = totals;
  // The rows' `paidOverlapping` comes on top of the total's own `paid`: 50 000 with rows of 3 000
  // and 2 000 gives 55 000. The heading and the closed share both use this larger sum.
  const paid = totals.paid + sumOf(rows, (row) => row.paidOverlapping);
  // Worked out row by row, not from the totals. If one person is owed 1 000 and another got 400
  // too much, the block says 1 000 left and 400 overpaid; netting the totals would say 600 left.
  const overpaid = sumOf(rows, overpaidOf);
  const beside = sumOf(rows, takenOff);
  const openPaid = sumOf(rows, (row) => row.openPaid);
  return listBlock("Выплачено / осталось", money(paid), [
    ["Начислено", money(payout)],
    ["Выплачено", money(paid)],
    ...(openPaid ? [["Из них за незакрытые дни", money(openPaid)] as const] : []),
    ...(beside ? [["Переплата за другие периоды", money(beside)] as const] : []),
    ["Осталось", money(sumOf(rows, leftToPay))],
    ...(overpaid ? [["Переплата", money(overpaid)] as const] : []),
    ["Закрыто", fmtPct(percent(paid, payout))],
  ]);
}

function payBlockTop({ rows }: PayrollReport): Html {
  // `place` counts from 0, hence the added 1. Fewer than five paid people give a shorter list, and
  // none at all gives the empty block.
  const top = largest(rows, "payout")
    .slice(0, 5)
    .map(({ employee, payout }, place): Row => [html`${place + 1}. ${typed(employee || "—")}`, money(payout)]);
  return top.length ? listBlock("Топ выплат · начислено", undefined, top) : emptyBlock("Топ выплат");
}

function payBlockToOborot({ totals }: PayrollReport): Html {
  // The base is revenue in each line, so a payout of 200 000 on revenue of 1 000 000 reads as 20
  // per cent.
  const share = (amount: number) => fmtPct(percent(amount, totals.revenue));
  return listBlock("ФОТ к обороту", share(totals.payout), [
    ["Выручка", money(totals.revenue)],
    ["ФОТ / Выручка", share(totals.payout)],
    ["ЗП / Выручка", share(totals.salary)],
    ["Бонус / Выручка", share(totals.bonus)],
  ]);
}

function payBlockAvg({ rows, totals }: PayrollReport): Html {
  // Only people with pay above zero are counted. For rows of 30 000, 10 000 and 0 the divisor is 2
  // and the average 20 000, where counting all three would pull it down. Exits per person use the
  // same people, while pay per exit divides by the exits of the whole total.
  const paid = largest(rows, "payout");
  const average = money(ratio(totals.payout, paid.length));
  const exits = sumOf(paid, (row) => row.exits);
  return listBlock("Средняя ЗП", average, [
    ["Сотрудников", paid.length],
    ["В среднем начислено", average],
    ["Выходов на чел.", ratio(exits, paid.length)],
    ["Оплата за выход", money(ratio(totals.payout, totals.exits))],
  ]);
}

function payBlockBonus({ rows, totals }: PayrollReport): Html {
  // Checked first, so a period without bonuses gets its own wording instead of a list of zeros.
  if (!totals.bonus) return emptyBlock("Бонусы за период", "Бонусов нет");
  // The full list gives the number of recipients; just the first three are named below.
  const recipients = largest(rows, "bonus");
  return listBlock("Бонусы за период", money(totals.bonus), [
    ["Получателей", recipients.length],
    ["Доля в ФОТ", fmtPct(percent(totals.bonus, totals.payout))],
    ...recipients.slice(0, 3).map(({ employee, bonus }): Row => [typed(employee || "—"), money(bonus)]),
  ]);
}

/**
 * These renderers need a report that has been read; the export below wraps them for the time
 * before that. The order here is carried over to the exported list.
 */
const BLOCKS: readonly RailBlock<PayrollReport>[] = [
  { key: "fot", title: "ФОТ за период", render: payBlockFot },
  { key: "paid", title: "Выплачено / осталось", render: payBlockPaid },
  { key: "top", title: "Топ выплат", render: payBlockTop },
  { key: "to-oborot", title: "ФОТ к обороту", render: payBlockToOborot },
  { key: "average", title: "Средняя ЗП", render: payBlockAvg },
  { key: "bonus", title: "Бонусы за период", render: payBlockBonus },
];

/** A period that is not read yet shows no zeros: they would say that nothing is owed. */
export const PAYROLL_BLOCKS = BLOCKS.map(
  (block): RailBlock<PayrollReport | undefined> => ({
    ...block,
    // Placed after the spread so that it replaces the block's own `render`, while the key and
    // title stay as they were.
    render: (report) => (report ? block.render(report) : emptyBlock(block.title, "—")),
  }),
);
