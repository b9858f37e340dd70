// The photographer corrects a check of their own within its minute. The server judges the minute.
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { warnOnFailure } from "../../../lib/async";
import { asNumber, asRecord, asText, errorMessage } from "../../../lib/parse";
import { askCorrectedAmount, beginCorrection, type Correction } from "../../../lib/screen/check-correction";
import { createCommand } from "../../../lib/screen/command";
import { tellDone, tellEnding } from "../../../lib/screen/ending";
import { type FollowedWrite, followWrites, isJustConfirmed } from "../../../lib/screen/follow";
import { type Failed, isFailed } from "../../../lib/screen/outcome";
import { OWNERS } from "../../../lib/settings";
import { fmtRub, refusesInPreview } from "../cabinet";
import { presentOwner } from "../writes/owner";
import { CHECKS_PATH, type DayChecksView } from "./day";
import type { CheckDialog, DialogUse } from "./dialog";
import { type CheckRow, withCorrection } from "./record";
import { forgetRefused, keepRefused, refusedCorrections, refusedText } from "./refused";

/**
 * The same value marks the offline entry and filters followWrites, so a queued correction comes
 * back to hear only while the two agree.
 */
const OPERATION = "check.own-edit";
const DIRECT_LIMIT_MS = 15_000;

/** The check as the person has seen it: a re-read must not move what the write expects. */
interface Editing {
  /**
   * check and begun are replaced together in meetsManager, so the amount compared and the
   * expectations sent come from one reading.
   */
  check: CheckRow;
  leaseCity: string;
  begun: Correction;
  use: DialogUse;
}

interface CorrectionParts {
  dialog: CheckDialog;
  day: DayChecksView;
  moneyChanged(): unknown;
}

/**
 * A 409 wins over the kind of failure. An unanswered write may still have gone through, so both of
 * its texts ask for a new list before another try.
 */
function failureText({ kind, status, message }: Failed): string {
  if (status === 409) return "Чек уже изменился. Обнови список и проверь новую сумму.";
  if (kind !== "unanswered") return message;
  return status
    ? "Результат правки неизвестен. Обнови список перед повтором."
    : "Результат правки не подтверждён. Обнови список перед повтором; автоматической пересылки нет.";
}

