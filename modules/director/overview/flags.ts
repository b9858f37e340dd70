/*
 * Turns the data gaps and the mixed currencies of a month into one brief warning, or into empty
 * markup when there is neither. The two halves of the text appear independently of each other.
 */
import type { CityRecord } from "../../../contracts/city";
import type { DirectorMonth } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { noticeHtml } from "../../../lib/screen/look/panels";

/** What the figures leave out: cities of another currency, and the days without takings. */
export function flagsHtml(summary: DirectorMonth, cities: readonly CityRecord[]): Html {
  const { dataFlags, mixedCurrency, currencies } = summary;
  if (!mixedCurrency && dataFlags.length === 0) return html``;
  // A city missing from the list shows its code, and a gap without a code a dash. The date `*`
  // covers the whole month.
  const gaps = dataFlags.map(({ city, date }) => {
    const title = cities.find(({ code }) => code === city)?.title || city || "—";
    return html`${title} / <span>${date === "*" ? "весь месяц" : date || "—"}</span>`;
  });
  const text = html`${
    mixedCurrency &&
    html`<span>Валюта городов разная: ${currencies.join(", ")}.</span> <span class="folds">Суммы не складываются без курса.</span> `
  }${gaps.length > 0 && html`<span>Нет данных по:</span> ${dotted(gaps)}`}`;
  return noticeHtml({ text, icon: "triangle-alert", tone: "warn", isBrief: true });
}
