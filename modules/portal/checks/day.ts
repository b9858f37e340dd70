// The top of the checks tab: the confirmed total, and the list with what still waits on the device.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import { myUrl } from "../cabinet";
import { askGame, receiptSoundScope } from "../game-feedback";
import { animateMoney, restartMark } from "../motion";
import { CHECK_PATH } from "../writes/intents";
import { receiptsIn, withLaterReceipts } from "../writes/receipts";
import { checkListHtml } from "./list";
import { type DayChecks, parseDayChecks, stillWaiting, withProven, withReceipt } from "./record";
import { refusedCorrections } from "./refused";
import type { WaitingChecks } from "./waiting";

export const CHECKS_PATH = "/api/my/checks";

const EXPIRY = { lagMs: 250, leastMs: 500 };

/** The check that has just been confirmed, and what stood on the screen before it. */
interface Arrival {
  key: string;
  before: DayChecks;
}

export function createDayChecks(host: Host, waiting: WaitingChecks) {
  const page = findElements({
    checkShiftTotal: "element",
    checkRank: "element",
    checkRankEmoji: "element",
    checkRankLabel: "element",
    checkStreak: "element",
    checkNotice: "element",
    checkList: "element",
  });
  /** Kept for the till sounds: they must hear of an unchanged reply too, and that one is not parsed again. */
  let lastReply: Reply | undefined;
  let arrival: Arrival | undefined;
  /** By key, what has left this page. A list that was asked for before that does not have it. */
  const delivered = new Map<string, { receipt: Reply; cameAt: number }>();
  let shownTotal: number | undefined;
  let expiryTimer: ReturnType<typeof setTimeout> | undefined;

  function scheduleCheckEditExpiry(day: DayChecks | undefined): void {
    clearTimeout(expiryTimer);
    const waits = (day?.checks ?? []).map(({ editableUntil }) => editableUntil - Date.now()).filter((wait) => wait > 0);
    if (waits.length)
      expiryTimer = setTimeout(renderChecks, Math.max(EXPIRY.leastMs, Math.min(...waits) + EXPIRY.lagMs));
  }

  function paintTop(day: DayChecks | undefined): void {
    const { rank = { label: "", emoji: "" }, streakDays = 0, shiftTotal } = day ?? {};
    const totalBefore = arrival?.before.date === day?.date ? (arrival?.before.shiftTotal ?? 0) : 0;
    // An unchanged total is left alone, so that a re-read does not cut its count-up short.
    if (shiftTotal === undefined) paintText(page.checkShiftTotal, "—");
    else if (shiftTotal !== shownTotal) animateMoney(page.checkShiftTotal, totalBefore, shiftTotal, Boolean(arrival));
    shownTotal = shiftTotal;
    page.checkRank.hidden = !rank.label;
    paintText(page.checkRankEmoji, rank.emoji);
    paintText(page.checkRankLabel, rank.label);
    page.checkStreak.hidden = streakDays <= 0;
    paintText(page.checkStreak, `🔥 ${streakDays}\u00a0${pluralize(streakDays, "день", "дня", "дней")} подряд`);
    if (arrival && rank.label !== arrival.before.rank.label) restartMark(page.checkRank, "flash");
    if (arrival && streakDays > arrival.before.streakDays) restartMark(page.checkStreak, "bounce");
  }

  function withDelivered(day: DayChecks): DayChecks {
    const later = [...delivered].filter(([, { cameAt }]) => cameAt >= (read.leftAt ?? 0));
    return later.reduce((known, [key, { receipt }]) => withReceipt(known, receipt, key), day);
  }

  function renderChecks(): void {
    const day = read.data;
    const whole = day && withDelivered(day);
    if (whole && whole !== day) {
      // Which paints it.
      read.amend(() => whole);
      return;
    }
    paintTop(day);
    const unconfirmed = stillWaiting(waiting.list(), day?.checks);
    const refused = refusedCorrections();
    patch(page.checkList, checkListHtml(day, { waiting: unconfirmed, refused }, arrival?.key));
    page.checkList.hidden = !day && !unconfirmed.length && !refused.length;
    scheduleCheckEditExpiry(day);
  }

  const read = createRead(host, {
    url: () => myUrl(CHECKS_PATH),
    complete: (reply) => withLaterReceipts(CHECK_PATH, reply),
    parse(reply) {
      const day = parseDayChecks(reply);
      lastReply = reply;
      return receiptsIn(reply).reduce(withProven, day);
    },
    paint: renderChecks,
    notice: () => page.checkNotice,
    failure: "Не удалось загрузить чеки",
  });

  async function withSound(start: () => Promise<boolean>, isLive: boolean): Promise<boolean> {
    const scope = receiptSoundScope();
    const isFresh = await start();
    waiting.letGoListed(read.data?.checks ?? []);
    if (isFresh) askGame((game) => game.receiptSoundRead(lastReply, scope, isLive));
    else if (read.status.failure) askGame((game) => game.receiptSoundReset(scope));
    return isFresh;
  }

  function load(): Promise<boolean> {
    return withSound(read.load, false);
  }

  /** False only when the read failed or the device's copy had to do. */
  async function refresh(context?: { canContinue: StillCurrent }): Promise<boolean> {
    await withSound(() => read.refresh(context), true);
    return !read.status.failure && read.status.savedAt === undefined;
  }

  function applyReceipt(receipt: Reply, key: string, animate: boolean): void {
    takeDelivered(receipt, key);
    const before = read.data;
    arrival = before && animate && !gamifReduceMotion() ? { key, before } : undefined;
    try {
      renderChecks();
    } finally {
      arrival = undefined;
    }
  }

  /** It leaves the waiting checks and enters the list in one paint, when the outbox has been looked at. */
  function takeDelivered(receipt: Reply, key: string): void {
    delivered.set(key, { receipt, cameAt: performance.now() });
  }

  waiting.onChange(renderChecks);
  host.signal.addEventListener("abort", () => clearTimeout(expiryTimer));

  return { load, refresh, applyReceipt, takeDelivered, renderChecks, amend: read.amend, held: () => read.data };
}

export type DayChecksView = ReturnType<typeof createDayChecks>;