export function createCorrection(host: Host, { dialog, day, moneyChanged }: CorrectionParts) {
  const command = createCommand(host, { failure: "Правка не подтверждена", keyField: false, limitMs: DIRECT_LIMIT_MS });
  let editing: Editing | undefined;

  // editing is not cleared when the dialog closes, so a matching id alone would not prove that
  // this edit is still open.
  const isOnScreen = (id: string) => editing?.check.id === id && dialog.shows(editing.use);

  // Reached from a direct answer and from hear. The amount in the reply is preferred to the one
  // sent, and the dialog closes only if it still shows this very check.
  function confirmed(id: string, sentAmount: number, { key, reply }: { key: string; reply: Reply }): void {
    const { amount: recorded, _offlineCurrent } = asRecord(reply.check);
    const amount = asNumber(recorded, sentAmount);
    if (isOnScreen(id)) dialog.close();
    forgetRefused(id);
    day.amend((held) => withCorrection(held, { id, amount, _offlineCurrent }));
    tellDone(host, key, `Чек изменён на ${fmtRub(amount)}`);
    moneyChanged();
  }

  /** A manager has corrected or deleted the check. The form says what is there now, and the next press stands on that. */
  function meetsManager(): boolean {
    // True means that the form has just shown a message and the press must stop. Opened at 500
    // with 700 now in the list, the first press shows the error and adopts 700; the next finds 700
    // on both sides and goes on. For a deleted check nothing is adopted, so a further press stops
    // here again.
    const { checks } = day.held() ?? {};
    if (!checks || !editing || !dialog.shows(editing.use)) return false;
    const { id, amount } = editing.check;
    const present = checks.find((check) => check.id === id);
    if (present?.amount === amount && !present.voided) return false;
    if (present && !present.voided) {
      // Changed in place, because the dialog's submit closure holds this same object and reads it
      // anew at each press.
      editing.check = present;
      editing.begun = beginCorrection(id, present.amount);
      dialog.showError(
        `Чек тем временем исправили: теперь ${fmtRub(present.amount)}. Нужна другая сумма — сохрани ещё раз.`,
      );
    } else dialog.showError("Чек тем временем удалили. Править больше нечего.");
    return true;
  }

  async function readAnew(): Promise<void> {
    void moneyChanged();
    // Awaited, since meetsManager compares against what day.held() returns after the re-read.
    await day.refresh();
    meetsManager();
  }

  async function refused({ body, message, entry }: Extract<FollowedWrite, { state: "refused" }>): Promise<void> {
    // The expected amount is in hundredths and the new one is not: 150000 becomes 1500, while
    // amount is taken as it stands.
    const [id, before] = [asText(body.check_id), asNumber(body.expected_amount_minor) / 100];
    const correction = { id, before, amount: asNumber(body.amount), message };
    // Taken before the await below, during which the dialog may close or move to another check.
    const isSeen = isOnScreen(id);
    if (isSeen) dialog.showError(message);
    // An error in an open dialog does not count as seen while the page is hidden, so it is kept
    // for later as well.
    if (!isSeen || document.hidden) keepRefused(correction);
    const isTakenBack = await globalThis.TarkelPWA?.discardRejected(entry);
    if (isTakenBack && !isSeen) host.toast(refusedText(correction), "error");
    day.renderChecks();
    await readAnew();
  }

  function hear(write: FollowedWrite): void {
    if (write.state === "confirmed" && isJustConfirmed(write))
      confirmed(asText(write.body.check_id), asNumber(write.body.amount), write);
    if (write.state === "refused")
      warnOnFailure("[portal] a refused correction was not taken back", () => refused(write));
  }

  async function submitCheckEdit({ check, leaseCity: city, begun }: Editing, amount: number): Promise<void> {
    // Must precede the comparison below. If 500 became 700 meanwhile and the person enters 500,
    // comparing with the old row first would close the form as if nothing had changed.
    if (meetsManager()) return;
    if (amount === check.amount) return dialog.close();
    const change = `${fmtRub(check.amount)} → ${fmtRub(amount)}`;
    const readers = `Объяснение увидят руководитель, ${OWNERS.both}.`;
    const fields = await askCorrectedAmount(host, begun, amount, change, readers);
    if (!fields) return;
    const { id, _offlineCurrent: current } = check;
    // hear and refused read the check id and the amounts back out of this body, so its field names
    // must stay in step with them.
    const body = {
      ...fields,
      ...begun.expectations(),
      expected_employee_id: presentOwner()?.expected_employee_id,
      check_id: id,
    };
    const offline = { operation: OPERATION, city, current, entityKey: `own-check:${id}`, readPath: CHECKS_PATH };
    dialog.setBusy(true);
    const outcome = await command.send({
      method: "PATCH",
      path: `${CHECKS_PATH}/${encodeURIComponent(id)}`,
      body,
      offline: city && current ? { ...offline, title: "Правка своего чека" } : undefined,
    });
    if (!begun.isSameActor()) return;
    dialog.setBusy(false);
    if (isFailed(outcome)) {
      host.toast(failureText(outcome), "error");
      await readAnew();
    }
    if (outcome.kind === "accepted") confirmed(id, amount, outcome);
    if (outcome.kind === "queued") {
      const waits = "Правка сохранена на устройстве — ожидает подтверждения сервера. Окно правки проверит сервер";
      // The dialog stays open until the answer. An idle button would look as if the press had met nothing.
      dialog.showWaiting(true);
      await tellEnding(host, outcome.key, { waits });
      dialog.showWaiting(dialog.isBusy());
    }
  }

  function openEditCheck(id: string): void {
    const held = day.held();
    const check = held?.checks.find((listed) => listed.id === id);
    if (!held || !check || refusesInPreview(host)) return;
    // The list repaints a little after the limit: a row with 1000 ms left waits 1250 ms. A press
    // can land in between, and the exact moment of expiry already counts as too late.
    if (check.editableUntil <= Date.now()) {
      host.toast("Время правки чека истекло", "warn");
      return void day.renderChecks();
    }
    const use: DialogUse = {
      mode: "edit",
      amount: check.amount,
      submit: (amount) => submitCheckEdit(opened, amount).catch((error) => host.toast(errorMessage(error), "error")),
    };
    const opened: Editing = { check, leaseCity: held.leaseCity, begun: beginCorrection(id, check.amount), use };
    // One edit is tracked at a time. Opening another check makes isOnScreen false for the earlier
    // one, whose later outcome then leaves this dialog alone.
    editing = opened;
    dialog.open(use);
  }

  // submitCheckEdit does not call confirmed for a queued correction; its outcome arrives through
  // here.
  followWrites(host, { operation: OPERATION }, (writes) => writes.forEach(hear));

  return {
    openEditCheck,
    /** After a start: the page may have gone before anybody looked at it. */
    tellRefused(): void {
      const texts = refusedCorrections().map(refusedText);
      if (texts.length) host.toast(texts.join("\n"), "error");
    },
    noteRead(id: string): void {
      // Forgotten before the repaint, because renderChecks reads the refused corrections afresh.
      forgetRefused(id);
      day.renderChecks();
    },
  };
}
