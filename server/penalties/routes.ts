import { auditTrail } from "../ground/audit";
import { readReason } from "../ground/fields";
import { Refusal } from "../ground/http";
import { recordById } from "../ground/records";
import { isManagement, isNetworkObserver, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { businessDate, dayOf } from "../workday/days";
import { noteOutsideChange } from "../workday/trails";
import { managesPenalties, penaltyJournal } from "./journal";
import { type FoundPenalty, penaltiesOf } from "./records";

const trail = auditTrail<FoundPenalty>({
  entity: "unclosed_penalty",
  right: isManagement,
  describe: ({ city, record: { id, sourceDate, effectiveDate, amount, cancelled } }) => ({
    id,
    city,
    fields: { sourceDate, effectiveDate, amountMinor: amount * 100, reversalDate: cancelled?.date ?? "" },
    target: { route: "approvals-penalties", businessDate: sourceDate },
    detail: { currency: city.currencyCode },
  }),
});

export const routes = [
  read("GET /api/system/unclosed-penalties", {
    who: (account) => managesPenalties(account) || isNetworkObserver(account),
    find: noCity,
    reply: penaltyJournal,
  }),
  write("POST /api/system/unclosed-penalty-cancel", {
    who: managesPenalties,
    find: (call) => recordById(call, penaltiesOf, "Штраф не найден"),
    apply(call, found) {
      const { city, record } = found;
      const [reason, date] = [readReason(call.input.reason), businessDate(city)];
      if (record.cancelled) throw new Refusal(409, "Этот штраф уже нельзя отменить. Обнови журнал.");
      demandMoneyUnlocked(city, date);
      const action = "penalty.cancel";
      trail.changed(call, found, { action, reason }, () => {
        record.cancelled = { by: call.account.fullName, reason, at: call.world.now(), date };
      });
      noteOutsideChange(call, dayOf(city, date), { action, summary: "отменён штраф" });
      return { ok: true, reversalDate: date };
    },
  }),
];
