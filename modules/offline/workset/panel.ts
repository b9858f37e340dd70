/*
 * Builds the dialog in which a person starts, pauses and follows a preparation. Its buttons call
 * the preparation, whose results come back through render, so the panel keeps no status of its
 * own. One dialog element serves all openings: opening attaches it and starts a timer, closing
 * stops the timer and detaches it. The frame is painted once, and render then replaces just the
 * place, status, section and storage parts.
 */
import "./panel.css";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { WorksetSection, WorksetStatus } from "../../../contracts/workset";
import { knownCityTitle } from "../../../lib/acting-profile";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint, paintText } from "../../../lib/dom/paint";
import { formatShortDate } from "../../../lib/domain/dates";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import type { Preparation } from "./preparation";

/**
 * Readiness runs out with time, so an open dialog asks again every 30 seconds; otherwise an
 * expired section would go on showing as ready.
 */
const REFRESH_MS = 30_000;

/**
 * Keyed by the state type, so a newly added state does not compile until it has a look here.
 */
const LOOKS: Record<WorksetSection["state"], { label: string; tone: string; mark: Html }> = {
  ready: { label: "Готово", tone: "tone-good", mark: icon("circle-check") },
  partial: { label: "Частично", tone: "tone-warn", mark: icon("triangle-alert") },
  missing: { label: "Не подготовлено", tone: "muted", mark: icon("cloud-off") },
  failed: { label: "Ошибка", tone: "tone-bad", mark: icon("octagon-alert") },
  preparing: { label: "Подготовка", tone: "tone-info", mark: icon("clock") },
};

/**
 * The data attributes tie this markup to the code below: bindActions and render find their
 * elements by them. The value of data-prepare arrives as the action's argument, and "retry" is the
 * one value that is told apart.
 */
const FRAME = html`<div class="dialog-body">
  <h2 class="title">Работа без связи</h2>
  <p class="dialog-text">Подготовка вручную: один город, рабочий день и текущая неделя. Фото и полная история не загружаются. Сохранённые данные могут устареть.</p>
  <div class="toolbar">
    <button class="btn btn-main" type="button" data-prepare="">Подготовить</button>
    <button class="btn" type="button" data-pause>Пауза</button>
    <button class="btn" type="button" data-dialog-dismiss>Закрыть</button>
  </div>
  <label class="choice"><input class="switch" type="checkbox" data-offline-access>Работать без интернета</label>
  <details>
    <summary>Другие действия ${icon("chevron-down", "fold-mark")}</summary>
    <div class="toolbar">
      <button class="btn" type="button" data-prepare="retry">Повторить незавершённое</button>
      <button class="btn" type="button" data-refresh>Обновить готовность</button>
      <button class="btn" type="button" data-viewer>Сохранённые разделы</button>
      <button class="btn" type="button" data-persist>Закрепить хранение</button>
    </div>
  </details>
  <div><p class="muted" data-place></p><p role="status"></p></div>
  <div class="panel list" data-sections></div>
  <p class="muted" data-storage></p>
</div>`;

const moment = (time = 0) => new Date(time).toLocaleString("ru-RU");

function sectionHtml({ title, state, message, savedAt, expiresAt, count }: WorksetSection): Html {
  const { label, tone, mark } = LOOKS[state];
  // Tests the type and not the truth of count, so an empty list shows 0 records while a null count
  // shows nothing.
  const records = typeof count === "number" ? ` · записей: ${count}` : "";
  return html`<div class="offline-workset-section">
    <span class="${tone}">${mark}</span>
    <div>
      <strong>${title} · <span class="${tone}">${label}</span></strong>
      <p>${message}</p>
      ${Boolean(savedAt) && html`<p class="muted">${`Сохранено ${moment(savedAt)} · доступ до ${moment(expiresAt)}${records}`}</p>`}
    </div>
  </div>`;
}

function storageLine(): string {
  // An unknown persistence leaves the line empty; any known value other than "granted" warns that
  // the browser may delete the data.
  const persistence = globalThis.TarkelPWA?.storageStatus().persistence;
  if (!persistence) return "";
  const promise =
    persistence === "granted" ? "браузер разрешил постоянное хранение" : "браузер может удалить локальные данные";
  return `Хранилище: ${promise}. Готовность проверяется заново при открытии.`;
}

export function createPanel(host: Host, preparation: Preparation) {
  const dialog = Object.assign(document.createElement("dialog"), {
    className: "dialog offline-workset",
    ariaLabel: "Подготовить работу без связи",
  });
  paint(dialog, FRAME);
  let timer: ReturnType<typeof setInterval> | undefined;
  const modal = createModal(host, dialog, {
    // Runs the clean-up on closing; without clearInterval the refreshes would go on for a dialog
    // that is no longer in the page.
    closed() {
      clearInterval(timer);
      dialog.remove();
    },
  });

  // The panel makes way for the viewer and returns only if the viewer did not open. say comes
  // after open, so the explanation is drawn last and stays on show.
  async function openViewer(): Promise<void> {
    modal.close();
    if (await globalThis.TarkelOfflineReads?.openSaved()) return;
    await open();
    await preparation.say("Нет доступных сохранённых разделов");
  }

  async function keepStorage(): Promise<void> {
    const status = await globalThis.TarkelPWA?.inspectStorage({ requestPersistence: true });
    const isKept = status?.persistence === "granted";
    await preparation.say(isKept ? "Хранение закреплено" : "Браузер не закрепил хранение. Попробуй позже");
  }

  bindActions(host, dialog, {
    click: {
      prepare: (kind) => preparation.prepare({ retry: kind === "retry" }),
      pause: () => preparation.pause(),
      refresh: () => preparation.refresh(),
      viewer: openViewer,
      // A failed request for storage ends as text in the status line instead of an unhandled
      // rejection.
      persist: () => keepStorage().catch((error) => preparation.say(errorMessage(error))),
    },
  });

  function render({ state, city, date, week, message, sections }: WorksetStatus): void {
    const place = `${knownCityTitle(city ?? "")} · рабочий день ${formatShortDate(date)} · неделя с ${formatShortDate(week)}`;
    paintText(dialog.querySelector("[data-place]"), city ? place : "");
    paintText(
      dialog.querySelector("[role=status]"),
      message || "Готовность проверяется по сохранённым данным этого устройства",
    );
    paint(dialog.querySelector("[data-sections]"), html`${sections.map(sectionHtml)}`);
    paintText(dialog.querySelector("[data-storage]"), storageLine());
    // Both prepare buttons, the main one and the retry, are locked during a run and when there is
    // no usable context. Pause is left enabled.
    for (const button of dialog.querySelectorAll("[data-prepare]")) {
      button.toggleAttribute("disabled", state === "preparing" || state === "unavailable");
    }
  }

  async function open(): Promise<boolean> {
    // Calling open on an open dialog only refreshes it. Without this test a second timer would
    // start and the first could no longer be cleared.
    if (!modal.isOpen()) {
      document.body.append(dialog);
      globalThis.TarkelOfflineAccess?.syncControl();
      modal.open();
      // A hidden tab skips its turn, and the next tick after it becomes visible refreshes again.
      timer = setInterval(() => document.hidden || preparation.refresh(), REFRESH_MS);
    }
    await preparation.refresh();
    return true;
  }

  return { open, close: modal.close, render };
}
