/*
 * Paints a player for a recording and runs the players under a root element. `audioHtml` gives the
 * markup; `bindAudio` listens once on the root, so players painted later work too. Clicks and the
 * slider act on the `audio` element alone, and its events then lead to `paint`, which reads the
 * state back from it. The element is thus the one source of truth for position and playing, and
 * pausing from elsewhere shows as well.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { twoDigits } from "../../../lib/text";

/**
 * The order in which the button goes round: 1, 1.5, 2, 0.75, then 1 again.
 */
const SPEEDS = [1, 1.5, 2, 0.75];
/**
 * The slider counts in thousandths of the length, not in seconds, so it needs no new range once
 * the length is known.
 */
const STEPS = 1000;

/** Minutes and seconds. */
export function audioTime(seconds = 0): string {
  // NaN, infinity and negative values become 0:00. 75.9 seconds are cut to 75 and give 1:15.
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;
}

interface Sound {
  url: string;
  label: string;
  id?: string;
  /** Seconds. */
  duration?: number;
}

/** Loads nothing before it is played. */
export function audioHtml({ url, label, id = "", duration = 0 }: Sound): Html {
  // `data-duration` keeps the length given by the caller, for `durationOf` to fall back on; zero
  // stands for unknown.
  return html`<div class="tq-audio" data-key="${id || url}" data-attachment-id="${id}" data-duration="${duration}" data-playing="false">
    <audio preload="none" src="${url}"></audio>
    <button class="tq-play" type="button" data-audio-toggle aria-label="Воспроизвести: ${label}">${icon("play")}${icon("pause")}</button>
    <div class="tq-track"><b>${label}</b>
      <input type="range" min="0" max="${STEPS}" value="0" disabled data-audio-seek aria-label="Позиция воспроизведения" aria-valuetext="0:00">
      <span class="note" data-audio-time>0:00${duration > 0 && ` / ${audioTime(duration)}`}</span></div>
    <button class="tq-speed" type="button" data-audio-speed aria-label="Скорость воспроизведения: 1">1×</button>
  </div>`;
}

interface Player {
  sound: HTMLAudioElement;
  block: HTMLElement;
}

function playerOf(target: EventTarget | null): Player | undefined {
  // Works from the `audio` element as well as from a button or the slider, since all of them lie
  // inside the block.
  const block = target instanceof Element ? target.closest<HTMLElement>(".tq-audio") : null;
  const sound = block?.querySelector("audio");
  return block && sound ? { block, sound } : undefined;
}

/** A recording made in the browser does not know its own length until it has been played through. */
function durationOf({ block, sound }: Player): number {
  // The browser's own value is preferred once it is finite and above zero. The result may be 0,
  // which callers take as unknown.
  return Number.isFinite(sound.duration) && sound.duration > 0 ? sound.duration : Number(block.dataset.duration);
}

function paint(player: Player): void {
  const { block, sound } = player;
  const duration = durationOf(player);
  const position = audioTime(sound.currentTime);
  block.dataset.playing = String(!sound.paused);
  const seek = block.querySelector<HTMLInputElement>("[data-audio-seek]");
  const time = block.querySelector("[data-audio-time]");
  if (seek) {
    // Capped at 1, as the given length may be a little shorter than the sound. At 30 of 120
    // seconds the share is 0.25: the slider stands at 250 and `--played` is 25%.
    const share = duration ? Math.min(1, sound.currentTime / duration) : 0;
    // Without a length a slider position cannot be turned into seconds.
    seek.disabled = !duration;
    seek.value = String(Math.round(share * STEPS));
    seek.style.setProperty("--played", `${share * 100}%`);
    seek.setAttribute("aria-valuetext", position);
  }
  if (time) time.textContent = duration ? `${position} / ${audioTime(duration)}` : position;
}

/** Moves a player to that second, and starts it. */
export async function playFrom(block: Element, seconds: number): Promise<void> {
  const player = playerOf(block);
  if (!player) return;
  // Nothing is loaded beforehand, so playing comes first: once the promise resolves, the sound has
  // data to seek in. If playing fails, the error goes to the caller and the position stays.
  await player.sound.play();
  player.sound.currentTime = Math.max(0, seconds);
}

/** The players inside `root`, wherever they are painted. One plays at a time. */
export function bindAudio(root: HTMLElement, failed: (text: string) => void, signal: AbortSignal): void {
  async function toggle({ sound }: Player): Promise<void> {
    if (!sound.paused) return sound.pause();
    // The others are paused before this one starts, so two never sound together after a click.
    for (const other of root.querySelectorAll("audio")) if (other !== sound) other.pause();
    try {
      await sound.play();
    } catch (error) {
      // Pausing while the sound is still loading rejects the waiting `play()` with an AbortError.
      // That was the person's wish, not a failure to report.
      const isStopped = error instanceof DOMException && error.name === "AbortError";
      if (!isStopped) failed("Не удалось воспроизвести запись. Проверь соединение и попробуй ещё раз.");
    }
    return undefined;
  }

  function changeSpeed({ sound }: Player, button: Element): void {
    // A rate that is not in the list gives -1 + 1 = 0, so the round starts again at 1.
    const speed = SPEEDS[(SPEEDS.indexOf(sound.playbackRate) + 1) % SPEEDS.length] ?? 1;
    // A load resets the speed to the default one.
    sound.defaultPlaybackRate = speed;
    sound.playbackRate = speed;
    button.textContent = `${speed.toLocaleString("ru-RU")}×`;
    button.setAttribute("aria-label", `Скорость воспроизведения: ${speed.toLocaleString("ru-RU")}`);
  }

  function onClick({ target }: Event): void {
    const player = playerOf(target);
    const button = target instanceof Element && target.closest("button");
    if (!player || !button) return;
    if (button.matches("[data-audio-toggle]")) void toggle(player);
    if (button.matches("[data-audio-speed]")) changeSpeed(player, button);
  }

  function onInput({ target }: Event): void {
    const player = playerOf(target);
    if (!player || !(target instanceof HTMLInputElement) || !target.matches("[data-audio-seek]")) return;
    // Position 250 in a recording of 80 seconds means 0.25 * 80 = 20 seconds. The label follows by
    // way of the events of the sound.
    player.sound.currentTime = (Number(target.value) / STEPS) * durationOf(player);
  }

  function onSound({ target }: Event): void {
    const player = target instanceof HTMLAudioElement && playerOf(target);
    if (player) paint(player);
  }

  root.addEventListener("click", onClick, { signal });
  root.addEventListener("input", onInput, { signal });
  // Events of a sound do not bubble.
  for (const type of ["play", "pause", "ended", "timeupdate", "seeked", "loadedmetadata"])
    root.addEventListener(type, onSound, { capture: true, signal });
  // The signal removes the listeners, but a sound would play on without them.
  signal.addEventListener("abort", () => {
    for (const sound of root.querySelectorAll("audio")) sound.pause();
  });
}
