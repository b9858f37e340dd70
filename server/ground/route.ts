// A route is declared, never wired by hand: the declaration says who may call it, and the same steps run for all.
import { callOf, type RequestCall } from "./call";
import { type Body, type Http, readBody } from "./http";
import { type Access, demandCity, demandRight, type Found, type Located } from "./rights";
import { demandSession } from "./sessions";
import { runWrite, type Write } from "./writes";

type WriteMethod = "POST" | "PUT" | "PATCH" | "DELETE";

/** Whatever else a reply holds, it says `ok`: a refusal is thrown, never returned. */
export type Accepted = { ok: true };

export interface Route {
  method: string;
  path: string;
  /** Null where no sign-in is needed. */
  access: (Access & Located<Found>) | null;
  handle(http: Http): Response | Promise<Response>;
}

interface Read<Subject extends Found, Reply> extends Access, Located<Subject> {
  /** JSON, or a response of its own for a file. */
  reply(call: RequestCall, found: Subject): Reply | Response | Promise<Reply | Response>;
}

function route(address: string, access: Route["access"], handle: Route["handle"]): Route {
  const [method = "", path = ""] = address.split(" ");
  return { method, path, access, handle };
}

async function answer<Subject extends Found, Reply extends Accepted>(
  http: Http,
  declared: Read<Subject, Reply>,
  body?: Body,
): Promise<Response> {
  demandSession(http);
  const call = callOf(http, body);
  demandRight(call.account, declared);
  const found = declared.find(call);
  demandCity(call.account, found.city);
  const reply: object = await declared.reply(call, found);
  return reply instanceof Response ? reply : http.json(reply);
}

export function read<Subject extends Found, Reply extends Accepted>(
  address: `GET /${string}`,
  declared: Read<Subject, Reply>,
): Route {
  return route(address, declared, (http) => answer(http, declared));
}

/** A read whose question is too long for an address. Observers may ask it too. */
export function readByPost<Subject extends Found, Reply extends Accepted>(
  address: `POST /${string}`,
  declared: Read<Subject, Reply>,
): Route {
  return route(address, { ...declared, personal: true }, async (http) => answer(http, declared, await readBody(http)));
}

export function write<Subject extends Found, Reply extends Accepted, Prepared = undefined>(
  address: `${WriteMethod} /${string}`,
  declared: Write<Subject, Reply, Prepared>,
): Route {
  return route(address, declared, async (http) => http.json(await runWrite(http, declared)));
}

/** Answers anybody on the network, signed in or not. */
export function withoutSignIn(address: `${"GET" | WriteMethod} /${string}`, handle: Route["handle"]): Route {
  return route(address, null, handle);
}
