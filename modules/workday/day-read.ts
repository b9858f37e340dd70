import type { Reply } from "../../contracts/reply";
import type { DayFinance, WorkdayScope } from "../../contracts/workday";
import { workdayPath } from "../../lib/net/early-reads";
import { asNumber, asRecord, asRecords, isCount } from "../../lib/parse";
import type { WorkdayContext } from "./context";
import { requestJsonTimed } from "./controller/requests";
import { asServerId } from "./row-codec/read-row";
import { asTransient, isTransientReply, TransientError } from "./writes";

const NOT_OPENED = "Не удалось открыть смену";

/** The revision of the day that a reply names, if it names one. */
export function readWorkdayRevision(reply: Reply): number | undefined {
  const revision = reply.revision ?? asRecord(reply.day).revision ?? undefined;
  if (revision === undefined || isCount(revision)) return revision;
  throw new Error("Ревизия рабочего дня не подтверждена. Обнови рабочий день.");
}

/** Nothing without the net. An amount that comes as a text is a number, or a sum would join the digits of two. */
export function readDayFinance(value: unknown): DayFinance | null {
  const finance = asRecord(value);
  const net = asNumber(finance.net, Number.NaN);
  if (Number.isNaN(net)) return null;
  const figures = Object.entries(finance).map(([name, figure]) => {
    const amount = typeof figure === "string" ? asNumber(figure, Number.NaN) : Number.NaN;
    return [name, Number.isNaN(amount) ? (figure ?? undefined) : amount];
  });
  return { ...Object.fromEntries(figures), net };
}

export function dayReadPath({ host, state }: WorkdayContext): string {
  return workdayPath(host.city.code(), state.date);
}

/** GET `/api/work-day` for the current city and date. Throws unless the answer is that very day, whole. */
export async function readDay(context: WorkdayContext, signal?: AbortSignal, timeoutMs?: number): Promise<Reply> {
  const city = context.host.city.code();
  const { date } = context.state;
  const { response, data } = await requestJsonTimed(
    context,
    dayReadPath(context),
    { cache: "no-store", signal },
    timeoutMs,
  ).catch(asTransient);
  if (!response.ok || data.ok !== true) {
    const message = data.error || NOT_OPENED;
    throw isTransientReply(response.status, data) ? new TransientError(message) : new Error(message);
  }
  // Taking a reply without its shifts at its word would empty the screen.
  const isThisDay = (data.city ?? city) === city && (data.date ?? date) === date;
  if (!isThisDay || !Array.isArray(data.shifts) || asServerId(asRecord(data.day).id) === null) {
    throw new TransientError(NOT_OPENED);
  }
  readWorkdayRevision(data);
  return data;
}

/** A write that waits on the device relies on the baseline that it was made against. */
function takeOfflineContext({ state, parts }: WorkdayContext, reply: Reply): void {
  const capability = asRecord(reply.offlineOperations);
  const { dayId } = state;
  if (capability.protocol !== 3 || !reply.offlineCurrent || dayId === null) return;
  const hasLocalWrite = parts.drafts.hasUnconfirmedPlan() || state.rows.some((row) => row._unsynced);
  const held = hasLocalWrite && state._dayOfflineContext?.dayId === dayId ? state._dayOfflineContext : undefined;
  state._dayOfflineContext = { capability, current: held?.current ?? reply.offlineCurrent, dayId };
}

/** For a copy from the device that is behind the screen or its draft: the revision that those hold. */
export function revisionAheadOf({ parts }: WorkdayContext, reply: Reply): number | undefined {
  return reply.offlineSavedAt ? parts.drafts.revisionAheadOf(readWorkdayRevision(reply) ?? 0) : undefined;
}

export function lockPlanField({ state, elements, canWriteWorkday }: WorkdayContext): void {
  const isLocked = state.planManaged || state.dayClosedPersisted || !canWriteWorkday();
  if (elements.planInput && elements.planInput.readOnly !== isLocked) elements.planInput.readOnly = isLocked;
}

/** Takes what every write of the day builds on: its id, its revision, and the plan that goes with that revision. */
export function takeDayIdentity(context: WorkdayContext, reply: Reply, scope: WorkdayScope): void {
  const { state } = context;
  const day = asRecord(reply.day);
  state.dayId = asServerId(day.id);
  state._workdayDayScope = scope;
  const laterRevision = revisionAheadOf(context, reply);
  state.dayRevision = laterRevision ?? readWorkdayRevision(reply) ?? state.dayRevision;
  state.planManaged = reply.planManaged === true || day.planManaged === true;
  state.approvedBonuses = asRecords(reply.approvedBonuses);
  takeOfflineContext(context, reply);
  if (laterRevision === undefined) context.parts.drafts.takeServerPlan(asNumber(day.plan));
  lockPlanField(context);
}
