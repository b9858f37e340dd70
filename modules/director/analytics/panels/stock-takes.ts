// Where each city stands with the month's count of its inventory.
import type { InventoryAuditRow, InventoryAuditsOverview } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { dotted } from "../../../../lib/dom/dotted";
import { html } from "../../../../lib/dom/html";
import { classes } from "../../../../lib/dom/marks";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { formatNumber, sumOf } from "../../../../lib/domain/money";
import { buttonHtml, chipHtml } from "../../../../lib/screen/look/controls";
import { reportButtonHtml, stockTakeOf } from "../../../../lib/screen/stock-take";
import { roubles } from "../../format";
import type { Analytics } from "../model";
import { analyticsPanelHtml, cityNameHtml, verdictHtml } from "./frame";

/**
 * Builds the panel of the month's stock takes out of the audits in the analytics model and the
 * state of the read that fetched them. stockTakesHtml is the way in: it first makes sure the read
 * belongs to the month on screen, then settles between an error, a loading note and one of two
 * bodies. Cities that carry a status become a list with progress bars, and cities with bare flags
 * become a table. HEAD is spread into each variant, so the title and icon hold still while the
 * body changes.
 */
const HEAD = { title: "Ревизии инвентаря", icon: "package-search" };

/**
 * A total of zero still prints "0 / 0" but gets no bar, since a progress element needs a maximum
 * above zero. Without counts the row says that the checklist has no data.
 */
function statusRowHtml(row: InventoryAuditRow, month: string): Html {
  const { label, tone, counts, notes } = stockTakeOf(row);
  return html`<li>
    <b>${cityNameHtml(row.city_title || row.city)}</b>${chipHtml(label, tone)}
    <span class="note">${counts ? `${counts.checked} / ${counts.total}` : "Нет данных чек-листа"}</span>
    ${counts && counts.total > 0 && html`<progress max="${counts.total}" value="${counts.checked}" aria-label="Проверено позиций"></progress>`}
    ${notes.length > 0 && html`<small class="note">${dotted(notes)}</small>`}
    ${reportButtonHtml(row, month)}
  </li>`;
}

function statusesHtml({ month, cities }: InventoryAuditsOverview): Html {
  const done = cities.filter(({ status }) => status === "done").length;
  return analyticsPanelHtml({
    ...HEAD,
    note: dotted([monthLabelRu(month), `завершено ${done} из ${cities.length}`]),
    body: cities.length
      ? html`<ul class="dirb-an-stock">${cities.map((row) => statusRowHtml(row, month))}</ul>`
      : html`<p class="note">Нет доступных городов</p>`,
  });
}

function finishedCellsHtml({ counts, finished_at = "", finished_by }: InventoryAuditRow): Html {
  // Month 03 and day 09 come out as "09.03". When the text does not start like an ISO date, the
  // empty array leaves day undefined and the first five characters are shown as they are.
  const [, month, day] = /^\d{4}-(\d\d)-(\d\d)/.exec(finished_at) ?? [];
  // Two differences and one missing item make 3, marked as a bad verdict. Zero passes undefined,
  // not true, so a clean count gets no verdict of its own. The sum is printed only if counts
  // exist.
  const differences = (counts?.diff ?? 0) + (counts?.missing ?? 0);
  return html`<td title="${finished_by ? `Проведена · ${finished_by}` : "Проведена"}">✅ ${day ? `${day}.${month}` : finished_at.slice(0, 5)}</td>${
    counts
      ? html`<td title="Расхождения + не найдено">${verdictHtml(String(differences), differences > 0 ? false : undefined)}</td>`
      : html`<td title="Старая галочка — пообъектных данных нет">без данных</td>`
  }`;
}

function flagRowHtml(row: InventoryAuditRow): Html {
  // Both money fields are in minor units and are divided by 100 before rounding: losses of 123460
  // show as -1235. The defaults cover absent fields, so a row without losses gets a dash and one
  // without a fleet value shows 0.
  const { done, losses_minor: losses = 0, park_value_minor: fleet = 0, items_no_price: unpriced = 0 } = row;
  const fleetHint =
    unpriced > 0
      ? `Стоимость парка (Σ кол-во × цена по позициям с ценой); без цены: ${unpriced}`
      : "Стоимость парка (Σ кол-во × цена по позициям с ценой)";
  return html`<tr class="${classes(!done && "muted")}">
    <th scope="row">${cityNameHtml(row.city_title || row.city)}</th>
    ${done ? finishedCellsHtml(row) : html`<td title="Ревизия за месяц не проведена">—</td><td>·</td>`}
    <td title="Потери по ценам (расхождения и пропажи)">${losses > 0 ? verdictHtml(formatNumber(Math.round(-losses / 100)), false) : "—"}</td>
    <td title="${fleetHint}">${formatNumber(Math.round(fleet / 100))}${unpriced > 0 && html`<small class="note" title="Позиций без цены — не вошли в сумму">+${unpriced}</small>`}</td>
  </tr>`;
}

/** An older server only says whether a city has counted, and what it lost. */
function flagsHtml({ month, cities }: InventoryAuditsOverview): Html {
  // Summed in minor units and divided once in the foot, so 250000 reads as 2500 roubles. A month
  // without losses has no foot.
  const losses = sumOf(cities, ({ losses_minor = 0 }) => losses_minor);
  return analyticsPanelHtml({
    ...HEAD,
    help: "Пообъектная ревизия склада раз в месяц: город отмечает каждую позицию (на месте/расхождение/нет), расхождения применяются к остаткам, недостача считается по ценам позиций. «—» — ревизия ещё не проведена; «без данных» — проведена старой галочкой, без пообъектного чек-листа. Стоимость парка — Σ количество×цена по живым позициям города (позиции без цены в сумму не входят).",
    note: dotted([monthLabelRu(month), `${cities.filter(({ done }) => done).length} из ${cities.length}`]),
    body: html`<div class="dirb-an-scroll"><table class="dirb-an-table">
      <thead><tr><th>Город</th><th>Статус</th><th>Расх.</th><th>Потери</th><th>Парк</th></tr></thead>
      <tbody>${cities.map(flagRowHtml)}</tbody>
    </table></div>`,
    foot: losses > 0 && `Потери сети за месяц: −${roubles(losses / 100)}`,
  });
}

export function stockTakesHtml({ month, audits, auditsRead: read }: Analytics): Html | undefined {
  // With no read at all the month comparison already fails, so current() is not reached on a
  // missing object.
  if (read?.month !== month || !read.current()) return undefined;
  // Tested before the audits themselves: a failed read shows its error and the retry button even
  // if earlier audits are still held.
  if (read.status === "error") {
    const retry = buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-dir-audits-retry": true } });
    const body = html`<p class="note" role="status">Ревизии не загрузились: ${read.error}</p><div>${retry}</div>`;
    return analyticsPanelHtml({ ...HEAD, body });
  }
  if (!audits) return analyticsPanelHtml({ ...HEAD, body: html`<p class="note" role="status">Загружаю ревизии…</p>` });
  // every() is true for an empty list, hence the length check: with no cities the status list is
  // chosen, which has a text for that case. A single row with a status is enough to leave the
  // flags table.
  const hasOnlyFlags = audits.cities.length > 0 && audits.cities.every(({ status }) => !status);
  return hasOnlyFlags ? flagsHtml(audits) : statusesHtml(audits);
}
