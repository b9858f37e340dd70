import type { Reply } from "../../../contracts/reply";
import { asRecord, withTextIds } from "../../../lib/parse";

/** Whether the reply has the members that its views walk through. */
function holds<Data>(reply: unknown, members: readonly (keyof Data & string)[]): reply is Data {
  const record = asRecord(reply);
  return members.every((name) => typeof record[name] === "object" && record[name] !== null);
}

/** A read's `parse` and `failure`. `readParts` reads the members that its views need whole. */
export function replyOf<Data>(
  failure: string,
  members: readonly (keyof Data & string)[],
  readParts?: (reply: Reply) => Partial<Data>,
) {
  function parse(sent: Reply): Data {
    const reply = withTextIds(sent);
    if (holds<Data>(reply, members)) return { ...reply, ...readParts?.(sent) };
    throw new Error(failure);
  }
  return { parse, failure };
}

/** Nothing for a reply that never came or that its `parse` refuses. */
export function readable<Data>({ parse }: { parse(reply: Reply): Data }, reply: unknown): Data | undefined {
  try {
    return parse(asRecord(reply));
  } catch {
    return undefined;
  }
}
