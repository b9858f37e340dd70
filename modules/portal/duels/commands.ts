// A challenge and the answers to one. Each is built from what is on screen before its review opens, goes into the
// outbox only after it, and is followed to its receipt.
import type { ArenaCreateBaseline, CityDuel, PhotographerDuel } from "../../../contracts/arena";
import type { Host } from "../../../contracts/host";
import type { OfflineCommandOptions } from "../../../contracts/offline-operations";
import type { DuelChallenge } from "../../../contracts/portal-duels";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { findElements } from "../../../lib/dom/elements";
import { asText } from "../../../lib/parse";
import { type ArenaReview, confirmArenaTerms } from "../../../lib/screen/arena-review";
import { createSender, type Order, showStuckCommands } from "../../../lib/screen/arena-sender";
import { tellDone } from "../../../lib/screen/ending";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import type { Read } from "../../../lib/screen/read";
import { currencySign, portalProfileReadOnly, refusesInPreview } from "../cabinet";
import { type Centre, type Controls, DUELS_PATH, ownDuelsOf } from "./centre";
import { challengeReview, cityDuelReview, duelReview } from "./review";
import { placeOf, typedStake } from "./stake";

/**
 * Upper bound handed to typedStake. The refusal text in challenge spells the same limit out by
 * hand, so the two figures have to change together.
 */
const MAX_STAKE = 1_000_000;
/** The sender completes it with the command's key. */
const CHALLENGE_ENTITY = "arena-create:photo_pair:";

/**
 * An order for the sender plus the terms to show first. run splits the two, so the review never
 * travels with the order.
 */
interface Proposal extends Order {
  review: ArenaReview;
}

/**
 * A duel of kind "photo_pair" with id 7 becomes "arena:photo_pair:7". answerOf sends this key, and
 * isAbout later compares followed writes with it, so both uses must keep one format.
 */
const entityOf = ({ kind, id }: PhotographerDuel | CityDuel) => `arena:${kind}:${id}`;
const isAbout = (write: FollowedWrite, entity: string) => asText(write.body.entityKey) === entity;
/**
 * Only the prefix is compared, because the tail of a challenge's key is added by the sender.
 * Answers start with "arena:" and not "arena-create:", so they cannot match.
 */
const isChallenge = (write: FollowedWrite) => asText(write.body.entityKey).startsWith(CHALLENGE_ENTITY);

/**
 * Throws unless the centre carries a lease of protocol 3 whose actor equals the device's current
 * one. An absent lease fails the same test, since undefined is not 3. Without this, a command
 * could be built on a day that was read for somebody else. The caller adds current and entityKey,
 * which differ between a challenge and an answer.
 */
function leasedStanding({ offlineOperations: lease }: Centre): Omit<OfflineCommandOptions, "current" | "entityKey"> {
  if (lease?.protocol !== 3 || !isCanonicallyEqual(lease.actor, globalThis.TarkelOfflineOperations?.actor()))
    throw new Error("Сначала загрузите собственную Арену с интернетом");
  return { operation: "arena.command", city: lease.city, readPath: DUELS_PATH };
}

function challengeOf(centre: Centre, body: DuelChallenge): Proposal {
  const standing = leasedStanding(centre);
  // City and date must both match: a saved day of another city or date would be the wrong baseline
  // for this challenge. With no such day the command stops before any terms are shown.
  const day = centre.offlineArenaDays.find((row) => row.city === standing.city && row.businessDate === body.date);
  if (!day) throw new Error("Исходный рабочий день не сохранён. Обновите Арену");
  // The lease is taken off the day, so the baseline holds only the day's own fields.
  const { _offlineOperations: _lease, ...token } = day;
  const current: ArenaCreateBaseline = {
    schema: 1,
    kind: "photo_pair",
    duelId: null,
    linkHash: null,
    sourceHash: null,
    days: [token],
  };
  // Used only for the name in the review. A rival found in neither list leaves the name undefined,
  // and the challenge still goes ahead with the id.
  const opponent = [...centre.todayShifts, ...centre.eligibleOpponents].find(
    ({ employeeId }) => employeeId === body.opponentEmployeeId,
  );
  return {
    path: DUELS_PATH,
    body,
    offline: { ...standing, current, entityKey: CHALLENGE_ENTITY },
    review: challengeReview(body, opponent?.name),
  };
}

/**
 * Shared by answers to photographers' duels and to the city's. The body is empty: the path says
 * what is agreed to, and _offlineCurrent records the state of the match that the person saw. A
 * duel that is not found and one without that record end in the same error.
 */
function answerOf<Duel extends PhotographerDuel | CityDuel>(
  centre: Centre,
  duel: Duel | null | undefined,
  path: string,
  reviewOf: (duel: Duel) => ArenaReview,
): Proposal {
  const standing = leasedStanding(centre);
  if (!duel?._offlineCurrent) throw new Error("Исходный матч не сохранён. Обновите Арену");
  const offline = { ...standing, current: duel._offlineCurrent, entityKey: entityOf(duel) };
  return { path, body: {}, offline, review: reviewOf(duel) };
}

