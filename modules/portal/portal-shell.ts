// The frame of the photographer's cabinet. Its tabs are modules of their own and are not built yet.
import type { Bridge } from "../../contracts/bridge";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint } from "../../lib/dom/paint";
import { cityOperationalDateIso, formatBusinessDate } from "../../lib/domain/dates";
import { avatarHue, initialsOf } from "../../lib/domain/people";
import { publish, requireBridge } from "../../lib/publish";
import { DEFAULT_CITY } from "../../lib/settings";
import { writeStored } from "../../lib/storage";

type PortalBridge = Bridge<"getState" | "safelyRunTarkelMotion">;

let bridge: PortalBridge | undefined;

function bind(next: PortalBridge): void {
  bridge = requireBridge("TarkelPortalShell", next);
}

function getState() {
  // `portalTz` and `portalTodayIso` come through here as well, so a call before `bind` throws
  // instead of quietly answering for the default city.
  if (!bridge) throw new Error("TarkelPortalShell bridge is not bound");
  return bridge.getState();
}

/**
 * An empty timezone falls back to the city's too, not only a missing one.
 */
function portalTz(): string {
  return getState().profile?.timezone || DEFAULT_CITY.timezone;
}

function portalTodayIso(): string {
  return cityOperationalDateIso(portalTz());
}

/**
 * Reads today's date through the bridge, so it can be built only after `bind`.
 */
function frame(name: string) {
  return html`<header class="portal-top">
      <svg class="portal-logo" viewBox="0 0 32 32" aria-hidden="true"><use href="#tarkelLogo"/></svg>
      <h1>Кабинет фотографа</h1>
      <a class="btn btn-quiet btn-icon" href="/logout" aria-label="Выйти">${icon("log-out")}</a>
    </header>
    <main class="portal-body stack">
      <section class="card portal-person">
        <span class="avatar avatar-lg" style="--hue:${avatarHue(name)}" data-i18n-skip>${initialsOf(name)}</span>
        <div><h2 data-i18n-skip>${name}</h2><p>${formatBusinessDate(portalTodayIso())}</p></div>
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
async function setPortalTab(wanted: string, { persist = true } = {}): Promise<boolean> {
  const state = getState();
  // The tabs on offer are read from the painted page, so the frame has to be painted first. A new
  // section with `data-portal-view` becomes a tab without a list to extend here.
  const views = [...document.querySelectorAll<HTMLElement>("#portalRoot [data-portal-view]")];
  const tab = views.some((view) => view.dataset.portalView === wanted) ? wanted : "today";
  const employeeId = state.profile?.employee_id;
  state.portalTab = tab;
  // What is stored is the tab that was really opened, not the one asked for. The key carries the
  // employee, so people who share a device keep their own, and encoding stops a colon in the id
  // from adding a part to the key.
  if (persist && employeeId) writeStored(`tq:portal:last-tab:${encodeURIComponent(employeeId)}`, tab);
  for (const view of views) view.hidden = view.dataset.portalView !== tab;
  // Comes after the loop, so that motion finds the chosen view already visible and the others
  // hidden.
  bridge?.safelyRunTarkelMotion((motion) => motion.onPortalViewSettled(tab));
  return true;
}

/**
 * Hides the general shell, paints the frame and only then picks the tab, since `setPortalTab`
 * looks for its views inside `#portalRoot`.
 */
function enterEmployeePortal(): void {
  const state = getState();
  const root = document.getElementById("portalRoot");
  state.portalMode = true;
  document.title = "Кабинет фотографа — Tarkel Operations";
  document.body.classList.add("portal-mode");
  document.querySelector(".app-shell")?.setAttribute("hidden", "");
  paint(root, frame(state.profile?.full_name ?? ""));
  root?.removeAttribute("hidden");
  // Without `persist: false`, each entry would overwrite the remembered tab with "today".
  // `setPortalTab` awaits nothing, so the tab is set by the time this call returns.
  void setPortalTab("today", { persist: false });
}

export const portalShell = publish("TarkelPortalShell", {
  bind,
  enterEmployeePortal,
  setPortalTab,
  portalTz,
  portalTodayIso,
});

declare global {
  var TarkelPortalShell: typeof portalShell | undefined;
}
