// «История рабочих дней» under an employee's card. It only reads, and every opening reads anew.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint, paintText } from "../../../lib/dom/paint";
import type { Period } from "../../../lib/domain/calendar";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createRead } from "../../../lib/screen/read";
import type { CardSection } from "../card/sections";
import { dayHeadHtml, detailHtml } from "./day-view";
import { confirmed, type DayHead, type HistoryPage, monthRange, parseDayHead, parsePage } from "./replies";
import "./history.css";

/**
 * Whose history the panel shows. The city is the one the card was opened with, and the replies are
 * held to it.
 */
interface Subject {
  id: string;
  city: string;
  /** False once the viewer, their rights or the city have changed. */
  isInScope(): boolean;
}

const FAILURE = "История недоступна";

function panelHtml(): Html {
  return html`<summary>${icon("chevron-right")}<b>История рабочих дней</b></summary>
    <div class="stack">
      <div class="toolbar history-controls">
        <label class="field"><span class="field-label">Месяц</span><input class="input" type="month" aria-label="Месяц истории"></label>
        <button class="btn" type="button" data-history-action="period">Показать</button>
        <button class="btn btn-quiet" type="button" data-history-action="refresh">${icon("refresh-cw")}Обновить</button>
      </div>
      <p class="note" data-history-period></p>
      <p class="note" aria-live="polite" data-history-status>История загрузится при раскрытии.</p>
      <div data-history-days></div>
      <button class="btn" type="button" data-history-action="next" hidden>Следующая страница</button>
    </div>`;
}

/**
 * A day that shows its row of the list at once and loads its details when unfolded. The signal
 * belongs to the list that the row is part of, so it ends when that list is replaced or the panel
 * goes.
 */
function dayElement(host: Host, subject: Subject, page: HistoryPage, row: DayHead, signal: AbortSignal): HTMLElement {
  const { dayId, businessDate } = row;
  const day = Object.assign(document.createElement("details"), { className: "history-day" });
  paint(day, html`<summary>${icon("chevron-right")}<span></span></summary><div class="stack"></div>`);
  const [head, body] = [day.querySelector("summary > span"), day.querySelector(".stack")];
  const say = (text: string) => paint(body, html`<p class="note">${text}</p>`);
  const showRow = () => paint(head, dayHeadHtml(row, page.currencyCode));
  const detail = createRead(host, {
    url: () =>
      subject.isInScope()
        ? withQuery("/api/my/work-history/day", { as: subject.id, date: businessDate, dayId })
        : undefined,
    parse(reply) {
      // Throws unless the reply names this person, city, date and day; the message then reaches
      // the body through onStatus.
      confirmed(reply, subject.id, { city: page.city, businessDate, dayId });
      return {
        head: dayHeadHtml(parseDayHead(asRecord(reply.summary)), asText(reply.currencyCode)),
        body: detailHtml(reply),
      };
    },
    // Head and body come from one reply, so the sums above agree with the details below. With
    // nothing drawn, both keep the text that was put there last.
    paint: (drawn) => drawn && [paint(head, drawn.head), paint(body, drawn.body)],
    failure: FAILURE,
    onStatus: ({ failure }) => failure && say(failure.message),
  });

  showRow();
  say("Детали загрузятся при раскрытии.");
  day.addEventListener("toggle", () => {
    // Shut before its answer, it would go on saying that it is being updated.
    if (!day.open && detail.status.loading) showRow();
    // Follows the loading test above, which needs the state from before the clearing. It runs on
    // opening too, so an earlier answer is not shown again as if it were current.
    detail.clear();
    if (!day.open) return;
    paint(head, html`<b>${businessDate} · <span>Обновление подтверждённых денег…</span></b>`);
    say("Загрузка деталей…");
    void detail.load({ signal });
  });
  return day;
}

/**
 * The section under the card. Unfolding it and pressing its buttons all go through act, which
 * settles what to ask for, clears the old page and loads; the reply is then confirmed, parsed and
 * drawn by showPage. range outlives a page and fixes the period for the next requests.
 */
