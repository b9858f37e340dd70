// The network's takings of the day. It shows all of its figures or none. That these are missing is said here alone: the
// panels that would lack them, too, are hidden then.
import type { MyDayReply } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { changeHtml, meterHtml, type Tile, tileHtml } from "../../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { changeAgainst, dayLabel } from "../format";
import { type BoardView, waitingHtml } from "./view";

/**
 * The bounds belong to the upper step: 100 is good, 70 to just under 100 is info, and anything
 * lower is copper.
 */
function planTone(percent: number): Tone {
  if (percent >= 100) return "good";
  return percent >= 70 ? "info" : "copper";
}

/**
 * At night the running day differs from the calendar's, so the mark names the day and the hour at
 * which it ends instead of saying "today".
 */
function dayMarkHtml({ dayKind }: BoardView, date: string): Html {
  const label = dayLabel(date);
  if (dayKind === "night")
    return html`<span class="tone-violet">${icon("moon")}Операционный день ${label} · до 08:00</span>`;
  return html`<span>${icon("calendar")}${dayKind === "today" ? `Сегодня, ${label}` : label}</span>`;
}

/**
 * A day that is over gets no mark, and neither does a reply without a numeric age, so live is not
 * claimed without evidence.
 */
function liveMarkHtml({ live, dayKind }: BoardView): Html | undefined {
  if (dayKind === "other" || typeof live?.age_seconds !== "number") return undefined;
  // The age comes in seconds and is rounded to whole minutes: 400 seconds read as 7.
  if (live.stale) return html`<span class="tone-warn">данные ${Math.round(live.age_seconds / 60)} мин назад</span>`;
  return html`<span class="tone-good homeb-live">в реальном времени</span>`;
}

/**
 * Net and exits have a tile even at 0, and a net of 0 still has the good tone. The amount to ship
 * and the day before appear only above 0.
 */
function sideTiles({ money, dayKind }: BoardView, { snapshot, currencyCode }: MyDayReply): Tile[] {
  const { netToday, exitsToday, toShipTotal, yesterdayCollected } = snapshot;
  const tiles: (Tile | false)[] = [
    { caption: "Чистыми", icon: "wallet", tone: netToday < 0 ? "bad" : "good", figure: money(netToday, currencyCode) },
    { caption: "Выходов", icon: "users", figure: exitsToday },
    toShipTotal > 0 && { caption: "К отправке", icon: "send", tone: "teal", figure: money(toShipTotal, currencyCode) },
    yesterdayCollected > 0 && {
      caption: dayKind === "other" ? "Днём раньше" : "Вчера",
      icon: "history",
      figure: money(yesterdayCollected, currencyCode),
    },
  ];
  // A condition that fails leaves false in the list, which has to go before the tiles are
  // rendered.
  return tiles.filter((tile) => tile !== false);
}

export function heroHtml(view: BoardView): Html {
  const { myDay, dashboard, money, loading } = view;
  // The three figures that the hero cannot do without. If one of them is not a finite number, the
  // whole hero gives way to a line of text, so that no half-filled figures are shown.
  const figures = myDay && [myDay.snapshot.collectedToday, myDay.snapshot.netToday, myDay.snapshot.exitsToday];
  if (!myDay || !dashboard || !figures?.every(Number.isFinite))
    return loading.dashboard || loading.myDay
      ? waitingHtml("Загружаю данные дня…")
      : waitingHtml("Данные дня пока недоступны", false);

  // The percentage is taken as the server gives it, while the plan only decides whether it is
  // shown: without a plan neither the percentage nor the meter appears.
  const { collectedToday: collected, addonSales, planToday: plan, percentToPlan: percent } = myDay.snapshot;
  const isOver = view.dayKind === "other";
  const tone = planTone(percent);
  // Takings in other currencies stand beside the main sum with a plus and are not added to it. If
  // only they have takings, the main sum is still painted, at 0, so that the plus has something to
  // follow.
  const others = Object.values(dashboard.currencyBuckets).filter(
    ({ currencyCode, revenue }) => currencyCode !== myDay.currencyCode && revenue > 0,
  );
  return html`<div class="homeb-lead">
    <div class="homeb-lead-head">
      <span class="caption">${icon("radar")}${isOver ? "Сбор по сети за день" : "Сбор по сети сегодня"}${addonSales > 0 && html` <span>с допродажами</span>`}</span>
      <span class="homeb-marks">${dayMarkHtml(view, myDay.date)}${liveMarkHtml(view)}</span>
    </div>
    <div class="figure-line">
      ${
        collected > 0 || others.length > 0
          ? html`<strong class="homeb-takings">${money(collected, myDay.currencyCode)}</strong>`
          : html`<strong class="homeb-calm">Сбор ещё не начался</strong>`
      }
      ${others.map(({ revenue, currencyCode }) => html`<b class="homeb-other">+ ${money(revenue, currencyCode)}</b>`)}
      ${changeHtml(changeAgainst(collected, myDay.snapshot.yesterdayByNow), { suffix: isOver ? "к дню раньше" : "ко вчера к этому часу" })}
      ${collected > 0 && plan > 0 && html`<b class="homeb-percent ${toneClass(tone)}">${percent}%</b>`}
    </div>
    ${plan > 0 && meterHtml({ value: percent, of: 100, tone, size: "thick" })}
  </div>
  <div class="homeb-tiles">${sideTiles(view, myDay).map(tileHtml)}</div>`;
}
