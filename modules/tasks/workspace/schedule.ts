/*
 * Puts a recurring rule's kind and days into a Russian phrase, with the days sorted first and
 * special wordings chosen before the general list.
 */
import type { Html } from "../../../contracts/html";
import type { TaskRecurringRule } from "../../../contracts/tasks";
import { html } from "../../../lib/dom/html";
import { WEEKDAYS_SHORT } from "../../../lib/domain/calendar";

const LAST_OF_MONTH = 31;

const listHtml = (names: readonly (string | number)[]) =>
  html`${names.map((name, place) => html`${place > 0 && ", "}<span>${name}</span>`)}`;

/** «Каждый пн, ср», «1-го, 15-го числа и в последний день месяца». In words of their own, so that each is translated. */
export function scheduleHtml(rule: Pick<TaskRecurringRule, "schedule_kind" | "schedule_days">): Html {
  // toSorted copies, so the rule keeps its own order.
  const days = rule.schedule_days.toSorted((one, other) => one - other);
  if (!days.length) return html`<span>Расписание не задано</span>`;
  if (rule.schedule_kind === "weekly") {
    if (days.length === 7) return html`<span>Каждый день</span>`;
    // Days count from 1: day 3 takes WEEKDAYS_SHORT[2]. A day without a name shows as its number.
    return html`<span>Каждый</span> ${listHtml(days.map((day) => WEEKDAYS_SHORT[day - 1]?.toLowerCase() ?? day))}`;
  }
  // Days 31, 15, 1 leave two named of three, so hasLast is true.
  const named = days.filter((day) => day !== LAST_OF_MONTH).map((day) => `${day}-го`);
  const hasLast = named.length < days.length;
  if (!named.length) return html`<span>в последний день месяца</span>`;
  return html`${listHtml(named)} <span>числа</span>${hasLast && html` <span>и в последний день месяца</span>`}`;
}
