// The academy's pictures, as SVG. People stand on the point (0, 0) and are about 200 high.

type Point = readonly [x: number, y: number];

const SKIN = "#e8b08c";
const SKIN_SHADE = "#c98a66";
const HAIR = "#4a2f2a";
const COAT = "#2f8f86";
const COAT_SHADE = "#23716a";
const TROUSERS = "#2c3654";
const SHOES = "#f1efe9";

/**
 * The first point moves the pen and later ones draw lines: [0, -134] and [43, -113] become "M0
 * -134L43 -113".
 */
function path(points: readonly Point[]): string {
  return points.map(([x, y], place) => `${place ? "L" : "M"}${x} ${y}`).join("");
}

function limb(points: readonly Point[], colour: string, width: number): string {
  const line = `fill="none" stroke-linecap="round" stroke-linejoin="round"`;
  return `<path d="${path(points)}" ${line} stroke="${colour}" stroke-width="${width}"/>`;
}

/**
 * The sleeve covers most of the first circle; the second is painted over it, a fifth of the
 * forearm beyond the hand point. For an elbow at [43, -113] and a hand at [20, -97] it sits at
 * [15.4, -93.8], so the hand continues the line of the forearm.
 */
function arm(shoulder: Point, elbow: Point, hand: Point, sleeve: string): string {
  const [x, y] = hand;
  return `<circle cx="${x}" cy="${y}" r="5.4" fill="${SKIN}"/>${limb([shoulder, elbow, hand], sleeve, 12)}
    <circle cx="${x + (x - elbow[0]) * 0.2}" cy="${y + (y - elbow[1]) * 0.2}" r="5.6" fill="${SKIN}"/>`;
}

/**
 * `foot` is a point on the ground. The trouser leg stops 9 above it to leave room for the shoe,
 * which reaches from 8 left to 13 right of the point, so the toes point to the right whatever the
 * pose.
 */
function leg(hip: Point, knee: Point, foot: Point, colour: string): string {
  const [x, y] = foot;
  return `${limb([hip, knee, [x, y - 9]], colour, 15)}
    <path d="M${x - 8} ${y}q0 -10 8 -10t13 10z" fill="${SHOES}"/>`;
}

interface Face {
  look: "squint" | "calm" | "smile";
  /** Degrees. */
  tilt?: number;
  /** How far the nose points aside. */
  turn?: number;
}

/**
 * Drawn around its own (0, 0), then moved and tilted about that point. The order is the layering:
 * back hair, neck, face, fringe, features. `turn` shifts the eyes, nose and mouth while the
 * outline stays, which is enough to suggest a turned head; with a turn of 6 the eyes are at 0 and
 * 12 instead of -6 and 6.
 */
function head([x, y]: Point, { look, tilt = 0, turn = 0 }: Face): string {
  const eye = (side: number) => {
    const at = turn + side * 6;
    return look === "squint"
      ? `<path d="M${at - 3} -2l6 1.4" stroke="${HAIR}" stroke-width="1.8" stroke-linecap="round"/>`
      : `<circle cx="${at}" cy="-1.5" r="1.9" fill="${HAIR}"/><circle cx="${at + 0.7}" cy="-2.2" r=".7" fill="#fff"/>`;
  };
  // A lookup by `look`: a new value in `Face` needs its own mouth here, or the type check fails.
  const mouth = { squint: "M-4 9q4 -2.4 8 0", calm: "M-3.4 8.6h6.8", smile: "M-5 6.6q5 6 10 0" }[look];
  return `<g transform="translate(${x} ${y}) rotate(${tilt})">
    <path d="M-19 2C-22 -26 22 -26 19 2C20 20 17 27 13 30H-13C-17 27 -20 20 -19 2Z" fill="${HAIR}"/>
    <rect x="-5" y="10" width="10" height="18" rx="4" fill="${SKIN_SHADE}"/>
    <path d="M-14 -3C-14 -18 14 -18 14 -3C14 9 7 17 0 17S-14 9 -14 -3Z" fill="${SKIN}"/>
    <path d="M-15 -2C-15 -18 -4 -19 4 -17C-1 -11 -8 -8 -15 -2ZM15 -2C15 -14 10 -17 3 -17C7 -11 11 -7 15 -2Z" fill="${HAIR}"/>
    ${look === "squint" ? `<path d="M0 17C-7 17 -14 9 -14 -3C-14 -8 -12 -12 -9 -14L1 -14Z" fill="${HAIR}" opacity=".42"/>` : ""}
    ${eye(-1)}${eye(1)}
    <path d="M${turn} 1l1.6 4h-2.4" fill="none" stroke="${SKIN_SHADE}" stroke-width="1.2"/>
    <path d="${mouth}" transform="translate(${turn} 0)" fill="none" stroke="#a8413f" stroke-width="1.8" stroke-linecap="round"/>
  </g>`;
}

/**
 * The stroke has the colour of the fill, so it rounds the corners and makes the coat 3 wider on
 * each side than the given outline.
 */
