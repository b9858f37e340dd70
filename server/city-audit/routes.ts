/*
 * Answers the request for the city audit with the cities ranked by risk. The month is derived from
 * the business dates of the audited cities, then the metrics of all of them are gathered before
 * one is scored, since the best takings per hour among them is the yardstick for the rest. The
 * summary is counted from the scored rows, so it agrees with the list it stands above.
 */
import type { CityAuditMetrics, CityManagementAudit } from "../../contracts/city-audit";
import { AUDIT_PRIORITIES, isInNetworkCurrency } from "../../lib/domain/director";
import { readsDirectorBoard } from "../director/rights";
import { citiesInUse, noCity } from "../ground/rights";
import { read } from "../ground/route";
import type { World } from "../ground/world";
import { businessDate } from "../workday/days";
import { metricsOf } from "./metrics";
import { EARLY, judgedEarly, scoreOf } from "./score";

const METHOD =
  "Оценка строится по сменам рублёвых городов. Сбор в час считается по завершённым сменам и сравнивается с лучшим городом сети. Показатель, по которому нет данных, баллов не добавляет.";

/** So many finished days tell how a month goes: each weekday is among them. */
const TELLING_DAYS = 7;

const GAPS: readonly { key: keyof CityAuditMetrics; label: string }[] = [
  { key: "lateClosures", label: "Время закрытия дней не учитывается" },
  { key: "leaderScore", label: "Рейтинга руководителя пока нет" },
  { key: "revenuePerHour", label: "Нет завершённых смен с указанным временем" },
  { key: "matureRetention5Pct", label: "В прошлом месяце не было новичков" },
];

function cityAudit(world: World): CityManagementAudit {
  // Nobody is to be blamed for an archived city's silence.
  const audited = citiesInUse(world).filter(isInNetworkCurrency);
  // The new month begins once it has begun everywhere: until then a western city would be blamed for having no shifts.
  const [asOf = ""] = audited.map(businessDate).sort();
  // Dates sort as text, so 2026-07-01 beside 2026-06-30 gives an asOf of 2026-06-30 and the month
  // 2026-06. Without an audited city both are empty.
  const month = asOf.slice(0, 7);
  const measured = audited.map((city) => ({ city, metrics: metricsOf(city, month) }));
  const isEarly = Number(asOf.slice(8)) <= TELLING_DAYS;
  // The leading 0 stands in when no city has the figure; the efficiency block then compares
  // nothing instead of dividing by it.
  const bestPerHour = Math.max(0, ...measured.map(({ metrics }) => metrics.revenuePerHour ?? 0));
  // Early in the month just the score works on reduced metrics. The gaps and the metrics sent
  // along come from the full ones.
  const cities = measured.map(({ city, metrics }) => ({
    city: city.code,
    title: city.title,
    ...scoreOf(isEarly ? judgedEarly(metrics) : metrics, bestPerHour),
    dataQuality: [
      ...(isEarly ? [{ key: "month", label: EARLY }] : []),
      ...GAPS.filter(({ key }) => metrics[key] === undefined),
    ],
    metrics,
  }));
  cities.sort((first, second) => second.riskScore - first.riskScore);
  const countOf = (...keys: string[]) => cities.filter(({ priority }) => keys.includes(priority.key)).length;
  const summary = {
    ...Object.fromEntries(AUDIT_PRIORITIES.map(({ key }) => [key, countOf(key)])),
    cities: cities.length,
    urgent: countOf("critical", "high"),
    missingLeaders: cities.filter(({ metrics }) => !metrics.leaderName).length,
  };
  return { ok: true, month, asOf, summary, cities, method: { note: METHOD } };
}

export const routes = [
  read("GET /api/dir/city-audit", { who: readsDirectorBoard, find: noCity, reply: ({ world }) => cityAudit(world) }),
];
