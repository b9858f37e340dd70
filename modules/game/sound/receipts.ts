// Decides when a photographer hears the till: once for a check, only as it arrives, and never for one that a newer
// read has taken back. The first list of a source is only remembered.
import type { ReceiptSoundScope, ReceiptSounds } from "../../../contracts/game-feedback";
import { asRecord } from "../../../lib/parse";
import type { Till } from "../../../lib/screen/game/till";
import { checksOfReply, type HeardCheck, heardCheck, isEarningsFeed } from "./receipt-checks";

const CHECKS_WINDOW_MS = 30_000;
const EARNINGS_WINDOW_MS = 90_000;
const LATEST_START_MS = 4000;

/** A photographer in their own cabinet. */
export interface Listener {
  key: string;
  profile: object;
  day: string;
  actor: string;
  city: string;
}

export interface Surroundings {
  /** None for anybody else, and while the app is halted or paused. */
  listener(): Listener | undefined;
  today(): string;
  captureReadScope(options?: { quiet: boolean }): () => boolean;
}

interface Owner extends Listener {
  seen: Set<string>;
  checksReadAt?: number;
  lastFeed?: { at: number; current(): boolean };
  /** The latest creation time that a feed has shown. */
  watermark: string;
  readOrder: number;
  admittedReadOrder: number;
  ackOrder: number;
}

/** The sound that is being prepared. It starts only if it is still the cue then. */
interface Cue {
  check: HeardCheck;
  readOrder: number;
  /** Of the acknowledgement that it comes from; 0 when it comes from a read. */
  ackOrder: number;
}

function isSameListener(one: Listener, other: Listener | undefined): boolean {
  return one.key === other?.key && one.day === other.day && one.profile === other.profile && one.actor === other.actor;
}

export function createReceiptSounds(around: Surroundings, till: Omit<Till, "stop">): ReceiptSounds {
  let owner: Owner | undefined;
  let cue: Cue | undefined;

  const ownerOf = (scope: ReceiptSoundScope | undefined) => (scope?.current() ? owner : undefined);

  function captureReceiptSoundScope(date: string): ReceiptSoundScope | undefined {
    const listener = around.listener();
    if (!listener || date !== around.today()) return undefined;
    if (!owner || !isSameListener(owner, listener)) {
      cue = undefined;
      owner = { ...listener, seen: new Set(), watermark: "", readOrder: 0, admittedReadOrder: 0, ackOrder: 0 };
    }
    const [mine, isSameView] = [owner, around.captureReadScope()];
    const current = () => isSameView() && owner === mine && isSameListener(mine, around.listener());
    return {
      day: mine.day,
      actor: mine.actor,
      city: mine.city,
      readOrder: ++mine.readOrder,
      ackOrder: mine.ackOrder,
      current,
    };
  }

  async function play(asked: Cue, isWanted: () => boolean): Promise<void> {
    if (!asked.check.kind || !isWanted() || !till.isAudible()) return;
    cue = asked;
    const askedAt = Date.now();
    const start = await till.prepare(asked.check.kind);
    if (cue !== asked) return;
    cue = undefined;
    if (Date.now() - askedAt <= LATEST_START_MS && isWanted() && till.isAudible()) start?.();
  }

  function playFromRead(check: HeardCheck | undefined, scope: ReceiptSoundScope): void {
    if (!check) return;
    const isAtRest = around.captureReadScope({ quiet: true });
    play({ check, readOrder: scope.readOrder, ackOrder: 0 }, () => scope.current() && isAtRest()).catch(
      () => undefined,
    );
  }

  /** Answers the checks that are new, or nothing for a read that a newer one has overtaken. */
  function admit(mine: Owner, checks: readonly HeardCheck[], scope: ReceiptSoundScope): HeardCheck[] | undefined {
    if (scope.readOrder < mine.admittedReadOrder) return undefined;
    mine.admittedReadOrder = scope.readOrder;
    // A read that left before the acknowledgement cannot know of its check.
    if (cue && scope.readOrder >= cue.readOrder && scope.ackOrder >= cue.ackOrder) {
      const latest = checks.find(({ kind }) => kind);
      if (latest?.id !== cue.check.id || latest.amountMinor !== cue.check.amountMinor) cue = undefined;
    }
    const fresh = checks.filter(({ id, kind }) => kind && !mine.seen.has(id));
    for (const { id } of checks) mine.seen.add(id);
    return fresh;
  }

  /** What arrived while the reads were failing is old news when they work again. */
  function receiptSoundReset(scope?: ReceiptSoundScope): void {
    if (!owner || (scope && !scope.current())) return;
    owner.checksReadAt = undefined;
    owner.lastFeed = undefined;
  }

  function receiptSoundRead(reply: unknown, scope: ReceiptSoundScope | undefined, isLive: boolean): void {
    const mine = ownerOf(scope);
    if (!scope || !mine) return;
    const checks = checksOfReply(reply, scope);
    if (!checks) return void receiptSoundReset(scope);
    const fresh = admit(mine, checks, scope);
    if (!fresh) return;
    const follows = mine.checksReadAt !== undefined && Date.now() - mine.checksReadAt <= CHECKS_WINDOW_MS;
    mine.checksReadAt = Date.now();
    if (isLive && follows) playFromRead(fresh[0], scope);
  }

  function receiptSoundEarnings(feed: unknown, scope: ReceiptSoundScope | undefined, isLive: boolean): void {
    const mine = ownerOf(scope);
    if (!scope || !mine) return;
    const checks = checksOfReply(feed, scope);
    if (!checks || !isEarningsFeed(checks)) return void receiptSoundReset(scope);
    const fresh = admit(mine, checks, scope);
    if (!fresh) return;
    const { lastFeed, watermark } = mine;
    const follows = lastFeed?.current() && Date.now() - lastFeed.at <= EARNINGS_WINDOW_MS;
    // The feed is short: deleting a check uncovers an older one, which is new here and no news.
    const later = fresh.filter(({ createdAt }) => createdAt > watermark);
    const [latest] = later.sort((one, other) => other.createdAt.localeCompare(one.createdAt));
    mine.watermark = [watermark, ...checks.map(({ createdAt }) => createdAt)].sort().at(-1) ?? "";
    mine.lastFeed = { at: Date.now(), current: scope.current };
    if (isLive && follows) playFromRead(latest, scope);
  }

  function receiptSoundAck(receipt: unknown, scope: ReceiptSoundScope | undefined, isRepeat: boolean): void {
    // Also when the tab was changed meanwhile: the next read must not take this check for news.
    if (!owner || owner.actor !== scope?.actor) return;
    const { durableProof, dayDate, dedup } = asRecord(receipt);
    const { checkId, amountMinor } = asRecord(durableProof);
    const check = heardCheck({ id: checkId, amountMinor });
    const isNews = !owner.seen.has(check.id) && !isRepeat && !dedup && dayDate === scope.day;
    owner.seen.add(check.id);
    owner.ackOrder += 1;
    if (isNews)
      play({ check, readOrder: scope.readOrder, ackOrder: owner.ackOrder }, scope.current).catch(() => undefined);
  }

  return { captureReceiptSoundScope, receiptSoundRead, receiptSoundEarnings, receiptSoundAck, receiptSoundReset };
}
