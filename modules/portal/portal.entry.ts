// The frame of the photographer's cabinet. Its tabs are modules of their own and are not built yet.
import type { AppState } from "../../contracts/state";
import { defineEntry } from "../../lib/define-entry";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint } from "../../lib/dom/paint";
import { cityOperationalDateIso, formatBusinessDate } from "../../lib/domain/dates";
import { avatarHue, initialsOf } from "../../lib/domain/people";
import { globals } from "../../lib/globals";
import { DEFAULT_CITY } from "../../lib/settings";
import { writeStored } from "../../lib/storage";

function frame(name: string, date: string) {
  return html`<header class="portal-top">
      <svg class="portal-logo" viewBox="0 0 32 32" aria-hidden="true"><use href="#tarkelLogo"/></svg>
      <h1>Кабинет фотографа</h1>
      <div class="portal-header-actions"></div>
      <a class="btn btn-quiet btn-icon" href="/logout" aria-label="Выйти">${icon("log-out")}</a>
    </header>
    <main class="portal-body stack" data-sync-chip-place>
      <section class="card portal-person">
        <span class="avatar avatar-lg" style="--hue:${avatarHue(name)}" data-i18n-skip>${initialsOf(name)}</span>
        <div><h2 data-i18n-skip>${name}</h2><p>${formatBusinessDate(date)}</p></div>
      </section>
      <section class="panel empty" data-portal-view="today">
        ${icon("camera")}
        <h2>Смена и чеки появятся здесь</h2>
        <p>Пока кабинет не открыт, чеки вносит администратор города.</p>
        <a class="btn" href="/account/password">Сменить пароль</a>
      </section>
    </main>`;
}

/** A tab that the cabinet does not offer leads to "today". */
function setPortalTab(state: AppState, wanted: string, { persist = true } = {}): void {
  const views = [...document.querySelectorAll<HTMLElement>("#portalRoot [data-portal-view]")];
  const tab = views.some((view) => view.dataset.portalView === wanted) ? wanted : "today";
  const employeeId = state.profile?.employee_id;
  state.portalTab = tab;
  if (persist && employeeId) writeStored(`tq:portal:last-tab:${encodeURIComponent(employeeId)}`, tab);
  for (const view of views) view.hidden = view.dataset.portalView !== tab;
  globals.safelyRunTarkelMotion((motion) => motion.onPortalViewSettled(tab));
}

function enterEmployeePortal(state: AppState): void {
  const root = document.getElementById("portalRoot");
  state.portalMode = true;
  document.title = "Кабинет фотографа — Tarkel Operations";
  document.body.classList.add("portal-mode");
  document.querySelector(".app-shell")?.setAttribute("hidden", "");
  const date = cityOperationalDateIso(state.profile?.timezone || DEFAULT_CITY.timezone);
  paint(root, frame(state.profile?.full_name ?? "", date));
  root?.removeAttribute("hidden");
  setPortalTab(state, "today", { persist: false });
}

export default defineEntry({
  offers: ["enterEmployeePortal", "setPortalTab"],
  mount: ({ state }) => ({
    enterEmployeePortal: () => enterEmployeePortal(state),
    setPortalTab: async (tab) => setPortalTab(state, tab),
  }),
});
