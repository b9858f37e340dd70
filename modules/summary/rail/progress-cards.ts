/** The two cards of the rail that have reads of their own. */
import type { Html } from "../../../contracts/html";
import type { ObzvonPeriod, ObzvonProgress } from "../../../contracts/summary";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { formatNumber } from "../../../lib/domain/money";
import { factsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { money } from "../../../lib/screen/rail-figures";
import { wholePercent } from "../percent";
import type { MonthTarget } from "../targets";

/**
 * The announced value is capped to stay within its declared maximum: at 130 per cent a screen
 * reader is told 100, while the card still prints 130%.
 */
function progressHtml(label: string, percent: number, meter: Html): Html {
  return html`<div role="progressbar" aria-label="${label}" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${Math.min(100, percent)}">${meter}</div>`;
}

/**
 * The percentage comes with the period and is not worked out here from the two amounts.
 */
function obzvonPeriodHtml(label: string, iconName: string, period: ObzvonPeriod): Html {
  const amount = (name: keyof ObzvonPeriod) => money(period[name]);
  // Keeps one decimal: 66.666 becomes 666.66, then 667, then 66.7. The heading, the label and the
  // meter all use this rounded value, so they cannot disagree.
  const percent = Math.round(period.percent * 10) / 10;
  const shown = formatNumber(percent);
  return html`<div class="obzvon-period">
    <div class="dash-head"><span class="caption">${icon(iconName)}${label}</span><b>${shown}%</b></div>
    ${progressHtml(`${label}: пробито ${shown}%`, percent, meterHtml({ value: percent, of: 100, size: "thin" }))}
    <div class="note">${dotted([`С обзвона: ${amount("obzvon")}`, `Пробито: ${amount("revenue")}`, `Осталось: ${amount("remaining")}`])}</div>
    <div class="note dash-head"><span>Пробито / обзвон</span><span>${amount("revenue")} / ${amount("obzvon")}</span></div>
  </div>`;
}

export function obzvonCardHtml({ today, month }: ObzvonProgress): Html {
  return html`<header><h3 class="caption">${icon("phone")}Обзвон → касса</h3>
      <p class="note">Сколько зарегистрировано и уже пробито</p></header>
    ${obzvonPeriodHtml("Сегодня", "sun", today)}${obzvonPeriodHtml("Текущий месяц", "calendar", month)}`;
}

/** The pace is judged by the forecast, not by what is reached so far. */
export function paceTone({ target, projected }: Pick<MonthTarget, "target" | "projected">): Tone {
  // Without a target or a forecast there is no pace to judge, so the card stays neutral instead of
  // turning red.
  if (target <= 0 || projected <= 0) return "muted";
  // Rounded before it is compared, so the limits lie slightly below their numbers: 846 of 1000 is
  // 84.6, becomes 85 and is a warning, while 844 becomes 84 and is bad.
  const forecast = wholePercent(projected, target);
  if (forecast >= 100) return "good";
  return forecast >= 85 ? "warn" : "bad";
}

/**
 * Two different measures meet here: the number and the meter's length show what is reached, the
 * colour shows where the month is heading. So 20% can stand in green early in a month. `field` is
 * placed last whether or not a target is set.
 */
export function targetCardHtml(record: MonthTarget, field: HtmlValue): Html {
  const { target, mtdActual, projected } = record;
  const isSet = target > 0;
  // Without a target the record's own percentage is ignored and the meter stands at 0.
  const [percent, tone] = [isSet ? record.pct : 0, paceTone(record)];
  // Spread into the meter below, where an empty object leaves it without a forecast mark.
  const forecast =
    isSet && projected > 0 ? { mark: wholePercent(projected, target), markHint: "Прогноз на конец месяца" } : {};
  return html`<header><h3 class="caption">План на месяц</h3>
      <strong class="${isSet ? "figure" : "title"} target-pct ${toneClass(tone)}">${isSet ? `${formatNumber(percent)}%` : "цель не задана"}</strong></header>
    ${progressHtml("План на месяц", Math.round(percent), meterHtml({ value: percent, of: 100, tone, ...forecast }))}
    ${factsHtml([
      ["факт с начала месяца", money(mtdActual)],
      ["прогноз месяца", projected > 0 ? money(projected) : "—"],
      ["цель", isSet ? money(target) : "—"],
    ])}${field}`;
}
