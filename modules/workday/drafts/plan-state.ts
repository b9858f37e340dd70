// Where the city's plan of the day stands on its way from the field to the server. Only decisions: plan-autosave.ts acts on them.
import { parseMoney } from "../../../lib/domain/money";
import { isSameAmount } from "../row-codec/compare";
import { amountText } from "../row-codec/read-row";
import { SAVE_PAUSE_MS } from "../writes";

interface PlanCommand {
  key: string;
  amount: number;
}

export interface Plan {
  /**
   * - `confirmed`: the server holds it, and a read may bring a newer one
   * - `recovered`: an older version's draft shows it; neither sent nor replaced until somebody edits it
   * - `typed`: still has to leave
   * - `sending`: a write is on its way; what has been typed since leaves after it
   * - `queued`: the newest of the plan's commands in the outbox holds it
   * - `refused` by the server, or in `conflict` with a colleague's: waits for the operator
   */
  stage: "confirmed" | "recovered" | "typed" | "sending" | "queued" | "refused" | "conflict";
  text: string;
  typedAt?: number;
  /** Why the server does not have it yet. */
  trouble?: string;
  /** Tries in vain, here or from the outbox. */
  failures: number;

  /** What this operator last knew the server to hold, and the day's revision then: it takes no write over a later plan. */
  base: number;
  revision?: number;
  /** Sent since. Each can still land, late and unanswered, until the server's plan has changed. */
  sent: readonly number[];
  /** Also while something newer is on its way behind it. */
  command?: PlanCommand;
}

/** The server's plan, by its answer or by a read. */
interface Held {
  amount: number;
  revision?: number;
}

/** What became of a command in the outbox. */
export type CommandEvent =
  /** It waits there: for the server, or with a trouble for a person. */
  | { kind: "waits"; failures: number; trouble?: string }
  | ({ kind: "delivered" } & PlanCommand & Held)
  | { kind: "removed" };

export type PlanEvent =
  | CommandEvent
  | { kind: "typed"; at: number }
  | { kind: "leaves"; amount: number }
  | ({ kind: "saved" } & Held)
  | { kind: "queued"; command: PlanCommand }
  /** Without a trouble the next read tells why. */
  | { kind: "failed"; text: string; trouble?: string; isFinal?: boolean }
  | ({ kind: "read"; isWritable: boolean } & Held)
  /** What the same person has typed in another tab is no colleague's plan. */
  | { kind: "otherTab"; plan: Plan };

export const NO_PLAN: Plan = { stage: "confirmed", text: "", failures: 0, base: 0, sent: [] };

export const isUnconfirmed = ({ stage }: Plan) => stage !== "confirmed" && stage !== "recovered";
export const mustLeave = ({ stage }: Plan) => stage === "typed" || stage === "refused";

/** The server does not hold it, and no write is on its way. */
export function waiting(plan: Plan): Plan {
  const isQueued = plan.command !== undefined && isSameAmount(plan.text, plan.command.amount);
  return { ...plan, stage: isQueued ? "queued" : "typed", trouble: undefined };
}

function basedOn(plan: Plan, { amount, revision = plan.revision }: Held): Plan {
  return { ...plan, base: amount, revision, sent: amount === plan.base ? plan.sent : [] };
}

/** It was refused, and cannot land any more. Of an earlier try that was never answered this says nothing. */
function withoutLast(plan: Plan, amount: number): Plan {
  const last = plan.sent.lastIndexOf(amount);
  return { ...plan, sent: plan.sent.filter((_, index) => index !== last) };
}

function confirmedBy(plan: Plan, held: Held): Plan {
  const text = isSameAmount(plan.text, held.amount) ? plan.text : amountText(held.amount);
  const { base, revision, sent } = basedOn(plan, held);
  return { ...NO_PLAN, text, base, revision, sent };
}

function accepted(plan: Plan, held: Held): Plan {
  return isSameAmount(plan.text, held.amount) ? confirmedBy(plan, held) : waiting(basedOn(plan, held));
}

function afterRead(plan: Plan, held: Held): Plan {
  const { stage, base, sent } = plan;
  if (stage === "confirmed" && !sent.includes(held.amount)) return confirmedBy(plan, held);
  // It may be the doing of what is on its way, whose end will tell.
  if (stage === "sending" || plan.command) return plan;
  if (isSameAmount(plan.text, held.amount)) return confirmedBy(plan, held);
  const read = basedOn(plan, held);
  // One's own late write is not simply undone: a colleague who entered the same on purpose looks no different.
  const isNews = stage === "confirmed" || (stage !== "recovered" && ![0, base, ...sent].includes(held.amount));
  return isNews ? { ...read, stage: "conflict", trouble: undefined } : read;
}

export function next(plan: Plan, event: PlanEvent): Plan {
  const isSending = plan.stage === "sending";
  const unlessSending = (news: Plan) => (isSending ? news : waiting(news));
  switch (event.kind) {
    case "typed": {
      const news = { ...plan, typedAt: event.at, trouble: undefined, failures: 0 };
      // Whoever is only typing on has not read of the colleague's plan yet.
      if (plan.stage === "conflict" && event.at - (plan.typedAt ?? 0) < SAVE_PAUSE_MS) return news;
      // Behind the older draft nobody has seen the server's plan.
      return unlessSending(plan.stage === "recovered" ? { ...news, base: 0, revision: 0 } : news);
    }
    case "leaves":
      return { ...plan, stage: "sending", sent: [...plan.sent, event.amount] };
    case "saved":
      return isSending ? accepted(plan, event) : plan;
    case "queued":
      return isSending ? waiting({ ...plan, command: event.command, failures: 0 }) : plan;
    case "failed": {
      const { text, trouble, isFinal } = event;
      if (!isSending && !mustLeave(plan)) return plan;
      const rest = isSending && isFinal ? withoutLast(plan, parseMoney(text)) : plan;
      // Of what has been typed since it says nothing.
      if (text !== plan.text || !trouble) return waiting(rest);
      return { ...rest, stage: isFinal ? "refused" : "typed", trouble, failures: plan.failures + 1 };
    }
    case "read":
      return event.isWritable || plan.stage === "recovered" ? afterRead(plan, event) : confirmedBy(plan, event);
    case "otherTab": {
      const { text, base, sent } = event.plan;
      // A confirmed one simply follows the server.
      if (!isUnconfirmed(plan)) return plan;
      return { ...plan, sent: [...new Set([...plan.sent, parseMoney(text), base, ...sent])] };
    }
    case "waits":
      return plan.stage === "queued" ? { ...plan, trouble: event.trouble, failures: event.failures } : plan;
    case "delivered": {
      if (event.key !== plan.command?.key) return basedOn(plan, event);
      const rest = { ...plan, command: undefined };
      if (isSending) return basedOn(rest, event);
      // Another tab may have typed a later plan into the same command.
      return plan.stage === "queued" ? confirmedBy(rest, event) : accepted(rest, event);
    }
    case "removed": {
      const rest = plan.command ? withoutLast(plan, plan.command.amount) : plan;
      return unlessSending({ ...rest, command: undefined });
    }
  }
}
