// Sums that have changed since their payment was marked. Whoever may mark is told of each once, above the figures.

import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { formatDayShort } from "../../../lib/domain/dates";
import { actorRefOf } from "../../../lib/domain/identity";
import { SUMS_TOLD } from "../../../lib/prefs";
import { bindActions } from "../../../lib/screen/actions";
import { fingerprintOf } from "../../../lib/screen/intent-keys";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { noticeHtml } from "../../../lib/screen/look/panels";
import { PAYOUT_CHANGED } from "../../../lib/screen/payments/payout-controls";
import { payoutsOf } from "../../../lib/screen/payments/stores";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import type { Part, Summary } from "../context";

/** A network's month has fewer. */
const REMEMBERED = 500;

/**
 * One day can give two of these, when both its transfer and its payout have moved.
 */
interface Change {
  kind: "shipment" | "payout";
  date: string;
  /** A sum that changes once more is news. */
  amount: number | undefined;
}

/**
 * A stored value that is no list counts as nothing told, so damaged storage leads to a repeated
 * notice and not to an error.
 */
function told(): unknown[] {
  const stored = readStoredJson(SUMS_TOLD);
  return Array.isArray(stored) ? stored : [];
}

export function createChangedSums(
  summary: Summary,
  mayMarkShipment: () => boolean,
): Required<Pick<Part, "paint" | "reset">> {
  const { host } = summary;
  const { summaryChanges: place } = findElements({ summaryChanges: "element" });
  /** Known before this visit, or put away in it. */
  let known = new Set(told());
  // Undefined until the first reset, which therefore reads the stored names again.
  let visit: unknown;

  function changes(): Change[] {
    const [city, month] = [host.city.code(), summary.month()];
    // Each kind has its own right: whoever may not mark shipments gets none of those here, but may
    // still be told of payouts.
    const reviews = mayMarkShipment() ? Object.entries(host.state.summaryShipmentReviewsByCity[city] ?? {}) : [];
    const payouts = payoutsOf(host.state, city, month);
    // The reviews are held by city, so days of other months are left out: "2026-07-15" belongs to
    // "2026-07".
    const shipments = reviews.filter(([date]) => date.startsWith(month));
    return [
      ...shipments.map(([date, review]) => ({ kind: "shipment" as const, date, amount: review.currentTransfer })),
      ...(payouts?.access.canMark ? Object.keys(payouts.invalidated) : []).map((date) => ({
        kind: "payout" as const,
        date,
        amount: payouts?.amounts[date],
      })),
    ];
  }

  // Builds the key by which a change is recognised. The sum is part of it, so a day that moves
  // again gets a new key and is told again.
  function nameOf({ kind, date, amount }: Change): string {
    const { profile } = host.state;
    // Another account of this device finds the list too, and may not read the sums.
    return [profile && actorRefOf(profile), host.city.code(), kind, date, fingerprintOf(amount)].join(" ");
  }

  // Stores the current changes as told and returns their names. It leaves the known set alone, so
  // a notice that was merely seen stays up for the rest of the visit.
  function remember(): string[] {
    const names = changes().map(nameOf);
    // Storage is read again here, which keeps names another tab has added meanwhile. The newest
    // stand last, so with 510 names the first ten are dropped.
    writeStoredJson(SUMS_TOLD, [...new Set([...told(), ...names])].slice(-REMEMBERED));
    return names;
  }

  function paint(): void {
    // Nothing is told until the month has figures for the notice to stand above.
    const news = summary.data() ? changes().filter((change) => !known.has(nameOf(change))) : [];
    // Gives an empty string when no day of this kind is news, and that drops the whole sentence
    // from the text below.
    const daysOf = (kind: Change["kind"]) =>
      news.flatMap((change) => (change.kind === kind ? formatDayShort(change.date) : [])).join(", ");
    const [shipments, payouts] = [daysOf("shipment"), daysOf("payout")];
    const text = html`
      ${shipments && html`<span>Сумма отправки изменилась: ${shipments}.</span> <span class="folds"><span>Галочка сохранена — сверь сумму; ручное переключение подтвердит проверку</span>.</span>`}
      ${payouts && html`<span>${PAYOUT_CHANGED}</span>: ${payouts}`}`;
    const actions = iconButtonHtml({ label: "Скрыть", icon: "x", kind: "quiet", marks: { "data-changes-hide": true } });
    const notice = news.length
      ? noticeHtml({ text, icon: "triangle-alert", tone: "warn", actions, isBrief: true })
      : html``;
    // An unchanged notice needs no new watch, so repeated paints stop here.
    if (!patch(place, notice)) return;
    place.toggleAttribute("hidden", !news.length);
    // Observing a watched element again does nothing. Letting go of it first brings a fresh
    // report, so a notice that changes while in view is remembered too.
    sight.unobserve(place);
    sight.observe(place);
  }

  // On a phone it may stand above what the screen opens with.
  const sight = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && remember());
  host.signal.addEventListener("abort", () => sight.disconnect());
  bindActions(host, summary.page, {
    click: {
      "changes-hide"() {
        // Once the names are known, the paint that follows finds no news and hides the notice.
        for (const name of remember()) known.add(name);
        paint();
      },
    },
  });

  return {
    paint,
    reset(next) {
      // A new visit takes over what was stored as seen in the last one. A reset within the same
      // visit, such as for another month, keeps the notices that were not put away.
      if (next !== visit) known = new Set(told());
      visit = next;
    },
  };
}
