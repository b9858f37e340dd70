// The plans of all cities for one date. It only reads; a row opens the editor.
import type { DayPlanOptions, DayPlanSummary } from "../../../contracts/day-plan";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { asNumber, isRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { currentActorKey } from "../options";
import { failureText, isDenial, request } from "../reads";
import { dateText, money } from "../values";

export type Board = ReturnType<typeof createBoard>;

interface BoardView {
  /**
   * Undefined means there is no list to show, either not yet or no longer; an empty array is an
   * answer that named no city. An error may stand beside a list.
   */
  cities?: DayPlanSummary[];
  error: string;
}

/**
 * Asks for the four nested records that cityHtml reaches into, so a row cannot throw on a missing
 * one. Their own fields are not looked at here.
 */
function isSummary(value: unknown): value is DayPlanSummary {
  return isRecord(value) && [value.cityPlan, value.totals, value.actual, value.interviews].every(isRecord);
}

/**
 * Sums are written with the row's own plan passed to money(), since cities on one board may differ
 * in currency. A plan, fact or count that is not there gets words or a dash, so it cannot be taken
 * for a zero.
 */
function cityHtml(plan: DayPlanSummary): Html {
  const { city, title, businessDate, cityPlan, actual, totals, interviews } = plan;
  return html`<li data-record data-key="${city}">
    <p><b>${typed(title || city)}</b><small>${dateText(businessDate)}</small></p>
    <p><small>План / факт</small><b class="amount">${cityPlan.defined ? money(cityPlan.amountMinor, plan) : "Не задан"}</b>
      <small>${actual.available ? `Факт ${money(actual.revenueMinor, plan)}` : "Пока нет факта"}</small></p>
    <p><small>Выходы в плане</small><b>${asNumber(totals.people)}</b></p>
    <p><small>Собеседования</small><b>${interviews.available ? asNumber(interviews.count) : "—"}</b></p>
    <button class="btn btn-sm" type="button" data-dp-city="${city}">Открыть план</button>
  </li>`;
}

/**
 * Without a list the error takes the place of the loading text and brings a retry button. With a
 * list it becomes a line above the rows, which stay usable.
 */
function boardHtml({ cities, error }: BoardView): Html {
  if (!cities) {
    return html`<p class="panel dp-board-notice" role="status">${error || "Загружаю планы городов…"}
      ${error && html`<button class="btn btn-sm" type="button" data-dp-board-refresh>Повторить</button>`}</p>`;
  }
  return html`<section class="panel dp-board">
    <header>
      <div><small>Планы городов</small><h3>Одна актуальная версия для всех</h3>
        <small>Изменения строк сохраняются автоматически. Состав, точки и суммы — в плане города.</small></div>
      <button class="btn btn-quiet btn-icon" type="button" data-dp-board-refresh aria-label="Обновить планы" title="Обновить планы">${icon("refresh-cw")}</button>
    </header>
    ${error && html`<p class="dp-widget-error" role="status">${error}</p>`}
    ${cities.length ? html`<ul>${cities.map(cityHtml)}</ul>` : html`<p class="note">Нет доступных городов</p>`}
  </section>`;
}

export function createBoard(host: Host, element: HTMLElement, options: DayPlanOptions) {
  const life = new AbortController();
  // Ends with the host or with this board alone, whichever comes first. The same signal unbinds
  // the clicks and makes load() discard an answer that comes afterwards.
  const signal = AbortSignal.any([host.signal, life.signal]);
  let view: BoardView = { error: "" };
  let generation = 0;

  async function read(): Promise<BoardView> {
    const { date, surface, viewUid } = options;
    const query = { date, surface, ...(viewUid && { view_uid: viewUid }) };
    const { cities, errors } = await request(host, withQuery("/api/operations/day-plans", query));
    // One malformed city rejects the whole reply. The throw lands in the catch of load(), which
    // keeps the previous list on view.
    if (!Array.isArray(cities) || !cities.every(isSummary)) throw new Error("Сервер не вернул план");
    const isPartial = Array.isArray(errors) && errors.length > 0;
    // Cities that did load are shown although others failed, with the notice above them.
    return { cities, error: isPartial ? "Часть городов не загрузилась. Можно повторить обновление." : "" };
  }

  async function load(): Promise<void> {
    const own = ++generation;
    // A denial takes the rows away, as the reader may no longer see them. Any other failure keeps
    // the rows held at that moment and adds its text.
    const next = await read().catch((error) => ({
      cities: isDenial(error) ? undefined : view.cities,
      error: failureText(error),
    }));
    // Checked after the wait and before anything is stored: a newer load may have begun, the board
    // may have ended, or another account may have signed in meanwhile.
    if (own !== generation || signal.aborted || options.actorKey !== currentActorKey()) return;
    view = next;
    patch(element, boardHtml(view));
  }

  // The code must belong to a row on view, or nothing opens. The title and date come from that
  // row, while the surface and the rest come from the board's options.
  function openEditor(code: string): unknown {
    const plan = view.cities?.find(({ city }) => city === code);
    return plan && globals.openDayPlan({ ...options, city: code, cityTitle: plan.title, date: plan.businessDate });
  }

  bindActions(host, element, { click: { "dp-board-refresh": load, "dp-city": openEditor } }, signal);
  // Paints the loading notice at once. Creating a board reads nothing, so the caller has to call
  // load().
  patch(element, boardHtml(view));
  return { options, load, end: () => life.abort() };
}
