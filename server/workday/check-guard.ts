// Suspicious bot checks wait here, outside the money, until a manager decides.
import { Hono } from "hono";
import type { CheckGuardEvent } from "../../contracts/check-delivery";
import { asText } from "../../lib/parse";
import { readReason, readWhole } from "../ground/fields";
import { type Call, Refusal, readBody, type Scope } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { managedCity } from "../ground/rights";
import { type City, timestamp } from "../ground/world";
import { recordCheck } from "./checks";
import { dayOf } from "./days";

export interface GuardedCheck extends Omit<CheckGuardEvent, "canAct" | "availableActions"> {
  employeeId: string;
  /** Set by the action that takes the event off the list. */
  decision?: { action: string; reason: string };
}

function actionsFor({ canonicalCheckId }: GuardedCheck): string[] {
  return [...(canonicalCheckId ? ["ack"] : ["approve", "reject"]), "block", "unblock"];
}

function requestedEvent(call: Call, key: unknown): { city: City; event: GuardedCheck } {
  for (const city of call.var.world.cities) {
    const event = city.guardedChecks.find(({ eventKey }) => eventKey === key);
    if (event) return { city: managedCity(call, city.code), event };
  }
  throw new Refusal(404, "Событие не найдено");
}

function blockSender(city: City, { identity: sender }: GuardedCheck, until: string): void {
  for (const event of city.guardedChecks) {
    if (event.identity.kind === sender.kind && event.identity.value === sender.value) event.blockedUntil = until;
  }
}

function approve(call: Call, city: City, event: GuardedCheck): void {
  const sender = { employeeId: event.employeeId, fullName: event.employeeName || event.identityDisplay };
  const day = dayOf(city, event.businessDate);
  event.canonicalCheckId = recordCheck(call.var, day, sender, event.amount, event.channel).id;
}

export const checkGuardRoutes = new Hono<Scope>()
  .get("/check-guard/events", (call) => {
    const canAct = !call.var.account.rights.read_only_admin;
    const items = managedCity(call, call.req.query("city"))
      .guardedChecks.filter(({ decision }) => !decision)
      .map((event) => ({ ...event, amountRub: event.amount, canAct, availableActions: actionsFor(event) }));
    return call.json({ ok: true, items, summary: { attention: items.length } });
  })
  .post("/check-guard/action", async (call) => {
    const { world } = call.var;
    const body = await readBody(call);
    const { city, event } = requestedEvent(call, body.eventKey);
    const action = asText(body.action);
    const reply = { ok: true, committed: action === "approve" };
    if (event.decision?.action === action) return call.json(reply);
    if (event.decision) throw new Refusal(409, "По этому чеку уже принято решение");
    if (!actionsFor(event).includes(action)) throw new Refusal(422, "Это действие недоступно для события");
    const reason = readReason(body.reason, 1);

    if (action === "block") {
      const minutes = readWhole(body.blockMinutes ?? 15, "Срок блокировки", 1, 24 * 60);
      blockSender(city, event, timestamp(world.now() + minutes * 60_000));
    } else if (action === "unblock") {
      blockSender(city, event, "");
    } else {
      if (action === "approve") approve(call, city, event);
      event.decision = { action, reason };
    }
    raiseCursor(world, city);
    return call.json(reply);
  });
