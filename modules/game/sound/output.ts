// The page's one audio output, the switch that allows it, and the game's short tunes.
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { readStored, writeStored } from "../../../lib/storage";

const SWITCH_KEY = "tk:gamif:sound";

type Tune = readonly (readonly [hertz: number, offsetMs: number])[];

const CHECK_TUNE: Tune = [[880, 0]];
// biome-ignore format: a tune to a line
const TUNES = new Map<string, Tune>([
  ["rankup", [[660, 0], [880, 80], [1175, 160]]],
  ["badge", [[784, 0], [1047, 90]]],
  ["record", [[988, 0], [1319, 100]]],
  ["level", [[523, 0], [659, 80], [784, 160], [1047, 260]]],
]);

let context: AudioContext | undefined;

export function gamifSoundEnabled(): boolean {
  return readStored(SWITCH_KEY) === "1";
}

/** None while nothing may sound. */
export function audibleOutput(): AudioContext | undefined {
  return gamifSoundEnabled() && context?.state === "running" ? context : undefined;
}

/** A browser lets a page make sound only from within a person's own gesture. */
export function unlockGamifAudio(event?: Event): void {
  if (!event?.isTrusted || navigator.userActivation?.isActive === false || !gamifSoundEnabled()) return;
  try {
    context ??= new (globalThis.AudioContext ?? Reflect.get(globalThis, "webkitAudioContext"))();
    if (context.state !== "running") context.resume().catch(() => undefined);
  } catch {
    // A browser without audio stays silent.
  }
}

export function syncGamifSoundToggle(): void {
  const toggle = document.getElementById("checkSoundToggle");
  if (!toggle) return;
  const isOn = gamifSoundEnabled();
  toggle.ariaPressed = String(toggle.classList.toggle("is-on", isOn));
  toggle.title = isOn ? "Звук празднования включён" : "Звук празднования выключен";
  paint(toggle, icon(isOn ? "volume-2" : "volume-x"));
}

export function setGamifSound(isOn: boolean, event?: Event): void {
  writeStored(SWITCH_KEY, isOn ? "1" : "0");
  syncGamifSoundToggle();
  unlockGamifAudio(event);
}

function playNote(output: AudioContext, frequency: number, start: number): void {
  const note = new OscillatorNode(output, { type: "triangle", frequency });
  const volume = output.createGain();
  volume.gain.setValueAtTime(0.0001, start);
  volume.gain.exponentialRampToValueAtTime(0.16, start + 0.012);
  volume.gain.exponentialRampToValueAtTime(0.0001, start + 0.22);
  note.connect(volume).connect(output.destination);
  note.start(start);
  note.stop(start + 0.24);
}

export function playGamifSound(kind: string): void {
  const output = audibleOutput();
  if (!output) return;
  try {
    for (const [hertz, offsetMs] of TUNES.get(kind) ?? CHECK_TUNE)
      playNote(output, hertz, output.currentTime + offsetMs / 1000);
  } catch {
    // A sound that fails is silence.
  }
}
