// My Day of those who see the whole network: one figure, what burns, and the partners' shares.

import type { MyDayReply, MyDaySnapshot } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { citiesText } from "../../../lib/domain/counts";
import { tileHtml } from "../../../lib/screen/look/figures";
import { panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import { alertRow } from "./my-day-cards";
import { calmHtml, countedHtml, money, type Row, rowHtml } from "./rows";

/**
 * Rows past this number are only counted: with five, three are drawn and the foot mentions the
 * other two.
 */
const BURNING_SHOWN = 3;
const CALM = "Спокойно, всё под контролем";
const TRENDS = {
  up: { icon: "trending-up", tone: "good" },
  flat: { icon: "minus", tone: "muted" },
  down: { icon: "trending-down", tone: "bad" },
} as const;

/**
 * Picks the best comparison at hand: the plan if there is one, otherwise yesterday's takings by
 * the same hour, otherwise a neutral text. The direction is a key of TRENDS, which gives the icon
 * and colour. The isOver flag changes wording here, not the arithmetic.
 */
function trendOf(snapshot: MyDaySnapshot, isOver: boolean): [text: string, direction: keyof typeof TRENDS] {
  const { collectedToday: today, yesterdayByNow: yesterday, planToday } = snapshot;
  // Also guards the division below: past this line a missing plan means that yesterday is not
  // zero.
  if (!today || !(planToday || yesterday)) return ["первые цифры дня", "flat"];
  const percent = Math.round(snapshot.percentToPlan);
  // The percent is rounded before it is judged, so 99.5 reads as 100 and points up; 70 to 99 is
  // flat and anything lower points down.
  if (planToday) return [`${percent}% от плана`, percent >= 100 ? "up" : percent >= 70 ? "flat" : "down"];
  // With 90 000 today against 120 000 yesterday the change is −25. The sign is put on by hand,
  // over the absolute value, to print a real minus instead of a hyphen.
  const change = Math.round(((today - yesterday) / yesterday) * 100);
  const signed = `${change > 0 ? "+" : change < 0 ? "−" : ""}${Math.abs(change)}`;
  const text = isOver ? `${signed}% к дню раньше` : `${signed}% ко вчера к этому часу`;
  return [text, change > 0 ? "up" : change < 0 ? "down" : "flat"];
}

/** The weightiest first. */
function burningRows({ alerts, approvals, snapshot, currencyCode }: MyDayReply): Row[] {
  // Copies before sorting, so the reply stays as it came. Bad alerts go first, and because the
  // sort is stable, alerts of equal level keep the reply's order. Approvals and shipments are
  // appended after them, so those are the first to fall behind the cut in burningHtml.
  const rows: Row[] = [...alerts]
    .sort((first, second) => Number(second.level === "bad") - Number(first.level === "bad"))
    .map((alert) => ({ ...alertRow(alert), press: { "data-myday-go": "summary", "data-myday-city": alert.city } }));
  const { count, total } = approvals;
  if (count > 0) {
    rows.push({
      lead: "check-check",
      tone: "warn",
      title: `${count} ${pluralize(count, "расход ждёт", "расхода ждут", "расходов ждут")} одобрения`,
      note: total ? `на сумму ${money(total, currencyCode)}` : "проверь и одобри",
      press: { "data-myday-go": "approvals" },
    });
  }
  // The row appears by the number of waiting cities, not by the sum; with a zero sum the note
  // turns into a prompt.
  const { toShipCities: waiting, toShipTotal } = snapshot;
  if (waiting > 0) {
    rows.push({
      lead: "send",
      tone: "teal",
      title: `${waiting} ${pluralize(waiting, "город ждёт", "города ждут", "городов ждут")} отправки`,
      note: toShipTotal ? `${money(toShipTotal, currencyCode)} к отправке` : "собери и отправь",
      press: { "data-myday-go": "summary" },
    });
  }
  return rows;
}

function burningHtml(reply: MyDayReply): Html {
  const rows = burningRows(reply);
  // Zero or negative when everything fits, in which case the foot is left out.
  const more = rows.length - BURNING_SHOWN;
  return panelHtml({
    title: "Где горит",
    icon: "flame",
    note: rows.length > 0 && rows.length,
    isFlush: true,
    body: rows.length ? rows.slice(0, BURNING_SHOWN).map(rowHtml) : calmHtml(CALM),
    foot: more > 0 && `и ещё ${more} ${pluralize(more, "пункт", "пункта", "пунктов")}`,
  });
}

function sharesHtml({ split }: MyDayReply): HtmlValue {
  // Without partners the panel is replaced by false, which cockpitHtml hands to the grid in its
  // place.
  if (!split?.partners.length) return false;
  const body = split.partners.map(({ label, key, amount }) =>
    rowHtml({
      title: label || key || "Партнёр",
      note: "доля за месяц",
      figure: countedHtml(amount, split.currencyCode, 650),
    }),
  );
  return panelHtml({ title: "Твои деньги", icon: "wallet", note: monthLabelRu(split.month), isFlush: true, body });
}

function figureHtml({ snapshot, leaderboard, currencyCode }: MyDayReply, isOver: boolean): Html {
  const { collectedToday, yesterdayCollected, toShipTotal, toShipCities } = snapshot;
  const [text, direction] = trendOf(snapshot, isOver);
  const trend = TRENDS[direction];
  const sentence: HtmlValue[] = [
    isOver
      ? `Сеть: за день ${money(collectedToday, currencyCode)}`
      : `Сеть: сегодня ${money(collectedToday, currencyCode)}`,
    isOver
      ? `днём раньше ${money(yesterdayCollected, currencyCode)}`
      : `вчера ${money(yesterdayCollected, currencyCode)}`,
  ];
  // The shipment part depends on the sum, and the number of cities in brackets is added to it only
  // when above zero.
  if (toShipTotal)
    sentence.push(
      html`<span>к отправке ${money(toShipTotal, currencyCode)}</span>${toShipCities > 0 && html` (<span>${citiesText(toShipCities)}</span>)`}`,
    );
  // Sorts a copy and takes the first city; best is undefined when the leaderboard has none.
  const [best] = [...leaderboard.cities].sort((first, second) => second.revenue - first.revenue);
  const leader = best && `${best.title || best.city} — ${isOver ? "лучший за день" : "лучший сегодня"}`;
  // The leader's text is used only when the best city has takings, so a missing best never reaches
  // the screen. At zero takings the calm line stands instead.
  const mood = best?.revenue
    ? calmHtml(`${leader} · ${money(best.revenue, currencyCode)}`, "flame")
    : calmHtml(CALM, "shield-check");
  return html`<section class="panel titled myday-figure">${tileHtml({
    caption: isOver ? "Сбор по сети за день" : "Сбор по сети сегодня",
    icon: "banknote",
    size: "lead",
    figure: countedHtml(collectedToday, currencyCode, 900),
    change: html`<span class="change myday-trend tone-${trend.tone}">${icon(trend.icon)}${text}</span>`,
    note: dotted(sentence),
  })}${mood}</section>`;
}

export function cockpitHtml(reply: MyDayReply, isOver: boolean): Html {
  return html`<div id="myDayCockpit">${panelGridHtml([figureHtml(reply, isOver), burningHtml(reply), sharesHtml(reply)])}</div>`;
}
