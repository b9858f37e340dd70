// The pane "Команда и доступы": who has which role and which cities. The server decides what each row allows.
import type { GrantsRead } from "../../../contracts/globals/settings";
import type { Host } from "../../../contracts/host";
import type { MeantSignIn } from "../../../contracts/offline-operations";
import type { WriteEnding } from "../../../contracts/outbox";
import type { TeamAccessIntent } from "../../../contracts/team-access";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { administersAccess, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { loadSecurityOffline, mayCarrySecrets } from "../../../lib/net/security-offline";
import { bindActions } from "../../../lib/screen/actions";
import { createRead } from "../../../lib/screen/read";
import { createAccessDialog } from "./access-dialog";
import { parseRoster, passes, type Roster } from "./accounts";
import { createAppointments } from "./appointments";
import { cityOptions, listHtml } from "./markup";

const ACCOUNTS = "/api/admin/staff-credentials";

export function createAccessAdmin(host: Host) {
  const elements = findElements({
    accessAccounts: "element",
    accessList: "element",
    accessCount: "element",
    accessProblem: "element",
    accessScopeNote: "element",
    accessSearch: "input",
    accessCityFilter: "select",
    accessSignIns: "button",
  });
  const { accessList, accessSearch, accessCityFilter } = elements;
  const { profile } = host.state;
  const isAdministrator = administersAccess(profile);
  const managesUsers = profile?.can_manage_users === true;

  const accounts = createRead<Roster>(host, {
    url: () => (isAdministrator ? ACCOUNTS : undefined),
    bare: true,
    parse: parseRoster,
    paint: render,
    notice: () => elements.accessProblem,
    failure: "Не удалось загрузить доступы",
    skeletonLines: 6,
    tries: 3,
  });
  const dialog = createAccessDialog(host, freshRoster);
  /** Only for whoever manages users and may read the payroll. */
  const appointments =
    managesUsers && profile?.can_approve ? createAppointments(host, () => accounts.data?.accounts ?? []) : undefined;

  function render(): void {
    const { cities } = host.state;
    paint(accessCityFilter, cityOptions(cities));
    accessCityFilter.hidden = cities.length < 2;
    const filter = { search: accessSearch.value, city: accessCityFilter.value };
    const shown = accounts.data?.accounts.filter((account) => passes(account, filter));
    paintText(elements.accessCount, shown ? String(shown.length) : "");
    patch(accessList, shown ? listHtml(shown, cities) : html``);
    showAppointments();
  }

  /** Of the city that the list is narrowed to, else of the current one. */
  function showAppointments(): void {
    appointments?.show(accessCityFilter.value || host.city.code());
  }

  async function load({ quiet = false, canContinue }: GrantsRead = {}): Promise<boolean> {
    if (quiet && dialog.isSaving()) return false;
    // The cities may have changed while the accounts did not.
    render();
    void appointments?.load({ quiet });
    return quiet ? accounts.refresh({ canContinue }) : accounts.reload();
  }

  async function freshRoster(): Promise<Roster | undefined> {
    return (await load()) ? accounts.data : undefined;
  }

  /** With a city it is about to be given: its tick is set already. */
  function editAccount(key: string | undefined, gains?: string): void {
    const roster = accounts.data;
    const account = roster?.accounts.find(({ accountKey }) => accountKey === key);
    if (roster && account) dialog.open({ account, roster, gains });
  }

  /** New accounts and other people's passwords are proposals: the same dialog makes them with and without a network. */
  async function openSignIns(meant?: MeantSignIn): Promise<void> {
    const { route } = host.state;
    // It offers what the device has saved, and the accounts may still be on their way there.
    if (!accounts.data) await accounts.load();
    await globalThis.TarkelOfflineOperations?.whenReadSaved(ACCOUNTS);
    // On a weak line that takes a while, and the dialog would come over another screen.
    if (host.state.route !== route) return;
    const hasOpened = await loadSecurityOffline()
      .then((security) => security.open(meant))
      .catch(() => false);
    if (!hasOpened) host.toast("Включи офлайн-доступ: без него логины и пароли не меняются", "warn");
  }

  /** A confirmed proposal may have made an account, or changed one. */
  function followProposals({ detail: { body } }: CustomEvent<WriteEnding>): void {
    if (mayCarrySecrets(body) && accounts.data) void accounts.refresh();
  }

  elements.accessAccounts.hidden = !isAdministrator;
  elements.accessScopeNote.hidden = !isAdministrator || managesUsers;
  elements.accessSignIns.hidden = !managesUsers;
  bindActions(host, accessList, {
    click: {
      "access-edit": (_mark, button) => editAccount(button.closest<HTMLElement>(".access-row")?.dataset.key),
    },
  });
  accessSearch.addEventListener("input", render);
  accessCityFilter.addEventListener("change", render);
  elements.accessSignIns.addEventListener("click", () => openSignIns());
  addEventListener("tarkel:offline-actions-confirmed", followProposals, { signal: host.signal });

  return {
    load,
    showAppointments,
    /** False while a save is under way: its pane must not be left then. */
    release(): boolean {
      if (!dialog.isSaving()) return true;
      host.toast("Дождись, пока доступ сохранится", "warn");
      return false;
    },
    /**
     * Narrows the list to the city, whose appointments then stand above it, and puts the focus on the person, where one is
     * named. The hiring section is its recruiters, unless that would hide the person.
     */
    async showCity(
      code: string,
      { section, personPrincipal = "", login, employeeId, lacksManager }: TeamAccessIntent = {},
    ): Promise<boolean> {
      if (!(await freshRoster())) return false;
      const newcomer = accounts.data?.accounts.find((account) => login && account.login === login.toLowerCase());
      accessSearch.value = newcomer
        ? newcomer.login
        : section === "hiring" && !personPrincipal
          ? ROLE_LABELS.recruiter
          : "";
      accessCityFilter.value = newcomer ? "" : code;
      render();
      if (section === "appointments") appointments?.unfold();
      if (newcomer && !newcomer.protected) editAccount(newcomer.accountKey, code);
      if (employeeId) void openSignIns({ employeeId });
      if (lacksManager) void openSignIns({ managerOf: code });
      if (login && !newcomer) host.toast(`У @${login} ещё нет аккаунта. Создай его в «Логины и пароли».`, "info");
      accessList.querySelector<HTMLElement>(`[data-key="${CSS.escape(personPrincipal)}"]`)?.focus();
      return true;
    },
  };
}

export type AccessAdmin = ReturnType<typeof createAccessAdmin>;
