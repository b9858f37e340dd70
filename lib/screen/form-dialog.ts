/**
 * A dialog around one form: `createForm` and `createModal` together, for one record at a time.
 *
 *   const dialog = createFormDialog(host, elements.payoutDialog, {
 *     fill: (row: PayrollRow) => paint(elements.payoutFields, html`<label class="field">
 *       <span class="field-label">Сумма</span><input class="input" name="amount" value="${row.due}"></label>`),
 *     read: (fields, row) => ({ employee: row.id, amount: fields.money("amount", { zero: "Укажи сумму" }) }),
 *     send: (body) => pay.send({ path: "/api/payroll/payouts", body }),
 *     success: "Выплата записана",
 *     done: () => payroll.reload(),
 *   });
 *   dialog.open(row);
 *
 *   <dialog id="payoutDialog" class="dialog" aria-labelledby="payoutTitle">
 *     <form class="dialog-body" data-requires-write="shown" novalidate>
 *       <div class="dialog-head">
 *         <h2 id="payoutTitle" class="title">Выплата</h2>
 *         <button class="btn btn-quiet btn-icon" type="button" aria-label="Закрыть" data-dialog-dismiss><i data-icon="x"></i></button>
 *       </div>
 *       <div id="payoutFields" class="stack"></div>
 *       <div class="actions"><button class="btn btn-main" type="submit">Выплатить</button></div>
 *     </form>
 *   </dialog>
 *
 * Where it adds records, `pay` is made with `isOneRecord`, and `failed` reads the list again after a conflict: what was
 * taken for lost may have arrived.
 *
 * It stays open while it sends, closes when the write went through, and asks before typed input is thrown away: by the
 * person, by another address or by a reload.
 */
import { createForm, type Form, type FormHost, type FormOptions } from "./form";
import type { Fields } from "./form-fields";
import { isAsking } from "./kept-dialogs";
import { keepTexts } from "./kept-texts";
import { createModal, type Modal, type ModalHost, type ModalOptions } from "./modal";
import type { Accepted, Failed, Outcome, Queued } from "./outcome";
import type { Change } from "./theirs";

const RECALLED = "Вернулся текст, который не был сохранён. Проверь остальные поля";

/** The record as a colleague has left it: `fill` shows it, and the next save is about it. */
export interface PresentSubject<Subject> extends Change {
  subject: Subject;
}

interface RefusedSave<Subject> extends Change {
  before: Subject;
  /** Writes what was typed into the fields. */
  type(): void;
  now: Subject;
}

type Found<Subject> = PresentSubject<Subject> | "gone" | undefined;

export interface FormDialogOptions<Subject, Values>
  extends Omit<FormOptions<Values>, "read" | "send" | "present">,
    Omit<ModalOptions, "isLocked" | "isDirty" | "mayClose"> {
  /** Writes the record into the form, which was reset before. */
  fill?(subject: Subject): void;
  read(fields: Fields, subject: Subject): Values;
  send(values: Values, subject: Subject): Promise<Outcome | undefined>;
  /** As in `createForm`. */
  present?(failure: Failed, subject: Subject): Found<Subject> | Promise<Found<Subject>>;
  /** False: typed input is thrown away without a question. A function names what the fields do not show. */
  guard?: false | (() => boolean);
  /** While true, the device keeps what is typed, and nothing is asked. */
  isKept?(): boolean;
  /**
   * Names the record whose typed texts outlive a page that a phone ends; nothing for one that keeps them itself. Where a
   * late read fills the fields, call `markClean` after it.
   */
  keptAs?(subject: Subject): string | undefined;
  /** The person may close it while it sends; a failure then comes as a toast. */
  closesWhileSending?: boolean;
  /** True keeps it open after that outcome: until a queued write's receipt, or for the next entry. */
  staysOpen?(outcome: Accepted | Queued): boolean;
  /** It closes after a refusal with nothing left in it but what the server holds: the refused write is over, too. */
  settled?(subject: Subject): void;
}

