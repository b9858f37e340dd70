// The current city's insights and its people's dates. A card that cannot be read is hidden, and nobody is told.
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { compactPersonName } from "../../../lib/domain/people";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";
import { finSparkline } from "../../../lib/screen/charts/sparkline";
import { chipHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createRead } from "../../../lib/screen/read";
import type { Home, Part } from "../context";

/**
 * Fields come unchecked from the reply, so each function below narrows or converts what it reads
 * before showing it.
 */
type Item = Record<string, unknown>;

/**
 * Goes both into the request and into the caption of the card, which keeps the stated period equal
 * to the one asked for.
 */
const HR_REMINDER_DAYS = 30;

const INSIGHT_SEVERITY = {
  critical: { tone: "bad", icon: "triangle-alert", label: "Критично" },
  warn: { tone: "warn", icon: "circle-alert", label: "Внимание" },
  info: { tone: "info", icon: "info", label: "Инфо" },
} as const;

const HR_KIND_META = {
  birthday: { tone: "pink", icon: "cake", label: "День рождения" },
  anniversary: { tone: "good", icon: "award", label: "Годовщина" },
  doc_expiry: { tone: "warn", icon: "file-text", label: "Документ" },
} as const;

/**
 * An unknown or missing severity is drawn as "info", and an empty `link_route` leads to "summary".
 * The metric falls back with `??`, so a metric of 0 is still printed as "0".
 */
function insightCard({ severity, title, detail, metric, sparkline, link_route }: Item): Html {
  const look = INSIGHT_SEVERITY[severity === "critical" || severity === "warn" ? severity : "info"];
  return html`<button class="card insight-card tone-${look.tone}" type="button" data-route-to="${asText(link_route) || "summary"}" aria-label="${asText(title)} — открыть">
    <span class="insight-head">${chipHtml(look.label, look.tone, look.icon)}<b class="amount">${String(metric ?? "")}</b>${icon("arrow-up-right", "tone-muted")}</span>
    <b>${asText(title)}</b><span class="note">${asText(detail)}</span>
    ${Array.isArray(sparkline) && finSparkline(sparkline)}
  </button>`;
}

/**
 * Zero and missing counts are left out: critical 2, warn 0, info 1 gives "2 критич." and "1 инфо".
 * When nothing remains, the single word "норма" stands in.
 */
function insightsMetaHtml({ critical, warn, info }: Item): Html {
  const parts = [critical && `${critical} критич.`, warn && `${warn} внимание`, info && `${info} инфо`]
    .filter(Boolean)
    .map(String);
  return dotted(parts.length ? parts : ["норма"]);
}

/**
 * An age or a number of years that is 0 or missing gives the general wording. A document counts as
 * expired only below zero, so one with 0 days left still reads "истекает срок".
 */
function hrItemDetail({ kind, age, years, daysUntil }: Item): string {
  if (kind === "birthday") return age ? `исполняется ${age}` : "день рождения";
  if (kind === "anniversary") return years ? `${years} г. в команде` : "годовщина найма";
  return asNumber(daysUntil) < 0 ? "срок истёк" : "истекает срок";
}

/**
 * The array is indexed by the number of days: 0 is "сегодня", 1 is "завтра", and 2 finds no entry
 * and becomes "через 2 дн.". Negative values must be caught first; −3 gives "3 дн. назад".
 */
function hrDaysLabel(days: number): string {
  if (days < 0) return `${-days} дн. назад`;
  return ["сегодня", "завтра"][days] ?? `через ${days} дн.`;
}

