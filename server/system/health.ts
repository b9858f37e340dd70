// What the owner is told of the system. Only what this server can see for itself has a row: it runs no bots and makes
// no backups, and nothing is called healthy unseen.
import type {
  CityReadiness,
  HealthState,
  RecentCheck,
  SystemHealth,
  SystemHealthComponent,
} from "../../contracts/system-health";
import { checkIncidentGroup } from "../../lib/domain/check-delivery";
import { checkSourceMeta } from "../../lib/domain/checks";
import { addDaysIso } from "../../lib/domain/dates";
import { provisioningOf } from "../cities/provisioning";
import type { Call } from "../ground/call";
import { visibleCities } from "../ground/rights";
import { type City, timestamp } from "../ground/world";
import { undecidedChecks } from "../workday/check-guard";
import { businessDate, momentOn, peekDay } from "../workday/days";
import { unresolvedDeliveries } from "../workday/delivery-inbox";
import { activeChecks } from "../workday/records";

/**
 * Used twice: as the limit for the seeded checks of one city's day, and for the finished list.
 */
const SHOWN_CHECKS = 8;
const DAYS_TO_SEARCH = 7;

/**
 * "ok" is left out on purpose of the search: it is what `worstOf` falls back to when none of these
 * is found, an empty list included.
 */
const WORST_FIRST: readonly HealthState[] = ["error", "degraded", "running"];

const worstOf = (parts: readonly { state: HealthState }[]) =>
  WORST_FIRST.find((state) => parts.some((part) => part.state === state)) ?? "ok";

/** A domain that does not answer is one red row, and the others still tell theirs. */
function probe<Seen>(
  { failed, ...named }: Pick<SystemHealthComponent, "id" | "title"> & { failed: [detail: string, reasonCode: string] },
  nothing: Seen,
  look: () => { seen: Seen } & Omit<SystemHealthComponent, "id" | "title">,
): { seen: Seen; component: SystemHealthComponent } {
  // `look` runs inside the `try`, so whatever it throws stays within its own row. A new row has to
  // do its reading in there as well.
  try {
    const { seen, ...found } = look();
    return { seen, component: { ...named, ...found } };
  } catch (error) {
    console.error(`server: the health of "${named.id}" cannot be read`, error);
    const [detail, reasonCode] = failed;
    // The caller still gets a value of the usual shape, `nothing`, and can build the rest of the
    // answer without asking whether the probe failed.
    return { seen: nothing, component: { ...named, detail, reasonCode, state: "error" } };
  }
}

/** Of the hundreds that a seeded day brings, in the order of their times, only the last are worth a slow conversion. */
function lastChecksOn(city: City, date: string): RecentCheck[] {
  const checks = activeChecks(peekDay(city, date));
  // A check without `storedAt` has only a time of day, and its moment has to be worked out.
  // Cutting to the last eight first keeps that work small, and loses nothing as long as these
  // checks stand in the order of their times.
  const latest = checks.filter(({ storedAt }) => !storedAt).slice(-SHOWN_CHECKS);
  // Checks with `storedAt` are all kept, since their place in the list says nothing about when
  // they came. The result is therefore not in order, and `latestChecks` sorts it.
  return [...checks.filter(({ storedAt }) => storedAt), ...latest].map((check) => ({
    id: check.id,
    city: city.code,
    employee_name: check.employeeName,
    source: check.source,
    sourceLabel: checkSourceMeta(check.source).title,
    amount: check.amount,
    at: timestamp(check.storedAt ?? momentOn(city, date, check.time)),
    businessDate: date,
  }));
}

function latestChecks(cities: readonly City[]): RecentCheck[] {
  const found: RecentCheck[] = [];
  // Goes back a day at a time and stops once eight are found, or after seven days. A day is always
  // finished for all the cities before the count is looked at, or a later city's newer check could
  // be missed. With 5 checks today and 6 yesterday, 11 are sorted and 8 shown.
  for (let back = 0; back < DAYS_TO_SEARCH && found.length < SHOWN_CHECKS; back++) {
    // Each city counts back from its own business date, which need not be the same in all of them.
    found.push(...cities.flatMap((city) => lastChecksOn(city, addDaysIso(businessDate(city), -back))));
  }
  // Comparing the times as text puts the newest first, because the timestamps share one format and
  // one zone.
  return found.sort((one, other) => other.at.localeCompare(one.at)).slice(0, SHOWN_CHECKS);
}

