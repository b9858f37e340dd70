// The network's reply is taken whole or not at all: plans, facts and a roster of different moments or of another
// manager's cities would show a wrong sum under a right name.
import type { DayPlan } from "../../contracts/day-plan";
import type { NetworkOwner, RegionalOption, RegionalRole } from "../../contracts/network-today";
import type { ReadBoundary } from "../../contracts/read-boundary";
import type { Reply } from "../../contracts/reply";
import { addDaysIso, isIsoDate } from "../../lib/domain/dates";
import { displayReadBoundary } from "../../lib/net/read-boundary";
import { asFigure, asNumber, asRecord, asRecords, asText, asTexts, isRecord } from "../../lib/parse";
import type { City, Plan } from "./cities";

/** What is asked for, and what the reply has to be an answer to. */
export interface NetworkRequest {
  /** Empty: each city's running day. */
  date: string;
  /** Whose plan is shown while no date is chosen. */
  day: "today" | "tomorrow";
  role: RegionalRole;
  /** A manager's uid, "all", or empty for the person's own cities. */
  manager: string;
  /** The city whose roster is wanted too. */
  detailCity: string;
}

export interface Managers {
  canSelect: boolean;
  options: readonly RegionalOption[];
}

export interface Network {
  cities: readonly City[];
  generatedAt: string;
  readBoundary: ReadBoundary;
  selection: string;
  scopeLabel: string;
  needsDeliveryCheck: boolean;
  managers: Managers | undefined;
  detail: { city: string; plan: DayPlan | undefined; error: string } | undefined;
}

type Fields = Record<string, unknown>;

function parseOwner(owner: Fields): NetworkOwner {
  return {
    uid: asText(owner.uid),
    displayName: asText(owner.displayName),
    workingAdministrator: owner.workingAdministrator === true,
    businessRoles: asRecords(owner.businessRoles).map(({ source, label, pct }) => ({
      source: asText(source),
      label: asText(label),
      pct: asFigure(pct),
    })),
  };
}

function parsePlan(plan: Fields): Plan {
  const [cityPlan, totals, calculation] = [asRecord(plan.cityPlan), asRecord(plan.totals), asRecord(plan.calculation)];
  const [header, interviews, firstDay] = [asRecord(plan.header), asRecord(plan.interviews), asRecord(calculation.pd)];
  const { state, approved, contentSha256, approvedByUid, approvedAt } = asRecord(header.regionalApproval);
  const isSigned = /^[0-9a-f]{64}$/.test(asText(contentSha256));
  return {
    amount: cityPlan.defined === true ? asFigure(cityPlan.amountMinor) : null,
    isAutomatic: cityPlan.mode === "auto",
    revision: asNumber(header.revision),
    people: asFigure(totals.people),
    atRisk: asNumber(totals.atRisk),
    unresolved: asNumber(totals.unresolved),
    blockers: asNumber(plan.blockersCount),
    team: asFigure(asRecord(calculation.team).amountMinor),
    firstDay: {
      count: asFigure(firstDay.count) ?? asFigure(totals.pd),
      amount: asFigure(firstDay.amountMinor),
      isComplete: firstDay.complete !== false,
    },
    interviews: interviews.available === true ? asFigure(interviews.count) : null,
    note: asText(header.summaryNote),
    approval: {
      state: asText(state),
      isApproved: approved === true && state === "approved" && isSigned,
      by: asText(approvedByUid),
      at: asText(approvedAt),
    },
    isStale: plan.stale === true,
  };
}

function parseCity(row: Fields): City {
  const [revenue, staff, checks] = [asRecord(row.revenue), asRecord(row.staffing), asRecord(row.checks)];
  const [decision, day, planning] = [asRecord(row.decision), asRecord(row.day), asRecord(row.planning)];
  const { tasks } = asRecord(row.plan);
  const code = asText(row.city);
  return {
    code,
    title: asText(row.title) || code,
    businessDate: asText(row.businessDate),
    planDate: asText(row.planDate),
    timezone: asText(row.timezone),
    currency: asText(row.currencyCode) || "RUB",
    takings: asFigure(revenue.amountMinor),
    addons: asNumber(revenue.addonMinor),
    checks: asFigure(checks.count),
    averageCheck: asFigure(checks.averageMinor),
    staff: {
      worked: asFigure(staff.workedToday),
      workingNow: asFigure(staff.workingNow),
      withoutTime: asNumber(staff.workingNowUnknown),
      confirmed: asFigure(staff.scheduledConfirmed),
      tentative: asNumber(staff.scheduledTentative),
    },
    day: { exists: day.exists === true, closed: day.closed === true },
    server: {
      isCritical: decision.level === "critical",
      risk: asNumber(decision.riskScore),
      reasons: asRecords(decision.reasons).map((reason) => ({
        code: asText(reason.code),
        text: asText(reason.text),
        openDate: asText(reason.openDate),
      })),
    },
    tasks: isRecord(tasks)
      ? {
          total: asNumber(tasks.total),
          items: asRecords(tasks.items).map(({ title, dueTime, assignee }) => ({
            title: asText(title),
            dueTime: asText(dueTime),
            assignee: asText(assignee),
          })),
        }
      : undefined,
    owners: asRecords(row.regionalOwners).map(parseOwner),
    scopeKind: asText(row.regionalScopeKind),
    plan: planning.state === "available" ? parsePlan(planning) : undefined,
    planError: asText(planning.error),
  };
}

