/*
 * Draws the side-rail blocks of the goals screen from the same `GoalsView` as its main panels.
 * `GOALS_BLOCKS` names the blocks, and the screen registers it together with its `view` function.
 * The renderers are pure: they derive counts, remainders and rankings from the view and leave it
 * unchanged. Where there is nothing to count, the people's, bonus and rules blocks turn into an
 * empty block with a short explanation.
 */
import type { GoalProgress } from "../../../contracts/goals";
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { html, typed } from "../../../lib/dom/html";
import { formatNumber } from "../../../lib/domain/money";
import { factsHtml } from "../../../lib/screen/look/figures";
import { blockHead, emptyBlock, listBlock, type Row } from "../../../lib/screen/rail-blocks";
import { fmtPct } from "../../../lib/text";
import type { GoalsView } from "./month";
import { goalsBar } from "./progress";

/**
 * The cap on people shown, shared by the bonus list and the ranking.
 */
const LISTED = 5;

const reachedText = ({ target, pct, hit }: GoalProgress) => `${target ? fmtPct(pct) : "—"}${hit ? " ✓" : ""}`;
/**
 * Looks at the sbor target alone: somebody with a plan just for exits counts as having no goal in
 * the blocks built on this.
 */
const withGoal = ({ employees }: GoalsView) => employees.filter(({ sbor }) => sbor.target > 0);

/**
 * The formatter is passed in because the two city goals differ in it: money for one, a plain count
 * for the other. A goal that has been passed shows 0 remaining, not a negative figure.
 */
function cityGoalBlock(eyebrow: string, goal: GoalProgress, figure: (value: number) => string): Html {
  return html`${blockHead(eyebrow, figure(goal.actual))}${goalsBar(goal)}${factsHtml([
    ["Цель", figure(goal.target)],
    ["Выполнение", reachedText(goal)],
    ["Осталось", figure(Math.max(0, goal.target - goal.actual))],
  ])}`;
}

const goalsBlockSbor = ({ city, money }: GoalsView) => cityGoalBlock("Цель сбора", city.sbor, money);
const goalsBlockExits = ({ city }: GoalsView) => cityGoalBlock("Цель выходов", city.exits, formatNumber);

/**
 * With 10 people, 6 with a target and 4 of them there, the heading is "4 / 6" and the rows are 4
 * reached, 2 behind and 4 without a goal. The rows add up to the number of people.
 */
function goalsBlockHit(view: GoalsView): Html {
  const aiming = withGoal(view).length;
  const reached = withGoal(view).filter(({ sbor }) => sbor.hit).length;
  if (!aiming) return emptyBlock("Достигли цели", "Цели не заданы");
  return listBlock("Достигли цели · сбор", `${reached} / ${aiming}`, [
    ["Достигли", reached],
    ["Отстают", aiming - reached],
    ["Без цели", view.employees.length - aiming],
  ]);
}

/**
 * The heading is the total as sent by the server, while the rows may show fewer people than it
 * covers.
 */
function goalsBlockBonus({ earned: { employees, cityBonus, total }, money }: GoalsView): Html {
  if (!total) return emptyBlock("Заработанный бонус", "Бонус не начислен");
  // `toSorted` works on a copy, so the view's order of employees, which the main panel draws from,
  // stays put.
  const largest = employees.toSorted((one, other) => other.bonus - one.bonus).slice(0, LISTED);
  const rows = largest.map(({ name, bonus }): Row => [typed(name), money(bonus)]);
  // The city's row goes on top of the cap: five people and the city make six rows.
  return listBlock("Заработанный бонус", money(total), cityBonus ? [["Весь город", money(cityBonus)], ...rows] : rows);
}

/**
 * City and person rows split the enabled rules, not the full set. Of 5 rules with 4 enabled and 1
 * of those for the city, the rows read 4, 1, 1 and 3.
 */
function goalsBlockRules({ rules }: GoalsView): Html {
  if (!rules.length) return emptyBlock("Бонус-правила", "Правил нет — авто-бонус выключен");
  const enabled = rules.filter((rule) => rule.enabled);
  const forCity = enabled.filter(({ scope }) => scope === "city").length;
  return listBlock("Бонус-правила", `${enabled.length} / ${rules.length}`, [
    ["Включено", enabled.length],
    ["Выключено", rules.length - enabled.length],
    ["На город", forCity],
    ["На сотрудника", enabled.length - forCity],
  ]);
}

function goalsBlockTop(view: GoalsView): Html {
  // Sorting in place is harmless to the view here, because `withGoal` filters into a new array.
  // People with equal percentages keep their original order.
  const best = withGoal(view)
    .sort((one, other) => other.sbor.pct - one.sbor.pct)
    .slice(0, LISTED);
  // `place` counts from 0 after sorting and cutting, so adding one numbers the list from 1.
  const rows = best.map(({ name, sbor }, place): Row => [typed(`${place + 1}. ${name}`), reachedText(sbor)]);
  return rows.length ? listBlock("Топ выполнения · сбор", undefined, rows) : emptyBlock("Топ выполнения", "Нет целей");
}

/**
 * Typed by the view, so a renderer that needs something `GoalsView` lacks fails to compile.
 */
export const GOALS_BLOCKS: readonly RailBlock<GoalsView>[] = [
  { key: "sbor", title: "Цель сбора", render: goalsBlockSbor },
  { key: "exits", title: "Цель выходов", render: goalsBlockExits },
  { key: "hit", title: "Достигли цели", render: goalsBlockHit },
  { key: "bonus", title: "Заработанный бонус", render: goalsBlockBonus },
  { key: "rules", title: "Бонус-правила", render: goalsBlockRules },
  { key: "top", title: "Топ выполнения", render: goalsBlockTop },
];
