// The card "Нижняя панель телефона" of the settings.

import type { Html } from "../../contracts/html";
import { closest } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { hydrateIcons } from "../kit/icons";
import { setShown } from "./hiring-lockdown";
import type { Rights } from "./rights";
import {
  barMode,
  MOBILE_NAV_CATALOG,
  MOBILE_NAV_MAX_PINS,
  MOBILE_NAV_MIN_PINS,
  offeredRoutes,
  pinnedRoutes,
  resetPins,
  saveBarMode,
  savePins,
} from "./tab-choice";

const NOT_SAVED = "Не удалось сохранить на этом устройстве";

const MODES = [
  { mode: "custom", icon: "pin", label: "Своя панель", hint: "Текущие закреплённые разделы" },
  { mode: "classic", icon: "history", label: "Как раньше", hint: "День · Арена · Смены · Сводные · Расход" },
];

function findHost(): HTMLElement | null {
  return document.querySelector<HTMLElement>("[data-mobile-nav-settings]");
}

/**
 * One row serves both the mode radios and the section checkboxes. The caller passes what tells
 * them apart, such as type and value, as ready attributes; the selected mark is added here, to the
 * class and the input alike.
 */
function optionHtml(look: { icon: string; label: string; hint: string }, input: Html, selected: boolean): Html {
  return html`<label class="mobile-nav-option${selected && " is-selected"}">
    ${icon(look.icon)}<span>${look.label}<small class="note">${look.hint}</small></span>
    <input class="check" ${input}${selected && " checked"}>
  </label>`;
}

function settingsHtml(rights: Rights): Html {
  const mode = barMode(rights.mobileRole);
  const pins = pinnedRoutes(rights);
  const modes = MODES.map((look) =>
    optionHtml(look, html`type="radio" name="mobileNavMode" value="${look.mode}"`, look.mode === mode),
  );
  const boxes = offeredRoutes(rights).map((route) => {
    const look = { ...MOBILE_NAV_CATALOG[route], hint: pins.includes(route) ? "Закреплено" : "Добавить" };
    return optionHtml(look, html`type="checkbox" data-mobile-nav-pin value="${route}"`, pins.includes(route));
  });
  const note =
    mode === "classic"
      ? "Классическая панель из пяти разделов"
      : `${pins.length} из ${MOBILE_NAV_MAX_PINS} · порядок как в списке`;
  return html`<div class="mobile-nav-modes" role="radiogroup" aria-label="Режим нижней панели">${modes}</div>
    <div class="mobile-nav-pins"${mode === "classic" && " hidden"}>${boxes}</div>
    <div class="mobile-nav-foot toolbar">
      <span class="caption" role="status" data-mobile-nav-note>${note}</span>
      <button class="btn btn-sm push" type="button" value="reset" data-mobile-nav-reset>${icon("rotate-ccw")}По умолчанию</button>
    </div>`;
}

export function renderTabSettings(rights: Rights): void {
  const hasChoice = rights.mobileRole !== "employee" && rights.mobileRole !== "recruiter";
  // This stands before the check for the host and the role, so that an employee or a recruiter
  // gets the card hidden although nothing is drawn for them.
  setShown("[data-mobile-nav-card]", hasChoice);
  const host = findHost();
  if (!host || !hasChoice) return;
  // Setting `innerHTML` destroys the focused input, so its value is remembered and the new element
  // with that value gets the focus back. The reset button carries a value for this too. Without
  // this a keyboard user would lose their place whenever the card is redrawn.
  const focused = host.querySelector(":focus")?.getAttribute("value");
  host.innerHTML = settingsHtml(rights).markup;
  host.dataset.mobileNavRole = rights.mobileRole;
  hydrateIcons(host);
  if (focused) host.querySelector<HTMLElement>(`[value="${CSS.escape(focused)}"]`)?.focus({ preventScroll: true });
}

/**
 * The listeners sit on the host, which outlives a redraw, while the inputs inside it are replaced.
 * The mark in its dataset keeps a second call from adding them twice. The rights come as a
 * function, so each event works with those of that moment.
 */
export function wireTabSettings(currentRights: () => Rights, applyNavigation: () => void): void {
  const host = findHost();
  if (!host || host.dataset.mobileNavWired) return;
  host.dataset.mobileNavWired = "1";

  /** Drawing again takes the refused tick back. */
  const refuse = (message: string, tone: "warn" | "error") => {
    // The redraw has to come first: it builds a new note with the usual text, which would wipe out
    // the message. The next redraw drops message and tone in the same way.
    renderTabSettings(currentRights());
    const note = host.querySelector("[data-mobile-nav-note]");
    note?.replaceChildren(message);
    note?.setAttribute("data-tone", tone);
  };
  const applyIfSaved = (saved: boolean) => (saved ? applyNavigation() : refuse(NOT_SAVED, "error"));

  // The browser has already changed the box when this runs, so the count includes the new tick.
  // Routes are collected in page order, not in the order of ticking, and are stored only when the
  // count lies within both limits, ends included.
  const changePins = () => {
    const ticked = [...host.querySelectorAll<HTMLInputElement>("[data-mobile-nav-pin]:checked")];
    const routes = ticked.map(({ value }) => value);
    if (routes.length < MOBILE_NAV_MIN_PINS) refuse(`Оставь минимум ${MOBILE_NAV_MIN_PINS} раздела`, "warn");
    else if (routes.length > MOBILE_NAV_MAX_PINS)
      refuse(`Можно закрепить максимум ${MOBILE_NAV_MAX_PINS} раздела`, "warn");
    else applyIfSaved(savePins(currentRights(), routes));
  };

  host.addEventListener("change", (event) => {
    const radio = closest<HTMLInputElement>(event, '[name="mobileNavMode"]');
    if (radio) applyIfSaved(saveBarMode(radio.value, currentRights().mobileRole));
    else changePins();
  });
  host.addEventListener("click", (event) => {
    if (!closest(event, "[data-mobile-nav-reset]")) return;
    resetPins(currentRights());
    applyNavigation();
  });
}
