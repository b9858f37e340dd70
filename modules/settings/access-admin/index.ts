// The pane "Команда и доступы": who has which role and which cities. The server decides what each row allows.

import type { GrantsRead } from "../../../contracts/globals/settings";
import type { Host } from "../../../contracts/host";
import type { WriteEnding } from "../../../contracts/outbox";
import type { TeamAccessIntent } from "../../../contracts/team-access";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { administersAccess, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { globals } from "../../../lib/globals";
import { loadSecurityOffline, mayCarrySecrets } from "../../../lib/net/security-offline";
import { publish } from "../../../lib/publish";
import { createRead, type Read } from "../../../lib/screen/read";
import { createAccessDialog } from "./access-dialog";
import { parseRoster, passes, type Roster } from "./accounts";
import { createAppointments } from "./appointments";
import { cityOptions, listHtml } from "./markup";

const ACCOUNTS = "/api/admin/staff-credentials";

let host: Host;
let accounts: Read<Roster>;
let dialog: ReturnType<typeof createAccessDialog> | undefined;
/** Only for whoever manages users and may read the payroll. */
let appointments: ReturnType<typeof createAppointments> | undefined;

function bind(next: Host): void {
  host = next;
  accounts = createRead(host, {
    url: () => (administersAccess(host.state.profile) ? ACCOUNTS : undefined),
    bare: true,
    parse: parseRoster,
    paint: render,
    notice: () => globals.elements.accessProblem,
    failure: "Не удалось загрузить доступы",
    skeletonLines: 6,
    tries: 3,
  });
}

function render(): void {
  const { accessList, accessCount, accessSearch, accessCityFilter } = globals.elements;
  const { cities } = host.state;
  paint(accessCityFilter, cityOptions(cities));
  accessCityFilter?.toggleAttribute("hidden", cities.length < 2);
  const filter = { search: accessSearch?.value ?? "", city: accessCityFilter?.value ?? "" };
  const shown = accounts.data?.accounts.filter((account) => passes(account, filter));
  paintText(accessCount, shown ? String(shown.length) : "");
  patch(accessList, shown ? listHtml(shown, cities) : html``);
  showAppointments();
}

/** Of the city that the list is narrowed to, else of the current one. */
function showAppointments(): void {
  appointments?.show(globals.elements.accessCityFilter?.value || host.city.code());
}

async function loadUserGrants({ quiet = false, canContinue }: GrantsRead = {}): Promise<boolean> {
  if (quiet && dialog?.isSaving()) return false;
  // The cities may have changed while the accounts did not.
  render();
  void appointments?.load({ quiet });
  return quiet ? accounts.refresh({ canContinue }) : accounts.reload();
}

async function freshRoster(): Promise<Roster | undefined> {
  return (await loadUserGrants()) ? accounts.data : undefined;
}

function editAccount(event: Event): void {
  const key = closest(event, "[data-access-edit]")?.closest<HTMLElement>(".access-row")?.dataset.key;
  const roster = accounts.data;
  const account = roster?.accounts.find(({ accountKey }) => accountKey === key);
  if (roster && account) dialog?.open(account, roster);
}

function setupUsersAdmin(): void {
  const { profile } = host.state;
  const { accessList, accessSearch, accessCityFilter, accessScopeNote } = globals.elements;
  document.getElementById("accessAccounts")?.toggleAttribute("hidden", !administersAccess(profile));
  accessScopeNote?.toggleAttribute("hidden", !administersAccess(profile) || profile?.can_manage_users === true);
  const signIns = document.getElementById("accessSignIns");
  signIns?.toggleAttribute("hidden", profile?.can_manage_users !== true);
  if (dialog || !administersAccess(profile)) return;
  dialog = createAccessDialog(host, freshRoster);
  if (profile?.can_manage_users && profile.can_approve)
    appointments = createAppointments(host, () => accounts.data?.accounts ?? []);
  accessList?.addEventListener("click", editAccount);
  accessSearch?.addEventListener("input", render);
  accessCityFilter?.addEventListener("change", render);
  signIns?.addEventListener("click", openSignIns);
  addEventListener("tarkel:offline-actions-confirmed", followProposals);
}

/** New accounts and other people's passwords are proposals: the same dialog makes them with and without a network. */
async function openSignIns(): Promise<void> {
  const { route } = host.state;
  // It offers what the device has saved, and the accounts may still be on their way there.
  if (!accounts.data) await accounts.load();
  await globalThis.TarkelOfflineOperations?.whenReadSaved(ACCOUNTS);
  // On a weak line that takes a while, and the dialog would come over another screen.
  if (host.state.route !== route) return;
  const hasOpened = await loadSecurityOffline()
    .then((security) => security.open())
    .catch(() => false);
  if (!hasOpened) host.toast("Включи офлайн-доступ: без него логины и пароли не меняются", "warn");
}

/** A confirmed proposal may have made an account, or changed one. */
function followProposals({ detail: { body } }: CustomEvent<WriteEnding>): void {
  if (mayCarrySecrets(body) && accounts.data) void accounts.refresh();
}

function releasePane(): boolean {
  if (!dialog?.isSaving()) return true;
  host.toast("Дождись, пока доступ сохранится", "warn");
  return false;
}

/**
 * Narrows the list to the city, whose appointments then stand above it, and puts the focus on the person, where one is
 * named. The hiring section is its recruiters, unless that would hide the person.
 */
async function showCity(code: string, { section, personPrincipal = "" }: TeamAccessIntent = {}): Promise<boolean> {
  const { accessList, accessSearch, accessCityFilter } = globals.elements;
  if (!(await freshRoster()) || !accessSearch || !accessCityFilter) return false;
  accessSearch.value = section === "hiring" && !personPrincipal ? ROLE_LABELS.recruiter : "";
  accessCityFilter.value = code;
  render();
  accessList?.querySelector<HTMLElement>(`[data-key="${CSS.escape(personPrincipal)}"]`)?.focus();
  return true;
}

export const accessAdmin = publish("TarkelAccessAdmin", {
  bind,
  setupUsersAdmin,
  loadUserGrants,
  releasePane,
  showAppointments,
  showCity,
});

declare global {
  var TarkelAccessAdmin: typeof accessAdmin | undefined;
}
