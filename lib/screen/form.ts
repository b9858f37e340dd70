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
import { endingOf } from "./answer";
import { onNextDeparture } from "./departures";
import { FILES_TAKEN, filesOnTheWay } from "./files/making";
import { type FollowedWrite, followWrite } from "./follow";
import {
  clearProblem,
  demandFinished,
  type Field,
  FieldProblem,
  type Fields,
  fieldsOf,
  isField,
  nameProblem,
  showProblem,
} from "./form-fields";
import { type Accepted, type Failed, isFailed, type Outcome, type Queued, report } from "./outcome";
import { createSharedFields, type Parts } from "./shared-fields";
import { type Change, changeIn, type Texts } from "./theirs";

const GONE = "Этой записи больше нет: коллега удалил или перенёс её. Твой текст остался здесь";

const CHOICE = "select, [type=checkbox], [type=radio], [type=file]";

export type FormHost = Pick<Host, "toast" | "signal">;

export interface Submission<Values> {
  values: Values;
  /** The form was reset or closed meanwhile and may hold another record: leave its fields alone. */
  isLate: boolean;
}

/** A record that a colleague has changed meanwhile. `show` makes the fields show it, and the next save stands on it. */
interface Present extends Change {
  show(): void;
}

export interface FormOptions<Values> {
  /** Throws what is missing. After each choice, press on a button or new photo it is asked whether that still holds. */
  read(fields: Fields): Values;
  /** May ask a question first; nothing means that the person thought better of it. */
  send(values: Values): Promise<Outcome | undefined>;
  /** The toast of an accepted write. A queued one has its own; `false` leaves both to `done`. */
  success?: string | false;
  done?(outcome: Accepted | Queued, submission: Submission<Values>): unknown;
  /** Runs before the failure is shown: to fetch a colleague's version after a conflict, say. */
  failed?(failure: Failed, submission: Submission<Values>): unknown;
  /**
   * After a conflict or a "not found", once `failed` is through: the record by now. What was typed stays, and a colleague's
   * values show beside it. Nothing when nobody else had a part in it, or nothing could be read.
   */
  present?(
    failure: Failed,
    submission: Submission<Values>,
  ): Present | "gone" | undefined | Promise<Present | "gone" | undefined>;
  /** What the form holds besides its fields, for `present`. */
  parts?: Parts;
  /** The name of the field that a failure is about. */
  blame?(failure: Failed): string | undefined;
  onSending?(isSending: boolean): void;
}

export interface Form {
  /** Answers whether the write went through. */
  submit(): Promise<boolean>;
  /** From the press to its end: while the write is prepared, and while it is under way. */
  isSending(): boolean;
  /** Of the first half, its end: the write has left, or there will be none. Nothing in the second half, and in between. */
  preparation(): Promise<void> | undefined;
  /** Whether a field differs from what it held at the last `begin` or successful send. */
  isDirty(): boolean;
  /** The fields were filled anew: no problem is shown, nothing is dirty, and a reply still to come is late. */
  begin(): void;
  /** What the fields hold now is not the person's input: a late read has filled them in. */
  markClean(): void;
  showProblem(message: string, fieldName?: string): void;
  /** As `present` does, for a refusal that comes later, such as a queued write's. Answers the field to look at first. */
  meet(present: Present): string;
  /** As `meet`, with the words of the refusal, also where the record is gone. */
  refuse(message: string, found?: Present | "gone"): void;
}

/** Of the form between two fillings. */
interface Turn {
  sending: boolean;
  ended: AbortController;
  preparation?: Promise<void>;
  endPreparation?(): void;
}

/** The text field over a date only repeats the date, a moment later. It counts by itself only while the date is half typed. */
function repeatsDate(field: Field): boolean {
  const date = field.matches(".rudate-edit") && field.previousElementSibling;
  return date instanceof HTMLInputElement && (date.value !== "" || field.value === "");
}

