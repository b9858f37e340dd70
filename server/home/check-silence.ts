// When a city that has begun its day falls silent, somebody should look whether its checks still arrive.
import { cityHour } from "../../lib/domain/dates";
import type { DueWork } from "../ground/due-work";
import { notify } from "../ground/notifications";
import { citiesInUse, isManagement } from "../ground/rights";
import type { City } from "../ground/world";
import { businessDate, momentOn, peekDay } from "../workday/days";
import { activeChecks } from "../workday/records";
import { opsSettingsOf } from "./ops-settings";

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
  run(author, since) {
    const { world } = author;
    const { checksSilenceMin, checksSilenceFrom, checksSilenceTill } = opsSettingsOf(world);
    for (const city of citiesInUse(world)) {
      const last = lastCheckAt(city);
      const due = (last ?? 0) + checksSilenceMin * 60_000;
      const hour = cityHour(city.timezone, new Date(due));
      const isWatched = checksSilenceFrom <= hour && hour < checksSilenceTill;
      if (!last || due <= since || due > world.now() || !isWatched) continue;
      notify(author, {
        kind: "check_alert",
        values: { minutes: checksSilenceMin },
        city,
        route: "today",
        audience: isManagement,
        key: `silence:${city.code}:${last}`,
      });
    }
  },
};