/** The same events in the same groups as on the workdays' attention boards. */
function deliveryCounts(cities: readonly City[]) {
  const deliveries = cities.flatMap(unresolvedDeliveries);
  const stuck = deliveries.filter((delivery) => checkIncidentGroup(delivery) === "attention");
  // Checks held by the guard are no deliveries, but they wait for a person too and so count as
  // attention.
  const held = cities.flatMap(undecidedChecks).filter((event) => checkIncidentGroup(event) === "attention").length;
  const withStatus = (wanted: string) => stuck.filter(({ status }) => status === wanted).length;
  const [paused, conflict] = [withStatus("paused"), withStatus("conflict")];
  // The remainder goes to `quarantine`, so the three parts add up to `attention`. With 5 stuck
  // deliveries, 2 of them paused and 1 in conflict, and 3 held checks, attention is 8 and
  // quarantine 5.
  const attention = stuck.length + held;
  const retrying = deliveries.filter((delivery) => checkIncidentGroup(delivery) === "waiting").length;
  return {
    queue: { attention, retrying, total: attention + retrying },
    parts: { paused, conflict, quarantine: attention - paused - conflict },
  };
}

function readinessOf(city: City): CityReadiness {
  const { provision, automation } = provisioningOf(city);
  const { stages } = automation;
  // Readiness is asked first, so a city that is ready is "ok" whatever its status says. One that
  // is neither ready nor paused counts as still being connected.
  const state = provision.ready ? "ok" : provision.status === "paused" ? "degraded" : "running";
  return {
    code: city.code,
    title: city.title,
    state,
    legacyVerified: false,
    currentStage: provision.ready ? "" : (provision.currentStage?.label ?? "Ждёт своей очереди"),
    readyStages: stages.filter(({ status }) => status === "ready").length,
    totalStages: stages.length,
  };
}

export function systemHealth({ world, account }: Call): SystemHealth {
  const cities = visibleCities(world, account);
  // The three probes run one after another, and each brings both a row for the table and the data
  // behind it.
  const crm = probe(
    { id: "crm", title: "CRM", failed: ["Чеки и рабочие дни не читаются", "database_read_failed"] },
    [] as RecentCheck[],
    () => {
      const seen = latestChecks(cities);
      return { seen, state: "ok", detail: "Чеки и рабочие дни читаются", metrics: { recentChecks: seen.length } };
    },
  );
  const delivery = probe(
    { id: "delivery", title: "Доставка чеков", failed: ["Очередь чеков не читается", "delivery_db_unavailable"] },
    { attention: 0, retrying: 0, total: 0 },
    () => {
      const { queue, parts } = deliveryCounts(cities);
      const metrics = { ...queue, ...parts };
      // Attention goes before retrying: if both are there, the row is "degraded" and not
      // "running", since a retry may settle itself and a stuck check will not.
      if (queue.attention) {
        const detail = "Чеки ждут решения на рабочем дне";
        return { seen: queue, state: "degraded", detail, metrics, reasonCode: "delivery_attention" };
      }
      if (!queue.retrying) return { seen: queue, state: "ok", detail: "Все чеки дошли", metrics };
      const detail = "Чеки доставляются повторно";
      return { seen: queue, state: "running", detail, metrics, reasonCode: "delivery_in_progress" };
    },
  );
  const readiness = probe(
    { id: "cities", title: "Города", failed: ["Этапы городов не читаются", "city_status_unavailable"] },
    [] as CityReadiness[],
    () => {
      const seen = cities.map(readinessOf);
      const ready = seen.filter(({ state }) => state === "ok").length;
      // `attention` counts the cities that are not ready, whether paused or still under way.
      const metrics = { ready, total: seen.length, attention: seen.length - ready };
      if (!metrics.attention) return { seen, state: "ok", detail: "Все города подключены", metrics };
      const detail = "Подключение завершено не везде";
      // With at least one city not ready the worst state cannot be "ok": a paused city makes it
      // "degraded", otherwise it is "running".
      return { seen, state: worstOf(seen), detail, metrics, reasonCode: "city_attention" };
    },
  );
  const components = [crm, delivery, readiness].map(({ component }) => component);
  // `overall` is the worst of the three rows, so one failed probe turns it to "error" while the
  // other sections keep their data.
  return {
    ok: true,
    overall: worstOf(components),
    generatedAt: timestamp(world.now()),
    components,
    deliveryQueue: delivery.seen,
    recentChecks: crm.seen,
    cities: { items: readiness.seen },
    restorePolicy: {
      archiveVerified: false,
      coldStartNote: world.isKept
        ? "Данные хранятся на диске сервера и после перезапуска на месте. Копий на другом диске он не делает."
        : "Этот сервер ничего не хранит на диске: после остановки данные не восстановить.",
    },
  };
}
