// Synthesises the three till sounds. The result is committed; after a change run `npm run sounds`.
import { writeFileSync } from "node:fs";

const RATE = 12_000;
const PEAK = 0.6;
const TARGET = new URL("../modules/game/sound/samples.ts", import.meta.url);

/** Loudness by the seconds since the sound began. */
type Voice = (time: number) => number;

/** Struck metal: overtones that are no multiples of each other, the higher ones dying sooner. */
function metal(at: number, hertz: number, ring: number, loudness = 1): Voice {
  return (time) => {
    const age = time - at;
    if (age < 0) return 0;
    const overtone = (ratio: number) =>
      (Math.sin(2 * Math.PI * hertz * ratio * age) * Math.exp((-age * ratio) / ring)) / ratio ** 2;
    return loudness * Math.min(1, age / 0.002) * (overtone(1) + overtone(1.51) + overtone(2.02));
  };
}

const coin = (at: number, hertz: number) => metal(at, hertz, 0.045, 0.55);
const bell = (at: number, hertz: number) => metal(at, hertz, 0.16);
const drawer = (at: number) => metal(at, 210, 0.018, 0.9);

const SOUNDS = {
  small: { seconds: 0.3, voices: [coin(0, 2350), coin(0.075, 2790)] },
  medium: { seconds: 0.6, voices: [drawer(0), drawer(0.045), bell(0.09, 2093)] },
  large: {
    seconds: 0.9,
    voices: [
      drawer(0),
      drawer(0.045),
      bell(0.09, 1568),
      bell(0.19, 2093),
      bell(0.29, 2637),
      coin(0.42, 2790),
      coin(0.5, 2350),
      coin(0.55, 2900),
    ],
  },
};

/** One byte a sample, with finer steps where the sound is quiet. */
function muLaw(sample: number): number {
  const biased = Math.round(Math.abs(sample) * 32_635) + 132;
  const segment = 31 - Math.clz32(biased) - 7;
  return ~((sample < 0 ? 0x80 : 0) | (segment << 4) | ((biased >> (segment + 3)) & 0x0f)) & 0xff;
}

function chunk(name: string, ...parts: Buffer[]): Buffer {
  const body = Buffer.concat(parts);
  const length = Buffer.alloc(4);
  length.writeUInt32LE(body.length);
  return Buffer.concat([Buffer.from(name), length, body]);
}

function waveFile({ seconds, voices }: { seconds: number; voices: Voice[] }): Buffer {
  const samples = Array.from({ length: Math.round(seconds * RATE) }, (_unused, place) => {
    const time = place / RATE;
    return voices.reduce((sum, voice) => sum + voice(time), 0) * Math.min(1, (seconds - time) / 0.08);
  });
  const gain = PEAK / Math.max(...samples.map(Math.abs));
  const format = Buffer.alloc(18);
  // μ-law, one channel, samples and bytes a second (two words each), bytes and bits a sample.
  for (const [place, word] of [7, 1, RATE, 0, RATE, 0, 1, 8].entries()) format.writeUInt16LE(word, place * 2);
  const data = Buffer.from(samples.map((sample) => muLaw(sample * gain)));
  return chunk("RIFF", Buffer.from("WAVE"), chunk("fmt ", format), chunk("data", data));
}

const members = Object.entries(SOUNDS).map(
  ([kind, sound]) => `  ${kind}:\n    "${waveFile(sound).toString("base64")}",\n`,
);
writeFileSync(TARGET, `// Made by scripts/make-sounds.ts.\nexport const SAMPLES = {\n${members.join("")}};\n`);
