import { DAY_MS } from "../../lib/durations";
import { decidedDuels, FIRST_ELO, tallyOf } from "../arena/tables";
import type { City } from "../ground/world";
import { type Measure, NEUTRAL } from "./score";

const ELO_PER_POINT = 2;

/** By employee id or city code: the arena's Elo on the date, which fades since the last duel. No stake counts. */
export function battleMeasures(city: City, kind: "photo" | "city", date: string, halfLifeDays: number) {
  const played = decidedDuels(city.world).filter(({ sides }) => sides[0].date <= date);
  const measures = tallyOf(played, kind, city.currencyCode).map(({ side, elo, wins }): [string, Measure] => {
    const idleDays = Math.max(0, (Date.parse(date) - Date.parse(side.date)) / DAY_MS);
    const lead = (elo - FIRST_ELO) * 0.5 ** (idleDays / halfLifeDays);
    return [side.key, { score: NEUTRAL + lead / ELO_PER_POINT, details: { elo: Math.round(FIRST_ELO + lead), wins } }];
  });
  return new Map(measures);
}
