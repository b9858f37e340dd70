// Around the board's cards: the totals, the filters and the bar of the selection.
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { bulkBarHtml } from "../../../lib/screen/look/board";
import { buttonHtml, type Choice, pillsHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { fieldHtml, type Option, selectHtml } from "../filter-fields";
import { moneyOf, totalOf } from "../wording";
import { APVB_SLA_DAYS, byCity, matching, type QueueFilter, type QueueItem } from "./items";
import { approveAllHtml } from "./pieces";

/**
 * The waiting list comes in unfiltered although the filter sits beside it: the functions here
 * narrow it themselves, each with the variation of the filter that its counts need.
 */
export interface BarModel {
  /** On the board, without what is being decided. */
  waiting: readonly QueueItem[];
  filter: QueueFilter;
  /** Of the city in the filter. */
  cityTitle: string;
  /**
   * Governs the key hints and the button that approves everything; without it the totals and
   * filters are still drawn.
   */
  mayDecide: boolean;
  isBusy(bulkKey: string): boolean;
}

/**
 * The same rows feed both forms of a filter, the select and the buttons, so the two offer the same
 * choices.
 */
interface Counted {
  value: string;
  label: string;
  count: number;
}

const KINDS: readonly Option[] = [
  ["", "Все"],
  ["expense", "Расходы"],
  ["ad", "Расход Ад"],
  ["overdue", `Ждут >${APVB_SLA_DAYS} дн.`],
];

/**
 * Keeps the chosen city and swaps only the kind, so a number tells how many waiting expenses that
 * choice would leave. A kind with 0 is dropped unless it is the chosen one, which has to stay
 * visible; the row for all kinds remains even at 0.
 */
function kindRows({ waiting, filter }: BarModel): Counted[] {
  return KINDS.map(([value, label]) => ({
    value,
    label,
    count: matching(waiting, { ...filter, kind: value }).length,
  })).filter(({ value, count }) => !value || count > 0 || value === filter.kind);
}

/**
 * The counterpart of kindRows: the kind is kept and the city cleared, so choosing one city does
 * not zero the others. The largest count comes first. Sorting in place is harmless here, as map
 * has just made the array.
 */
function cityRows({ waiting, filter, cityTitle }: BarModel): Counted[] {
  const rows = byCity(matching(waiting, { ...filter, city: "" }))
    .map(({ city, title, items }) => ({ value: city, label: title, count: items.length }))
    .sort((first, second) => second.count - first.count);
  // Once the chosen city has no match left, byCity yields no group for it. It is put back at the
  // end with a count of 0, so that the select and the buttons can still show what is chosen.
  const isMissing = filter.city && !rows.some(({ value }) => value === filter.city);
  return isMissing ? [...rows, { value: filter.city, label: cityTitle, count: 0 }] : rows;
}

function filtersHtml(model: BarModel): Html {
  const { waiting, filter } = model;
  const [kinds, cities] = [kindRows(model), cityRows(model)];
  const option = ({ value, label, count }: Counted): Option => [value, `${label} (${count})`];
  const cityOptions = [{ value: "", label: "Все города", count: waiting.length }, ...cities].map(option);
  const cityPills: Choice[] = [
    { value: "", label: "Все города" },
    ...cities.map((row) => ({ ...row, label: typed(row.label) })),
  ];
  // A single city leaves nothing to choose between, so the city buttons appear from two on, or
  // while a city filter is set and may need lifting.
  return html`<div class="field-pair apvb-selects">
      ${fieldHtml("Город", selectHtml(cityOptions, filter.city, { "data-apvb-mobile-city": true, "aria-label": "Город" }), Boolean(filter.city))}
      ${fieldHtml("Тип", selectHtml(kinds.map(option), filter.kind, { "data-apvb-mobile-kind": true, "aria-label": "Тип расхода" }), Boolean(filter.kind))}
    </div>
    <div class="apvb-chips">
      ${segmentsHtml({ label: "Тип расхода", mark: "data-apvb-fkind", chosen: filter.kind, choices: kinds })}
      ${(cities.length > 1 || filter.city) && pillsHtml({ label: "Город", mark: "data-apvb-fcity", chosen: filter.city, choices: cityPills })}
    </div>`;
}

export function commandBarHtml(model: BarModel): Html {
  const { waiting, filter, cityTitle, mayDecide, isBusy } = model;
  const shown = matching(waiting, filter);
  // Approving everything is offered only when this is false: the button's label counts the whole
  // waiting list, which is more than a narrowed board shows.
  const isFiltered = Boolean(filter.kind || filter.city);
  const shownText = `${shown.length} на ${totalOf(shown)}`;
  return html`<div class="panel apvb-bar">
    <div class="apvb-bar-line">
      <p data-apvb-summary><b>${`В очереди ${waiting.length} на ${totalOf(waiting)}`}</b>${isFiltered && html` · <span>${`показано ${shownText}`}</span>`}</p>
      <p data-apvb-mobile-context><b>${filter.city ? typed(cityTitle) : "Все города"}</b> · <span>${shownText}</span></p>
      ${mayDecide && html`<p class="note apvb-keys">J, K — по карточкам · A — одобрить · D — отклонить · X — выделить · Z — вернуть</p>`}
      ${mayDecide && !isFiltered && approveAllHtml(`Одобрить все (${waiting.length})`, isBusy("all"))}
    </div>
    ${filtersHtml(model)}
  </div>`;
}

/**
 * The title, the sum and the chips come from one list and so agree. While a decision is under way
 * the three action buttons are disabled, the clearing one included.
 */
export function selectionBarHtml(selected: readonly QueueItem[], isBusy: boolean): Html {
  // A press on a chip takes out that one expense: the board hands its id to togglePick, which
  // deletes an id that is already picked.
  const chips = selected.map(
    (item) => html`<button type="button" data-key="${item.id}" data-apvb-unpick="${item.id}"
      title="${item.comment || "без комментария"} — тап снимает выделение">${typed(item.cityTitle)} · ${moneyOf(item)}${icon("x")}</button>`,
  );
  return bulkBarHtml({
    title: `Выбрано ${selected.length} на ${totalOf(selected)}`,
    note: html`<span class="pills apvb-picked">${chips}</span>`,
    actions: [
      buttonHtml({
        label: `Одобрить (${selected.length})`,
        icon: "check",
        kind: "main",
        marks: { "data-apvb-sel-approve": true, "data-requires-write": true, disabled: isBusy },
      }),
      buttonHtml({
        label: "Отклонить",
        marks: { "data-apvb-sel-reject": true, "data-requires-write": true, disabled: isBusy },
      }),
      buttonHtml({ label: "Снять", kind: "quiet", marks: { "data-apvb-sel-clear": true, disabled: isBusy } }),
    ],
  });
}
