import type { CityRecord } from "../../../contracts/city";
import type { DirectorMonth } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { noticeHtml } from "../../../lib/screen/look/panels";

/**
 * What the figures leave out. The gaps stand beside the currencies' sentence, not behind it: a network with one city
 * abroad would never see them otherwise.
 */
export function flagsHtml(
  { dataFlags, mixedCurrency, currencies }: DirectorMonth,
  cities: readonly CityRecord[],
): Html {
  const gaps = dataFlags.map(({ city, date }) => {
    const title = cities.find(({ code }) => code === city)?.title || city || "—";
    return html`${title} / <span>${date === "*" ? "весь месяц" : date || "—"}</span>`;
  });
  const lines = [
    mixedCurrency &&
      html`<span>Валюта городов разная: ${currencies.join(", ")}. Суммы не складываются без курса.</span>`,
    gaps.length > 0 && html`<span><span>Нет данных по:</span> ${dotted(gaps)}</span>`,
  ].filter(Boolean);
  return lines.length > 0 ? noticeHtml({ text: lines, icon: "triangle-alert", tone: "warn" }) : html``;
}
