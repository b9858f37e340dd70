import type { Context, Hono } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import { isRecord, parseJson } from "../../lib/parse";
import type { Session } from "./sessions";
import type { Account, World } from "./world";

/** What the transport knows about whoever sent a request. */
export interface Caller {
  address: string;
  /** Stands in for the cookie where there is none: a browser drops that header from a constructed request. */
  cookieJar?: { token: string };
}

/** `session` and `account` are set on every route behind the sign-in check. */
export interface Scope {
  Bindings: Caller;
  Variables: { world: World; session: Session; account: Account };
}

export type Routes = Hono<Scope>;
export type Call = Context<Scope>;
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

export async function readBody(call: Call): Promise<Body> {
  const body = parseJson((await call.req.text()) || "{}");
  if (!isRecord(body)) throw new Refusal(400, "Ожидается JSON-объект");
  return body;
}
