// What the server says a merge would do.
import type { GameProgress, GamificationMergePlan, MergeConflict, MergePreview } from "../../../contracts/duplicates";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { formatNumber } from "../../../lib/domain/money";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { noticeHtml } from "../../../lib/screen/look/panels";

/** A group's open panel. It has neither a preview nor an error while the server is asked. */
export interface Panel {
  /**
   * Set when the server accepts the check. It holds the token that the merge must send back, so
   * without it mergeDupGroup does nothing.
   */
  preview?: MergePreview;
  /**
   * Shown in place of the whole preview, with a button to check again.
   */
  error?: string;
  /**
   * The person's tick under the progress plan. It counts only together with a plan, both for
   * enabling the button and for what is sent.
   */
  hasConsent?: boolean;
  /** Somebody has confirmed it of these namesakes. */
  isOnePerson?: boolean;
  /**
   * Undefined until the merge button is pressed. Running and done both keep the button disabled,
   * and failed frees it for another try.
   */
  merge?: { state: "running" | "done" } | { state: "failed"; message: string };
}

/**
 * Takes whole currency units, not minor ones; progressHtml divides before it calls this.
 */
type Money = (amount: number) => string;

/**
 * How many achievement chips the result shows before the rest shrink into one number.
 */
const ACHIEVEMENTS_SHOWN = 5;

/**
 * Two wordings per table: the label stands on the chips that count references, the subject goes
 * inside the sentences about conflicts.
 */
const TABLES: Readonly<Record<string, readonly [label: string, subject: string]>> = {
  work_shifts: ["Смены", "смены"],
  photo_checks: ["Чеки", "чеки"],
  photo_gamif: ["Прогресс", "прогресс и достижения"],
  web_check_outbox: ["Доставка чеков", "доставка чеков"],
  check_guard_events: ["Проверки чеков", "проверки чеков"],
};

/**
 * A table that is not listed above gets the general pair of words, so an unfamiliar name from the
 * server does not reach the page.
 */
const wordsOf = (table: string) => TABLES[table] ?? (["Связанные записи", "связанные данные"] as const);

function dupConflictDescription({ code, table, rows }: MergeConflict): { title: HtmlValue; detail: HtmlValue } {
  // The count is false for zero rows and then leaves nothing behind the title; 3 rows add « · 3».
  const [subject, count] = [html`<span>${wordsOf(table)[1]}</span>`, rows > 0 && ` · ${rows}`];
  switch (code) {
    case "verified_identity_conflict":
    case "identity_owner_conflict":
      return {
        title: "Подтверждённый контакт принадлежит разным людям",
        detail: "Сначала выберите владельца телефона или аккаунта. Автоматически переносить такую связь небезопасно.",
      };
    case "reference_unique_conflict":
    case "reference_partial_unique_conflict":
      return {
        title: html`<span>Одинаковая запись уже есть в обеих карточках</span>${count}`,
        detail: html`<span>Затронуты:</span> ${subject}. <span>Выберите правильную запись вручную — система не будет перезаписывать её.</span>`,
      };
    // Both codes share this text, but conflictsHtml adds the confirming button for person_conflict
    // alone.
    case "person_conflict":
    case "global_person_conflict":
      return {
        title: "Карточки связаны с разными профилями человека",
        detail: "Нужно вручную подтвердить, что это один сотрудник, и выбрать владельца профиля.",
      };
    case "preview_changed":
    case "stale_preview":
    case "merge_preview_stale":
      return {
        title: "Данные изменились после проверки",
        detail: "Запустите проверку переноса ещё раз, чтобы получить актуальный результат.",
      };
    // A code that is not listed still gets a title and an explanation, so a conflict is not
    // dropped from the list.
    default:
      return {
        title: html`<span>Нужно вручную проверить</span> ${subject}${count}`,
        detail: "Система остановила объединение и ничего не изменила, чтобы не потерять историю.",
      };
  }
}

function conflictsHtml(conflicts: readonly MergeConflict[]): Html {
  // Pressing it does not merge anything: it runs the preview again with the one-person answer, and
  // the new reply decides what is shown next.
  const confirm = buttonHtml({ label: "Это один сотрудник", isSmall: true, marks: { "data-dup-one-person": true } });
  const items = conflicts.map((conflict) => {
    const { title, detail } = dupConflictDescription(conflict);
    return html`<li><b>${title}</b><p class="note">${detail}</p>${conflict.code === "person_conflict" && confirm}</li>`;
  });
  const request = conflicts.length === 1 ? "Разберите 1 конфликт." : `Разберите ${conflicts.length} конфликта.`;
  return html`<div class="dup-conflicts" role="alert">
    <b class="tone-bad">Объединение пока заблокировано</b>
    <p><span>${request}</span> <span>До этого ни одна карточка не изменится.</span></p>
    <ul>${items}</ul>
  </div>`;
}

function progressHtml(label: HtmlValue, progress: GameProgress, money: Money, more?: Html): Html {
  // bestShiftMinor is in minor units, hence the division by 100 below: 125000 is passed to money
  // as 1250.
  const { xp, level, achievementsCount, streakDays, bestShiftMinor } = progress;
  return html`<div class="dup-progress">
    <p class="note">${label}</p>
    <strong class="title">${formatNumber(xp)} XP</strong>
    <p>Уровень ${level} · достижений ${achievementsCount}</p>
    <p class="note">Серия ${streakDays} дн. · лучшая смена ${money(bestShiftMinor / 100)}</p>${more}
  </div>`;
}

