// One drawing for each caption of the catalogue. `time` runs from 0 to 1 and round again; a still is its start.
import {
  at,
  body,
  CLOUD,
  CROWN,
  DROP,
  dot,
  GOLD,
  HEART,
  head,
  INK,
  limb,
  line,
  MOUTHS,
  mirrored,
  NOTE,
  PINK,
  STAR,
  shape,
  THRONE,
  WHITE,
} from "./figures";

const GINGER = "#f7a24b";
const GREY = "#b9c0cc";
const CREAM = "#fdebd0";
const BLACK = "#403a52";
const { smile, frown, flat, open } = MOUTHS;

/**
 * Goes from -1 to 1 and back. `times` must be whole, or the last frame would not lead into the
 * first: with 2 the peak comes at 0.125 and again at 0.625.
 */
const swing = (time: number, times = 1) => Math.sin(2 * Math.PI * time * times);
/**
 * The fur colour is the first argument of `head`, so the body takes it from there. The head comes
 * second and lies over the body.
 */
const cat = (...face: Parameters<typeof head>) => body(face[0]) + head(...face);

/** Copies that travel one after another, growing at the start of the way and gone at its end. */
function stream(time: number, figure: string, [x, y]: [number, number], [across, down]: [number, number]): string {
  // The two copies are half a way apart. At time 0 they stand at 0.2 and 0.7 with scales of about
  // 0.77 and 0.9, so a still shows both. The remainder throws a copy from the end back to the
  // start, which nobody sees because its scale is 0 at both.
  const copies = [0.2, 0.7].map((lead) => {
    const part = (time + lead) % 1;
    return at(x + across * part, y + down * part, figure, { scale: Math.sin(Math.PI * part) ** 0.5 });
  });
  return copies.join("");
}

/**
 * The stars take turns: while one grows to 1.2 the other shrinks to 0.4.
 */
function twinkles(time: number): string {
  return at(12, 16, STAR, { scale: 0.8 + 0.4 * swing(time) }) + at(88, 24, STAR, { scale: 0.8 - 0.4 * swing(time) });
}

/**
 * One wave, crest and trough, is 40 wide, so a shift of 40 over the loop ends on the same picture.
 * The strip reaches from -10 to 170 and, fully shifted, from -50 to 130, which still covers the
 * width of 100.
 */
function waves(time: number, height: number, fill: string): string {
  return at(-40 * time, height, shape(`M-10 0q10 -8 20 0${"t20 0".repeat(8)}V40H-10z`, fill));
}

/**
 * Keyed by the catalogue's id. Drawings are in units of a 100 by 100 square, and in a joined
 * string the later figure covers the earlier one.
 */
