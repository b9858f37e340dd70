/*
 * Turns the untyped health reply into the `Health` that the views draw. `parseHealth` walks the
 * sections and hands their rows to the row parsers, which share `stateOf` for the states.
 * `withInstallation` is a separate step on the parsed result, because what it adds is known to the
 * browser and not to the server.
 */
import type { Reply } from "../../contracts/reply";
import type {
  CityReadiness,
  HealthState,
  RecentCheck,
  SystemHealth,
  SystemHealthComponent,
} from "../../contracts/system-health";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { STATES } from "./wording";

export type Health = Omit<SystemHealth, "ok">;

/**
 * `Object.hasOwn` keeps out inherited names: "toString" would pass an `in` test and then find no
 * label or icon. Whatever is unknown counts as "degraded", so it asks for attention instead of
 * passing for healthy.
 */
function stateOf(value: unknown): HealthState {
  return typeof value === "string" && Object.hasOwn(STATES, value) ? (value as HealthState) : "degraded";
}

/**
 * `ageSec` goes through unconverted because a missing age has to stay missing: the wording tells
 * it as «нет сигнала».
 */
function parseComponent(row: Record<string, unknown>): SystemHealthComponent {
  return {
    id: asText(row.id),
    title: asText(row.title),
    detail: asText(row.detail),
    state: stateOf(row.state),
    stateLabel: asText(row.stateLabel),
    metricLabel: asText(row.metricLabel),
    metrics: asRecord(row.metrics) as Record<string, number>,
    ageSec: row.ageSec as number | undefined,
    reasonCode: asText(row.reasonCode),
  };
}

function parseCheck(row: Record<string, unknown>): RecentCheck {
  return {
    id: asText(row.id),
    city: asText(row.city),
    employee_name: asText(row.employee_name),
    source: asText(row.source),
    sourceLabel: asText(row.sourceLabel),
    amount: asNumber(row.amount),
    at: asText(row.at),
    businessDate: asText(row.businessDate),
  };
}

/**
 * Only a literal `true` marks the city as verified; 1 or "true" does not.
 */
function parseCity(row: Record<string, unknown>): CityReadiness {
  return {
    code: asText(row.code),
    title: asText(row.title),
    state: stateOf(row.state),
    legacyVerified: row.legacyVerified === true,
    currentStage: asText(row.currentStage),
    readyStages: asNumber(row.readyStages),
    totalStages: asNumber(row.totalStages),
  };
}

/** What no server can see: that this browser refused to keep the app. */
const UNINSTALLED: SystemHealthComponent = {
  id: "installation",
  title: "Работа без сети на этом устройстве",
  detail: "Браузер не смог сохранить приложение: без сети оно не откроется, уведомления не придут",
  state: "degraded",
  metricLabel: "не установлено",
  reasonCode: "installation_failed",
};

/**
 * Lowers only an "ok" verdict, so an "error" is not softened to "degraded". The health passed in
 * is left unchanged, and the extra row counts in the summary: three green components out of three
 * become 3/4.
 */
export function withInstallation(health: Health, hasFailed: boolean): Health {
  if (!hasFailed) return health;
  const overall = health.overall === "ok" ? "degraded" : health.overall;
  return { ...health, overall, components: [...health.components, UNINSTALLED] };
}

export function parseHealth(reply: Reply): Health {
  // Missing sections are read as empty records, so a reply that holds nothing but `overall` still
  // parses.
  const [queue, restore] = [asRecord(reply.deliveryQueue), asRecord(reply.restorePolicy)];
  return {
    overall: stateOf(reply.overall),
    generatedAt: asText(reply.generatedAt),
    components: asRecords(reply.components).map(parseComponent),
    deliveryQueue: {
      attention: asNumber(queue.attention),
      retrying: asNumber(queue.retrying),
      total: asNumber(queue.total),
    },
    recentChecks: asRecords(reply.recentChecks).map(parseCheck),
    cities: { items: asRecords(asRecord(reply.cities).items).map(parseCity) },
    restorePolicy: {
      archiveVerified: restore.archiveVerified === true,
      coldStartNote: asText(restore.coldStartNote),
    },
  };
}
