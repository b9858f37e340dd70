/*
 * Shows what has happened to a product as a timeline that unfolds under its card.
 * `createHistories` keeps one read for each unfolded id; `toggle` adds or drops it, and the reads
 * call `repaint` as they progress. The caller's repaint then asks `panelOf` for the markup, which
 * is built from the parsed entries by comparing their values before and after.
 */
import type { AddonProductHistoryEntry } from "../../contracts/addon-catalogue";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { beforeAfterHtml, timelineHtml } from "../../lib/screen/look/timeline";
import { errorStateHtml, skeletonHtml } from "../../lib/screen/placeholders";
import { createRead, type Read } from "../../lib/screen/read";
import { parseHistory } from "./replies";
import { addonDateTime, addonMoney } from "./terms";

/**
 * An action not listed here still gets a row, with the general text from
 * `addonProductHistoryHtml`.
 */
const ACTIONS: Readonly<Record<string, { action: string; icon: string }>> = {
  create: { action: "Карточка создана", icon: "plus" },
  update: { action: "Условия изменены", icon: "pencil" },
  archive: { action: "Перенесён в архив", icon: "archive" },
  restore: { action: "Возвращён в каталог", icon: "archive-restore" },
};

/**
 * Label, term and the way its value is written. The order here is the order of the lines in an
 * entry.
 */
const CHANGES = [
  ["Себестоимость:", "cost_minor", addonMoney],
  ["Цена:", "recommended_price_minor", addonMoney],
  ["Порог:", "alert_price_minor", addonMoney],
  ["Фотографу:", "commission_pct", (percent: number) => `${percent}%`],
] as const;

/**
 * Without a `before` there is nothing to compare, so the starting terms are told in one line.
 * Otherwise only the terms that differ get a line.
 */
function linesOf({ before, after }: AddonProductHistoryEntry): Html[] {
  if (!before) {
    const [price, alert, cost] = [after.recommended_price_minor, after.alert_price_minor, after.cost_minor].map(
      addonMoney,
    );
    return [
      html`<p>Цена ${price} · алерт ниже ${alert} · себестоимость ${cost} · фотографу ${after.commission_pct}%</p>`,
    ];
  }
  const lines = CHANGES.filter(([, term]) => before[term] !== after[term]).map(([label, term, show]) =>
    beforeAfterHtml(label, show(before[term]), show(after[term])),
  );
  // A new name goes ahead of the terms.
  if (before.name !== after.name)
    lines.unshift(beforeAfterHtml("Название:", typed(`«${before.name}»`), typed(`«${after.name}»`)));
  // No compared value differs, as when a product is only archived or restored, so the entry is
  // told as a change of status.
  return lines.length ? lines : [html`<p>Статус карточки обновлён</p>`];
}

function addonProductHistoryHtml(history: readonly AddonProductHistoryEntry[]): Html {
  if (!history.length) return html`<p class="caption">История пока пуста.</p>`;
  // Keys count down to 1 at the end of the list. With three entries they are 3, 2, 1; a fourth put
  // in front gets 4 and the others keep theirs.
  const events = history.map((entry, place) => ({
    key: String(history.length - place),
    ...(ACTIONS[entry.action] ?? { action: "Изменено", icon: "pencil" }),
    body: linesOf(entry),
    time: html`${addonDateTime(entry.created_at)}${entry.actor_name && html` · ${typed(entry.actor_name)}`}`,
  }));
  return html`<h4 class="caption">История изменений</h4>${timelineHtml(events)}`;
}

/** The panels that are unfolded, each with its own read. */
export function createHistories(host: Host, repaint: () => void) {
  const open = new Map<string, Read<AddonProductHistoryEntry[]>>();

  function toggle(id: string): unknown {
    // `delete` returns true only if the panel was unfolded, so one call both folds it and tells
    // the two cases apart.
    if (open.delete(id)) return repaint();
    const read = createRead(host, {
      url: () => `/api/addon-products/${encodeURIComponent(id)}/history`,
      parse: parseHistory,
      paint: repaint,
      onStatus: repaint,
      failure: "Не удалось загрузить историю",
    });
    // Registered before loading starts, so that a repaint during the read already finds the panel
    // and can draw its skeleton.
    open.set(id, read);
    return read.load();
  }

  function panelOf(id: string): Html | undefined {
    const read = open.get(id);
    if (!read) return undefined;
    const { failure } = read.status;
    // A failure is shown even if earlier data is still held.
    if (failure) return errorStateHtml(failure.message, { noRetry: true });
    return read.data ? addonProductHistoryHtml(read.data) : skeletonHtml(2);
  }

  // Only unfolded panels are read again; a folded one has dropped its read and starts afresh when
  // next opened.
  return { toggle, panelOf, reload: () => Promise.all([...open.values()].map((read) => read.reload())) };
}
