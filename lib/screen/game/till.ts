// Plays the three till sounds. The bank is fetched at the first need; what failed stays silent for this till's life.
import type { ReceiptSoundBank, ReceiptSoundKind } from "../../../contracts/game-feedback";
import { waitAtMost } from "../../async";
import { globals } from "../../globals";

const LIMIT_MS = 6000;
const LONGEST_TEXT = 4 * 1024 * 1024;
const LONGEST_SECONDS = 15;

export interface Till {
  isAudible(): boolean;
  /** Answers the way to start the sound, or nothing when it cannot be had. Never rejects. */
  prepare(kind: ReceiptSoundKind): Promise<(() => void) | undefined>;
  stop(): void;
}

/** `audibleOutput` gives nothing while nothing may sound. */
export function createTill(audibleOutput: () => AudioContext | undefined): Till {
  let bank: Promise<ReceiptSoundBank | undefined> | undefined;
  let playing: AudioBufferSourceNode | undefined;
  const samples = new Map<ReceiptSoundKind, Promise<AudioBuffer | undefined>>();

  async function receiptBuffer(kind: ReceiptSoundKind, output: AudioContext): Promise<AudioBuffer | undefined> {
    bank ??= waitAtMost(globals.loadReceiptBank(), LIMIT_MS);
    const text = (await bank)?.[kind];
    if (!text || text.length > LONGEST_TEXT) return undefined;
    const bytes = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
    const sample = await waitAtMost(output.decodeAudioData(bytes.buffer), LIMIT_MS);
    return sample && sample.duration > 0 && sample.duration <= LONGEST_SECONDS ? sample : undefined;
  }

  function start(buffer: AudioBuffer, output: AudioContext): void {
    playing?.stop();
    const source = new AudioBufferSourceNode(output, { buffer });
    source.addEventListener("ended", () => {
      if (playing === source) playing = undefined;
    });
    source.connect(output.destination);
    source.start();
    playing = source;
  }

  return {
    stop: () => playing?.stop(),
    isAudible: () => audibleOutput() !== undefined && !document.hidden && navigator.onLine,
    async prepare(kind) {
      const output = audibleOutput();
      if (!output) return undefined;
      if (!samples.has(kind))
        samples.set(
          kind,
          receiptBuffer(kind, output).catch(() => undefined),
        );
      const sample = await samples.get(kind);
      return sample && (() => start(sample, output));
    },
  };
}
