// Suspicious bot checks wait here, outside the money, until a manager decides.
import { NOBODYS_CHECK } from "../../lib/domain/check-delivery";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { readReason, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { cityRecords, findInCities } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { type Author, type City, cardOfPerson, timestamp } from "../ground/world";
import { recordCheck } from "./checks";
import { dayOf, momentOfEvent } from "./days";
import type { GuardedCheck } from "./records";
import { seedGuardedChecks } from "./seed/incidents";

export const guardedChecksOf = cityRecords("workday.guardedChecks", seedGuardedChecks);

/** What the attention board lists. */
export function undecidedChecks(city: City): GuardedCheck[] {
  return guardedChecksOf(city).filter(({ decision }) => !decision);
}

const guardTrail = auditTrail<{ city: City; event: GuardedCheck }>({
  entity: "check_guard",
  right: isManagement,
  describe: ({ city, event }) => ({
    id: event.eventKey,
    city,
    fields: {
      amountMinor: event.amount * 100,
      employeeName: event.employeeName || event.identityDisplay,
      decision: event.decision?.action ?? "",
      blockedUntil: event.blockedUntil,
      check_id: event.canonicalCheckId,
    },
    target: { route: "today", businessDate: event.businessDate, employeeName: event.employeeName },
  }),
});

/** Without a card there is nobody to pay: a check under the sender's own name would open a shift for a stranger. */
function isNobodys(city: City, { employeeId }: GuardedCheck): boolean {
  return !cardOfPerson(city, employeeId);
}

function actionsFor(city: City, event: GuardedCheck): string[] {
  const decisions = isNobodys(city, event) ? ["reject"] : ["approve", "reject"];
  return [...(event.canonicalCheckId ? ["ack"] : decisions), "block", "unblock"];
}

function blockSender(city: City, { identity: sender }: GuardedCheck, until: string): void {
  for (const event of guardedChecksOf(city)) {
    if (event.identity.kind === sender.kind && event.identity.value === sender.value) event.blockedUntil = until;
  }
}

function approve(author: Author, city: City, event: GuardedCheck): void {
  const sender = { employeeId: event.employeeId, fullName: event.employeeName };
  const day = dayOf(city, event.businessDate);
  const madeAt = momentOfEvent(day, event.sourceEventAt);
  event.canonicalCheckId = recordCheck(author, day, sender, event.amount, event.channel, madeAt).id;
}

function decide(author: Author, city: City, event: GuardedCheck, body: Body): void {
  const action = asText(body.action);
  if (event.decision?.action === action) return;
  if (event.decision) throw new Refusal(409, "По этому чеку уже принято решение");
  if (action === "approve" && isNobodys(city, event)) throw new Refusal(422, NOBODYS_CHECK);
  if (!actionsFor(city, event).includes(action)) throw new Refusal(422, "Это действие недоступно для события");
  const reason = readReason(body.reason, 1);

  guardTrail.changed(author, { city, event }, { action: `check_guard.${action}`, reason }, () => {
    if (action === "block") {
      const minutes = readWhole(body.blockMinutes ?? 15, "Срок блокировки", 1, 24 * 60);
      blockSender(city, event, timestamp(author.world.now() + minutes * 60_000));
    } else if (action === "unblock") {
      blockSender(city, event, "");
    } else {
      if (action === "approve") approve(author, city, event);
      event.decision = { action, reason };
    }
  });
}

export const checkGuardRoutes = [
  read("GET /api/check-guard/events", {
    who: isManagement,
    find: namedCity,
    reply({ account }, { city }) {
      const canAct = !account.rights.read_only_admin;
      const items = undecidedChecks(city).map((event) => {
        return { ...event, amountRub: event.amount, canAct, availableActions: actionsFor(city, event) };
      });
      return { ok: true, items, summary: { attention: items.length } };
    },
  }),
  write("POST /api/check-guard/action", {
    who: isManagement,
    find: ({ world, input }) =>
      findInCities(world, guardedChecksOf, ({ eventKey }) => eventKey === input.eventKey, "Событие не найдено"),
    apply(call, { city, record }) {
      decide(call, city, record, call.input);
      return { ok: true, committed: call.input.action === "approve" };
    },
  }),
];
