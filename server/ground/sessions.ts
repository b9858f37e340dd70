import { deleteCookie, getCookie, setCookie } from "hono/cookie";
import { randomHex } from "./bytes";
import { type Call, Refusal } from "./http";
import type { Account, World } from "./world";

export const SESSION_COOKIE = "tarkel_session";
const LIFETIME_MS = 30 * 24 * 3_600_000;

export interface Session {
  /** May be shown in a list of devices; the token never is. */
  id: string;
  token: string;
  account: Account;
  createdAt: number;
  lastSeenAt: number;
  userAgent: string;
  address: string;
  revoked: boolean;
}

export function openSession(world: World, account: Account, userAgent: string, address: string): Session {
  const now = world.now();
  const session = {
    id: randomHex(8),
    token: randomHex(32),
    account,
    createdAt: now,
    lastSeenAt: now,
    userAgent,
    address,
    revoked: false,
  };
  world.sessions.push(session);
  return session;
}

export function isAlive(world: World, session: Session): boolean {
  return !session.revoked && world.now() - session.lastSeenAt < LIFETIME_MS;
}

export function findSession(call: Call): Session | undefined {
  const { world } = call.var;
  const token = call.env.cookieJar?.token ?? getCookie(call, SESSION_COOKIE);
  return world.sessions.find((session) => session.token === token && isAlive(world, session));
}

/** Makes the caller's session and account known to the handlers; false when there is none. */
export function admitSession(call: Call): boolean {
  const session = findSession(call);
  if (!session) return false;
  session.lastSeenAt = call.var.world.now();
  call.set("session", session);
  call.set("account", session.account);
  return true;
}

export function demandSession(call: Call): void {
  if (!admitSession(call)) throw new Refusal(401, "Нужно войти заново", { code: "UNAUTHORIZED" });
}

export function handOutToken(call: Call, token: string): void {
  if (call.env.cookieJar) call.env.cookieJar.token = token;
  const secure = call.req.url.startsWith("https:");
  setCookie(call, SESSION_COOKIE, token, { httpOnly: true, sameSite: "Lax", secure, maxAge: LIFETIME_MS / 1000 });
}

/** The device stays signed in under a new cookie; a copy of the old one is worth nothing. */
export function replaceToken(call: Call): void {
  call.var.session.token = randomHex(32);
  handOutToken(call, call.var.session.token);
}

export function revokeSessions(world: World, account: Account, except?: Session): void {
  for (const session of world.sessions) {
    if (session.account === account && session !== except) session.revoked = true;
  }
}

export function signOut(call: Call): void {
  const session = findSession(call);
  if (session) session.revoked = true;
  deleteCookie(call, SESSION_COOKIE);
}

/** Gives the device a new session in place of any earlier one, and answers where the person goes next. */
export function signIn(call: Call, account: Account): string {
  signOut(call);
  handOutToken(call, openSession(call.var.world, account, call.req.header("User-Agent") ?? "", call.env.address).token);
  return account.rights.mustChangePassword ? "/account/password" : "/";
}
