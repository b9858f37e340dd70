/*
 * Reads a person's own section from the server, stores what the reply allows and falls back on the
 * stored copy when the network fails. A read takes a numbered turn before its request leaves, and
 * the turn decides at the end whether its reply may still be stored. The account and the offline
 * access are checked again after waits, since either can change meanwhile. A preload reads the
 * sections in the background, leaving out those already under way.
 */
import type { OwnSection } from "../../../contracts/own-offline";
import { SECTION_IS_UPDATING } from "../../../lib/domain/own-writes";
import { USUAL_LIMIT_MS } from "../../../lib/net/api";
import { asRecord, parseJson } from "../../../lib/parse";
import { whereStorable } from "../outbox/storage-status";
import { type Acting, acting, distrustPage, isDenied, outbox, PATHS } from "./acting";
import { finishRead, noteStored, type ReadTurn, saved, startRead } from "./snapshots";
import { isForeign, ownValue } from "./values";

const SECTIONS = ["profile", "galleries"] as const;
const PRELOAD_EVERY_MS = 60_000;

interface Reading {
  section: OwnSection;
  who: Acting;
  /** Offline access is still on. */
  isAllowed(): boolean;
  signal: AbortSignal | null | undefined;
}

/**
 * Holds reading objects and not section names: two reads of one section may overlap, and the end
 * of one must not hide the other.
 */
const underWay = new Set<Reading>();
let lastPreload: { who: Acting; at: number } | undefined;

/** The commands' engine keeps the leases, on which a gallery's deletion or a new photo stands. */
function request(section: OwnSection, init?: RequestInit): Promise<Response> {
  const engine = globalThis.TarkelOfflineOperations;
  return engine ? engine.read(PATHS[section], init) : fetch(PATHS[section], init);
}

async function savedReply(section: OwnSection): Promise<Response | undefined> {
  // Storage that fails counts as no copy, so the caller sees the network's error and not this one.
  // The offlineSavedAt added below marks the reply as a copy, which is what keeps it from being
  // stored as fresh.
  const snapshot = await saved(section).catch(() => null);
  if (!snapshot) return undefined;
  const body = JSON.stringify({ ...snapshot.value, offlineSavedAt: snapshot.savedAt });
  return new Response(body, { headers: { "Content-Type": "application/json" } });
}

async function keep({ who, section, isAllowed, signal }: Reading, response: Response, turn?: ReadTurn): Promise<void> {
  const demandSamePerson = () => {
    if (!who.holds() || signal?.aborted) throw new Error("Аккаунт изменился");
  };
  // Reads a clone, because the caller still needs the body of the response itself.
  const reply = asRecord(parseJson(await response.clone().text()));
  demandSamePerson();
  // What is no answer of the server leaves the kept copy as it is.
  if (reply.ok !== true || Object.hasOwn(reply, "offlineSavedAt")) return;
  if (isForeign(section, reply)) {
    distrustPage();
    throw new Error("Аккаунт или город изменился");
  }
  const value = ownValue(section, reply);
  // A stored copy is usable only beside an identity row within its lease, so the identity is
  // renewed before the value is stored.
  if (value) await whereStorable(outbox().rememberActor(() => who.holds() && isAllowed()));
  demandSamePerson();
  if (!isAllowed()) return;
  // True means stored or dropped as the reply asked, false that a newer read has started, and
  // undefined that there was no turn or no storing; the last marks the older copy as outdated.
  const isLatest = turn && (await whereStorable(finishRead(turn, value)));
  noteStored(who, section, isLatest !== undefined);
  if (!value || isLatest === undefined) return;
  if (!isLatest) throw new Error(SECTION_IS_UPDATING);
  const detail = { kind: section, actorRef: who.actorRef, personalScope: who.personalScope };
  dispatchEvent(new CustomEvent("tarkel:own-offline-snapshot-changed", { detail }));
}

async function readThrough(reading: Reading, init?: RequestInit): Promise<Response> {
  const { who, section, isAllowed, signal } = reading;
  // The number is taken before the request, so replies are ranked by when they were asked for and
  // not by when they arrive. If it cannot be taken, the reply still reaches the caller.
  const turn = navigator.onLine ? await startRead(who, section).catch(() => undefined) : undefined;
  let response: Response;
  try {
    // A TypeError is also what fetch rejects with when the network fails, so both cases reach the
    // copy by the same way. An aborted or timed-out read gets no copy.
    if (!navigator.onLine) throw new TypeError("Нет связи");
    response = await request(section, { ...init, cache: "no-store" });
  } catch (error) {
    const mayCopy = error instanceof TypeError && !signal?.aborted && who.holds();
    const copy = mayCopy && (await savedReply(section));
    if (!copy || !isAllowed()) throw error;
    return copy;
  }
  if (isDenied(response) && who.holds()) outbox().distrustIdentity();
  // A followed redirect may end on some other page, so its reply is passed on but not kept.
  if (response.ok && !response.redirected && isAllowed()) await keep(reading, response, turn);
  return response;
}

export async function read(section: OwnSection, init?: RequestInit): Promise<Response> {
  if (!SECTIONS.includes(section)) throw new Error("Недоступный личный раздел");
  const isAllowed = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const reading = { section, who: acting(), isAllowed, signal: init?.signal };
  if (!isAllowed() || !reading.who.holds()) return request(section, init);
  underWay.add(reading);
  try {
    // The await matters: without it the reading would leave the set before it had finished.
    return await readThrough(reading, init);
  } finally {
    underWay.delete(reading);
  }
}

export function readInBackground(section: OwnSection): Promise<Response> {
  return read(section, { signal: AbortSignal.timeout(USUAL_LIMIT_MS) });
}

/** Every stored read asks for this, so it leaves alone what is being read: it would overtake the read that asked. */
export async function preload(): Promise<void> {
  const who = acting();
  if (!navigator.onLine || !who.holds() || globalThis.TarkelOfflineAccess?.isEnabled() === false) return;
  // A call 59 seconds after the last preload does nothing, one after 60 goes ahead. A change of
  // account lifts the limit at once. The time is noted before any read, so calls that come
  // together start one preload.
  if (lastPreload?.who.holds() && Date.now() - lastPreload.at < PRELOAD_EVERY_MS) return;
  lastPreload = { who, at: Date.now() };
  const busy = [...underWay].filter((each) => each.who.holds()).map(({ section }) => section);
  await Promise.allSettled(SECTIONS.filter((section) => !busy.includes(section)).map(readInBackground));
  // The cabinet's board lists no tasks, yet they are to be had without a network.
  if (who.holds()) await Promise.allSettled([globalThis.TarkelPWA?.readTasks("/api/my/tasks")]);
}
