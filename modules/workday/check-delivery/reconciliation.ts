// Takings below a shift's checks are an alarm. Takings above them are normal: not every sale goes through a bot.
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { checkIncidentGroup } from "../../../lib/domain/check-delivery";
import { parseMoney } from "../../../lib/domain/money";
import { fallsShortOfChecks } from "../../../lib/domain/shift-figures";
import { globals } from "../../../lib/globals";
import { pluralize, withSum } from "../../../lib/text";
import { dayCheckItemsForRow, dayChecksInfoForRow } from "../checks";
import { notifyDayClosedOnce } from "../closing/day-status";
import { elements, engine, host, state } from "../page";
import { paintCardsSoon } from "../view/card-list";
import { mayChangeDay, mayEdit } from "../write-right";

interface Shortfall {
  row: WorkdayRow;
  takings: number;
  checks: number;
}

/**
 * A row is compared with the checks that its own card shows, not with its photographer's total: that total would
 * be written into one of two shifts that share it.
 */
function shortfallOf(row: WorkdayRow): Shortfall[] {
  const takings = parseMoney(row.revenue);
  const checks = Math.round(dayChecksInfoForRow(row)?.amount ?? 0);
  const short = takings < checks && fallsShortOfChecks(row, checks, dayCheckItemsForRow(row));
  return short ? [{ row, takings, checks }] : [];
}

/** «Марья Ёлкина, 600 ₽»: by how much the takings of each are lower than the checks. */
export function namedShortfalls(): string[] {
  return state.rows
    .flatMap(shortfallOf)
    .map(({ row, takings, checks }) => `${row.employee}, ${globals.formatMoney(checks - takings)}`);
}

function shortfallHtml({ row, takings, checks }: Shortfall, mayAlign: boolean): Html {
  const [typed, total] = [takings, checks].map((amount) => globals.formatMoney(amount));
  return html`<li class="mismatch" data-record data-key="${row.id}">
    <p>
      <span><b data-i18n-skip>${row.employee}:</b> <span class="mismatch-sums">Сбор ${typed} ≠ чеки ${total}</span></span>
      <span class="note">Причина: сбор ниже суммы чеков</span>
    </p>
    ${mayAlign && html`<button class="btn btn-sm" type="button" data-apply-rev="${row.id}" data-amount="${checks}">Подставить ${total}</button>`}
  </li>`;
}

function openShortfalls(): Shortfall[] {
  return state._dayChecksFuzzy?.length ? state.rows.flatMap(shortfallOf) : [];
}

/** Both queues stand beside or below the cards, where a low window ends. So a line on top names them and leads there. */
export function paintWaiting(shortfalls = openShortfalls()): void {
  const incidents = [...(state._checkGuardInbox ?? []), ...(state._checkDeliveryInbox ?? [])];
  const checks = incidents.filter((incident) => checkIncidentGroup(incident) === "attention");
  const count = checks.length + shortfalls.length;
  const label = `${count} ${pluralize(count, "требует", "требуют", "требуют")} решения`;
  patch(
    elements.workdayWaiting,
    html`<span class="chip tone-warn">${icon("circle-alert")}<span>${label}</span></span>`,
  );
  elements.workdayWaiting.toggleAttribute("hidden", !count);
}

export function renderChecksMismatch(): void {
  const shortfalls = openShortfalls();
  const mayAlign = mayEdit();
  const queue = html`<h2 class="panel-head"><span>Очередь финансовых расхождений</span><span class="chip tone-bad">${shortfalls.length}</span></h2>
    <ul>${shortfalls.map((shortfall) => shortfallHtml(shortfall, mayAlign))}</ul>`;
  patch(elements.checksMismatch, shortfalls.length ? queue : html``);
  paintWaiting(shortfalls);
}

/** The cards draw their own marks from the same figures. */
export function refreshRevenueChecksBadges(): void {
  paintCardsSoon();
  renderChecksMismatch();
}

/** It only raises them: lowering takes a typed reason. What keeps them from the server their card says. */
async function raiseTakings(row: WorkdayRow, amount: number): Promise<void> {
  if (parseMoney(row.revenue) >= amount) return;
  if (state.dayClosedPersisted) return notifyDayClosedOnce();
  if (!mayChangeDay() || !engine.setRowTakings(row.id, amount)) return;
  engine.loadCityChecks({ live: true });
  const done = withSum("Сбор выровнен по чекам", row.employee, globals.formatMoney(amount));
  if (await engine.areTakingsSaved(row.id)) host.toast(done, "success");
}

export function alignTakings({ dataset }: HTMLElement): void {
  const row = state.rows.find(({ id }) => id === (dataset.applyRev ?? dataset.revChip));
  if (row) void raiseTakings(row, parseMoney(dataset.amount));
  refreshRevenueChecksBadges();
}
