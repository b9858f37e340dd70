/*
 * Builds the markup around the shift cards from the shared state and the list view it is given.
 * Most functions only return Html for the caller to place; the exception toggles a class on the
 * page, and it does so by looking for the loading line that another function here has drawn.
 * Filter buttons and group headings share their titles, so both change together.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { state } from "../page";
import { isCityArchived, mayEdit } from "../write-right";
import type { ShiftGroup, ShiftListView } from "./list-view";

/** What stands around the cards: the tool row, the headings of the groups, and what a list without cards says. */

const GROUP_TITLES: Readonly<Record<ShiftGroup, string>> = { active: "Идут", pending: "Ожидают", closed: "Завершены" };

function filterHtml(list: ShiftListView, filter: string, title: string, count: number): Html {
  // `String` spells out "false" for the attribute, since a bare false is what these templates use
  // for leaving something out.
  return html`<button type="button" data-key="${filter}" data-beta-shift-filter="${filter}"
    aria-pressed="${String(list.filter === filter)}">${title}<small>${count}</small></button>`;
}

function sortHtml(sort: string, title: string, hint: string): Html {
  // Any other or unset sort counts as "number", so one of the three buttons is pressed whatever
  // the state holds.
  const chosen = ["rev", "time"].includes(state._betaSort) ? state._betaSort : "number";
  return html`<button type="button" data-beta-sort="${sort}" aria-pressed="${String(chosen === sort)}" title="${hint}">${title}</button>`;
}

export function toolsHtml(list: ShiftListView, grouped: boolean): Html {
  if (!state.rows.length) return html``;
  // `every` is true for an empty list, hence the length check: a filter without matches would
  // otherwise offer to fold cards that are not there. Only cards in view count, so with two of
  // three open the button still unfolds.
  const allOpen = list.view.length > 0 && list.view.every(({ row }) => state._betaOpen.has(row.id));
  const expandLabel = allOpen ? "Свернуть все" : "Развернуть все";
  const filters = html`<div class="segments workday-filters" role="group" aria-label="Какие выходы показать">
    ${filterHtml(list, "all", "Все", state.rows.length)}
    ${filterHtml(list, "active", GROUP_TITLES.active, list.activeCount)}
    ${filterHtml(list, "closed", GROUP_TITLES.closed, list.closedCount)}
  </div>`;
  // Without grouping there is nothing to filter by, and a plain heading with the total takes the
  // place of the buttons.
  return html`${grouped ? filters : html`<h3 class="workday-filters">Выходы <small>${state.rows.length}</small></h3>`}
    <div class="workday-order folds">
      <div class="segments" role="group" aria-label="Порядок выходов">
        ${sortHtml("number", "№", "По номеру выхода")}${sortHtml("rev", "Сбор", "Сначала больший сбор")}${sortHtml("time", "Время", "По времени начала")}
      </div>
      <button class="btn btn-quiet btn-sm btn-icon" type="button" data-beta-expand title="${expandLabel}"
        aria-label="${expandLabel}">${icon(allOpen ? "chevrons-down-up" : "chevrons-up-down")}</button>
    </div>`;
}

export function groupHeadingHtml(group: ShiftGroup, count: number, unfolded: boolean): Html {
  const title = html`<span>${GROUP_TITLES[group]}</span><small>${count}</small>`;
  // Only the closed group folds, so it alone is a button that tells its expanded state.
  if (group !== "closed") return html`<h3 class="workday-group is-${group}">${title}</h3>`;
  return html`<button class="workday-group is-closed" type="button" data-beta-closed-toggle
    aria-expanded="${String(unfolded)}">${title}${icon("chevron-down")}</button>`;
}

function noShiftsText(): string {
  // The order decides: whoever may edit is invited to add a shift, matching the button below, and
  // only then do the archive and the closed day get their say.
  if (mayEdit()) return "Добавь выход сам или дождись первого чека: он откроет выход фотографа.";
  if (isCityArchived()) return "Город в архиве: новых выходов здесь не будет.";
  return state.dayClosedPersisted ? "День закрыт без выходов." : "Первый чек откроет выход фотографа.";
}

export function noShiftsHtml(): Html {
  return html`<div class="beta-empty">${icon("camera")}<h3>Выходов пока нет</h3>
    <p>${noShiftsText()}</p>
    ${mayEdit() && html`<button class="btn" type="button" data-workday-add-row>${icon("plus")}Добавить выход</button>`}
  </div>`;
}

export function noMatchesHtml(list: ShiftListView): Html {
  // Every filter but "active" gets the wording for closed shifts.
  return html`<div class="beta-empty"><p>${list.filter === "active" ? "Сейчас никто не снимает" : "Завершённых выходов пока нет"}</p></div>`;
}

/** For the sheets: a `:has()` over the whole board would cost every new line of the checks' feed a pass over all cards. */
export function noteAwaited(list: HTMLElement): void {
  // Call this after the list is painted, as it reads what is on the page. With even one row the
  // search is skipped.
  const isAwaited = !state.rows.length && list.querySelector(".workday-loading") !== null;
  // The explicit second argument also removes the class once the wait is over.
  list.closest(".workday")?.classList.toggle("is-awaited", isAwaited);
}

export function loadingHtml(): Html {
  // `noteAwaited` finds this line by its class, so the two names must change together.
  return html`<div class="workday-loading" role="status">Загружаю рабочий день</div>`;
}