const SCENES: Readonly<Record<string, [background: string, draw: (time: number) => string]>> = {
  "leader-01-roar": [
    "#5b8def",
    (time) => {
      const cup = shape("M-10 -20h20q0 17 -8 19v5h6v5h-16v-5h6v-5q-8 -2 -8 -19z", GOLD);
      // Paw and cup share the lift, so the cup stays in the paw: at 5 the paw ends at height 51
      // and the cup stands at 39.
      const lift = 5 * swing(time, 2);
      return (
        limb(`M56 82L83 ${46 + lift}`, GINGER) +
        at(83, 34 + lift, cup) +
        at(40, 52, cat(GINGER, "glad", open(8 + 3 * swing(time, 2)))) +
        at(12, 12, STAR, { turn: 90 * time })
      );
    },
  ],
  "leader-02-headphones": [
    "#9b6be8",
    (time) => {
      // Handed to `head` as part of the face, so that they nod and turn with it while the body
      // below stays still.
      const phones =
        line("M-30 0C-32 -42 32 -42 30 0", "#17c3b2", 5) + mirrored(shape("M26 -11h6q6 0 6 11t-6 11h-6z", "#17c3b2"));
      return (
        at(50, 58, body(CREAM)) +
        at(50, 56 + 2 * swing(time, 4), head(CREAM, "glad", smile, phones), { turn: 10 * swing(time, 2) }) +
        stream(time, NOTE, [86, 38], [2, -28])
      );
    },
  ],
  "leader-03-dancing-cats": [
    "#ef6f9c",
    (time) => {
      // The sign of `beat` picks the side, its size the height of the hop. At 1 the cat is 5
      // higher, leans by 12 degrees and has its left paw at 34 and its right one at 2; at -1 the
      // paws change places. The second cat gets the opposite beat.
      const dancer = (x: number, fur: string, beat: number) =>
        at(
          x,
          50 - 5 * Math.abs(beat),
          limb(`M-14 30L-34 ${18 + 16 * beat}M14 30L34 ${18 - 16 * beat}`, fur) + cat(fur, "glad", open(4)),
          { scale: 0.7, turn: 12 * beat },
        );
      return (
        dancer(27, GINGER, swing(time, 2)) + dancer(73, GREY, -swing(time, 2)) + stream(time, NOTE, [48, 28], [0, -16])
      );
    },
  ],
  "leader-04-black-cat": [
    "#7f8fe0",
    (time) => {
      // A blink: of 32 frames it takes those from 20 to 23, a quarter of a second at 16 frames a
      // second.
      const eyes = time > 0.6 && time < 0.72 ? "glad" : "night";
      return (
        dot(80, 20, 14, CREAM) +
        limb(`M62 96Q90 96 ${86 + 7 * swing(time)} 62`, BLACK) +
        at(44, 52, cat(BLACK, eyes, smile), { scale: 1.1 })
      );
    },
  ],
  "leader-05-petting": [
    "#63cfa5",
    (time) => {
      const glove = line("M12 -3L60 -22", "#4468c9", 15) + limb("M12 -4L-14 -3M12 0L-16 3M12 -1L-4 8", "#f5c6a0");
      const medal = line("M-9 23l9 10l9 -10", "#c23350", 4) + dot(0, 35, 6, GOLD);
      return (
        at(48, 57, cat(GREY, "glad", smile, medal), { turn: 4 * swing(time) }) +
        at(52 + 9 * swing(time), 28, glove) +
        stream(time, HEART, [12, 52], [0, -42])
      );
    },
  ],
  "leader-06-throne-loop": [
    "#6a4bb5",
    (time) =>
      THRONE +
      limb(`M60 78L${78 + 5 * swing(time, 2)} 58`, GINGER) +
      at(50, 54, body(GINGER), { scale: 0.85 }) +
      at(50, 54, head(GINGER, "glad", smile, CROWN), { scale: 0.9, turn: 7 * swing(time) }) +
      twinkles(time),
  ],
  "leader-07-throne": [
    "#35a8b0",
    (time) =>
      THRONE +
      at(50, 62, cat(WHITE, "open", smile, at(4, 6, CROWN, { scale: 1.25, turn: 12 })), { scale: 0.72 }) +
      twinkles(time),
  ],
  "last-01-cry": [
    "#bcd7f0",
    (time) =>
      at(50, 52 + swing(time, 4), cat(GINGER, "shut", open(6 + 2 * swing(time, 2))), { scale: 1.15 }) +
      stream(time, DROP, [33, 56], [-20, 36]) +
      stream(time, DROP, [67, 56], [20, 36]),
  ],
  "last-02-kitten-defeat": [
    "#c9c3e6",
    (time) => {
      // The pole's foot is at the origin, so the flag turns about its foot. Both edges of the
      // cloth bend by the same amount, which keeps its height while it waves.
      const flag =
        line("M0 0V-62") + shape(`M0 -62q-12 ${6 * swing(time, 2)} -26 0v17q14 ${6 * swing(time, 2)} 26 0z`, WHITE);
      return (
        at(42, 68, head(GREY, "sad", frown), { turn: -8 }) +
        at(84, 88, flag, { turn: 9 * swing(time), scale: 1.2 }) +
        limb("M16 93h12M66 93l17 -5", GREY)
      );
    },
  ],
  "last-03-stunned": [
    "#f6d365",
    (time) => {
      // A third of the loop lies between neighbours. The quarter added to the height makes the
      // path an ellipse, 32 to each side and 6 up and down: at time 0 the first star is at 50, 20.
      const stars = [0, 1, 2].map((star) =>
        at(50 + 32 * swing(time + star / 3), 14 + 6 * swing(time + star / 3 + 0.25), STAR),
      );
      return at(50 + 1.5 * swing(time, 4), 60, cat(GREY, "wide", open(4)), { scale: 1.2 }) + stars.join("");
    },
  ],
  "last-04-poop-cat": [
    "#b5e0a0",
    (time) => {
      const heap = shape("M-17 0q-4 -9 5 -11q-2 -8 7 -9q4 -2 4 -7q10 4 8 9q8 1 7 8q8 2 4 10z", "#9a6238");
      // It crosses once in a loop but rises and falls twice, which makes its path a figure of
      // eight.
      const fly = dot(0, -3, 3, WHITE) + dot(0, 0, 2.4);
      return (
        at(35, 52, cat(CREAM, "bored", frown), { turn: -8 + 4 * swing(time), scale: 0.95 }) +
        at(79, 96, heap) +
        at(80 + 10 * swing(time), 54 + 6 * swing(time, 2), fly)
      );
    },
  ],
  "last-05-priplyli": [
    "#cdeaf7",
    (time) => {
      // The hull comes after the cat and hides its lower part; the waves come last and hide the
      // hull's bottom. Cat and hull are one figure, so they tilt together, between 4 and 16
      // degrees.
      const boat = cat(GINGER, "bored", flat) + shape("M-46 24H46L30 52H-30Z", "#b87a45");
      return (
        at(50, 44 + 2 * swing(time, 2), boat, { turn: 10 + 6 * swing(time), scale: 0.95 }) + waves(time, 84, "#3d9be9")
      );
    },
  ],
  "last-06-no-words": [
    "#e9a07c",
    () =>
      at(44, 65, cat(GREY, "bored", flat), { scale: 1.05 }) +
      shape("M52 4h38q6 0 6 6v10q0 6 -6 6H82l-6 9v-9H52q-6 0 -6 -6V10q0 -6 6 -6z", WHITE) +
      [59, 71, 83].map((x) => dot(x, 15, 3.4)).join(""),
  ],
  "last-07-curse": [
    "#b39ddb",
    () =>
      at(50, 72, cat(CREAM, "sad", frown)) +
      shape("M52 22l-9 14h7l-4 13l15 -18h-7l5 -9z", GOLD) +
      at(50, 19, CLOUD, { scale: 1.25 }) +
      at(16, 38, DROP) +
      at(85, 40, DROP),
  ],
  "last-08-fairy": [
    "#f4a6cf",
    () => {
      // Only one half: wing, ear and inner ear. `mirrored` makes the pair, which is drawn before
      // the mouse and so lies behind it.
      const side =
        shape("M8 24C44 -4 46 46 8 32Z", "#d8f4ff") + shape("M6 -20a14 14 0 1 1 12 14z", GREY) + dot(20, -19, 7, PINK);
      const mouse = shape("M-8 12L-20 48H20L8 12Z", "#9b6be8") + shape("M0 20C-36 -2 -14 -20 0 -20S36 -2 0 20Z", GREY);
      return (
        line("M62 78L86 34", INK, 3) +
        at(44, 46, mirrored(side) + mouse + mirrored(dot(8, -2, 2.8)) + dot(0, 16, 4, PINK)) +
        at(87, 28, STAR, { scale: 1.5 })
      );
    },
  ],
  "last-09-kardo": [
    "#8fc7c0",
    () =>
      shape("M60 -2H102V102H60Z", "#a9683a") +
      shape("M70 10H94V42H70ZM70 68H94V96H70Z", "#c58450") +
      dot(70, 55, 4, GOLD) +
      limb("M40 88L62 72", GINGER) +
      at(31, 54, cat(GINGER, "sad", open(3)), { scale: 0.9, turn: 6 }),
  ],
};

/**
 * An id without a scene stops the run instead of leaving an empty picture, so a new meme in the
 * catalogue needs its entry above. At a size of 160 one unit of a drawing is 1.6 pixels.
 */
export function frameOf(id: string, time: number, size: number): string {
  const [background, draw] = SCENES[id] ?? [];
  if (!draw) throw new Error(`[memes] nothing is drawn for "${id}"`);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 100 100" stroke-linejoin="round" stroke-linecap="round"><path d="M0 0H100V100H0Z" fill="${background}"/>${draw(time)}</svg>`;
}
