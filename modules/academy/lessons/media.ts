// What stands above a lesson's text: pictures, clips, comparisons, files, and links to other sites.
import type { AcademyLesson, LessonMediaItem } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";

/**
 * A relative address is completed with the page's origin, so "/a.jpg" becomes a full URL.
 * Malformed input makes the constructor throw, and any scheme besides http and https is turned
 * down; both end as undefined.
 */
function resolve(address: string): URL | undefined {
  try {
    const url = new URL(address, location.origin);
    return /^https?:$/.test(url.protocol) ? url : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The link opens in a new tab, and `rel` keeps the opened page from getting a handle on this one
 * or the referrer.
 */
function linkHtml(url: string, sign: string, title: Html | string, note?: string): Html {
  return html`<a class="panel portal-entry" href="${url}" target="_blank" rel="noopener noreferrer">${icon(sign)}<span><b>${title}</b>${
    note && html`<span>${note}</span>`
  }</span>${icon("external-link")}</a>`;
}

const captionHtml = (title = "") => title && html`<figcaption>${typed(title)}</figcaption>`;

function comparisonHtml({ before, after, title }: LessonMediaItem, address: string, place: number): Html | undefined {
  // An item may name its second picture as `after` or simply as its own address; without both
  // pictures there is nothing to compare.
  const last = after || address;
  if (!before || !last) return undefined;
  // The same `place` marks the frame and its slider, which ties them together when a lesson has
  // several comparisons.
  return html`<figure class="acad-figure"><div class="acad-compare" data-acad-ba="${place}">
      <img src="${last}" alt="после" loading="lazy">
      <img src="${before}" alt="до" loading="lazy">
      <span class="chip" aria-hidden="true">до</span><span class="chip" aria-hidden="true">после</span>
      <input type="range" min="0" max="100" value="50" data-acad-ba-range="${place}" aria-label="До / после">
    </div>${captionHtml(title)}</figure>`;
}

function itemHtml(item: LessonMediaItem, place: number): Html | undefined {
  // `||` and not `??`, so that an empty `url` still gives way to `src`.
  const address = item.url || item.src || "";
  const title = item.title ?? "";
  const url = address ? resolve(address) : undefined;
  // An address that cannot be used drops the item. No address at all is let through, since a
  // comparison can live on `before` and `after` alone.
  if (address && !url) return undefined;
  // This comes before any look at the type: a video or picture on another origin becomes a link
  // and is never embedded.
  if (url && url.origin !== location.origin) {
    const note = item.offline?.url ? "Плеер с интернетом · копию можно сохранить ниже" : "Доступен с интернетом";
    return linkHtml(url.href, "globe", title ? typed(title) : "Внешний материал", note);
  }
  // Has to stand above the check for `url`, which would throw out a comparison without an address
  // of its own.
  if (item.type === "beforeAfter" || item.type === "ba") return comparisonHtml(item, address, place);
  if (!url) return undefined;
  switch (item.type) {
    case "video":
      return html`<figure class="acad-figure"><video src="${address}" controls playsinline preload="metadata" aria-label="${title || "Видео"}"></video>${captionHtml(title)}</figure>`;
    case "image":
    case "photo":
      return html`<figure class="acad-figure"><button type="button" data-acad-zoom="${address}" data-acad-zoom-name="${title}"><img src="${address}" alt="${title}" loading="lazy"></button>${captionHtml(title)}</figure>`;
    case "pdf":
    case "checklist":
    case "file":
      return linkHtml(address, "file-text", title ? typed(title) : "Открыть файл");
    case "link":
      return linkHtml(address, "link", typed(title || address));
    default:
      return undefined;
  }
}

export function academyMediaHtml(media: readonly LessonMediaItem[]): Html {
  return html`${media.map(itemHtml)}`;
}

/** A copy keeps the text and the addresses on other sites. Whether there was more is told by what else it names. */
export function isWithoutMedia(lesson: AcademyLesson, savedAt: number | undefined): boolean {
  // An explicit answer in the lesson wins, `false` included; the rest is worked out only without
  // one.
  if (lesson.offlineMediaUnavailable !== undefined) return lesson.offlineMediaUnavailable;
  const { media = [], externalMedia = [], mediaOffline, mediaExternalOffline } = lesson;
  const hadMedia = Boolean(externalMedia.length || mediaOffline || mediaExternalOffline);
  // A saved lesson with no media but one external entry gives true. If it names nothing of the
  // kind, the answer is false and no notice appears for media that never existed.
  return savedAt !== undefined && !media.length && hadMedia;
}

/** Instead of the media, where only a saved copy could be had. */
export function academyExternalMediaHtml({ externalMedia, media }: AcademyLesson): Html | undefined {
  // When the global helper is absent the list is empty and nothing is drawn. An empty
  // `externalMedia` does not fall back to `media`; only a missing one does.
  const links = globalThis.TarkelAcademyMediaOffline?.externalLinks(externalMedia ?? media) ?? [];
  if (!links.length) return undefined;
  return html`<p class="caption" role="status">Внешние плееры YouTube, VK и Rutube недоступны без интернета. Сохранены названия и ссылки.</p>${links.map(
    ({ url, title }) => linkHtml(url, "globe", typed(title), "Открыть с интернетом"),
  )}`;
}
