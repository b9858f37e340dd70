/**
 * A form over one command: it reads the fields, is busy while it sends, and says what went wrong.
 *
 *   const form = createForm(host, elements.targetForm, {
 *     read: (fields) => ({ title: fields.text("title", "Укажи название"), amount: fields.money("amount") }),
 *     send: (body) => saveTarget.send({ path: "/api/targets", body }),
 *     success: "Цель сохранена",
 *     done: () => targets.reload(),
 *   });
 *
 * A failure leaves what was typed. One that comes when the form is out of sight, or filled anew, becomes a toast.
 */
import type { Host } from "../../contracts/host";
import { isRendered } from "../dom/dom";
import { errorMessage } from "../parse";
import {
  clearProblem,
  demandFinished,
  type Field,
  FieldProblem,
  type Fields,
  fieldsOf,
  isField,
  showProblem,
} from "./form-fields";
import { type Accepted, type Failed, isFailed, type Outcome, type Queued, report } from "./outcome";

export type FormHost = Pick<Host, "toast" | "signal">;

export interface Submission<Values> {
  values: Values;
  /** The form was reset or closed meanwhile and may hold another record: leave its fields alone. */
  isLate: boolean;
}

export interface FormOptions<Values> {
  read(fields: Fields): Values;
  /** May ask a question first; nothing means that the person thought better of it. */
  send(values: Values): Promise<Outcome | undefined>;
  /** The toast of an accepted write. A queued one has its own; `false` leaves both to `done`. */
  success?: string | false;
  done?(outcome: Accepted | Queued, submission: Submission<Values>): unknown;
  /** Runs before the failure is shown: to fetch a colleague's version after a conflict, say. */
  failed?(failure: Failed, submission: Submission<Values>): unknown;
  /** The name of the field that a failure is about. */
  blame?(failure: Failed): string | undefined;
  onSending?(isSending: boolean): void;
}

export interface Form {
  /** Answers whether the write went through. */
  submit(): Promise<boolean>;
  isSending(): boolean;
  /** Whether a field differs from what it held at the last `begin` or successful send. */
  isDirty(): boolean;
  /** The fields were filled anew: no problem is shown, nothing is dirty, and a reply still to come is late. */
  begin(): void;
  /** What the fields hold now is not the person's input: a late read has filled them in. */
  markClean(): void;
  showProblem(message: string, fieldName?: string): void;
}

/** The text over a date field comes a moment after it, and adds something only while the date is half typed. */
function repeatsDate(field: Field): boolean {
  const date = field.matches(".rudate-edit") && field.previousElementSibling;
  return date instanceof HTMLInputElement && (date.value !== "" || field.value === "");
}

export function createForm<Values>(host: FormHost, element: HTMLFormElement, options: FormOptions<Values>): Form {
  let turn = { sending: false };
  let clean = contents();

  function contents(): string {
    const fields = [...element.elements].filter(isField).filter((field) => !repeatsDate(field));
    return JSON.stringify(fields.map((field) => [field.value, field.matches(":checked")]));
  }

  function setSending(sending: boolean): void {
    turn.sending = sending;
    for (const button of element.elements) {
      if (button.matches("[type=submit]")) button.ariaBusy = sending ? "true" : null;
    }
    options.onSending?.(sending);
  }

  function tell(own: object, message: string, fieldName?: string): void {
    if (own === turn) showProblem(element, message, fieldName);
    if (own !== turn || !isRendered(element)) host.toast(message, "error");
  }

  async function submit(): Promise<boolean> {
    const own = turn;
    if (own.sending) return false;
    clearProblem(element);
    let values: Values;
    let outcome: Outcome | undefined;
    const sent = contents();
    try {
      demandFinished(element);
      values = options.read(fieldsOf(element));
      setSending(true);
      outcome = await options.send(values);
    } catch (error) {
      tell(own, errorMessage(error, "Ошибка"), error instanceof FieldProblem ? error.fieldName : "");
      return false;
    } finally {
      if (own === turn && own.sending) setSending(false);
    }
    if (!outcome || outcome.kind === "ignored") return false;

    const submission = { values, isLate: own !== turn };
    if (isFailed(outcome)) {
      try {
        await options.failed?.(outcome, submission);
      } finally {
        tell(own, outcome.message, options.blame?.(outcome));
      }
      return false;
    }
    if (own === turn) clean = sent;
    if (options.success !== false) report(host, outcome, options.success);
    await options.done?.(outcome, submission);
    return true;
  }

  function begin(): void {
    turn = { sending: false };
    setSending(false);
    clearProblem(element);
    clean = contents();
  }

  function onSubmit(event: Event): void {
    event.preventDefault();
    void submit();
  }

  const { signal } = host;
  element.addEventListener("submit", onSubmit, { signal });
  element.addEventListener("input", () => clearProblem(element), { signal });

  return {
    submit,
    isSending: () => turn.sending,
    isDirty: () => contents() !== clean,
    begin,
    markClean() {
      clean = contents();
    },
    showProblem: (message, fieldName) => showProblem(element, message, fieldName),
  };
}
