/*
 * Reads expenses through whichever transport the caller passes and turns what comes back, or the
 * error, into a reply object.
 */
import type { ExpenseKind } from "../../contracts/expenses";
import type { Reply } from "../../contracts/reply";
import { errorMessage, isRecord } from "../parse";
import { type Transport, USUAL_LIMIT_MS, withQuery } from "./api";
import { takeText } from "./reply-text";
import { withinLimit, withRetries } from "./request";

const TRIES = 3;

/** A city's expenses of one kind: the whole book, or one page of it. Never rejects: a failure comes as `_error`. */
export async function fetchExpenses(
  transport: Transport,
  city: string,
  kind: ExpenseKind,
  stop?: AbortSignal,
  pageQuery: Record<string, string> = {},
  parse: (text: string) => unknown = JSON.parse,
): Promise<Reply> {
  // `pageQuery` is spread last, so a `city` or `kind` in it would replace the argument.
  const url = withQuery("/api/expenses", { city, kind, ...pageQuery });
  try {
    // One limit encloses the repeats and the reading of the text, so a repeat gets no fresh time.
    const text = await withinLimit(USUAL_LIMIT_MS, stop, async (signal) =>
      takeText(await withRetries(transport.request, url, { cache: "no-store", signal }, TRIES)),
    );
    // A text that `parse` throws on ends in the `catch` below.
    const reply = parse(text);
    return isRecord(reply) ? reply : { ok: false, error: "Некорректный ответ расходов" };
  } catch (error) {
    return { ok: false, items: [], total: 0, _error: errorMessage(error, "Некорректный ответ расходов") };
  }
}
