// What the memes are drawn from: SVG on a square of 100, bold enough to be read at 40 px.

export const INK = "#2b2233";
export const GOLD = "#ffcc33";
export const PINK = "#ff9db5";
export const WHITE = "#fff";

export function dot(x: number, y: number, radius: number, fill = INK): string {
  return `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`;
}

export function shape(path: string, fill: string): string {
  return `<path d="${path}" fill="${fill}" stroke="${INK}" stroke-width="2"/>`;
}

export function line(path: string, colour = INK, width = 2.4): string {
  return `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}"/>`;
}

/**
 * The content is scaled first, then turned, then moved, so `x` and `y` are not scaled: a dot at
 * 10,0 placed at 50,40 with scale 2 lands at 70,40.
 */
export function at(x: number, y: number, content: string, { scale = 1, turn = 0 } = {}): string {
  return `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${scale})">${content}</g>`;
}

/**
 * The copy is flipped about x = 0, so the content must be drawn around that axis and be moved with
 * `at` afterwards.
 */
export function mirrored(content: string): string {
  return `${content}<g transform="scale(-1 1)">${content}</g>`;
}

/** A leg or a tail, with its outline. */
export function limb(path: string, fur: string): string {
  // The fur, 7 wide, lies over ink 11 wide, which leaves an edge of 2 on either side. The other
  // way round the fur would be hidden.
  return line(path, INK, 11) + line(path, fur, 7);
}

/**
 * One eye each, to the right of the middle; `head` mirrors it for the other.
 */
const EYES = {
  open: dot(11, -2, 3.8) + dot(12.2, -3.3, 1.3, WHITE),
  glad: line("M6 -1q5 -7 10 0"),
  shut: line("M6 -2q5 5 10 -1"),
  wide: `<circle cx="11" cy="-3" r="8" fill="${WHITE}" stroke="${INK}" stroke-width="2"/>${dot(11, -3, 2)}`,
  bored: dot(11, -1, 3.2) + line("M4 -3h14", INK, 3),
  sad: dot(11, -1, 4.6) + dot(12.5, -2.6, 1.7, WHITE) + line("M5 -12l11 4"),
  night: `${dot(11, -2, 6.5, GOLD)}<ellipse cx="11" cy="-2" rx="1.8" ry="5" fill="${INK}"/>`,
};

/**
 * Whole mouths around x = 0, because `head` adds them without mirroring.
 */
export const MOUTHS = {
  smile: mirrored(line("M0 8q3 6 8 1")),
  frown: line("M-6 15q6 -7 12 0"),
  flat: line("M-6 13h12"),
  // Grows downwards while the upper edge hardly moves: size 4 reaches from 8.6 to 15.4, size 10
  // from 8 to 22.
  open: (size: number) =>
    `<ellipse cy="${10 + size / 2}" rx="${3 + size / 2}" ry="${1 + size * 0.6}" fill="#b3364f" stroke="${INK}" stroke-width="2"/>`,
};

/** Around the middle of the face, about 58 wide. */
export function head(fur: string, eyes: keyof typeof EYES, mouth: string, worn = ""): string {
  const outline = "M-26 -9L-25 -33L-9 -21Q0 -23 9 -21L25 -33L26 -9C36 14 20 24 0 24S-36 14 -26 -9Z";
  const half = `<path d="M21 -25l-7 6l7 4z" fill="${PINK}"/>${EYES[eyes]}${line("M22 6l13 -2M22 11l12 3", INK, 1.4)}`;
  // Later parts cover earlier ones, so what is worn comes last.
  return `${shape(outline, fur)}${mirrored(half)}<path d="M-3.5 4h7l-3.5 4z" fill="${PINK}"/>${mouth}${worn}`;
}

/** Sitting, under a head at the same point. */
export function body(fur: string): string {
  // Begins at 15 while the chin reaches 24, so the two overlap and the one drawn later covers the
  // other.
  return shape("M-15 15C-28 35 -26 54 -16 54H16C26 54 28 35 15 15Z", fur) + mirrored(line("M6 42v12", INK, 1.6));
}

export const CROWN = shape("M-12 -20l-3 -17l9 7l6 -11l6 11l9 -7l-3 17z", GOLD);
export const STAR = `<path d="M0 -8Q1 -1 8 0Q1 1 0 8Q-1 1 -8 0Q-1 -1 0 -8" fill="${WHITE}"/>`;
export const HEART = `<path d="M0 7C-13 -2 -6 -11 0 -4C6 -11 13 -2 0 7" fill="#e8406a"/>`;
export const DROP = `<path d="M0 -6C7 3 4 6 0 6S-7 3 0 -6" fill="#2f8fe8"/>`;
export const NOTE = dot(0, 0, 4, WHITE) + line("M3 0v-14l6 3", WHITE);
export const CLOUD = shape("M-18 7a8 8 0 0 1 0 -15a13 11 0 0 1 23 -4a10 10 0 0 1 15 6a7 7 0 0 1 -2 13z", "#6d7088");
/**
 * Drawn in the coordinates of the whole square, around x = 50, unlike the small figures above,
 * which lie around 0,0.
 */
export const THRONE =
  shape("M20 98V26q30 -34 60 0V98z", GOLD) +
  shape("M27 90V29q23 -25 46 0V90z", "#c23350") +
  shape("M11 70h14v32h-14zM75 70h14v32h-14z", GOLD);
