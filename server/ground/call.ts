import type { Body, Http } from "./http";
import { type Chain, NO_CHAIN } from "./offline/chain";
import type { Account, Author, Session } from "./world";

/** What somebody asks for. It needs no request: a test or due work can make one. */
export interface Call extends Author {
  account: Account;
  /** The query, the body and the path's `:parameters` in one; the later ones win. */
  input: Body;
}

/** A call that came over the network. */
export interface RequestCall extends Call {
  /** The JSON body alone, as it was sent. */
  body: Body;
  session: Session;
  http: Http;
  /** What the offline commands before this one have changed; nothing for any other call. */
  chain: Chain;
}

export function callOf(http: Http, body: Body = {}): RequestCall {
  const { world, account, session } = http.var;
  const input = { ...http.req.query(), ...body, ...http.req.param() };
  return { world, account, source: "crm", input, body, session, http, chain: NO_CHAIN };
}

/** What a device sends without a network arrives late, and says how long it has waited. */
export function sentAt({ world, http }: RequestCall): number {
  return world.now() - Math.max(0, Number(http.req.header("X-Tarkel-Waited-Ms")) || 0);
}
