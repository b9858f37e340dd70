import type { Context, Hono } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import { isRecord, parseJson } from "../../lib/parse";
import type { Account, Session, World } from "./world";

const MAX_DEPTH = 32;

/** What the transport knows about whoever sent a request. */
export interface Caller {
  address: string;
  /** Stands in for the cookie where there is none: a browser drops that header from a constructed request. */
  cookieJar?: { token: string };
  /** Resolves once all that has happened is on the disk, and refuses where it takes no more. Absent where nothing is kept. */
  store?(): Promise<void>;
}

/** `session` and `account` are set on every route behind the sign-in check. */
export interface Scope {
  Bindings: Caller;
  Variables: { world: World; session: Session; account: Account };
}

export type Router = Hono<Scope>;
/** The bare exchange, for headers and cookies. */
export type Http = Context<Scope>;
export type Body = Record<string, unknown>;

/** A "no" for the person. Throw it before anything is changed: nothing is rolled back. */
export class Refusal extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    message: string,
    readonly fields: Body = {},
  ) {
    super(message);
  }
}

function nestsDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== "object" || value === null) return false;
  return levels === 0 || Object.values(value).some((member) => nestsDeeperThan(levels - 1, member));
}

/** Whatever walks the body later may do so by recursion. */
export async function readBody(http: Http): Promise<Body> {
  if (/^multipart\/form-data\b/i.test(http.req.header("Content-Type") ?? "")) return readForm(http);
  const body = parseJson((await http.req.text()) || "{}");
  if (!isRecord(body) || nestsDeeperThan(MAX_DEPTH, body)) throw new Refusal(400, "Ожидается JSON-объект");
  return body;
}

/** A form that cannot be read counts as an empty one. */
export function readForm(http: Http): Promise<Body> {
  return http.req.parseBody().catch(() => ({}));
}

/** Safari plays a video, and Chromium moves within a recording, only where the server hands it out in pieces. */
export function askedRange(request: Request, size: number): [first: number, last: number] | undefined {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get("Range") ?? "") ?? [];
  const range: [number, number] = [Number(first), Math.min(size - 1, Number(last || size))];
  return range[0] <= range[1] ? range : undefined;
}
