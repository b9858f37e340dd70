/** Money cells picked by hand, and their sum. It follows the figures when they change. */
import type { Html } from "../../../contracts/html";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { sumOf } from "../../../lib/domain/money";
import { bulkBarHtml } from "../../../lib/screen/look/board";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { money } from "../../../lib/screen/rail-figures";
import { pluralize } from "../../../lib/text";
import type { Month } from "../month/model";
import { cellName } from "./day-rows";

/**
 * Holds only the names of picked cells, never their amounts. Each draw of the bar reads the
 * amounts from the month it is given, so the sum follows the figures without being told. Every
 * change of the selection or the mode ends in onChange, and both listeners go when the signal
 * aborts.
 */
export function createCellSum(list: HTMLElement, onChange: () => void, signal: AbortSignal) {
  const selected = new Set<string>();
  let isOn = false;

  function pickedBy(event: MouseEvent): string | undefined {
    // With the mode off, a plain click passes through untouched and only a modifier key picks.
    const picks = isOn || event.ctrlKey || event.metaKey || event.shiftKey;
    return picks ? closest(event, ".sc-sel")?.dataset.cell : undefined;
  }

  function toggleCell(event: MouseEvent): void {
    const cell = pickedBy(event);
    if (!cell) return;
    // A click that picks a cell neither opens its day nor presses a switch in it.
    event.preventDefault();
    event.stopPropagation();
    // Set.delete answers false for a cell that was not picked, so one line covers both directions.
    if (!selected.delete(cell)) selected.add(cell);
    onChange();
  }

  function clear(): void {
    if (selected.size === 0) return;
    selected.clear();
    onChange();
  }

  function barHtml({ days }: Month): Html {
    if (selected.size === 0) return html``;
    const cells = days.flatMap((day) => Object.entries(day).filter(([figure]) => selected.has(cellName(day, figure))));
    // Each amount is rounded before adding, so 10.4 and 10.4 give 20, not 21.
    const [count, sum] = [cells.length, sumOf(cells, ([, amount]) => Math.round(Number(amount)))];
    return bulkBarHtml({
      title: `Σ ${money(sum)}`,
      note: `${count} ${pluralize(count, "ячейка", "ячейки", "ячеек")} · среднее ${money(sum / count)}`,
      actions: iconButtonHtml({
        label: "Сбросить выделение",
        icon: "x",
        kind: "quiet",
        marks: { "data-sumb-sumclear": true },
      }),
    });
  }

  // Capture runs this before the bubbling handlers inside the list, so stopping the click here
  // keeps it from them.
  list.addEventListener("click", toggleCell, { capture: true, signal });
  // Shift would select the text between two cells.
  list.addEventListener("mousedown", (event) => pickedBy(event) && event.preventDefault(), { signal });

  return {
    isOn: () => isOn,
    has: (cell: string) => selected.has(cell),
    toggleMode(): void {
      isOn = !isOn;
      // Leaving the mode also drops cells that were picked with a modifier key.
      if (!isOn) selected.clear();
      onChange();
    },
    clear,
    barHtml,
  };
}
