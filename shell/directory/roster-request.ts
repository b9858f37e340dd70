/*
 * Requests a city's employees and turns each failure into a `RosterError`, whose `status` and
 * `kind` tell the caller what went wrong.
 */
import type { Reply } from "../../contracts/reply";
import { readJsonSafe } from "../../lib/net/api";
import { asNumber, asRecord, errorMessage } from "../../lib/parse";
import { fetchScoped } from "../network/requests";

export class RosterError extends Error {
  /** Only on a denial: it may be shown while this holds. */
  rosterIsCurrent?: () => boolean;

  constructor(
    message: string,
    readonly status: number,
    readonly kind: "http" | "invalid" | "aborted" | "transport",
  ) {
    super(message || "Ошибка загрузки команды");
  }
}

function transportError(failure: unknown): RosterError {
  const { status, name } = asRecord(failure);
  // A thrown failure that carries a whole, nonzero status counts as an HTTP error; otherwise the
  // status is 0 and the name separates an abort from a transport failure.
  const code = Number.isInteger(status) ? asNumber(status) : 0;
  if (code) return new RosterError(errorMessage(failure), code, "http");
  return new RosterError(errorMessage(failure), 0, name === "AbortError" ? "aborted" : "transport");
}

/** A usable reply, or a `RosterError`. */
export async function requestRoster(city: string, directoryOnly: boolean): Promise<Reply> {
  const url = `/api/employees?city=${encodeURIComponent(city)}${directoryOnly ? "&projection=directory" : ""}`;
  let response: Response;
  try {
    response = await fetchScoped(url, { cache: "no-store" });
  } catch (failure) {
    throw transportError(failure);
  }
  const reply = await readJsonSafe(response);
  if (response.ok && reply.ok === true) return reply;
  // Status 200 without `ok: true` is "invalid", while 403 is "http"; the roster is cleared by the
  // status, 401 or 403.
  throw new RosterError(reply.error || "Ошибка", response.status, response.ok ? "invalid" : "http");
}
