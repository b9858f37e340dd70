// One card per city: the way into its workday.
import type { CityStatus, HomeDashboardCity, MyDayReply } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { cityDot } from "../../../lib/domain/city";
import { ownDayHtml } from "../format";
import { type BoardView, byCurrency } from "./view";

const CARD_TONES: Record<CityStatus, string> = { ontrack: "is-good", behind: "is-warn", atrisk: "is-bad" };

/** Cities keep the places that they have, so that none moves under the pointer; new ones follow by their takings. */
export function cardOrder(cities: readonly HomeDashboardCity[], placed: readonly string[]): HomeDashboardCity[] {
  // Sorts within each currency, since sums in different currencies cannot be compared. Equal
  // takings fall back to the title in Russian order.
  const ranked = byCurrency(cities).flatMap((own) =>
    own.sort((a, b) => b.revenue - a.revenue || a.title.localeCompare(b.title, "ru")),
  );
  // Cities with takings come first across all currencies, so a quiet city of the first currency
  // follows an earning one of the second.
  const fresh = [...ranked.filter(({ revenue }) => revenue > 0), ...ranked.filter(({ revenue }) => revenue <= 0)];
  // A placed code that the reply no longer has simply drops out. With "b, a" placed and a, b and c
  // in the reply, the order is b, a, c.
  const kept = placed.flatMap((code) => cities.filter(({ city }) => city === code));
  return [...kept, ...fresh.filter(({ city }) => !placed.includes(city))];
}

/** Only the city's own figure of that very day: a network's total is never spread over cities. */
function shippingOf({ city, date }: HomeDashboardCity, myDay: MyDayReply | undefined) {
  // The date has to match as well as the code, because cities may be in different working days at
  // the same moment.
  const own = myDay?.cities.findLast((row) => row.city === city && row.date === date);
  // When a lead's scope is exactly this one city, the snapshot's total is that city's own and may
  // stand in for a missing row.
  const leadsOnlyIt = myDay?.view === "city_lead" && myDay.scope?.length === 1 && myDay.scope[0] === city;
  const amount = own?.toShip ?? (leadsOnlyIt && myDay.date === date ? myDay.snapshot.toShipTotal : undefined);
  // Without a row of its own the city is not called sent: what is left must be exactly 0 and the
  // amount above 0.
  return { amount, isSent: own?.leftToShip === 0 && (amount ?? 0) > 0 };
}

function subLine({ money, myDay, yesterday }: BoardView, city: HomeDashboardCity): string {
  if (city.revenue > 0) {
    const { amount, isSent } = shippingOf(city, myDay);
    return `${city.exits} вых · ${isSent ? "отправлено" : "отправка"} ${money(amount, city.currencyCode)}`;
  }
  // Yesterday may not have been read yet. It then counts as 0 and the card says that it is quiet.
  const before = yesterday?.cities.find((row) => row.city === city.city)?.revenue ?? 0;
  return before > 0 ? `вчера ${money(before, city.currencyCode)}` : "— тихо —";
}

/** Nothing where the server does not say. */
function dayStateHtml({ dayClosed, dayExists }: HomeDashboardCity): Html | false {
  if (dayClosed === undefined && dayExists === undefined) return false;
  // Closed is tested before existing, so a day for which both are true reads as closed.
  if (dayClosed) return html`<span class="homeb-card-day is-closed">${icon("circle-check")}день закрыт</span>`;
  if (dayExists) return html`<span class="homeb-card-day is-open">${icon("clock")}день открыт</span>`;
  return html`<span class="homeb-card-day is-empty">${icon("circle-dashed")}день не открыт</span>`;
}

export function cityCardHtml(view: BoardView, city: HomeDashboardCity, pace: Html | undefined): Html {
  const { city: code, title, revenue, plan, percentToPlan, status, currencyCode } = city;
  // A quiet card shows neither the tone of its status nor a percentage. Otherwise a missing status
  // counts as on track, and a plan of 0 hides the percentage.
  const isQuiet = revenue <= 0;
  return html`<button class="card homeb-card ${isQuiet ? "is-quiet" : CARD_TONES[status ?? "ontrack"]}" type="button" data-record data-key="${code}" data-homeb-city="${code}">
    <span class="homeb-card-top">${cityDot(code)}<b>${title}</b>${!isQuiet && plan > 0 && html`<b class="homeb-card-percent">${percentToPlan}%</b>`}</span>
    <strong class="figure">${view.money(revenue, currencyCode)}</strong>
    <span class="note">${subLine(view, city)}</span>
    <span class="homeb-card-pace">${pace}</span>
    ${dayStateHtml(city)}${ownDayHtml(city, view.dashboard?.date)}
  </button>`;
}
