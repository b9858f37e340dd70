import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import {
  addDaysIso,
  cityDateIso,
  cityHour,
  cityOperationalDateIso,
  fmtLeadDate,
  formatBusinessDate,
  formatShortDate,
} from "../../lib/domain/dates";
import { maxHref, phoneHref, telHref, validatePhone } from "../../lib/domain/phone";
import { publish } from "../../lib/publish";

/** How people write a channel's name in a lead's source. */
const BRAND_ALIASES = new Map([
  ["tg", "telegram"],
  ["телеграм", "telegram"],
  ["авито", "avito"],
  ["headhunter", "hh"],
  ["хэдхантер", "hh"],
  ["хх.ру", "hh"],
  ["вконтакте", "vk"],
  ["макс", "max"],
]);

/** The channel's icon, to stand before its label; nothing for a channel without one. */
function serviceBrandHtml(channel: unknown): Html {
  const name = String(channel ?? "")
    .trim()
    .toLowerCase();
  return html`${globalThis.TarkelServiceBrandIcons?.html(BRAND_ALIASES.get(name) ?? name)}`;
}

const dateContactUtils = publish("TarkelDateContactUtils", {
  cityDateIso,
  cityHour,
  cityOperationalDateIso,
  addDaysIso,
  formatShortDate,
  fmtLeadDate,
  formatBusinessDate,
  phoneHref,
  validatePhone,
  telHref,
  maxHref,
  serviceBrandHtml,
});

declare global {
  var TarkelDateContactUtils: typeof dateContactUtils | undefined;
}
