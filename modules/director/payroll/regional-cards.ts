/*
 * Builds the section of regional salary cards as markup, from one payroll reply. Each group
 * becomes a card with its totals by currency and a chip for each city, and the shared section
 * wrapper adds the heading and the overall sum. Nothing is fetched or stored here.
 */
import type { RegionalPayroll, RegionalPayrollGroup } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { citiesText } from "../../../lib/domain/counts";
import { globals } from "../../../lib/globals";
import { personHtml } from "../../../lib/screen/look/person";
import { salariesHtml, sectionHtml, warningHtml } from "./section";

type HeldCity = RegionalPayrollGroup["cities"][number];

/**
 * The case with both roles has to be tested first, or either single-role line would catch it. With
 * neither flag set, the hint speaks of the assignment in general.
 */
function roleHint({ regionalAssigned, regionalDirectorAssigned }: HeldCity): string {
  if (regionalAssigned && regionalDirectorAssigned) return "Регионал и Рег дир · начисленные доли";
  if (regionalDirectorAssigned) return "Рег дир · начисленная доля";
  if (regionalAssigned) return "Регионал · начисленная доля";
  return "Начислено по назначению; получение выплаты в CRM отмечать необязательно";
}

function cityHtml(city: HeldCity): Html {
  const { title, salary, currencyCode, opening, regionalAssigned } = city;
  // A city that is opening is highlighted just for its assigned regional; someone who holds it by
  // the other role sees a plain chip.
  return html`<span class="${classes("chip", opening && regionalAssigned && "is-opening tone-info")}" title="${roleHint(city)}">${typed(title)} <b>${globals.formatMoney(salary, currencyCode)}</b></span>`;
}

function cardHtml({ displayName, avatar, resolved, cities, currencyBuckets }: RegionalPayrollGroup): Html {
  const note = resolved ? citiesText(cities.length) : "Не найден Telegram ID";
  return html`<article class="${classes("card record-card dirb-rp-card", !resolved && "is-unresolved")}">
    ${personHtml({ name: displayName || "—", photo: avatar, note })}
    <p class="dirb-rp-salary"><span class="caption">Начислено</span>${salariesHtml(currencyBuckets)}</p>
    <p class="dirb-rp-cities">${cities.map(cityHtml)}</p>
    ${!resolved && warningHtml("Проверь username регионала в Настройки → Города. Пока Telegram ID не найден, доступ не выдаётся.")}
  </article>`;
}

export function regionalPayrollHtml({ month, groups: sent }: RegionalPayroll): Html {
  if (!sent.length) return html``;
  // Missing lists become empty ones here, once, because the cards and the overall sum below both
  // walk through them.
  const groups = sent.map((group) => ({
    ...group,
    cities: group.cities ?? [],
    currencyBuckets: group.currencyBuckets ?? [],
  }));
  return sectionHtml({
    team: "Региональная команда",
    title: "Зарплаты регионалов",
    note: `Расчёт по назначенным городам за ${monthLabelRu(month)}`,
    salaries: groups.flatMap(({ currencyBuckets }) => currencyBuckets),
    cards: groups.map(cardHtml),
  });
}
