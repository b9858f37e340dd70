/*
 * Turns loosely typed server replies into the records that the city views read. Whole lists and
 * single connections both pass through parseCity, which hands the queue, the last run, VK and the
 * managers to smaller parsers; check results and preflight answers have parsers of their own.
 * Missing statuses get a default, but other status texts are cast without a test, so views must
 * cope with unknown ones. Nothing is stored between calls.
 */
import type {
  AdminCitiesReply,
  AdminCity,
  CityAutomation,
  CityCreateBody,
  CityManager,
  CityPreflightCheck,
  CityProvision,
  CityVerification,
  CityVk,
  ProvisionStage,
} from "../../contracts/cities";
import type { Reply } from "../../contracts/reply";
import type { CityCountryProfile } from "../../lib/domain/countries";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../lib/parse";

type Fields = Record<string, unknown>;

/** Of the city's place in the queue and of its last run alike: each may leave out what the other says. */
function parseProgress(own: Fields, other: Fields) {
  // Only undefined, null and empty text count as left out; 0 and false are real answers. An own
  // queuePosition of 0 beats 3 on the other side, while null lets the 3 through.
  const said = Object.entries(own).filter(([, value]) => value !== undefined && value !== null && value !== "");
  const state: Fields = { ...other, ...Object.fromEntries(said) };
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
function parseProvision(value: unknown, automation: Fields): CityProvision {
  // The default "not_queued" is one of the statuses for which queueHtml draws nothing.
  const provision = asRecord(value);
  const status = (asText(provision.status) || "not_queued") as CityProvision["status"];
  return { ...parseProgress(provision, automation), status, ready: provision.ready === true };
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

/**
 * A single peerId is preferred, and a list of peerIds is joined with commas only when it is empty.
 * The avatar and the team may each be reported under either of two names.
 */
function parseVk(value: unknown): CityVk {
  const vk = asRecord(value);
  return {
    summary: asText(vk.summary),
    peerId: asText(vk.peerId) || (Array.isArray(vk.peerIds) ? vk.peerIds.join(", ") : ""),
    actualReady: vk.actualReady === true,
    ready: vk.ready === true,
    inviteLink: asText(vk.inviteLink),
    avatarActual: Boolean(vk.avatarActual || vk.avatar),
    avatarPending: vk.avatarPending === true,
    teamActualReady: vk.teamActualReady === true || vk.teamReady === true,
    issues: asRecords(vk.issues).map(({ title, detail, fix }) => ({
      title: asText(title),
      detail: asText(detail),
      fix: asText(fix),
    })),
  };
}

/**
 * Mirrors parseProvision with the roles swapped: here the run's own values win and the queue fills
 * the gaps. The VK data found beside the run is used only if the run carries none.
 */
function parseAutomation(automation: Fields, provision: Fields, vk: unknown): CityAutomation {
  return {
    ...parseProgress(automation, provision),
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

/**
 * Zero becomes blank text, so an amount that is not set appears empty rather than as 0.
 */
const amountOf = (value: unknown) => asNumber(value) || "";

/** Ids and flags may come as numbers, and what a city has nothing of may be left out. */
function parseCity(value: unknown): AdminCity {
  const city = asRecord(value);
  // Both raw records are needed before either is parsed, because each fills gaps from the other.
  // Passing a parsed one would offer defaults, such as 0, as if they had been said.
  const [provision, automation] = [asRecord(city.provision), asRecord(city.automation)];
  // The spread comes first so that the fields below replace the raw ones. Any field not named here
  // goes through unchanged and unchecked.
  return {
    ...(city as unknown as AdminCity),
    id: asText(city.id),
    is_active: city.is_active === true || city.is_active === 1,
    has_sheet: Boolean(city.has_sheet),
    own_shares: Array.isArray(city.own_shares) ? city.own_shares : [],
    regional_tg: asText(city.regional_tg),
    regional_director_tg: asText(city.regional_director_tg),
    rent_enabled: Boolean(city.rent_enabled),
    rent_day: amountOf(city.rent_day),
    rent_amount: amountOf(city.rent_amount),
    rent_address: asText(city.rent_address),
    rent_deposit: amountOf(city.rent_deposit),
    rent_revision: asNumber(city.rent_revision),
    provision: parseProvision(provision, automation),
    automation: parseAutomation(automation, provision, city.vk),
    managers: asRecords(city.managers).map(parseManager),
  };
}

/**
 * Fields of the reply other than cities pass through as they came.
 */
export function parseCities(reply: Reply): AdminCitiesReply {
  return { ...(reply as unknown as AdminCitiesReply), cities: asRecords(reply.cities).map(parseCity) };
}

/** How far a city's connection has come, which the reply says beside the city and need not repeat within it. */
export function parseConnection(reply: Reply, known?: AdminCity): AdminCity {
  // Laid over the known city field by field, so a reply without a city still yields a complete
  // one.
  const city = { ...known, ...asRecord(reply.city) };
  // Progress beside the city wins over progress within it. These defaults apply only to undefined:
  // a null beside the city replaces the known value instead of keeping it.
  const { provision = city.provision, automation = city.automation } = reply;
  const _offlineCurrent = reply._offlineCurrent ?? city._offlineCurrent;
  // The known city may have been parsed already, so parseCity has to accept its own output, blank
  // amounts and true flags included.
  return parseCity({ ...city, provision, automation, _offlineCurrent });
}

/**
 * Anything but an exact "ready" becomes "attention", so an unfamiliar or missing state is never
 * announced as a passed check.
 */
export function parseVerification(value: unknown): CityVerification {
  const found = asRecord(value);
  return {
    state: found.state === "ready" ? "ready" : "attention",
    passed: asNumber(found.passed),
    total: asNumber(found.total),
    verifiedAt: asText(found.verifiedAt),
    blockers: asRecords(found.blockers).map(({ label, detail }) => ({ label: asText(label), detail: asText(detail) })),
    warnings: Array.isArray(found.warnings) ? found.warnings.map(asText) : [],
  };
}

/**
 * help is added only when it has a summary or at least one step, so its presence alone tells that
 * there is something to show.
 */
function parseCheck(check: Fields): CityPreflightCheck {
  const { summary, steps } = asRecord(check.help);
  const help = { summary: asText(summary), steps: Array.isArray(steps) ? steps.map(asText) : [] };
  return {
    id: asText(check.id),
    label: asText(check.label) || "Проверка",
    status: (asText(check.status) || "running") as CityPreflightCheck["status"],
    detail: asText(check.detail),
    ...((help.summary || help.steps.length > 0) && { help }),
  };
}

/**
 * Returns only what the server filled in, so spreading the result over a full profile does not
 * blank its other fields. asText serves just as the test for emptiness; the value itself is copied
 * as it came.
 */
function parseCountry(value: unknown): Partial<CityCountryProfile> {
  const profile = asRecord(value);
  const texts = ["code", "currency", "phone", "phoneExample", "locale"].filter((name) => asText(profile[name]));
  return {
    ...Object.fromEntries(texts.map((name) => [name, profile[name]])),
    ...(Array.isArray(profile.integrations) && { integrations: profile.integrations }),
  };
}

/** The server may name only what it takes otherwise than it was typed. */
export function parsePreflight(reply: Reply, typed: CityCreateBody) {
  const { normalized, team, countryProfile } = reply;
  // Later spreads win: the typed values are the base, the server's normalized fields replace them,
  // and a team given beside those replaces both. If the server normalizes one field, all the
  // others stay as typed.
  return {
    ready: reply.ready === true,
    passed: asNumber(reply.passed),
    checks: asRecords(reply.checks).map(parseCheck),
    normalized: { ...typed, ...asRecord(normalized), ...(Array.isArray(team) && { team }) } as CityCreateBody,
    countryProfile: parseCountry(countryProfile),
  };
}
