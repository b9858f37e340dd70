// A city's card on the working date: its money, plan, marks, shifts and what was deleted.

import type { Html } from "../../../contracts/html";
import type { RegionalRecord, RegionalWorkday } from "../../../contracts/regional";
import type { DeletedWorkShift } from "../../../contracts/workday-api";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { cityDot } from "../../../lib/domain/city";
import { formatNumber } from "../../../lib/domain/money";
import { planReached } from "../../../lib/domain/verdicts";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml, stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { canAttachReceipt } from "../../../lib/screen/payments/rights";
import { pluralize } from "../../../lib/text";
import type { Region } from "../context";
import { money, planTone, shiftHours, statusLabel } from "../format";
import { payoutFor, regionalSalaryOf, transferFor } from "../payments/lookups";
import { paymentRights, payoutControlsHtml, shipmentControlsHtml } from "../payments/marks";
import { planFormHtml } from "./plan-form";
import { shiftEditorHtml } from "./shift-editor";
import type { ListedShift } from "./shift-list";
import { waitingHtml } from "./teams";

/**
 * The day's numbers, worked out once for the strip, the plan line and the folded brief, so that
 * the three can't disagree.
 */
function dayFigures({ finance, totals, day }: RegionalWorkday, shiftCount: number) {
  // The first source that is neither null nor undefined wins, and a zero counts as an answer: with
  // sum 0 and totals.revenue 5000 the turnover is 0.
  const turnover = finance.sum ?? finance.oborot ?? totals.revenue ?? 0;
  // A missing or negative plan becomes 0, which the texts below read as no plan.
  const plan = Math.max(0, day?.plan ?? 0);
  const percent = planReached(turnover, plan) ?? 0;
  const addons = finance.addonGross ?? 0;
  // Add-ons are taken off before the mean: a turnover of 12000 with 2000 of add-ons over 4 shifts
  // gives 2500. Without shifts it is 0, which also avoids a division by zero.
  return { turnover, plan, percent, addons, average: shiftCount ? Math.round((turnover - addons) / shiftCount) : 0 };
}

type Figures = ReturnType<typeof dayFigures>;

/**
 * Builds the row of money tiles. Sums come from the day's finance, while marks and receipts come
 * from the regional record, looked up by city and date.
 */
function stripOf(region: Region, regional: RegionalRecord, workday: RegionalWorkday, figures: Figures): Html {
  const { city, currencyCode, finance, shifts } = workday;
  const { date } = region.selected();
  const amount = (value: number) => html`<span data-live>${money(value, currencyCode)}</span>`;
  const { turnover, plan, percent, addons, average } = figures;
  const mean = money(average, currencyCode);
  const perExit = addons ? `в среднем ${mean} без допродаж` : `в среднем ${mean}`;
  const rights = paymentRights(region);
  // Falsy when the record has no transfers or none is found. The shipment tile then still draws
  // its controls, but leaves out the words on whether it was sent.
  const transfer = regional.transfers && transferFor(regional, city, date, finance.transfer);
  const salary = regionalSalaryOf(regional, city, finance);
  // Either sign is enough: a share other than 0 gets its tile even when the director is switched
  // off for the city, so that money taken from the net stays visible.
  const hasDirector = finance.regionalDirectorEnabled || finance.regionalDirectorShare !== 0;
  // The shifts tile tells three cases apart: no shifts, shifts with a mean, and shifts whose mean
  // is 0, which reads as no takings yet. The salary tile hands over a whole body in place of a
  // figure, as its controls bring the sum with them.
  const tiles: Tile[] = [
    {
      caption: "Оборот",
      icon: "banknote",
      tone: "info",
      figure: amount(turnover),
      note: plan ? `${percent}% плана` : "без плана",
    },
    {
      caption: "Выходы",
      icon: "users-round",
      figure: formatNumber(shifts.length),
      note: !shifts.length ? "нет выходов" : average ? perExit : "сбора ещё нет",
      noteFolds: true,
    },
    {
      caption: "Чистая",
      icon: "wallet",
      tone: "good",
      figure: amount(finance.net),
      note: "после ЗП и расходов",
      noteFolds: true,
    },
    {
      caption: "Отправка",
      icon: "send",
      tone: "teal",
      figure: amount(finance.transfer),
      // Without the right to mark it, the note says the same.
      change: (!transfer || transfer.receipt || rights.marksShipments) && shipmentControlsHtml(transfer, rights),
      note: dotted(
        [
          transfer ? (transfer.sent ? "отмечена" : "ждёт отправки") : "",
          finance.penalty ? `штраф ${money(finance.penalty, currencyCode)}` : "",
        ].filter(Boolean),
      ),
    },
    {
      caption: "ЗП регионала",
      icon: "hand-coins",
      tone: "violet",
      body: payoutControlsHtml(payoutFor(regional, { city, date, currencyCode, amount: salary }), rights),
    },
  ];
  // Pushed after the list is made, so it stands last and the other tiles keep their places whether
  // or not it is there.
  if (hasDirector)
    tiles.push({ caption: "ЗП рег дира", figure: amount(finance.regionalDirectorShare), note: "от чистой" });
  return stripHtml(tiles, { isCompact: true });
}