export function createForm<Values>(host: FormHost, element: HTMLFormElement, options: FormOptions<Values>): Form {
  const { signal } = host;
  const { parts } = options;
  const restored = (field: Field) => {
    field.dispatchEvent(new Event("input", { bubbles: true }));
    // Other fields may depend on a choice.
    if (field.matches(CHOICE)) field.dispatchEvent(new Event("change", { bubbles: true }));
  };
  const shared = createSharedFields(element, signal, { parts, restored });
  const newTurn = (): Turn => ({ sending: false, ended: new AbortController() });
  let turn = newTurn();
  let clean = "";
  /** True while the fields get a colleague's values: these `input` events don't clear the form's message. */
  let isMeeting = false;
  /** Of the message that `read` has thrown, while the form shows it. */
  let missing: { message: string } | undefined;
  markClean();

  function contents(): string {
    const fields = [...element.elements].filter(isField).filter((field) => !repeatsDate(field));
    return JSON.stringify(fields.map((field) => [field.value, field.matches(":checked")]));
  }

  function markClean(): void {
    clean = contents();
    shared.begin();
  }

  function meet({ show, ...change }: Present): string {
    const draw = () => {
      show();
      clean = contents();
    };
    isMeeting = true;
    const place = shared.meet(draw, change);
    isMeeting = false;
    return place;
  }

  /** The words that a refusal still needs beside the fields, and the field to look at first. */
  function met(message: string, present: Present): [string, string] {
    const place = meet(present);
    return [(place && present.inShort) || message, place];
  }

  /** Shows what a colleague has done. Answers what is to be said about it, and where: nowhere, if nobody else had a part in it. */
  async function faceColleague(
    failure: Failed,
    submission: Submission<Values>,
    own: object,
  ): Promise<[string, string?]> {
    const isOvertaken = failure.kind === "conflict" || failure.status === 404 || failure.status === 410;
    // If the record cannot be read, the person sees only the refusal, and the next save is refused in the same way.
    const read = async () => options.present?.(failure, submission);
    const present = isOvertaken && own === turn ? await read().catch(() => undefined) : undefined;
    if (present === "gone") return [GONE];
    if (!present || own !== turn) return [failure.message];
    return met(failure.message, { ...changeIn(failure.reply), ...present });
  }

  /** While the button is busy, the page keeps the fields from being changed (`shell/kit/held-forms.ts`). */
  function setBusy(isBusy: boolean): void {
    for (const button of element.elements) {
      if (button.matches("[type=submit]")) button.ariaBusy = isBusy ? "true" : null;
    }
  }

  function prepare(own: Turn): void {
    own.preparation = new Promise((resolve) => {
      own.endPreparation = () => {
        own.preparation = undefined;
        resolve();
      };
    });
  }

  function say(message: string, fieldName?: string): void {
    missing = undefined;
    showProblem(element, message, fieldName);
  }

  function clear(): void {
    missing = undefined;
    clearProblem(element);
  }

  function read(): Values {
    demandFinished(element);
    return options.read(fieldsOf(element));
  }

  /** Whoever types is at work on it. A choice or a photo need not have brought what was missing, or all of it. */
  function lookAgain(told = missing): void {
    if (!told || told !== missing) return;
    try {
      read();
      clear();
    } catch (error) {
      const message = errorMessage(error, "Ошибка");
      if (message === told.message) return;
      nameProblem(element, message, error instanceof FieldProblem ? error.fieldName : "");
      missing = { message };
    }
  }

  function setSending(sending: boolean): void {
    turn.sending = sending;
    if (sending) prepare(turn);
    else turn.endPreparation?.();
    setBusy(sending);
    options.onSending?.(sending);
  }

  function tell(own: object, message: string, fieldName?: string): void {
    if (own === turn) say(message, fieldName);
    if (own !== turn || !isRendered(element)) host.toast(message, "error");
  }

  /** For a form that stays open after a queued write: once the server has confirmed it, a colleague's values beside it go. */
  function awaitArrival(key: string, left: Texts): void {
    const hear = ({ state }: FollowedWrite) => state === "confirmed" && shared.settle(left, "accepted");
    followWrite(host, key, hear, AbortSignal.any([turn.ended.signal, signal]));
  }

  /** Keeps an open form from being changed until the server has answered the queued write, which mostly takes a moment. */
  async function holdUntilAnswered(key: string, own: object): Promise<void> {
    if (!navigator.onLine) return;
    setBusy(true);
    await endingOf(host, key);
    if (own === turn && !turn.sending) setBusy(false);
  }

  async function submit(isRepeat = false): Promise<boolean> {
    const own = turn;
    if (own.sending) return false;
    clear();
    const files = filesOnTheWay(element);
    if (files) {
      setSending(true);
      await files;
      // It was closed or filled anew meanwhile.
      if (own !== turn) return false;
      setSending(false);
    }
    let values: Values;
    let outcome: Outcome | undefined;
    const [sent, texts] = [contents(), shared.texts()];
    const release = () => own === turn && own.sending && setSending(false);
    try {
      values = read();
      setSending(true);
      const stopHearing = onNextDeparture(() => own.endPreparation?.());
      outcome = await options.send(values).finally(stopHearing);
    } catch (error) {
      const [message, isUnread] = [errorMessage(error, "Ошибка"), own === turn && !own.sending];
      release();
      tell(own, message, error instanceof FieldProblem ? error.fieldName : "");
      if (isUnread) missing = { message };
      return false;
    }
    // After a conflict the button stays busy until the colleague's values show: an earlier press would only be refused again.
    if (!outcome || !isFailed(outcome)) release();
    if (!outcome || outcome.kind === "ignored") return false;

    const submission = { values, isLate: own !== turn };
    if (own === turn) shared.settle(texts, outcome.kind);
    if (own === turn && outcome.kind === "queued") awaitArrival(outcome.key, texts);
    if (isFailed(outcome)) {
      let [message, place]: [string, string?] = [outcome.message];
      let isOwnDoing = false;
      try {
        await options.failed?.(outcome, submission);
        [message, place] = await faceColleague(outcome, submission, own);
      } finally {
        release();
        // The "colleague" was this form's own earlier save, whose answer was lost. So it is sent again, over that.
        isOwnDoing = !isRepeat && place === "" && shared.isOwn();
        if (!isOwnDoing) tell(own, message, options.blame?.(outcome) ?? place);
      }
      return isOwnDoing && submit(true);
    }
    if (own === turn) clean = sent;
    if (options.success !== false) report(host, outcome, options.success);
    const doing = options.done?.(outcome, submission);
    if (own === turn && outcome.kind === "queued" && contents() === sent) void holdUntilAnswered(outcome.key, own);
    await doing;
    return true;
  }

  function begin(): void {
    turn.ended.abort();
    turn.endPreparation?.();
    turn = newTurn();
    setSending(false);
    clear();
    markClean();
  }

  function refuse(message: string, found?: Present | "gone"): void {
    // The form took what it had sent for saved.
    if (!found || found === "gone") clean = "";
    const [said, place]: [string, string?] = found === "gone" ? [GONE] : found ? met(message, found) : [message];
    if (said || place) tell(turn, said, place);
  }

  function onSubmit(event: Event): void {
    event.preventDefault();
    void submit();
  }

  /** Once a choice has done its work. A new refusal is not asked about. */
  function lookAgainSoon(): void {
    const told = missing;
    if (told) setTimeout(() => lookAgain(told));
  }

  function onInput({ target }: Event): void {
    if (isMeeting) return;
    if (missing && target instanceof Element && target.matches(CHOICE)) lookAgainSoon();
    else clear();
  }

  function onPress({ target }: Event): void {
    if (target instanceof Element && target.closest("button")) lookAgainSoon();
  }

  element.addEventListener("submit", onSubmit, { signal });
  element.addEventListener("input", onInput, { signal });
  element.addEventListener("click", onPress, { signal, capture: true });
  (element.closest("dialog") ?? element).addEventListener(FILES_TAKEN, () => lookAgain(), { signal });

  return {
    submit: () => submit(),
    isSending: () => turn.sending,
    preparation: () => turn.preparation,
    isDirty: () => contents() !== clean,
    begin,
    markClean,
    showProblem: say,
    meet,
    refuse,
  };
}
