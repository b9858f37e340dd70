/*
 * Paints what surrounds the month's figures: the month stepper, the view switch, the link to the
 * plans, and the notices about the read. The elements are found once, and every paint takes the
 * month, view and status afresh from the summary, so it can be repeated after any change. The
 * small builders return false when they have nothing to say, and show turns that into an empty,
 * hidden element. A warning needs data on screen, while the empty state needs a month without
 * worked days.
 */
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paintAttribute, paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { cityMonthIso } from "../../lib/domain/calendar";
import { roomForSums } from "../../lib/domain/usual-money";
import { buttonHtml } from "../../lib/screen/look/controls";
import { emptyHtml } from "../../lib/screen/look/panels";
import type { Presentation } from "../../lib/screen/look/presentation";
import { monthSelectHtml, monthStepperHtml } from "../../lib/screen/look/view-bar";
import { skeletonHtml } from "../../lib/screen/placeholders";
import type { ReadStatus } from "../../lib/screen/read-notice";
import type { Part, Summary } from "./context";
import { LACKS_PAYOUTS, type Month, wasWorked } from "./month/model";

function retryHtml(isSmall = false): Html {
  return buttonHtml({ label: "Повторить", icon: "refresh-cw", isSmall, marks: { "data-error-retry": true } });
}

function alertHtml(text: string): Html {
  return html`<p class="read-notice is-error" role="alert">${icon("cloud-off")}<span>${text}</span>${retryHtml(true)}</p>`;
}

/** What stays true of the figures on screen between two reads. */
function warningHtml({ hasData, isWaitedFor, failure, savedAt }: ReadStatus, data: Month | undefined): Html | false {
  // At most one warning is shown, the gravest first: a failed refresh, then missing payouts, then
  // data that comes from the device's saved copy.
  if (!hasData) return false;
  if (failure) return alertHtml("Обновление не подтверждено — показаны предыдущие данные");
  // A month that was read ahead has none until its own read ends.
  if (data?.lacksPayouts && !isWaitedFor) return alertHtml(LACKS_PAYOUTS);
  return (
    savedAt !== undefined &&
    html`<p class="read-notice" role="status">${icon("cloud-off")}<span>Сохранённые данные · требуется связь для денежных действий</span></p>`
  );
}

/** What stands in place of figures when there are none. */
function emptyStateHtml(summary: Summary): Html | false {
  const data = summary.data();
  // One worked day is enough to show the table in place of this text.
  if (data?.days.some(wasWorked)) return false;
  // Asked before the check for an empty month, so a failed read is not passed off as a month
  // without shifts.
  const { failure } = summary.status();
  if (failure) {
    const text = html`<span>Не удалось получить сводную таблицу города.</span> <span>${failure.message}</span>`;
    return emptyHtml({ icon: "cloud-off", title: "Не удалось загрузить", text, action: retryHtml() });
  }
  if (data) return emptyHtml({ icon: "calendar-off", title: "Месяц пуст", text: "За этот месяц ещё нет смен." });
  return html`<div class="summary-loading" role="status"><strong>Загружаю месяц</strong><p class="note">Собираю дни, расходы и выплаты выбранного месяца.</p>${skeletonHtml(8)}</div>`;
}

function syncText({ loading, isWaitedFor, hasData }: ReadStatus): string {
  // A read that someone waits for is announced; one that runs behind figures already on screen
  // stays silent.
  return isWaitedFor || (loading && !hasData) ? "Обновляю данные…" : "";
}

function show(element: HTMLElement, content: Html | false): void {
  // Old content is emptied as well as hidden, so a stale alert does not stay in the page.
  patch(element, content || html``);
  element.toggleAttribute("hidden", !content);
}

/** The tab «Планы» of each, whichever was open there last. */
const PLANS = { dir: "#dir?tab=plans", regional: "#regional?tab=operations" };
/**
 * The order is a preference: with both places open, "dir" wins.
 */
const PLACES = ["dir", "regional"] as const;

/** Where this person finds the plans of the cities; nothing for whoever may open neither place. */
function plansPlace({ state }: Host): keyof typeof PLANS | undefined {
  // The rights in the profile decide first. The navigation links are asked just when neither right
  // is there, which includes a profile that is not loaded yet.
  if (state.profile?.can_approve) return "dir";
  if (state.profile?.can_view_regional) return "regional";
  // Comparing with false matters: a link that is absent from the page gives undefined and does not
  // count as open.
  return PLACES.find((route) => document.querySelector<HTMLElement>(`[data-route="${route}"]`)?.hidden === false);
}

function plansLinkHtml(place: keyof typeof PLANS | undefined): Html | false {
  return (
    place !== undefined && html`<a class="summary-plans" href="${PLANS[place]}">Планы городов${icon("arrow-right")}</a>`
  );
}

/** What both views share: the view bar, and what is said about the month's read. */
export function createFrame(summary: Summary, presentation: Presentation): Required<Pick<Part, "paint">> {
  const { host, page } = summary;
  const elements = findElements({
    summaryStepper: "element",
    summarySyncState: "element",
    summarySwitch: "element",
    summaryNetworkStrip: "element",
    summaryBackup: "button",
    summaryWarning: "element",
    summaryEmpty: "element",
  });

  function paint(): void {
    const [month, status] = [summary.month(), summary.status()];
    const view = summary.isCards() ? "cards" : "table";
    // Styles and the loop below work from the same value, so the page and its parts agree on the
    // view.
    paintAttribute(page, "data-view", view);
    // Set on each paint because the room a sum needs depends on the currency, and the city may
    // have changed.
    page.style.setProperty("--sums", String(roomForSums(host.city.currency())));
    // Parts of both views stay in the page; the ones named for the other view are hidden and come
    // back without being built again.
    for (const part of page.querySelectorAll<HTMLElement>("[data-in-view]"))
      part.toggleAttribute("hidden", part.dataset.inView !== view);

    // The current month is taken in the city's time zone. Near midnight on the last day of a month
    // the device may already be in another one.
    const label = monthSelectHtml(month, cityMonthIso(host.city.timezone()), { id: "summaryMonthSelect" });
    patch(elements.summaryStepper, monthStepperHtml({ month, label }));
    patch(elements.summarySwitch, presentation.html());
    show(elements.summaryNetworkStrip, plansLinkHtml(plansPlace(host)));
    // Without a profile the button stays hidden, so it does not flash up before the rights are
    // known.
    elements.summaryBackup.toggleAttribute("hidden", !host.state.profile?.is_owner);
    paintText(elements.summarySyncState, syncText(status));
    // The error look goes away while a new attempt runs, unlike the one on the empty state below,
    // which lasts until the failure itself is gone.
    elements.summarySyncState.classList.toggle("is-error", Boolean(status.failure && !status.loading));
    show(elements.summaryWarning, warningHtml(status, summary.data()));
    show(elements.summaryEmpty, emptyStateHtml(summary));
    elements.summaryEmpty.classList.toggle("is-error", Boolean(status.failure));
  }

  return { paint };
}
