// When a city that has begun its day falls silent, somebody should look whether its checks still arrive.
import { cityHour } from "../../lib/domain/dates";
import type { DueWork } from "../ground/due-work";
import { notify } from "../ground/notifications";
import { citiesInUse, isManagement } from "../ground/rights";
import type { City } from "../ground/world";
import { businessDate, momentOn, peekDay } from "../workday/days";
import { activeChecks } from "../workday/records";
import { opsSettingsOf } from "./ops-settings";

/**
 * Undefined means there is no silence to measure: the running day is closed, or has no active
 * checks yet. The latest moment is taken by value, as nothing here relies on the order of the
 * checks.
 */
function lastCheckAt(city: City): number | undefined {
  const date = businessDate(city);
  const day = peekDay(city, date);
  if (day.closedWith) return undefined;
  const moments = activeChecks(day).map(({ storedAt, time }) => storedAt ?? momentOn(city, date, time));
  return moments.length ? Math.max(...moments) : undefined;
}

export const checkSilence: DueWork = {
  name: "silence of checks",
  everyMs: 60_000,
  // A silence is told of in the run whose span from `since` to now contains its due moment. With a
  // last check at 19:10 and a limit of 60 minutes, that is the run which passes 20:10.
  run(author, since) {
    const { world } = author;
    const { checksSilenceMin, checksSilenceFrom, checksSilenceTill } = opsSettingsOf(world);
    // The hour is the city's own. The start is included and the end is not, so 20 to 24 covers
    // 20:00 to 23:59.
    const isWatched = (city: City, moment: number) => {
      const hour = cityHour(city.timezone, new Date(moment));
      return checksSilenceFrom <= hour && hour < checksSilenceTill;
    };
    for (const city of citiesInUse(world)) {
      const last = lastCheckAt(city);
      const due = (last ?? 0) + checksSilenceMin * 60_000;
      const fellDue = due > since && isWatched(city, due);
      // A silence from before the watched hours is told of as they begin.
      const watchBegins = !isWatched(city, since) && isWatched(city, world.now());
      // `last` has to be tested here, because without a check `due` was reckoned from zero and
      // means nothing. The key below holds the moment of the last check, so a new check followed
      // by a new silence gets a key of its own.
      if (!last || due > world.now() || !(fellDue || watchBegins)) continue;
      notify(author, {
        kind: "check_alert",
        template: "check_silence",
        values: { minutes: checksSilenceMin },
        city,
        route: "today",
        audience: isManagement,
        key: `silence:${city.code}:${last}`,
      });
    }
  },
};
