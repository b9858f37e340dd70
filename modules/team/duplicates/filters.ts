// The search, the city choice and the note on the person's reach, above the groups.
import type { DuplicateGroup } from "../../../contracts/duplicates";
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { dupCityOptions, dupGroupMatches, dupSearchText } from "./search";

/**
 * Holds the search text and the chosen city, and narrows the groups by them. The caller runs
 * narrow at each paint: it repaints the controls and returns the groups to show, and emptyText
 * then explains an empty result. A change by the person is stored first and then announced through
 * the changed callback, whose repaint comes back to narrow. The query lives in the input itself,
 * the city in a variable.
 */
export function createFilters(host: Host, changed: () => void) {
  const {
    dupMergeSearch: search,
    dupMergeCity: select,
    ...elements
  } = findElements({
    dupMergeFilters: "element",
    dupMergeSearch: "input",
    dupMergeClear: "button",
    dupMergeFound: "element",
    dupMergeCity: "select",
    dupMergeCount: "element",
    dupMergeScope: "element",
  });
  let city = "";

  function scopeText(): string {
    const { is_admin, cities = [] } = host.state.profile ?? {};
    if (is_admin) return "Доступны все города, разрешённые вашему профилю.";
    return `Доступ ограничен назначенными городами: ${cities.length}. Карточки других городов недоступны.`;
  }

  /** Shows the controls for these groups, or for none while they are read, and answers with those that pass. */
  function narrow(groups: readonly DuplicateGroup[] | undefined, isFrozen: boolean): DuplicateGroup[] {
    const options = dupCityOptions(host.state.cities, groups ?? []);
    // After a merge the chosen city may have no groups left, and the choice falls back to all
    // cities. While groups are undefined the choice is kept, so it survives a reload.
    if (groups && !options.some(({ code }) => code === city)) city = "";
    // The city comes before the search, because the counter needs both sizes: with 10 groups, 4 in
    // the city and 1 matching the query, it says 1 of 4.
    const inCity = (groups ?? []).filter((group) => !city || group.city === city);
    const visible = inCity.filter((group) => dupGroupMatches(group, search.value));
    const all = [{ code: "", title: "Все доступные города", count: groups?.length }, ...options];
    patch(
      select,
      html`${all.map(({ code, title, count }) => html`<option value="${code}"${marksHtml({ selected: code === city })}>${title}${groups && ` · ${count}`}</option>`)}`,
    );
    for (const control of [search, select, elements.dupMergeClear]) control.disabled = !groups || isFrozen;
    elements.dupMergeClear.hidden = !search.value;
    paintText(
      elements.dupMergeFound,
      groups ? `Найдено групп: ${visible.length} из ${inCity.length}` : "Загружаю сотрудников…",
    );
    paintText(elements.dupMergeCount, groups ? `Групп совпадений: ${inCity.length}` : "Загружаю список…");
    paintText(elements.dupMergeScope, scopeText());
    return visible;
  }

  function emptyText(): string {
    // The query is checked first, so with both a query and a city set the text blames the query.
    if (dupSearchText(search.value)) return "По этому запросу совпадений нет. Измените имя, телефон или город.";
    return city ? "В выбранном городе дублей не найдено" : "Дублей не найдено";
  }

  bindActions(host, elements.dupMergeFilters, {
    input: { "dup-search": changed },
    change: {
      "dup-city"() {
        // Stored before changed runs, since the repaint marks the selected option from this
        // variable.
        city = select.value;
        changed();
      },
    },
    click: {
      "dup-clear"() {
        search.value = "";
        // The repaint hides the clear button once the search is empty, so the focus is moved to
        // the input before that.
        search.focus({ preventScroll: true });
        changed();
      },
    },
  });

  // Neither repaints nor calls changed; readList calls it just before it clears and loads the
  // list.
  function reset(): void {
    city = "";
    search.value = "";
  }

  return { narrow, emptyText, reset };
}
