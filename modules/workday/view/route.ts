/*
 * Draws a shift's moves between points in two forms: a short read-only summary for the card's
 * header and an editor with the full timeline. The summary lists finished moves alone, while the
 * editor keeps half-typed ones so that they can be completed. Both stop at the same limit of
 * moves, and the right to edit decides which controls work.
 */
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { isRouteComplete, MAX_ROUTE_MOVES } from "../../../lib/domain/workday-row";
import { type Stop, stopsOf } from "../route-stops";
import { mayEdit } from "../write-right";

/**
 * The limit is applied before unfinished points are dropped, so an unfinished one still uses up
 * its place. Each point is wrapped in an array of its own, to be judged apart from its neighbours.
 * With no finished move the header gets nothing.
 */
export function routeHeaderSummaryHtml(row: WorkdayRow): Html {
  const moves = row.routePoints
    .slice(0, MAX_ROUTE_MOVES)
    .filter((point) => isRouteComplete([point]))
    .map((point) => ({ place: point.location_name.trim(), time: point.starts_at.trim() }));
  if (!moves.length) return html``;
  const label = `Сменил точку: ${moves.map(({ place, time }) => `${place} с ${time}`).join("; ")}`;
  return html`<span class="workday-route-summary" title="${label}" aria-label="${label}">${moves.map(
    ({ place, time }) =>
      html` <span>${icon("corner-down-right")} <b data-i18n-skip>${place}</b> <time>с ${time}</time></span>`,
  )}</span>`;
}

function stopHtml({ id, point }: Stop, index: number): Html {
  // Without the right to edit, the fields stay readable but disabled, and the remove button is not
  // drawn at all. The stop's id is on each control, so an event can be traced to its stop without
  // relying on position.
  const locked = !mayEdit();
  return html`<li class="route-stop" data-key="stop-${id}">
    <input class="input route-time" type="text" data-key="time" data-route-field="time" data-route-stop="${id}"
      data-time24 inputmode="numeric" maxlength="5" autocomplete="off" value="${point.starts_at}" placeholder="чч:мм"
      aria-label="Время смены точки ${index + 1}" ${locked && "disabled"}>
    <input class="input" type="text" data-key="place" data-route-field="location" data-route-stop="${id}"
      list="pointNamesList" autocomplete="off" value="${point.location_name}" placeholder="Новая точка"
      aria-label="Новая точка ${index + 1}" ${locked && "disabled"}>
    ${
      !locked &&
      html`<button class="btn btn-quiet btn-sm btn-icon" type="button" data-route-remove="${id}" data-requires-write
        aria-label="Удалить смену точки">${icon("x")}</button>`
    }
  </li>`;
}

/** A point that was chosen without a time looks like a move, but is none. */
function noteHtml(moves: readonly Stop[]): Html {
  // One such move is enough for the warning. A time without a place does not raise it, and spaces
  // count as blank.
  return moves.some(({ point }) => point.location_name.trim() && !point.starts_at.trim())
    ? html`<p class="note tone-warn">Укажи время: без него точка не сменится</p>`
    : html`<p class="note">Чек ровно во время смены относится новой точке</p>`;
}

export function routeTimelineHtml(row: WorkdayRow): Html {
  const moves = stopsOf(row).slice(0, MAX_ROUTE_MOVES);
  const place = row.location.trim();
  // The starting place counts as a point but is not a move: two moves read "3/3". It is plain text
  // here, taken from the row's own location and start. The add button goes away at the limit of
  // moves.
  return html`<div class="route-editor" role="group" aria-label="Маршрут выхода">
    <h5>Маршрут · ${moves.length + 1}/3</h5>
    <ol class="route-timeline">
      <li class="route-stop is-first">
        <time>${row.startedAt.trim() || "начало"}</time>
        ${place ? html`<span data-key="place" data-i18n-skip>${place}</span>` : html`<span class="muted">Первая точка</span>`}
      </li>
      ${moves.map(stopHtml)}
    </ol>
    ${moves.length > 0 && noteHtml(moves)}
    ${
      mayEdit() &&
      moves.length < MAX_ROUTE_MOVES &&
      html`<button class="btn btn-quiet btn-sm" type="button" data-route-add>${icon("plus")}Добавить смену точки</button>`
    }
  </div>`;
}
