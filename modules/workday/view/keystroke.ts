// The typed character is on screen first, and the figures that follow from it one frame later. On a slow phone
// that is the difference between a field that keeps up with the fingers and one that does not. What others have
// changed is painted with them, and what one live tick brings in two replies is painted once.
import { waitAtMost } from "../../../lib/async";

/** A field has just been entered or typed in for this long: the next key is likely on its way. */
const PAUSE_MS = 500;

/** Somebody who types without a pause still hears from the server this often. */
const LONGEST_WAIT_MS = 1500;

/** The day's reply comes right after that of its checks. On a bad line the checks do not wait for it. */
const TICK_PATIENCE_MS = 1000;

/** A key is let go of after a tenth of a second, and whoever holds it down still sees the figures change. */
const LONGEST_PRESS_MS = 200;

let catchUp = () => {};
let awaitsFrame = false;
let pause: ReturnType<typeof setTimeout> | undefined;
let isCatchingUp = false;
let isKeyDown = false;
let keyReleased = () => {};
/** A live tick is on its way: whether something has been left out for it. */
let tick: { isOwed: boolean } | undefined;
let pauseBegins = () => {};
let nextPause: Promise<void> | undefined;

/** While true, what only follows from other people's news may wait: a repaint comes with the pause. */
export function keysAreComing(): boolean {
  return pause !== undefined;
}

/** For a read that nobody waits for, whose answer would hold up a key. Nothing to wait for while nobody types. */
export function typingPause(): Promise<unknown> | undefined {
  if (!keysAreComing()) return undefined;
  nextPause ??= new Promise((resolve) => {
    pauseBegins = resolve;
  });
  return waitAtMost(nextPause, LONGEST_WAIT_MS);
}

export function afterNextFrame(work: () => void): void {
  requestAnimationFrame(() => setTimeout(work));
}

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement && target.matches("#betaBoard :not([type=checkbox])");
}

function repaint(): void {
  isCatchingUp = true;
  try {
    catchUp();
  } finally {
    isCatchingUp = false;
  }
}

function endTyping(): void {
  pause = undefined;
  nextPause = undefined;
  pauseBegins();
}

function expectKeys({ target }: Event): void {
  const isTyping = isTextField(target);
  if (!isTyping && !keysAreComing()) return;
  clearTimeout(pause);
  const rest = () => {
    endTyping();
    repaint();
  };
  // What is pressed or chosen, unlike what is typed, shows at once.
  pause = setTimeout(rest, isTyping ? PAUSE_MS : 0);
}

export function keystrokeAwaitsFrame(): boolean {
  return awaitsFrame;
}

/** While true, a repaint of figures may be left out: one comes after the next key's frame, or with the pause. */
export function repaintIsComing(): boolean {
  return !isCatchingUp && (awaitsFrame || keysAreComing());
}

/** Answers whether the running tick will paint the new checks. */
export function leaveToTick(): boolean {
  if (tick) tick.isOwed = true;
  return tick !== undefined;
}

/** The board has just been painted with all that is known, and the tick owes nothing any more. */
export function noteRepaint(): void {
  if (tick) tick.isOwed = false;
}

/** A new check changes the feed, and with the day's reply the takings: the same cards and figures. */
export async function paintedOnce<Result>(read: () => Promise<Result>): Promise<Result> {
  // One that overtakes another also paints what that one has left out.
  const own = { isOwed: tick?.isOwed ?? false };
  tick = own;
  const end = () => {
    if (tick !== own) return;
    tick = undefined;
    if (own.isOwed && !keysAreComing()) repaint();
  };
  const patience = setTimeout(end, TICK_PATIENCE_MS);
  try {
    return await read();
  } finally {
    clearTimeout(patience);
    end();
  }
}

function notePress({ type }: Event): void {
  isKeyDown = type === "keydown";
  if (!isKeyDown) keyReleased();
}

/** A repaint takes about as long as a key stays down, so its release would wait for it. */
async function untilReleased(): Promise<void> {
  if (!isKeyDown) return;
  await waitAtMost(new Promise<void>((resolve) => (keyReleased = resolve)), LONGEST_PRESS_MS);
  await new Promise<void>(afterNextFrame);
}

function noteKeystroke({ target }: Event): void {
  if (awaitsFrame || !isTextField(target)) return;
  awaitsFrame = true;
  afterNextFrame(async () => {
    await untilReleased();
    awaitsFrame = false;
    repaint();
  });
}

export function repaintAfterKeystrokes(paint: () => void, signal: AbortSignal): void {
  catchUp = paint;
  addEventListener("input", noteKeystroke, { capture: true, signal });
  for (const type of ["keydown", "keyup"]) addEventListener(type, notePress, { capture: true, signal });
  for (const type of ["focusin", "input", "click"]) addEventListener(type, expectKeys, { capture: true, signal });
}
