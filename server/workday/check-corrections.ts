// A manager corrects or deletes a recorded check.
import { asText } from "../../lib/parse";
import type { Call, RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readReason, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { isManagement } from "../ground/rights";
import { write } from "../ground/route";
import type { Author } from "../ground/world";
import { checkItem, readCheckAmount } from "./checks";
import { annulment, dayById, demandOpen, liveShift, money, recordEvent } from "./days";
import { announceDeletedCheck } from "./notices";
import { dayEntity, markOf, needsReason } from "./offline";
import type { Check, Day } from "./records";
import { withTakings } from "./shift-fields";
import { checkTrail } from "./trails";

const CHECK_NOT_FOUND = "Чек не найден";

function dayOfCheck({ world, input }: Call): Day {
  return dayById(world, input.id, CHECK_NOT_FOUND);
}

function namedCheck({ input }: Call, day: Day): Check {
  const check = day.checks.find(({ id }) => id === asText(input.id));
  if (!check) throw new Refusal(404, CHECK_NOT_FOUND);
  return check;
}

/** A device shows the old amount while its own corrections wait, so each amount of its chain counts as seen. */
function demandAsSeen(call: RequestCall, day: Day): void {
  const check = namedCheck(call, day);
  demandOpen(day);
  const seen = readWhole(call.input.expected_amount_minor, "Прежняя сумма чека", 0, Number.MAX_SAFE_INTEGER) / 100;
  const changed = (message: string) => conflict(message, { code: "CHECK_CONFLICT" });
  if (check.voided) throw changed("Чек уже удалён");
  if (!call.chain.trail(markOf(check, "amount"), check.amount).includes(seen)) {
    throw changed(`Чек уже изменён: сейчас ${money(day, check.amount)}.`);
  }
}

export function editCheck(author: Author, day: Day, check: Check, amount: number, reason: string): void {
  const { amount: prev, employeeName: employee } = check;
  if (amount === prev) return;
  const { fullName: by } = author.account;
  const summary = `чек ${money(day, prev)} → ${money(day, amount)} — ${employee}`;
  checkTrail.changed(author, { day, check }, { action: "check.edit", reason, summary }, () => {
    withTakings(day, liveShift(day, check.shiftId), () => {
      check.amount = amount;
    });
    check.wasCorrected = true;
    const { before = prev, reason: reasonBefore = "" } = check.correction ?? {};
    if (by !== employee) check.correction = { before, reason: reason || reasonBefore, by };
  });
  recordEvent(author, day, { kind: "check_edited", employee, amount, prev });
}

function deleteCheck(author: Author, day: Day, check: Check, reason: string): void {
  const { amount, employeeName: employee } = check;
  const summary = `удалён чек ${money(day, amount)} — ${employee}`;
  checkTrail.removed(author, { day, check }, { action: "check.delete", reason, summary }, () => {
    withTakings(day, liveShift(day, check.shiftId), () => {
      check.voided = annulment(author, reason);
    });
  });
  recordEvent(author, day, { kind: "check_deleted", employee, amount, prev: amount });
  announceDeletedCheck(author, day, check, reason);
}

export const checkCorrectionRoutes = [
  write("PATCH /api/checks/:id", {
    who: isManagement,
    find: dayOfCheck,
    guard: demandAsSeen,
    offline: { ...dayEntity, name: "check.edit" },
    apply(call, day) {
      const check = namedCheck(call, day);
      const amount = readCheckAmount(call.input.amount, day.city);
      const isLowered = needsReason(amount, call.chain.trail(markOf(check, "amount"), check.amount));
      editCheck(call, day, check, amount, readReason(call.input.reason, isLowered ? undefined : 0));
      return { ok: true, check: checkItem(check), revision: day.revision };
    },
  }),
  write("DELETE /api/checks/:id", {
    who: isManagement,
    find: dayOfCheck,
    guard: demandAsSeen,
    offline: { ...dayEntity, name: "check.delete" },
    apply(call, day) {
      const check = namedCheck(call, day);
      deleteCheck(call, day, check, readReason(call.input.reason));
      return { ok: true, check: checkItem(check), revision: day.revision };
    },
  }),
];
