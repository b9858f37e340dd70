/*
 * Opens one employee's payslip in a dialog and fills it from the server. The pressed name is
 * resolved to a directory card, the request address and the head go into `shown`, and the modal
 * opens before the read starts. The read takes both its address and its head from `shown`, and
 * closing the modal empties it.
 */
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { createModal } from "../../lib/screen/modal";
import { createRead } from "../../lib/screen/read";
import { type Payroll, payrollEmpByName } from "./context";
import { type PayslipHead, payslipHtml } from "./payslip-view";
import { parsePayslip } from "./replies";

/** The sheet covers the whole month, whichever decade is on screen. */
export function createPayslipDialog({ host, period }: Payroll): (name: string) => Promise<void> {
  const { payslipDialog: dialog } = findElements({ payslipDialog: "dialog" });
  let shown: { url: string; head: PayslipHead } | undefined;

  const payslip = createRead(host, {
    url: () => shown?.url,
    parse: parsePayslip,
    // With the dialog closed there is no head to draw, so nothing is patched.
    paint: (report) => shown && patch(dialog, payslipHtml(shown.head, report)),
    notice: () => dialog.querySelector("[data-payslip-notice]"),
    skeletonLines: 4,
    failure: "Не удалось загрузить расчётный лист",
  });
  const modal = createModal(host, dialog, {
    closed() {
      // Emptied before the clear, so that a paint during it finds no head.
      shown = undefined;
      payslip.clear();
    },
  });

  return async function openPayslip(name) {
    const isSameView = host.capture();
    // The table does not wait for the directory, so a quick press can come before it.
    if (!payrollEmpByName(host, name)) await globals.ensureDirectory();
    // The wait above may outlast the view in which the name was pressed; then neither the dialog
    // nor the toast appears.
    if (!isSameView()) return;
    const card = payrollEmpByName(host, name);
    if (!card) return host.toast("Сотрудник не найден в справочнике города — расчётный лист недоступен", "warn");
    const { month } = period();
    // Must be set before the read is loaded, because `url` looks at it at that moment.
    shown = {
      url: withQuery(`/api/payroll/payslip/${encodeURIComponent(card.id)}`, { city: host.city.code(), month }),
      head: { employee: name, level: card.level_code, month, cityTitle: host.city.title() },
    };
    payslip.clear();
    modal.open();
    await payslip.load();
  };
}
