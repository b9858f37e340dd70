// The board's card: a staff pass.

import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, type Marks, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { formatNumber } from "../../../lib/domain/money";
import { compactPersonName } from "../../../lib/domain/people";
import { CARD_FOLD } from "../../../lib/screen/look/brief-card";
import { chipHtml } from "../../../lib/screen/look/controls";
import { avatarHtml } from "../../../lib/screen/look/person";
import { toneClass } from "../../../lib/screen/look/tone";
import {
  EMP_LEVEL_SCALE,
  levelLabel,
  photoOf,
  shortTenure,
  statusLook,
  tmbFmtK,
  tmbPassNo,
  tmbTenureDays,
} from "../format";
import {
  actionHtml,
  autumnChipHtml,
  type CardFacts,
  cardMarks,
  contactsOf,
  editingHtml,
  kindLabel,
  linkMarks,
  openerHtml,
} from "./card-pieces";

/**
 * The comparison is strict: 13 days still counts as a newcomer, 14 does not. The chip's tooltip
 * repeats the number in its text, so change both together.
 */
const NEWCOMER_DAYS = 14;
/**
 * Units beyond this number are folded into a "+N" on the card, but the tooltip still lists them
 * all.
 */
const SHOWN_UNITS = 2;

/** How much of the ring is drawn, in per cent. */
const APERTURES: Readonly<Record<string, number>> = { P: 40, N: 55, SH: 70, SSH: 85, PRO: 100 };
/**
 * Drawn for an empty or unfamiliar level code, and lower than any known level, so the ring never
 * vanishes completely.
 */
const NO_LEVEL_APERTURE = 30;

/** Active, and without a single shift this month. */
function tmbIsCold({ employee, figures }: CardFacts): boolean {
  // Strict equality with zero matters: while figures are missing, exits is undefined and the card
  // is not marked cold.
  return employee.status === "active" && figures?.exits === 0;
}

/**
 * The level sets how much of the ring is drawn and the status sets its colour. SH gives 70%,
 * passed to the styles through the --aperture property.
 */
function tmbAvatarHtml({ employee }: CardFacts): Html {
  const aperture = APERTURES[employee.level_code] ?? NO_LEVEL_APERTURE;
  return html`<span class="pass-avatar ${toneClass(statusLook(employee.status).tone)}" style="--aperture:${aperture}%">${avatarHtml({ name: employee.full_name, photo: photoOf(employee), size: "lg" })}</span>`;
}

function cornerHtml(level: string): Html {
  // indexOf gives -1 for an unknown level, so adding one makes 0, which is falsy and shows a dash.
  // The third level of the scale has index 2 and shows as "03". The fixed leading zero suits
  // places 1 to 9 only.
  const [place, label] = [EMP_LEVEL_SCALE.indexOf(level) + 1, levelLabel(level) || "Не задан"];
  return html`<span class="pass-corner" title="${`Уровень мастерства: ${label}`}"><b><small>№</small>${place ? `0${place}` : "—"}</b><span class="note">${dotted([label, "уровень"])}</span></span>`;
}

function tmbLevelScaleHtml(level: string): Html {
  // For the third level this is 2: ticks 0 and 1 are past, tick 2 is on, and later ones stay
  // plain. For an unknown level it is -1, so no tick is marked at all.
  const reached = EMP_LEVEL_SCALE.indexOf(level);
  const ticks = EMP_LEVEL_SCALE.map(
    (code, place) =>
      html`<i class="${classes(place === reached && "is-on", place < reached && "is-past")}" title="${levelLabel(code)}"></i>`,
  );
  return html`<span class="pass-scale" role="img" aria-label="${`Уровень ${levelLabel(level) || "—"}`}">${ticks}</span>`;
}

/**
 * Three cases: with figures it shows numbers, while they are awaited it shows dashes so that the
 * row already has its place, and otherwise it is left out.
 */
