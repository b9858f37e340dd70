import type { Reply } from "../../../contracts/reply";
import { asRecord } from "../../../lib/parse";

/** Whether the reply has the members that its views walk through. */
export function holds<Data>(reply: unknown, members: readonly (keyof Data & string)[]): reply is Data {
  const record = asRecord(reply);
  return members.every((name) => typeof record[name] === "object" && record[name] !== null);
}

/** A read's `parse` and `failure`. */
export function replyOf<Data>(failure: string, members: readonly (keyof Data & string)[]) {
  function parse(reply: Reply): Data {
    if (holds<Data>(reply, members)) return reply;
    throw new Error(failure);
  }
  return { parse, failure };
}
