/*
 * Keeps the rules that make tasks on a schedule, and makes those tasks. A timer looks at all rules
 * once a minute, and creating or changing a rule looks at it at once; both go through runRule.
 * That walks nextDate up to the city's present day and calls addTask for due dates, while madeFor
 * remembers the last date served. Moving nextDate back is therefore harmless as long as madeFor
 * stays.
 */
import type { TaskRecurringRule, TaskRuleReply } from "../../contracts/tasks";
import { WEEKDAYS_SHORT } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { asText } from "../../lib/parse";
import { leaderOf } from "../cities/leaders";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { type DueWork, systemAuthor } from "../ground/due-work";
import { readChoice, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import type { Entity } from "../ground/offline/operation";
import { newId, removeWhere } from "../ground/records";
import { isManagement, noCity, ownCity, seesCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, World } from "../ground/world";
import { addTask } from "./creation";
import { crewIn, demandTarget } from "./crew";
import { ASSIGNMENT, readFields } from "./fields";
import { holderIdOf, personOf } from "./holders";
import { type Rule, rulesOf } from "./records";
import { leasesOf, presentIn } from "./views";

/**
 * Doubles as the highest day a monthly rule accepts and as the mark for the month's last day,
 * however short the month.
 */
const LAST_OF_MONTH = 31;

type FoundRule = { city: City; rule: Rule };

const trail = auditTrail<Rule>({
  entity: "task_recurring",
  right: isManagement,
  // The bookkeeping fields are taken out here, so the audit entry shows what a manager set and not
  // where the schedule stands. Weekdays run from 1 to 7, hence day - 1 for the index.
  describe({ id, city, author: _author, nextDate: _next, madeFor: _made, revision: _revision, ...fields }) {
    const assignee = city.employees.find((employee) => employee.id === fields.employeeId)?.fullName ?? "";
    const isWeekly = fields.schedule_kind === "weekly";
    const schedule_days = fields.schedule_days.map((day) => (isWeekly ? WEEKDAYS_SHORT[day - 1] : day));
    return {
      id,
      city,
      fields: { ...fields, schedule_days, assignee, city: city.code },
      target: { route: "tasks", recordLabel: fields.title },
    };
  },
});

const baselineOf = ({ id, revision }: Rule) => ({ id, revision });

/**
 * The row carries two people: assignee is whoever the rule names, holder is whoever would get a
 * task right now.
 */
function ruleRow(world: World, rule: Rule): TaskRecurringRule {
  const { id, title, descr, schedule_kind, schedule_days, due_time, assignee_mode, priority, need_photo } = rule;
  return {
    id,
    title,
    descr,
    schedule_kind,
    schedule_days,
    due_time,
    assignee_mode,
    priority,
    need_photo,
    assignee: personOf(world, rule.employeeId),
    city: rule.city.code,
    checklist: rule.checklist.map(({ text }) => ({ text })),
    enabled: rule.enabled,
    holder: personOf(world, holderOf(rule)),
    _offlineCurrent: baselineOf(rule),
  };
}

function isDue({ schedule_kind, schedule_days }: Rule, date: string): boolean {
  // A bare date is parsed as UTC, so the UTC weekday is the right one in any server time zone.
  // Sunday comes as 0 and becomes 7.
  if (schedule_kind === "weekly") return schedule_days.includes(new Date(date).getUTCDay() || 7);
  const isLast = addDaysIso(date, 1).endsWith("-01");
  // On 30 April the next day ends in "-01", so a rule for day 31 is due. One for both 30 and 31 is
  // still due just once, as this is a single yes or no per date.
  return schedule_days.includes(Number(date.slice(8))) || (isLast && schedule_days.includes(LAST_OF_MONTH));
}

/** Nobody, where the person or the leader has left the city: then the rule rests until there is somebody again. */
function holderOf({ assignee_mode, employeeId, city }: Rule): string {
  // Checked against the rule's own city on every look, so someone who moved or is no longer active
  // gets nothing, though the rule keeps their id.
  if (assignee_mode === "employee")
    return crewIn(city).some((target) => target.employeeId === employeeId) ? employeeId : "";
  const leader = leaderOf(city);
  // A leader may have no card in any team; holderIdOf then gives an id made from the account.
  return leader ? holderIdOf(leader) : "";
}

/** One task for each due date that has come since the last look. */
function runRule(world: World, rule: Rule): void {
  const { date: today } = presentIn(rule.city);
  // ISO dates sort as text, so <= compares days. With nextDate on the 4th and today the 6th, the
  // loop looks at the 4th, 5th and 6th and leaves nextDate on the 7th. Days passed while the rule
  // rests are used up as well and are not made good later.
  for (; rule.nextDate <= today; rule.nextDate = addDaysIso(rule.nextDate, 1)) {
    const date = rule.nextDate;
    const employeeId = holderOf(rule);
    const rests = !rule.enabled || !employeeId || rule.city.isArchived;
    // madeFor stops a second task when changeRule has set nextDate back to today. A new rule's
    // empty madeFor sorts before every date.
    if (rests || date <= rule.madeFor || !isDue(rule, date)) continue;
    const { id: ruleId, city, author, due_time, title, descr, priority, need_photo, checklist } = rule;
    rule.madeFor = date;
    const what = { title, descr, priority, need_photo, checklist };
    // The system acts, while the task keeps the rule's author. addTask clones the checklist, so
    // ticks on the task never reach the rule.
    addTask(systemAuthor(world), {
      ...what,
      city,
      employeeId,
      author,
      ruleId,
      due_date: date,
      due_time,
      files: [],
    });
  }
}

export const recurringTasks: DueWork = {
  name: "recurring tasks",
  everyMs: 60_000,
  // A rule already looked at today has nextDate on tomorrow, so running this again makes nothing.
  run({ world }) {
    for (const rule of rulesOf(world)) runRule(world, rule);
  },
};

function readDays(value: unknown, most: number): number[] {
  const days = [value ?? []].flat().map((day) => readWhole(day, "День расписания", 1, most));
  if (!days.length) throw new Refusal(422, "Выбери дни расписания");
  // Sorted as numbers, since the default order is by text and would put 10 before 9. The input 5,
  // 1, 5 becomes 1, 5.
  return [...new Set(days)].sort((a, b) => a - b);
}

/** Whose tasks they will be, and so the city that the rule belongs to. */
function assigneeOf(call: Call): Pick<Rule, "assignee_mode" | "city" | "employeeId"> {
  const mode = readChoice(call.input.assignee_mode, "Исполнитель", ["employee", "city_lead"]);
  // Here the city comes from the request and the person stays open until a task is due. In the
  // other mode the person decides the city.
  if (mode === "city_lead") return { assignee_mode: mode, city: ownCity(call, call.input.city_code), employeeId: "" };
  const { city, employeeId } = demandTarget(call, call.input.assignee_employee_id);
  return { assignee_mode: mode, city, employeeId };
}

function readRule(call: Call) {
  const { input } = call;
  const schedule_kind = readChoice(input.schedule_kind, "Расписание", ["weekly", "monthly"]);
  return {
    ...readFields(input, [...ASSIGNMENT, "due_time"]),
    ...assigneeOf(call),
    schedule_kind,
    schedule_days: readDays(input.schedule_days, schedule_kind === "weekly" ? 7 : LAST_OF_MONTH),
  };
}

function namedRule({ world, account, input }: Call): FoundRule {
  // A rule in a city that the account does not see is refused just like an unknown id.
  const rule = rulesOf(world).find(({ id, city }) => String(id) === asText(input.id) && seesCity(account, city));
  if (!rule) throw new Refusal(404, "Правило не найдено");
  return { city: rule.city, rule };
}

function createRule(call: Call): TaskRuleReply & { id: number } {
  const { world, account } = call;
  const given = readRule(call);
  const rule: Rule = {
    ...given,
    id: Number(newId(world)),
    author: { id: account.id, fullName: account.fullName },
    enabled: true,
    nextDate: presentIn(given.city).date,
    madeFor: "",
    revision: 1,
  };
  rulesOf(world).unshift(rule);
  trail.created(call, rule, { action: "task.recurring.create" });
  runRule(world, rule);
  return { ok: true, id: rule.id, rule: ruleRow(world, rule) };
}

/** A changed schedule, or a rule that is switched on again, also holds for today. */
function changeRule(call: Call, { rule }: FoundRule): TaskRuleReply {
  const { world, input } = call;
  // A title marks a full edit: readRule then demands the whole rule again. Without one, just the
  // enabled switch is read and other fields are ignored.
  const next = {
    ...(input.title !== undefined && readRule(call)),
    ...(typeof input.enabled === "boolean" && { enabled: input.enabled }),
  };
  const isChanged = trail.changed(call, rule, { action: "task.recurring.update" }, () => Object.assign(rule, next));
  // Saving the same values again raises no revision and starts no run. The city may have changed
  // with the edit, so the present day is read from the rule as it is now.
  if (isChanged) {
    rule.revision += 1;
    rule.nextDate = presentIn(rule.city).date;
    runRule(world, rule);
  }
  return { ok: true, rule: ruleRow(world, rule) };
}

const entity: Entity<FoundRule> = {
  entityKey: ({ rule }) => String(rule.id),
  baseline: ({ rule }) => baselineOf(rule),
  lastChange: ({ rule }, call) => trail.lastChange(call, rule.id),
  conflictCode: "TASK_CONFLICT",
};

export const ruleRoutes = [
  read("GET /api/tasks/recurring", {
    who: isManagement,
    find: noCity,
    reply(call) {
      const cities = visibleCities(call.world, call.account);
      const rules = rulesOf(call.world).filter(({ city }) => cities.includes(city));
      return { ok: true, rules: rules.map((rule) => ruleRow(call.world, rule)), ...leasesOf(call) };
    },
  }),
  write("POST /api/tasks/recurring", {
    who: isManagement,
    // The city is worked out from the assignee before the rule exists; readRule goes through the
    // same function, so both arrive at the same city.
    find: (call) => ({ city: assigneeOf(call).city }),
    apply: createRule,
    offline: {
      name: "task.recurring.create",
      // There is no id yet, so the queue's key is matched by its beginning.
      entityKey: () => /^recurring:new/,
      baseline: null,
      conflictCode: entity.conflictCode,
      // Hands over the new rule's id and revision, the same pair that baseline gives for an
      // existing one.
      created: ({ rule }) => (rule as TaskRecurringRule)._offlineCurrent,
    },
  }),
  write("PATCH /api/tasks/recurring/:id", {
    who: isManagement,
    find: namedRule,
    apply: changeRule,
    offline: { ...entity, name: "task.recurring.update" },
  }),
  write("DELETE /api/tasks/recurring/:id", {
    who: isManagement,
    find: namedRule,
    // Takes away the rule alone; the tasks it has made stay in their list.
    apply(call, { rule }) {
      removeWhere(rulesOf(call.world), (known) => known === rule);
      trail.removed(call, rule, { action: "task.recurring.delete" });
      return { ok: true };
    },
    offline: { ...entity, name: "task.recurring.delete" },
  }),
];
