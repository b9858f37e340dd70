/** The classic layout's cards and tiles. */
import type { DirectorKpis } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { mainOwnerOf } from "../../../lib/domain/director";
import { factsHtml, heroCardsHtml, type Tile } from "../../../lib/screen/look/figures";
import { toneClass } from "../../../lib/screen/look/tone";
import { fmtPct, roubles } from "../format";
import { type ComparedMonth, dirbPacePct, partnerName, partnerShare } from "../overview/figures";
import { dirSparkline } from "../overview/hero";

/**
 * Turns the month's figures into the classic cards and two lists of facts. The type leaves out the
 * nested ratios and forecast, so a key names one plain amount that can be both printed and
 * compared with last month. kpiCardsHtml pairs such a key with its change through a local helper
 * and slots the owner's card in between. The two lists read only their own nested part and have no
 * comparison.
 */
type Amount = keyof Omit<DirectorKpis, "ratios" | "forecast">;

/**
 * Three outcomes look different on purpose of the reader: false leaves the place empty when
 * comparison is off, null gives a dash because there is nothing to compare with, and 0 gives a
 * level arrow.
 */
function dirKpiDelta({ summary, previous, compares }: ComparedMonth, key: Amount, goodWhenUp: boolean): Html | false {
  if (!compares) return false;
  const change = dirbPacePct(summary.kpis[key], previous?.kpis[key]);
  if (change === null) return html`<span class="change tone-muted" title="Прошлый месяц недоступен">—</span>`;
  if (change === 0) return html`<span class="change tone-muted">→ 0%</span>`;
  // The comparison with zero binds first. For an expense, where goodWhenUp is false, a rise of 12%
  // is bad and a fall of 12% is good.
  const tone = change > 0 === goodWhenUp ? "good" : "bad";
  return html`<span class="change ${toneClass(tone)}">${change > 0 ? "↑" : "↓"} ${Math.abs(change)}%</span>`;
}

/**
 * Returns a list so that the caller can spread it: one card, or none when there is no main owner
 * or no settlement under the owner's key.
 */
function dirOwnerKpiCard({ summary }: ComparedMonth): Tile[] {
  const owner = mainOwnerOf(summary.split.partners);
  const entry = owner && summary.settlement[owner.key];
  if (!entry) return [];
  const { accrued, carryover, available, paid, balance } = entry;
  // The split into accrued and carried over is shown only if something was carried over, and the
  // paid sum only above zero. The balance stays in any case, even at zero.
  const notes = [
    carryover !== 0 && `начислено ${roubles(accrued)} · перенос ${roubles(carryover)}`,
    `остаток ${roubles(balance)}`,
    paid > 0 && `отдано ${roubles(paid)}`,
  ];
  const caption = `Владельцу · ${partnerName(owner)} ${partnerShare(owner)}`;
  return [{ caption, icon: "crown", tone: "good", figure: roubles(available), note: dotted(notes.filter(Boolean)) }];
}

export function kpiCardsHtml(shown: ComparedMonth, isCompact: boolean): Html {
  const { kpis } = shown.summary;
  // The tile is spread last, so a figure or change given in it would replace the computed one.
  const card = (key: Amount, goodWhenUp: boolean, tile: Tile): Tile => ({
    figure: roubles(kpis[key]),
    change: dirKpiDelta(shown, key, goodWhenUp),
    ...tile,
  });
  // The sparkline is dropped in the compact density, and gets no previous month while comparison
  // is off, in step with the change marks. Cards written without the helper carry no change.
  return heroCardsHtml([
    card("oborot", true, {
      caption: "Оборот",
      icon: "banknote",
      tone: "info",
      beside: !isCompact && dirSparkline({ ...shown, previous: shown.compares ? shown.previous : undefined }),
      note: `Дней с выручкой: ${kpis.daysWithRevenue}`,
    }),
    {
      caption: "Допродажи",
      icon: "package-plus",
      tone: "good",
      figure: roubles(kpis.addonSales),
      note: `Фотографам ${roubles(kpis.addonSalary)} · компании ${roubles(kpis.addonCompany)}`,
    },
    ...dirOwnerKpiCard(shown),
    card("chistaya", true, {
      caption: "Чистая",
      icon: "wallet",
      tone: "good",
      note: "Сбор − Расход − ЗП фото − ЗП стаж − агронабор",
    }),
    card("adExpense", false, { caption: "Расход АД", icon: "megaphone" }),
    card("expense", false, { caption: "Расход", icon: "receipt" }),
    card("bonus", false, { caption: "Бонус", icon: "gift" }),
    card("referralBonus", false, {
      caption: "Агрессивный набор",
      icon: "user-round-plus",
      note: "5% за приведённых на ПД",
    }),
    card("dirExpense", false, { caption: "Дир-расход", icon: "briefcase" }),
    card("totalExpense", false, {
      caption: "Общий расход",
      icon: "layers",
      note: "АД + Расход + Бонус + Агронабор + Дир",
    }),
  ]);
}

/**
 * Only the last line is toned: below zero is bad, and exactly zero counts as good.
 */
export function ratiosHtml({ ratios }: DirectorKpis): Html {
  return factsHtml([
    ["Расходы / Оборот", fmtPct(ratios.expenseToOborot)],
    ["Расход АД / Оборот", fmtPct(ratios.adToOborot)],
    ["Маржа после Дир", fmtPct(ratios.marginAfterDir)],
    ["Чистая после Дир", roubles(ratios.chistayaAfterDir), ratios.chistayaAfterDir < 0 ? "bad" : "good"],
  ]);
}

export function forecastHtml({ forecast }: DirectorKpis): Html {
  return factsHtml([
    ["Факт", roubles(forecast.factOborot)],
    ["Средний день", roubles(forecast.avgDay)],
    ["Прогноз месяца", roubles(forecast.monthForecast)],
    ["Выполнение", fmtPct(forecast.forecastDonePct)],
  ]);
}
