// Practice matches without a stake, and how much the arena is used.

import type { ArenaFunnelGroup, PracticeMatch } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { daysText } from "../../../lib/domain/counts";
import { dottedDate } from "../../../lib/domain/dates";
import { PRACTICE_STATUS_LABELS } from "../../../lib/domain/duels";
import { formatNumber } from "../../../lib/domain/money";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import type { ArenaModel } from "../model";
import { duelMoney } from "../views/money";

/**
 * Serves both the running matches and the day's results. Scores are joined in the order of the
 * participants, so 4 and 7 read "4 : 7" under names in the same order. A status without a label is
 * shown as it came.
 */
function practiceHtml({ id, status, participants, durationMinutes }: PracticeMatch): Html {
  // A finished match alone carries the marks for opening its result; a running one has none to
  // open.
  const marks =
    status === "finished" ? { "data-manager-arena-result": id, "data-manager-arena-result-mode": "practice" } : {};
  return html`<div class="arena-row" data-record data-key="${id}"${marksHtml(marks)}>
    <div class="arena-row-text">
      <b>${typed(participants.map(({ name }) => name || "Фотограф").join(" · "))}</b>
      <span class="note">${PRACTICE_STATUS_LABELS[status] ?? status} · ${durationMinutes} мин · без удержаний</span>
    </div>
    <p><b class="title amount">${participants.map(({ score }) => score).join(" : ")}</b> <span class="note">чеков</span></p>
  </div>`;
}

/**
 * Has two ways to fail. With nothing read yet, the panel is just the error and a retry button;
 * with data at hand, the matches stay and the error is a line below them. Both keep the same key,
 * so they count as one place on the page.
 */
export function arenaManagerPracticeHtml({ data, isLoading, error }: ArenaModel["practice"], currency: string): Html {
  const marks = { "data-key": "practice" };
  if (error && !data) {
    const retry = buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-duels-retry": true } });
    return panelHtml({ title: "Тренировки", note: retry, body: html`<p class="note">${error}</p>`, marks });
  }
  // Missing data gives two empty lists, and the same markup then serves loading and an empty day.
  const current = data?.items ?? [];
  // A match that has just ended may be in both lists. It is kept among the current ones and
  // dropped here, so no id is drawn twice: current 1 and 2 with results 2 and 3 leaves 3 under the
  // fold.
  const results = (data?.results ?? []).filter((result) => !current.some(({ id }) => id === result.id));
  // Loading is mentioned only before the first data. A later reading with no current matches keeps
  // the plain "none" text and does not flicker.
  const none = html`<p class="arena-row note">${isLoading && !data ? "Загружаю матчи города…" : "Текущих тренировок пока нет."}</p>`;
  return html`<section class="panel arena-practice"${marksHtml(marks)}>
    <header class="arena-row-text">
      <h3><span>Тренировки на 30 минут</span>${chipHtml(duelMoney(0, currency), "good")}</h3>
      <p class="note"><b>Добровольное участие</b> · <span>Фотограф выбирает соперника в своём кабинете → «Мой матч». Старт после личного принятия; можно отказаться. Руководитель видит счёт по новым чекам.</span></p>
    </header>
    <div class="list">
      ${current.length ? current.map(practiceHtml) : none}
      ${
        results.length > 0 &&
        html`<details class="arena-fold">
          <summary><span>Результаты дня · ${results.length}</span>${icon("chevron-down", "fold-mark")}</summary>
          <div class="list">${results.map(practiceHtml)}</div>
        </details>`
      }
      ${error && html`<p class="arena-row note tone-warn">Не удалось обновить: ${error}</p>`}
    </div>
  </section>`;
}

/**
 * Null means that the figure is not available and gives a dash; zero is a real count and is
 * printed.
 */
const countText = (count: number | null) => (count === null ? "—" : formatNumber(count));
/**
 * The rate is a share of one: 0.256 becomes 26%. A rate of zero gives "0%", not a dash.
 */
const rateText = (rate: number | null) => (rate === null ? "—" : `${Math.round(rate * 100)}%`);

/**
 * Puts the count, its base and the share in one cell. With 3 returned of 12 eligible, a rate of
 * 0.25 and 2 still observed, it reads "3 / 12 · 25% · ещё наблюдаем 2". With nobody under
 * observation the last part is left out.
 */
