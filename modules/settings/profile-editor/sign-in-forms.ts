// The own login and password. Both ask for the current password, and both replace this device's session cookie.
import type { Reply } from "../../../contracts/reply";
import { concealPasswords } from "../../../lib/dom/password-field";
import { asText } from "../../../lib/parse";
import { fieldOf, isAccepted, isSending, sendForm, showProblem } from "../settings-form";
import { amendProfile, type ProfileBridge, post } from "./bridge";

const MIN_PASSWORD_LENGTH = 8;

type Problem = [message: string, field: string];

interface SignInWrite {
  path: string;
  fields: readonly string[];
  problemOf(values: Record<string, string>): Problem | undefined;
  /** The field that a refusal is about, unless it is the current password. */
  subject: string;
  /** An answer that is lost takes the new cookie with it, so the person must know what to try at the sign-in. */
  unanswered: string;
  adopt(bridge: ProfileBridge, reply: Reply): void;
}

const NO_CURRENT_PASSWORD: Problem = ["Введи текущий пароль", "currentPassword"];

export const LOGIN_WRITE: SignInWrite = {
  path: "/api/me/login",
  fields: ["login", "currentPassword"],
  problemOf({ login, currentPassword }) {
    if (!login?.trim()) return ["Введи новый логин", "login"];
    return currentPassword ? undefined : NO_CURRENT_PASSWORD;
  },
  subject: "login",
  unanswered: "Сервер не ответил. Логин мог смениться: если CRM попросит войти, сначала попробуй новый",
  adopt(bridge, reply) {
    amendProfile(bridge, { username: asText(reply.login) });
    bridge.showToast("Логин изменён", "success");
  },
};

export const PASSWORD_WRITE: SignInWrite = {
  path: "/api/me/password",
  fields: ["currentPassword", "password", "passwordRepeat"],
  problemOf({ currentPassword, password = "", passwordRepeat }) {
    if (!currentPassword) return NO_CURRENT_PASSWORD;
    if (password.length < MIN_PASSWORD_LENGTH) {
      return [`Пароль должен быть не короче ${MIN_PASSWORD_LENGTH} символов`, "password"];
    }
    return password === passwordRepeat ? undefined : ["Пароли не совпадают", "passwordRepeat"];
  },
  subject: "password",
  unanswered: "Сервер не ответил. Пароль мог смениться: если CRM попросит войти, сначала попробуй новый",
  adopt(bridge) {
    amendProfile(bridge, { mustChangePassword: false });
    bridge.showToast("Пароль изменён. На других устройствах нужно войти заново", "success");
  },
};

export function clearSignInForm(form: HTMLFormElement): void {
  form.reset();
  concealPasswords(form);
  showProblem(form);
}

export function showLogin(bridge: ProfileBridge): void {
  const { loginForm, passwordForm } = bridge.getElements();
  const login = bridge.getState().profile?.username ?? "";
  // The password form's copy is hidden: it tells a password manager whose password changes.
  for (const form of [loginForm, passwordForm]) if (form) fieldOf(form, "login").defaultValue = login;
}

export async function submitSignIn(bridge: ProfileBridge, form: HTMLFormElement, write: SignInWrite): Promise<void> {
  if (isSending(form)) return;
  const values = Object.fromEntries(write.fields.map((name) => [name, fieldOf(form, name).value]));
  const problem = write.problemOf(values);
  if (problem) return showProblem(form, ...problem);

  const answer = await sendForm(form, () => post(bridge, write.path, values));
  if (!answer || !isAccepted(answer)) {
    const message = answer ? answer.reply.error || "Не удалось сохранить. Повтори позже" : write.unanswered;
    const isAboutField = answer?.response.status === 400 || answer?.response.status === 409;
    const field = answer?.reply.code === "WRONG_PASSWORD" ? "currentPassword" : write.subject;
    showProblem(form, message, isAboutField ? field : "");
    // Somebody who has moved on must not believe in a password that was never set.
    if (!form.offsetParent) bridge.showToast(message, "error");
    return;
  }
  write.adopt(bridge, answer.reply);
  showLogin(bridge);
  clearSignInForm(form);
}
