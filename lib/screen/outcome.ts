/** What became of a write. */
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import type { Answer } from "../net/api";
import { tellEnding } from "./ending";

export interface Accepted {
  kind: "accepted";
  key: string;
  reply: Reply;
  /** No answer came, and the list of records has this one: its id, which is all that `reply` says. */
  found?: string;
}

/** Safe on the device, not yet on the server. `followWrite` tells how it ends. */
export interface Queued {
  kind: "queued";
  key: string;
  /** Of all writes, where one press has made several. */
  keys?: readonly string[];
}

export interface Failed {
  /** "unanswered" may have been applied: the same write sent again carries the same key. */
  kind: "conflict" | "refused" | "unanswered";
  key: string;
  /** For the person: the server's own words where it gave any. */
  message: string;
  /** 0 when no response came. */
  status: number;
  code: string;
  reply: Reply;
}

/** A second press while the same write was under way. The first press gets the outcome. */
export interface Ignored {
  kind: "ignored";
}

export type Outcome = Accepted | Queued | Failed | Ignored;

export interface OutcomeTexts {
  /** For a refusal that brings no text. */
  failure: string;
  /** In place of the transport's own words when no readable answer came. */
  unanswered?: string;
}

const TRY_LATER = [408, 425, 429];

export function isFailed(outcome: Outcome): outcome is Failed {
  return "message" in outcome;
}

/** Only a proof counts as success, and only a 4xx that is no "try later" as a refusal. */
export function judgeAnswer(
  { response, reply }: Answer,
  key: string,
  texts: OutcomeTexts,
  proves = (reply: Reply) => reply.ok === true,
): Accepted | Failed {
  const { status } = response;
  if (response.ok && !reply.receiptUnknown && proves(reply)) return { kind: "accepted", key, reply };
  const facts = { key, status, reply, code: reply.code ?? reply.errorCode ?? "" };
  if (reply.receiptUnknown || status < 400 || status >= 500 || TRY_LATER.includes(status)) {
    const ownWords = reply.receiptUnknown ? undefined : reply.error;
    return { kind: "unanswered", message: ownWords || texts.unanswered || reply.error || texts.failure, ...facts };
  }
  const kind = status === 409 || reply.conflict ? "conflict" : "refused";
  return { kind, message: reply.error || texts.failure, ...facts };
}

/** Says the outcome in a toast, and answers whether the write went through: to the server or into the queue. */
export function report(
  host: Pick<Host, "toast" | "signal">,
  outcome: Outcome,
  success?: string,
  waits = "Сохранено на устройстве — ждёт подтверждения сервера",
): outcome is Accepted | Queued {
  if (isFailed(outcome)) host.toast(outcome.message, "error");
  else if (outcome.kind === "queued") void tellEnding(host, outcome.keys ?? outcome.key, { done: success, waits });
  else if (outcome.kind === "accepted" && success) host.toast(success, "success");
  return outcome.kind === "accepted" || outcome.kind === "queued";
}

/** What is refused on the device, before anything was sent. */
export function refusal(message: string): Failed {
  return { kind: "refused", key: "", message, status: 0, code: "", reply: {} };
}
