// The dialog in which an administrator enters a check for a photographer. It needs the server's answer: no queue.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { WorkdayRow } from "../../../contracts/workday";
import { paintText } from "../../../lib/dom/paint";
import { dayAndMonth } from "../../../lib/domain/calendar";
import { knownCheckText } from "../../../lib/domain/checks";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { showsOneDay } from "../../../lib/domain/workday-row";
import { withQuery } from "../../../lib/net/api";
import { errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { fingerprintOf } from "../../../lib/screen/intent-keys";
import { createModal, type Modal } from "../../../lib/screen/modal";
import { currencySign } from "../../../lib/screen/money-field";
import { type Accepted, isFailed } from "../../../lib/screen/outcome";
import { foundText, type Listed, says } from "../../../lib/screen/unheard";
import { closedDayWords } from "../closing/closed-day";
import type { WorkdayContext } from "../context";
import { formatMoney } from "../writes";
import {
  type CheckForm,
  clearInvalidMarks,
  eligibleRows,
  findCheckForm,
  offerShifts,
  refuseField,
  showAvailability,
  showHint,
  showOutcome,
  showsOutcome,
} from "./form";

export const MANUAL_CHECK_BUTTON = "[data-workday-manual-check-open]";

/** How long the same check is taken for a repeat of an unanswered one rather than for a second sale. */
const KEY_LIFETIME_MS = 300_000;

const FAILURE = "Чек не сохранился";

interface ManualCheck {
  city: string;
  date: string;
  employee_id: string;
  shift_id: string;
  amount: number;
}

export function createManualChecks(context: WorkdayContext) {
  // A phone may end the page before the person has pressed again.
  const command = createCommand(
    { transport: context.server, state: context.state },
    {
      failure: FAILURE,
      keyField: "client_key",
      keyHeaders: ["Idempotency-Key"],
      keepAs: "tarkel:manual-check",
      keepOnDevice: true,
      keyLifeMs: KEY_LIFETIME_MS,
    },
  );
  let submission: { ownsForm: StillCurrent } | undefined;
  let modal: Modal | undefined;
  /** The city and day for which it was open last. A sum that was left in it is in that city's money. */
  let openedFor = "";

  function isBusy(): boolean {
    return submission?.ownsForm() ?? false;
  }

  function obstacle(isDayKnown: boolean): string {
    const { state } = context;
    if (!isDayKnown) return "Не удалось загрузить рабочий день";
    if (state.dayClosedPersisted) return closedDayWords(state, "Сначала открой смену");
    return eligibleRows(state.rows).size ? "" : "Сначала добавь и сохрани выход сотрудника";
  }

  /** The button can come before the shifts. A press then counts once they are there. */
  async function openManualCheck(): Promise<void> {
    const { state, host, elements, parts } = context;
    const read = parts.merge.captureWorkdayReadContext();
    const isDayKnown = eligibleRows(state.rows).size > 0 || (await parts.merge.untilDayIsKnown());
    if (!read.current()) return;
    const refusal = obstacle(isDayKnown);
    if (refusal) return host.toast(refusal, "warn");
    renderManualCheck(true);
    modal?.open();
    const view = findCheckForm(elements);
    const scope = context.currentWorkdayScope();
    if (view && scope !== openedFor) view.amount.value = "";
    openedFor = scope;
    (view?.choice.value ? view.amount : view?.choice)?.focus();
  }

  function listen(view: CheckForm): Modal {
    const { dialog, form } = view;
    const forgetOutcome = () => {
      clearInvalidMarks(view);
      if (showsOutcome(view)) showHint(view, "ready");
    };
    form.addEventListener("submit", (event) => {
      event.preventDefault();
      submitManualCheck().catch((error) => context.host.toast(errorMessage(error), "error"));
    });
    form.addEventListener("input", forgetOutcome);
    return createModal(context.host, dialog, {
      isLocked: isBusy,
      closed() {
        forgetOutcome();
        document.querySelector<HTMLElement>(`${MANUAL_CHECK_BUTTON}:not([aria-disabled="true"])`)?.focus();
      },
    });
  }

  function renderManualCheck(isOpening = false): void {
    const { state, elements, host } = context;
    const view = findCheckForm(elements);
    if (!view) return;
    modal ??= listen(view);
    if (!isBusy()) submission = undefined;

    const shifts = eligibleRows(state.rows);
    const usable = !state.dayClosedPersisted && shifts.size > 0;
    // To sort names takes the browser's tables, for which no first frame waits.
    if (isOpening || view.dialog.open) offerShifts(view, shifts);
    showAvailability(view, usable, isBusy());
    const isToday = state.date === host.city.businessDate();
    paintText(elements.workdayManualCheckDay, isToday ? "Чеки за день" : `Чеки за ${dayAndMonth(state.date)}`);
    paintText(elements.workdayManualCheckUnit, currencySign(host.city.currency(), host.city.locale()));
    if (isBusy()) showHint(view, "loading");
    else if (state.dayClosedPersisted)
      showOutcome(view, "locked", closedDayWords(state, "День закрыт. Чтобы внести новый чек, сначала открой смену."));
    else if (!usable) showHint(view, "empty");
    else if (!showsOutcome(view)) showHint(view, "ready");
    // On a day that a colleague has closed it stays: a form that vanishes looks like a check that was taken.
    if (context.currentWorkdayScope() !== openedFor || !showsOneDay(state)) void modal.dismiss();
  }

  /** A late answer must not touch a form that now belongs to another day, city or person. */
  function captureForm(): StillCurrent {
    const routeRender = context.captureRouteRender();
    const isStillTheirs = context.captureWriteOwner();
    return () => routeRender.current() && isStillTheirs() && showsOneDay(context.state) && context.canWriteWorkday();
  }

  /** Throws unless the server holds the check. The key lives on then, so a repeat cannot record it twice. */
  async function sendCheck(check: ManualCheck): Promise<Accepted> {
    const { city, date, employee_id: employeeId, shift_id: shiftId, amount } = check;
    const { _workdayChecksReadStatus: read, _dayChecksData } = context.state;
    const listed: Listed = {
      path: withQuery("/api/checks", { city, date }),
      shown: read?.status === "ready" ? _dayChecksData : undefined,
      // Where a check does not name its shift, its photographer tells.
      isSame: (item) => says(item, { amount, ...(item.shiftId ? { shiftId } : { employeeId }) }) && !item.voided,
    };
    // Another check that gets through meanwhile does not make the repeat of this one a second sale.
    const outcome = await command.send({
      path: "/api/checks/manual",
      body: check,
      about: fingerprintOf(check),
      listed,
    });
    if (outcome.kind === "accepted") return outcome;
    throw new Error(isFailed(outcome) ? outcome.message : FAILURE);
  }

  async function showNewTotals(ownsForm: StillCurrent): Promise<void> {
    try {
      await context.parts.merge.mergeServerShifts(true);
      if (ownsForm()) await context.parts.checks.loadCityChecks({ live: true });
    } catch {
      if (ownsForm()) context.host.toast("Чек сохранён. Итоги обновятся автоматически.", "warn");
    }
  }

  async function record(view: CheckForm, row: WorkdayRow, check: ManualCheck): Promise<boolean> {
    const { host } = context;
    const own = { ownsForm: captureForm() };
    if (!own.ownsForm()) return false;
    const ownsForm = () => submission === own && own.ownsForm();
    const typed = view.amount.value;
    // By the time of the answer another city's currency may be the current one.
    const money = formatMoney(host, check.amount);
    submission = own;
    renderManualCheck();
    try {
      const outcome = await sendCheck(check);
      // Also in a form that has changed hands: left standing, either would go into the next check, which is somebody else's.
      if ((!submission || submission === own) && view.amount.value === typed)
        view.amount.value = view.choice.value = "";
      if (!ownsForm()) return true;
      showOutcome(view, "success", `Готово: ${money} добавлено сотруднику ${row.employee}.`);
      modal?.close();
      if (outcome.reply.dedup) host.toast(knownCheckText(money), "warn");
      else host.toast(foundText(outcome, `Чек ${money} добавлен: ${row.employee}`), "success");
    } catch (error) {
      const message = errorMessage(error, FAILURE);
      if (!ownsForm()) {
        // The form is closed or another day's, and nothing there would remind of the sale.
        host.toast(`Чек ${money} · ${row.employee}: ${message}`, "error");
        return false;
      }
      showOutcome(view, "error", message);
      host.toast(message, "error");
      return false;
    } finally {
      if (submission === own) submission = undefined;
      renderManualCheck();
    }
    await showNewTotals(own.ownsForm);
    return true;
  }

  /** True when the server accepted the check. Rejects only when the person may not write. */
  async function submitManualCheck(): Promise<boolean> {
    const { state, host } = context;
    context.demandWriteRight();
    const view = findCheckForm(context.elements);
    if (!view || isBusy()) return false;
    const shiftId = view.choice.value;
    const row = eligibleRows(state.rows).get(shiftId);
    const amount = isMoneyText(view.amount.value) ? parseMoney(view.amount.value) : 0;
    clearInvalidMarks(view);
    if (state.dayClosedPersisted)
      showOutcome(view, "error", closedDayWords(state, "День закрыт. Сначала открой смену."));
    else if (!row) refuseField(view, view.choice, "Выбери сотрудника из текущего рабочего дня.");
    else if (amount <= 0) refuseField(view, view.amount, "Укажи сумму чека больше нуля.");
    else {
      const day = { city: host.city.code(), date: state.date };
      return record(view, row, { ...day, employee_id: row.employee_id.trim(), shift_id: shiftId, amount });
    }
    return false;
  }

  return { openManualCheck, renderManualCheck, submitManualCheck };
}
