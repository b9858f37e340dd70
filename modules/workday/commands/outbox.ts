// The open day's side of the device's outbox: its shifts, its plan and its checks wait there as one chain.
import type { OfflineCommandInit } from "../../../contracts/offline-operations";
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { WorkdayContext } from "../context";
import { dayReadPath } from "../day-read";

export interface DayCommand extends OfflineCommandInit {
  path: string;
  operation: string;
  title: string;
}

/** The day read has granted this person the right to queue this day's writes, and that right still runs. */
export function offlineDayReady({ state, host }: WorkdayContext): boolean {
  const granted = state._dayOfflineContext;
  if (granted?.dayId !== state.dayId || !globalThis.TarkelOfflineResources?.canWrite()) return false;
  const leases = globalThis.TarkelOfflineOperations?.capabilities({ offlineOperations: granted.capability });
  return leases?.some(({ city }) => city === host.city.code()) === true;
}

export function isOfThisDay({ state, host }: WorkdayContext, command: WriteBody): boolean {
  return command.entityKey === `workday:${state.dayId}` && command.expectedCity === host.city.code();
}

/** Waiting and failed, of all days, oldest first. Nothing while the outbox is closed to this page. */
export async function commandsOnDevice(): Promise<OutboxEntry[] | undefined> {
  const scope = globalThis.TarkelOfflineResources?.scope();
  const entries = scope ? await globalThis.TarkelPWA?.queuedEntries() : undefined;
  if (globalThis.TarkelOfflineResources?.scope() !== scope) return undefined;
  return entries?.filter(({ meta }) => meta.kind === "operation-command" && meta.personalScope === scope);
}

/**
 * A device whose database cannot be read has none to wait for, as long as the server is within reach: else no sum would
 * leave this page. Should something wait there after all, the server judges it by its revision.
 */
export async function commandsOfDay(context: WorkdayContext): Promise<OutboxEntry[]> {
  const commands = await commandsOnDevice().catch((error) => {
    if (!context.isOnline()) throw error;
    console.warn("[offline commands]", error);
    return undefined;
  });
  return (commands ?? []).filter(({ body }) => isOfThisDay(context, body));
}

export const isPlan = ({ body }: Pick<OutboxEntry, "body">) => body.offlineOperation === "workday.plan";

/** Of a plain plan this page must hold the text, or the typed sum would be gone with the command. */
function isOvertakenPlan({ owners }: WorkdayContext, entry: OutboxEntry): boolean {
  const isHeldHere = entry.body.clientKey === owners.drafts.currentPlan().command?.key;
  const overtaken = ["WORK_DAY_PLAN_MANAGED", ...(isHeldHere ? ["WORK_DAY_PLAN_CONFLICT"] : [])];
  return isPlan(entry) && overtaken.includes(entry.conflict?.code ?? "");
}

/**
 * Without a plan that somebody else's has overtaken. It can never be saved and would hold back the day's takings, or the
 * plan that is typed next; the person is shown both sums when the day is read.
 */
export async function commandsThatCount(context: WorkdayContext): Promise<OutboxEntry[]> {
  const [commands, outbox] = [await commandsOfDay(context), globalThis.TarkelPWA];
  const overtaken = commands.find((entry) => isOvertakenPlan(context, entry));
  if (!overtaken || !outbox?.chainedTo(overtaken, commands).every(isPlan)) return commands;
  await outbox.discardRejected(overtaken);
  return commandsOfDay(context);
}

export function hasBeenRefused({ status }: OutboxEntry): boolean {
  return status !== "pending";
}

/** Those that the server will still get: neither refused nor behind a refused one that they cannot do without. */
export function stillGoing(commands: OutboxEntry[]): OutboxEntry[] {
  const refused = commands.filter(hasBeenRefused);
  const held = refused.flatMap((entry) => globalThis.TarkelPWA?.chainedTo(entry, commands) ?? []);
  return commands.filter((entry) => !refused.includes(entry) && !held.includes(entry));
}

export function refusalOf({ conflict, lastError }: OutboxEntry): string {
  return conflict?.message || lastError;
}

export function createQueueing(context: WorkdayContext) {
  const { state, host } = context;
  let lastQueued: Promise<unknown> = Promise.resolve();

  /** One after the other, so that each finds the one before it. Call it only while `offlineDayReady()`. */
  return function queue({ path, method, body, operation, title }: DayCommand): Promise<Response> {
    const city = host.city.code();
    const entityKey = `workday:${state.dayId}`;
    const readPath = dayReadPath(context);
    const shown = state._dayOfflineContext?.current;
    const queued = lastQueued.then(async () => {
      // The engine takes no plan behind a refused one.
      await commandsThatCount(context);
      // The day's baseline moves with every arriving check, and the server judges these writes by revisions and
      // amounts. So a new command joins the chain that runs, whatever has been read since.
      const commands = stillGoing((await commandsOnDevice()) ?? []);
      const running = commands.findLast((entry) => entry.body.entityKey === entityKey);
      const current = running?.body.expectedCurrent ?? shown;
      const options = { domain: "workday", operation, city, current, entityKey, readPath, title };
      const response = await globalThis.TarkelOfflineOperations?.request(path, { method, body }, options);
      if (!response) throw new Error("Очередь не сохранена на устройстве");
      return response;
    });
    lastQueued = queued.catch(() => undefined);
    return queued;
  };
}
