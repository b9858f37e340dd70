// What is typed as a lesson's media: a list in JSON, of which the learner must see every item.
import type { LessonMediaItem } from "../../../contracts/academy";
import { html } from "../../../lib/dom/html";
import { asRecord, isRecord, parseJson } from "../../../lib/parse";
import { academyMediaHtml } from "../lessons/media";

/**
 * A problem means that the text was not accepted, even where media is filled. An example comes
 * only with a problem, and may be missing when no correct form could be worked out.
 */
interface TypedMedia {
  media: unknown[];
  problem?: string;
  /** How what was typed should be written. */
  example?: string;
}

/**
 * Matches a full web address or a path from the root, such as /photos/a.jpg. JSON lists and
 * objects begin with a bracket and so never match.
 */
const ADDRESS = /^(https?:\/)?\/\S+$/i;
const KINDS = [
  ["image", /\.(jpe?g|png|webp|gif)$/i],
  ["video", /\.(mp4|webm)$/i],
  ["pdf", /\.pdf$/i],
] as const;

/**
 * The query and fragment are cut off first, so /a.jpg?v=2 still counts as an image. An unknown
 * ending gives a link.
 */
function kindOf(address: string): string {
  const path = address.replace(/[?#].*/, "");
  return KINDS.find(([, ending]) => ending.test(path))?.[0] ?? "link";
}

/**
 * Asks the learner's own drawing code: an item that draws as nothing counts as unseen, so no
 * second list of allowed kinds is needed here.
 */
const isSeen = (item: unknown) =>
  isRecord(item) && String(academyMediaHtml([item as unknown as LessonMediaItem])) !== "";

export function readMedia(text: string): TypedMedia {
  if (!text) return { media: [] };
  const addresses = text.split(/\s+/);
  if (addresses.every((address) => ADDRESS.test(address))) {
    return {
      media: [],
      problem: "Медиа: к адресу нужен вид вложения. Вложения не изменены.",
      example: JSON.stringify(addresses.map((url) => ({ type: kindOf(url), url }))),
    };
  }
  const media = parseJson(text);
  // A typed null lands here as well, since it parses to the same value that stands for broken
  // JSON.
  if (media === null) return { media: [], problem: "Медиа: исправь JSON перед сохранением. Вложения не изменены." };
  if (!Array.isArray(media)) return { media: [], problem: "Медиа должны быть списком. Вложения не изменены." };
  if (media.every(isSeen)) return { media };
  // Items that can be seen stay untouched. Others keep their members but get a kind guessed from
  // the address: "pictur" with /photos/a.jpg becomes "image". If some item still draws as nothing
  // after that, no example is offered.
  const mended = media.map((item) => {
    const { url, src } = asRecord(item);
    return isSeen(item) ? item : { ...asRecord(item), type: kindOf(String(url || src)) };
  });
  return {
    media,
    problem: "Медиа: ученик не увидит вложение с таким видом или адресом. Вложения не изменены.",
    example: mended.every(isSeen) ? JSON.stringify(mended) : undefined,
  };
}

export function exampleHtml(example: string) {
  return html`<p class="acad-adm-example"><span class="note">Правильная запись</span>
    <code class="acad-adm-code" data-acadm-example data-i18n-skip>${example}</code>
    <button class="btn btn-sm" type="button" data-acadm-take>Подставить</button></p>`;
}
