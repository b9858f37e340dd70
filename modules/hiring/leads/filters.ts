// What stands above the leads: the board's funnel and the stage filter.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { LEAD_STATUS_MAP, LEAD_STATUSES } from "../../../lib/domain/staff-tables";
import { pillsHtml } from "../../../lib/screen/look/controls";
import { meterHtml, stripHtml } from "../../../lib/screen/look/figures";
import { CALLBACK_QUEUE, CALLBACK_QUEUE_STATUSES } from "./choice";
import { leadTone } from "./tones";

type Counts = Readonly<Record<string, number>>;

/**
 * Tiles are drawn for these statuses alone, in this order; one missing from `counts` shows 0.
 */
const FUNNEL_ORDER = ["new", "callback", "no_answer", "scheduled", "refused"];

export function boardFunnelHtml(counts: Counts, total: number, filter: string): Html {
  // The bars are measured against the largest of all counts, including statuses without a tile.
  // The 1 keeps the division below valid when there are no leads.
  const longest = Math.max(1, ...Object.values(counts));
  const tiles = FUNNEL_ORDER.map((status) => {
    const count = counts[status] ?? 0;
    // With no leads this stays 0 instead of dividing by zero. For 5 of 45 it gives 11.
    const share = total && Math.round((count / total) * 100);
    const metric = (status === "scheduled" && `${share}% конверсия`) || (status === "refused" && `${share}% отказ`);
    // The bar has a floor of 2 out of 100, so an empty stage still shows a sliver.
    return {
      caption: LEAD_STATUS_MAP[status]?.label,
      figure: count,
      change: metric && html`<span class="note">${metric}</span>`,
      body: meterHtml({ value: Math.max(2, Math.round((count / longest) * 100)), of: 100, tone: leadTone(status) }),
      press: { "data-lead-filter": status, "aria-pressed": String(filter === status) },
    };
  });
  return html`<div role="group" aria-label="Воронка найма">${stripHtml(tiles)}</div>`;
}

export function stageFilterHtml(counts: Counts, total: number, filter: string): Html {
  // The queue overlaps the stages: a lead counted here is counted under its own status, too.
  const queued = CALLBACK_QUEUE_STATUSES.reduce((sum, status) => sum + (counts[status] ?? 0), 0);
  return pillsHtml({
    label: "Статус лида",
    mark: "data-lead-filter",
    chosen: filter,
    choices: [
      { value: "all", label: "Все", count: total },
      ...LEAD_STATUSES.map(({ code, label }) => ({ value: code, label, count: counts[code] ?? 0 })),
      { value: CALLBACK_QUEUE, label: "Очередь обзвона", icon: "phone", count: queued },
    ],
  });
}
