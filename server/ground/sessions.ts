import { deleteCookie, getCookie, setCookie } from "hono/cookie";
import { DAY_MS } from "../../lib/durations";
import { randomHex, sha256Of } from "./bytes";
import { type Http, Refusal } from "./http";
import type { Account, Session, World } from "./world";

export const SESSION_COOKIE = "tarkel_session";
const ACCESS_CLOSED = "Доступ закрыт. Обратись к руководителю";
const LIFETIME_MS = 30 * DAY_MS;

export function openSession(
  world: World,
  account: Account,
  userAgent: string,
  address: string,
  device = randomHex(16),
): Session {
  const now = world.now();
  const session = {
    id: randomHex(8),
    tokenDigest: "",
    account,
    device,
    createdAt: now,
    lastSeenAt: now,
    userAgent,
    address,
    revoked: false,
  };
  world.sessions.push(session);
  return session;
}

/** The only one that opens the session from now on. Nobody else can name it: of what is stored it cannot be read. */
export function newToken(session: Session): string {
  const token = randomHex(32);
  session.tokenDigest = sha256Of(token);
  return token;
}

export function expiryOf(session: Session): number {
  return session.lastSeenAt + LIFETIME_MS;
}

export function isAlive(world: World, session: Session): boolean {
  return !session.revoked && world.now() < expiryOf(session);
}

export function tokenOf(http: Http): string {
  return http.env.cookieJar?.token ?? getCookie(http, SESSION_COOKIE) ?? "";
}

/** The sign-in that a token names, also one that has ended. */
export function sessionUnder({ sessions }: World, token: string): Session | undefined {
  const digest = sha256Of(token);
  return sessions.find(({ tokenDigest }) => tokenDigest === digest);
}

const namedSession = (http: Http) => sessionUnder(http.var.world, tokenOf(http));

function findSession(http: Http): Session | undefined {
  const session = namedSession(http);
  return session && isAlive(http.var.world, session) ? session : undefined;
}

/** Everybody who is signed in on this one's device, the longest first. */
export function sessionsBeside(world: World, { device }: Session): Session[] {
  return world.sessions.filter((session) => session.device === device && isAlive(world, session));
}

/** Makes the caller's session and account known to the handlers; false when there is none. */
export function admitSession(http: Http): boolean {
  const session = findSession(http);
  if (!session) return false;
  session.lastSeenAt = http.var.world.now();
  http.set("session", session);
  http.set("account", session.account);
  return true;
}

export function demandSession(http: Http): void {
  if (!admitSession(http)) throw new Refusal(401, "Нужно войти заново", { code: "UNAUTHORIZED" });
}

export function handOutToken(http: Http, token: string): void {
  if (http.env.cookieJar) http.env.cookieJar.token = token;
  const secure = http.req.url.startsWith("https:");
  setCookie(http, SESSION_COOKIE, token, { httpOnly: true, sameSite: "Lax", secure, maxAge: LIFETIME_MS / 1000 });
}

/** The device goes on in this session under a new cookie; a copy of its old one is worth nothing. */
export function goOnIn(http: Http, session: Session): void {
  handOutToken(http, newToken(session));
}

export function revokeSessions(world: World, account: Account, except?: Session): void {
  for (const session of world.sessions) {
    if (session.account === account && session !== except) session.revoked = true;
  }
}

/** Ends every account of the device. */
export function signOut(http: Http): void {
  const session = namedSession(http);
  for (const each of session ? sessionsBeside(http.var.world, session) : []) each.revoked = true;
  deleteCookie(http, SESSION_COOKIE);
}

/**
 * Opens a session on this device and answers the page to go to. Other accounts of the device are signed out, unless `isAdded`:
 * then this one joins them, if they are still signed in.
 */
export function signIn(http: Http, account: Account, { isAdded = false } = {}): string {
  if (account.isClosed) throw new Refusal(400, ACCESS_CLOSED);
  const { world } = http.var;
  const present = isAdded ? findSession(http) : undefined;
  if (!present) signOut(http);
  for (const earlier of present ? sessionsBeside(world, present) : []) {
    if (earlier.account === account) earlier.revoked = true;
  }
  const userAgent = http.req.header("User-Agent") ?? "";
  goOnIn(http, openSession(world, account, userAgent, http.env.address, present?.device));
  return account.rights.mustChangePassword ? "/account/password" : "/";
}