function planHtml(
  { sources, result }: GamificationMergePlan,
  keepId: string,
  { hasConsent }: Panel,
  money: Money,
): Html {
  // Each source is labelled by comparing its employee id with keepId, so the two must be written
  // the same way for the main card to be recognised.
  const cards = sources.map((source) =>
    progressHtml(
      html`<span>${source.employeeId === keepId ? "Основная карточка" : "Карточка-дубль"}</span> · ID ${source.employeeId}`,
      source,
      money,
    ),
  );
  // Seven achievements give five chips and a «+2». With five or fewer the rest is zero or
  // negative, and the extra chip is left out.
  const rest = result.achievements.length - ACHIEVEMENTS_SHOWN;
  const names = result.achievements.slice(0, ACHIEVEMENTS_SHOWN).map((name) => chipHtml(typed(name)));
  const badges = html`<div class="toolbar" role="group" aria-label="Достижения после объединения">${names}${rest > 0 && chipHtml(`+${rest}`)}</div>`;
  // The box is drawn from the panel's consent, so a tick survives the repaints that a merge
  // causes. A new preview makes a new panel and with it an empty box.
  return html`<div>
      <b>Объединить прогресс фотографа</b>
      <p class="note">Опыт считается по всем сменам вместе, достижения сохраняются без дублей, лучшая смена берётся максимальная, а текущая серия — из самой свежей карточки.</p>
    </div>
    <div class="dup-sources">${cards.length ? cards : html`<p class="note">Профили прогресса не найдены.</p>`}</div>
    <span class="dup-arrow">${icon("arrow-down")}</span>
    ${progressHtml("Результат после объединения", result, money, badges)}
    <label class="choice dup-consent">
      <input class="check" type="checkbox" data-dup-resolution-confirm${marksHtml({ checked: hasConsent })}>
      <span><b>Подтверждаю объединение прогресса</b><span class="note">Проверил итоговые XP, уровень и достижения. Исходные карточки останутся скрытыми алиасами.</span></span>
    </label>`;
}

function submitHtml({ counts, gamificationPlan }: MergePreview, { hasConsent, merge }: Panel): Html {
  // Done counts as busy too, since the panel stays on the page while the roster and the list are
  // refreshed, and a second press must not be offered meanwhile.
  const isBusy = merge !== undefined && merge.state !== "failed";
  const label = isBusy ? "Объединяю и проверяю историю…" : `Объединить ${counts.cards} карточки`;
  // Besides a running merge, a progress plan without consent disables the button. With no plan
  // there is no box to tick, and the button is free at once.
  const marks = {
    "data-dup-confirm": true,
    disabled: isBusy || (gamificationPlan && !hasConsent),
    "aria-busy": String(isBusy),
  };
  const status =
    merge?.state === "failed"
      ? html`<span class="tone-bad"><span>Не объединено:</span> <span>${merge.message}</span></span>`
      : merge
        ? merge.state === "done"
          ? html`<span class="tone-good">Готово. Обновляю список…</span>`
          : "Не закрывайте окно"
        : "Отменить нельзя.";
  return html`<div class="toolbar dup-merge-submit">${buttonHtml({ label, kind: "main", marks })}<p class="note" aria-live="polite" data-dup-merge-status>${status}</p></div>`;
}

/** Kinds that have no name of their own share one chip. */
function referencesHtml({ references }: MergePreview): Html {
  // Rows are summed by label rather than by table: two unlisted tables with 3 and 4 rows become
  // one chip with 7.
  const byLabel = new Map<string, number>();
  for (const { table, rows } of references)
    byLabel.set(wordsOf(table)[0], (byLabel.get(wordsOf(table)[0]) ?? 0) + rows);
  if (!byLabel.size) return html`<p class="note">Связанных записей для переноса не найдено.</p>`;
  return html`<div class="toolbar">${[...byLabel].map(([label, rows]) => chipHtml(html`<b>${rows}</b> <span>${label}</span>`))}</div>`;
}

export function dupMergePreviewHtml(panel: Panel, keepId: string, money: Money): Html {
  const { preview, error } = panel;
  // The error comes first, then the waiting text, then the preview. The latter two cases rely on
  // an absent preview meaning that the check is still on its way.
  if (error) {
    const actions = buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-dup-preview-retry": true } });
    return noticeHtml({
      icon: "cloud-off",
      tone: "bad",
      text: html`<b>Проверка не завершена</b> <span>${error}</span>`,
      actions,
    });
  }
  if (!preview) return html`<p class="note">Проверяю связи и конфликты…</p>`;
  const { counts, conflicts, gamificationPlan: plan } = preview;
  // The progress plan is the one resolution this panel can draw from a preview. If the server
  // requires a resolution but sends no plan, the submit part is withheld even where canMerge is
  // true, and a warning appears instead.
  const isUnsupported = preview.requiresResolution && !plan;
  return html`<div>
      <b>Точный предпросмотр сервера</b>
      <p class="note">Карточек: ${counts.cards} · дублей к скрытию: ${counts.drops} · связей к переносу: ${counts.references}</p>
    </div>
    ${referencesHtml(preview)}
    <ul class="note">
      <li>Денежные факты не удаляются.</li>
      <li>Дубли станут скрытыми алиасами, а не исчезнут физически.</li>
      <li>Конфликтные связи не перезаписываются: операция блокируется целиком.</li>
    </ul>
    ${plan && planHtml(plan, keepId, panel, money)}
    ${conflicts.length > 0 && conflictsHtml(conflicts)}
    ${isUnsupported && html`<p class="tone-warn">Сервер запросил дополнительное решение, которое эта версия формы ещё не поддерживает. Объединение остановлено безопасно.</p>`}
    ${preview.canMerge && !isUnsupported && submitHtml(preview, panel)}`;
}
