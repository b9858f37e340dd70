// A city's day on one card. Takings and breakdown are of one reply, so they always belong together.
import type { CityDayFinance } from "../../../contracts/director";
import type { HomeDashboardCity, MyDayTeamRow } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import type { LiveBoardCity } from "../../../contracts/live-board";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { compactPersonName } from "../../../lib/domain/people";
import { type Fact, factsHtml, tileHtml } from "../../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { pluralize } from "../../../lib/text";
import { changeAgainst, type Money, teamAvatarHtml } from "../format";
import { tnCityDetailHtml } from "../live/detail";

/**
 * The caller builds this anew for each paint, and the sections read everything from it. The card
 * keeps no state of its own.
 */
interface CityCard {
  /** Absent until its reply is in. */
  city: HomeDashboardCity | undefined;
  /**
   * Matters only while `city` is absent: it tells "still loading" from "not available".
   */
  isLoading: boolean;
  /**
   * Takings of the day before. Zero also stands for "not known" and leaves the comparison out.
   */
  yesterday: number;
  /** Its day still runs. */
  isRunning: boolean;
  people: readonly MyDayTeamRow[];
  /**
   * When undefined, the live section is left out altogether.
   */
  live: LiveBoardCity | undefined;
  analysisOpen: boolean;
  money: Money;
}

/** What lies between the turnover and the transfer. Only a penalty for a day that was not closed comes on top. */
const FINANCE_LINES: readonly [figure: keyof CityDayFinance, label: string, tone?: Tone][] = [
  ["photoSalary", "ЗП фотографов"],
  ["traineeSalary", "ЗП стажировщикам"],
  ["bonus", "Бонусы"],
  ["referralBonus", "Агронабор"],
  ["expense", "Расход"],
  ["adExpense", "Расход Ад"],
  ["admin", "Админ-состав"],
  ["regional", "Регионал"],
  ["regionalDirectorShare", "Рег дир"],
  ["transfer", "Отправка", "teal"],
];

/**
 * The status is judged first; takings matter only when the city is not behind. A city on track
 * with revenue 0 therefore reads "Пока тихо" and not "В графике".
 */
function verdictOf({ status, revenue }: HomeDashboardCity): [text: string, tone: Tone] {
  if (status === "atrisk") return ["Отстаёт сильно", "bad"];
  if (status === "behind") return ["Идёт позади плана", "warn"];
  return revenue > 0 ? ["В графике", "good"] : ["Пока тихо", "muted"];
}

function statusHtml({ city, isLoading, yesterday, isRunning, money }: CityCard): Html {
  if (!city)
    return html`<p class="drill-status tone-muted" role="status">${isLoading ? "Данные подгружаются…" : "Данные дня пока недоступны"}</p>`;
  const [text, tone] = verdictOf(city);
  // A known change is preferred. If it is undefined, the plain takings of the day before are
  // shown, provided they are above zero; otherwise the verdict stands alone. The arrow carries the
  // sign, hence `Math.abs`: −12 becomes "▼12%", and 0 becomes "▲0%".
  const change = changeAgainst(city.revenue, city.beforeByNow);
  const against =
    change === undefined
      ? yesterday > 0 && `${isRunning ? "вчера" : "днём раньше"} ${money(yesterday, city.currencyCode)}`
      : html`${change < 0 ? "▼" : "▲"}${Math.abs(change)}% <span>${isRunning ? "ко вчера к этому часу" : "к дню раньше"}</span>`;
  return html`<p class="drill-status ${toneClass(tone)}" role="status">${icon("activity")}<span>${text}</span>${against && html` · <span>${against}</span>`}</p>`;
}

/**
 * The four tiles are drawn even before the city is in, so the card keeps its shape while loading.
 * The notes on plan and open shifts need a value above zero.
 */
