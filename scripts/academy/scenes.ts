// What the lessons show: where the soft light is, what a pose changes, and when to press.
import { drawing, label, relaxed, standing, stiff, walking } from "./drawings";

/**
 * Runs from top to bottom, as x2 is 0 and y2 is 1. The id must be the one used in `fill="url(#…)"`
 * of the same drawing, or the fill has no gradient.
 */
function gradient(id: string, from: string, to: string): string {
  const stops = `<stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/>`;
  return `<linearGradient id="${id}" x2="0" y2="1">${stops}</linearGradient>`;
}

/**
 * `width` is the half-width of the ellipse and its height follows at a sixth: 90 gives radii of 90
 * and 15.
 */
function shadow(x: number, y: number, width: number, opacity: number, blur: number): string {
  return `<ellipse cx="${x}" cy="${y}" rx="${width}" ry="${width / 6}" opacity="${opacity}" style="filter:blur(${blur}px)"/>`;
}

/**
 * `x` and `y` are the centre of the 340 by 60 plate: at 300 and 76 it covers 130 to 470 across and
 * 46 to 106 down. The text is centred 22 to the right, to balance the round sign on the left. The
 * plate doesn't grow with the text, so long words would run over its edge.
 */
function verdict(x: number, y: number, isGood: boolean, text: string): string {
  const [fill, sign] = isGood ? ["#1f9d63", "M-9 0l6 7l12 -14"] : ["#d2493f", "M-7 -7l14 14M7 -7l-14 14"];
  return `<rect x="${x - 170}" y="${y - 30}" width="340" height="60" rx="30" fill="#fff"/>
    <circle cx="${x - 138}" cy="${y}" r="20" fill="${fill}"/>
    <path transform="translate(${x - 138} ${y})" d="${sign}" fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round"/>
    ${label(x + 22, y + 10, text, { size: 27, fill: "#20283a" })}`;
}

export function softLight(): string {
  // Eight stripes, 62 apart and 62 wide, so they touch without gaps. The first starts at 60 and
  // the last ends at 556, inside the wall that spans 40 to 580.
  const stripes = Array.from({ length: 8 }, (_unused, place) => {
    const x = 60 + place * 62;
    const fill = place % 2 ? "#fff4e6" : "#e2674a";
    return `<path d="M${x + 20} 190h62l-16 100q-31 26 -62 0z" transform="translate(-20 0)" fill="${fill}"/>`;
  }).join("");
  // Twelve rays 30 degrees apart make the full circle. They start 82 from the centre, which leaves
  // a gap around the disc of radius 62.
  const sun = Array.from(
    { length: 12 },
    (_unused, ray) =>
      `<path d="M0 -82v-26" transform="rotate(${ray * 30})" stroke="#ffd564" stroke-width="9" stroke-linecap="round"/>`,
  ).join("");
  // The order is the layering: the translucent shade covers wall and ground, and the awning comes
  // after it and keeps its full colour. The two people show the lesson: on the left a blurred
  // shadow under a figure in the shade, on the right a sharp, long one behind a squinting figure
  // in the sun.
  return drawing(
    1200,
    800,
    `<rect width="1200" height="800" fill="url(#sky)"/>
    <rect y="640" width="1200" height="160" fill="#d9c7ad"/>
    <rect x="40" y="120" width="540" height="520" fill="#f2dfc2"/><rect x="80" y="330" width="150" height="200" rx="8" fill="#a9d3e0"/>
    <rect x="40" y="190" width="540" height="450" fill="#3b4a68" opacity=".16"/>
    <path d="M0 640H640L700 800H0Z" fill="#3b4a68" opacity=".2"/>${stripes}
    <g transform="translate(1080 160)"><circle r="62" fill="#ffd564"/>${sun}</g>
    ${shadow(390, 700, 90, 0.22, 14)}${standing(390, 700, 2, relaxed({ look: "smile", tilt: 4 }))}
    <path d="M870 702L640 748L600 742L850 690Z" fill="#2a2430" opacity=".62"/>
    ${standing(870, 700, 2, stiff({ look: "squint" }))}
    ${verdict(300, 76, true, "Мягкий свет")}${verdict(800, 76, false, "Жёсткий свет")}`,
    gradient("sky", "#8cc7ea", "#e9f3f4"),
  );
}

/** The same street, so that nothing but the person changes under the slider. */
export function pose(isGood: boolean): string {
  // Lamps further right hang lower and are larger: the first is at y 210 with radius 34, the
  // fourth at y 312 with radius 55.
  const lamps = [120, 250, 640, 790]
    .map(
      (x, place) => `<circle cx="${x}" cy="${210 + place * 34}" r="${34 + place * 7}" fill="#ffe3a6" opacity=".35"/>`,
    )
    .join("");
  // `isGood` decides nothing except the figure. Both gradients go into one string of definitions,
  // so their ids must differ.
  return drawing(
    900,
    900,
    `<rect width="900" height="900" fill="url(#wall)"/>${lamps}
    <rect y="730" width="900" height="170" fill="url(#ground)"/>
    ${shadow(450, 826, 130, 0.4, 16)}${standing(450, 822, 3.7, isGood ? relaxed() : stiff())}`,
    gradient("wall", "#5a5f8f", "#e3a57f") + gradient("ground", "#7d6a70", "#57494f"),
  );
}

/** A square of 480. Two steps a second; the frame turns green when the legs are widest. */
export function passage(time: number): string {
  // One second is a full cycle of two steps, so the legs are widest at 0 and at 0.5.
  const moment = time % 1;
  // At 16 frames a second this holds for two frames of the cycle, at 0 and 0.5. Their neighbours
  // reach cos 22.5° ≈ 0.924, just under the limit, so a lower limit or a higher frame rate makes
  // the green last longer.
  const isMoment = Math.abs(Math.cos(moment * 2 * Math.PI)) > 0.93;
  const windows = Array.from({ length: 9 }, (_unused, place) => {
    // The wall slides left by one spacing of 160 a second, so after a second the picture is the
    // same again. Starting one window before the left edge keeps the wall filled: at 0.25 s the
    // first two are at -200 and -40.
    const x = place * 160 - ((time * 160) % 160) - 160;
    return `<rect x="${x}" y="90" width="84" height="130" rx="8" fill="#ffe0a3" opacity=".75"/>`;
  }).join("");
  const colour = isMoment ? "#39d98a" : "#ffffff";
  const corner = `<path d="M62 108V62H108" fill="none" stroke="${colour}" stroke-width="7" stroke-linecap="round"/>`;
  // One corner is drawn and turned about the centre of the square to get the other three.
  const corners = [0, 90, 180, 270].map((turn) => `<g transform="rotate(${turn} 240 240)">${corner}</g>`).join("");
  return drawing(
    480,
    480,
    `<rect width="480" height="480" fill="url(#wall)"/>${windows}<rect y="392" width="480" height="88" fill="#5b4d58"/>
    ${shadow(240, 404, 62, 0.35, 6)}${standing(240, 402, 1.62, walking(moment))}${corners}
    <circle cx="240" cy="447" r="17" fill="${isMoment ? colour : "none"}" stroke="${colour}" stroke-width="5"/>`,
    gradient("wall", "#4c5486", "#d99a78"),
  );
}
