/**
 * The small looping pictures beside a board's first and last name.
 *
 *   patch(list, html`${name}${leaderboardMemes.previewHtml({ period, kind: "leader", slots, title })}`);
 *   leaderboardMemes.hydrate(list);
 */
import type { MemePlace, MemeSlots } from "../../../contracts/gamif-config";
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { gamifReduceMotion } from "../../dom/less-motion";
import { parseGamifConfig } from "../../domain/gamif-config";
import { DEFAULT_MEMES, MEME_CATALOG, type Meme, memeFiles, resolveAsset } from "../../domain/leaderboard-memes";
import { asRecord } from "../../parse";
import "./memes.css";

const FOLDER = "/assets/memes/leaderboards/";
/** Of the media alone: they stay in the browser's cache from one release to the next. */
const MEDIA_VERSION = 930;
const VIDEOS = "video[data-tlm-src]";

let watchesPage = false;
/** Scrolled away, or on a screen that was left. */
const outOfSight = new WeakSet<Element>();
let sight: IntersectionObserver | undefined;

function addressOf(path: string): string {
  return `${FOLDER}${path.split("/").map(encodeURIComponent).join("/")}?v=${MEDIA_VERSION}`;
}

/** The poster lies under the video, and stands alone where motion is unwanted or the video cannot play. */
function mediaHtml(meme: Meme): Html {
  const { file, poster } = memeFiles(meme);
  const [source, still] = [addressOf(file), addressOf(poster ?? file)];
  const video =
    poster &&
    !gamifReduceMotion() &&
    html`<video src="${source}" data-tlm-src="${source}" poster="${still}" autoplay muted loop playsinline preload="auto" disablepictureinpicture aria-hidden="true"></video>`;
  return html`<span class="meme-media"><img src="${still}" alt="" loading="lazy" decoding="async">${video}</span>`;
}

/** «Первое место: Анна Ветрова». */
export function memeTitle(kind: MemePlace, name: string): string {
  return kind === "last" ? `Последнее место: ${name}` : `Первое место: ${name}`;
}

/** Empty where the slot is switched off. */
function previewHtml(options: { period?: string; kind: MemePlace; slots?: MemeSlots; title?: string }): Html {
  const { period, kind, slots } = options;
  const meme = resolveAsset(period, kind, slots);
  if (!meme) return html``;
  const title = options.title || (kind === "last" ? `Последнее место · ${meme.label}` : `Первое место · ${meme.label}`);
  return html`<span class="meme is-${kind}" data-tlm-inline data-key="${meme.id}" role="img" title="${title}" aria-label="${title}">
    ${mediaHtml(meme)}<b class="meme-place">${kind === "last" ? "LAST" : "№1"}</b>${meme.explicit && html`<b class="meme-age">18+</b>`}
  </span>`;
}

function pickerPreviewHtml(mediaId: string): Html {
  const meme = MEME_CATALOG.find(({ id }) => id === mediaId);
  if (!meme) return html`<span class="meme-choice is-off">Выключено</span>`;
  return html`<span class="meme-choice" data-tlm-inline>${mediaHtml(meme)}<span>${meme.label}</span>${meme.explicit && html`<b>18+</b>`}</span>`;
}

/** A browser starts only what is muted, and the attribute does not mute an element that was moved or copied. */
function playVideo(video: HTMLVideoElement): void {
  if (outOfSight.has(video)) return;
  Object.assign(video, { muted: true, defaultMuted: true, loop: true, autoplay: true, playsInline: true });
  if (!video.getAttribute("src")) video.src = video.dataset.tlmSrc ?? "";
  // A refusal leaves the poster, and the next occasion tries again.
  video.play().catch(() => {});
}

function playAll(): void {
  if (!document.hidden) document.querySelectorAll<HTMLVideoElement>(VIDEOS).forEach(playVideo);
}

function noteSight(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    if (!(target instanceof HTMLVideoElement)) continue;
    if (isIntersecting) {
      outOfSight.delete(target);
      playVideo(target);
    } else {
      outOfSight.add(target);
      target.pause();
    }
  }
}

function hydrate(root: ParentNode = document): void {
  if (!watchesPage) {
    watchesPage = true;
    addEventListener("pageshow", playAll);
    document.addEventListener("visibilitychange", playAll);
    sight = new IntersectionObserver(noteSight);
  }
  for (const video of root.querySelectorAll<HTMLVideoElement>(VIDEOS)) {
    if (!video.dataset.tlmBound) {
      video.dataset.tlmBound = "1";
      // A looping video reports the second at every turn.
      for (const type of ["loadeddata", "canplay"])
        video.addEventListener(type, () => video.paused && playVideo(video));
      sight?.observe(video);
    }
    if (video.paused) playVideo(video);
  }
}

/** For a board whose own reply brings no slots. Never fails. */
async function loadSlots(): Promise<MemeSlots> {
  try {
    const response = await fetch("/api/gamification/meme-slots", { cache: "no-store" });
    const reply = asRecord(await response.json());
    return response.ok && reply.leaderboardMemes ? parseGamifConfig(reply).leaderboardMemes : DEFAULT_MEMES;
  } catch {
    return DEFAULT_MEMES;
  }
}

export const leaderboardMemes = {
  catalog: MEME_CATALOG,
  defaults: DEFAULT_MEMES,
  resolveAsset,
  previewHtml,
  pickerPreviewHtml,
  loadSlots,
  hydrate,
};