function figuresHtml({ city, money }: CityCard): Html {
  const sum = (amount: number | undefined) => money(amount, city?.currencyCode ?? "");
  const tiles = [
    {
      caption: "Сбор",
      figure: sum(city?.revenue),
      note: city && city.plan > 0 && `план ${sum(city.plan)} · ${city.percentToPlan}%`,
    },
    {
      caption: "Выходы",
      figure: city?.exits ?? "—",
      note: city && city.shiftsOpen > 0 && `открыто смен: ${city.shiftsOpen}`,
    },
    { caption: "Чистыми", figure: sum(city?.fin?.net ?? city?.netToday) },
    { caption: "Отправка", figure: sum(city?.fin?.transfer), note: "в кассу компании" },
  ];
  return html`<div class="drill-figures">${tiles.map(tileHtml)}</div>`;
}

function signalsHtml({ city }: CityCard): HtmlValue {
  // With both counts zero or missing there is no toolbar at all. Past this line at least one is
  // set, and each button tests its own: 3 approvals and 0 leads give one button.
  if (!city?.pendingApprovals && !city?.newLeads) return undefined;
  const { pendingApprovals, newLeads } = city;
  return html`<div class="toolbar">
    ${pendingApprovals > 0 && html`<button class="btn btn-sm" type="button" data-homeb-drill-go="#approvals">${icon("badge-check", "tone-warn")}${pendingApprovals} на одобрении</button>`}
    ${newLeads > 0 && html`<button class="btn btn-sm" type="button" data-homeb-drill-go="#leads">${icon("users")}${newLeads} ${pluralize(newLeads, "новый лид", "новых лида", "новых лидов")}</button>`}
  </div>`;
}

function liveHtml({ live, analysisOpen }: CityCard): HtmlValue {
  return live && html`<section class="drill-section" data-key="live">${tnCityDetailHtml(live, analysisOpen)}</section>`;
}

/**
 * No breakdown yet shows the skeleton. A breakdown whose lines are all zero gives an empty list,
 * which is truthy, so it takes the `factsHtml` branch and does not look as if it were loading.
 */
function financeHtml({ city, money }: CityCard): Html {
  const fin = city?.fin;
  const facts =
    fin &&
    FINANCE_LINES.filter(([figure]) => fin[figure]).map(
      ([figure, label, tone]): Fact => [label, money(fin[figure], city.currencyCode), tone],
    );
  return html`<section class="drill-section" data-key="finance"><h3 class="caption">${icon("calculator")}Финансы дня</h3>${facts ? factsHtml(facts) : skeletonHtml(2)}</section>`;
}

/**
 * Each sum uses the person's own currency code, not the city's. With no people the section and its
 * heading are left out.
 */
function teamHtml({ people, money }: CityCard): HtmlValue {
  const rows = people.map((person) => {
    const name = compactPersonName(person.employee);
    return html`<div class="drill-person">${teamAvatarHtml(person)}<span title="${name}" data-i18n-skip>${name}</span><span class="note">${person.exits} вых</span><b class="amount">${money(person.revenue, person.currencyCode)}</b></div>`;
  });
  return (
    rows.length > 0 &&
    html`<section class="drill-section" data-key="team"><h3 class="caption">На смене · ${rows.length}</h3>${rows}</section>`
  );
}

/** One broken field costs its own section, and the rest of the card stands. */
function fenced(section: (card: CityCard) => HtmlValue, card: CityCard): HtmlValue {
  try {
    // The section has to be called inside the `try`, since it builds its markup right here. Markup
    // made beforehand and passed in would throw outside the fence.
    return section(card);
  } catch (error) {
    // The function's name tells which section failed, so sections should stay named functions.
    console.error(`[city drill] ${section.name}`, error);
    return undefined;
  }
}

export function cardHtml(card: CityCard): Html {
  // The order here is the order on screen. The buttons below stand outside the fences and remain
  // even if a section fails; their fragments are handled by "homeb-drill-go" in the entry.
  const sections = [statusHtml, figuresHtml, signalsHtml, liveHtml, financeHtml, teamHtml];
  return html`${sections.map((section) => fenced(section, card))}
  <div class="actions">
    <button class="btn" type="button" data-homeb-drill-go="#today">${icon("zap")}Рабочий день</button>
    <button class="btn btn-main" type="button" data-homeb-drill-go="#summary-beta">${icon("sparkles")}Сводные города</button>
  </div>`;
}