export function createDuelCommands(host: Host, read: Read<Centre>, repaint: () => void) {
  const { portalDuelsWaiting } = findElements({ portalDuelsWaiting: "element" });
  let writes: readonly FollowedWrite[] = [];
  /** Confirmed, but the screen still shows the day as it was before them. */
  const unread = new Set<FollowedWrite>();
  const sender = createSender(host);

  // Common path of every command. The proposal is built inside the sender's callback, from the
  // data as it stands at the press, and its errors surface before the terms open. Resolving to
  // undefined means that the person went back, and nothing is sent. The order is fixed before the
  // question is asked, so a reread while the terms are open cannot change what gets sent.
  async function run(control: HTMLElement, propose: (centre: Centre) => Proposal): Promise<boolean> {
    if (refusesInPreview(host)) return false;
    return sender.run(control, async () => {
      if (!read.data) throw new Error("Рабочий день ещё не загрузился");
      const { review, ...order } = propose(read.data);
      return (await confirmArenaTerms(host, review)) ? order : undefined;
    });
  }

  function challenge(opponentEmployeeId: string, durationMinutes: number | null, control: HTMLElement) {
    return run(control, (centre) => {
      if (!opponentEmployeeId) throw new Error("Выбери соперника");
      const stakeAmount = typedStake(placeOf(control), MAX_STAKE);
      // A falsy stake covers zero as well as text that typedStake does not accept.
      if (!stakeAmount) throw new Error(`Укажи целую сумму ставки от 1 до 1 000 000 ${currencySign()}`);
      return challengeOf(centre, { date: centre.date, opponentEmployeeId, durationMinutes, stakeAmount });
    });
  }

  function answer(kind: "confirm" | "approve", id: string, control: HTMLElement) {
    return run(control, (centre) => {
      // An id may belong to an own duel or to one awaiting moderation; own duels are searched
      // first. If it is in neither, duel is undefined and answerOf throws.
      const duel = [...ownDuelsOf(centre), ...centre.moderationDuels].find((each) => each.id === id);
      return answerOf(centre, duel, `/api/my/duels/${encodeURIComponent(id)}/${kind}`, (it) => duelReview(it, kind));
    });
  }

  function confirmForCity(id: string, control: HTMLElement) {
    const path = `/api/my/city-duels/${encodeURIComponent(id)}/confirm`;
    return run(control, (centre) => answerOf(centre, centre.cityDuel, path, cityDuelReview));
  }

  async function onConfirmed(write: FollowedWrite): Promise<void> {
    // The write stays in unread until the reload is over. It has left the waiting state by now, so
    // without this controls would offer the same command again over the old data.
    unread.add(write);
    await read.reload();
    unread.delete(write);
    repaint();
    tellDone(host, write.key, isChallenge(write) ? "Вызов отправлен" : "Заруба подтверждена");
  }

  async function onRefused(write: Extract<FollowedWrite, { state: "refused" }>): Promise<void> {
    // Nothing was typed into an answer: there is nothing to keep of it.
    if (!isChallenge(write)) void globalThis.TarkelPWA?.discardRejected(write.entry);
    await read.reload();
    const { data } = read;
    const answerable = data ? [...ownDuelsOf(data), ...data.moderationDuels, data.cityDuel] : [];
    // Only answers can lapse, and only when fresh data exists and no longer lists the duel. If the
    // duel is still listed, the server's own message is shown, or the general one when that is
    // empty.
    const hasLapsed = data && !isChallenge(write) && !answerable.some((duel) => duel && isAbout(write, entityOf(duel)));
    const message = hasLapsed ? "Вызов уже не действует" : write.message || "Не удалось обновить зарубу";
    host.toast(message, "error");
  }

  function hear(known: FollowedWrite[]): void {
    // In a preview the device's commands are the manager's own.
    writes = host.state.portalAs ? [] : known;
    // Only writes flagged as news are acted on, so known ones that are merely listed again cause
    // no second toast or reload.
    for (const write of writes.filter(({ isNews }) => isNews)) {
      if (write.state === "confirmed") void onConfirmed(write);
      if (write.state === "refused") void onRefused(write);
    }
    showStuckCommands(portalDuelsWaiting, writes);
    repaint();
  }

  function controls(): Controls {
    // Waiting and confirmed but unread writes both block. A refused one does not, so another
    // colleague can be called at once.
    const open = [...writes.filter(({ state }) => state === "waiting"), ...unread];
    const mayWrite = !portalProfileReadOnly();
    return {
      mayChallenge: mayWrite && !open.some(isChallenge),
      // An open answer blocks only its own duel, while an open challenge blocks all further
      // challenges.
      mayAnswer: (duel) => mayWrite && !open.some((write) => isAbout(write, entityOf(duel))),
    };
  }

  followWrites(host, { operation: "arena.command" }, hear);
  return { challenge, answer, confirmForCity, controls };
}