function reminderHtml(item: Item): Html {
  const { kind, fullName, employeeId } = item;
  // Any kind other than the two named ones is shown as a document. `hrItemDetail` falls back the
  // same way, so label and detail agree.
  const look = HR_KIND_META[kind === "birthday" || kind === "anniversary" ? kind : "doc_expiry"];
  const days = asNumber(item.daysUntil);
  // A date that has passed turns the row, its icon and its chip to "bad", whatever the tone of its
  // kind.
  const tone = days < 0 ? "bad" : look.tone;
  const name = compactPersonName(asText(fullName), "Сотрудник");
  return html`<button class="card myday-row home-hr-item ${tone}" type="button" data-hr-emp="${String(employeeId ?? "")}">
    ${icon(look.icon, `tone-${tone}`)}
    <span class="myday-row-text"><b title="${name}">${typed(name)}</b><span class="note">${dotted([look.label, hrItemDetail(item)])}</span></span>
    ${chipHtml(hrDaysLabel(days), tone)}
  </button>`;
}

export function createNotes({ host }: Home): Part {
  const elements = findElements({
    homeInsightsCard: "element",
    homeInsights: "element",
    homeInsightsMeta: "element",
    homeHrCard: "element",
    homeHr: "element",
    homeHrMeta: "element",
    homeHrEmpty: "element",
  });

  // An empty list is a valid answer: the card stays and shows the calm panel. The line of counts
  // comes from the reply's own `summary`, not from the cards drawn.
  function renderInsights({ insights, summary }: Reply): void {
    const cards = asRecords(insights).map(insightCard);
    const calm = emptyHtml({
      icon: "circle-check",
      title: "Всё ровно",
      text: "Аномалий не найдено — показатели в норме.",
    });
    elements.homeInsights.classList.toggle("is-empty", !cards.length);
    patch(elements.homeInsights, cards.length ? html`${cards}` : html`<div class="panel insight-empty">${calm}</div>`);
    patch(elements.homeInsightsMeta, insightsMetaHtml(asRecord(summary)));
  }

  function renderHrReminders(reply: Reply): void {
    const items = asRecords(reply.items);
    patch(elements.homeHr, html`${items.map(reminderHtml)}`);
    // The filter drops a count of 0, so an empty list is captioned with the period alone, while
    // four items give "4" and the period.
    patch(elements.homeHrMeta, dotted([items.length, `ближайшие ${HR_REMINDER_DAYS} дн.`].filter(Boolean)));
    elements.homeHrEmpty.toggleAttribute("hidden", items.length > 0);
  }

  /** Those who would be refused do not ask: a refusal erases what the device has saved. */
  function cardRead(card: HTMLElement, url: () => string, render: (reply: Reply) => void, bare = false) {
    return createRead(host, {
      // The right is checked whenever the address is asked for, not once at creation, and `url` is
      // a function for the same reason: it picks up the city that is current then.
      url: () => (globals.canSeeAnalytics() ? url() : undefined),
      parse: (reply) => reply,
      // Without a reply nothing is drawn and the old markup stays; hiding the card is the work of
      // `onStatus`.
      paint: (reply) => reply && render(reply),
      onStatus({ hasData, loading, failure }) {
        // No data hides the card. With data and a read under way its visibility is left alone, so
        // a shown card does not blink on reload and a hidden one waits for the outcome. Once the
        // read has ended, the card shows unless it failed.
        if (!hasData || !loading) card.hidden = !hasData || Boolean(failure);
      },
      failure: "Ошибка",
      bare,
    });
  }

  const insightsUrl = () => withQuery("/api/insights", { city: host.city.code() });
  const remindersUrl = () => withQuery("/api/hr/reminders", { city: host.city.code(), days: String(HR_REMINDER_DAYS) });
  const reads = [
    cardRead(elements.homeInsightsCard, insightsUrl, renderInsights),
    cardRead(elements.homeHrCard, remindersUrl, renderHrReminders, true),
  ];

  return {
    presentation: "classic",
    // Opening only ties the reads to this stay and empties them. The requests start in
    // `dashboardLoaded`, so the cards follow a manual read of the dashboard.
    open(stay) {
      for (const read of reads) {
        read.belongTo(stay);
        read.clear();
      }
    },
    dashboardLoaded() {
      // The promises are not awaited: both cards load side by side, and neither holds up the other
      // or the caller.
      for (const read of reads) void read.reload();
    },
  };
}
