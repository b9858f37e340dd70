/**
 * For single fields that save themselves when they are left, and that a colleague may have filled meanwhile: then both
 * values are said, and either is one press away.
 *
 *   const seen = seenTexts(elements.steps, host.signal);
 *   change: { note: (id, field) => saveField(host, "note", { mine: field.value, seen: seen(field) }, (body) => save(id, body)) },
 */
import type { Host } from "../../contracts/host";
import { asRecord, asText } from "../parse";
import { type Field, isField } from "./form-fields";
import type { Outcome } from "./outcome";
import { type Change, changeIn } from "./theirs";

const said = (text: string) => (text ? `«${text}»` : "пусто");

/** False takes the colleague's. */
export function wantsMine(
  host: Pick<Host, "confirm">,
  mine: string,
  theirs: string,
  { by }: Change = {},
): Promise<boolean> {
  const question = `${by || "Коллега"}: ${said(theirs)}. Записать вместо этого ${said(mine)}?`;
  return host.confirm(question, { okLabel: "Записать моё", cancelLabel: "Взять" });
}

/** What each field showed when the person came to it, or committed it last: a read may have brought another text since. */
export function seenTexts(root: HTMLElement, signal: AbortSignal): (field: Field) => string {
  const seen = new WeakMap<EventTarget, string>();
  const note = ({ target }: Event) => isField(target) && seen.set(target, target.value);
  root.addEventListener("focusin", note, { signal });
  return (field) => {
    const text = seen.get(field) ?? "";
    seen.set(field, field.value);
    return text;
  };
}

/** The server compares `before` and answers a conflict with `current`. Nothing when the person took the colleague's. */
export async function saveField(
  host: Pick<Host, "confirm">,
  name: string,
  { mine, seen }: { mine: string; seen: string },
  send: (body: object) => Promise<Outcome>,
): Promise<Outcome | undefined> {
  const outcome = await send({ [name]: mine, before: { [name]: seen } });
  if (outcome.kind !== "conflict" || outcome.reply.current === undefined) return outcome;
  const theirs = asText(asRecord(outcome.reply.current)[name]);
  const isMine = await wantsMine(host, mine, theirs, changeIn(outcome.reply));
  return isMine ? saveField(host, name, { mine, seen: theirs }, send) : undefined;
}
