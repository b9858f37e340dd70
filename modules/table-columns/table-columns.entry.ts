/**
 * The column editor of any table that carries `data-coledit="<key>"` (a ledger's `editedAs`): hidden columns, widths,
 * scale. The router sweeps after each route; a screen that paints such a table later calls `sweepTableColumns()` itself.
 */

import { defineEntry } from "../../lib/define-entry";
import { onAttention } from "../../lib/dom/dom";
import { findInSight } from "../../lib/dom/in-sight";
import { type Bar, createBar } from "./bar";
import { attachBoxGrip, attachColumnGrips } from "./grips";

declare global {
  interface Globals {
    sweepTableColumns(): void | Promise<void>;
  }
}

const REFIT_DELAY_MS = 120;

interface Editor {
  bar: Bar;
  refit?(): void;
}

export default defineEntry({
  offers: ["sweepTableColumns"],
  mount(host) {
    const { signal } = host;
    const editors = new Map<HTMLTableElement, Editor>();
    let refitTimer = 0;

    function enhance(table: HTMLTableElement, key: string): Editor {
      const box = table.closest<HTMLElement>(".table-wrap");
      const parent = box?.parentElement;
      const bar = createBar(host, table, key);
      // A screen may replace the table alone, and leave its predecessor's controls standing.
      const above = (box ?? table).previousElementSibling;
      const tools = above?.matches(".ledger-tools") ? above : undefined;
      const previous = tools ? tools.lastElementChild : above;
      if (previous?.matches(".coledit-bar")) previous.remove();
      parent?.querySelector(":scope > .coledit-wgrip")?.remove();
      if (tools) tools.append(bar.element);
      else (box ?? table).before(bar.element);
      // On a board the divider beside the rail sets the width.
      const hasOwnWidth = box && parent && !table.closest(".tk-board");
      const editor = { bar, refit: hasOwnWidth ? attachBoxGrip(table, key, box, parent) : undefined };
      editors.set(table, editor);
      return editor;
    }

    function sweepTableColumns(): void {
      for (const table of editors.keys()) if (!table.isConnected) editors.delete(table);
      for (const table of findInSight<HTMLTableElement>('table[data-coledit]:not([data-coledit=""])')) {
        const key = table.dataset.coledit ?? "";
        const known = editors.get(table);
        const { bar, refit } = known?.bar.element.isConnected ? known : enhance(table, key);
        bar.paint();
        attachColumnGrips(table, key);
        refit?.();
      }
    }

    function closeOthers(event: Event): void {
      for (const { bar } of editors.values()) if (!event.composedPath().includes(bar.element)) bar.close();
    }

    function refitSoon(): void {
      clearTimeout(refitTimer);
      refitTimer = window.setTimeout(() => {
        for (const { refit } of editors.values()) refit?.();
      }, REFIT_DELAY_MS);
    }

    onAttention(closeOthers, { signal });
    // A popover that stayed open on a hidden screen would hold the live refresh of every other one.
    addEventListener("hashchange", closeOthers, { signal });
    addEventListener("resize", refitSoon, { signal });
    return { sweepTableColumns };
  },
});
