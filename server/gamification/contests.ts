// The week's battle of two cities, and a city's best people of the past months.

import type { BattleSide, GameCityBattle, HallOfFameMonth } from "../../contracts/game";
import { addMonthsIso, mondayOf, monthLabelRu, payrollRange } from "../../lib/domain/calendar";
import { formatAmount, sumOf } from "../../lib/domain/money";
import { WEEK_MS } from "../../lib/durations";
import { citiesInUse } from "../ground/rights";
import type { City } from "../ground/world";
import { type PersonSums, sumsByPerson } from "../pay/people";
import { workBetween } from "../summary/periods";
import { businessDate } from "../workday/days";
import { bestDayOf } from "./honours";

const MONTHS_OF_FAME = 3;

/** A round robin among the cities of one currency, so that each is its rival's rival. An odd one out rests. */
function rivalOf(city: City, monday: string): City | undefined {
  const field = citiesInUse(city.world).filter(({ currencyCode }) => currencyCode === city.currencyCode);
  const place = field.indexOf(city);
  // Two rivals' places add up to the week's number modulo the field. With four cities and
  // remainder 1, places 0 and 1 meet, and so do 2 and 3. The quotient goes up by one from each
  // Monday to the next, which changes the pairs.
  const drawn = field[(Math.floor(Date.parse(monday) / WEEK_MS) - place) % field.length];
  if (drawn !== city) return drawn;
  // A city drawn against itself rests in an odd field. In an even one two cities draw themselves,
  // half the field apart, so they meet: with remainder 2 of four, places 1 and 3.
  return field.length % 2 ? undefined : field[(place + field.length / 2) % field.length];
}

function sideOf(city: City, monday: string): BattleSide {
  // Runs only up to the city's own business date, so the sums are those of the week so far.
  const days = workBetween(city, { from: monday, to: businessDate(city) }).map(({ ofShifts }) => ofShifts);
  const { code, title } = city;
  return { code, title, sum: sumOf(days, ({ baseSum }) => baseSum), exits: sumOf(days, ({ exits }) => exits) };
}

export function cityBattleOf(city: City): GameCityBattle | undefined {
  const monday = mondayOf(businessDate(city));
  const other = rivalOf(city, monday);
  if (!other) return undefined;
  const [my, rival] = [sideOf(city, monday), sideOf(other, monday)];
  // The sums are subtracted as they are, which needs the shared currency that rivalOf sees to. On
  // a tie nobody leads.
  return { my, rival, diff: my.sum - rival.sum, leading: my.sum > rival.sum };
}

/**
 * `of` both ranks the people and gives the value shown.
 */
const CATEGORIES: readonly { emoji: string; cat: string; isMoney: boolean; of(person: PersonSums): number }[] = [
  { emoji: "👑", cat: "Сбор месяца", isMoney: true, of: ({ revenue }) => revenue },
  { emoji: "⚡", cat: "Лучшая смена", isMoney: true, of: bestDayOf },
  { emoji: "🧾", cat: "Больше всех чеков", isMoney: false, of: ({ checkCount }) => checkCount },
];

/** The latest month first. */
export function fameOf(city: City): HallOfFameMonth[] {
  return Array.from({ length: MONTHS_OF_FAME }, (_unused, back) => {
    // Starts from the month before the current business month: in May the three are April, March
    // and February.
    const month = addMonthsIso(businessDate(city).slice(0, 7), -1 - back);
    const people = sumsByPerson(city, payrollRange(month, "month")).filter(({ name }) => name);
    const winners = CATEGORIES.flatMap(({ emoji, cat, isMoney, of }) => {
      // The filter makes a new array, so sorting it leaves `people` as it was for the next
      // category. On a tie the person listed first wins.
      const [best] = people.filter((person) => of(person) > 0).sort((one, other) => of(other) - of(one));
      // A category in which nobody has more than zero is left out, so a month may have no winners.
      if (!best) return [];
      const value = isMoney ? formatAmount(of(best), city.currencyCode, city.locale) : String(of(best));
      return { emoji, cat, name: best.name, cityTitle: city.title, value };
    });
    return { month, label: monthLabelRu(month), winners };
  });
}