function createPanel(host: Host, subject: Subject, signal: AbortSignal): HTMLElement {
  const section = Object.assign(document.createElement("details"), { className: "work-history" });
  paint(section, panelHtml());
  const part = (mark: string) => section.querySelector(`[data-history-${mark}]`);
  const say = (text: string) => paintText(part("status"), text);
  const month = section.querySelector("input");
  /** What the last page covered. Before the first one the server chooses. */
  let range: Period | undefined;
  // The query of the current request: the range and, for a further page, its cursor. act writes it
  // and url reads it, so it must be set before the load.
  let asked: Record<string, string> = {};
  let listed = new AbortController();

  function showPage(page: HistoryPage | undefined): void {
    // Ends the detail loads of the rows about to be replaced; they would otherwise run on for
    // elements no longer in the document.
    listed.abort();
    listed = new AbortController();
    const daysEnd = AbortSignal.any([signal, listed.signal]);
    part("days")?.replaceChildren(...(page?.days.map((row) => dayElement(host, subject, page, row, daysEnd)) ?? []));
    // With no page the expression is true as well, so a cleared panel offers no next page.
    part("action=next")?.toggleAttribute("hidden", !page?.hasMore);
    // Clearing stops here: the days are gone, but range and the month stay for the next request.
    if (!page) return;
    const { from, to, city, timezone } = page;
    if (!page.days.length) part("days")?.append("За этот период записей нет.");
    // The server's choice becomes binding: later requests repeat it, and their replies must name
    // the same two dates.
    range = { from, to };
    // Shows the month of the last day: a range ending 2026-07-31 sets 2026-07.
    if (month) month.value = to.slice(0, 7);
    paintText(part("period"), `${from} — ${to} · ${city} · ${timezone}`);
    say(page.hasMore ? "Есть следующая страница." : "Период загружен.");
  }

  const pages = createRead(host, {
    url: () => (subject.isInScope() ? withQuery("/api/my/work-history", { as: subject.id, ...asked }) : undefined),
    // Before the first page range is undefined and spreads to nothing, so only the city is
    // compared; after it from and to must match too.
    parse: (reply) => parsePage(confirmed(reply, subject.id, { city: subject.city, ...range })),
    paint: showPage,
    failure: FAILURE,
    onStatus: ({ failure }) => failure && say(failure.message),
  });

  function act(action: string): unknown {
    // Taken before pages.clear() drops the page that holds it. Other actions get false here and so
    // start from the first page.
    const cursor = action === "next" && pages.data?.nextCursor;
    if (!subject.isInScope()) {
      pages.clear();
      return say("Права/город изменились. Открой карточку заново.");
    }
    if (action === "period") {
      const chosen = monthRange(month?.value ?? "");
      // Leaves before the clearing below, so a missing month costs the reader nothing of the page
      // on show.
      if (!chosen) return say("Выбери месяц");
      range = chosen;
    }
    pages.clear();
    asked = { ...range, ...(cursor && { cursor }) };
    say("Загрузка подтверждённой истории…");
    return pages.load({ signal });
  }

  // Folding drops the page and unfolding asks again, which is why the rows are never older than
  // the last opening.
  section.addEventListener("toggle", () => (section.open ? act("refresh") : pages.clear()), { signal });
  bindActions(host, section, { click: { "history-action": act } }, signal);
  return section;
}

/**
 * Ties one panel at a time to the employee on the card.
 */
export function createHistorySection(host: Host, place: HTMLElement): CardSection {
  const { state } = host;
  // Written out as text so that the state at opening can be compared with a later one by value,
  // changes inside the profile included.
  const scope = () =>
    JSON.stringify([state.profile, state.portalMode, state.portalAs, state.bootHalted, host.city.code()]);
  let attached = new AbortController();
  return {
    attach(employee) {
      // Comes before the test for an employee, so that a card without one also loses the previous
      // panel.
      attached.abort();
      if (!employee) return;
      attached = new AbortController();
      // The scope is taken once, at opening. isInScope works it out afresh at each call and
      // compares it with this one, so switching the city away and back brings the panel into scope
      // again.
      const [opened, signal] = [scope(), AbortSignal.any([attached.signal, host.signal])];
      const panel = createPanel(host, { ...employee, isInScope: () => scope() === opened }, signal);
      place.append(panel);
      signal.addEventListener("abort", () => panel.remove());
    },
  };
}
