/**
 * For single fields that save themselves when they are left, and that a colleague may have filled meanwhile: then both
 * values are said, and either is one press away.
 *
 *   const seen = seenTexts(elements.steps, host.signal);
 *   change: { note: (id, field) => saveField(host, "note", { mine: field.value, seen: seen(field) }, (body) => save(id, body)) },
 */
import type { Host } from "../../contracts/host";
import { hasTypedSince, typeInto } from "../dom/hands";
import { differencesIn } from "../domain/differences";
import { asRecord, asText } from "../parse";
import { type Field, isField } from "./form-fields";
import { areHandsFree, handsAreFree } from "./free-hands";
import type { Outcome } from "./outcome";
import { type Change, changeIn } from "./theirs";

/** When a question was last closed without an answer. */
let leftOpenAt = 0;

const said = (text: string) => (text ? `«${text}»` : "пусто");

/**
 * Asks whose text stays: true for the person's own, false for the colleague's. Undefined if the question was closed without an
 * answer: then neither text may be lost. A row with a button keeps what is typed. A field that saves itself shows the
 * colleague's text, and `typeAgain` puts the typed one back into it.
 */
export async function wantsMine(
  host: Pick<Host, "confirm">,
  mine: string,
  theirs: string,
  { by }: Change = {},
  whose = "",
): Promise<boolean | undefined> {
  const texts = [differencesIn(theirs, mine), differencesIn(mine, theirs)].map(said);
  const question = `${by || "Коллега"}: ${texts[0]}. Записать вместо этого ${texts[1]}?${whose && ` ${whose}.`}`;
  let isDeclined = false;
  const declined = () => {
    isDeclined = true;
  };
  const isMine = await host.confirm(question, { okLabel: "Записать моё", cancelLabel: "Взять", declined });
  if (isMine || isDeclined) return isMine;
  leftOpenAt = performance.now();
  return undefined;
}

/**
 * Puts the person back into the field, with their text in it. Leaving the field saves the text, Escape takes the colleague's. Does
 * nothing if they have typed there since the question.
 */
export async function typeAgain(field: Field | null | undefined, text: string): Promise<void> {
  if (!field || field instanceof HTMLSelectElement) return;
  if (!areHandsFree()) await handsAreFree();
  if (hasTypedSince(field, leftOpenAt)) return;
  field.focus();
  if (field === document.activeElement) typeInto(field, text);
}

/**
 * What each field showed when the person came to it, or committed it last: a read may have brought another text since. Whoever
 * hears that a text was refused names the one before it as `next`: that is what the server still has.
 */
export function seenTexts(root: HTMLElement, signal: AbortSignal): (field: Field, next?: string) => string {
  const seen = new WeakMap<EventTarget, string>();
  const note = ({ target }: Event) => isField(target) && seen.set(target, target.value);
  root.addEventListener("focusin", note, { signal });
  return (field, next = field.value) => {
    const text = seen.get(field) ?? "";
    seen.set(field, next);
    return text;
  };
}

interface Versions<Values> {
  mine: Values;
  seen: Values;
  /** What the question is about, where the texts don't say it. */
  whose?: string;
}

type Send = (body: object) => Promise<Outcome>;

/**
 * For a row of several fields with one button. The server compares `before` and answers a conflict with its `current` values.
 * Fields that the person has not touched take these. For the others they are asked. Undefined if they took the colleague's
 * values, "ignored" if they gave no answer.
 */
export async function saveRow<Values extends object>(
  host: Pick<Host, "confirm">,
  { mine, seen, whose }: Versions<Values>,
  say: (values: Values) => string,
  send: Send,
): Promise<Outcome | undefined> {
  const outcome = await send({ ...mine, before: seen });
  if (outcome.kind !== "conflict" || outcome.reply.current === undefined) return outcome;
  const theirs: Values = { ...mine };
  const next: Values = { ...mine };
  let isDisputed = false;
  for (const name of Object.keys(mine) as (keyof Values)[]) {
    theirs[name] = asRecord(outcome.reply.current)[name as string] as Values[typeof name];
    const isTyped = mine[name] !== seen[name];
    if (!isTyped) next[name] = theirs[name];
    isDisputed ||= isTyped && theirs[name] !== seen[name];
  }
  const isMine = !isDisputed || (await wantsMine(host, say(next), say(theirs), changeIn(outcome.reply), whose));
  if (!isMine) return isMine === undefined ? { kind: "ignored" } : undefined;
  return saveRow(host, { mine: next, seen: theirs, whose }, say, send);
}

/** `saveRow` for one text. */
export function saveField(
  host: Pick<Host, "confirm">,
  name: string,
  { mine, seen, whose }: Versions<string>,
  send: Send,
) {
  const versions = { mine: { [name]: mine }, seen: { [name]: seen }, whose };
  return saveRow(host, versions, (values) => asText(values[name]), send);
}
