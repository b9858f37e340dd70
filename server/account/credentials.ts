import { Hono } from "hono";
import { asText } from "../../lib/parse";
import { type Call, Refusal, readBody, type Scope } from "../ground/http";
import { hashPassword, passwordMatches } from "../ground/passwords";
import { demand } from "../ground/rights";
import { replaceToken, revokeSessions } from "../ground/sessions";
import type { Account, World } from "../ground/world";
import { profileOf } from "./profile";

const MIN_PASSWORD_LENGTH = 8;

export function findAccount(world: World, login: string): Account | undefined {
  return world.accounts.find((account) => account.login === login.trim().toLowerCase());
}

/** Comparing takes a while. A password that was replaced meanwhile opens nothing, or its thief would stay in. */
export async function isPasswordOf(account: Account, password: unknown): Promise<boolean> {
  const stored = account.password;
  return (await passwordMatches(asText(password), stored)) && account.password === stored;
}

export async function confirmCurrentPassword(call: Call, password: unknown): Promise<void> {
  if (await isPasswordOf(call.var.account, password)) return;
  throw new Refusal(400, "Текущий пароль указан неверно", { code: "WRONG_PASSWORD" });
}

/** This device stays signed in; the account's other devices must sign in with the new password. */
export function setOwnPassword(call: Call, password: string, repeated: string): void {
  const { world, account, session } = call.var;
  if (password.length < MIN_PASSWORD_LENGTH) {
    throw new Refusal(400, `Пароль должен быть не короче ${MIN_PASSWORD_LENGTH} символов`);
  }
  if (password !== repeated) throw new Refusal(400, "Пароли не совпадают");
  account.password = hashPassword(password);
  account.rights.mustChangePassword = false;
  revokeSessions(world, account, session);
  replaceToken(call);
}

export const credentialRoutes = new Hono<Scope>()
  .post("/me/password", async (call) => {
    const body = await readBody(call);
    await confirmCurrentPassword(call, body.currentPassword);
    setOwnPassword(call, asText(body.password), asText(body.passwordRepeat));
    return call.json({ ok: true, user: profileOf(call.var.world, call.var.account) });
  })
  // The photographer's cabinet does not ask for the current password.
  .post("/my/password", async (call) => {
    const { account } = call.var;
    demand(account.role === "employee");
    const body = await readBody(call);
    setOwnPassword(call, asText(body.password), asText(body.password_repeat ?? body.passwordRepeat));
    return call.json({ ok: true, account: { login: account.login } });
  })
  .post("/me/login", async (call) => {
    const { world, account } = call.var;
    const body = await readBody(call);
    await confirmCurrentPassword(call, body.currentPassword);
    const login = asText(body.login).trim().toLowerCase();
    if (!/^[a-z0-9][a-z0-9._-]{2,31}$/.test(login)) {
      throw new Refusal(400, "Логин — от 3 до 32 латинских букв, цифр, точек, дефисов или подчёркиваний");
    }
    if ((findAccount(world, login) ?? account) !== account) throw new Refusal(409, "Этот логин уже занят");
    account.login = login;
    replaceToken(call);
    return call.json({ ok: true, login, user: profileOf(world, account) });
  });
