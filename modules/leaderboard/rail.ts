// The blocks beside the classic table.
import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import { html, typed } from "../../lib/dom/html";
import { GAMIF_PERIOD_LABEL } from "../../lib/domain/game-periods";
import { shownBadges } from "../../lib/screen/game/badges";
import { emptyBlock, listBlock, noteBlock, type Row } from "../../lib/screen/rail-blocks";
import { grouped, mean, ranking, ratio, sum } from "../../lib/screen/rail-figures";
import { fmtPct } from "../../lib/text";
import { photographersText, type View } from "./pieces";

export interface RailView extends View {
  /** The filter's; empty for all cities. */
  city: string;
}

function withPeriod(eyebrow: string, { reply }: View): string {
  // A period without a label is filtered out together with its separator, leaving the bare
  // eyebrow.
  return [eyebrow, GAMIF_PERIOD_LABEL[reply.period]].filter(Boolean).join(" · ");
}

function windowText({ from, to }: { from: string; to: string }): string {
  // Works on the text alone, turning YYYY-MM-DD into DD.MM.YYYY. No Date is made, so no time zone
  // can shift the day, but a value with a time part would come out garbled.
  const date = (iso: string) => iso.split("-").reverse().join(".");
  // One missing end is enough for the dash; a half-open window is never written.
  return from && to ? `${date(from)}–${date(to)}` : "—";
}

function lbBlockLeader(view: RailView): Html {
  const { reply, money, cityTitle } = view;
  // The rows are taken in the reply's own order, and the chosen metric plays no part in the rail.
  // A lone row still makes a block, with a dash for the lead.
  const [first, second] = reply.rows;
  if (!first) return emptyBlock("Лидер");
  return listBlock(withPeriod("Лидер", view), money(first.revenue), [
    ["Фотограф", typed(first.employee || "—")],
    ["Город", typed(cityTitle(first.city))],
    ["Выходы", first.exits],
    ["Сбор/выход", money(first.avgPerExit)],
    ["Отрыв от 2-го", second ? money(first.revenue - second.revenue) : "—"],
  ]);
}

function lbBlockLevels({ reply: { rows } }: RailView): Html {
  if (!rows.length) return emptyBlock("По уровням");
  // The map is keyed by level number, so many rows of one level make one line; if their titles
  // differ, the last one wins. The highest level comes first.
  const titles = [...new Map(rows.map(({ level }) => [level.level, level.title]))].sort(
    ([one], [other]) => other - one,
  );
  // People are counted by level number and not by title, in step with the key of the map above.
  const lines = titles.map(
    ([number, title]): Row => [
      html`<span>${`Ур.${number}`}</span> · <span>${title}</span>`,
      photographersText(rows.filter(({ level }) => level.level === number).length),
    ],
  );
  return listBlock("По уровням / лигам", lines.length, lines);
}

function lbBlockStreak({ reply: { rows, thresholds } }: RailView): Html {
  // The copy matters: sorting the reply's own rows would change who comes first for the leader
  // block and for others that read them. The sort is stable, so of equal streaks the earlier row
  // wins.
  const [best] = [...rows].sort((one, other) => other.streak.longest - one.streak.longest);
  if (!best) return emptyBlock("Лучшая серия");
  const days = (count: number) => `${count} дн.`;
  const lines: Row[] = [
    ["Фотограф", typed(best.employee || "—")],
    ["Период", windowText(best.streak)],
    ["Активных дней", best.activeDays],
    ["Текущая серия", days(best.streak.current)],
  ];
  // The headline is the longest streak, while the lines below give the current one, so the two may
  // well differ.
  const headline = html`🔥 <span>${days(best.streak.longest)}</span>`;
  return listBlock("Лучшая серия", headline, lines, `Марафонец от ${thresholds.marathonDays} дней подряд`);
}

function lbBlockAch({ reply: { rows } }: RailView): Html {
  const earned = rows.flatMap(({ badges }) => shownBadges(badges)).filter(({ unlocked }) => unlocked);
  if (!earned.length) return emptyBlock("Достижения", "Пока без бейджей");
  // The list holds one code for each badge somebody has earned, so a code's count is the number of
  // times it was earned. The title comes from the first badge with that code, or else the code
  // stands in for it.
  const lines = ranking(earned.map(({ code }) => code)).map(
    ([code, count]): Row => [earned.find((badge) => badge.code === code)?.title || code, count],
  );
  // The headline adds up the badge counts from the reply, whereas the lines count unlocked badges
  // that may be shown, so the lines need not add up to it.
  return listBlock("Достижения", sum(rows.map(({ badgeCount }) => badgeCount)), lines);
}

function lbBlockAvgMed({ reply: { rows, totals }, money }: RailView): Html {
  // Leaving out zeros also keeps the median above zero, which the division for the skew below
  // relies on.
  const takings = rows.map(({ revenue }) => revenue).filter((amount) => amount > 0);
  if (!takings.length) return emptyBlock("Распределение сбора");
  takings.sort((one, other) => one - other);
  // For an even count the middle falls between two amounts and both are averaged. With 100, 200,
  // 400 and 900 it is 1.5, the slice takes 200 and 400, and the median is 300. With three amounts
  // it is 1 and the slice holds just that one.
  const middle = (takings.length - 1) / 2;
  const [average, median] = [mean(takings), mean(takings.slice(Math.floor(middle), Math.ceil(middle) + 1))];
  return listBlock("Распределение сбора", money(median), [
    ["Средний сбор", money(average)],
    ["Медиана", money(median)],
    ["Перекос (ср/мед)", fmtPct(Math.round((average / median - 1) * 100))],
    ["Сбор/выход", money(ratio(totals.revenue, totals.exits))],
  ]);
}

function lbBlockDyn(view: RailView): Html {
  const { reply, money, city } = view;
  const { revenue, employees, exits, payout } = reply.totals;
  const totals = listBlock(withPeriod("Итого", view), money(revenue), [
    ["Фотографов", photographersText(employees)],
    ["Выходы всего", grouped(exits)],
    ["Выплата", money(payout)],
    ["Окно", windowText(reply)],
  ]);
  // The note's key holds the period and the city, so each pair keeps its own note. Changing the
  // form of the key would part existing notes from their blocks.
  return html`${totals}${noteBlock(`tq:lbnote:${reply.period}:${city || "all"}`, "Заметка по периоду…")}`;
}

export const LEADERBOARD_BLOCKS = [
  { key: "leader", title: "Лидер", render: lbBlockLeader },
  { key: "levels", title: "По уровням / лигам", render: lbBlockLevels },
  { key: "streak", title: "Лучшая серия", render: lbBlockStreak },
  { key: "achievements", title: "Достижения", render: lbBlockAch },
  { key: "spread", title: "Распределение сбора", render: lbBlockAvgMed },
  { key: "totals", title: "Итого", render: lbBlockDyn },
].map(
  ({ render, ...block }): RailBlock<RailView | undefined> => ({
    ...block,
    // The rail can ask for a block before any reply has come. The check sits here once, so the
    // render functions above may count on a view.
    render: (view) => (view ? render(view) : html``),
  }),
);
