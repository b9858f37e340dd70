// A closed month's report: one page that stays as it was written, also when the closure is taken back.
import { sha256 } from "@noble/hashes/sha2";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { monthLabelRu } from "../../lib/domain/calendar";
import { dottedDate } from "../../lib/domain/dates";
import { NETWORK_CURRENCY } from "../../lib/domain/director";
import { formatAmount } from "../../lib/domain/money";
import { directorMonth } from "../director/month";
import { fileDocument } from "../documents/changes";
import { newDriveId } from "../documents/records";
import { toHex } from "../ground/bytes";
import type { Call } from "../ground/call";
import { worldRecords } from "../ground/records";
import { timestamp, type World } from "../ground/world";
import { closurePreview } from "./status";

/** By document id. */
const reportsOf = worldRecords("closure.reports", () => new Map<string, string>());

/** Names in it were typed by people, so beside being escaped the page may run and load nothing. */
const HEADERS = {
  "Content-Type": "text/html; charset=utf-8",
  "Content-Security-Policy": "default-src 'none'; style-src 'unsafe-inline'",
  "X-Content-Type-Options": "nosniff",
};

/**
 * Cells and captions go in as plain strings, so the template escapes them; the finished table is
 * Html and can be nested in the page without being escaped again.
 */
function tableHtml(title: string, head: readonly string[], rows: readonly (readonly string[])[]): Html {
  return html`<h2>${title}</h2><table>
    <thead><tr>${head.map((caption) => html`<th scope="col">${caption}</th>`)}</tr></thead>
    <tbody>${rows.map((row) => html`<tr>${row.map((cell) => html`<td>${cell}</td>`)}</tr>`)}</tbody>
  </table>`;
}

/**
 * Works the figures out at the moment of the call and reads no stored snapshot, so it has to run
 * while the month stands as it is to be reported.
 */
function reportHtml(call: Call, month: string): Html {
  const money = (amount: number, currency = NETWORK_CURRENCY) => formatAmount(amount, currency, "ru-RU");
  const { oborot, expenses, salary, net, partners, carryover_in } = closurePreview(call, month);
  const { advertising = 0, director = 0 } = expenses.beside ?? {};
  // The order must match the captions of the totals table below. The wrapping arrow keeps map from
  // passing the index as the currency.
  const totals = [oborot, expenses.total, salary.accrued, net, advertising, director].map((amount) => money(amount));
  // One row for each partner in the order of the table's captions. A partner with nothing carried
  // in shows 0 as the old debt.
  const shares = partners.map(({ key, label, accrued, paid, rest }) => [
    label,
    ...[accrued, paid, rest, carryover_in.byPartner[key] ?? 0].map((amount) => money(amount)),
  ]);
  // Cities are shown in their own currency, unlike the two tables above, so these columns cannot
  // simply be added up to the totals.
  const cities = directorMonth(call, month).byCity.map((city) => [
    city.title,
    ...[city.oborot, city.net, city.transfer].map((amount) => money(amount, city.currencyCode)),
  ]);
  // The styles stand in the page itself because the headers forbid loading a stylesheet. The title
  // and heading name the month in words, and the line below them gives the date of writing and the
  // full name of the account that closes the month.
  return html`<!doctype html><html lang="ru"><head>
    <meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
    <title>Закрытие месяца · ${monthLabelRu(month)}</title>
    <style>
      body { max-width: 50rem; margin: 2rem auto; padding: 0 1rem; font: 15px/1.4 system-ui, sans-serif; }
      h2 { margin: 2rem 0 0.5rem; font-size: 1.1rem; }
      table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums; }
      th, td { padding: 0.4rem 0.5rem; border-bottom: 1px solid #ccc; text-align: right; }
      :is(th, td):first-child { padding-left: 0; text-align: left; }
    </style></head><body>
    <h1>Закрытие месяца · ${monthLabelRu(month)}</h1>
    <p>${dottedDate(timestamp(call.world.now()).slice(0, 10))} · ${call.account.fullName}</p>
    ${tableHtml("Итоги месяца", ["Оборот", "Расходы", "ЗП", "Чистая", "Расход АД", "Дир-расход"], [totals])}
    ${tableHtml("Дележ партнёров", ["Партнёр", "Начислено", "Отдано", "Остаток", "Долг прошлых"], shares)}
    ${tableHtml("Города", ["Город", "Оборот", "Чистая", "Отправка"], cities)}
  </body></html>`;
}

/** Among the documents of all cities. Answers the document's id. */
export function fileReport(call: Call, month: string): string {
  // The page is turned into a string once, so the text kept for viewing and the bytes that are
  // filed and hashed come from the same writing.
  const [id, page] = [newDriveId(), String(reportHtml(call, month))];
  // The same id leads to the page here and to the entry among the documents, which is how a
  // document can be recognised as a report when it is viewed.
  reportsOf(call.world).set(id, page);
  const content = new Uint8Array(new TextEncoder().encode(page));
  const title = `Закрытие месяца · ${monthLabelRu(month)}`;
  // The hash is taken over the UTF-8 bytes, the very content that is filed. No city is set, and
  // the mark for directors goes with it: a city manager neither finds the report in the list nor
  // may open it.
  fileDocument(call, {
    id,
    title,
    name: `${title}.html`,
    type: "text/html",
    content,
    sha256: toHex(sha256(content)),
    city: null,
    folderId: "",
    category: "",
    employeeId: "",
    expiresAt: "",
    isNote: false,
    isForDirectors: true,
  });
  return id;
}

/** Undefined when the id is of no report. */
export function reportPage(world: World, id: string): Response | undefined {
  // A new Response is built for each call, since a body can be read just once, while the text
  // stays in the map.
  const page = reportsOf(world).get(id);
  return page === undefined ? undefined : new Response(page, { headers: HEADERS });
}