/**
 * The progress towards the plan, with the form that changes it. Without a plan the line shows the
 * bare turnover in place of a share of it.
 */
function planLineHtml(region: Region, { city, currencyCode, day }: RegionalWorkday, figures: Figures): Html {
  const { turnover, plan, percent } = figures;
  const taken = money(turnover, currencyCode);
  return html`<div class="region-day-plan">
    <div>
      <p><b data-live>${plan ? `${percent}% плана` : "План не задан"}</b> <span class="note amount">${plan ? html`${taken} из ${money(plan, currencyCode)}` : taken}</span></p>
      ${meterHtml({ value: turnover, of: plan, tone: planTone(percent) })}
    </div>
    ${planFormHtml(region, { city, date: region.selected().date, currencyCode, day })}
  </div>`;
}

/**
 * The currency is handed in from the city's day. Each missing detail has its own words, so a
 * record with gaps still gives a full row.
 */
function deletedHtml(shift: DeletedWorkShift, currencyCode: string): Html {
  const { id, employee_name, location_name, revenue, deletion_reason, deleted_by, deleted_at } = shift;
  // The time of deletion is cut to minutes as text: YYYY-MM-DDTHH:MM:SS becomes YYYY-MM-DD HH:MM.
  // No time zone is converted, so it reads as it was stored.
  return html`<li class="region-deleted" data-record data-key="${id}">
    ${icon("archive")}
    <span><b>${employee_name ? typed(employee_name) : "Удалённый выход"}</b><small class="note">${dotted([location_name ? typed(location_name) : "Точка не указана", shiftHours(shift)])}</small></span>
    <b class="amount">${money(revenue, currencyCode)}</b>
    <span><span>Удалён:</span> ${deletion_reason ? typed(deletion_reason) : "Причина не указана"}<small class="note">${dotted([deleted_by ? typed(deleted_by) : "Система", deleted_at.slice(0, 16).replace("T", " ")])}</small></span>
  </li>`;
}

/**
 * False when nothing was deleted, so the card has no empty fold. The city is part of the key,
 * which tells the archives of several cards on one page apart.
 */
function archiveHtml({ city, deletedShifts, currencyCode }: RegionalWorkday): Html | false {
  return (
    deletedShifts.length > 0 &&
    html`<details class="region-archive" data-key="archive ${city}">
      <summary><b>Удалённые выходы</b> <span class="note">${deletedShifts.length}</span> ${icon("chevron-down", "fold-mark")}</summary>
      <ul>${deletedShifts.map((shift) => deletedHtml(shift, currencyCode))}</ul>
    </details>`
  );
}

/**
 * What the card needs beyond the data: how it folds, and which of its shifts are to be drawn now.
 */
interface CityTeam {
  /** The only city of a region stays open. */
  isOnly: boolean;
  /** As long as the page lives: a phone that is turned must not fold a city in which somebody types. */
  beginsFolded: boolean;
  team: readonly ListedShift[];
  /** Of all teams. */
  drawn: ReadonlySet<ListedShift>;
}

/**
 * The team's list with its heading and the button that adds a shift. A day that nobody has opened
 * has no status and so doesn't count as closed: with the right to write, a shift can be added to
 * it.
 */
