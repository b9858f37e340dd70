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
import { warnOnFailure } from "../async";
import { WORK_DONE } from "../dom/hold-place";
import { AT_ONCE_MS } from "../net/waited-writes";
import { answerTo } from "./answer";
import { writeKeyOf } from "./follow";
import { createForm, type Form, type FormHost, type FormOptions, type Submission } from "./form";
import type { Fields } from "./form-fields";
import { isAsking } from "./kept-dialogs";
import { keepTexts, type Texts } from "./kept-texts";
import { createModal, type Modal, type ModalHost, type ModalOptions } from "./modal";
import type { Accepted, Failed, Outcome, Queued } from "./outcome";
import { replaceRefused } from "./refused-writes";
import type { Change } from "./theirs";

const RECALLED = "Вернулся текст, который не был сохранён. Проверь остальные поля";

/** The record as a colleague has left it: `fill` shows it, and the next save is about it. */
export interface PresentSubject<Subject> extends Change {
  subject: Subject;
  /** Of the refused writes that the form shows again, where an earlier opening has made them. */
  key?: string | readonly string[];
}

interface RefusedSave<Subject> extends Change {
  /** As in `PresentSubject`. Without it the write stays in the queue. */
  key?: string | readonly string[];
  before: Subject;
  /** Writes what was typed into the fields. */
  type(): void;
  now: Subject;
}

type Found<Subject> = PresentSubject<Subject> | "gone" | undefined;

export interface FormDialogOptions<Subject, Values>
  extends Omit<FormOptions<Values>, "read" | "send" | "done" | "present">,
    Omit<ModalOptions, "isLocked" | "isDirty" | "mayClose"> {
  /** Writes the record into the form, which was reset before. */
  fill?(subject: Subject): void;
  read(fields: Fields, subject: Subject): Values;
  send(values: Values, subject: Subject): Promise<Outcome | undefined>;
  /** As in `createForm`. Unless it stays open, the dialog is closed by then. */
  done?(outcome: Accepted | Queued, submission: Submission<Values>, subject: Subject): unknown;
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
  /** Such texts are back in the fields. */
  recalled?(): unknown;
  /** The person may close it while it sends; a failure then comes as a toast. */
  closesWhileSending?: boolean;
  /** True keeps it open after that outcome: until a queued write's receipt, or for the next entry. */
  staysOpen?(outcome: Accepted | Queued): boolean;
  /**
   * Whether a save through the outbox adds a record. The form then waits a moment for the server's answer, and closes also
   * without one: the record is on the device, and what is typed next is another.
   */
  adds?(subject: Subject): boolean;
}

/** What one press has sent, and of what the form was. */
interface Save<Subject, Values> {
  values: Values;
  subject: Subject;
  isNew: boolean;
  texts: Texts;
}

export interface FormDialog<Subject> extends Omit<Modal, "open">, Omit<Form, "meet" | "refuse"> {
  /** False while it is held by a write. */
  open(subject: Subject): boolean;
  /** The open dialog shows another version of its record, and what was typed is gone. */
  refill(subject: Subject): void;
  /** Shows the record beside what is typed, as `present` does: for a queued write that is refused, say. */
  meet(present: PresentSubject<Subject>): string;
  /** As `meet`, with the words of the refusal, also where the record is gone. No words where the dialog says them elsewhere. */
  refuse(message: string, found?: PresentSubject<Subject> | "gone"): void;
  /** A save that was refused after the form had closed: its text comes back over what it stood on, and meets the record. */
  resume(save: RefusedSave<Subject>): void;
  /** The server has taken what was sent: it closes, unless something was typed since. Answers whether it did. */
  finish(): boolean;
  /** The record got its id or a new baseline; what is typed stays. */
  adopt(subject: Subject): void;
  /** Whether a page that is gone has left texts, by the name of `keptAs`, which come back when it is opened. */
  hasLeft(name: string): Promise<boolean>;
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
  let shown: { subject: Subject } | undefined;
  /** The keys of the queued writes whose values stand in the form. */
  const queued = new Set<string>();
  /** The person has been told that a save was refused, and has saved nothing since. */
  let isRefused = false;

