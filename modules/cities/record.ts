import type {
  AdminCitiesReply,
  AdminCity,
  CityAutomation,
  CityManager,
  CityProvision,
  CityVk,
  ProvisionStage,
} from "../../contracts/cities";
import type { Reply } from "../../contracts/reply";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../lib/parse";

type Fields = Record<string, unknown>;

/** Of the city's place in the queue and of its last run alike. */
function parseProgress(state: Fields) {
  return {
    queuePosition: asNumber(state.queuePosition),
    queueSize: asNumber(state.queueSize),
    estimatedStartAt: asText(state.estimatedStartAt),
    canStart: state.canStart === true,
    blockedBy: asText(state.blockedBy),
    telegramCooldownSec: asNumber(state.telegramCooldownSec),
    currentStage: isRecord(state.currentStage) ? { label: asText(state.currentStage.label) } : null,
    stageAgeMinutes: asNumber(state.stageAgeMinutes),
    nextAttemptAt: asText(state.nextAttemptAt),
    lastError: asText(state.lastError),
  };
}

/** A city that was never connected has none. */
function parseProvision(value: unknown): CityProvision {
  const provision = asRecord(value);
  const status = (asText(provision.status) || "not_queued") as CityProvision["status"];
  return { ...parseProgress(provision), status, ready: provision.ready === true };
}

function parseStage(stage: Fields): ProvisionStage {
  return {
    id: asText(stage.id),
    label: asText(stage.label),
    status: (asText(stage.status) || "pending") as ProvisionStage["status"],
    detail: asText(stage.detail),
    done: asNumber(stage.done),
    total: asNumber(stage.total),
    error: asText(stage.error),
  };
}

function parseVk(value: unknown): CityVk {
  const vk = asRecord(value);
  return {
    summary: asText(vk.summary),
    peerId: asText(vk.peerId),
    actualReady: vk.actualReady === true,
    inviteLink: asText(vk.inviteLink),
    avatarActual: vk.avatarActual === true,
    teamActualReady: vk.teamActualReady === true,
    issues: asRecords(vk.issues).map(({ title, detail, fix }) => ({
      title: asText(title),
      detail: asText(detail),
      fix: asText(fix),
    })),
  };
}

function parseAutomation(value: unknown, vk: unknown): CityAutomation {
  const automation = asRecord(value);
  return {
    ...parseProgress(automation),
    overall: (asText(automation.overall) || "waiting") as CityAutomation["overall"],
    stages: asRecords(automation.stages).map(parseStage),
    updatedAt: asText(automation.updatedAt),
    attempts: asNumber(automation.attempts),
    vk: parseVk(automation.vk ?? vk),
  };
}

function parseManager(manager: Fields): CityManager {
  return {
    accountKey: asText(manager.accountKey),
    full_name: asText(manager.full_name),
    username: asText(manager.username),
    avatarUrl: asText(manager.avatarUrl),
    role: asText(manager.role) as CityManager["role"],
    accessVerified: manager.accessVerified === true,
    protected: manager.protected === true,
    accessRevision: asNumber(manager.accessRevision),
  };
}

const amountOf = (value: unknown) => asNumber(value) || "";

/** Ids and flags may come as numbers, and what a city has nothing of may be left out. */
export function parseCity(value: unknown): AdminCity {
  const city = asRecord(value);
  return {
    ...(city as unknown as AdminCity),
    id: asText(city.id),
    is_active: city.is_active === true || city.is_active === 1,
    has_sheet: Boolean(city.has_sheet),
    regional_tg: asText(city.regional_tg),
    regional_director_tg: asText(city.regional_director_tg),
    rent_enabled: Boolean(city.rent_enabled),
    rent_day: amountOf(city.rent_day),
    rent_amount: amountOf(city.rent_amount),
    rent_address: asText(city.rent_address),
    rent_deposit: amountOf(city.rent_deposit),
    rent_revision: asNumber(city.rent_revision),
    provision: parseProvision(city.provision),
    automation: parseAutomation(city.automation, city.vk),
    managers: asRecords(city.managers).map(parseManager),
  };
}

export function parseCities(reply: Reply): AdminCitiesReply {
  return { ...(reply as unknown as AdminCitiesReply), cities: asRecords(reply.cities).map(parseCity) };
}

/** How far a city's connection has come, which the reply says beside the city and need not repeat within it. */
export function parseConnection(reply: Reply, known?: AdminCity): AdminCity {
  const city = { ...known, ...asRecord(reply.city) };
  const { provision = city.provision, automation = city.automation } = reply;
  return parseCity({ ...city, provision, automation });
}
