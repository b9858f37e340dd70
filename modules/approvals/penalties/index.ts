// The view «Штрафы»: what cities were charged for days that they did not close in time, and the cancelling of a case.

import type { UnclosedPenaltyCase } from "../../../contracts/approvals";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isMonthIso, withPeriodEnd } from "../../../lib/domain/calendar";
import { cityTimezoneByCode } from "../../../lib/domain/city";
import { dottedDate } from "../../../lib/domain/dates";
import { SHORTEST_REASON } from "../../../lib/domain/reasons";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { createRead } from "../../../lib/screen/read";
import type { Approvals, View } from "../context";
import { type Option, paintFilters } from "../filter-fields";
import { canManagePenalties, canViewPenalties } from "../rights";
import { type PenaltyFilter, penaltiesAddress, USUAL_FILTER, validateApprovalPenaltyData } from "./reply";
import { filtersHtml, ledgerHtml, metricsHtml, pagesHtml, penaltyMoney, periodNoteHtml, STATUSES } from "./view";

export function createPenaltiesView({ host, repaint }: Approvals): View {
  const elements = findElements({
    approvalsPage: "element",
    approvalsPenaltyMetrics: "element",
    approvalsPenaltyFilters: "element",
    approvalsPenaltyNotice: "element",
    approvalsPenaltyLedger: "element",
    approvalsPenaltyPages: "element",
    approvalsPenaltyNote: "element",
    approvalPenaltyCancelDialog: "dialog",
    approvalPenaltyCancelSummary: "element",
  });
  // The one record of what the journal shows. The address, the check of the reply and the fields
  // all read it, so it is replaced as a whole and never changed in place.
  let filter = USUAL_FILTER;

  const penalties = createRead(host, {
    // Asked anew for each reading, so a right that was withdrawn meanwhile leaves no address to
    // read from.
    url: () => (canViewPenalties(host) ? penaltiesAddress(filter) : undefined),
    // The reply is compared with the filter that asked for it, page size included, and one that
    // does not fit is refused by throwing.
    parse: (reply) => validateApprovalPenaltyData(reply, filter),
    onNews: repaint,
    notice: () => elements.approvalsPenaltyNotice,
    skeletonLines: 4,
    failure: "Журнал не обновлён",
  });
  const cancel = createCommand(host, { failure: "Не удалось отменить штраф" });
  // Looks the case up in the ledger held now, instead of relying on the button or on the item the
  // dialog was opened with. It yields a case only if the server allows cancelling, it is not
  // cancelled yet and the person manages penalties.
  const cancellable = (id: string) =>
    penalties.data?.ledger.find(
      (item) => item.id === id && item.canCancel && !item.cancelled && canManagePenalties(host),
    );

  // The dialog takes a case through four steps: it shows the case, checks the reason, sends the
  // command and reloads the journal. The id travels from the opened case to the request.
  const dialog = createFormDialog(host, elements.approvalPenaltyCancelDialog, {
    fill(item: UnclosedPenaltyCase) {
      const line = html`${typed(item.cityTitle)} · ${dottedDate(item.sourceDate)} · <b>${penaltyMoney(item)}</b>`;
      patch(elements.approvalPenaltyCancelSummary, line);
    },
    read(fields, { id }) {
      const reason = fields.text("reason");
      // The ledger may have been read again while the dialog stood open, so the case is checked
      // once more before sending. The reason comes second, as it does not matter for a case that
      // cannot be cancelled.
      if (!cancellable(id)) fields.refuse("Этот штраф уже нельзя отменить. Обнови журнал.");
      if (reason.length < SHORTEST_REASON) fields.refuse("Напиши причину отмены — минимум 3 символа.", "reason");
      return { id, reason };
    },
    send: (body) => cancel.send({ path: "/api/system/unclosed-penalty-cancel", body, about: body.id }),
    // The repaint waits until the running code has finished, so the ledger is drawn with the
    // command's state after that and not from the middle of its start.
    onSending: () => queueMicrotask(repaint),
    success: "Штраф отменён: обратная проводка создана",
    // Rows, totals and pages all change with a cancellation, so the whole journal is read again
    // instead of striking out one row.
    done: () => penalties.reload(),
  });

  function noteHtml() {
    const { data, status } = penalties;
    // A quiet failure does not replace the note while data is held, because the shown totals still
    // belong to their last good reading. Without data any failure is told.
    if (status.failure && (!data || status.failure.mode !== "quiet"))
      return html`${`Итоги недоступны: ${status.failure.message}`}`;
    return data && status.loading !== "load" ? periodNoteHtml(data) : html`Обновляем подтверждённые итоги…`;
  }

  function paint(): void {
    const { data, status } = penalties;
    const isReading = status.loading === "load";
    // The totals are trusted unless a full load is running or has failed. A quiet refresh, even a
    // failed one, leaves them standing.
    const isConfirmed = !isReading && status.failure?.mode !== "load";
    // The cities named in the reply come first, and the person's own list fills in before the
    // first reply or when the reply names none.
    const offered = data?.cities.length ? data.cities : host.state.cities;
    const cities = offered.map(({ code, title }): Option => [code, title || code]);
    const context = {
      timezoneOf: (city: string) => cityTimezoneByCode(host.state.cities, city),
      mayCancel: canManagePenalties(host),
      isCancelling: cancel.isSending,
    };
    // Unconfirmed totals are withheld while the ledger below keeps its old rows: sums of the
    // former filter would look like an answer to the new one.
    patch(elements.approvalsPenaltyMetrics, metricsHtml(isConfirmed ? data?.summary : undefined));
    paintFilters(elements.approvalsPenaltyFilters, filtersHtml(filter, cities));
    patch(elements.approvalsPenaltyLedger, html`${data && ledgerHtml(data, context)}`);
    patch(elements.approvalsPenaltyPages, html`${data && pagesHtml(data, isReading)}`);
    patch(elements.approvalsPenaltyNote, noteHtml());
  }

  // The filter has to be set before the reload, since both the address and the check of the reply
  // read it.
  function show(next: PenaltyFilter): Promise<boolean> {
    filter = next;
    return penalties.reload();
  }

  // Goes back to the first page. At offset 100 of 137 cases, a city with 40 cases would otherwise
  // show an empty page. The reset lies after the change, so a change cannot bring its own offset.
  const narrow = (change: Partial<PenaltyFilter>) => show({ ...filter, ...change, offset: 0 });

  // Paging keeps the filter and moves the offset alone, while the fields go through narrow. An
  // unknown status falls back to the active cases. A cleared month is passed on, but a half-typed
  // one is ignored: a year reported as 0002 does not start with 20.
  bindActions(host, elements.approvalsPage, {
    click: {
      "approval-penalty-refresh": () => penalties.reload(),
      "approval-penalty-reset": () => show(USUAL_FILTER),
      "penalty-page": (offset) => show({ ...filter, offset: Number(offset) }),
      "approval-penalty-cancel"(id) {
        // The button may belong to a row drawn before the latest reading, so the dialog opens only
        // if the case can still be cancelled.
        const item = cancellable(id);
        if (item) dialog.open(item);
      },
    },
    change: {
      "penalty-city": (_, { value }) => narrow({ city: value }),
      "penalty-status": (_, { value }) =>
        narrow({ status: STATUSES.find(([status]) => status === value)?.[0] ?? "active" }),
      // The field reports every digit of a year that is being typed.
      "penalty-month": (_, { value }) =>
        (!value || (isMonthIso(value) && value.startsWith("20"))) && narrow({ month: value }),
      "penalty-from": (_, { value }) => narrow(withPeriodEnd(filter, "from", value)),
      "penalty-to": (_, { value }) => narrow(withPeriodEnd(filter, "to", value)),
    },
  });

  // Closing the dialog on leaving keeps a cancellation form from staying open over another view.
  return { paint, load: penalties.reload, refresh: penalties.refresh, leave: dialog.close };
}
