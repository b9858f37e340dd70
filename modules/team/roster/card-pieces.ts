// What the pass and the list's card have in common.
import type { Html } from "../../../contracts/html";
import type { RosterEmployee, StaffFigures } from "../../../contracts/team";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import type { Marks } from "../../../lib/dom/marks";
import { maxHref, telHref, waPhone } from "../../../lib/domain/phone";
import { EQUIP_KIND_MAP } from "../../../lib/domain/stock-tables";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";

/**
 * Everything a card needs is gathered here beforehand, so both kinds of card are drawn from these
 * facts without making requests of their own.
 */
export interface CardFacts {
  employee: RosterEmployee;
  today: string;
  cityTitle: string;
  currencySign: string;
  /** The status is "unknown" until the answers have come. */
  autumn: { status: string; statusLabel: string };
  /** Only for those who see analytics. */
  figures: StaffFigures | undefined;
  /**
   * Tells figures still on their way from figures that will not come: the pass shows dashes for
   * the first and leaves the row out for the second.
   */
  awaitsFigures: boolean;
  /**
   * These flags only decide which buttons and marks are drawn.
   */
  may: { analyse: boolean; assign: boolean; onboard: boolean; edit: boolean };
}

interface Contact {
  href: string;
  mark: Html;
  /**
   * True for messenger links, which open in a new tab; false for the phone link.
   */
  opensApart: boolean;
}

/**
 * A status without an entry, such as "unknown" before the answers arrive, falls back to the "info"
 * tone in autumnChipHtml.
 */
const AUTUMN_TONES: Readonly<Record<string, Tone>> = { stay: "good", leaving: "bad", undecided: "warn" };

/**
 * The data-emp-id mark is what handleTeamAction looks for above a pressed button; without it no
 * action on the card would find its person.
 */
export function cardMarks({ employee: { id }, may }: CardFacts): Marks {
  return { "data-emp-id": id, ...(may.analyse && { "data-team-analyse": id }) };
}

/** The person's name opens the analytics, as a press anywhere on the card does. */
export function openerHtml({ employee: { id }, may }: CardFacts, name: Html): Html {
  // Without the right to analyse, the name stays plain content and offers nothing to press.
  if (!may.analyse) return name;
  return html`<button class="card-open" type="button" aria-description="Анализ сотрудника" data-team-analyse="${id}">${name}</button>`;
}

export function autumnChipHtml({ autumn }: CardFacts): Html {
  return html`<button class="chip team-autumn ${toneClass(AUTUMN_TONES[autumn.status] ?? "info")}" type="button" title="Осенний график" data-team-action="autumn">${icon("leaf")}${autumn.statusLabel}</button>`;
}

export function actionHtml(
  action: string,
  { label, icon: name, marks }: { label: string; icon: string; marks?: Marks },
  title = label,
): Html {
  // The extra marks are spread last, so a title or action among them would replace the ones given
  // here.
  const own = { "data-team-action": action, title, ...marks };
  return iconButtonHtml({ label, icon: name, kind: "quiet", isSmall: true, marks: own });
}

/** For whoever may change the team. */
export function editingHtml(): Html {
  // Both buttons carry the same write mark, so whatever acts on that mark treats editing and
  // deleting alike.
  const marks = { "data-requires-write": true };
  return html`${actionHtml("edit", { label: "Изменить", icon: "pencil", marks })}${actionHtml("delete", { label: "Удалить", icon: "trash-2", marks })}`;
}

/**
 * Gives undefined for each channel the person lacks, and the cards skip those. WhatsApp, MAX and
 * the call all rest on the one phone number, so they appear or vanish together.
 */
export function contactsOf({ phone, telegram }: RosterEmployee) {
  const messenger = (brand: string, href: string): Contact => ({
    href,
    mark: serviceBrandHtml(brand),
    opensApart: true,
  });
  const handle = telegram.replace(/^@/, "");
  return {
    telegram: handle ? messenger("telegram", `https://t.me/${encodeURIComponent(handle)}`) : undefined,
    whatsapp: phone ? messenger("whatsapp", `https://wa.me/${waPhone(phone)}`) : undefined,
    max: phone ? messenger("max", maxHref(phone)) : undefined,
    call: phone ? { href: telHref(phone), mark: icon("phone"), opensApart: false } : undefined,
  };
}

/**
 * Spreading false adds nothing, so a phone link gets only its href.
 */
export function linkMarks({ href, opensApart }: Contact): Marks {
  return { href, ...(opensApart && { target: "_blank", rel: "noopener noreferrer" }) };
}

/**
 * A kind missing from the map is shown by its raw code rather than left blank.
 */
export function kindLabel(kind: string): string {
  return EQUIP_KIND_MAP[kind] ?? kind;
}
