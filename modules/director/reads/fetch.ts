import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import { type Answer, exchange, type Transport } from "../../../lib/net/api";
import { asksForRepeat } from "../../../lib/net/read-boundary";
import { withinLimit } from "../../../lib/net/request";

/** The first read of a large network goes over half a year of all its cities. */
const READ_TIMEOUT_MS = 30_000;

export interface FetchOptions {
  timeoutMs?: number;
  signal?: AbortSignal;
  canContinue?: StillCurrent;
  /** Asks once more when the server says that a write came between its figures. */
  retryFinancialRead?: boolean;
}

class RefusedRead extends Error {
  readonly status: number;

  constructor({ response, reply }: Answer) {
    super(reply.error || `Ошибка (${response.status})`);
    this.status = response.status;
  }
}

function isDeniedStatus(status: number): boolean {
  return status === 401 || status === 403;
}

export function isDenial(error: unknown): boolean {
  return error instanceof RefusedRead && isDeniedStatus(error.status);
}

/** A reply with `ok`, or a rejection in the person's words. The limit covers the repeat too. */
export async function fetchDirJson(transport: Transport, path: string, options: FetchOptions = {}): Promise<Reply> {
  const { timeoutMs = READ_TIMEOUT_MS, signal, canContinue = () => true, retryFinancialRead = false } = options;
  const cancelled = () => new DOMException("Загрузка отменена", "AbortError");

  async function attempt(limited: AbortSignal, mayRepeat: boolean): Promise<Reply> {
    if (limited.aborted || !canContinue()) throw cancelled();
    const answer = await exchange(transport, path, { cache: "no-store", signal: limited }, timeoutMs);
    // A withdrawn right matters even when nobody waits for this reply any more.
    if (isDeniedStatus(answer.response.status)) throw new RefusedRead(answer);
    if (limited.aborted || !canContinue()) throw cancelled();
    if (answer.response.ok && answer.reply.ok === true) return answer.reply;
    if (mayRepeat && asksForRepeat(answer)) return attempt(limited, false);
    throw new RefusedRead(answer);
  }

  try {
    return await withinLimit(timeoutMs, signal, (limited) => attempt(limited, retryFinancialRead));
  } catch (error) {
    if (error instanceof DOMException && error.name === "TimeoutError") throw new Error(`Таймаут загрузки (${path})`);
    throw signal?.aborted ? cancelled() : error;
  }
}
