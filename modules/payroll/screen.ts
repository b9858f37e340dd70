// «Зарплата»: what the city owes for the closed days of a period. Every figure is the server's.
import type { PayrollReport } from "../../contracts/payroll";
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { decadeOf, isMonthIso, payrollRange } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { leftOutText, leftToPay } from "../../lib/domain/payouts";
import { roomForSums } from "../../lib/domain/usual-money";
import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { keepFinanceGround } from "../../lib/net/finance-ground";
import { bindActions } from "../../lib/screen/actions";
import { tabsHtml, wayHtml } from "../../lib/screen/look/controls";
import { bindFoldMenus } from "../../lib/screen/look/fold-menu";
import { bindLook } from "../../lib/screen/look/keyboard";
import { monthStepperHtml } from "../../lib/screen/look/view-bar";
import { openRecord } from "../../lib/screen/open-record";
import { registerRail } from "../../lib/screen/rail-blocks";
import { money } from "../../lib/screen/rail-figures";
import { createRead } from "../../lib/screen/read";
import { canManagePayouts, type Payroll } from "./context";
import { downloadPayroll } from "./downloads";
import { createHistoryDialog } from "./history-dialog";
import { createPayoutDialog } from "./payout-dialog";
import { createPayslipDialog } from "./payslip-dialog";
import { DECADES, datesText, decadeText, isSamePeriod, type PayPeriod, periodBefore } from "./period";
import { PAYROLL_BLOCKS } from "./rail";
import { parsePayroll } from "./replies";
import { payrollTableHtml } from "./table";
import { createUnnamedShifts } from "./unnamed";

/**
 * Lets other code call the function on globals with its types. The name has to match both the
 * entry in offers and the key that mount returns.
 */
declare global {
  interface Globals {
    /** Of the current city, and of the month on the payroll's screen or another one. Resolves once the list is drawn. */
    openPayoutsHistory(month?: string): Promise<void>;
  }
}

