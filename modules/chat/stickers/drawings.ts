/*
 * Draws every sticker as inline SVG around one shared camera, so a scene holds only what differs:
 * a layer behind, a face in the lens and a layer in front. The small helpers build strings while
 * the module loads and therefore have to stand above the table of scenes; stickerHtml joins the
 * layers when a sticker is painted.
 */
import type { Html } from "../../../contracts/html";
import { html, raw } from "../../../lib/dom/html";
import { STICKERS, type StickerId } from "../../../lib/domain/chat-stickers";

/** The camera that all stickers share. Its lens is the face. */
const CAMERA = `<rect x="44" y="28" width="32" height="18" rx="7" fill="#2f3b48"/>
<rect x="20" y="38" width="80" height="58" rx="15" fill="#465566"/><rect x="28" y="46" width="12" height="7" rx="3.5" fill="#f0b64c"/>
<circle cx="62" cy="67" r="23" fill="#f2f4f6"/><circle cx="62" cy="67" r="18" fill="#1d262f"/>`;

const dots = `<circle cx="55" cy="64" r="3"/><circle cx="69" cy="64" r="3"/>`;
/**
 * The control point lies 5 above both ends, and y grows downwards in SVG, so each eye bulges up.
 */
const arcs = `<path d="M51 65q4-5 8 0M65 65q4-5 8 0" fill="none" stroke="#fff" stroke-width="2.6" stroke-linecap="round"/>`;
/**
 * Without fill="none" the path would inherit the white of the group in face and be painted as a
 * filled shape.
 */
const line = (path: string) =>
  `<path d="${path}" fill="none" stroke="#fff" stroke-width="2.6" stroke-linecap="round"/>`;
const face = (eyes: string, mouth: string) => `<g fill="#fff">${eyes}${mouth}</g>`;
/**
 * Runs from x 55 to 69, centred on the lens at 62, and dips from y 72 to 75.5 in the middle.
 */
const SMILE = line("M55 72q7 7 14 0");
const strokes = (path: string, colour: string, width = 5) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;

/** What lies behind the camera, its face, and what stands before it. */
const SCENES: Readonly<Record<StickerId, readonly [behind: string, face: string, before: string]>> = {
  done: [
    "",
    face(dots, SMILE),
    `<circle cx="94" cy="88" r="17" fill="#1f9d68"/>${strokes("M86 88l6 6 11-12", "#fff")}`,
  ],
  thanks: [
    "",
    face(arcs, SMILE),
    `<path d="M92 104c-12-8-18-14-18-22a9 9 0 0 1 18-4 9 9 0 0 1 18 4c0 8-6 14-18 22z" fill="#e2574c"/>`,
  ],
  run: [
    strokes("M4 54h12M0 68h14M6 82h9", "#8ab8ff", 4),
    face(dots, SMILE),
    strokes("M44 96l-9 10h-9M76 96l10 9 8-4", "#2f3b48", 6),
  ],
  fire: [
    `<path d="M60 2c5 14 30 20 34 46H26c0-14 8-18 11-29 5 3 7 7 8 11C54 24 58 14 60 2z" fill="#f0813a"/><path d="M61 20c3 9 15 13 16 26H44c1-9 6-11 8-17 2 2 3 4 4 6 3-4 5-9 5-15z" fill="#f7c948"/>`,
    face(dots, `<path d="M54 71h16a8 8 0 0 1-16 0z"/>`),
    "",
  ],
  break: [
    strokes("M84 58q-5-5 0-10t0-10M96 58q-5-5 0-10t0-10", "#b1bac3", 3.5),
    face(line("M51 65h8M65 65h8"), line("M58 74h8")),
    `<path d="M76 68h30v18a14 14 0 0 1-14 14h-2a14 14 0 0 1-14-14z" fill="#e9edf0"/>${strokes("M106 74h3a6 6 0 0 1 0 13h-4", "#e9edf0", 4)}<path d="M80 72h22v4H80z" fill="#7b5136"/>`,
  ],
  hooray: [
    `<g fill="#56c8cc"><circle cx="14" cy="30" r="4"/><circle cx="106" cy="52" r="4"/></g><g fill="#f093c8"><circle cx="30" cy="14" r="4"/><circle cx="110" cy="22" r="4"/></g>${strokes("M50 8l4 10M74 18l6-9M92 12l-2 9M12 50l-7 4", "#f0b64c", 4)}`,
    face(arcs, `<path d="M54 70h16a8 8 0 0 1-16 0z"/>`),
    "",
  ],
  help: [
    "",
    face(dots, line("M56 76q6-6 12 0")),
    `<path d="M95 62l19 34a4 4 0 0 1-3.5 6h-31a4 4 0 0 1-3.5-6z" fill="#f0b64c"/>${strokes("M95 76v10M95 94v.1", "#2d2208")}`,
  ],
  morning: [
    `<circle cx="84" cy="30" r="17" fill="#f7c948"/>${strokes("M84 4v-2M104 12l3-3M111 30h4M64 10l-3-3M105 48l4 3", "#f7c948", 4)}`,
    face(arcs, SMILE),
    "",
  ],
};

export function stickerHtml(id: StickerId): Html {
  // Later SVG elements cover earlier ones, so the camera goes in at index 1: behind, camera, face,
  // before. toSpliced copies the tuple and leaves the shared table as it is. The markup is not
  // escaped by raw, so these strings must remain constants.
  const drawing = raw(SCENES[id].toSpliced(1, 0, CAMERA).join(""));
  // All scene coordinates are measured in this 120 by 112 box; a drawing beyond it may be cut off.
  return html`<svg class="tq-sticker" viewBox="0 0 120 112" role="img" aria-label="${STICKERS[id]}">${drawing}</svg>`;
}
