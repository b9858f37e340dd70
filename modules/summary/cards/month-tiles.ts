/** The strip of the month's figures above the day cards. */
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { REFERRAL_PERCENT } from "../../../lib/domain/salary";
import { meterHtml, type Tile, tileHtml } from "../../../lib/screen/look/figures";
import { toneClass } from "../../../lib/screen/look/tone";
import { money } from "../../../lib/screen/rail-figures";
import { pluralize } from "../../../lib/text";
import type { Day, Figures, Month } from "../month/model";
import { fulfilmentHue, percentText, wholePercent } from "../percent";
import { paceTone } from "../rail/progress-cards";
import { averageText } from "../rail/tiles";
import type { MonthTarget } from "../targets";

interface SummaryStripData extends Figures {
  /** 0: none is set. */
  goal: number;
  projected: number;
  /** How much of the month has passed. Only while it runs. */
  pacePct: number | undefined;
  /** By how many points of per cent the finished days are ahead of their even part of the goal. */
  aheadPoints: number | undefined;
  activeDays: number;
  avgDay: string;
  regionalDirectorEnabled: boolean;
  /** Nothing while the marks are unread. */
  unsent: Day[] | undefined;
}

/**
 * Joins the month's totals with the target and with what the caller knows of the unsent days.
 * Without a target the goal and the projection are both 0, which the tiles read as not set.
 */
export function stripDataOf(
  month: Month,
  target: MonthTarget | undefined,
  known: Pick<SummaryStripData, "regionalDirectorEnabled" | "unsent">,
): SummaryStripData {
  const { days, totals, todayDate, activeDayCount } = month;
  // Dates are compared as text, which works because they are written year first. Today is left
  // out, since its takings are still growing.
  const [goal, finished] = [target?.target ?? 0, days.filter(({ date }) => date < todayDate)];
  // An empty `todayDate` does not start with the month, so such a month counts as not running and
  // gets neither pace nor lead.
  const [isRunning, takings] = [todayDate.startsWith(month.month), sumOf(finished, ({ sum }) => sum)];
  // With 9 of 30 days finished the even part is 30. If those days brought 45,000 of a goal of
  // 100,000, that is 45 per cent, and the month is 15 points ahead.
  const evenPart = wholePercent(finished.length, days.length);
  // The pace counts today, unlike the finished days: on the 9th `slice(8)` gives "09", so 9 of 30
  // days make 30 per cent. On the first day of a month nothing is finished and the lead stays
  // undefined, although the pace is there.
  return {
    ...totals.total,
    ...known,
    goal,
    projected: target?.projected ?? 0,
    pacePct: isRunning ? wholePercent(Number(todayDate.slice(8)), days.length) : undefined,
    aheadPoints: isRunning && finished.length ? wholePercent(takings, goal) - evenPart : undefined,
    activeDays: activeDayCount,
    avgDay: averageText(month),
  };
}

/**
 * Callers write `condition && text`; the false ones are dropped here, so no separator is left for
 * a missing part.
 */
function noteOf(...parts: (string | false)[]): Html {
  return dotted(parts.filter(Boolean));
}

/**
 * Zero points count as being ahead. The arrow carries the sign, so the number is turned positive:
 * -4 is shown as "▼ 4".
 */
function paceHtml(points: number): Html {
  const text = points >= 0 ? `▲ ${points} п.п. опережаем` : `▼ ${-points} п.п. отстаём`;
  return html`<span class="chip ${toneClass(points >= 0 ? "good" : "warn")}" title="Сравнение с ровным темпом к цели на сегодняшнее число">${text}</span>`;
}