function returnsText({
  returned,
  eligible,
  rate,
  pendingObservation,
}: ArenaFunnelGroup["voluntaryReturn7Days"]): string {
  const known = `${countText(returned)} / ${countText(eligible)} · ${rateText(rate)}`;
  return pendingObservation ? `${known} · ещё наблюдаем ${pendingObservation}` : known;
}

/**
 * A heading and its cell are kept in one pair, so the table's head and body cannot fall out of
 * step when a column is added or moved. The median comes in seconds and is shown in whole minutes:
 * 90 becomes 2, and 20 becomes 0. The check before the division lets null through to the dash
 * instead of turning it into 0.
 */
const FUNNEL_COLUMNS: readonly (readonly [label: string, cell: (group: ArenaFunnelGroup) => string])[] = [
  ["Открыли", ({ viewers }) => countText(viewers)],
  ["Создали", ({ created }) => countText(created)],
  ["Из первого просмотра", ({ firstViewConversions }) => countText(firstViewConversions)],
  ["До вызова, мин", ({ medianSecondsToCreate: seconds }) => countText(seconds && Math.round(seconds / 60))],
  ["Приняли ≤15 мин", (group) => `${countText(group.acceptedWithin15Minutes)} / ${countText(group.created)}`],
  ["Старт / финал", ({ started, finished }) => `${countText(started)} / ${countText(finished)}`],
  ["Отмены", ({ cancelled }) => countText(cancelled)],
  ["Открыли итог", ({ resultViewers }) => countText(resultViewers)],
  ["Повтор за 7 дней", ({ voluntaryReturn7Days }) => returnsText(voluntaryReturn7Days)],
];

export function arenaFunnelHtml({ data, error }: ArenaModel["metrics"]): Html {
  // Shared by both returns, so the panel keeps its key and icon when the figures arrive.
  const frame = { icon: "chart-column", marks: { "data-key": "funnel", "data-arena-funnel": true } };
  // Without data the panel still stands, with the failure as its text or, failing that, the
  // loading note. Once there is data, an error is added below the table and the old figures stay.
  if (!data) {
    return panelHtml({
      ...frame,
      title: "Использование Арены",
      body: html`<p class="note">${error || "Загружаю показатели пилота…"}</p>`,
    });
  }
  // The start of measuring is a full timestamp, of which the first ten characters are the date.
  // When it is missing, the text says that views are not measured yet.
  const { windowDays, telemetryStartedAt: since, weeklyReach: reach, practice, paid } = data;
  // The constant assertion keeps each row a pair of text and group. Without it both places would
  // have the union of the two types, and the cells could not read the group's fields.
  const rows = [
    ["Тренировка · самостоятельно", practice.self],
    ["Тренировка · просмотр руководителя", practice.manager],
    ["Деньги · самостоятельный вызов", paid.self],
    ["Деньги · руководитель", paid.manager],
  ] as const;
  // Each of the four groups is run through all the column functions, so a row has as many cells as
  // the head has labels after the source.
  const body = html`<p class="caption">
      <span>${since ? `Просмотры измеряются с ${dottedDate(since.slice(0, 10))}.` : "Просмотры ещё не измерены: данных пока нет."}</span>
      <span>За неделю открыли ${countText(reach.viewedPhotographers)} из ${countText(reach.activePhotographers)} активных фотографов · ${rateText(reach.rate)}.</span>
    </p>
    <div class="table-wrap" tabindex="0" role="group" aria-label="Использование Арены"><table class="table">
      <thead><tr><th>Источник</th>${FUNNEL_COLUMNS.map(([label]) => html`<th>${label}</th>`)}</tr></thead>
      <tbody>${rows.map(([source, group]) => html`<tr><td>${source}</td>${FUNNEL_COLUMNS.map(([, cell]) => html`<td>${cell(group)}</td>`)}</tr>`)}</tbody>
    </table></div>
    <p class="note">В денежных показателях учтены только пары фотографов. Просмотры руководителя отделены от добровольных действий участников. «—» означает, что расчёт пока недоступен; уведомление не считается просмотром результата.</p>
    ${error && html`<p class="note tone-warn">Показаны последние данные; обновление не удалось: ${error}</p>`}`;
  return panelHtml({
    ...frame,
    title: `Использование Арены · ${daysText(windowDays)}`,
    body,
  });
}
