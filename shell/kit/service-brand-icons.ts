import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { publish } from "../../lib/publish";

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
  ["hh.ru", "hh"],
  ["hh_ru", "hh"],
]);

/** The label that the caller writes beside the icon names it. */
function brandIcon(service: string | null | undefined): Html {
  const name = (service ?? "").trim().toLowerCase();
  const key = ALIASES.get(name) ?? name;
  const file = FILES.get(key);
  if (!file) return html``;
  return html`<img class="service-brand-icon" src="assets/brands/${file}" width="18" height="18" alt=""
    aria-hidden="true" decoding="async" draggable="false" data-service-brand="${key}">`;
}

export const serviceBrandIcons = publish("TarkelServiceBrandIcons", { html: brandIcon });

declare global {
  var TarkelServiceBrandIcons: typeof serviceBrandIcons | undefined;
}
