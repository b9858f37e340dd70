// One person's role and cities.
import type { AccessChange, AccountAccess } from "../../../contracts/account-access";
import { closest, onBackdropClick } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { isAccountRole, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { sendJson } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { asText } from "../../../lib/parse";
import { isAccepted, isSending, sendForm, showProblem } from "../settings-form";
import type { Roster } from "./accounts";
import { type AccessBridge, transportOf } from "./bridge";
import { cityChoices, cityTitle, personHtml } from "./markup";

type Choice = Pick<AccessChange, "role" | "cities">;

/** `reload` gives the list as the server has it now, or nothing. */
export function createAccessDialog(bridge: AccessBridge, reload: () => Promise<Roster | undefined>) {
  const state = bridge.getState();
  const {
    accessDialog: dialog,
    accessForm: form,
    accessRole,
    accessPerson,
    accessCities,
    accessOutcome,
  } = bridge.getElements();
  let account: AccountAccess | undefined;
  /** Those of the person's cities that the form has no box for, because this page has not heard of them yet. */
  let unlisted: string[] = [];
  /** The same choice sent again carries the same key. */
  let intent = { content: "", clientKey: "" };

  function readChoice({ role }: AccountAccess): Choice {
    const boxes = [...(accessCities?.querySelectorAll<HTMLInputElement>(":checked") ?? [])];
    return {
      role: isAccountRole(accessRole?.value) ? accessRole.value : role,
      cities: [...boxes.map(({ value }) => value), ...unlisted],
    };
  }

  /** Says in words what a save would do. */
  function showOutcome(): void {
    if (!account) return;
    const { role, cities } = readChoice(account);
    const had = account.cities;
    const seesAll = role === "observer";
    const titles = (codes: string[]) => codes.map((code) => cityTitle(state.cities, code)).join(", ");
    const gained = titles(cities.filter((code) => !had.includes(code)));
    const lost = titles(had.filter((code) => !cities.includes(code)));
    accessCities?.closest("fieldset")?.toggleAttribute("hidden", seesAll);
    paint(
      accessOutcome,
      html`${seesAll && html`<p>Наблюдатель видит все города и ничего не меняет.</p>`}
        ${!seesAll && gained && html`<p><span class="tone-good">Получит доступ:</span> <span data-i18n-skip>${gained}</span></p>`}
        ${!seesAll && lost && html`<p><span class="tone-warn">Потеряет доступ:</span> <span data-i18n-skip>${lost}</span></p>`}
        ${role !== account.role && html`<p>После смены роли человеку нужно будет войти заново.</p>`}`,
    );
  }

  function fill(shown: AccountAccess, { grantableRoles }: Roster): void {
    account = shown;
    unlisted = shown.cities.filter((code) => !state.cities.some((city) => city.code === code));
    const roles = grantableRoles.length ? grantableRoles : [shown.role];
    paint(accessPerson, personHtml(shown));
    paint(
      accessRole,
      html`${roles.map((role) => html`<option value="${role}"${role === shown.role && html` selected`}>${ROLE_LABELS[role]}</option>`)}`,
    );
    accessRole?.closest("label")?.toggleAttribute("hidden", !grantableRoles.length);
    paint(accessCities, cityChoices(state.cities, shown.cities));
    form?.reset();
    showOutcome();
  }

  function open(shown: AccountAccess, roster: Roster): void {
    if (!form || isSending(form)) return;
    fill(shown, roster);
    showProblem(form);
    dialog?.showModal();
  }

  function changeOf(target: AccountAccess, choice: Choice): AccessChange {
    const change = {
      action: "save",
      targetRef: target.accountKey,
      ...choice,
      expectedRevision: target.accessRevision,
      expectedActorId: asText(state.profile?.id),
    } as const;
    const content = JSON.stringify(change);
    if (intent.content !== content) intent = { content, clientKey: newClientKey() };
    return { ...change, clientKey: intent.clientKey };
  }

  /** A colleague was first. The form shows their result, so that nobody undoes it without having seen it. */
  async function showNewer({ accountKey }: AccountAccess): Promise<void> {
    const roster = await reload();
    if (!roster || account?.accountKey !== accountKey) return;
    const newer = roster.accounts.find((one) => one.accountKey === accountKey && !one.protected);
    if (newer) fill(newer, roster);
    else dialog?.close();
  }

  async function save(event: Event): Promise<void> {
    event.preventDefault();
    const target = account;
    if (!form || !target || isSending(form)) return;
    const choice = readChoice(target);
    if (choice.role !== "observer" && !choice.cities.length && !target.otherCities) {
      return showProblem(form, "Оставь хотя бы один город");
    }
    const change = changeOf(target, choice);
    const answer = await sendForm(form, () =>
      sendJson(transportOf(bridge), "POST", "/api/admin/account-access", change),
    );
    if (answer && isAccepted(answer)) {
      dialog?.close();
      bridge.showToast("Доступ сохранён", "success");
      await reload();
      return;
    }
    if (answer?.reply.code === "ACCESS_CONFLICT") await showNewer(target);
    const problem = answer
      ? answer.reply.error || "Не удалось изменить доступ"
      : "Сервер не ответил. Проверь подключение и сохрани ещё раз";
    if (dialog?.open) showProblem(form, problem);
    else bridge.showToast(problem, "error");
  }

  form?.addEventListener("submit", save);
  form?.addEventListener("change", () => {
    showProblem(form);
    showOutcome();
  });
  dialog?.addEventListener("click", (event) => {
    if (closest(event, "[data-access-close]")) dialog.close();
  });
  if (dialog) onBackdropClick(dialog, () => dialog.close());
  // The Back button works under a modal dialog, which would stay open inside a hidden screen and lock the page.
  addEventListener("hashchange", () => dialog?.close());

  return { open, isSaving: () => Boolean(form && isSending(form)) };
}
