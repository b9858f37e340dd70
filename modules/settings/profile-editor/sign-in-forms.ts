// The own login and password. Both ask for the current password, and both replace this device's session cookie.

import type { Reply } from "../../../contracts/reply";
import { concealPasswords, togglePassword } from "../../../lib/dom/password-field";
import { MIN_PASSWORD_LENGTH } from "../../../lib/domain/password";
import { asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createForm } from "../../../lib/screen/form";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { keepSecurityGround } from "../offline-ground";
import { amendProfile, type ProfileBridge } from "./bridge";

interface SignInWrite {
  path: string;
  read(fields: Fields): object;
  /** The field that a refusal is about, unless it is the current password. */
  subject: string;
  /** An answer that is lost takes the new cookie with it, so the person must know what to try at the sign-in. */
  unanswered: string;
  success: string;
  adopt(bridge: ProfileBridge, reply: Reply, sent: object): void;
}

const currentPassword = (fields: Fields) => fields.exact("currentPassword", "Введи текущий пароль");

export const LOGIN_WRITE: SignInWrite = {
  path: "/api/me/login",
  read: (fields) => ({ login: fields.text("login", "Введи новый логин"), currentPassword: currentPassword(fields) }),
  subject: "login",
  unanswered: "Сервер не ответил. Логин мог смениться: если CRM попросит войти, сначала попробуй новый",
  success: "Логин изменён",
  adopt: (bridge, reply, sent) => amendProfile(bridge, { username: asText({ ...sent, ...reply }.login) }),
};

export const PASSWORD_WRITE: SignInWrite = {
  path: "/api/me/password",
  read(fields) {
    const current = currentPassword(fields);
    const [password, passwordRepeat] = [fields.exact("password"), fields.exact("passwordRepeat")];
    if (password.length < MIN_PASSWORD_LENGTH) {
      fields.refuse(`Пароль должен быть не короче ${MIN_PASSWORD_LENGTH} символов`, "password");
    }
    if (password !== passwordRepeat) fields.refuse("Пароли не совпадают", "passwordRepeat");
    return { currentPassword: current, password, passwordRepeat };
  },
  subject: "password",
  unanswered: "Сервер не ответил. Пароль мог смениться: если CRM попросит войти, сначала попробуй новый",
  success: "Пароль изменён. На других устройствах нужно войти заново",
  adopt: (bridge) => amendProfile(bridge, { mustChangePassword: false }),
};

export function showLogin(bridge: ProfileBridge): void {
  const { loginForm, passwordForm } = bridge.getElements();
  const login = bridge.getState().profile?.username ?? "";
  // The password form's copy is hidden: it tells a password manager whose password changes.
  for (const form of [loginForm, passwordForm]) if (form) fieldOf(form, "login").setAttribute("value", login);
}

export function bindSignInForm(bridge: ProfileBridge, element: HTMLFormElement, write: SignInWrite): void {
  const { host } = bridge;
  const { path, read, success, unanswered } = write;
  const change = createCommand(host, { keyField: false, failure: "Не удалось сохранить. Повтори позже", unanswered });
  const form = createForm(host, element, {
    read,
    send: (body) => change.send({ path, body }),
    blame({ status, code }) {
      if (status !== 400 && status !== 409) return undefined;
      return code === "WRONG_PASSWORD" ? "currentPassword" : write.subject;
    },
    success,
    done(outcome, { isLate, values }) {
      if (outcome.kind === "accepted") {
        write.adopt(bridge, outcome.reply, values);
        keepSecurityGround(host, []);
      }
      showLogin(bridge);
      if (!isLate) clear();
    },
  });

  function clear(): void {
    element.reset();
    concealPasswords(element);
    form.begin();
  }

  element.addEventListener("click", togglePassword);
  // A typed password does not wait in the page for the next person at a shared laptop.
  addEventListener("hashchange", clear, { signal: host.signal });
}
