/**
 * Two people on one record: what each field shows once it is known that a colleague was faster. Neither of the two values
 * is lost: theirs stands under one's own with «Взять», and a field that nobody has touched here follows the server. From
 * then on the next save stands on what the server holds, for it has been shown.
 *
 * Forms do this by `present` (`form.ts`), what is drawn from a read by `drafts.ts`, other cards by `shared-fields.ts`.
 */
import type { Html } from "../../contracts/html";
import type { OutboxEntry } from "../../contracts/outbox";
import type { Reply } from "../../contracts/reply";
import { type HtmlValue, html, typed } from "../dom/html";
import { type Marks, marksHtml } from "../dom/marks";
import { differences, SHORT } from "../domain/differences";
import { brWhen } from "../domain/moments";
import { withoutBlanks } from "../domain/money";
import { asRecord, asText } from "../parse";
import "./theirs.css";

/** A record as the texts of its fields, by their names. */
export type Texts = Readonly<Record<string, string>>;

/** Who has changed the record and when, where the server says so. `at` is its timestamp. */
export interface Change {
  by?: string;
  at?: string;
  /** What is typed comes from another time, and nobody knows over which values. */
  isUnseen?: boolean;
  /** The refusal's words without the values, for a form whose fields show them. */
  inShort?: string;
}

/** As a refusal names them. */
export function changeIn({ changedBy, changedAt, inShort }: Reply): Change {
  return { by: asText(changedBy), at: asText(changedAt), inShort: asText(inShort) };
}

interface Refused {
  message: string;
  entry: OutboxEntry;
}

/** A refused write's words where another place shows what a colleague has changed. */
export function refusalInShort({ message, entry }: Refused): string {
  return changeIn(asRecord(entry.conflict)).inShort || message;
}

/** The words of a refusal for a caption in its form, which shows a colleague's values only once it has read the record again. */
export function refusalIn(form: Element, write: Refused): string {
  return form.querySelector("[data-theirs]") ? refusalInShort(write) : write.message;
}

interface Known {
  typed: string;
  /** The server's value that the person has last seen. */
  shown: string | undefined;
  /** What they have sent without an answer: it may have arrived, and is no colleague's then. */
  sent?: readonly string[];
}

export interface Verdict {
  /** What the field shows, and the next save sends. */
  value: string;
  /** What a colleague has stored, to stand beside it. */
  theirs?: string;
  /** The field has followed a colleague's change. */
  isNews?: true;
}

const numberIn = (text: string) => (text ? Number(withoutBlanks(text).replace(",", ".")) : Number.NaN);

/** «8 000» is 8000. */
export function isSameText(one: string, other: string): boolean {
  return one.trim() === other.trim() || numberIn(one) === numberIn(other);
}

/** Some servers keep whole units only. */
export function isStoredAs(sent: string, now: string): boolean {
  return isSameText(sent, now) || Math.round(numberIn(sent)) === numberIn(now);
}

export function judgeField({ typed, shown, sent = [] }: Known, now: string): Verdict {
  if (isSameText(typed, now)) return { value: now };
  if (sent.some((text) => isStoredAs(text, now))) return { value: typed };
  if (typed === shown) return { value: now, isNews: true };
  return now === shown ? { value: typed } : { value: typed, theirs: now };
}

export function authorHtml({ by, at, isUnseen }: Change): Html {
  if (isUnseen) return html`<span>Сейчас</span>`;
  const when = brWhen(at);
  return html`${by ? typed(by) : html`<span>Коллега</span>`}${when && html`, <span>${when}</span>`}`;
}

/** What `now` says otherwise than `before`, and struck out what it says no more. A short text is said whole. */
export function differencesHtml(now: string, before: string): HtmlValue {
  if (now.length <= SHORT) return now && typed(now);
  return differences(before, now).map(({ text, only }) =>
    only === "before" ? html`<del>${typed(text)}</del>` : typed(text),
  );
}

/** For the line under the field. `take` marks «Взять». */
export function theirsHtml(value: HtmlValue, change: Change = {}, take?: Marks): Html {
  return html`<span>${authorHtml(change)}:</span> <b>${value || "—"}</b><button class="btn btn-quiet btn-sm" type="button"${marksHtml(take)}>Взять</button>`;
}

/** The field holds their value already. */
export function newsHtml(change: Change = {}): Html {
  return change.by
    ? html`<span>Изменено:</span> <span>${authorHtml(change)}</span>`
    : html`<span>Изменено коллегой</span>`;
}
