// Stays Russian: a client has no account, and so no choice of language.
import type { Html } from "../../contracts/html";
import { html, raw } from "../../lib/dom/html";
import type { FoundGallery, Gallery, Photo } from "./records";
import { photoUrl } from "./views";

/**
 * The dark scheme replaces only the four colour variables and the other rules refer to them, so a
 * new colour needs a value in both schemes. This text is inserted raw, so no gallery data may be
 * put into it.
 */
const STYLE = `
:root { color-scheme: light dark; --page: #f4f5f6; --ink: #111416; --quiet: #525c63; --tile: #e4e7e9 }
@media (prefers-color-scheme: dark) { :root { --page: #0b0d0e; --ink: #f2f4f5; --quiet: #a9b4bb; --tile: #15181a } }
body { max-width: 1100px; margin: 0 auto; padding: 32px 16px; background: var(--page); color: var(--ink); font: 16px/1.5 system-ui, sans-serif }
h1 { margin: 0; font-size: 28px; line-height: 1.2; overflow-wrap: anywhere }
p { margin: 8px 0 16px; color: var(--quiet) }
ul { display: grid; grid-template-columns: repeat(auto-fill, minmax(min(45%, 240px), 1fr)); gap: 12px; margin: 24px 0 0; padding: 0; list-style: none }
li { overflow: hidden; border-radius: 12px; background: var(--tile) }
a { display: block; color: inherit; text-align: center; text-decoration: none; outline-offset: -3px }
img { display: block; width: 100%; aspect-ratio: 4 / 3; object-fit: cover }
.one { padding: 10px }
.all { display: inline-block; padding: 12px 24px; border-radius: 12px; background: var(--ink); color: var(--page); font-weight: 600; outline-offset: 3px }`;

/**
 * Only STYLE goes in raw. The title is the photographer's own text and is left to the html
 * template in both places.
 */
function pageHtml(title: string, content: Html): Html {
  return html`<!doctype html><html lang="ru"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title><style>${raw(STYLE)}</style></head>
<body><main><h1>${title}</h1>${content}</main></body></html>`;
}

/**
 * The place counts from 0, so the first photo is labelled 1. The second link adds the download
 * parameter that sendPhoto looks for, while the picture itself opens without being counted.
 */
function photoHtml(gallery: Gallery, photo: Photo, place: number): Html {
  const url = photoUrl(gallery, photo);
  return html`<li><a href="${url}"><img src="${url}" alt="Фото ${place + 1}" loading="lazy"></a><a class="one" href="${url}?download=1">Скачать</a></li>`;
}

export function galleryPageHtml({ city, record }: FoundGallery): Html {
  const { title, token, photos, expiresAt } = record;
  // An empty gallery gets neither an archive link nor an expiry date.
  if (!photos.length) return pageHtml(title, html`<p>Фотографии скоро появятся. Открой эту ссылку чуть позже.</p>`);
  // The expiry is shown in the city's time zone; without one the server's own zone would set the
  // hour. The const assertion keeps the literal types that the date options require.
  const form = { day: "numeric", month: "long", hour: "2-digit", minute: "2-digit", timeZone: city.timezone } as const;
  return pageHtml(
    title,
    html`<p>${photos.length} фото · доступны до ${new Date(expiresAt).toLocaleString("ru-RU", form)}</p>
<a class="all" href="/api/g/${token}/photos.zip">Скачать все</a>
<ul>${photos.map((photo, place) => photoHtml(record, photo, place))}</ul>`,
  );
}

/**
 * A deleted gallery leaves no record to tell it from an expired one, so one text covers both.
 */
export function gonePageHtml(): Html {
  return pageHtml(
    "Галерея недоступна",
    html`<p>Срок ссылки истёк или галерея удалена. Обратись к своему фотографу.</p>`,
  );
}
