// What stands above every part: the modes, the city's counts, what is still to be filled in, the segments and the search.
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintAttribute, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { formatNumber } from "../../../lib/domain/money";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml, segmentsHtml, tabsHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import type { Presentation } from "../../../lib/screen/look/presentation";
import { pluralize } from "../../../lib/text";
import type { Inventory, Mode, Part, Segment } from "../context";
import { coverageOf, ISSUES, piecesOf } from "../stock/figures";

const MODES: readonly { value: Mode; label: string; icon: string }[] = [
  { value: "audit", label: "Ревизия", icon: "clipboard-check" },
  { value: "catalog", label: "Имущество", icon: "package" },
  { value: "history", label: "История", icon: "history" },
];

/**
 * The part has no `in`, since the modes and the city's line are drawn whatever the mode; `paint`
 * itself stops early outside the catalogue.
 */
export function createHeader(inventory: Inventory, presentation: Presentation): Part {
  const { host, page, view } = inventory;
  const elements = findElements({
    invModes: "element",
    invWorkspaceMeta: "element",
    invTools: "element",
    invPriceCoverage: "element",
    inbSeg: "element",
    inbSearch: "input",
    inbCount: "element",
  });

  function metaHtml(): Html {
    const { data, status } = inventory.stock;
    // Without data there are two cases: a failed read is named as such, and otherwise the read is
    // taken to be under way.
    if (!data) return html`${status.failure ? "Склад недоступен" : "Загружаю данные города…"}`;
    const rows = inventory.rows();
    return dotted([
      typed(host.city.title()),
      html`${formatNumber(rows.length)} <span>${pluralize(rows.length, "позиция", "позиции", "позиций")}</span>`,
      html`${formatNumber(piecesOf(rows))} <span>ед.</span>`,
    ]);
  }

  function toolsHtml(): Html {
    const { isSelecting, isBoard, segment } = view;
    const select = { "data-inv-selecting": true, "aria-pressed": String(isSelecting), title: "Выбрать позиции" };
    const isStock = segment === "stock";
    const add = { label: "Добавить", icon: "plus", kind: "main" } as const;
    const name = isStock ? "Добавить позицию" : "Добавить единицу";
    // The mark's name is computed, so the same button carries a different action by segment:
    // `data-inb-add` for stock, `data-inb-addequip` for equipment.
    const addMarks = { [isStock ? "data-inb-add" : "data-inb-addequip"]: true, "aria-label": name, title: name };
    return html`${isBoard && buttonHtml({ label: isSelecting ? "Готово" : "Выбрать", kind: "quiet", marks: select })}
      ${presentation.html()}
      ${inventory.mayAdd() && buttonHtml({ ...add, marks: addMarks })}`;
  }

  function coverageHtml(): Html {
    const { outstanding, ready, total, percent, counts } = coverageOf(inventory.rows());
    // A count of zero disables its choice, as that filter would have nothing to show; «Все» stays
    // usable, so a filter can be lifted even when nothing is outstanding.
    const choice = (value: string, label: string, count: number) => ({
      value,
      label,
      count: String(count),
      marks: { disabled: value !== "all" && !count },
    });
    return html`<section class="panel inv-coverage" aria-label="Что осталось заполнить">
      <div class="inv-coverage-head"><b>Что осталось · ${outstanding} ${pluralize(outstanding, "позиция", "позиции", "позиций")}</b><span class="note">${ready} <span>из</span> ${total} <span>полностью заполнены</span></span></div>
      ${meterHtml({ value: percent, of: 100, tone: outstanding ? "info" : "good" })}
      ${segmentsHtml({
        label: "Фильтр незаполненных данных",
        mark: "data-inv-issue",
        chosen: view.issue,
        choices: [
          choice("all", "Все", outstanding),
          ...ISSUES.map(({ code, label }) => choice(code, label, counts[code])),
        ],
      })}
    </section>`;
  }

  /** The board offers named equipment only where there is some; an empty city adds its first unit from the stock's end. */
  function segmentHtml(): Html {
    // Undefined until the equipment is loaded, so loading and an empty city look alike to the
    // check below.
    const units = inventory.equipment.data?.items.length;
    // Applies to the stock segment alone: someone already on equipment keeps the switch, or it
    // would offer no way back to the stock. With one unit or more, and in the classic view, it is
    // shown in either segment.
    if (view.isBoard && !units && view.segment === "stock") return html``;
    return segmentsHtml({
      label: "Раздел",
      mark: "data-inv-segment",
      chosen: view.segment,
      choices: [
        {
          value: "stock",
          label: view.isBoard ? "Расходники" : "Оборудование",
          count: inventory.stock.data && inventory.rows().length,
        },
        { value: "equipment", label: "Именная техника", count: units },
      ],
    });
  }

  // An unknown mode falls back to `audit`. Ending the selection also empties the set, so no picks
  // are carried unseen into the next one; starting it leaves the set untouched.
  bindActions(host, page, {
    click: {
      "inv-mode": (mode) => inventory.choose({ mode: MODES.find(({ value }) => value === mode)?.value ?? "audit" }),
      "inv-segment": (segment) => inventory.choose({ segment: segment as Segment }),
      "inv-issue": (issue) => inventory.choose({ issue }),
      "inv-selecting": () =>
        inventory.choose(view.isSelecting ? { isSelecting: false, selected: new Set() } : { isSelecting: true }),
    },
  });

  return {
    paint() {
      patch(elements.invModes, tabsHtml({ label: "Режим", mark: "data-inv-mode", chosen: view.mode, choices: MODES }));
      patch(elements.invWorkspaceMeta, metaHtml());
      if (view.mode !== "catalog") return;
      patch(elements.invTools, toolsHtml());
      // The panel carries `folds` just while no filter is chosen; with an issue picked it loses
      // the class, so the filter in force stays in sight.
      elements.invPriceCoverage.classList.toggle("folds", view.issue === "all");
      // Figures from rows that are not there yet would mislead, so the panel is empty until the
      // stock is loaded.
      patch(elements.invPriceCoverage, inventory.stock.data ? coverageHtml() : html``);
      patch(elements.inbSeg, segmentHtml());
      const isStock = view.segment === "stock";
      const hint = isStock ? "Поиск: название, категория…" : "Поиск: название, серийник, фотограф…";
      paintAttribute(elements.inbSearch, "placeholder", hint);
      paintAttribute(elements.inbSearch, "aria-label", isStock ? "Поиск по инвентарю" : "Поиск по оборудованию");
      const isSearching = inventory.search.query() !== "";
      // The class sits on the field's parent. It goes while there is a query, so the words that
      // narrow the list are not folded away.
      elements.inbSearch.parentElement?.classList.toggle("folds", !isSearching);
      // The count is emptied here along with the query but not filled in: during a search its text
      // is left as it is.
      if (!isSearching) paintText(elements.inbCount, "");
    },
  };
}
