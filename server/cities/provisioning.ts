// The chats and connections of a city. Nothing outside is touched: a run is a stretch of the world's clock, and what it
// has reached is computed when somebody looks.
import type { CityAutomation, CityProvision, CityVerification, ProvisionStage } from "../../contracts/cities";
import { MINUTE_MS } from "../../lib/durations";
import { cityRecords, worldRecords } from "../ground/records";
import { type City, timestamp, type World } from "../ground/world";

/**
 * Each stage takes equally long, so a run of all twelve lasts 24 seconds of the world's clock.
 */
const STAGE_MS = 2000;
/**
 * Only reported in the progress; it delays no run.
 */
const COOLDOWN_SEC = 900;
/** Those before it are the infrastructure; a city without its VK chat already works. */
const FIRST_OF_VK = 9;

/**
 * The order is the order of execution, and a stage is known elsewhere by its place here:
 * FIRST_OF_VK and the seeded failure are such places, so they must move along when a stage is
 * inserted before them.
 */
const STAGES: [id: string, label: string, detail: string][] = [
  ["city_record", "Город в CRM", "Рабочий день и доступы открыты"],
  ["telegram_admin_chat", "Админ-чат Telegram", "Чат создан"],
  ["telegram_work_chat", "Рабочий чат Telegram", "Чат создан"],
  ["telegram_topics", "Темы чатов", "Темы разложены по шаблону"],
  ["telegram_bots", "Боты", "Боты добавлены с правами шаблона"],
  ["telegram_members", "Команда города", "Участники добавлены"],
  ["telegram_images", "Аватары чатов", "Изображения поставлены"],
  ["check_inbox", "Приём чеков", "Чеки из чата доходят до рабочего дня"],
  ["documents", "Папка документов", "Папка города создана"],
  ["vk_chat", "Беседа ВКонтакте", "Беседа создана"],
  ["vk_link", "Ссылка-приглашение", "Ссылка работает"],
  ["vk_members", "Команда в беседе", "Участники подтверждены"],
];

const EVERY_STAGE = STAGES.map((_stage, place) => place);
/**
 * Looked up by id, which gives the places 5 and 11.
 */
const OF_THE_TEAM = ["telegram_members", "vk_members"].map((id) => STAGES.findIndex(([known]) => known === id));

/**
 * A run stores no progress. Its start, its stages and the current time are enough to work out what
 * each stage has come to.
 */
interface Run {
  /** It waits until the city before it is done. */
  startsAt: number;
  /**
   * Places in STAGES. The position within this list decides when a stage has its turn; a stage
   * that is not listed counts as ready.
   */
  stages: readonly number[];
  attempts: number;
  /** Where it stops, and why. Only a seed says so: a repeat gets through. */
  failure?: { stage: number; error: string };
}

/**
 * Seeded runs began 48 hours before the world did, so they are long over, except that the blocked
 * city stands still at stage 4.
 */
const runs = cityRecords("cities.runs", ({ world, seed }): { last: Run } => {
  const failure = seed.index === BLOCKED_CITY ? { stage: 4, error: "BOT_GROUPS_BLOCKED" } : undefined;
  return { last: { startsAt: world.startedAt - 48 * 60 * MINUTE_MS, stages: EVERY_STAGE, attempts: 1, failure } };
});

/** The seeded city whose bot may not join groups. */
const BLOCKED_CITY = 3;

/**
 * A run that fails ends where the failing stage would have begun: at stage 4 of a full run that is
 * 8 seconds after the start, against 24 for a run that gets through.
 */
const endOf = ({ startsAt, stages, failure }: Run) =>
  startsAt + (failure ? stages.indexOf(failure.stage) : stages.length) * STAGE_MS;

/** One city at a time. */
const queueOf = worldRecords("cities.queue", () => ({ freeAt: 0 }));

/**
 * Starts now or when the queue is free, whichever is later, and then reserves the queue up to its
 * own end. Two full runs asked for at the same moment start 24 seconds apart. The new run replaces
 * the last one and carries no failure.
 */
function queueRun(city: City, stages: readonly number[], attempts: number): void {
  const queue = queueOf(city.world);
  const startsAt = Math.max(city.world.now(), queue.freeAt);
  runs(city).last = { startsAt, stages, attempts };
  queue.freeAt = endOf(runs(city).last);
}

export function startProvisioning(city: City): void {
  queueRun(city, EVERY_STAGE, 1);
}

/** After a change of the team or of the template: a short run, unless a longer one is under way or stands still. */
export function reconcileTeam(city: City): boolean {
  const { last } = runs(city);
  // A run that still waits for its turn ends in the future as well, so it is not replaced either.
  if (last.failure || endOf(last) > city.world.now()) return false;
  queueRun(city, OF_THE_TEAM, last.attempts + 1);
  return true;
}

/** Goes on from the stage that stopped; a city that lacks nothing is gone over once more. */
export function repeatProvisioning(city: City): void {
  // Without this a second request would push a run that is under way to the back of the queue. A
  // failed run passes, though its end is in the past anyway.
  const { last } = runs(city);
  if (!last.failure && endOf(last) > city.world.now()) return;
  // Stopped at stage 4, the new run holds the places 4 to 11 and lasts 16 seconds, and the places
  // 0 to 3 count as ready because it does not list them.
  const stopped = last.failure?.stage ?? 0;
  queueRun(city, EVERY_STAGE.slice(stopped), last.attempts + 1);
}