function coat(outline: string): string {
  return `<path d="${outline}" fill="${COAT}" stroke="${COAT}" stroke-width="6" stroke-linejoin="round"/>`;
}

/** Squarely to the camera, arms pressed to the body. */
export function stiff(face: Face = { look: "calm" }): string {
  return `${leg([-9, -84], [-10, -44], [-11, 0], TROUSERS)}${leg([9, -84], [10, -44], [11, 0], TROUSERS)}
    ${arm([-27, -134], [-30, -106], [-29, -82], COAT_SHADE)}${arm([27, -134], [30, -106], [29, -82], COAT_SHADE)}
    ${coat("M-22 -140L22 -140L20 -104L22 -80L-22 -80L-20 -104Z")}
    <path d="M0 -140V-80" stroke="${COAT_SHADE}" stroke-width="2"/>${head([0, -166], face)}`;
}

/** A third away from the camera, the weight on one leg, air between the arm and the waist. */
export function relaxed(face: Face = { look: "smile", tilt: 6, turn: 2 }): string {
  return `${leg([-5, -84], [-7, -44], [-8, 0], "#222b45")}
    ${arm([-18, -133], [-28, -108], [-20, -84], COAT_SHADE)}
    ${leg([7, -84], [17, -46], [25, 0], TROUSERS)}
    ${coat("M-15 -138L17 -142L13 -106L18 -82L-14 -79L-10 -106Z")}
    <path d="M6 -141Q3 -110 8 -81" fill="none" stroke="${COAT_SHADE}" stroke-width="2"/>
    ${head([3, -167], face)}${arm([19, -134], [43, -113], [20, -97], COAT)}`;
}

/** From the side, at a moment of the step from 0 to 1; the legs are widest at 0 and at a half. */
export function walking(moment: number): string {
  // 1 at moment 0, 0 at a quarter and -1 at a half: the sign says which leg is in front, the size
  // how far apart the legs are.
  const swing = Math.cos(moment * 2 * Math.PI);
  // Negative is up in SVG. The body is 3 higher when the legs pass each other, at a quarter and at
  // three quarters, and back at 0 when they are widest.
  const rise = -3 * Math.sin(moment * 2 * Math.PI) ** 2;
  // `side` is 1 for the near limbs and -1 for the far ones, which puts them in opposite phase. The
  // hand takes the opposite sign of the foot, so arm and leg of one side swing against each other.
  // At moment 0 the near foot is at x = 34 and the near hand at x = -22, the far foot at -34 and
  // the far hand at 34.
  const limbs = (side: number) => {
    const reach = side * swing;
    const lift = Math.max(0, side * Math.sin(moment * 2 * Math.PI)) * 12;
    const foot: Point = [reach * 34, -lift];
    const knee: Point = [reach * 17 + 6 + lift * 0.5, -44 - lift * 0.4];
    const hand: Point = [-reach * 28 + 6, -92 - Math.abs(reach) * 5];
    return { leg: [foot, knee] as const, hand, elbow: [-reach * 17 - 3, -112] as Point };
  };
  const [near, far] = [limbs(1), limbs(-1)];
  // SVG paints in order, so the far arm and leg come first, then the near leg, the coat, the head
  // and the near arm on top. `leg` holds the foot before the knee, hence the swapped indices.
  return `<g transform="translate(0 ${rise})">
    ${arm([0, -134], far.elbow, far.hand, COAT_SHADE)}${leg([0, -84], far.leg[1], far.leg[0], "#222b45")}
    ${leg([0, -84], near.leg[1], near.leg[0], TROUSERS)}${coat("M-11 -138L11 -138L13 -104L14 -80L-13 -80L-10 -104Z")}
    ${head([3, -166], { look: "smile", turn: 6 })}${arm([0, -134], near.elbow, near.hand, "#37a399")}</g>`;
}

/**
 * The scale applies first and the shift after it, so (0, 0), the ground under the person, lands
 * exactly on x and y at any size. A scale of 2 gives a person about 400 high.
 */
export function standing(x: number, y: number, scale: number, person: string): string {
  return `<g transform="translate(${x} ${y}) scale(${scale})">${person}</g>`;
}

/**
 * The view box equals the size, so one unit is one pixel. `defs` holds what the content refers to
 * by id, such as gradients.
 */
export function drawing(width: number, height: number, content: string, defs = ""): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">
    <defs>${defs}</defs>${content}</svg>`;
}

/**
 * `x` is the middle of the text and `y` its baseline. The text goes into the markup as it is, so
 * "&" and "<" must come already escaped.
 */
export function label(x: number, y: number, text: string, { size = 30, fill = "#fff", weight = 700 } = {}): string {
  const font = `font-family="Golos Text, sans-serif" font-size="${size}" font-weight="${weight}"`;
  return `<text x="${x}" y="${y}" text-anchor="middle" ${font} fill="${fill}">${text}</text>`;
}
