// The own login and password. Both ask for the current password, and both replace this device's session cookie.
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { concealPasswords, togglePassword } from "../../../lib/dom/password-field";
import { MIN_PASSWORD_LENGTH } from "../../../lib/domain/password";
import { asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createForm } from "../../../lib/screen/form";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { report } from "../../../lib/screen/outcome";
import { keepSecurityGround } from "../offline-ground";
import { amendProfile } from "./amend-profile";

interface SignInWrite {
  path: string;
  read(fields: Fields): object;
  /** The field that a refusal is about, unless it is the current password. */
  subject: string;
  /** An answer that is lost takes the new cookie with it, so the person must know what to try at the sign-in. */
  unanswered: string;
  success(reply: Reply): string;
  adopt(host: Host, reply: Reply, sent: object): void;
}

const currentPassword = (fields: Fields) => fields.exact("currentPassword", "Введи текущий пароль");

const LOGIN_WRITE: SignInWrite = {
  path: "/api/me/login",
  read: (fields) => ({ login: fields.text("login", "Введи новый логин"), currentPassword: currentPassword(fields) }),
  subject: "login",
  unanswered: "Сервер не ответил. Логин мог смениться: если CRM попросит войти, сначала попробуй новый",
  success: () => "Логин изменён",
  adopt: (host, reply, sent) => amendProfile(host, { username: asText({ ...sent, ...reply }.login) }),
};

const PASSWORD_WRITE: SignInWrite = {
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
  success({ unboundDevices }) {
    const changed = "Пароль изменён. На других устройствах нужно войти заново";
    return unboundDevices ? `${changed}. Вход по отпечатку отключён: привяжи свои устройства снова` : changed;
  },
  adopt: (host) => amendProfile(host, { mustChangePassword: false }),
};

function bindSignInForm(host: Host, element: HTMLFormElement, write: SignInWrite, showLogin: () => void): void {
  const { path, read, success, unanswered } = write;
  const change = createCommand(host, { keyField: false, failure: "Не удалось сохранить. Повтори позже", unanswered });
  const form = createForm(host, element, {
    read,
    send: (body) => change.send({ path, body }),
    blame({ status, code }) {
      if (status !== 400 && status !== 409) return undefined;
      return code === "WRONG_PASSWORD" ? "currentPassword" : write.subject;
    },
    success: false,
    done(outcome, { isLate, values }) {
      report(host, outcome, outcome.kind === "accepted" ? success(outcome.reply) : undefined);
      if (outcome.kind === "accepted") {
        write.adopt(host, outcome.reply, values);
        keepSecurityGround(host, []);
      }
      showLogin();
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

/** Answers what shows the login as it is by now. */
export function createSignInForms(host: Host): () => void {
  const { loginForm, passwordForm } = findElements({ loginForm: "form", passwordForm: "form" });

  function showLogin(): void {
    const login = host.state.profile?.username ?? "";
    // The password form's copy is hidden: it tells a password manager whose password changes.
    for (const form of [loginForm, passwordForm]) fieldOf(form, "login").setAttribute("value", login);
  }

  bindSignInForm(host, loginForm, LOGIN_WRITE, showLogin);
  bindSignInForm(host, passwordForm, PASSWORD_WRITE, showLogin);
  return showLogin;
}
