// What the reads, the commands and the views share: the state, and the fence that makes a late reply harmless.
import type { DutyCandidate } from "../../../contracts/hiring-attendance";
import type { Host } from "../../../contracts/host";
import { exchange } from "../../../lib/net/api";
import { errorMessage } from "../../../lib/parse";
import { type AttendanceIntent, readJournal } from "./journal";
import type { CityDuty, Queue } from "./replies";
import { demand, stopAfter } from "./values";

const BASE_PATH = "/api/hiring/attendance/";
const REQUEST_LIMIT_MS = 10_000;
/** How long a read may be acted on. */
export const LEASE_MS = 60_000;

export interface AttendanceContext {
  actorPrincipal: string;
  sessionKey: string;
  scopeKey: string;
  /** Null while all cities are shown. */
  city: string | null;
}

interface Surroundings extends Pick<Host, "transport" | "toast" | "signal"> {
  /** Nothing where the service may not run, or the rights are unconfirmed. */
  context(): AttendanceContext | undefined;
  /** A modal question would interrupt nothing now. */
  safeToOpen(): boolean;
  render(): void;
  changed(city: string | null): void;
}

type Flight = { kind: "write" } | { kind: "duty" | "candidates"; controller: AbortController; done: Promise<void> };

export interface Editor {
  /** The chosen principal; empty for nobody. */
  draft: string;
  /** The assignment's revision when editing began: the choice is never sent against another. */
  revision: number;
  options: DutyCandidate[];
  nextOffset?: number;
}

interface DeskState {
  context?: AttendanceContext;
  /** Raised whenever the replies under way are no longer wanted. */
  generation: number;
  contextGeneration: number;
  flight?: Flight;
  wanted: boolean;
  queue?: Queue;
  queueLease: number;
  city?: CityDuty;
  cityLease: number;
  /** Where a partial scan of the queue goes on. */
  offset: number;
  error?: string;
  /** The person works on without the question until the queue has been read again. */
  paused: boolean;
  editor?: Editor;
  pending: AttendanceIntent[];
  journalOK: boolean;
}

export class Refused extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

const NOTHING_READ = { queue: undefined, city: undefined, editor: undefined };

export function createDesk(around: Surroundings) {
  const state: DeskState = {
    generation: 0,
    contextGeneration: 0,
    queueLease: 0,
    cityLease: 0,
    offset: 0,
    wanted: false,
    paused: false,
    pending: [],
    journalOK: true,
  };

  function dropLeases(): void {
    Object.assign(state, { queueLease: 0, cityLease: 0, offset: 0 });
  }

  /** A command is never aborted: its reply only comes to nobody, and its intent stays in the journal. */
  function outdateFlight(): void {
    state.generation++;
    if (state.flight?.kind !== "write") state.flight?.controller.abort();
  }

  /** Another person, other rights or another city leave nothing but that person's journal. */
  function sync(): AttendanceContext | undefined {
    const context = around.signal.aborted ? undefined : around.context();
    if (JSON.stringify(context) === JSON.stringify(state.context)) return context;
    state.contextGeneration++;
    outdateFlight();
    dropLeases();
    const pending = context ? readJournal(context.actorPrincipal) : [];
    Object.assign(state, NOTHING_READ, { context, wanted: true, paused: false });
    state.pending = pending ?? [];
    state.journalOK = pending !== undefined;
    state.error = pending ? undefined : "Повреждена локальная запись неподтверждённой отправки";
    return context;
  }

  const isAvailable = () => sync() !== undefined && !document.hidden;

  function capture(): () => boolean {
    const { generation } = state;
    return () => isAvailable() && state.generation === generation;
  }

  async function ask(path: string, init: RequestInit, isCurrent: () => boolean) {
    const options: RequestInit = { ...init, cache: "no-store", credentials: "same-origin" };
    const { response, reply } = await exchange(around.transport, BASE_PATH + path, options, REQUEST_LIMIT_MS);
    demand(isCurrent(), "Контекст изменился");
    demand(
      !reply.receiptUnknown,
      init.method
        ? "Не удалось проверить, сохранилось ли изменение: ответ сервера не прочитан."
        : "Не удалось загрузить сведения о явке: сервер прислал некорректный ответ.",
    );
    if (!response.ok || reply.ok !== true)
      throw new Refused(reply.error || "Не удалось получить подтверждение", response.status);
    demand(reply.actorPrincipal === state.context?.actorPrincipal, "Ответ получен для другой сессии");
    return reply;
  }

  /** After any failure nothing can be answered or sent until a read has succeeded. */
  function fail(failure: unknown, { toast = false } = {}): void {
    const message = failure instanceof TypeError ? "Нет сети — проверь подключение и повтори" : errorMessage(failure);
    state.error = message;
    dropLeases();
    if (toast) around.toast(`${message + stopAfter(message)} Результат не подтверждён.`, "warn");
    if (failure instanceof Refused && [401, 403].includes(failure.status))
      Object.assign(state, NOTHING_READ, { paused: true });
  }

  return {
    around,
    state,
    sync,
    capture,
    ask,
    fail,
    dropLeases,
    outdateFlight,
    isAvailable,
    render: around.render,
    isSafe: () => isAvailable() && around.safeToOpen(),
    isUsable: (lease: "queueLease" | "cityLease") => isAvailable() && performance.now() < state[lease],
    heldMark: (interviewId: string) =>
      state.pending.find(({ kind, body }) => kind === "mark" && body.interviewId === interviewId),
    heldResponsible: (city: string) =>
      state.pending.find(({ kind, body }) => kind === "responsible" && body.city === city),
  };
}

export type Desk = ReturnType<typeof createDesk>;
