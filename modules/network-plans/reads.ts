// The network's read, and the plans of a server that does not send them along with the facts.
import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import type { Reply } from "../../contracts/reply";
import { addDaysIso, isIsoDate } from "../../lib/domain/dates";
import { acceptedRead, readJson, type Transport } from "../../lib/net/api";
import { sameDisplayObservation } from "../../lib/net/read-boundary";
import { asRecord, asRecords, asText, errorMessage, isRecord, parseJson } from "../../lib/parse";
import { createRead } from "../../lib/screen/read";
import { type Network, type NetworkRequest, parseNetwork } from "./reply";

/**
 * Counts all attempts, the first included.
 */
const TRIES = 3;

/** What is read beside the facts is shown with them only if both are one observation. */
const MISMATCH = "Планы и факты требуют повторной загрузки";

/** The server asks for a repeat when the figures moved while it counted them. Its word for a refusal is remembered. */
function patientTransport(transport: Transport, remember: (code: string) => void): Transport {
  async function request(url: RequestInfo | URL, init?: RequestInit, tries = TRIES): Promise<Response> {
    const response = await transport.request(url, init);
    // A body can be read only once, so the code is taken from a clone and the caller still gets an
    // unread response. A success yields an empty code, which clears the one remembered before.
    const code = response.ok ? "" : asText(asRecord(parseJson(await response.clone().text())).code);
    remember(code);
    const isMoving = response.status === 503 && code === "FINANCIAL_READ_RETRY";
    // Repeats at once, without a pause. `tries` goes 3, 2, 1, and the third response is returned
    // whatever it says.
    return isMoving && tries > 1 ? request(url, init, tries - 1) : response;
  }
  return { ...transport, request: (url, init) => request(url, init) };
}

/** The plans know no "all": who may see every city sees it as a director. */
function planScope({ role, manager }: NetworkRequest): Record<string, string> {
  if (manager === "all") return { surface: "director", role };
  return { surface: "regional", ...(manager && { view_uid: manager }), role };
}

/**
 * A failure ends as an "error" state and not as a rejection, so one city's unreadable detail
 * doesn't cost the network its figures.
 */
async function planDetail(
  transport: Transport,
  reply: Reply,
  request: NetworkRequest,
  date: string,
  signal: AbortSignal,
) {
  const query = { city: request.detailCity, date, ...planScope(request) };
  try {
    const answer = acceptedRead(
      await readJson(transport, "/api/operations/day-plan", query, signal),
      "План не загрузился",
    );
    if (!sameDisplayObservation(answer, reply)) throw new Error(MISMATCH);
    // The plan may come wrapped in `plan` or be the reply itself.
    return { state: "available", plan: isRecord(answer.plan) ? answer.plan : answer };
  } catch (error) {
    return { state: "error", error: errorMessage(error, "План не загрузился") };
  }
}

/** Gives the facts of a server without the projection the plans that it keeps at another address. */
async function withPlans(transport: Transport, reply: Reply, request: NetworkRequest, signal: AbortSignal) {
  const { date, day, detailCity } = request;
  // An explicit date wins over "tomorrow". Otherwise a city whose business date is 2026-07-16 gets
  // the plan date 2026-07-17; a date that isn't valid is kept unshifted.
  const isNextDay = !date && day === "tomorrow";
  const rows = asRecords(reply.cities).map((row) => {
    const businessDate = asText(row.businessDate);
    return {
      ...row,
      city: asText(row.city),
      planDate: isNextDay && isIsoDate(businessDate) ? addDaysIso(businessDate, 1) : businessDate,
    };
  });
  // Cities may be on different business dates, so each distinct valid day is asked for once. A row
  // without a valid date finds no board below and ends as "missing".
  const dates = [...new Set(rows.map(({ planDate }) => planDate))].filter(isIsoDate);
  const boards = await Promise.all(
    dates.map(async (planDate) => {
      const query = { date: planDate, ...planScope(request) };
      try {
        const answer = await readJson(transport, "/api/operations/day-plans", query, signal);
        const board = acceptedRead(answer, "План не загрузился");
        if (!sameDisplayObservation(board, reply)) throw new Error(MISMATCH);
        return { planDate, plans: asRecords(board.cities), error: undefined };
      } catch (error) {
        // Only the cities of this day lose their plans; the boards of other days still count.
        return { planDate, plans: [], error: errorMessage(error, "План не загрузился") };
      }
    }),
  );
  const cities = rows.map((row) => {
    const board = boards.find(({ planDate }) => planDate === row.planDate);
    // Both the city and the day must match, so a board's row for another date is never taken for
    // this one.
    const plan = board?.plans.find(({ city, businessDate }) => city === row.city && businessDate === row.planDate);
    // `state` comes after the spread and so replaces any state that the plan itself carries.
    return { ...row, planning: plan ? { ...plan, state: "available" } : { state: "missing", error: board?.error } };
  });
  const detailed = cities.find(({ city }) => city === detailCity);
  const detail = detailed && (await planDetail(transport, reply, request, detailed.planDate, signal));
  // One city without a plan, or a detail that failed, makes the whole projection "partial". When
  // no detail was read, that part counts as available.
  const complete =
    cities.every(({ planning }) => planning.state === "available") && (detail?.state ?? "available") === "available";
  const state = complete ? "available" : "partial";
  // Takes the form of a reply that came with its projection, so the same parser handles both.
  // Under an explicit date the day is given as "today".
  return {
    ...reply,
    cities,
    planProjection: { version: 1, day: date ? "today" : day, state, complete, detailCity: detailCity || null },
    planDetails: detail && { [detailCity]: detail },
  };
}