export interface FormDialog<Subject> extends Omit<Modal, "open">, Omit<Form, "meet" | "refuse"> {
  /** False while it is held by a write. */
  open(subject: Subject): boolean;
  /** The open dialog shows another version of its record, and what was typed is gone. */
  refill(subject: Subject): void;
  /** The same beside what is typed, as `present` does: for a queued write that is refused, say. */
  meet(present: PresentSubject<Subject>): string;
  /** The same with the words of the refusal, also where the record is gone. */
  refuse(message: string, found?: PresentSubject<Subject> | "gone"): void;
  /** A save that was refused after the form had closed: its text comes back over what it stood on, and meets the record. */
  resume(save: RefusedSave<Subject>): void;
  /** The server has taken what was sent: it closes, unless something was typed since. Answers whether it did. */
  finish(): boolean;
  /** The record got its id or a new baseline; what is typed stays. */
  adopt(subject: Subject): void;
  /** The record that it is open for. */
  readonly subject: Subject | undefined;
}

export function createFormDialog<Subject = void, Values = unknown>(
  host: FormHost & ModalHost,
  dialog: HTMLDialogElement,
  options: FormDialogOptions<Subject, Values>,
): FormDialog<Subject> {
  const element = dialog.querySelector("form");
  if (!element) throw new Error(`The dialog #${dialog.id} has no form`);
  const { guard } = options;
  const typed = keepTexts(element, host.signal);
  let sent = typed.texts();
  let shown: { subject: Subject } | undefined;
  /** A colleague's values stand beside what was typed, and nothing was saved since. */
  let isFaced = false;

  function subject(): Subject {
    if (!shown) throw new Error(`The dialog #${dialog.id} was submitted while closed`);
    return shown.subject;
  }

  const form = createForm<Values>(host, element, {
    ...options,
    read: (fields) => options.read(fields, subject()),
    send(values) {
      sent = typed.texts();
      return options.send(values, subject());
    },
    async present(failure) {
      const asked = shown;
      const found = asked && (await options.present?.(failure, asked.subject));
      return found && found !== "gone" ? shownIn(found) : found;
    },
    done(outcome, submission) {
      isFaced = false;
      if (!submission.isLate && !options.staysOpen?.(outcome)) modal.close();
      else if (!submission.isLate) typed.settle(sent);
      return options.done?.(outcome, submission);
    },
  });

  /** While the write waits for an answer nothing has left yet: closing the form would lose what is typed. */
  const isLeaving = () => form.isSending() && !isAsking();
  const isChanged = () => form.isDirty() || (guard ? guard() : false);
  const isLocked = () => isLeaving() && !options.closesWhileSending;
  const modal = createModal(host, dialog, {
    ...options,
    isLocked,
    isDirty: () => guard !== false && !isLeaving() && !options.isKept?.() && isChanged(),
    closed() {
      if (shown && isFaced && !isChanged()) options.settled?.(shown.subject);
      shown = undefined;
      form.begin();
      typed.end();
      options.closed?.();
    },
  });

  const fill = (next: Subject) => {
    shown = { subject: next };
    element.reset();
    options.fill?.(next);
    form.markClean();
  };

  function shownIn({ subject, ...change }: PresentSubject<Subject>) {
    const show = () => {
      fill(subject);
      typed.settle(typed.texts());
      isFaced = true;
    };
    return { show, ...change };
  }

  function record(): string | undefined {
    const name = shown && options.keptAs?.(shown.subject);
    return name && `${dialog.id}:${name}`;
  }

  /** The fields show the record: what was typed over it when the page was lost comes back. */
  async function recall(): Promise<void> {
    if (await typed.begin(record())) host.toast(RECALLED, "info");
  }

  return {
    ...form,
    ...modal,
    markClean() {
      form.markClean();
      void recall();
    },
    get subject() {
      return shown?.subject;
    },
    open(next) {
      if (isLocked()) return false;
      isFaced = false;
      fill(next);
      form.begin();
      modal.open();
      void recall();
      return true;
    },
    refill: (next) => shown && fill(next),
    meet: (present) => (shown ? form.meet(shownIn(present)) : ""),
    refuse: (message, found) => form.refuse(message, found && found !== "gone" ? shownIn(found) : found),
    resume({ before, type, now, ...change }) {
      fill(before);
      type();
      form.meet(shownIn({ subject: now, ...change }));
      host.toast(RECALLED, "info");
    },
    finish() {
      if (!shown || isChanged()) return false;
      modal.close();
      return true;
    },
    adopt(next) {
      shown &&= { subject: next };
      typed.rename(record());
    },
  };
}
