// Last month's advertising against the growth of this month's takings. Every figure is the server's.
import type { AdRoiRow, DirectorAdRoiReport } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { MONTHS_GENITIVE } from "../../../../lib/domain/calendar";
import { comparedMonths } from "../../../../lib/domain/compared";
import { formatNumber } from "../../../../lib/domain/money";
import { placeholderHtml } from "../../../../lib/screen/charts/frame";
import { chipHtml } from "../../../../lib/screen/look/controls";
import { roubles } from "../../format";
import type { Analytics } from "../model";
import { analyticsPanelHtml, cityNameHtml, signOf, verdictHtml } from "./frame";

/**
 * From this ratio on the chip is good; from 0 up to it, the chip is muted.
 */
const GOOD_RATIO = 2;

/**
 * Takes the month from text like "2025-03": slice(5) gives "03", and less one that is index 2, the
 * third name. If there is no such name the text itself is returned.
 */
function genitiveOf(month: string): string {
  return MONTHS_GENITIVE[Number(month.slice(5)) - 1] ?? month;
}

function ratioHtml(ratio: number, isOver: boolean): Html {
  // A whole month's advertising is set against the days that are there.
  if (ratio < 0) return isOver ? chipHtml("не окупилась", "bad") : chipHtml("пока не окупилась", "warn");
  // Zero counts here and not as a loss: 1.5 gives a muted chip, 2 a good one.
  return chipHtml(`×${formatNumber(ratio)}`, ratio >= GOOD_RATIO ? "good" : "muted");
}

/**
 * A toDay of 0 means that the whole month is compared, so a negative ratio is then final. The sign
 * is written apart from the number, hence Math.abs: without it a fall could carry two minuses. A
 * growth of exactly 0 gets the favourable verdict.
 */
function rowHtml(row: AdRoiRow, { adMonth, toDay }: DirectorAdRoiReport): Html {
  const { city, title, ad, revPrev, revCur, dRev, ratio } = row;
  return html`<tr>
    <th scope="row">${cityNameHtml(title || city)}<small class="note" title="Реклама за ${genitiveOf(adMonth)}">реклама ${roubles(ad)}</small></th>
    <td title="Сбор: ${roubles(revPrev)} → ${roubles(revCur)}">${verdictHtml(`${signOf(dRev)}${formatNumber(Math.abs(dRev))}`, dRev >= 0)}</td>
    <td>${ratioHtml(ratio, !toDay)}</td>
  </tr>`;
}

function footHtml({ controls: { cities, dRevPct } }: DirectorAdRoiReport): Html {
  // False when there are no cities without advertising or no percentage for them; the sentence is
  // then left out and the caveat stays. Only a rise needs its plus added here: 4 becomes "+4".
  const growth = cities > 0 && typeof dRevPct === "number" && `${dRevPct > 0 ? "+" : ""}${formatNumber(dRevPct)}`;
  return html`${growth && html`<span>Города без рекламы (${cities}): прирост ${growth}%</span>`}
    <span class="note">Оценка месяц-к-месяцу, не строгая причинность</span>`;
}

/**
 * Undefined means no panel at all, which is different from a panel saying there was no
 * advertising. The comparison of months also covers a missing report, and it keeps a report read
 * for another month from appearing under this one.
 */
export function adPaybackHtml({ month, today, adRoi: report }: Analytics): Html | undefined {
  // Until the first day has ended there is no growth to tell.
  if (report?.month !== month || !comparedMonths(month, today)) return undefined;
  const { adMonth, toDay, rows, totals } = report;
  // The ratio is added only when it is a number, so a total without one shows the advertising sum
  // alone.
  const total = `${roubles(totals.ad)}${typeof totals.ratio === "number" ? ` → ×${formatNumber(totals.ratio)}` : ""}`;
  // The placeholder gets the test for rows, and the ?? falls through to the table when it returns
  // nothing. Above the table the total appears only if money was spent, and the foot needs rows,
  // so an empty report shows neither. A toDay above 0 adds the day up to which both months are
  // compared.
  return analyticsPanelHtml({
    title: "Окупаемость рекламы",
    icon: "megaphone",
    help: "Гипотеза: реклама отбивается с лагом ~месяц. Берём одобренный «Расход АД» города за прошлый месяц и смотрим, насколько вырос сбор города в выбранном месяце против прошлого (незавершённый месяц сравниваем честно — «к той же дате»). Бейдж — во сколько раз прирост сбора покрыл рекламу; «Города без рекламы» внизу — контрольная группа: растёт ли сеть и без рекламы. Это оценка месяц-к-месяцу, не строгая причинность.",
    note: html`<span>реклама ${genitiveOf(adMonth)} → сбор ${genitiveOf(month)}</span>${toDay > 0 && html` <span>(к ${toDay}-му дню)</span>`}`,
    body:
      placeholderHtml({ empty: "Рекламы в прошлом месяце не было" }, rows.length > 0) ??
      html`${totals.ad > 0 && html`<strong class="figure">${total}</strong>`}
        <table class="dirb-an-table"><tbody>${rows.map((row) => rowHtml(row, report))}</tbody></table>`,
    foot: rows.length > 0 && footHtml(report),
  });
}
