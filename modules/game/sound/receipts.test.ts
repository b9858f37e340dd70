/*
 * Drives the receipt sounds with a fixed listener and a till that notes the kind of each started
 * sound instead of playing it. Most tests begin with a read that is only remembered, so that the
 * next one within the window can bring news. Awaiting `heard()` lets a sound in preparation start;
 * a read made before that can still cancel it. The last test decodes the real samples and needs an
 * environment with Web Audio.
 */
import { afterEach, expect, test, vi } from "vitest";
import { sleep } from "../../../lib/async";
import { receiptSoundKind } from "./receipt-checks";
import { createReceiptSounds } from "./receipts";
import { SAMPLES } from "./samples";

const DAY = "2026-07-16";
const small = { id: "1", amountMinor: 10_000, createdAt: `${DAY} 10:00:00` };
const medium = { id: "2", amountMinor: 50_000, createdAt: `${DAY} 11:00:00` };
const large = { id: "3", amountMinor: 200_000, createdAt: `${DAY} 12:00:00` };

/**
 * Fits the listener of `setUp`; `audio` overrides single fields, such as `employeeId` for somebody
 * else's list.
 */
function replyOf(checks: object[], audio = {}) {
  return {
    ok: true,
    date: DAY,
    receiptAudio: { available: true, date: DAY, employeeId: "7", cityCode: "home", checks, ...audio },
  };
}

function setUp() {
  // Only `Date` is faked: a test can jump over the 30-second window while real timers still run
  // for `sleep`.
  vi.useFakeTimers({ toFake: ["Date"] });
  const played: string[] = [];
  const listener = { key: "", profile: {}, day: DAY, actor: "emp:7", city: "home" };
  const sounds = createReceiptSounds(
    { listener: () => listener, today: () => DAY, captureReadScope: () => () => true },
    { isAudible: () => true, prepare: async (kind) => () => played.push(kind) },
  );
  const scope = () => sounds.captureReceiptSoundScope(DAY);
  return {
    scope,
    // A scope passed as `taken` stands for a read that left earlier; by default it leaves now.
    read: (checks: object[], taken = scope(), audio = {}) =>
      sounds.receiptSoundRead(replyOf(checks, audio), taken, true),
    feed: (checks: object[]) => sounds.receiptSoundEarnings(replyOf(checks), scope(), true),
    ack: ({ id, amountMinor }: typeof small, isRepeat = false) =>
      sounds.receiptSoundAck({ dayDate: DAY, durableProof: { checkId: id, amountMinor } }, scope(), isRepeat),
    heard: () => sleep(0).then(() => played),
  };
}

afterEach(() => void vi.useRealTimers());

test.each([
  [{ amountMinor: 49_999 }, "small"],
  [{ amountMinor: 199_999 }, "medium"],
  [{ amountMinor: 200_000, status: "confirmed" }, "large"],
  [{ amountMinor: 0 }, undefined],
  [{ amountMinor: 100.5 }, undefined],
  [{ amountMinor: 100, status: "pending" }, undefined],
  [{ amountMinor: 100, voided: true }, undefined],
])("%j sounds %s", (check, kind) => {
  expect(receiptSoundKind({ id: "1", ...check })).toBe(kind);
});

test("the first list is silent, and of two new checks only the latest ever sounds, from whichever source", async () => {
  const { read, feed, heard } = setUp();
  read([small]);
  feed([small]);
  expect(await heard()).toEqual([]);
  read([large, medium, small]);
  // Lets the large sound start before the last read, whose latest check is the medium one and
  // would otherwise cancel it.
  await heard();
  feed([large, medium, small]);
  read([medium, small]);
  expect(await heard()).toEqual(["large"]);
});

test("after a gap or somebody else's list the next one is only remembered", async () => {
  const { read, scope, heard } = setUp();
  read([]);
  vi.setSystemTime(Date.now() + 31_000);
  read([small]);
  await heard();
  // The other employee's list is refused and resets the window, so the large check in the next
  // read follows nothing.
  read([medium], scope(), { employeeId: "8" });
  read([large, small]);
  expect(await heard()).toEqual([]);
});

test("an older check that a deletion uncovers in the feed is no news", async () => {
  const { feed, heard } = setUp();
  feed([medium]);
  // Id 1 is new here, but its 10:00 is earlier than the watermark of 11:00.
  feed([small]);
  await heard();
  feed([large, small]);
  expect(await heard()).toEqual(["large"]);
});

test.each([
  ["left before it and lacks the check", true, [], ["medium"]],
  ["left after it and has the check", false, [medium], ["medium"]],
  ["left after it and lacks the check", false, [], []],
  ["shows another amount", false, [{ ...medium, amountMinor: 60_000 }], []],
])("an acknowledgement, then a read that %s", async (_case, isEarlier, checks, expected) => {
  const { read, scope, ack, heard } = setUp();
  read([]);
  // Taken before `ack`, so its `ackOrder` is 0 against the cue's 1 and the read cannot cancel the
  // sound.
  const earlier = scope();
  ack(medium);
  read(checks, isEarlier ? earlier : scope());
  expect(await heard()).toEqual(expected);
});

test("a check that the outbox delivered stays silent, in the next read too", async () => {
  const { read, ack, heard } = setUp();
  read([]);
  // A repeat is marked as seen without a sound, so the read finds nothing new.
  ack(small, true);
  read([small]);
  expect(await heard()).toEqual([]);
});

test.each(Object.entries(SAMPLES))("the browser decodes the %s sound, short and unclipped", async (_kind, text) => {
  const bytes = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
  // The context only decodes; its single frame is never rendered.
  const sound = await new OfflineAudioContext(1, 1, 44_100).decodeAudioData(bytes.buffer);
  const peak = sound.getChannelData(0).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  expect([sound.duration < 1, peak > 0.4, peak < 0.9]).toEqual([true, true, true]);
});