function tmbMetricsRow({ figures, awaitsFigures, currencySign }: CardFacts) {
  if (!figures && !awaitsFigures) return undefined;
  // Zero exits stay "0", because only null and undefined fall back to the dash. The hourly figure
  // is tested by type for the same reason, so a rate of 0 is printed as a number.
  const cells = [
    ["Выходы", figures?.exits ?? "—"],
    ["Сбор", figures ? tmbFmtK(figures.revenue) : "—"],
    ["Средний", figures ? tmbFmtK(figures.avgPerExit) : "—"],
    [`${currencySign}/час`, typeof figures?.rubPerHour === "number" ? formatNumber(figures.rubPerHour) : "—"],
  ];
  return html`<dl class="pass-metrics card-folds">${cells.map(([caption, value]) => html`<div><dt class="note">${caption}</dt><dd>${value}</dd></div>`)}</dl>`;
}

function tmbRanksHtml({ figures, awaitsFigures }: CardFacts) {
  // A missing or zero rank shows a dash only while figures are awaited; after that the place stays
  // empty.
  if (!figures?.rank) return awaitsFigures && html`<span class="note">—</span>`;
  const { rank, effRank } = figures;
  // The efficiency rank is optional and is added after the main one: rank 3 with effRank 5 reads
  // "#3 город · ⚡#5", and without effRank just "#3 город".
  const byEfficiency = effRank ? html` · <span title="Ранг по эффективности (сбор/выход)">⚡#${effRank}</span>` : "";
  return html`<span class="note"><span title="Ранг по сбору в городе">${`#${rank} город`}</span>${byEfficiency}</span>`;
}

function learningHtml({ employee: { academy } }: CardFacts) {
  // A streak alone does not bring the line up; at least one lesson read or one module done is
  // needed.
  if (!academy?.lessonsRead && !academy?.modulesDone) return undefined;
  return html`<p class="toolbar note card-folds">${icon("graduation-cap")}
    <span title="Прочитано уроков">${academy.lessonsRead}/${academy.lessonsTotal}</span>
    ${academy.modulesDone > 0 && html`<span title="Закрытые модули (аттестация)">${icon("check")}${academy.modulesDone}</span>`}
    ${academy.streak > 0 && html`<span title="Серия обучения">🔥${academy.streak}</span>`}
  </p>`;
}

function equipmentHtml({ employee: { equipment = [] } }: CardFacts) {
  if (!equipment.length) return undefined;
  // The tooltip gets every unit, one per line, with its kind and, if there is one, its serial; the
  // card itself shows bare names.
  const all = equipment.map(({ kind, name, serial }) => `${kindLabel(kind)}: ${name}${serial && ` · ${serial}`}`);
  // With five units this gives "+3" and the line reads as two names and "+3"; with exactly two,
  // nothing is added.
  const more = equipment.length > SHOWN_UNITS ? [`+${equipment.length - SHOWN_UNITS}`] : [];
  const names = [...equipment.slice(0, SHOWN_UNITS).map(({ name }) => name), ...more];
  return html`<p class="toolbar note card-folds" title="${all.join("\n")}">${icon("camera")}${typed(names.join(" · "))}</p>`;
}

/**
 * The links here are icons alone, so each needs its title and aria-label to say where it leads.
 */
function contactsHtml({ employee }: CardFacts): Html {
  const { telegram, whatsapp, call, max } = contactsOf(employee);
  const links = [
    { contact: telegram, name: "Telegram" },
    { contact: whatsapp, name: "WhatsApp" },
    { contact: call, name: "Позвонить" },
    { contact: max, name: "МАКС" },
  ].flatMap(({ contact, name }) =>
    contact
      ? html`<a class="btn btn-quiet btn-sm btn-icon" title="${name}" aria-label="${name}"${marksHtml(linkMarks(contact))}>${contact.mark}</a>`
      : [],
  );
  return html`<span class="pass-buttons">${links.length ? links : html`<span class="note">Контактов нет</span>`}</span>`;
}