function shiftsHtml(region: Region, workday: RegionalWorkday, { team, drawn }: Pick<CityTeam, "team" | "drawn">): Html {
  const { city, currencyCode, day } = workday;
  const isClosed = day?.status === "closed";
  const rights = { currencyCode, isClosed, canWrite: canAttachReceipt(region.host.state) };
  // The set compares by identity, so team must hold the very objects that were given to
  // createTeams; equal copies would vanish from the list.
  const shown = team.filter((listed) => drawn.has(listed));
  // The head counts the whole team, the list just what is drawn. With 40 in the team and 12 drawn,
  // the editors are numbered 1 to 12 and waitingHtml is told of the other 28.
  return html`<header class="region-team-head"><h4>Команда города</h4> <span class="note">${team.length}</span>
      <p class="note folds">Сбор, график и выполнение плана каждого выхода</p></header>
    ${
      team.length
        ? html`<ol class="region-editors">${shown.map((listed, index) => shiftEditorHtml(region, listed, index + 1, rights))}${waitingHtml(city, team.length - shown.length)}</ol>`
        : html`<p class="note region-none">Выходов за этот день нет. Добавь первый выход ниже.</p>`
    }
    ${
      !isClosed &&
      rights.canWrite &&
      html`<div class="region-add">${buttonHtml({ label: "Добавить выход", icon: "plus", isSmall: true, marks: { "data-reg-add-shift": city } })}</div>`
    }`;
}

/** Of a folded city: what it has taken, and whether somebody's text waits in it. */
function briefHtml({ drafts, selected }: Region, { city, currencyCode }: RegionalWorkday, figures: Figures): Html {
  // Draft keys carry the date and the city between colons. The plan's key, plan:date:city, ends
  // with this text; a key that goes on after the city must have a colon there. Thus a city whose
  // code merely begins with this one doesn't match.
  const place = `:${selected().date}:${city}`;
  const isUnsaved = drafts.unsaved().some((key) => key.endsWith(place) || key.includes(`${place}:`));
  const { turnover, plan, percent } = figures;
  // Unsaved text goes before the plan's percentage, as the chip takes its place. With neither, the
  // turnover stands alone.
  return html`<p class="region-day-brief">
    <b class="amount">${money(turnover, currencyCode)}</b>
    ${isUnsaved ? chipHtml("Не сохранено", "local") : plan > 0 && html`<span class="note">${`${percent}% плана`}</span>`}
  </p>`;
}

/** The whole head of the city is its button, but for the way to its day. */
function foldHtml(beginsFolded: boolean): Html {
  // The details element holds nothing but its summary; the day's body is a sibling of the header.
  // Its open state is thus a sign for others to read, as index.ts does with
  // .region-day-fold:not([open]), and that selector must change along with this class.
  return html`<details class="region-day-fold"${!beginsFolded && html` open`}><summary class="btn btn-quiet btn-icon" title="Подробнее" aria-label="Подробнее">${icon("chevron-down", "fold-mark")}</summary></details>`;
}

/**
 * Puts the card together. The rest pattern leaves team and drawn in one object, which goes on to
 * shiftsHtml as it is.
 */
export function workdayCityHtml(
  region: Region,
  regional: RegionalRecord,
  workday: RegionalWorkday,
  { isOnly, beginsFolded, ...team }: CityTeam,
): Html {
  const { city, cityTitle, day, shifts, deletedShifts } = workday;
  const { date } = region.selected();
  // Counted from the day's stored shifts, not from the team, so the mean and the number of shifts
  // come from the same list.
  const figures = dayFigures(workday, shifts.length);
  const isClosed = day?.status === "closed";
  // Three looks: an open day is good with the radio icon, a closed one muted with the check, and a
  // day without a record muted with the radio icon.
  const chip = chipHtml(statusLabel(day), day && !isClosed ? "good" : "muted", isClosed ? "badge-check" : "radio");
  const count = `${formatNumber(shifts.length)} ${pluralize(shifts.length, "выход", "выхода", "выходов")}`;
  const deleted = deletedShifts.length ? `${formatNumber(deletedShifts.length)} удалено` : "архив чист";
  // The city's code stands twice: as the key of the card, and as the mark by which cityInView
  // finds the cards and reads their city.
  return html`<section class="panel region-day" data-key="${city}" data-reg-workday-city="${city}"${rowName(cityTitle)}>
    <header class="region-day-head">
      <h3>${cityDot(city)}${typed(cityTitle)}</h3>
      ${chip}
      <p class="note folds">${dotted([count, deleted])}</p>
      ${buttonHtml({
        label: "Полный день",
        icon: "arrow-up-right",
        kind: "quiet",
        isSmall: true,
        marks: { "data-reg-open-city": city, "data-reg-route": "today", "data-reg-date": date },
      })}
      ${!isOnly && html`${briefHtml(region, workday, figures)}${foldHtml(beginsFolded)}`}
    </header>
    <div class="region-day-body">
      ${stripOf(region, regional, workday, figures)}
      ${planLineHtml(region, workday, figures)}
      ${shiftsHtml(region, workday, team)}
      ${archiveHtml(workday)}
    </div>
  </section>`;
}
