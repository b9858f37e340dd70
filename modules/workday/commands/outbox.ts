// The open day's side of the device's outbox: its shifts, its plan and its checks wait there as one chain.
import type { OfflineCommandInit } from "../../../contracts/offline-operations";
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import { isUnseen } from "../../../lib/net/waited-writes";
import { asRecord } from "../../../lib/parse";
import { ownFields } from "../../../lib/screen/own-fields";
import type { WorkdayContext } from "../context";
import { dayReadPath } from "../day-read";

export interface DayCommand extends OfflineCommandInit {
  path: string;
  operation: string;
  title: string;
  /** The key of the command that holds what was typed there before. */
  insteadOf?: string;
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

/** With those chained to it. Of plain plans this page must hold the last text, or the typed sum would be gone with its command. */
function isOvertakenPlan({ parts }: WorkdayContext, entry: OutboxEntry, commands: OutboxEntry[]): boolean {
  const code = entry.conflict?.code ?? "";
  if (!isPlan(entry) || !["WORK_DAY_PLAN_MANAGED", "WORK_DAY_PLAN_CONFLICT"].includes(code)) return false;
  const chain = [entry, ...(globalThis.TarkelPWA?.chainedTo(entry, commands) ?? [])];
  const isHeldHere = chain.at(-1)?.body.clientKey === parts.drafts.currentPlan().command?.key;
  return chain.every(isPlan) && (isHeldHere || code === "WORK_DAY_PLAN_MANAGED");
}

/**
 * Without a plan that somebody else's has overtaken. It can never be saved and would hold back the day's takings, or the
 * plan that is typed next; the person is shown both sums when the day is read.
 */
export async function commandsThatCount(context: WorkdayContext): Promise<OutboxEntry[]> {
  const commands = await commandsOfDay(context);
  const overtaken = commands.find((entry) => isOvertakenPlan(context, entry, commands));
  if (!overtaken) return commands;
  await globalThis.TarkelPWA?.discardWithFollowers(overtaken);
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

/**
 * A command that was made without a network, and has never left, takes what is typed later into its place. Behind it that would
 * wait until somebody opens this day again, and colleagues would see half a sum first.
 */
export function isOpenToChange(context: WorkdayContext, entry: OutboxEntry): boolean {
  return isUnseen(entry) && !context.isOnline() && offlineDayReady(context);
}

export function refusalOf({ conflict, lastError }: OutboxEntry): string {
  return conflict?.message || lastError;
}

export function createQueueing(context: WorkdayContext) {
  const { state, host } = context;
  let lastQueued: Promise<unknown> = Promise.resolve();

  /** Under the key and at the place that it has. */
  async function changeWaiting(entry: OutboxEntry, { body, title }: DayCommand): Promise<Response | undefined> {
    const isChanged = await globalThis.TarkelPWA?.changeQueued(entry, (stored) => {
      if (!isOpenToChange(context, stored)) return false;
      const former = ownFields(stored.body);
      const envelope = Object.entries(stored.body).filter(([name]) => !(name in former));
      stored.body = { ...Object.fromEntries(envelope), ...asRecord(body) };
      stored.meta.title = title;
      // A camera that is typed later makes the takings no newer: the checks in between are not in them.
      if (asRecord(body).revenue !== former.revenue) stored.changedAt = Date.now();
      return true;
    });
    const answer = { ok: true, queued: true, clientKey: entry.body.clientKey };
    return isChanged ? Response.json(answer, { status: 202 }) : undefined;
  }

  /** One after the other, so that each finds the one before it. Call it only while `offlineDayReady()`. */
  return function queue(command: DayCommand): Promise<Response> {
    const { path, method, body, operation, title, insteadOf } = command;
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
      const former = insteadOf && commands.find((entry) => entry.body.clientKey === insteadOf);
      const changed = former && (await changeWaiting(former, command));
      if (changed) return changed;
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
