// Stays Russian: how people write the channels' names.
import type { Html } from "../../contracts/html";
import { html } from "../dom/html";

/** An icon's address comes from this list and never from the caller's text. */
const FILES = new Map([
  ["avito", "avito-b378111a.svg"],
  ["hh", "hh-73994e92.svg"],
  ["instagram", "instagram-5ea73220.webp"],
  ["max", "max-5caa61a4.svg"],
  ["telegram", "telegram-54842d41.svg"],
  ["vk", "vk-ac010de9.ico"],
  ["whatsapp", "whatsapp-1ab6db0c.svg"],
]);

const ALIASES = new Map([
  ["vkontakte", "vk"],
  ["вконтакте", "vk"],
  ["hh.ru", "hh"],
  ["hh_ru", "hh"],
  ["хх.ру", "hh"],
  ["headhunter", "hh"],
  ["хэдхантер", "hh"],
  ["tg", "telegram"],
  ["телеграм", "telegram"],
  ["авито", "avito"],
  ["макс", "max"],
]);

/** The channel's icon, to stand before the label that names it; nothing for a channel without one. */
export function serviceBrandHtml(channel: string | null | undefined): Html {
  const name = (channel ?? "").trim().toLowerCase();
  const key = ALIASES.get(name) ?? name;
  const file = FILES.get(key);
  if (!file) return html``;
  return html`<img class="service-brand-icon" src="assets/brands/${file}" width="18" height="18" alt=""
    aria-hidden="true" decoding="async" draggable="false" data-service-brand="${key}">`;
}
