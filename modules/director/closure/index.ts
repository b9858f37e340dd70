// «Закрытие месяца» on «Финансы». It has a month and reads of its own, and takes nothing from the board's.
import type { MonthClosureStatus } from "../../../contracts/director";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { keepFinanceGround } from "../../../lib/net/finance-ground";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { report } from "../../../lib/screen/outcome";
import type { Read } from "../../../lib/screen/read";
import type { Director, Part } from "../context";
import { dirFinanceReadOnly } from "../finance/access";
import { closureCardHtml } from "./card";
import { createClosureDialog } from "./dialog";
import { CLOSURE_PATH, createStatusRead, mclMonthOptions } from "./status";

/**
 * Each month has its own read in `statuses`, and the card draws whichever belongs to `month`. A
 * late reply for another month therefore repaints the card without putting its figures there.
 */
export function createMonthClosure(director: Director): Part {
  const { host, reads } = director;
  const { dirbMonthClosure } = findElements({ dirbMonthClosure: "element" });
  const reopening = createCommand(host, { failure: "Ошибка", keyField: false });
  // These functions use variables declared further down, so the dialog may keep them but must not
  // call them while it is being created.
  const dialog = createClosureDialog(host, { isReadOnly, sent: mclLoad, choose });
  /** The months seen since the board was last read. */
  const statuses = new Map<string, Read<MonthClosureStatus>>();
  const isShown = () => director.shows("finance") && director.summary() !== null;
  let chosen = "";
  /** On the card: the last one that is over, until the person chooses another. */
  let month = "";

  /** Also an older one, where that has to be closed first. */
  function months(): string[] {
    // An older month reached through the "close first" button is added at the end, as otherwise
    // the picker would have no option for it.
    const offered = mclMonthOptions(host.city.businessDate());
    return !chosen || offered.includes(chosen) ? offered : [...offered, chosen];
  }

  // A status marked with `savedAt` makes the card read-only even for a person who may write.
  function isReadOnly(): boolean {
    return dirFinanceReadOnly(host.state, reads.data) || statuses.get(month)?.status.savedAt !== undefined;
  }

  function renderDirbMonthClosure(): void {
    if (!isShown()) return void patch(dirbMonthClosure, html``);
    const read = statuses.get(month);
    const { failure, hasData } = read?.status ?? {};
    // A quiet failure is hidden while there are data to show. Without data its message appears, as
    // it would for any other failure.
    const error = failure?.mode === "quiet" && hasData ? undefined : failure?.message;
    patch(
      dirbMonthClosure,
      closureCardHtml({ months: months(), month, status: read?.data, error, isReadOnly: isReadOnly() }),
    );
  }

  /** Closing or reopening one month changes what may be done with the others. */
  function forgetStatuses(kept?: string): void {
    // `delete` returns true, which lets `clear` run, and the entry is already gone by then.
    // Removing entries of a Map while walking over it is allowed.
    for (const [seen, read] of statuses) if (seen !== kept && statuses.delete(seen)) read.clear();
  }

  // A month already in `statuses` is only repainted. A new read is stored before it loads, so that
  // its repaints can find it.
  function showChosen(): void {
    // The page stays open over the turn of the month.
    month = chosen || (months()[0] ?? "");
    if (!isShown() || statuses.has(month)) return void renderDirbMonthClosure();
    const read = createStatusRead(host, month, renderDirbMonthClosure);
    statuses.set(month, read);
    void read.load();
    keepFinanceGround("director", "personal");
  }

  function choose(wanted: string): void {
    chosen = wanted;
    showChosen();
  }

  // Drops all reads, so the shown month is loaded afresh and the others when they are next chosen.
  function mclLoad(): void {
    forgetStatuses();
    showChosen();
  }

  async function mclReopen(): Promise<unknown> {
    const [asked, status, sameVisit] = [month, statuses.get(month)?.data, host.capture()];
    // Checked before the question, after it and after the reply: the same visit, the same month
    // and the right to write must all still hold.
    const isCurrent = () => sameVisit() && month === asked && !isReadOnly();
    if (!status || !isCurrent() || reopening.isSending()) return;
    const label = monthLabelRu(asked);
    const question = `Откатить закрытие «${label}»? Замок снимется: дни и расходы месяца снова можно будет править, отчёт останется в Документах. Ставки, доли и раздел между владельцами останутся прежними.`;
    if (!(await host.confirm(question, { danger: true, okLabel: "Откатить" }))) return;
    // The person agreed to roll back the status they saw. If it was read again meanwhile, the
    // object differs and nothing is sent.
    if (!isCurrent() || statuses.get(asked)?.data !== status) return;
    const outcome = await reopening.send({ path: `${CLOSURE_PATH}/reopen`, body: { month: asked } });
    if (outcome.kind !== "accepted") report(host, outcome);
    else if (isCurrent()) host.toast(`Закрытие «${label}» откатано`);
    else host.toast("Откат отправлен — контекст изменился, проверьте результат после обновления", "warn");
    // Runs after a failure too, since a rollback whose reply was lost may have been made. The
    // board is reloaded only after an accepted one.
    mclLoad();
    return outcome.kind === "accepted" && reads.loadDir(true);
  }

  // `month` changes only in `showChosen`, which also repaints, so the button acts on the month
  // that it names.
  bindActions(host, dirbMonthClosure, {
    click: {
      "mcl-close": () => !isReadOnly() && dialog.mclOpenDialog(month),
      "mcl-first": choose,
      "mcl-reopen": mclReopen,
      "mcl-retry": mclLoad,
    },
    change: { "mcl-month": (_value, picker) => choose(picker.value) },
  });
  // The shown month is refreshed in place and keeps its contents meanwhile; the others are dropped
  // and read when next chosen.
  reads.on("month", () => {
    forgetStatuses(month);
    void statuses.get(month)?.refresh();
  });

  return {
    views: ["finance"],
    paint() {
      // Without a summary the card is blank, so an open dialog and the old statuses must go before
      // `showChosen` paints.
      if (!director.summary()) {
        dialog.close();
        forgetStatuses();
      }
      showChosen();
    },
    // `chosen` is kept, so coming back shows the same month with a fresh read.
    leave: () => forgetStatuses(),
  };
}
