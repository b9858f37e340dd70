// Every request of the plan, and the guard against late answers.
import type { DayPlan, DayPlanOptions } from "../../contracts/day-plan";
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { exchange, isSavedCopy, withQuery } from "../../lib/net/api";
import { asNumber, errorMessage, isRecord } from "../../lib/parse";
import { apiScope, currentActorKey } from "./options";
import { judgeSavedPlan } from "./saved-copy";

export const PLAN_PATH = "/api/operations/day-plan";

/** The server said no. A failure of any other kind has no status: the request may have been applied. */
export class PlanRefusal extends Error {
  readonly status: number;
  readonly code: string;
  readonly body: Reply;

  constructor(status: number, body: Reply) {
    super(body.error || `Ошибка ${status}`);
    this.status = status;
    this.code = body.code ?? body.errorCode ?? "";
    this.body = body;
  }
}

export function isDenial(error: unknown): boolean {
  return error instanceof PlanRefusal && (error.status === 401 || error.status === 403);
}

/** One line for a person. A failed `fetch` speaks the browser's English. */
export function failureText(error: unknown): string {
  if (error instanceof TypeError) return "Нет связи с сервером. Проверьте подключение и повторите.";
  return errorMessage(error, "Не удалось выполнить запрос");
}

/** Within 20 seconds. The transport keeps leased reads on the device and answers them when the network fails. */
export async function request(host: Pick<Host, "transport">, url: string, init: RequestInit = {}): Promise<Reply> {
  const answer = await exchange(host.transport, url, { headers: { Accept: "application/json" }, ...init });
  const { response, reply } = answer;
  // An unreadable body under a good status proves nothing either way.
  if (response.ok && reply.receiptUnknown) return {};
  if (!response.ok || reply.ok === false) throw new PlanRefusal(response.status, reply);
  if (isSavedCopy(answer) && url.startsWith(PLAN_PATH)) {
    const savedAt = asNumber(reply.offlineSavedAt);
    if (savedAt <= 0 || savedAt > Date.now()) throw new Error("Сохранённый план не подтверждён");
  }
  return reply;
}

function isPlan(value: unknown): value is DayPlan {
  return isRecord(value) && isRecord(value.header);
}

/** The reply itself, or what it wraps in `plan`. */
export function planIn(reply: Reply): DayPlan | undefined {
  const { plan, offlineSavedAt } = reply;
  if (!isPlan(plan)) return isPlan(reply) ? reply : undefined;
  return offlineSavedAt === undefined ? plan : { ...plan, offlineSavedAt: asNumber(offlineSavedAt) };
}

export async function readPlan(host: Pick<Host, "transport">, options: DayPlanOptions): Promise<DayPlan> {
  const { surface, viewUid } = apiScope(options);
  const query = {
    city: options.city,
    date: options.date,
    ...(surface && { surface }),
    ...(viewUid && { view_uid: viewUid }),
  };
  const plan = planIn(await request(host, withQuery(PLAN_PATH, query)));
  if (!plan) throw new Error("Сервер не вернул план");
  if (plan.offlineSavedAt !== undefined) await judgeSavedPlan(plan);
  return plan;
}

/** True while the same person with the same cities looks at the same route and city. */
export function readOwner({ state }: Pick<Host, "state">, canContinue = () => true): () => boolean {
  function worldKey(): string {
    const { profile, cities, summaryCity, route, portalMode, portalAs, bootHalted } = state;
    return JSON.stringify([currentActorKey(), profile, cities, summaryCity, route, portalMode, portalAs, bootHalted]);
  }
  const { profile } = state;
  const key = worldKey();
  return () => canContinue() && state.profile === profile && worldKey() === key;
}
