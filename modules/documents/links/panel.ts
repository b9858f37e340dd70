import type { CityRecord } from "../../../contracts/city";
import type { CustomLink } from "../../../contracts/documents";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { cityDot } from "../../../lib/domain/city";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";
import { isWebAddress, type LinkToken, type QuickLinks, quickLinkCurrentValue } from "./record";

interface PanelLook {
  links: QuickLinks;
  cities: readonly CityRecord[];
  /** The app's city: its links show first. */
  city: string;
  isOpen: boolean;
  showsAllCities: boolean;
  mayEdit: boolean;
}

const GROUPS = [
  { kind: "tg", service: "telegram", label: "Telegram" },
  { kind: "vk", service: "vk", label: "ВКонтакте" },
] as const;

function pencilHtml(marks: Marks): Html {
  return iconButtonHtml({ label: "Изменить ссылку", icon: "pencil", kind: "quiet", isSmall: true, marks });
}

function addressHtml(url: string, body: Html): Html {
  const link = { href: url, target: "_blank", rel: "noopener noreferrer", class: "btn btn-sm" };
  return isWebAddress(url) ? html`<a${marksHtml(link)}>${body}</a>` : html`<span class="qlinks-text">${body}</span>`;
}

/** Nothing for a link that is not set, unless the person may set it. */
function quickLinkSlot({ links, mayEdit }: PanelLook, token: LinkToken, mark: Html, label: string): Html | false {
  const url = quickLinkCurrentValue(links, token);
  if (url) {
    const pencil = mayEdit && pencilHtml({ "data-qlink-edit": token, "data-requires-write": true });
    return html`<span class="qlinks-slot"${rowName(label)}>${addressHtml(url, html`${mark}${label}`)}${pencil}</span>`;
  }
  const marks = { "data-qlink-edit": token, "data-requires-write": true };
  return mayEdit && buttonHtml({ label, icon: "plus", kind: "quiet", isSmall: true, marks });
}

function cityHtml(look: PanelLook, { code, title }: CityRecord): Html {
  const slots = GROUPS.map(({ kind, service, label }) =>
    quickLinkSlot(look, `city:${code}:${kind}`, serviceBrandHtml(service), label),
  );
  const { tg, vk } = look.links.cities[code] ?? {};
  const share = { label: "Поделиться ссылками города", icon: "share-2", marks: { "data-qlink-share": code } };
  return html`<div class="qlinks-city" data-key="${code}"${rowName(title || code)}>
    <span>${cityDot(code)}${title || code}</span>
    ${slots.some(Boolean) ? slots : html`<span class="note">ссылки скоро</span>`}
    ${(tg || vk) && iconButtonHtml({ ...share, kind: "quiet", isSmall: true })}
  </div>`;
}

/** However many cities there are, the drive begins at the same height: the others' links unfold. */
function citiesHtml(look: PanelLook): Html {
  const { cities, city, showsAllCities } = look;
  const own = cities.find(({ code }) => code === city) ?? cities[0];
  const others = cities.filter((each) => each !== own);
  const marks = { "aria-expanded": String(showsAllCities), "data-qlinks-cities": true };
  const fold = { label: "Все города", icon: showsAllCities ? "chevron-up" : "chevron-down", marks };
  return html`<div class="qlinks-group"><h4 class="caption">Города · ТГ и ВК группы</h4>
    ${own && cityHtml(look, own)}${others.length > 0 && buttonHtml({ ...fold, kind: "quiet", isSmall: true })}
    ${showsAllCities && others.length > 0 && html`<div class="qlinks-cities">${others.map((each) => cityHtml(look, each))}</div>`}
  </div>`;
}

function customHtml({ mayEdit }: PanelLook, { label, url }: CustomLink, index: number): Html {
  const body = html`${icon("link")}${typed(label || url)}`;
  const pencil = mayEdit && pencilHtml({ "data-qlink-custom": index });
  return html`<span class="qlinks-slot"${rowName(label || url)}>${addressHtml(url, body)}${pencil}</span>`;
}

function bodyHtml(look: PanelLook): Html {
  const { links, cities, mayEdit } = look;
  // The pencils name their link by its place in the whole list.
  const custom = links.custom.map((link, index) => link.url && customHtml(look, link, index)).filter(Boolean);
  const add =
    mayEdit && buttonHtml({ label: "Добавить ссылку", icon: "plus", isSmall: true, marks: { "data-qlink-add": true } });
  return html`<div class="qlinks-group">
      ${quickLinkSlot(look, "site", icon("globe"), "Наш сайт")}${quickLinkSlot(look, "app", icon("smartphone"), "Приложение")}
      ${GROUPS.map(({ kind, service, label }) => quickLinkSlot(look, kind, serviceBrandHtml(service), label))}
    </div>
    ${cities.length > 0 && citiesHtml(look)}
    ${(custom.length > 0 || add) && html`<div class="qlinks-group"><h4 class="caption">Другие ссылки</h4>${custom}${add}</div>`}
    ${mayEdit && html`<p class="note">Правь карандашом</p>`}`;
}

function frameHtml(isOpen: boolean, body: Html | false): Html {
  return html`<section id="qlinksPanel" class="panel qlinks">
    <button class="qlinks-toggle" type="button" aria-expanded="${String(isOpen)}" aria-controls="qlinksBody" data-qlinks-toggle>
      ${icon("link")}<b>Ссылки</b>${icon(isOpen ? "chevron-up" : "chevron-down")}
    </button>
    <div id="qlinksBody" class="qlinks-body"${marksHtml({ hidden: !isOpen })}>${body}</div>
  </section>`;
}

export const panelHtml = (look: PanelLook) => frameHtml(look.isOpen, look.isOpen && bodyHtml(look));

/** Keeps the place of the links, for the drive stands beneath them. Who may edit them has a line more. */
export function awaitedPanelHtml({ isOpen, mayEdit }: Pick<PanelLook, "isOpen" | "mayEdit">): Html {
  return frameHtml(isOpen, isOpen && skeletonHtml(mayEdit ? 3 : 2));
}