/**
 * Splits the actions in two: the frequent ones fold away with the card, and the rest sit in a
 * menu. The shared name on the details elements lets the browser keep only one of these menus open
 * at a time.
 */
function actionsHtml({ may }: CardFacts): Html {
  // An item does nothing by itself; its marks decide who handles it. Those with data-team-action
  // use the same names as the actions table, while the exits item carries data-tmb-today and so
  // does not go by that name.
  const item = (label: string, picture: Html, marks: Marks) =>
    html`<button class="menu-item" type="button"${marksHtml(marks)}>${picture}${label}</button>`;
  return html`<span class="pass-buttons">
    <span class="pass-buttons card-folds">
      ${may.analyse && actionHtml("analyze", { label: "Анализ", icon: "chart-line" }, "Анализ показателей")}
      ${actionHtml("docs", { label: "Документы", icon: "file-text" })}
      ${may.edit && editingHtml()}
    </span>
    <details class="tmb-more" name="tmb-more">
      <summary class="btn btn-quiet btn-sm btn-icon" title="Ещё" aria-label="Ещё действия">${icon("ellipsis")}</summary>
      <div class="menu">
        ${item("Выходы", icon("calendar-days"), { "data-tmb-today": true, title: "Рабочий день: выходы" })}
        ${item("Кабинет", icon("smartphone"), { "data-team-action": "portal", title: "Кабинет фотографа" })}
        ${may.assign && item("Поручить", icon("clipboard-list"), { "data-team-action": "assign", title: "Поручить задачу" })}
        ${may.onboard && item("Онбординг", icon("list-checks"), { "data-team-action": "onboarding" })}
      </div>
    </details>
  </span>`;
}

export function tmbCardHtml(facts: CardFacts): Html {
  const { employee, today, cityTitle } = facts;
  const name = compactPersonName(employee.full_name);
  // Null stands for an unknown tenure; the line under the name then shows the city alone.
  const days = tmbTenureDays(employee.hired_at, today);
  const { label, tone } = statusLook(employee.status);
  // The null test must stay: JavaScript compares null as 0, which would make everyone without a
  // known tenure a newcomer.
  const isNewcomer = days !== null && days < NEWCOMER_DAYS;
  // The whole pass is built from one set of facts, and optional rows drop out on their own when
  // their helpers return nothing. Parts marked card-folds belong to the folding, and CARD_FOLD in
  // the footer comes from the shared brief card. The name is wrapped in html because openerHtml
  // takes markup, not a plain string.
  return html`<article class="${classes("card record-card card-opens team-card pass brief-card", tmbIsCold(facts) && "is-cold")}" data-key="${employee.id}"${rowName(name)}${marksHtml(cardMarks(facts))}>
    <header class="pass-head note card-folds"><span>TARKEL · ПРОПУСК</span><span data-i18n-skip>№ ${tmbPassNo(employee)}</span></header>
    <div class="pass-person">
      ${tmbAvatarHtml(facts)}
      <div class="pass-name">
        <h3 title="${name}" data-i18n-skip>${openerHtml(facts, html`${name}`)}</h3>
        <p class="note">${dotted([typed(cityTitle), ...(days === null ? [] : [shortTenure(days)])])}</p>
      </div>
      ${cornerHtml(employee.level_code)}
    </div>
    <div class="team-chips">
      ${chipHtml(label, tone)}${autumnChipHtml(facts)}
      ${isNewcomer && html`<span class="chip tone-violet" title="В команде меньше 14 дней">новичок</span>`}
    </div>
    ${tmbMetricsRow(facts)}
    <div class="pass-standing card-folds">${tmbLevelScaleHtml(employee.level_code)}${tmbRanksHtml(facts)}</div>
    ${learningHtml(facts)}${equipmentHtml(facts)}
    <footer class="pass-foot">${CARD_FOLD}${contactsHtml(facts)}${actionsHtml(facts)}</footer>
  </article>`;
}