  function subject(): Subject {
    if (!shown) throw new Error(`The dialog #${dialog.id} was submitted while closed`);
    return shown.subject;
  }

  const form = createForm<Save<Subject, Values>>(host, element, {
    ...options,
    read(fields) {
      const about = subject();
      const values = options.read(fields, about);
      return { values, subject: about, isNew: options.adds?.(about) === true, texts: typed.texts() };
    },
    async send({ values, subject, isNew }) {
      const outcome = await options.send(values, subject);
      return isNew && outcome ? answerTo(host, outcome, AT_ONCE_MS) : outcome;
    },
    failed: (failure, { values: { values }, isLate }) => options.failed?.(failure, { values, isLate }),
    async present(failure) {
      const asked = shown;
      const found = asked && (await options.present?.(failure, asked.subject));
      return found && found !== "gone" ? shownIn(found) : found;
    },
    done(outcome, { values: { values, subject, isNew, texts }, isLate }) {
      if (!isLate) {
        // The person has seen them, and this save decides all that they say.
        if (isRefused) dropQueued();
        isRefused = false;
        for (const key of outcome.kind === "queued" ? (outcome.keys ?? [outcome.key]) : []) queued.add(key);
      }
      const staysOpen = !isNew && options.staysOpen?.(outcome);
      if (!isLate && !staysOpen) modal.close();
      else if (!isLate) typed.settle(texts);
      return options.done?.(outcome, { values, isLate }, subject);
    },
  });

  /** While the write waits for an answer nothing has left yet: closing the form would lose what is typed. */
  const isLeaving = () => form.isSending() && !isAsking();
  const isChanged = () => form.isDirty() || (guard ? guard() : false);
  const wouldAsk = () => guard !== false && isChanged();
  const isLocked = () => isLeaving() && !options.closesWhileSending;
  /** Whoever asks a question hears the answer first: then there may be nothing to send. */
  const preparation = () => (isLocked() ? form.preparation() : undefined);
  const modal = createModal(host, dialog, {
    ...options,
    isLocked,
    preparation,
    isDirty: () => !isLeaving() && !options.isKept?.() && wouldAsk(),
    closed() {
      // The person has taken what the server holds, or given up what was typed.
      if (isRefused && queued.size && (!wouldAsk() || dialog.returnValue !== WORK_DONE)) dropQueued();
      shown = undefined;
      form.begin();
      typed.end();
      options.closed?.();
    },
  });

  function dropQueued(): void {
    const keys = new Set(queued);
    warnOnFailure("[forms] a refused write stays in the queue", () =>
      replaceRefused(({ body }) => keys.has(writeKeyOf(body))),
    );
  }

  const fill = (next: Subject) => {
    shown = { subject: next };
    element.reset();
    options.fill?.(next);
    form.markClean();
  };

  function shownIn({ subject, key, ...change }: PresentSubject<Subject>) {
    const show = () => {
      fill(subject);
      typed.settle(typed.texts());
      isRefused = true;
      for (const each of [key ?? []].flat()) queued.add(each);
    };
    return { show, ...change };
  }

  const recordOf = (name: string) => `${dialog.id}:${name}`;

  function record(): string | undefined {
    const name = shown && options.keptAs?.(shown.subject);
    return name && recordOf(name);
  }

  /** The fields show the record: what was typed over it when the page was lost comes back. */
  async function recall(): Promise<void> {
    if (!(await typed.begin(record()))) return;
    host.toast(RECALLED, "info");
    options.recalled?.();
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
      isRefused = false;
      queued.clear();
      fill(next);
      form.begin();
      modal.open();
      void recall();
      return true;
    },
    refill: (next) => shown && fill(next),
    meet: (present) => (shown ? form.meet(shownIn(present)) : ""),
    refuse(message, found) {
      isRefused = true;
      form.refuse(message, found && found !== "gone" ? shownIn(found) : found);
    },
    resume({ before, type, now, ...present }) {
      fill(before);
      type();
      form.meet(shownIn({ subject: now, ...present }));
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
    hasLeft: (name) => typed.hasLeft(recordOf(name)),
  };
}
