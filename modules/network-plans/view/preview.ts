// The plan of one city: its sums, its people, and, folded, the facts of its day.
import type { DayPlan } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { factsHtml } from "../../../lib/screen/look/figures";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { type Card, isFuturePlan, reasonsFor } from "../cities";
import { clockText, dateText, formatCount, money } from "../format";
import { moneyHtml, reasonTextHtml } from "./card";
import { commentHtml, plannedPersonHtml, unplannedPersonHtml } from "./person";

/**
 * How many placeholder lines stand in for the roster while it loads.
 */
const ROSTER_LINES = 8;

/** A city's roster as the panel holds it. */
export interface Detail {
  /**
   * Kept when a newer read fails, so a plan and an error can be present together. The plan is then
   * shown with a warning, and the error alone does not hide it.
   */
  plan?: DayPlan;
  isPending?: boolean;
  /** The plan is an older one: a newer is on its way, or could not be read. */
  isStale?: boolean;
  /**
   * Without a plan, this text replaces the loading line and brings the retry button.
   */
  error?: string;
}

function statusHtml(text: string, isStale = false): Html {
  return html`<p class="${classes("note", isStale && "tone-warn")}" role="status">${text}</p>`;
}

function rosterHtml({ roster, totals }: DayPlan, currency: string, isFuture: boolean): Html {
  // Counts rows by their exact status. Cancelled, replaced and absent people fall into none of the
  // three counters: of 10 rows with 5 started, 2 finished, 2 expected and 1 absent, the counters
  // add up to 9.
  const count = (status: string) => roster.filter(({ automaticStatus }) => automaticStatus.code === status).length;
  // A future day has no work to count yet, so the one counter is the planned headcount.
  const counters = isFuture
    ? [`${formatCount(totals.people)} в плане`]
    : [`${count("started")} Работают`, `${count("finished")} Завершили`, `${count("not_started")} Ожидаются`];
  return html`<section class="stack"><header class="network-roster-head"><h3>Состав · ${formatCount(totals.people)} чел.</h3>
      <p class="note">${counters.map((text, index) => html`${index > 0 && " · "}<span>${text}</span>`)}</p></header>
    ${
      roster.length > 0
        ? html`<ul class="network-roster">${roster.map((row) => plannedPersonHtml(row, currency, isFuture))}</ul>`
        : html`<p class="note">Состав на этот день ещё не заполнен.</p>`
    }
  </section>`;
}

/**
 * Goes through the states in order: no plan on the card, no roster yet, then the full plan. The
 * card comes from the network reply and the detail is held separately, so the card can know of a
 * plan before its roster has arrived.
 */
function planHtml(card: Card, detail: Detail | undefined): Html {
  const heading = html`<h3><span>План</span> · <span>${dateText(card.planDate)}</span></h3>`;
  // Tested before the detail, so a roster still held is not shown for a city whose card has no
  // plan.
  if (!card.plan) {
    return html`<section class="stack">${heading}${statusHtml("Данные плана недоступны. Обновите данные или проверьте доступ.")}</section>`;
  }
  if (!detail?.plan) {
    const retry = buttonHtml({
      label: "Повторить",
      icon: "refresh-cw",
      isSmall: true,
      marks: { "data-network-detail-retry": true },
    });
    // The same place serves for waiting and for failure: an error brings the retry button, and its
    // absence means loading and brings the skeleton.
    return html`<section class="stack">${heading}${statusHtml(detail?.error ?? "Загружаю состав и суммы плана…")}${
      detail?.error ? html`<div class="toolbar">${retry}</div>` : skeletonHtml(ROSTER_LINES)
    }</section>`;
  }
  const { plan, isStale, error } = detail;
  const { team, pd } = plan.calculation;
  // Taken from the card, as in the rest of the preview, so the roster and the stage line above it
  // agree on whether the day has begun.
  const isFuture = isFuturePlan(card);
  // Shows the team and ПД sums first, then the comment, the state of the plan and the roster.
  // People outside the plan are left out for a future day, and their section appears only when
  // there is at least one.
  return html`${factsHtml([
    ["Команда", money(team.amountMinor, card.currency)],
    [`ПД · ${formatCount(pd.count)} чел.`, money(pd.amountMinor, card.currency)],
  ])}
    ${commentHtml(`city:${card.key}`, "Комментарий к плану", plan.header.summaryNote, true)}
    ${
      isStale
        ? html`<p class="note tone-warn" role="status"><span>Показана предыдущая версия.</span> <span>${error ?? "Обновляю…"}</span></p>`
        : html`<p class="note" role="status"><span>Сохранённый план</span> · <span>${dateText(plan.businessDate)}</span></p>`
    }
    ${rosterHtml(plan, card.currency, isFuture)}
    ${
      !isFuture &&
      plan.unplannedActual.length > 0 &&
      html`<section class="stack"><h3>${icon("users")}<span>Вышли вне плана</span> · ${plan.unplannedActual.length}</h3>
        <ul class="network-roster">${plan.unplannedActual.map((exit) => unplannedPersonHtml(exit, card.currency))}</ul></section>`
    }`;
}

