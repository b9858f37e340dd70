// The search, the quick periods and the panel with the other filters.
import type { CityRecord } from "../../contracts/city";
import type { AuditFacets } from "../../contracts/history";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { entityLabel } from "../../lib/domain/audit/actions";
import { buttonHtml, segmentsHtml } from "../../lib/screen/look/controls";
import { chipsOf, type HistoryFilters, rangeOf } from "./filters";

interface Tools {
  filters: HistoryFilters;
  cities: readonly CityRecord[];
  facets: Partial<AuditFacets>;
  today: string;
}

/**
 * The values travel through `data-history-range` to `periodOf` in the screen, and `rangeOf` finds
 * the one to highlight. Dates that match none of them highlight nothing.
 */
const RANGES = [
  { value: "today", label: "Сегодня" },
  { value: "week", label: "7 дней" },
  { value: "month", label: "30 дней" },
  { value: "all", label: "Всё время" },
];

/**
 * Kinds that are filtered together with another one; a kind not listed here is its own group.
 */
const GROUPS: Readonly<Record<string, string>> = { shipment_mark: "shipment", manual_expense: "expense" };

interface Option {
  value: string;
  label: string;
  count?: number;
}

/**
 * Ready groups of the reply come first. Otherwise they are built from the kinds: «shipment» and
 * «shipment_mark» share the code «shipment», and the Map leaves one option with the label of
 * whichever came later.
 */
function groupsOf({ entityGroups, entities = [] }: Partial<AuditFacets>): Option[] {
  const groups = entityGroups?.length
    ? entityGroups.map(({ code, label, count }) => ({ value: code, label, count }))
    : [...new Map(entities.map((name) => [GROUPS[name] ?? name, entityLabel(name)]))].map(([value, label]) => ({
        value,
        label,
      }));
  // Sorting in place is harmless to the facets, since both branches above build a new array.
  return groups.sort((a, b) => a.label.localeCompare(b.label, "ru"));
}

/** A chosen value that the list does not hold stays on offer, or the field would show another one. */
function selectHtml(name: keyof HistoryFilters, all: string, options: readonly Option[], chosen: string): Html {
  // An empty choice counts as known, because the first option, «all», stands for it.
  const known = options.some(({ value }) => value === chosen) || !chosen;
  const offered = known ? options : [...options, { value: chosen, label: entityLabel(chosen) }];
  return html`<select class="input" data-history-field="${name}"><option value="" data-key="">${all}</option>${offered.map(
    ({ value, label, count }) =>
      html`<option value="${value}" data-key="${value}" ${value === chosen && "selected"}>${label}${count && ` · ${count}`}</option>`,
  )}</select>`;
}

/**
 * The number of chips rules three things: the counter on the button, whether «Сбросить» is enabled
 * and whether the row of chips is there at all. Whether the panel is open is not written here: the
 * browser sets `open` and the panel's own handlers take it away.
 */
export function toolbarHtml({ filters, cities, facets, today }: Tools): Html {
  const groups = groupsOf(facets);
  // The chip for the object type borrows its label from the groups; when they do not hold the
  // chosen one, `chipsOf` receives undefined.
  const chips = chipsOf(filters, cities, groups.find(({ value }) => value === filters.entityGroup)?.label);
  // `map` makes a new array, so the sorting leaves the shared list of cities in its order. A city
  // without a title is offered by its code.
  const towns = cities
    .map(({ code, title }) => ({ value: code, label: title || code }))
    .sort((a, b) => a.label.localeCompare(b.label, "ru"));
  // The name of the field is also the key in the filters: the screen's change handler writes the
  // value under it. A date set here passes through the same handler as the city and the object
  // type.
  const dateField = (name: "from" | "to", label: string) =>
    html`<label class="field"><span>${label}</span><input class="input" type="date" data-date-filter value="${filters[name]}" data-history-field="${name}"></label>`;
  // The `data-history-*` marks are the whole link to the behaviour; the screen binds its actions
  // by these names, so renaming one here cuts its control off.
  return html`${segmentsHtml({ label: "Быстрый период", mark: "data-history-range", chosen: rangeOf(filters, today) ?? "", choices: RANGES })}
    <input id="historySearch" class="input history-search" type="search" placeholder="Поиск" aria-label="Поиск по действию, человеку или сумме" autocomplete="off" maxlength="120" value="${filters.q}" data-history-search>
    <details id="historyFilterPanel" class="history-filters">
      <summary class="btn">${icon("sliders-horizontal")}<span>Фильтры</span>${chips.length > 0 && html`<span class="count">${chips.length}</span>`}</summary>
      <div class="menu">
        <label class="field"><span>Город</span>${selectHtml("city", "Все города", towns, filters.city)}</label>
        <label class="field"><span>Тип объекта</span>${selectHtml("entityGroup", "Все объекты", groups, filters.entityGroup)}</label>
        <div class="history-dates">${dateField("from", "Дата с")}<span>—</span>${dateField("to", "Дата по")}</div>
        <div class="actions">
          ${buttonHtml({ label: "Сбросить", marks: { "data-history-reset": true, disabled: !chips.length } })}
          ${buttonHtml({ label: "Показать результаты", kind: "main", marks: { "data-history-done": true } })}
        </div>
      </div>
    </details>
    ${
      chips.length > 0 &&
      html`<div class="toolbar history-chips">${chips.map(
        ({ key, label }) =>
          html`<button class="chip" type="button" data-key="${key}" data-history-drop="${key}" aria-label="Убрать фильтр: ${label}">${label}${icon("x")}</button>`,
      )}${buttonHtml({ label: "Сбросить", kind: "quiet", isSmall: true, marks: { "data-history-reset": true } })}</div>`
    }`;
}
