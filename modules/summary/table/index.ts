import { closest } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { roomForSums } from "../../../lib/domain/usual-money";
import { centreRow } from "../../../lib/screen/look/ledger";
import type { Part, Summary } from "../context";
import { hasRegionalDirector, type Month } from "../month/model";
import { type Cells, isEmptyColumn, LOCKED_COLUMN } from "./columns";
import { bindColumnEditor, bindColumnWidths, columnEditorHtml } from "./editor";
import { type ColumnPrefs, loadColumnPrefs, orderedColumns, saveColumnPrefs, sparedAt } from "./prefs";
import { sparedHtml, tableHtml } from "./view";
import "./table.css";

/** In the root's letters. Only cities with a regional director have it. */
const DIRECTOR_COLUMN = 3.3;

/** The month as a table: a row to a day, and under them the total, the decades and the average. */
export function createTable(summary: Summary, cells: Cells): Part {
  const { host } = summary;
  const {
    summaryTable: table,
    summaryColumnsEditor: editor,
    summarySpared: sparedNote,
  } = findElements({
    summaryTable: "element",
    summaryColumnsEditor: "element",
    summarySpared: "element",
  });
  let prefs = loadColumnPrefs();
  /** The columns for which there is no room. */
  let spared: string[] = [];
  /** In the root's letters. */
  let room = Number.POSITIVE_INFINITY;
  /** Marks and plans come after the month and change the rows' heights, so one centring would not hold. */
  let isSettling = true;
  /** Where today's row put the scroll; any other position is the person's. */
  let centredAt: number | undefined;
  let hasScrolled = false;
  const scrolled = () => table.querySelector(".table-wrap")?.scrollTop;

  const shownMonth = () => (summary.isCards() ? undefined : summary.data());
  const hasDirectorIn = (month: Month | undefined) => month && hasRegionalDirector(month, host.state.cities);

  function sparedNow(): string[] {
    const month = shownMonth();
    if (!month) return [];
    const width = room / roomForSums(host.city.currency()) - (hasDirectorIn(month) ? DIRECTOR_COLUMN : 0);
    const isHidden = (key: string) => prefs.hidden.includes(key);
    const lacking = sparedAt(width, (key) => isHidden(key) || isEmptyColumn(month, key));
    return lacking.filter((key) => !isHidden(key) && !prefs.shown.includes(key));
  }

  function paint(): void {
    spared = sparedNow();
    const month = shownMonth();
    const hasDirector = hasDirectorIn(month);
    const offered = orderedColumns(prefs).filter(({ key }) => key !== "regionalDirector" || hasDirector);
    const left = [...prefs.hidden, ...spared];
    const shown = offered.filter(({ key }) => key === LOCKED_COLUMN || !left.includes(key));
    const columns = shown.map((column) => ({ ...column, width: prefs.widths[column.key] }));
    const centres = centredAt === undefined || (isSettling && !hasScrolled);
    patch(editor, columnEditorHtml(offered, shown));
    patch(sparedNote, sparedHtml(offered.filter(({ key }) => spared.includes(key))));
    const isChanged = patch(table, month ? tableHtml(month, columns, cells) : html``);
    if (!month) centredAt = undefined;
    // Right before the frame, which needs the same layout.
    else if (centres && (isChanged || centredAt === undefined)) requestAnimationFrame(centre);
  }

  function centre(): void {
    if (hasScrolled || !summary.isOpen() || summary.isCards()) return;
    centreRow(table.querySelector(".is-today"));
    centredAt = scrolled();
  }

  /** Asked for here only: after a paint, the browser would lay the page out for the answer. */
  function noteScroll(): void {
    if (centredAt !== undefined) hasScrolled = scrolled() !== centredAt;
  }

  function stopCentring(): void {
    isSettling = false;
  }

  /** Comes before anything is drawn in the new width. */
  const widths = new ResizeObserver(([place]) => {
    const width = place?.contentRect.width;
    const letter = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
    if (width) room = width / letter;
    if (sparedNow().join() !== spared.join()) paint();
  });
  if (table.parentElement) widths.observe(table.parentElement);
  host.signal.addEventListener("abort", () => widths.disconnect());

  function changeColumns(change: (prefs: ColumnPrefs) => ColumnPrefs): void {
    prefs = change(prefs);
    saveColumnPrefs(prefs);
    paint();
  }

  /** Keeps one's place in a wide row. */
  function selectCell(event: MouseEvent): void {
    const cell = closest(event, "tbody td");
    if (!cell || event.composedPath().some((node) => node instanceof Element && node.matches("button, input, a")))
      return;
    const selected = table.querySelector(".is-selected");
    selected?.classList.remove("is-selected");
    if (selected !== cell) cell.classList.add("is-selected");
  }

  bindColumnEditor(summary, editor, changeColumns);
  bindColumnWidths(summary, table, changeColumns);
  table.addEventListener("focusin", stopCentring, { signal: host.signal });
  table.addEventListener("click", selectCell, { signal: host.signal });
  table.addEventListener("scroll", noteScroll, { capture: true, passive: true, signal: host.signal });

  return {
    paint,
    refresh: stopCentring,
    reset() {
      isSettling = true;
      centredAt = undefined;
      hasScrolled = false;
    },
  };
}