function heroTile(data: SummaryStripData): Partial<Tile> {
  const { sum, baseSum, addonSales, goal, projected, pacePct, aheadPoints, activeDays } = data;
  // Without a goal the last part says so next to a projection, or gives the active days when there
  // is no projection either.
  const note = noteOf(
    `обычный сбор ${money(baseSum)}`,
    addonSales !== 0 && `допродажи ${money(addonSales)}`,
    goal > 0 && `цель ${money(goal)}`,
    projected !== 0 && `прогноз ${money(projected)}`,
    goal <= 0 && (projected !== 0 ? "цель не задана" : `активных дней ${activeDays}`),
  );
  // Leaves before any percentage of the goal is used: with a goal of 0 neither the meter nor the
  // lead in points would mean anything.
  if (goal <= 0) return { size: "hero", figure: money(sum), note };
  // One percentage serves the change text, the meter and the colour of a month that is not
  // running: 45,000 of 60,000 gives 75 in all three.
  const goalPct = wholePercent(sum, goal);
  // While the month runs it is judged as on the target's card: by where its pace leads.
  const tone = pacePct === undefined ? fulfilmentHue(goalPct) : paceTone({ target: goal, projected });
  // The chip hangs on `aheadPoints` being defined and not on its truth, because 0 points is a
  // result worth showing.
  return {
    size: "hero",
    figure: money(sum),
    change: html`<span class="change ${toneClass(tone)}">${goalPct}%</span>${aheadPoints !== undefined && paceHtml(aheadPoints)}`,
    body: meterHtml({ value: goalPct, of: 100, tone, mark: pacePct, markHint: "Где должны быть сегодня" }),
    note,
  };
}

/**
 * A percentage needs both numbers above zero. A share of 3,000 from a net of 60,000 is noted as 5
 * per cent; with a net of zero or a loss the plain wording stands instead.
 */
function shareTile(share: number, net: number, otherwise: string): Partial<Tile> {
  return { figure: money(share), note: net > 0 && share > 0 ? `${percentText(share, net)}% чистой` : otherwise };
}

/**
 * Tells three states apart: marks not read yet, everything sent, and days still to be marked.
 */
function transferNote({ unsent, penalty }: SummaryStripData): Html | string {
  // Catches the unread marks alone, as an empty array is truthy. Treating the two alike would
  // announce money as sent before that is known.
  if (!unsent) return "—";
  if (unsent.length === 0) return noteOf("в кассу компании", penalty !== 0 && `штраф ${money(penalty)}`);
  const days = `⚠ не отмечено ${unsent.length} ${pluralize(unsent.length, "день", "дня", "дней")}`;
  // Two unsent days of 5,000 and 7,000 give a warning with 2 days and 12,000. The penalty stands
  // outside the coloured span, so it does not look like part of the warning.
  return html`<span class="tone-warn">${noteOf(days, money(sumOf(unsent, (day) => day.transfer)))}</span>${penalty !== 0 && html` · <span>штраф ${money(penalty)}</span>`}`;
}

interface MonthTile extends Pick<Tile, "icon" | "tone"> {
  key: string;
  title: string;
  off?: boolean;
  /** False leaves the tile out. */
  content(data: SummaryStripData): Partial<Tile> | false;
}

/**
 * The order here is the order in which the blocks are handed to the strip.
 */
