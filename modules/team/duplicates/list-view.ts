// The groups, and what the last merge did.
import type { DuplicateGroup, DuplicateMember } from "../../../contracts/duplicates";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { checksText } from "../../../lib/domain/counts";
import { formatNumber } from "../../../lib/domain/money";
import { formatPhone } from "../../../lib/domain/phone";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { noticeHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";
import { pluralize } from "../../../lib/text";
import { dupMergePreviewHtml, type Panel } from "./preview-view";
import type { MergeResult } from "./replies";

/**
 * Draws the duplicate groups and the notice about the last merge as markup, without keeping state.
 * groupHtml puts the member cards under a header and ends with either the check section or a note
 * that merging is blocked. An open panel's contents come from dupMergePreviewHtml, which is handed
 * the group's main card id and money format. The data attributes set here are what the dialog's
 * click handlers find their group by.
 */
const brandChip = (brand: string, label: string) => chipHtml([serviceBrandHtml(brand), label]);

function memberHtml({ id, name, status, phone, isKeep, hasTg, hasVk, shifts, checks }: DuplicateMember): Html {
  const badge = [
    isKeep && chipHtml("ОСНОВНАЯ", "good", "badge-check"),
    hasTg && brandChip("telegram", "TG"),
    hasVk && brandChip("vk", "VK"),
  ];
  return html`<div class="dup-member" data-employee-id="${id}">
    ${personHtml({ name, badge, note: html`<span>${status}</span>${phone && ` · ${formatPhone(phone)}`}` })}
    <span class="note"><span>${shifts} ${pluralize(shifts, "смена", "смены", "смен")}</span><span>${checksText(checks)}</span></span>
  </div>`;
}

function checkHtml(
  { keepId, keepReason }: DuplicateGroup,
  panel: Panel | undefined,
  money: (amount: number) => string,
): Html {
  // A panel with neither preview nor error is still waiting for the server. No panel gives
  // «Проверить перенос»; an empty panel gives the same label but is marked expanded and busy; once
  // a preview or an error arrives the label becomes «Скрыть проверку».
  const isChecking = panel !== undefined && !panel.preview && !panel.error;
  const marks = { "data-dup-preview": true, "aria-expanded": String(Boolean(panel)), "aria-busy": String(isChecking) };
  return html`<div class="dup-member is-check">
      <p class="note">${keepReason || "Основная выбрана по подтверждённым контактам, полноте карточки и истории активности."}</p>
      ${buttonHtml({ label: panel && !isChecking ? "Скрыть проверку" : "Проверить перенос", marks })}
    </div>
    ${panel && html`<section class="stack dup-preview" data-dup-preview-panel>${dupMergePreviewHtml(panel, keepId, money)}</section>`}`;
}

/**
 * The panel is undefined while the group is closed. A group that is not mergeable gets no check
 * button, so no preview can be started from it.
 */
export function groupHtml(group: DuplicateGroup, panel: Panel | undefined, money: (amount: number) => string): Html {
  const { cityTitle, reason, keepId, members, mergeable } = group;
  const blocked = html`<p class="note tone-warn">Автоматическое объединение заблокировано: подтверждённый идентификатор связан с несколькими глобальными персонами. Сначала выберите владельца в очереди разбора.</p>`;
  // data-dup-keep must hold the main card's id, because the handlers look up both the group and
  // its panel by it. data-key joins the ids of all members, so «12,15» becomes another key when a
  // card joins or leaves. The reason is split at its commas, and a reason of two signs becomes two
  // spans with the comma between them.
  return html`<article class="stack dup-group" data-record data-key="${members.map(({ id }) => id).join()}" data-dup-keep="${keepId}">
    <header class="dup-member">
      <div><b>${typed(cityTitle)}</b><p class="note"><span>Совпадение:</span> ${reason.split(", ").map((sign, place) => html`${place > 0 && ", "}<span>${sign}</span>`)}</p></div>
      ${chipHtml(`${members.length} карточки`)}
    </header>
    ${members.map(memberHtml)}${mergeable ? checkHtml(group, panel, money) : blocked}
  </article>`;
}

export function dupMergeResultHtml({ merged, refsMoved, factsDeleted, conflictsLeft, progress }: MergeResult): Html {
  // Left out when the result carries no progress.
  const game =
    progress &&
    html`<span>Прогресс объединён: ${progress.profiles} профиля · ${formatNumber(progress.sourceXp)} → ${formatNumber(progress.resultXp)} XP · уровень ${progress.level} · достижений ${progress.achievements}</span>`;
  // Zero conflicts picks the second text. With 2 left, the first text names the number, and the
  // notice below turns into a warning by the same test.
  const rest = conflictsLeft
    ? `Осталось конфликтов для ручного разбора: ${conflictsLeft}. Они не были удалены или перезаписаны.`
    : "Конфликтов переноса нет. Старые карточки сохранены как скрытые алиасы.";
  const text = html`<span class="dup-lines"><b>Объединение завершено</b>
    <span>Скрыто дублей: ${merged} · перенесено связей: ${refsMoved} · удалено денежных фактов: ${factsDeleted}</span>${game}<span>${rest}</span></span>`;
  return noticeHtml(
    conflictsLeft ? { text, icon: "triangle-alert", tone: "warn" } : { text, icon: "circle-check", tone: "good" },
  );
}
