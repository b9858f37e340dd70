import type { CabinetAccount } from "../../contracts/portal-profile";
import { MIN_PASSWORD_LENGTH } from "../../lib/domain/password";
import { asText } from "../../lib/parse";
import { changeLogin, isLoginAwaited } from "../cities/regionals";
import type { Call } from "../ground/call";
import { readText } from "../ground/fields";
import { type Http, Refusal } from "../ground/http";
import type { Entity } from "../ground/offline/operation";
import { hashPassword, passwordMatches } from "../ground/passwords";
import { actorRefOf, profileOf } from "../ground/profile";
import { isPhotographer, isSignedIn, noCity } from "../ground/rights";
import { write } from "../ground/route";
import { goOnIn, revokeSessions } from "../ground/sessions";
import type { Account, World } from "../ground/world";
import { unbindDevices } from "../passkeys/records";
import { asOneGuess } from "./guesses";

export function findAccount(world: World, login: string): Account | undefined {
  return world.accounts.find((account) => account.login === login.trim().toLowerCase());
}

/** Comparing takes a while. A password that was replaced meanwhile opens nothing, or its thief would stay in. */
async function isPasswordOf(account: Account, password: unknown): Promise<boolean> {
  const stored = account.password;
  return (await passwordMatches(asText(password), stored)) && account.password === stored;
}

/** Somebody unknown takes as long to refuse as a wrong password does, or the time would tell who has an account. */
export async function accountWith(world: World, login: string, password: unknown): Promise<Account> {
  const account = findAccount(world, login);
  const compare = async () => {
    if (account) return isPasswordOf(account, password);
    await hashPassword(asText(password));
    return false;
  };
  const isRight = await asOneGuess(world, login.trim().toLowerCase(), compare);
  if (account && isRight) return account;
  throw new Refusal(400, "Неверный логин или пароль");
}

export async function confirmCurrentPassword(
  { world, account }: Pick<Call, "world" | "account">,
  password: unknown,
): Promise<void> {
  if (await asOneGuess(world, account.login, () => isPasswordOf(account, password))) return;
  throw new Refusal(400, "Текущий пароль указан неверно", { code: "WRONG_PASSWORD" });
}

export function readPassword(value: unknown): string {
  const password = readText(value, "Пароль");
  if (password.length >= MIN_PASSWORD_LENGTH) return password;
  throw new Refusal(400, `Пароль должен быть не короче ${MIN_PASSWORD_LENGTH} символов`);
}

export function readLogin(value: unknown): string {
  const login = asText(value).trim().toLowerCase();
  if (/^[a-z0-9][a-z0-9._-]{2,31}$/.test(login)) return login;
  throw new Refusal(400, "Логин — от 3 до 32 латинских букв, цифр, точек, дефисов или подчёркиваний");
}

/**
 * This device stays signed in; the account's other devices must sign in with the new password. Answers how many could be
 * signed in by fingerprint until now.
 */
export function setOwnPassword(http: Http, password: string, repeated: string): number {
  const { world, account, session } = http.var;
  readPassword(password);
  if (password !== repeated) throw new Refusal(400, "Пароли не совпадают");
  account.password = hashPassword(password);
  account.passwordRevision = (account.passwordRevision ?? 0) + 1;
  account.rights.mustChangePassword = false;
  revokeSessions(world, account, session);
  goOnIn(http, session);
  return unbindDevices(world, account);
}

/** This server talks to no messenger, so nobody's Telegram is confirmed. */
export function cabinetAccountOf(account: Account | undefined): CabinetAccount {
  return { username: account?.login ?? "", has_password: Boolean(account), telegram_verified: false };
}

/** What a login or a password that waits on a device stands on: it must not replace one that was set after it. */
export function credentialBaseline(account: Account | undefined) {
  return { kind: "credential", facts: { login: account?.login ?? "", revision: account?.passwordRevision ?? 0 } };
}

const ownCredential: Entity<{ city: null }> = {
  entityKey: (_found, { account }) => `security:credential:${actorRefOf(account)}`,
  baseline: (_found, { account }) => credentialBaseline(account),
  conflictCode: "CREDENTIAL_CONFLICT",
};

/** The photographer's cabinet changes no login, and does not ask for the current password. */
export function credentialContext(call: Call) {
  const { account, input } = call;
  const target = actorRefOf(account);
  if (input.target !== target) throw new Refusal(404, "Аккаунт не найден");
  const current = credentialBaseline(account);
  const credentialStatus = {
    canChange: true,
    canChangeLogin: !isPhotographer(account),
    requiresCurrentPassword: !isPhotographer(account),
    login: account.login,
    userId: account.id,
    revision: current.facts.revision,
  };
  return { entityKey: `security:credential:${target}`, current, credentialStatus };
}

export const credentialRoutes = [
  write("POST /api/me/password", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    offline: { ...ownCredential, name: "security.password" },
    prepare: (call) => confirmCurrentPassword(call, call.body.currentPassword),
    apply({ world, account, body, http }) {
      const unboundDevices = setOwnPassword(http, asText(body.password), asText(body.passwordRepeat));
      return { ok: true, user: profileOf(world, account), unboundDevices };
    },
  }),
  // The photographer's cabinet does not ask for the current password.
  write("POST /api/my/password", {
    who: isPhotographer,
    personal: true,
    find: noCity,
    offline: { ...ownCredential, name: "employee.password" },
    apply({ account, body, http }) {
      setOwnPassword(http, asText(body.password), asText(body.password_repeat ?? body.passwordRepeat));
      return { ok: true, account: cabinetAccountOf(account) };
    },
  }),
  write("POST /api/me/login", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    offline: { ...ownCredential, name: "security.login" },
    prepare: (call) => confirmCurrentPassword(call, call.body.currentPassword),
    apply({ world, account, session, body, http }) {
      const login = readLogin(body.login);
      const holder = findAccount(world, login);
      if (holder ? holder !== account : isLoginAwaited(world, login)) throw new Refusal(409, "Этот логин уже занят");
      changeLogin(world, account, login);
      goOnIn(http, session);
      return { ok: true, login, user: profileOf(world, account) };
    },
  }),
];
