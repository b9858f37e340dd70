/**
 * A month's approved spending against its takings. On the board it is the month of the list, and the tiles show it; above
 * the classic list, which has all months, it is a line with a month of its own.
 */
import type { FinanceReportReply } from "../../contracts/expenses";
import type { Reply } from "../../contracts/reply";
import { findElements } from "../../lib/dom/elements";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { isMonthIso, monthLabelRu } from "../../lib/domain/calendar";
import { withQuery } from "../../lib/net/api";
import { asNumber } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { monthStepperHtml } from "../../lib/screen/look/view-bar";
import { money, percent } from "../../lib/screen/rail-figures";
import { createRead } from "../../lib/screen/read";
import type { Book } from "./context";

/**
 * The reply's figures with the month they are labelled with. `follow` compares that month with the
 * one wanted now.
 */
export interface Report extends Omit<FinanceReportReply, "ok"> {
  month: string;
}

function parseReport(reply: Reply, month: string): Report {
  const [revenue, expenseApproved, adApproved] = [
    asNumber(reply.revenue),
    asNumber(reply.expenseApproved),
    asNumber(reply.adApproved),
  ];
  // The server's own share wins. Without one it is worked out from both kinds of spending: 30 000
  // of expenses and 10 000 of advertising against takings of 200 000 pass 40 000 and 200 000 to
  // `percent`.
  const spendPct = typeof reply.spendPct === "number" ? reply.spendPct : percent(expenseApproved + adApproved, revenue);
  // Without takings there is nothing to take a share of, so even a share sent by the server gives
  // way to null.
  return { month, revenue, expenseApproved, adApproved, spendPct: revenue > 0 ? spendPct : null };
}

function reportText({ month, revenue, expenseApproved, adApproved, spendPct }: Report): string {
  // Only null becomes a dash; a true zero is still shown as "0%".
  const share = spendPct === null ? "—" : `${spendPct}%`;
  return `За ${monthLabelRu(month)}: расход ${money(expenseApproved)} · реклама ${money(adApproved)} · выручка ${money(revenue)} · траты ${share} от выручки`;
}

export function createReport(book: Book) {
  const { host } = book;
  const elements = findElements({
    financeReport: "element",
    financeReportLine: "element",
    reportMonth: "element",
    reportToday: "button",
  });
  // Empty means no choice of its own, and the line then goes along with the current month.
  let chosenMonth = "";
  // On the board the list's period decides and `chosenMonth` is not looked at. Where either gives
  // an empty month, the current one steps in, so the address, the stepper and the button agree on
  // one value.
  const month = () => (book.isBoard() ? book.period().month : chosenMonth) || book.currentMonth();

  const read = createRead(host, {
    // Without an open city there is no address to ask.
    url: () =>
      host.city.code() ? withQuery("/api/finance/report", { city: host.city.code(), month: month() }) : undefined,
    parse: (reply) => parseReport(reply, month()),
    onNews: book.repaint,
    failure: "Ошибка",
  });

  // A failure is told before any figures, so numbers from an earlier read do not pass for an
  // answer to the last one.
  function lineText(): string {
    const { failure } = read.status;
    if (failure) return `Отчёт недоступен: ${failure.message}`;
    return read.data ? reportText(read.data) : "Загрузка отчёта…";
  }

  function paint(): void {
    elements.financeReport.toggleAttribute("hidden", book.isBoard());
    patch(elements.reportMonth, monthStepperHtml({ month: month() }));
    elements.reportToday.toggleAttribute("disabled", month() === book.currentMonth());
    paintText(elements.financeReportLine, lineText());
  }

  function choose(chosen: string): Promise<boolean> {
    // Anything that is not a month, an empty string included, clears the choice and leads back to
    // the current month. The read follows even when the month stays the same.
    chosenMonth = isMonthIso(chosen) ? chosen : "";
    return read.load();
  }

  /** The list may show another month by now. */
  function follow(): void {
    // Before the first answer there is no month to compare, so this loads as well. Nobody waits
    // for it here: `onNews` repaints when there is something to show.
    if (read.data?.month !== month()) void read.load();
  }

  bindActions(host, elements.financeReport, { click: { month: choose } });
  return { paint, read, follow };
}
