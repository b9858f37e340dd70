// Two people may have the same receipt before them, and what was rejected or deleted may have been entered anew. The server then
// refuses the write and names the equal records, until the person has been asked about them.
import type { ConfirmOptions } from "../../contracts/dialogs";
import type { Host } from "../../contracts/host";
import { brWhen } from "../domain/moments";
import { asRecords, asText } from "../parse";
import { handsAreFree } from "./free-hands";
import { isFailed, type Outcome } from "./outcome";

export interface EqualRecord {
  by?: unknown;
  at?: unknown;
  about?: unknown;
  isOther?: unknown;
}

/** For the question: « (Марья Ёлкина, 12:40: «Такси»)», or nothing where nobody is named. */
export function equalRecordNote({ by, at, about }: EqualRecord): string {
  if (!by) return "";
  const words = about ? `: «${asText(about)}»` : "";
  return ` (${asText(by)}, ${brWhen(asText(at))}${words})`;
}

/** «Такой же расход уже записан (…).» Where only the sum is the same, it says no more. */
export function equalExpenseText(equal: EqualRecord): string {
  const note = equalRecordNote(equal);
  return equal.isOther ? `Такая же сумма уже записана${note}.` : `Такой же расход уже записан${note}.`;
}

interface Question extends ConfirmOptions {
  /** About the latest. */
  textFor(equal: EqualRecord): string;
}

/** Sends again once the person means theirs to stand beside the equal ones, whose ids are `beside`. */
export async function sendBeside(
  host: Host,
  question: Question,
  send: (beside: readonly string[]) => Promise<Outcome>,
  beside: readonly string[] = [],
): Promise<Outcome> {
  const outcome = await send(beside);
  const equal = isFailed(outcome) ? asRecords(outcome.reply.twins) : [];
  const [latest] = equal;
  if (!latest) return outcome;
  const { textFor, ...labels } = question;
  await handsAreFree();
  if (!(await host.confirm(textFor(latest), labels))) return { kind: "ignored" };
  return sendBeside(host, question, send, [...beside, ...equal.map(({ id }) => asText(id))]);
}
