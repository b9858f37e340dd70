// One person's role and cities.

import type { AccessChange, AccountAccess } from "../../../contracts/account-access";
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { type AccessChoice, dutiesLeft, SHUTS_OUT, seesAllCities, shutsOut } from "../../../lib/domain/account-access";
import { isAccountRole, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { cityChoices } from "../../../lib/screen/look/city-choices";
import type { Roster } from "./accounts";
import { cityTitle, personHtml } from "./markup";

/**
 * What one opening of the dialog works on. `account` is the version on show, and its
 * `accessRevision` travels with the save.
 */
interface Subject {
  account: AccountAccess;
  roster: Roster;
  /** The city for which the dialog was opened. */
  gains?: string;
}

/** `reload` gives the list as the server has it now, or nothing. */
export function createAccessDialog(host: Host, reload: () => Promise<Roster | undefined>) {
  const { state } = host;
  const { accessDialog, accessRole, accessPerson, accessCities, accessOutcome } = findElements({
    accessDialog: "dialog",
    accessRole: "select",
    accessPerson: "element",
    accessCities: "element",
    accessOutcome: "element",
  });
  const save = createCommand(host, {
    failure: "Не удалось изменить доступ",
    unanswered: "Сервер не ответил. Проверь подключение и сохрани ещё раз",
  });

  // Reads the form as it stands now. A select value that is no known role falls back to the
  // account's present role.
  function readChoice({ role }: AccountAccess): AccessChoice {
    const boxes = [...accessCities.querySelectorAll<HTMLInputElement>(":checked")];
    return {
      role: isAccountRole(accessRole.value) ? accessRole.value : role,
      cities: boxes.map(({ value }) => value),
    };
  }

  /** Says in words what a save would do. */
  function showOutcome(account: AccountAccess): void {
    const { role, cities } = readChoice(account);
    const had = account.cities;
    const isObserver = role === "observer";
    const seesAll = seesAllCities(account, role);
    const titles = (codes: string[]) => codes.map((code) => cityTitle(state.cities, code)).join(", ");
    // Compares the ticks with the cities the account has on the server: with A and B there and B
    // and C ticked, C is gained and A is lost.
    const gained = titles(cities.filter((code) => !had.includes(code)));
    const lost = titles(had.filter((code) => !cities.includes(code)));
    // The boxes are hidden, not removed, so `readChoice` still reads them and the ticks are there
    // again when another role is picked.
    accessCities.closest("fieldset")?.toggleAttribute("hidden", seesAll);
    paint(
      accessOutcome,
      html`${seesAll && !isObserver && html`<p>Этот человек видит все города, пока не сменится его роль.</p>`}
        ${isObserver && html`<p>Наблюдатель видит все города и ничего не меняет.</p>`}
        ${!seesAll && gained && html`<p><span class="tone-good">Получит доступ:</span> <span data-i18n-skip>${gained}</span></p>`}
        ${!seesAll && lost && html`<p><span class="tone-warn">Потеряет доступ:</span> <span data-i18n-skip>${lost}</span></p>`}
        ${dutiesLeft(state.cities, account, { role, cities }).map((duty) => html`<p class="tone-warn">${duty}</p>`)}
        ${shutsOut(account, { role, cities }) && html`<p class="tone-bad">${SHUTS_OUT}</p>`}
        ${role !== account.role && html`<p>После смены роли человеку нужно будет войти заново.</p>`}`,
    );
  }

  // Paints role and cities first and the outcome last, because `showOutcome` reads the controls
  // just painted.
  function fill({ account: shown, roster: { grantableRoles }, gains }: Subject): void {
    // With no role to grant, the select holds the present role alone and its label is hidden, so
    // `readChoice` still finds a valid value.
    const roles = grantableRoles.length ? grantableRoles : [shown.role];
    paint(accessPerson, personHtml(shown));
    paint(
      accessRole,
      html`${roles.map((role) => html`<option value="${role}"${role === shown.role && html` selected`}>${ROLE_LABELS[role]}</option>`)}`,
    );
    accessRole.closest("label")?.toggleAttribute("hidden", !grantableRoles.length);
    // The city that led here is ticked in the form alone. `showOutcome` therefore lists it as
    // gained, and it takes effect with a save.
    paint(accessCities, cityChoices(state.cities, gains ? [...shown.cities, gains] : shown.cities));
    showOutcome(shown);
  }

  /** A colleague was first. The form shows their result, so that nobody undoes it without having seen it. */
  async function showNewer(accountKey: string): Promise<void> {
    const roster = await reload();
    // During the reload the dialog may have been closed or opened for somebody else, whose form
    // must not be overwritten.
    if (!roster || dialog.subject?.account.accountKey !== accountKey) return;
    // An account that has left the list or become protected cannot be edited any more, so the
    // dialog closes.
    const account = roster.accounts.find((one) => one.accountKey === accountKey && !one.protected);
    // The new `accessRevision` comes in with the account, so the next save is based on what is now
    // on show. `gains` is carried over.
    if (account) dialog.refill({ ...dialog.subject, account, roster });
    else dialog.close();
  }

  const dialog = createFormDialog<Subject, Omit<AccessChange, "clientKey">>(host, accessDialog, {
    guard: false,
    closesWhileSending: true,
    fill,
    // `expectedRevision` names the version on which the choice was made, and `expectedActorId` the
    // profile that made it.
    read(_fields, { account }) {
      const choice = readChoice(account);
      const expected = { expectedRevision: account.accessRevision, expectedActorId: asText(state.profile?.id) };
      return { action: "save", targetRef: account.accountKey, ...choice, ...expected };
    },
    async send(body) {
      const account = dialog.subject?.account;
      // Asks only when this save is what shuts the person out; an account already closed goes
      // straight on. A refusal returns undefined before anything is sent.
      if (account && !account.isClosed && shutsOut(account, body)) {
        const question = `Закрыть вход этому человеку? ${account.full_name}. ${SHUTS_OUT}`;
        if (!(await host.confirm(question, { danger: true, okLabel: "Закрыть вход" }))) return undefined;
      }
      return save.send({ path: "/api/admin/account-access", body, about: body.targetRef });
    },
    success: "Доступ сохранён",
    done: reload,
    // Takes the person from the values that were sent, since the dialog may show another one by
    // the time the answer arrives.
    failed: ({ code }, { values }) => code === "ACCESS_CONFLICT" && showNewer(values.targetRef),
  });
  // Change events bubble, so one listener on the dialog covers the role and the boxes, also after
  // they are repainted.
  accessDialog.addEventListener("change", () => dialog.subject && showOutcome(dialog.subject.account));

  // `open` gives false while a save is under way, so the form is not refilled beneath it.
  return {
    open: (subject: Subject) => !save.isSending() && dialog.open(subject),
    isSaving: () => save.isSending(),
  };
}