function stageAt({ startsAt, stages, failure }: Run, place: number, now: number, isArchived: boolean) {
  if (isArchived) return "archived";
  const turn = stages.indexOf(place);
  if (turn < 0) return "ready";
  const began = startsAt + turn * STAGE_MS;
  // Has to come before the clock is asked: the failed run's time is long past, and the clock alone
  // would call these stages ready. Those before the failure still go by the clock.
  if (failure && turn >= stages.indexOf(failure.stage)) return place === failure.stage ? "paused" : "waiting";
  if (now >= began + STAGE_MS) return "ready";
  return now >= began ? "running" : "waiting";
}

function stagesOf(city: City): ProvisionStage[] {
  const { last } = runs(city);
  return STAGES.map(([id, label, done], place) => {
    const status = stageAt(last, place, city.world.now(), city.isArchived === true);
    const error = status === "paused" ? (last.failure?.error ?? "") : "";
    const said = {
      ready: done,
      archived: "Город архивирован",
      running: "Выполняется",
      waiting: "Ожидает предыдущий этап",
    };
    // A paused stage has an error and no detail; verifyCity relies on one of the two being filled.
    return { id, label, status, detail: status === "paused" ? "" : said[status], done: 0, total: 0, error };
  });
}

/**
 * Counts unfinished runs that start before the given moment, the running one included. The
 * comparison is strict, so a city never counts itself when its own start is given; infinity counts
 * them all.
 */
function waitingBefore(world: World, startsAt: number): number {
  const now = world.now();
  return world.cities.filter((city) => {
    const { last } = runs(city);
    return !city.isArchived && !last.failure && endOf(last) > now && last.startsAt < startsAt;
  }).length;
}

function progressOf(city: City, stages: readonly ProvisionStage[]) {
  const { world } = city;
  const { last } = runs(city);
  const now = world.now();
  // True while a run waits and also while it is going. With three unfinished runs, the second has
  // one ahead of it and so gets position 2 of 3.
  const isQueued = !city.isArchived && !last.failure && endOf(last) > now;
  const ahead = waitingBefore(world, last.startsAt);
  const current = stages.find(({ status }) => status === "running" || status === "paused");
  return {
    queuePosition: isQueued ? ahead + 1 : 0,
    queueSize: isQueued ? Math.max(ahead + 1, waitingBefore(world, Number.POSITIVE_INFINITY)) : 0,
    estimatedStartAt: isQueued ? timestamp(last.startsAt) : "",
    canStart: isQueued && now >= last.startsAt,
    blockedBy: "",
    telegramCooldownSec: COOLDOWN_SEC,
    currentStage: current ? { label: current.label } : null,
    stageAgeMinutes: last.failure ? Math.floor((now - endOf(last)) / MINUTE_MS) : 0,
    nextAttemptAt: "",
    lastError: last.failure?.error ?? "",
  };
}

function statusOf(city: City, stages: readonly ProvisionStage[]): CityProvision["status"] {
  if (city.isArchived) return "archived";
  if (stages.some(({ status }) => status === "paused")) return "paused";
  // A stage begins the moment the one before it ends, so the first stage that is not ready can be
  // waiting only if the run has not begun. Otherwise its place tells the infrastructure from VK: 5
  // gives "provisioning", 11 gives "waiting_vk".
  const first = stages.findIndex(({ status }) => status !== "ready");
  if (first < 0) return "ready";
  if (stages[first]?.status === "waiting") return "pending";
  return first >= FIRST_OF_VK ? "waiting_vk" : "provisioning";
}

/**
 * The two statuses left out, "provisioning" and "waiting_vk", fall back to "running".
 */
const OVERALL: Partial<Record<CityProvision["status"], CityAutomation["overall"]>> = {
  archived: "archived",
  paused: "paused",
  ready: "ready",
  pending: "waiting",
};

function vkOf(city: City, stages: readonly ProvisionStage[]): CityAutomation["vk"] {
  const isDone = (id: string) => stages.some((stage) => stage.id === id && stage.status === "ready");
  const works = isDone("vk_chat") && isDone("check_inbox");
  return {
    summary: works ? "Чеки из беседы принимаются" : "Беседа ещё не подключена",
    peerId: isDone("vk_chat") ? String(2_000_000_000 + Number(city.id)) : "",
    actualReady: works,
    inviteLink: isDone("vk_link") ? `https://vk.example/join/${city.code}` : "",
    avatarActual: isDone("vk_link"),
    avatarPending: isDone("vk_chat") && !isDone("vk_link"),
    teamActualReady: isDone("vk_members"),
    issues: [],
  };
}

export function provisioningOf(city: City): { provision: CityProvision; automation: CityAutomation } {
  const stages = stagesOf(city);
  const status = statusOf(city, stages);
  const progress = progressOf(city, stages);
  const { last } = runs(city);
  // The present time while the run waits or goes on, and its end once that has passed.
  const updatedAt = timestamp(Math.min(city.world.now(), Math.max(last.startsAt, endOf(last))));
  return {
    provision: { ...progress, status, ready: status === "ready" },
    automation: {
      ...progress,
      overall: OVERALL[status] ?? "running",
      stages,
      updatedAt,
      attempts: last.attempts,
      vk: vkOf(city, stages),
    },
  };
}

export function verifyCity(city: City): CityVerification {
  const stages = stagesOf(city);
  // In an archived city every stage has the status "archived", so none passes and all twelve are
  // listed as blockers.
  const open = stages.filter(({ status }) => status !== "ready");
  return {
    state: open.length ? "attention" : "ready",
    passed: stages.length - open.length,
    total: stages.length,
    verifiedAt: timestamp(city.world.now()),
    blockers: open.map(({ label, error, detail }) => ({ label, detail: error || detail })),
    warnings: [],
  };
}
