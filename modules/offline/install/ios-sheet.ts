/*
 * Builds a dialog with the steps for adding the app to an iPhone home screen and opens it as a
 * modal. The element is made anew for each showing, and closing it stores the time, removes the
 * element and aborts the signal given to the modal. The stored time is what showIosInstallHint
 * checks before it opens the sheet unasked; a forced call passes over it.
 */
import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { versioned } from "../../../lib/net/module-files";
import { createModal } from "../../../lib/screen/modal";
import { IOS_HINT_KEY, snooze } from "./offers";

function sheetHtml() {
  return html`<div class="dialog-body">
    <header class="install-head">
      <img src="${versioned("/assets/img/logo-192.png")}" alt="Tarkel" width="44" height="44">
      <h2 class="title">Поставь Tarkel на айфон</h2>
    </header>
    <p class="dialog-text">За 20 секунд — как приложение: своя иконка, полный экран и уведомления в шторке. Бесплатно.</p>
    <ol class="install-steps">
      <li><p>Нажми <b>«Поделиться»</b> ${icon("share")} внизу экрана <small>(квадрат со стрелкой вверх)</small></p></li>
      <li><p>Пролистай и выбери <b>«На экран „Домой“»</b> ${icon("square-plus")}</p></li>
      <li><p>Открой Tarkel с новой иконки на рабочем столе</p></li>
      <li><p>Разреши уведомления — и чеки, смены и напоминания посыплются в шторку</p></li>
    </ol>
    <div class="actions">
      <button id="iosOnbLater" class="btn" type="button" data-dialog-dismiss>Позже</button>
      <button id="iosOnbOk" class="btn btn-main" type="button" data-dialog-dismiss autofocus>Понятно, ставлю</button>
    </div>
    <span id="iosOnbArrow" class="install-arrow" aria-hidden="true">${icon("arrow-down")}</span>
  </div>`;
}

/** However it is closed, it stays away for a week. */
export function showIosInstallSheet(host: Host): void {
  // The element itself is the only record that the sheet is open, so a second call changes nothing
  // until closed has removed it.
  if (document.getElementById("iosOnbScrim")) return;
  const sheet = Object.assign(document.createElement("dialog"), { id: "iosOnbScrim", className: "dialog" });
  sheet.setAttribute("aria-label", "Установка на iPhone");
  paint(sheet, sheetHtml());
  document.body.append(sheet);
  // Made per showing and aborted in closed, so the modal's signal never outlives its sheet.
  const life = new AbortController();
  function closed(): void {
    snooze(IOS_HINT_KEY);
    sheet.remove();
    life.abort();
  }
  createModal({ state: host.state, confirm: host.confirm, signal: life.signal }, sheet, { closed }).open();
}
