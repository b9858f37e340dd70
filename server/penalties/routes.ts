/*
 * Connects the penalties to the server: the journal, the change of the rule, the cancelling of a
 * case and the accrual as due work. The two writes go through an audit trail. Cancelling removes
 * no step; it records a reversal on the running business day, whose transfer then gives the amount
 * back.
 */
import { readReason } from "../ground/fields";
import { Refusal } from "../ground/http";
import { recordById } from "../ground/records";
import { isNetworkObserver, managesUsers, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { businessDate, dayOf } from "../workday/days";
import { noteOutsideChange } from "../workday/trails";
import { penaltyAccrual } from "./accrual";
import { managesPenalties, penaltyJournal } from "./journal";
import { penaltiesOf } from "./records";
import { changeRule, demandKnownRule } from "./rule";
import { penaltyTrail } from "./trail";

export const dueWork = [penaltyAccrual];

export const routes = [
  read("GET /api/system/unclosed-penalties", {
    who: (account) => managesUsers(account) || isNetworkObserver(account),
    find: noCity,
    reply: penaltyJournal,
  }),
  write("PUT /api/system/unclosed-penalty-config", {
    who: managesUsers,
    find: noCity,
    guard: demandKnownRule,
    // The guard has already read and checked the same input; changeRule reads it again and stores
    // the result.
    apply: (call) => ({ ok: true, config: changeRule(call, call.input) }),
  }),
  write("POST /api/system/unclosed-penalty-cancel", {
    who: managesPenalties,
    find: (call) => recordById(call, penaltiesOf, "Штраф не найден"),
    apply(call, found) {
      const { city, record } = found;
      // The date is taken once, so the lock check, the record, the day's note and the reply all
      // name the same day.
      const [reason, date] = [readReason(call.input.reason), businessDate(city)];
      // Without this a second cancelling would overwrite who did it and move the reversal to
      // another day.
      if (record.cancelled) throw new Refusal(409, "Этот штраф уже нельзя отменить. Обнови журнал.");
      // The lock that counts is that of the reversal day, not of the day left open: only the
      // former's money changes. It must come before the change.
      demandMoneyUnlocked(city, date);
      const action = "penalty.cancel";
      penaltyTrail.changed(call, found, { action, reason }, () => {
        record.cancelled = { by: call.account.fullName, reason, at: call.world.now(), date };
      });
      // Noted on the day that gets the money back.
      noteOutsideChange(call, dayOf(city, date), { action, summary: "отменён штраф" });
      return { ok: true, reversalDate: date };
    },
  }),
];
