/*
 * Panels that stand in for arena content while it is being read or after a read has failed.
 * Loading panels are announced politely through role="status", a failure at once through
 * role="alert".
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml } from "../../../lib/screen/look/controls";

export function duelSectionLoadingHtml(title: string, copy: string): Html {
  return html`<div class="panel empty arena-state is-loading" role="status">
    ${icon("loader-circle")}<span class="caption">TARKEL BATTLE</span><strong>${title}</strong><p>${copy}</p>
  </div>`;
}

/**
 * The mark on the button tells which read to repeat. A section with its own read passes another
 * name, which becomes the attribute's key.
 */
export function duelSectionErrorHtml(title: string, error: string, retryMark = "data-duels-retry"): Html {
  return html`<div class="panel empty arena-state is-error" role="alert">
    ${icon("cloud-off")}<span class="caption">СВЯЗЬ ПРЕРВАНА</span><strong>${title}</strong>
    <p>${error || "Попробуй ещё раз"}</p>
    ${buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { [retryMark]: true } })}
  </div>`;
}

/** The first read of the page. */
export function duelArenaLoadingHtml(): Html {
  // One piece of markup is placed twice. The ghosts are hidden from screen readers, which get the
  // label of the panel.
  const match = html`<div class="arena-ghost"><i class="skeleton-line"></i><b>VS</b><i class="skeleton-line"></i></div>`;
  return html`<div class="panel empty arena-state" role="status" aria-label="Загрузка арены">
    <span class="caption">МАТЧ-ЦЕНТР</span><strong>Подключаю живой счёт</strong>
    <p>Загружаю участников, городские вызовы и последние финалы.</p>
    <div class="arena-ghosts" aria-hidden="true">${match}${match}</div>
  </div>`;
}