function tasksHtml({ tasks }: Card): Html {
  // Missing tasks are unknown and shown as a dash; a total of 0 is known and gets the text that
  // there are none.
  if (!tasks) return html`<section><h4>Задачи · —</h4><p class="note">Задачи недоступны.</p></section>`;
  const { total, items } = tasks;
  // The server may send fewer items than the total. With a total of 7 and 5 items the list ends
  // with "Ещё 2"; when the list is complete there is no such line.
  const rest = total - items.length;
  return html`<section><h4>Задачи · ${formatCount(total)}</h4>${
    total > 0
      ? html`<ul>${items.map(
          ({ title, dueTime, assignee }) =>
            html`<li>${title ? typed(title) : "Задача"} <small>${typed([dueTime, assignee].filter(Boolean).join(" · "))}</small></li>`,
        )}</ul>${rest > 0 && html`<p class="note">Ещё ${rest} — в рабочем дне.</p>`}`
      : html`<p class="note">Активных задач нет.</p>`
  }</section>`;
}

function dayText({ day }: Card): string {
  // Closed is tested first, because a closed day may also exist and would otherwise read as open.
  if (day.closed) return "Рабочий день закрыт";
  return day.exists ? "Рабочий день открыт" : "Рабочий день ещё не открыт";
}

function dayFactsHtml(card: Card, weather: string, time: string): Html {
  // The same call gives previewHtml the number in its summary line, so that number matches the
  // length of this list.
  const reasons = reasonsFor(card);
  const { staff, plan, averageCheck, currency } = card;
  return html`<div class="stack network-facts">
    <section><h4>Что проверить</h4>${
      reasons.length > 0
        ? html`<ul>${reasons.map((reason) => html`<li>${reasonTextHtml(card, reason)}</li>`)}</ul>`
        : html`<p>Обнаруженных проблем нет.</p>`
    }<p class="note">${dayText(card)}</p></section>
    <section><h4>Люди и чеки</h4>${factsHtml([
      ["Подтверждены в Сменах", formatCount(staff.confirmed)],
      ["Работают сейчас", formatCount(staff.workingNow)],
      ["Собеседования", formatCount(plan?.interviews)],
      ["Средний чек", money(averageCheck, currency)],
    ])}<p class="note">«В выходах» — люди в записях рабочего дня. Оборот включает допродажи.</p></section>
    ${tasksHtml(card)}
    <p class="note">${weather.split(" · ").map((part, index) => html`${index > 0 && " · "}<span>${part}</span>`)}</p>
    <p class="note"><span>Факт: ${time}</span> · <span>план: ${time}, ваше время.</span></p>
  </div>`;
}

export interface Preview {
  card: Card;
  detail: Detail | undefined;
  weather: string;
  generatedAt: string;
}

/**
 * Puts together three blocks for one card: the money with the stage of the day, the plan with its
 * people, and the folded facts. Each block's key has its own prefix before the card key, so the
 * three never share one. The time is formatted once and handed on, so the stage line and the facts
 * show the same moment.
 */
export function previewHtml({ card, detail, weather, generatedAt }: Preview): Html {
  const time = clockText(generatedAt);
  const running = card.day.closed ? "Рабочий день закрыт" : "Контроль текущего рабочего дня";
  // A future plan takes precedence over the state of the current day: even when today is closed,
  // the stage speaks of preparing the next one.
  const stage = isFuturePlan(card) ? "Подготовка следующего рабочего дня" : running;
  // Decides both the icon and the words of the folded line, so a problem can be noticed without
  // opening it.
  const reasons = reasonsFor(card).length;
  return html`<section class="network-score" data-key="score:${card.key}">${moneyHtml(card)}
      <p class="note network-stage">${icon("activity")}<span><span>${stage}</span> · <span>факт ${time}</span></span></p></section>
    <div class="stack" data-key="plan:${card.key}">${planHtml(card, detail)}</div>
    <details class="network-note comes-along" data-key="facts:${card.key}"><summary>${icon(reasons > 0 ? "circle-alert" : "circle-check")}<span>${
      reasons > 0 ? `Что проверить · ${reasons}` : "Подробности дня"
    }</span>${icon("chevron-down", "fold-mark")}</summary>${dayFactsHtml(card, weather, time)}</details>`;
}
