/*
 * Draws the hero cards of a month: turnover, net, and what is available to the main owner. Each
 * card takes its figure from the summary and its change from `paceIn`, where null means that no
 * change is drawn. The owner's card comes as a list of one or none, so that `heroHtml` can spread
 * it. The turnover's sparkline is shared with the trend block of the rail.
 */
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { dirShareField, mainOwnerOf } from "../../../lib/domain/director";
import { formatNumber } from "../../../lib/domain/money";
import { finSparkline } from "../../../lib/screen/charts/sparkline";
import { changeHtml, heroCardsHtml, meterHtml, type Tile } from "../../../lib/screen/look/figures";
import { percent } from "../../../lib/screen/rail-figures";
import { roubles } from "../format";
import { cutDay, daysUpTo, paceIn, partnerName, partnerShare, type ShownMonth, settlementOf } from "./figures";

/**
 * The change marker compares `data-dirb-value` under the same key before and after a paint. The
 * raw amount is put there so that the highlight follows the number and not its formatting. Keys
 * must differ between cards.
 */
function amountHtml(key: string, amount: number): Html {
  return html`<span data-dirb-value-key="hero.${key}" data-dirb-value="${amount}">${roubles(amount)}</span>`;
}

function dirbDeltaBadge(pace: number | null): Html | false {
  return (
    pace !== null && html`<span class="dhc-delta" title="К прошлому месяцу на эту же дату">${changeHtml(pace)}</span>`
  );
}

/** The days that have not come yet are no fall to zero, so both lines end at today. */
export function dirSparkline(shown: ShownMonth): Html | false {
  // Both months are cut at the same day number: on the 10th each line holds days 1 to 10. A month
  // before that is not read yet gives an empty second line.
  const [series = [], before] = [shown.summary, shown.previous].map((month) =>
    daysUpTo(month?.days ?? [], cutDay(shown)).map(({ oborot }) => oborot),
  );
  // A single day makes no line, so the result is false and the caller leaves the place empty.
  return series.length >= 2 && finSparkline(series, before);
}

function turnoverCard(shown: ShownMonth): Tile {
  const { oborot, baseOborot, addonSales, forecast } = shown.summary.kpis;
  const notes = [
    `обычный сбор ${roubles(baseOborot)}`,
    addonSales !== 0 && `допродажи ${roubles(addonSales)}`,
    forecast.monthForecast > 0 && `прогноз ${roubles(forecast.monthForecast)}`,
  ];
  return {
    caption: "Оборот месяца",
    icon: "banknote",
    tone: "info",
    figure: amountHtml("turnover", oborot),
    change: dirbDeltaBadge(paceIn(shown, "oborot")),
    beside: dirSparkline(shown),
    note: dotted(notes.filter(Boolean)),
  };
}

function netCard(shown: ShownMonth): Tile {
  const { oborot, chistaya } = shown.summary.kpis;
  // The share of turnover is worked out only for a positive turnover, as it is the divisor.
  // Otherwise a plain phrase takes its place.
  return {
    caption: "Чистая",
    icon: "wallet",
    tone: "good",
    figure: amountHtml("net", chistaya),
    change: dirbDeltaBadge(paceIn(shown, "net")),
    note: oborot > 0 ? `${formatNumber(percent(chistaya, oborot))}% от оборота` : "после расходов и ЗП",
  };
}

function ownerCard(shown: ShownMonth): Tile[] {
  const { summary } = shown;
  const owner = mainOwnerOf(summary.split.partners);
  if (!owner) return [];
  const { carryover, available, paid, balance } = settlementOf(summary, owner.key);
  // This is the pace of the owner's daily share, not of the available sum in the card's figure.
  const change = paceIn(shown, dirShareField(owner.key));
  const notes = [
    partnerName(owner),
    partnerShare(owner),
    carryover !== 0 && `перенос ${roubles(carryover)}`,
    html`<span>остаток</span> <b>${roubles(balance)}</b>`,
    paid > 0 && `отдано ${roubles(paid)}`,
    // Beside the bar it would pass for the part that is paid. What was carried over has not fallen.
    change !== null && html`<span>начислено</span> ${changeHtml(change, { suffix: "к прошлому месяцу" })}`,
  ];
  return [
    {
      caption: "Доступно владельцу",
      icon: "crown",
      tone: "violet",
      figure: amountHtml("owner", available),
      beside: available > 0 && meterHtml({ value: paid, of: available, tone: "violet" }),
      note: dotted(notes.filter(Boolean)),
    },
  ];
}

export function heroHtml(shown: ShownMonth): Html {
  return heroCardsHtml([turnoverCard(shown), netCard(shown), ...ownerCard(shown)]);
}
