// Everybody's takings of all closed days. Every read of a board wants them, so the history is added up once.
import { wholeHistory } from "../gamification/days";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { personKey } from "../pay/day-people";
import { peopleOn } from "../pay/people";
import { knownDates, openedDay } from "../workday/days";

type Takings = Map<string, number>;

const histories = cityRecords((): { dates: string; takings: Takings } => ({ dates: "", takings: new Map() }));

function withDays(takings: Takings, city: City, dates: readonly string[]): Takings {
  for (const date of dates) {
    for (const row of peopleOn(city, date)) {
      if (row.isClosed) takings.set(personKey(row), (takings.get(personKey(row)) ?? 0) + row.revenue);
    }
  }
  return takings;
}

/** By `personKey`. Only a day that somebody has opened can change, so only those are counted each time. */
export function careerTakings(city: City): Takings {
  const known = knownDates(city, wholeHistory(city));
  const untouched = known.filter((date) => !openedDay(city, date));
  const history = histories(city);
  if (history.dates !== untouched.join()) {
    history.takings = withDays(new Map(), city, untouched);
    history.dates = untouched.join();
  }
  return withDays(
    new Map(history.takings),
    city,
    known.filter((date) => openedDay(city, date)),
  );
}
