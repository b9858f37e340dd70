import type { Html } from "../../contracts/html";
import type { BlockRail, RailBlock } from "../../contracts/layout";
import type { WorkdayStripData } from "../../contracts/workday-view";
import { dotted } from "../../lib/dom/dotted";
import { type HtmlValue, html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { classes } from "../../lib/dom/marks";
import { pluralChecks } from "../../lib/domain/checks";
import { hasCode, parseMoney } from "../../lib/domain/money";
import {
  dayIsUnread,
  shiftsInWords,
  workdayChecksDisplay,
  workdayFinanceDisplay,
} from "../../lib/domain/shift-figures";
import { globals } from "../../lib/globals";
import { formatDuration } from "../../lib/text";
import { state } from "./page";

type Day = WorkdayStripData;

interface Tile {
  key: string;
  title: string;
  icon: string;
  /** Colours the caption's icon only. */
  tone?: "good" | "warn" | "teal";
  off?: true;
  /** Nothing when the tile does not apply to the city. */
  body(day: Day): Html | false;
}

const DASH = "—";

function money(amount: number | undefined): string {
  return amount === undefined ? DASH : globals.formatMoney(amount);
}

function finance(day: Day, amount: number | undefined): string {
  return workdayFinanceDisplay(day, money(amount));
}

/** In the server's figures a missing amount is unknown; in a preview it is nothing. */
function optional(day: Day, amount: number | undefined): number | undefined {
  return day.canonicalFinance ? amount : (amount ?? 0);
}

function figure(value: string, note?: HtmlValue): Html {
  return html`<b class="${classes("figure", hasCode(value) && "has-code")}">${value}</b><span class="note">${typeof note === "string" ? dotted(note) : note}</span>`;
}

function salaries(day: Day): string {
  return finance(day, day.salaryKnown ? day.salary + day.trainee : undefined);
}

function checkCount(day: Day): string {
  return `${day.chkCount} ${pluralChecks(day.chkCount)}`;
}

function hero(day: Day): Html {
  const addons = day.addonGross ?? 0;
  const takings = money(day.rev - addons);
  const note = addons ? `обычный сбор ${takings} · допродажи ${money(addons)}` : `обычный сбор ${takings}`;
  const progress =
    parseMoney(day.planDay) > 0
      ? html`<b class="hero-pct plan-pct-${day.dayTone}">${workdayFinanceDisplay(day, `${day.dayPct}%`)}</b>`
      : html`<span class="note">план не задан</span>`;
  return html`<div class="hero-line"><b class="figure-hero">${finance(day, day.rev)}</b>${progress}</div>
    <span class="plan-track"><span class="plan-track-fill plan-tone-${day.dayTone}" style="width:${Math.min(100, day.dayPct)}%"></span></span>
    <span class="note">${dotted(workdayFinanceDisplay(day, note))}</span>`;
}

function activity(day: Day): Html {
  const shifts = shiftsInWords(day.exits);
  const checks = day.chkCount ? `${checkCount(day)} · средний ${money(day.avg)}` : "чеков пока нет";
  const note = `${workdayChecksDisplay(day, checks)} · ${formatDuration(day.hoursSum)}`;
  return figure(workdayFinanceDisplay(day, shifts), workdayFinanceDisplay(day, note));
}

function distribution(day: Day): Html {
  const line = (label: string, amount: string) =>
    html`<div data-key="${label}"><dt>${label}</dt><dd>${amount}</dd></div>`;
  return html`<dl class="tile-lines">
    ${line("Фотографы", salaries(day))}
    ${day.referral !== 0 && line("Рефералы", money(day.referral))}
    ${line("Админ", finance(day, day.adminShare))}
    ${line("Регионал", finance(day, day.regionalShare))}
    ${day.regionalDirectorEnabled && line("Рег. директор", finance(day, optional(day, day.regionalDirectorShare)))}
  </dl>`;
}

function salary(day: Day): Html {
  const extras = [
    day.trainee && `стажировщикам ${money(day.trainee)}`,
    day.referral && `реферерам ${money(day.referral)}`,
  ].filter(Boolean);
  return figure(salaries(day), extras.join(" · ") || "без дополнительных начислений");
}

function addons(day: Day): Html {
  const gross = optional(day, day.addonGross);
  const split = `фотографу ${money(optional(day, day.addonSalary))} · компании ${money(optional(day, day.addonCompany))}`;
  return figure(
    finance(day, gross),
    workdayFinanceDisplay(day, gross === undefined ? DASH : gross ? split : "пока нет"),
  );
}

function exits(day: Day): Html {
  const note = day.emptyCount > 0 ? `+${day.emptyCount} пустых` : "все заполнены";
  return figure(workdayFinanceDisplay(day, String(day.exits)), workdayFinanceDisplay(day, note));
}

function checksFigure(day: Day, value: string, note: string): Html {
  return figure(workdayChecksDisplay(day, value), workdayChecksDisplay(day, note));
}

const TILES: readonly Tile[] = [
  { key: "hero", title: "Оборот за день", icon: "banknote", body: hero },
  { key: "activity", title: "Сегодня · активность", icon: "activity", body: activity },
  {
    key: "net",
    title: "Чистыми в кассу",
    icon: "wallet",
    tone: "good",
    body: (day) => figure(finance(day, day.netKnown ? day.net : undefined), "после ЗП и бонусов"),
  },
  { key: "distribution", title: "Распределение денег", icon: "split", tone: "warn", body: distribution },
  {
    key: "transfer",
    title: "Отправка",
    icon: "send",
    tone: "teal",
    body: (day) =>
      figure(
        finance(day, day.transfer),
        day.penalty ? `в кассу компании · штраф ${money(day.penalty)}` : "в кассу компании",
      ),
  },
  { key: "exits", title: "Выходов", icon: "users", off: true, body: exits },
  { key: "salary", title: "ЗП фотографов", icon: "camera", tone: "warn", off: true, body: salary },
  { key: "addons", title: "Допродажи", icon: "shopping-bag", tone: "good", off: true, body: addons },
  {
    key: "admin",
    title: "ЗП админ-состава",
    icon: "user-cog",
    tone: "warn",
    off: true,
    body: (day) => figure(finance(day, day.adminShare), day.adminPct || "доля админов города"),
  },
  {
    key: "regional",
    title: "ЗП регионала",
    icon: "map",
    tone: "warn",
    off: true,
    body: (day) => figure(finance(day, day.regionalShare), day.regionalPct || "доля регионала"),
  },
  {
    key: "regionalDirector",
    title: "ЗП рег директора",
    icon: "briefcase",
    tone: "warn",
    off: true,
    body: (day) =>
      day.regionalDirectorEnabled &&
      figure(finance(day, day.regionalDirectorShare ?? 0), day.regionalDirectorPct || "доля рег директора"),
  },
  {
    key: "checks",
    title: "Чеки за день",
    icon: "receipt",
    off: true,
    body: (day) => checksFigure(day, String(day.chkCount), day.chkCount ? `на ${money(day.chkTotal)}` : "пока нет"),
  },
  {
    key: "avg",
    title: "Средний чек",
    icon: "calculator",
    off: true,
    body: (day) =>
      day.chkCount ? checksFigure(day, money(day.avg), `по ${checkCount(day)}`) : checksFigure(day, DASH, "нет чеков"),
  },
  {
    key: "top",
    title: "Лучший выход",
    icon: "trophy",
    off: true,
    body: ({ top }) => figure(money(top?.rev), top ? html`<span data-i18n-skip>${top.name}</span>` : "нет данных"),
  },
  {
    key: "hours",
    title: "Часы дня",
    icon: "clock",
    off: true,
    body: (day) => figure(formatDuration(day.hoursSum), "суммарно по сменам"),
  },
];

function tileHtml(tile: Tile, day: Day): Html {
  const isHero = tile.key === "hero";
  const placeholder = html`<b class="${isHero ? "figure-hero" : "figure"}">${DASH}</b>`;
  const body = dayIsUnread(day) && !day.readPreview ? placeholder : tile.body(day);
  if (!body) return html``;
  const picture = icon(tile.icon, tile.tone && `tone-${tile.tone}`);
  return html`<div class="tile${isHero && " tile-hero beta-hero"}"><span class="caption">${picture}${tile.title}</span>${body}</div>`;
}

const BETA_STRIP_BLOCKS: readonly RailBlock<Day | undefined>[] = TILES.map((tile) => ({
  key: tile.key,
  title: tile.title,
  off: tile.off,
  render: (day) => (day ? tileHtml(tile, day) : html``),
}));

export let betaStripRail: BlockRail<Day | undefined>;

export function startStripTiles(): void {
  betaStripRail = globals.makeBlockRail({
    railSel: "#betaStrip",
    btnSel: "#betaStripBtn",
    popSel: "#betaStripPop",
    blocks: BETA_STRIP_BLOCKS,
    persistKey: "tq:rail:betastrip:v2",
    title: "Плитки дня",
    getData: () => state._betaStripData,
  });
}
