/*
 * Sets monthly goals and the bonus rules tied to them, and turns what was earned into payroll
 * awards. Targets and rules are edited record by record, while bonuses are computed afresh from
 * them and from the month's figures on each read. Applying the bonuses writes the employees'
 * amounts into the awards, marked with a source that names the month, and the status is read back
 * from those. Changes go through the audit trails declared here, which compare a record before and
 * after the edit.
 */
import type { AwardStatus, GoalBonusRule } from "../../contracts/goals";
import { payrollRange } from "../../lib/domain/calendar";
import { formatAmount, sumOf } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { decimalOf, readChoice, readMonth, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { notify } from "../ground/notifications";
import { newId, recordById, removeWhere } from "../ground/records";
import { namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, utcTime } from "../ground/world";
import { awardsOf } from "../pay/awards";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { seesAnalytics } from "../team/cards";
import { earnedBonuses, goalsOfMonth, rulesOfMonth } from "./progress";
import { type Aim, awardTimesOf, bonusRulesOf, isSameAim, type Target, targetsOf } from "./records";

type CityMonth = { city: City; month: string };

const ofMonth = {
  who: seesAnalytics,
  find: (call: Call): CityMonth => ({ ...namedCity(call), month: readMonth(call.input.month) }),
};

/**
 * This mark ties an award to the goals of its month. Both the status and a recalculation find the
 * awards by it, so a change of its form would leave earlier awards uncounted and unreplaced.
 */
const sourceOf = (month: string) => `goals:${month}`;
const awardsFor = ({ city, month }: CityMonth) => awardsOf(city).filter(({ source }) => source === sourceOf(month));

/**
 * Reads what has been written to the awards, not what the rules would give now. `awarded` counts
 * people, not awards. A month applied with nobody earning has a time and a total of 0.
 */
function awardStatus(found: CityMonth): AwardStatus {
  const [awards, at] = [awardsFor(found), awardTimesOf(found.city).get(found.month)];
  const awarded = new Set(awards.map(({ employeeId }) => employeeId)).size;
  return { awarded, total: sumOf(awards, ({ amount }) => amount), awardedAt: at ? utcTime(at) : null };
}

const targetTrail = auditTrail<{ city: City; record: Target }>({
  entity: "goal",
  right: seesAnalytics,
  // The city's own target has no employee, so its code fills that place in the id. Takings are
  // logged in minor units, 5000 as 500000, and shifts as a plain count.
  describe: ({ city, record: { month, employeeId, metric, target } }) => ({
    id: [month, employeeId || city.code, metric].join(":"),
    city,
    fields: metric === "sbor" ? { targetMinor: target * 100 } : { target },
    target: { route: "goals", employeeId },
  }),
});

const ruleTrail = auditTrail<{ city: City; record: GoalBonusRule }>({
  entity: "bonus_rule",
  right: seesAnalytics,
  // A fixed reward is money and goes in minor units; a percentage stays a fraction under its own
  // key. `reward` is taken out of the other fields first, so that a fixed sum is not logged twice.
  describe: ({ city, record: { id, reward, ...fields } }) => ({
    id,
    city,
    fields: { ...fields, ...(fields.rewardKind === "fixed" ? { rewardMinor: reward * 100 } : { reward }) },
    target: { route: "goals", employeeId: fields.employeeId },
  }),
});

const awardTrail = auditTrail<CityMonth>({
  entity: "goal_award",
  right: seesAnalytics,
  // Describes the awards as they stand at the moment of the call, so the trail sees the old list
  // before a recalculation and the new one after it.
  describe: (found) => ({
    id: `${found.city.code}:${found.month}`,
    city: found.city,
    fields: { awards: awardsFor(found).map(({ name, amount }) => ({ name, amountMinor: amount * 100 })) },
    target: { route: "goals", recordLabel: found.month },
  }),
});

function readAim(input: Body, { city, month }: CityMonth): Aim {
  const metric = readChoice(input.metric, "Показатель", ["sbor", "exits"]);
  if (readChoice(input.scope, "Для кого", ["city", "employee"]) === "city") return { month, employeeId: "", metric };
  const employeeId = asText(input.employeeId);
  // The employee must be among the month's figures for this city. An id from elsewhere, or an
  // empty one, is refused, so it cannot pass for the city's own aim.
  const isListed = goalsOfMonth(city, month).employees.some((known) => known.employeeId === employeeId);
  if (!isListed) throw new Refusal(404, "Сотрудник не найден");
  return { month, employeeId, metric };
}

function readReward({ rewardKind, reward }: Body): Pick<GoalBonusRule, "rewardKind" | "reward"> {
  const kind = readChoice(rewardKind, "Вид бонуса", ["fixed", "percent"]);
  if (kind === "fixed") return { rewardKind: kind, reward: readWhole(reward, "Размер", 1) };
  // A percentage arrives as a fraction: 0.05 means 5 %, and 1 is the upper limit. The check is
  // written as a negation so that NaN is refused too.
  const fraction = decimalOf(reward);
  if (!(fraction > 0 && fraction <= 1)) throw new Refusal(400, "Процент должен быть больше 0 и не больше 100");
  return { rewardKind: kind, reward: fraction };
}

export const routes = [
  read("GET /api/goals", {
    ...ofMonth,
    reply: (_call, { city, month }) => ({ ok: true, ...goalsOfMonth(city, month) }),
  }),
  read("GET /api/goals/bonus-rules", {
    ...ofMonth,
    reply: (_call, { city, month }) => ({ ok: true, rules: rulesOfMonth(city, month) }),
  }),
  read("GET /api/goals/bonus", {
    ...ofMonth,
    reply: (_call, { city, month }) => ({ ok: true, ...earnedBonuses(city, month) }),
  }),
  read("GET /api/goals/bonus-status", { ...ofMonth, reply: (_call, found) => ({ ok: true, ...awardStatus(found) }) }),
  write("PUT /api/goals", {
    ...ofMonth,
    apply(call, found) {
      const { city } = found;
      const [aim, target] = [readAim(call.input, found), readWhole(call.input.target, "Цель")];
      // A new target starts at 0, so the log shows a change from 0, and setting 0 where there was
      // no target leaves no event.
      const record = targetsOf(city).find((known) => isSameAim(known, aim)) ?? { ...aim, target: 0 };
      targetTrail.changed(call, { city, record }, { action: "goal.set" }, () => {
        record.target = target;
        // Taken out and put back, so a known target is not doubled and a target of 0 ends with no
        // record at all.
        removeWhere(targetsOf(city), (known) => known === record);
        if (target) targetsOf(city).push(record);
      });
      return { ok: true };
    },
  }),
  // A second rule for the same plan replaces the first, so a repeated save pays nobody twice.
  write("PUT /api/goals/bonus-rules", {
    ...ofMonth,
    apply(call, found) {
      const { city } = found;
      const aim = readAim(call.input, found);
      const terms = { ...readReward(call.input), enabled: call.input.enabled === true };
      const known = bonusRulesOf(city).find((rule) => isSameAim(rule, aim));
      // The known rule is edited in place and keeps its id, so links to it still work. Saving the
      // same terms again leaves no event.
      if (known) {
        ruleTrail.changed(call, { city, record: known }, { action: "bonus_rule.set" }, () =>
          Object.assign(known, terms),
        );
        return { ok: true, id: known.id };
      }
      const record: GoalBonusRule = {
        id: newId(call.world),
        scope: aim.employeeId ? "employee" : "city",
        ...aim,
        ...terms,
      };
      bonusRulesOf(city).push(record);
      // The log holds the terms as created. Later edits pass through `changed` instead.
      ruleTrail.created(call, { city, record }, { action: "bonus_rule.set" });
      return { ok: true, id: record.id };
    },
  }),
  write("DELETE /api/goals/bonus-rules/:id", {
    who: seesAnalytics,
    find: (call) => recordById(call, bonusRulesOf, "Правило не найдено"),
    apply(call, found) {
      removeWhere(bonusRulesOf(found.city), (rule) => rule === found.record);
      ruleTrail.removed(call, found, { action: "bonus_rule.delete" });
      return { ok: true };
    },
  }),
  // A recalculation: it takes the place of the month's earlier award.
  write("PUT /api/goals/apply-bonus", {
    ...ofMonth,
    apply(call, found) {
      const { city, month } = found;
      const [date, source] = [payrollRange(month, "month").to, sourceOf(month)];
      // Comes before any change, so a refusal leaves the earlier awards as they were. The date
      // checked is the one that the new awards will carry.
      demandMoneyUnlocked(city, date);
      // The city's bonus is not turned into an award; it is left out here and also out of the
      // total compared below.
      const { employees } = earnedBonuses(city, month);
      const { expectedTotal } = call.input;
      // Guards against paying a sum that the caller has not seen. If the screen showed 5000 and a
      // new shift has made it 5600, the call is refused. A call without `expectedTotal` skips the
      // check.
      if (expectedTotal !== undefined && expectedTotal !== sumOf(employees, ({ bonus }) => bonus))
        throw new Refusal(409, "Бонусы за цели тем временем изменились", { code: "BONUSES_CHANGED" });
      // The removal and the new awards belong in one callback, as the trail compares the lists
      // around it. Equal names and amounts leave no event, though the time of the award still
      // moves on.
      awardTrail.changed(call, found, { action: "goal_award.apply" }, () => {
        removeWhere(awardsOf(city), (award) => award.source === source);
        awardsOf(city).push(
          ...employees.map(({ employeeId, name, bonus }) => ({ employeeId, name, date, amount: bonus, source })),
        );
        awardTimesOf(city).set(month, call.world.now());
      });
      // Read after the write, so the notice and the reply carry the new total and time.
      const status = awardStatus(found);
      notify(call, {
        kind: "goal",
        values: { month, sum: formatAmount(status.total, city.currencyCode, city.locale) },
        city,
        route: "team",
        audience: seesAnalytics,
      });
      return { ok: true, ...status };
    },
  }),
];
