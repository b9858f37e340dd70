// What the card says of its person's sign-in, and the way to one.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { EmployeePrefill, SignIn } from "../../../contracts/team";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { mayEditTeam } from "../access";

/**
 * Words a person's sign-in state for the card and builds its markup. signInHtml settles the cases
 * in order: nothing for a missing or open sign-in, a lock for a closed one, and otherwise either a
 * login button or the text of missingLoginText. That last choice rests on this strict check, so an
 * absent profile counts as having no right to give logins.
 */
const givesLogins = ({ state: { profile } }: Host) => profile?.can_manage_users === true;

/** Whom a newcomer's manager turns to. */
export function missingLoginText(host: Host, { by }: SignIn): string {
  if (givesLogins(host)) return "Входа ещё нет: логин даётся в карточке сотрудника";
  return by.length ? `Входа ещё нет: логин даёт ${by.join(" или ")}` : "Входа ещё нет";
}

/** Nothing for whoever can sign in. */
export function signInHtml(host: Host, { sign_in: signIn, status }: EmployeePrefill): Html | undefined {
  if (!signIn || signIn.state === "open") return undefined;
  const isAtWork = status === "active" || status === "intern";
  // False instead of markup when the person is neither active nor an intern, or when the viewer
  // may not edit the team; the state's text then stands alone.
  const button = (label: string, mark: string) =>
    isAtWork &&
    mayEditTeam(host) &&
    buttonHtml({ label, isSmall: true, marks: { [mark]: "", "data-requires-write": "" } });
  if (signIn.state === "closed")
    return html`<span>${icon("lock")} Вход закрыт</span>${button("Открыть", "data-employee-open-access")}`;
  return givesLogins(host)
    ? html`<span>${icon("key-round")} Входа ещё нет</span>${button("Дать логин", "data-employee-login")}`
    : html`<span>${icon("key-round")} ${missingLoginText(host, signIn)}</span>`;
}
