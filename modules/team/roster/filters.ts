// The row of filters, and what stands in the place of the cards when they leave nobody.
import type { Html } from "../../../contracts/html";
import type { RosterEmployee } from "../../../contracts/team";
import { html } from "../../../lib/dom/html";
import { EMP_STATUSES } from "../../../lib/domain/staff-tables";
import { nothingFoundHtml } from "../../../lib/screen/list-search";
import { buttonHtml, type Choice, pillsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import type { Narrowing } from "../context";
import { EMP_LEVEL_SCALE, levelLabel } from "../format";
import { type Filters, withLevel, withPhones, withStatus } from "./selection";

type People = readonly RosterEmployee[];

/** A chosen one stays when its last person has left it, or nothing would show why the list is empty. */
function offered(choices: readonly Choice[], chosen: string): Choice[] {
  // A status nobody has, with count 0, is dropped unless it is the chosen one.
  return choices.filter(({ count, value }) => count || value === chosen);
}

/**
 * Serves both the list and the board; only the data attribute differs, which lets each screen
 * listen for its own pills.
 */
function statusPillsHtml(people: People, chosen: string, mark: `data-${string}`): Html {
  const statuses = EMP_STATUSES.map(({ code, label }) => ({
    value: code,
    label,
    count: withStatus(people, code).length,
  }));
  // The "all" choice is added after the filtering, so it stays even for an empty team. Every count
  // here is taken over the whole of the people passed in, whatever status is chosen.
  const choices = [{ value: "all", label: "Все", count: people.length }, ...offered(statuses, chosen)];
  return pillsHtml({ label: "Статус", mark, chosen, choices });
}

export function statusTabsHtml(people: People, chosen: string): Html {
  return statusPillsHtml(people, chosen, "data-team-filter");
}

export function boardChipsHtml(people: People, filters: Filters): Html {
  // Level counts are taken inside the chosen status, while status counts ignore the chosen level.
  // With 10 people, 6 of them active and 2 of those at one level, choosing active makes that level
  // show 2.
  const pool = withStatus(people, filters.status);
  const levels = EMP_LEVEL_SCALE.map((code) => ({
    value: code,
    label: levelLabel(code),
    count: withLevel(pool, code).length,
    marks: { title: `Уровень ${levelLabel(code)}` },
  }));
  // May be empty when nobody in the pool has a level from the scale and none is chosen; the level
  // row is then left out.
  const choices = offered(levels, filters.level);
  // Counted with the same filters as the board, so the number on the button follows the chosen
  // status and level. At zero the button is not shown.
  const phones = withPhones(people, filters).length;
  const copy = buttonHtml({
    label: `Скопировать телефоны (${phones})`,
    icon: "copy",
    isSmall: true,
    marks: { "data-tmb-copyphones": true, title: "Скопировать телефоны отфильтрованных (имя — номер) для обзвона" },
  });
  return html`${statusPillsHtml(people, filters.status, "data-tmb-filter")}${
    choices.length > 0 && pillsHtml({ label: "Уровень", mark: "data-tmb-lvl", chosen: filters.level, choices })
  }${phones > 0 && copy}`;
}

/**
 * Names both numbers only when something is hidden: 3 of 12 gives "3 из 12", while 12 of 12 gives
 * "12 человек".
 */
export function countText(visible: number, all: number): string {
  return visible < all ? `${visible} из ${all}` : `${all} ${pluralize(all, "человек", "человека", "человек")}`;
}

/**
 * The order matters: a search query is named as the reason even when filters are set too, and an
 * empty team is the reason only when neither is in use.
 */
function reasonOf({ query, hasFilters }: Narrowing) {
  if (query) return { icon: "search-x", title: "Никого не найдено", text: `По запросу «${query}» совпадений нет.` };
  if (hasFilters) return { icon: "users", title: "В этом фильтре пусто", text: "Попробуй другой статус или уровень." };
  return { icon: "users", title: "Сотрудников пока нет", text: "Добавь людей в команду города." };
}

export function emptyBoardHtml(narrowing: Narrowing, mayAdd: boolean): Html {
  // The reset button depends on the filters alone, so it is also offered under the text about a
  // fruitless search when filters are set as well.
  const action = html`<div class="toolbar">
    ${narrowing.hasFilters && buttonHtml({ label: "Сбросить фильтры", marks: { "data-tmb-reset": true } })}
    ${mayAdd && buttonHtml({ label: "Добавить сотрудника", icon: "plus", marks: { "data-tmb-add": true } })}
  </div>`;
  return html`<div class="panel">${emptyHtml({ ...reasonOf(narrowing), action })}</div>`;
}

/**
 * The list only tells a fruitless search from an empty team; unlike the board, it offers no
 * buttons of its own for the latter.
 */
export function emptyListHtml(query: string): Html {
  const nobody = emptyHtml({ icon: "users", title: "Сотрудников нет", text: "Добавь людей в команду города." });
  return html`<div class="panel">${query ? nothingFoundHtml(query) : nobody}</div>`;
}
