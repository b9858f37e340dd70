// What comes to whoever is named for a city's post beside the days from now on: the question before it says so.
import type { AppointmentDue, CityPost } from "../../contracts/director";
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { stakerOn } from "../arena/records";
import { readsDirectorBoard } from "../director/rights";
import { namedCity } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { termsOn } from "../pay/terms";
import { workOn } from "../summary/periods";
import { businessDate, knownDates } from "../workday/days";
import { financeOf } from "../workday/finance";

const POSTS: readonly CityPost[] = ["admin", "regional", "director"];

function hasEarner(city: City, date: string, post: CityPost): boolean {
  const { leader, holders } = termsOn(city, date);
  return Boolean(post === "admin" ? leader : holders?.[post].username);
}

function dueToNext(city: City, post: CityPost): AppointmentDue {
  const today = businessDate(city);
  const shareOn = (date: string) => leaderPay(financeOf(workOn(city, date)), post);
  // Whoever is there now is paid for every day that nobody was named for.
  const waiting = hasEarner(city, today, post)
    ? []
    : knownDates(city, { from: "", to: today })
        .filter((date) => workOn(city, date).isClosed && !hasEarner(city, date, post))
        .map((date) => ({ date, share: shareOn(date) }))
        .filter(({ share }) => share > 0);
  const [first] = waiting;
  const isStaked = post === "admin" && stakerOn(city, today) !== undefined;
  const followsCity = !workOn(city, today).isClosed && !isStaked;
  return {
    ok: true,
    waiting: first && { from: first.date, amountMinor: sumOf(waiting, ({ share }) => share) * 100 },
    today: followsCity && shareOn(today) > 0 ? today : undefined,
  };
}

export const appointmentRoute = read("GET /api/director/appointment", {
  who: readsDirectorBoard,
  find: namedCity,
  reply: ({ input }, { city }) => dueToNext(city, POSTS.find((post) => post === input.post) ?? "admin"),
});