const MONTH_TILES: readonly MonthTile[] = [
  { key: "hero", title: "Оборот за месяц", icon: "banknote", tone: "info", content: heroTile },
  {
    key: "net",
    title: "Чистыми",
    icon: "wallet",
    tone: "good",
    // The percentage is of the turnover, so it gives way to a plain wording when there was none.
    content: ({ net, sum }) => ({
      figure: money(net),
      note: sum > 0 ? `${percentText(net, sum)}% от оборота` : "после ЗП и расходов",
    }),
  },
  {
    key: "salary",
    title: "ЗП фотографов",
    icon: "users",
    tone: "warn",
    // Adds up three payments: 50,000 for photographers, 2,000 for trainees and 1,000 for referrals
    // show as 53,000. The note splits the photographers' part into ordinary and add-on pay and
    // names the other parts when they are not zero.
    content: ({ photoSalary, basePhotoSalary, addonSalary, traineeSalary, referralBonus }) => ({
      figure: money(photoSalary + traineeSalary + referralBonus),
      note: noteOf(
        `обычная ${money(basePhotoSalary)}`,
        addonSalary !== 0 && `с допродаж ${money(addonSalary)}`,
        traineeSalary !== 0 && `стаж. ${money(traineeSalary)}`,
        referralBonus !== 0 && `агронабор ${money(referralBonus)}`,
      ),
    }),
  },
  {
    key: "referral",
    title: "Агрессивный набор",
    icon: "user-round-plus",
    tone: "warn",
    off: true,
    // The same bonus is already inside the salary tile, so the two figures must not be added
    // together.
    content: ({ referralBonus }) => ({
      figure: money(referralBonus),
      note: `${REFERRAL_PERCENT} за приведённых на ПД`,
    }),
  },
  {
    key: "addons",
    title: "Допродажи",
    icon: "package-plus",
    tone: "good",
    content: ({ addonSales, addonSalary, addonCompany }) => ({
      figure: money(addonSales),
      note: noteOf(`фотографам ${money(addonSalary)}`, `компании ${money(addonCompany)}`),
    }),
  },
  {
    key: "expense",
    title: "Расходы",
    icon: "trending-down",
    tone: "bad",
    // Advertising is held apart from the other expenses and joined here: 3,000 and 2,000 show as
    // 5,000, with the 2,000 named in the note.
    content: ({ expense, adExpense }) => ({
      figure: money(expense + adExpense),
      note: adExpense !== 0 ? `из них Ад ${money(adExpense)}` : "обычные + Ад",
    }),
  },
  {
    key: "admin",
    title: "ЗП админ-состава",
    icon: "user-check",
    tone: "violet",
    // Checks the net alone, so a share of zero still gets its percentage, which `shareTile` would
    // replace with the wording.
    content: ({ adminShare, net }) => ({
      figure: money(adminShare),
      note: net > 0 ? `${percentText(adminShare, net)}% чистой` : "доля админов",
    }),
  },
  {
    key: "regional",
    title: "ЗП регионала",
    icon: "split",
    tone: "violet",
    content: ({ regional, net }) => shareTile(regional, net, "доля регионала"),
  },
  {
    key: "regionalDirector",
    title: "ЗП рег директора",
    icon: "badge-percent",
    tone: "violet",
    // A false flag becomes the result itself and leaves the tile out.
    content: (data) =>
      data.regionalDirectorEnabled && shareTile(data.regionalDirectorShare, data.net, "доля рег директора"),
  },
  {
    key: "transfer",
    title: "Отправка",
    icon: "send",
    tone: "teal",
    content: (data) => ({ figure: money(data.transfer), note: transferNote(data) }),
  },
  {
    key: "exits",
    title: "Выходов",
    icon: "user-check",
    off: true,
    content: ({ exits, activeDays }) => ({ figure: formatNumber(exits), note: `активных дней ${activeDays}` }),
  },
  {
    key: "avg",
    title: "Оборот в день",
    icon: "calendar",
    tone: "info",
    off: true,
    // The average arrives as finished text, so it does not go through `money`.
    content: ({ avgDay }) => ({ figure: avgDay, note: "по завершённым дням" }),
  },
  {
    key: "bonus",
    title: "Бонусы",
    icon: "gift",
    tone: "warn",
    off: true,
    content: ({ bonus }) => ({ figure: money(bonus), note: "за месяц" }),
  },
];

/**
 * The blocks are built once, while `content` runs at each render, so a tile can come and go with
 * the city.
 */
export const SUMB_STRIP_BLOCKS = MONTH_TILES.map(
  ({ key, title, off, icon, tone, content }): RailBlock<SummaryStripData | undefined> => ({
    key,
    title,
    off,
    // Without data, as when the cards are hidden, the block renders empty.
    render(data) {
      const tile = data && content(data);
      // The content is spread last, so a field it returns wins over the tile's own icon or tone.
      return tile ? tileHtml({ caption: title, icon, tone, ...tile }) : html``;
    },
  }),
);