interface NetworkReadOptions {
  url(): string | undefined;
  request(): NetworkRequest;
  readAhead(): Network | undefined;
  changed(): void;
}

/** The live refresh knows since when nothing has changed. */
export type RenewOptions = Pick<Partial<LiveReloadContext>, "canContinue" | "currentSince">;

interface Turn {
  url: string | undefined;
  result: Promise<boolean>;
  /**
   * Shared and still growing while the turn waits: whoever comes meanwhile is added to this same
   * array.
   */
  callers: RenewOptions[];
}

export function createNetworkRead(host: Host, options: NetworkReadOptions) {
  let code = "";
  // The request as it was when the query was built. Completing and parsing use this copy, so a
  // choice changed during the read isn't applied to the reply of the older one.
  let asked = options.request();
  let running: Turn | undefined;
  let waiting: Turn | undefined;
  const transport = patientTransport(host.transport, (told) => {
    code = told;
  });

  const read = createRead<Network>(
    { transport: { ...host.transport, ...transport }, capture: host.capture },
    {
      url: options.url,
      bare: true,
      extraQuery(): Record<string, string> {
        asked = options.request();
        return asked.detailCity ? { detail_city: asked.detailCity } : {};
      },
      complete: async (reply, signal) =>
        reply.planProjection === undefined ? withPlans(transport, reply, asked, signal) : reply,
      parse: (reply) => parseNetwork(reply, asked),
      readAhead: options.readAhead,
      onNews: options.changed,
      failure: "Не удалось обновить данные.",
      limitMs: 25_000,
      timeoutText: "Сервер не ответил вовремя. Повторите обновление.",
    },
  );

  // A caller without `canContinue` always wants the result; one that still does is enough to keep
  // a shared read going.
  const isWanted = (callers: readonly RenewOptions[]) => callers.some(({ canContinue }) => canContinue?.() !== false);

  function begin(callers: RenewOptions[]): Promise<boolean> {
    // The latest moment wins, and a caller that names none counts as infinity, so it outweighs
    // those that do.
    const currentSince = Math.max(...callers.map((caller) => caller.currentSince ?? Number.POSITIVE_INFINITY));
    const canContinue = () => isWanted(callers);
    const result = read.data ? read.refresh({ canContinue, currentSince }) : read.load();
    const turn = { url: options.url(), result, callers };
    running = turn;
    void result.then(() => {
      // A read for another address may have taken over meanwhile, and the end of the older one
      // must not clear it.
      if (running === turn) running = undefined;
    });
    return result;
  }

  /**
   * Never joins a request that may have left before the change that is looked for: it waits for its end and asks once
   * more, for everybody who came meanwhile.
   */
  async function renew(caller: RenewOptions = {}): Promise<boolean> {
    const url = options.url();
    // A read of another address is no reason to wait: the new one begins at once.
    if (!running || running.url !== url) return begin([caller]);
    if (!waiting || waiting.url !== url) {
      // Empty at first, yet never seen so: the callback below runs only after this function has
      // added its caller. The array also serves as the turn's identity, so a turn replaced by one
      // for another address doesn't clear its successor.
      const callers: RenewOptions[] = [];
      const result = running.result.then(() => {
        if (waiting?.callers === callers) waiting = undefined;
        // Asks nothing and yields false if the address has changed or nobody who waited still
        // wants the answer.
        return options.url() === url && isWanted(callers) && begin(callers);
      });
      waiting = { url, callers, result };
    }
    waiting.callers.push(caller);
    // The read may have gone on for others alone, so each caller is judged once more by its own
    // wish.
    return (await waiting.result) && isWanted([caller]);
  }

  return {
    renew,
    data: () => read.data,
    status: () => read.status,
    refusalCode: () => code,
  };
}
