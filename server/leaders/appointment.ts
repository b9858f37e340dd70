// What comes to whoever is named for a city's post beside the days from now on: the question before it says so.
import type { AppointmentDue, CityPost } from "../../contracts/director";
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { hasChangedToday } from "../cities/handovers";
import { presentTerms } from "../cities/shares";
import { readsDirectorBoard } from "../director/rights";
import { namedCity } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { termsOn } from "../pay/terms";
import { workOn } from "../summary/periods";
import { businessDate, knownDates } from "../workday/days";
import { financeOf } from "../workday/finance";
import { markOn } from "./salary";

const POSTS: readonly CityPost[] = ["admin", "regional", "director"];

/** Whether the day stays with somebody, whoever is named now. Whoever was named today has not ended any day yet. */
function hasEarner(city: City, date: string, post: CityPost): boolean {
  const isOver = date < businessDate(city) && !hasChangedToday(city);
  const { leader, holders } = termsOn(city, date, isOver ? presentTerms(city) : {});
  if (post === "admin") return Boolean(leader ?? markOn(city, date));
  return Boolean(holders?.[post].username);
}

function dueToNext(city: City, post: CityPost): AppointmentDue {
  const today = businessDate(city);
  const free = knownDates(city, { from: "", to: today })
    .filter((date) => !hasEarner(city, date, post))
    .map((date) => ({ date, work: workOn(city, date) }))
    .map(({ date, work }) => ({ date, isClosed: work.isClosed, share: leaderPay(financeOf(work), post) }))
    .filter(({ share }) => share > 0);
  const waiting = free.filter(({ isClosed }) => isClosed);
  const [first] = waiting;
  return {
    ok: true,
    waiting: first && { from: first.date, amountMinor: sumOf(waiting, ({ share }) => share) * 100 },
    today: free.find(({ date, isClosed }) => date === today && !isClosed)?.date,
  };
}

export const appointmentRoute = read("GET /api/director/appointment", {
  who: readsDirectorBoard,
  find: namedCity,
  reply: ({ input }, { city }) => dueToNext(city, POSTS.find((post) => post === input.post) ?? "admin"),
});
