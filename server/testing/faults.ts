// A bad network and a sick server, on demand. Faults stand in front of the whole server, static files included.
import { sleep } from "../../lib/async";
import { asRecord, parseJson } from "../../lib/parse";

interface RequestPattern {
  /** One method, or "WRITE" for all but GET and HEAD. */
  method?: string;
  /** A text must equal the path; a regular expression is searched in the path with its query. */
  path?: string | RegExp;
  login?: string;
}

export interface FaultPattern extends RequestPattern {
  /** Strikes only the N-th matching request, counted from 1. */
  nth?: number;
  /** Strikes every N-th matching request. */
  every?: number;
  /** Ends by itself after so many strikes. */
  times?: number;
}

export interface SeenRequest {
  method: string;
  path: string;
  query: string;
  /** Empty when nobody is signed in. */
  login: string;
  /** The JSON body of a write. */
  body: Record<string, unknown>;
  /** Of the server's own answer; undefined while the request has not reached the server. */
  status?: number;
  struck: boolean;
}

interface Fault {
  readonly hits: number;
  /** Settles when the fault first takes effect. */
  readonly hit: Promise<void>;
  /** Ends the fault and lets held requests go on. */
  off(): void;
}

/** The caller gets no answer at all. Each transport turns this into its own kind of network failure. */
export class ConnectionCut extends Error {}

type Answer = () => Promise<Response>;
type Effect = (answer: Answer, strike: { announce(): void; ended: Promise<void> }) => Promise<Response>;

interface Rule {
  strikes(request: SeenRequest): boolean;
  wrap(answer: Answer): Answer;
  off(): void;
}

function matches({ method, path, login }: RequestPattern, request: SeenRequest): boolean {
  const methodFits = method === "WRITE" ? !["GET", "HEAD"].includes(request.method) : method === request.method;
  const pathFits = path instanceof RegExp ? path.test(request.path + request.query) : path === request.path;
  return (!method || methodFits) && (!path || pathFits) && (!login || login === request.login);
}

function signal(): { fire(): void; fired: Promise<void> } {
  let fire = () => {};
  const fired = new Promise<void>((resolve) => {
    fire = resolve;
  });
  return { fire, fired };
}

function garbage(): Response {
  return new Response("<html><body>Подключись к сети Wi-Fi</body></html>", {
    headers: { "Content-Type": "text/html; charset=utf-8", "Cache-Control": "no-store" },
  });
}

function cutConnection(): never {
  throw new ConnectionCut();
}

export function createFaults() {
  const rules = new Set<Rule>();
  const seen: SeenRequest[] = [];

  function add(pattern: FaultPattern, effect: Effect): Fault {
    const { nth, every = 1, times = Number.POSITIVE_INFINITY } = pattern;
    const [hit, ended] = [signal(), signal()];
    let matched = 0;
    let hits = 0;
    const rule: Rule = {
      strikes(request) {
        if (!matches(pattern, request)) return false;
        matched += 1;
        const due = hits < times && (nth ? matched === nth : matched % every === 0);
        if (due) hits += 1;
        return due;
      },
      wrap: (answer) => () => effect(answer, { announce: hit.fire, ended: ended.fired }),
      off() {
        rules.delete(rule);
        ended.fire();
      },
    };
    rules.add(rule);
    return {
      get hits() {
        return hits;
      },
      hit: hit.fired,
      off: rule.off,
    };
  }

  /** The request has not been applied when `act` runs. */
  function before(pattern: FaultPattern, act: (answer: Answer, ended: Promise<void>) => Response | Promise<Response>) {
    return add(pattern, async (answer, { announce, ended }) => {
      announce();
      return act(answer, ended);
    });
  }

  /** The request has been applied when `act` runs. */
  function after(pattern: FaultPattern, act: (reply: Response, ended: Promise<void>) => Response | Promise<Response>) {
    return add(pattern, async (answer, { announce, ended }) => {
      const reply = await answer();
      announce();
      return act(reply, ended);
    });
  }

  const switches = {
    delay: (pattern: FaultPattern, ms: number) => before(pattern, (answer) => sleep(ms).then(answer)),
    hold: (pattern: FaultPattern) => before(pattern, (answer, ended) => ended.then(answer)),
    cut: (pattern: FaultPattern) => before(pattern, cutConnection),
    garble: (pattern: FaultPattern) => before(pattern, garbage),
    refuse: (pattern: FaultPattern, status = 503, body: object = { ok: false, error: "Сервер временно недоступен" }) =>
      before(pattern, () => Response.json(body, { status, headers: { "Cache-Control": "no-store" } })),

    delayReply: (pattern: FaultPattern, ms: number) => after(pattern, (reply) => sleep(ms).then(() => reply)),
    holdReply: (pattern: FaultPattern) => after(pattern, (reply, ended) => ended.then(() => reply)),
    dropReply: (pattern: FaultPattern) => after(pattern, cutConnection),
    garbleReply: (pattern: FaultPattern) => after(pattern, garbage),

    /** The server gets it twice at once, as from a second tab with the same queue or a browser that sends it anew. */
    double: (pattern: FaultPattern) => before(pattern, async (answer) => (await Promise.all([answer(), answer()]))[1]),

    /** Ends every fault. */
    heal(): void {
      for (const rule of rules) rule.off();
    },
    /** Every request so far, oldest first. */
    requests: (pattern: RequestPattern = {}) => seen.filter((request) => matches(pattern, request)),
  };

  async function pass(incoming: Request, login: string, answer: (request: Request) => Promise<Response>) {
    const { method, headers, url } = incoming;
    const { pathname: path, search: query } = new URL(url);
    // Read at once: a request that is held must still be applied after its sender has given up.
    const bytes = ["GET", "HEAD"].includes(method) ? null : await incoming.arrayBuffer();
    const text = bytes && new TextDecoder().decode(bytes);
    const request: SeenRequest = { method, path, query, login, body: asRecord(parseJson(text)), struck: false };
    seen.push(request);
    const striking = [...rules].filter((rule) => rule.strikes(request));
    request.struck = striking.length > 0;
    const reachServer = async () => {
      const reply = await answer(new Request(url, { method, headers, body: bytes }));
      request.status = reply.status;
      return reply;
    };
    return striking.reduceRight((inner, rule) => rule.wrap(inner), reachServer)();
  }

  return { switches, pass };
}
