// The pane "Команда и доступы": who has which role and which cities. The server decides what each row allows.
import type { GrantsRead } from "../../../contracts/globals/settings";
import type { TeamAccessIntent } from "../../../contracts/team-access";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { administersAccess, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { accepted, isSavedCopy, readJson } from "../../../lib/net/api";
import { errorMessage } from "../../../lib/parse";
import { publish, requireBridge } from "../../../lib/publish";
import { createAccessDialog } from "./access-dialog";
import { parseRoster, passes, type Roster } from "./accounts";
import { type AccessBridge, transportOf } from "./bridge";
import { cityOptions, listHtml } from "./markup";

let bridge: AccessBridge;
let dialog: ReturnType<typeof createAccessDialog> | undefined;
let roster: Roster | undefined;
let newestRead = 0;
let latestLoad = Promise.resolve(false);

function bind(next: AccessBridge): void {
  bridge = requireBridge("TarkelAccessAdmin", next);
}

function render(): void {
  const { accessList, accessCount, accessSearch, accessCityFilter } = bridge.getElements();
  const { cities } = bridge.getState();
  paint(accessCityFilter, cityOptions(cities));
  accessCityFilter?.toggleAttribute("hidden", cities.length < 2);
  const filter = { search: accessSearch?.value ?? "", city: accessCityFilter?.value ?? "" };
  const shown = roster?.accounts.filter((account) => passes(account, filter));
  paintText(accessCount, shown ? String(shown.length) : "");
  if (shown) patch(accessList, listHtml(shown, cities));
}

/** An earlier list stays under the message, unless the right to see it is gone. */
function showFailure(error: unknown): void {
  const { accessList, accessProblem } = bridge.getElements();
  if (!roster) patch(accessList, html``);
  paint(accessProblem, bridge.errorStateHtml("Не удалось загрузить доступы", { detail: errorMessage(error) }));
  accessProblem?.toggleAttribute("hidden", false);
}

async function readRoster({ quiet = false, canContinue = () => true }: GrantsRead): Promise<boolean> {
  if (!administersAccess(bridge.getState().profile) || (quiet && dialog?.isSaving())) return false;
  const { accessList, accessProblem } = bridge.getElements();
  const read = ++newestRead;
  if (!quiet) accessProblem?.toggleAttribute("hidden", true);
  if (!quiet && !roster) patch(accessList, bridge.skeletonHtml(6));
  render();
  try {
    const answer = await readJson(transportOf(bridge), "/api/admin/staff-credentials", {});
    if (read !== newestRead || !canContinue()) return false;
    if (answer.response.status === 403) roster = undefined;
    roster = parseRoster(accepted(answer, "Сервер прислал непонятный ответ"));
    accessProblem?.toggleAttribute("hidden", true);
    render();
    return !isSavedCopy(answer);
  } catch (error) {
    if (read === newestRead && (!quiet || !roster)) showFailure(error);
    return false;
  }
}

function loadUserGrants(read: GrantsRead = {}): Promise<boolean> {
  latestLoad = readRoster(read);
  return latestLoad;
}

/** The router and the live refresh read too; a read of theirs that takes over answers for this one. */
async function freshRoster(): Promise<Roster | undefined> {
  let load = loadUserGrants();
  while (!(await load)) {
    if (load === latestLoad) return undefined;
    load = latestLoad;
  }
  return roster;
}

function editAccount(event: Event): void {
  const key = closest(event, "[data-access-edit]")?.closest<HTMLElement>(".access-row")?.dataset.key;
  const account = roster?.accounts.find(({ accountKey }) => accountKey === key);
  if (roster && account) dialog?.open(account, roster);
}

function setupUsersAdmin(): void {
  const { profile } = bridge.getState();
  const { usersTabBtn, accessList, accessProblem, accessSearch, accessCityFilter, accessScopeNote } =
    bridge.getElements();
  usersTabBtn?.toggleAttribute("hidden", !administersAccess(profile));
  accessScopeNote?.toggleAttribute("hidden", profile?.can_manage_users === true);
  if (dialog || !administersAccess(profile)) return;
  dialog = createAccessDialog(bridge, freshRoster);
  accessList?.addEventListener("click", editAccount);
  accessProblem?.addEventListener("click", (event) => closest(event, "[data-error-retry]") && loadUserGrants());
  accessSearch?.addEventListener("input", render);
  accessCityFilter?.addEventListener("change", render);
}

function releasePane(): boolean {
  if (!dialog?.isSaving()) return true;
  bridge.showToast("Дождись, пока доступ сохранится", "warn");
  return false;
}

/**
 * Narrows the list to the city and puts the focus on the person, where one is named. The one list holds both
 * appointments and access; the hiring section is its recruiters, unless that would hide the person.
 */
async function showCity(code: string, { section, personPrincipal = "" }: TeamAccessIntent = {}): Promise<boolean> {
  const { accessList, accessSearch, accessCityFilter } = bridge.getElements();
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
  showCity,
});

declare global {
  var TarkelAccessAdmin: typeof accessAdmin | undefined;
}