export default defineScreen({
  routes: ["payroll"],
  offers: ["openPayoutsHistory"],
  firstReads: ["/api/payroll?city={city}&from={from}&to={to}", "/api/employees?city={city}&projection=directory"],
  companions: ["table-columns"],
  // Builds the screen once. The period lives in host.state.payrollMonth and decade, and the
  // figures live in read and unnamed. The actions change the period through choose, which loads,
  // and each answer comes back through paint to renderPayroll.
  mount(host) {
    const { payrollPage: page, ...elements } = findElements({
      payrollPage: "element",
      payrollPeriodBar: "element",
      payrollSummary: "element",
      payrollNotice: "element",
      payrollTable: "element",
    });
    // Empty until the first call of period(). It lasts as long as this mount, while the month sits
    // in host.state and can already be set when the screen opens.
    let decade = "";

    /** By the calendar, not the business day: at 02:00 on the 1st it is the new month. */
    function period(): PayPeriod {
      // Fills in only what is missing, so a month chosen earlier stays. From "2026-06-20" the
      // slice keeps "2026-06".
      host.state.payrollMonth ||= host.city.today().slice(0, 7);
      // Taken from today's date even where the month was chosen before and is another one.
      decade ||= decadeOf(host.city.today());
      return { month: host.state.payrollMonth, decade };
    }

    const read = createRead(host, {
      // period() has to be the first argument: arguments are evaluated from left to right, and it
      // fills decade before decade is read.
      url: () => withQuery("/api/payroll", { city: host.city.code(), ...payrollRange(period().month, decade) }),
      parse: parsePayroll,
      // Uses unnamed, which is declared further down, so paint must not run before mount has got
      // past that declaration.
      paint(report) {
        renderPayroll(report);
        // Comes with each new report, because whether there is a row without a person, and so
        // anything to read, depends on the report.
        void unnamed.refresh();
        if (report) keepFinanceGround("payroll", host.city.code());
      },
      notice: () => elements.payrollNotice,
      failure: "Не удалось загрузить расчёт",
    });
    // Both callbacks take read.data at the time of the call. When the shifts arrive the whole
    // screen is drawn again from the same report, now with their dates and the button.
    const unnamed = createUnnamedShifts(
      { host, period },
      () => read.data?.rows.find(({ employee }) => !employee),
      () => renderPayroll(read.data),
    );
    const payroll: Payroll = { host, period, reload: () => read.reload() };
    const openPayoutDialog = createPayoutDialog(payroll);
    const openPayoutsHistory = createHistoryDialog(payroll);

    // Also runs without a report, before the first answer: the period bar, the city and the period
    // are drawn, the sum owed is left out and the table is empty.
    function renderPayroll(report: PayrollReport | undefined): void {
      const tabs = tabsHtml({
        label: "Период выплаты",
        mark: "data-decade",
        chosen: period().decade,
        choices: DECADES,
      });
      patch(elements.payrollPeriodBar, html`${monthStepperHtml({ month: period().month })}${tabs}`);
      // Reads decade directly, which works because period() was called above and has filled it.
      const isMonth = decade === "month";
      const left = sumOf(report?.rows ?? [], leftToPay);
      const owed = report ? [html`<b>к выплате ${money(left)}</b>`] : [];
      const leftOut = report?.openDates.length ? [leftOutText(report.openDates)] : [];
      // Undefined when nothing is left from the period before. With rows it becomes a link in the
      // summary; without rows the table's empty panel shows it as a button, so it appears once
      // either way.
      const wayBack = report?.earlierLeft
        ? {
            label: `Не выплачено за ${datesText(periodBefore(period()))}: ${money(report.earlierLeft)}`,
            marks: { "data-period-before": true },
          }
        : undefined;
      const earlier = wayBack && report?.rows.length ? [wayHtml(wayBack.label, wayBack.marks)] : [];
      const parts = [typed(host.city.title()), decadeText(period()), ...owed, ...leftOut, ...earlier];
      patch(elements.payrollSummary, dotted(parts));
      patch(
        elements.payrollTable,
        report
          ? payrollTableHtml(report, {
              isMonth,
              mayPay: canManagePayouts(host),
              unnamed: unnamed.data ?? [],
              wayBack,
            })
          : html``,
      );
      page.style.setProperty("--sums", String(roomForSums(host.city.currency())));
      globals.layoutSweep("payroll");
      // Without rows a panel stands in place of the table, and there are no columns to sweep.
      if (report?.rows.length) void globals.sweepTableColumns();
    }

    function loadPayroll(visit?: Visit): Promise<boolean> {
      // Draws before the request, so the bar and the tabs show the chosen period at once and don't
      // wait for the answer.
      renderPayroll(read.data);
      void globals.ensureDirectory({ canContinue: host.capture() });
      return read.load(visit);
    }

    function choose(next: PayPeriod): unknown {
      // Compares with the current period before anything is written. Pressing the tab that is
      // already chosen, or passing a malformed month, neither loads nor redraws.
      if (!isMonthIso(next.month) || isSamePeriod(next, period())) return;
      // Month and decade are both set before loading, since the drawing and the request's address
      // read them back through period().
      host.state.payrollMonth = next.month;
      decade = next.decade;
      return loadPayroll();
    }

    registerRail("payroll", "Блоки зарплаты", PAYROLL_BLOCKS, () => read.data);
    bindLook(page, host.signal);
    bindFoldMenus(page, host.signal);
    bindActions(host, page, {
      click: {
        // Changes one half of the period and keeps the other: from the whole of June, a step to
        // July shows the whole of July.
        month: (month) => choose({ ...period(), month }),
        decade: (chosen) => choose({ ...period(), decade: chosen }),
        "period-before": () => choose(periodBefore(period())),
        "payouts-open": () => openPayoutsHistory(),
        "payroll-export": (format) => downloadPayroll(payroll, format),
        "unnamed-shift"(id) {
          // The date comes from the shifts read last. If the id is no longer among them, date is
          // undefined and nothing opens.
          const date = unnamed.data?.find((shift) => shift.id === id)?.date;
          const place = { route: "today", city: host.city.code().toLowerCase(), record: { kind: "shift", id } };
          return date && openRecord(host, { ...place, date, isDeleted: false });
        },
        "payslip-emp": createPayslipDialog(payroll),
        "payout-emp"(name) {
          // Taken at the click, so the dialog gets the row and the open dates of the latest
          // report. A name that is not in it opens nothing.
          const report = read.data;
          const row = report?.rows.find(({ employee }) => employee === name);
          if (report && row) openPayoutDialog(row, report.openDates);
        },
      },
    });

    return { open: loadPayroll, reload: read.refresh, liveCity: () => "", selection: period, openPayoutsHistory };
  },
});
