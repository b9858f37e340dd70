// The leads' conversion, and the rules by which a lead counts as stuck.
import type { HiringFunnel, HiringRule, StuckReply } from "../../contracts/hiring-funnel";
import { addDaysIso } from "../../lib/domain/dates";
import { HIRING_RULE_STAGES } from "../../lib/domain/hiring-fields";
import { countedSource, LEAD_STATUS_MAP } from "../../lib/domain/staff-tables";
import { DAY_MS } from "../../lib/durations";
import { auditTrail } from "../ground/audit";
import { demandUnmoved, readChoice, readWhole } from "../ground/fields";
import { cityRecords } from "../ground/records";
import { isManagement, isStaff, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, calendarDateOf } from "../ground/world";
import { leadCard } from "./cards";
import { type InCity, type Lead, leadsOf } from "./records";

/**
 * The order here is the order of the stages in the reply. A lead in some other status still counts
 * in totalLeads, but in no stage.
 */
const STAGES = ["new", "callback", "no_answer", "scheduled", "refused"] as const;

/**
 * Each stage starts with a rule that is switched off, so no lead counts as stuck until somebody
 * enables one.
 */
const rulesOf = cityRecords("hiring.rules", (): HiringRule[] =>
  HIRING_RULE_STAGES.map((stage) => ({ stage, days: 3, enabled: false })),
);
/**
 * The id is built from city and stage, and the POST route below looks up the last change by the
 * same form. The two must stay alike.
 */
const ruleTrail = auditTrail<InCity<HiringRule>>({
  entity: "hiring_rule",
  right: isStaff,
  describe: ({ city, record }) => ({
    id: `${city.code}:${record.stage}`,
    city,
    fields: { ...record },
    target: { route: "leads", recordLabel: LEAD_STATUS_MAP[record.stage]?.label },
  }),
});

/**
 * One decimal place: 33.333 becomes 333.33, is rounded to 333 and gives 33.3.
 */
const tenths = (value: number) => Math.round(value * 10) / 10;
/**
 * Days with their fraction; a status dated later than the clock counts as zero.
 */
const daysInStatus = ({ world }: City, { statusSince }: Lead) => Math.max(0, world.now() - statusSince) / DAY_MS;

/**
 * The percentage of leads in any of the statuses: 1 of 3 gives 33.3. With no leads the length
 * itself, 0, is returned, which avoids dividing by zero.
 */
function shareOf(leads: readonly Lead[], ...statuses: string[]): number {
  return leads.length && tenths((100 * leads.filter(({ status }) => statuses.includes(status)).length) / leads.length);
}

function funnelOf(city: City, leads: readonly Lead[]): HiringFunnel {
  const stages = STAGES.map((code) => {
    const stays = leads.filter(({ status }) => status === code).map((lead) => daysInStatus(city, lead));
    // An empty stage has null for its average, not 0 days. The check is also needed because reduce
    // without a first value throws on an empty list.
    const avgDaysInStage = stays.length ? tenths(stays.reduce((sum, days) => sum + days) / stays.length) : null;
    return { code, label: LEAD_STATUS_MAP[code]?.label ?? code, count: stays.length, avgDaysInStage };
  });
  const bySource = new Map<string, Lead[]>();
  for (const record of leads) {
    const source = countedSource(leadCard({ city, record }));
    // A lead without a counted source is left out here but stays in totalLeads, so the sources may
    // add up to less than the total.
    if (source) bySource.set(source, [...(bySource.get(source) ?? []), record]);
  }
  return {
    totalLeads: leads.length,
    winRate: shareOf(leads, "scheduled"),
    contactRate: shareOf(leads, "callback", "refused", "scheduled"),
    refusedRate: shareOf(leads, "refused"),
    stages,
    sources: [...bySource]
      .map(([source, own]) => ({ source, total: own.length, conversionPct: shareOf(own, "scheduled") }))
      .sort((a, b) => b.total - a.total),
  };
}

const cityStaff = { who: isStaff, find: namedCity };

export const funnelRoutes = [
  read("GET /api/hiring/funnel", {
    ...cityStaff,
    reply({ input }, { city }) {
      const period = readChoice(input.period ?? "all", "Период", ["all", "30", "7"]);
      // Today is one of the days: for "7" on 20 July the shift is -6, and the period starts on 14
      // July. For "all" the empty text sorts before any date, so each lead passes.
      const from = period === "all" ? "" : addDaysIso(calendarDateOf(city), 1 - Number(period));
      const leads = leadsOf(city).filter(({ leadDate }) => leadDate >= from);
      return { ok: true, city: city.code, period, ...funnelOf(city, leads) };
    },
  }),
  read("GET /api/hiring/stuck", {
    ...cityStaff,
    reply(_call, { city }): StuckReply {
      const stuck: StuckReply["stuck"] = {};
      for (const lead of leadsOf(city)) {
        const rule = rulesOf(city).find(({ stage, enabled }) => enabled && stage === lead.status);
        const days = daysInStatus(city, lead);
        // The comparison uses the fraction and the reply drops it. With a rule of 3 days, exactly
        // 3.0 is not stuck, while 3.2 is stuck and shown as 3.
        if (rule && days > rule.days) stuck[lead.id] = { days: Math.floor(days) };
      }
      return { ok: true, stuck };
    },
  }),
  read("GET /api/hiring/rules", { ...cityStaff, reply: (_call, { city }) => ({ ok: true, rules: rulesOf(city) }) }),
  write("POST /api/hiring/rules", {
    who: isManagement,
    find: namedCity,
    // Only a literal true enables a rule; a missing value or the text "true" switches it off.
    apply(call, { city }) {
      const stage = readChoice(call.input.stage, "Этап", HIRING_RULE_STAGES);
      const next = { days: readWhole(call.input.days, "Дни", 1, 90), enabled: call.input.enabled === true };
      const record = rulesOf(city).find((rule) => rule.stage === stage);
      if (record) {
        const { days, enabled } = record;
        const lastChange = ruleTrail.lastChange(call, `${city.code}:${stage}`);
        // Asked before the record changes, so that a refusal leaves the rule as it was.
        demandUnmoved(call.input, { days, enabled }, next, record, lastChange);
        ruleTrail.changed(call, { city, record }, { action: "hiring.rule" }, () => Object.assign(record, next));
      }
      return { ok: true, rules: rulesOf(city) };
    },
  }),
];