export function parseManagers(reply: Reply, canSelect = reply.canSelectRegional === true): Managers {
  const options = asRecords(reply.regionalOptions).map((option): RegionalOption => {
    const [own, directed] = [asTexts(option.regionalCityCodes), asTexts(option.regionalDirectorCityCodes)];
    return {
      uid: asText(option.uid),
      displayName: asText(option.displayName),
      regionalCityCodes: own,
      hasRegionalAssignment: Boolean(option.hasRegionalAssignment ?? own.length > 0),
      regionalDirectorCityCodes: directed,
      hasRegionalDirectorAssignment: Boolean(option.hasRegionalDirectorAssignment ?? directed.length > 0),
    };
  });
  return { canSelect, options: options.filter(({ uid, displayName }) => uid && displayName) };
}

function demand(holds: boolean, otherwise: string): void {
  if (!holds) throw new Error(otherwise);
}

function isPlanFor(plan: unknown, city: string, date: string): plan is DayPlan {
  return isRecord(plan) && plan.city === city && plan.businessDate === date && isRecord(plan.header);
}

function demandScope(scope: Fields, { role, manager }: NetworkRequest): void {
  const isRole = scope.role === undefined || scope.role === role;
  const subject = scope.subjectUid ?? undefined;
  const isOne = manager !== "" && manager !== "all";
  const isManager = isOne ? subject === undefined || asText(subject) === manager : true;
  const isAll = manager !== "all" || scope.selection === "all";
  demand(isRole && isManager && isAll, "Сервер вернул факты другого руководителя или роли");
}

function isRowWhole(row: Fields, isNextDay: boolean): boolean {
  const { planning, businessDate, planDate, city } = row;
  const date = asText(businessDate);
  const { state } = asRecord(planning);
  if (planDate !== (isNextDay && isIsoDate(date) ? addDaysIso(date, 1) : date)) return false;
  if (state !== "available") return state === "error" || state === "missing";
  return isPlanFor(planning, asText(city), asText(planDate)) && isRecord(asRecord(planning).cityPlan);
}

/** Throws, with a text for the person, unless the reply is one whole answer to exactly this request. */
export function parseNetwork(reply: Reply, request: NetworkRequest): Network {
  const { date, day, detailCity } = request;
  const readBoundary = displayReadBoundary(reply);
  if (!readBoundary) throw new Error("Финансовые данные требуют повторной загрузки");
  demand(Array.isArray(reply.cities), "Сервер не вернул факты городов");
  const rows = asRecords(reply.cities);
  demand(!date || rows.every(({ businessDate }) => businessDate === date), "Сервер вернул факты другой даты");
  const scope = asRecord(reply.scope);
  demandScope(scope, request);

  const { version, day: shownDay, state, complete, detailCity: detailed } = asRecord(reply.planProjection);
  const isAnswer = version === 1 && shownDay === (date ? "today" : day) && (detailed ?? "") === detailCity;
  demand(isAnswer, "Сервер вернул другой контекст плана");
  const isNextDay = !date && day === "tomorrow";
  const areWhole = rows.every((row) => isRowWhole(row, isNextDay));

  const row = rows.find(({ city }) => city === detailCity);
  const detail = asRecord(asRecord(reply.planDetails)[detailCity]);
  const plan = row && isPlanFor(detail.plan, detailCity, asText(row.planDate)) ? detail.plan : undefined;
  const hasDetail = row !== undefined && (detail.state === "error" || (detail.state === "available" && Boolean(plan)));
  demand(!detailCity || hasDetail, "Состав плана не получен для выбранного города");
  const isComplete =
    rows.every(({ planning }) => asRecord(planning).state === "available") &&
    (!detailCity || detail.state === "available");
  const isHonest = complete === isComplete && state === (isComplete ? "available" : "partial");
  demand(areWhole && isHonest, "Неполный согласованный ответ планов");

  const canSelect = asRecord(reply.capabilities).canSelectRegional === true;
  const delivery = asRecord(reply.delivery).state;
  return {
    cities: [...new Map(rows.map(parseCity).map((city) => [`${city.code}|${city.businessDate}`, city])).values()],
    generatedAt: asText(reply.generatedAt),
    readBoundary,
    selection: asText(scope.selection),
    scopeLabel: asText(scope.label),
    needsDeliveryCheck: delivery !== "ok" && delivery !== "deferred",
    managers: canSelect && Array.isArray(reply.regionalOptions) ? parseManagers(reply, true) : undefined,
    detail: detailCity
      ? { city: detailCity, plan, error: plan ? "" : asText(detail.error) || "Состав плана недоступен" }
      : undefined,
  };
}
