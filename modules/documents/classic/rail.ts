// The blocks beside the classic list. They count the files of the open level that are loaded.

import type { CityRecord } from "../../../contracts/city";
import type { RailBlock } from "../../../contracts/layout";
import { typed } from "../../../lib/dom/html";
import { cityTitleByCode } from "../../../lib/domain/city";
import { DAY_MS } from "../../../lib/durations";
import { bytesText } from "../../../lib/screen/files/size";
import { emptyBlock, listBlock, type Row } from "../../../lib/screen/rail-blocks";
import { percent, ranking, ratio, sum } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import { type DriveDocument, docbTimeMs, docsFormatDate, titleOf } from "../record";

/**
 * What all the blocks share. The time comes in with the data, so ages in different blocks are
 * measured from the same moment.
 */
interface RailData {
  documents: readonly DriveDocument[];
  cities: readonly CityRecord[];
  now: number;
}

/**
 * Eleven months of 30 days, in step with the row label “Старше 11 мес”.
 */
const STALE_DAYS = 330;
/**
 * Word stems, so that other endings match as well: “договор” also finds “Договоры”. There is no g
 * flag, so test keeps no position from one file to the next.
 */
const RENEWABLE = /договор|разрешени|медкниж|патент|справк|регистрац|лиценз|полис/i;

const sizeOf = (documents: readonly DriveDocument[]) => sum(documents.map(({ size }) => size));
/**
 * The title is typed by people and goes through typed; a dash stands in for an empty one.
 */
const datedRow = (document: DriveDocument): Row => [
  typed(titleOf(document) || "—"),
  docsFormatDate(document.uploadedAt),
];

/** An upload whose time cannot be read is neither new nor old. */
function ageInDays(document: DriveDocument, now: number): number {
  // Any comparison with NaN is false, so such a file passes neither the test for under 7 days nor
  // the one for 330 and more.
  const uploaded = docbTimeMs(document);
  return uploaded ? (now - uploaded) / DAY_MS : Number.NaN;
}

function docBlockTotal({ documents }: RailData) {
  // Returning here also keeps the average below from dividing by zero.
  if (!documents.length) return emptyBlock("Всего файлов", "Файлов нет");
  // Images and PDF files count as having a preview, judged by the stored type and not by the
  // extension.
  const withPreview = documents.filter(({ mime }) => mime.startsWith("image/") || mime === "application/pdf");
  return listBlock("Всего файлов", documents.length, [
    ["Объём", bytesText(sizeOf(documents))],
    ["Средний размер", bytesText(ratio(sizeOf(documents), documents.length))],
    ["С предпросмотром", withPreview.length],
  ]);
}

function docBlockCats({ documents }: RailData) {
  const ranked = ranking(documents.map(({ category }) => category));
  if (!ranked.length) return emptyBlock("По категориям", "Нет категорий");
  // At most seven rows, while the figure in the head counts all categories: with 9 of them it says
  // 9 above 7 rows. Files with an empty category form a row of their own.
  const rows = ranked.slice(0, 7).map(([category, count]): Row => {
    // The ranking holds only counts, so the size is summed in another pass over the files of that
    // category.
    const size = sizeOf(documents.filter((document) => document.category === category));
    return [category ? typed(category) : "Без категории", `${count} · ${bytesText(size)}`];
  });
  return listBlock("По категориям", ranked.length, rows);
}

function docBlockCities({ documents, cities }: RailData) {
  if (!documents.length) return emptyBlock("По городам");
  const codes = documents.map(({ city }) => city);
  // Files without a city are kept out of the ranking and named in the footer instead. The head
  // counts the rows shown, so it never goes above 7.
  const ranked = ranking(codes.filter(Boolean)).slice(0, 7);
  const common = codes.filter((code) => !code).length;
  // A code that has no title is shown as it is, so its files do not vanish from the block.
  const rows = ranked.map(([code, count]): Row => [cityTitleByCode(cities, code) || code, count]);
  return listBlock("По городам", rows.length, rows, common ? `Без города: ${common}` : "");
}

function docBlockRecent({ documents, now }: RailData) {
  if (!documents.length) return emptyBlock("Недавние", "Пока нет загрузок");
  // Sorting works in place, so it is done on a copy: the other blocks read the same array.
  const latest = [...documents].sort((one, other) => docbTimeMs(other) - docbTimeMs(one)).slice(0, 6);
  // Counted over all loaded files, not just the six in the list: with 10 uploads this week the
  // footer says 10.
  const fresh = documents.filter((document) => ageInDays(document, now) < 7).length;
  return listBlock("Недавние загрузки", undefined, latest.map(datedRow), `За 7 дней: ${fresh}`);
}

function docBlockOrphans({ documents }: RailData) {
  if (!documents.length) return emptyBlock("Без сотрудника");
  // Linked and unlinked files add up to the whole: 3 loose out of 12 leave 9 linked, and the share
  // is that of 3 in 12.
  const loose = documents.filter(({ ownerId }) => !ownerId).length;
  return listBlock("Без сотрудника", loose, [
    ["Без привязки", loose],
    ["Привязано", documents.length - loose],
    ["Доля без привязки", fmtPct(percent(loose, documents.length))],
  ]);
}

function docBlockExpiring({ documents, now }: RailData) {
  // The line break keeps the end of the category and the start of the title from forming a
  // matching word together.
  const renewable = documents.filter((document) => RENEWABLE.test(`${document.category}\n${titleOf(document)}`));
  if (!renewable.length) return emptyBlock("Истекающие", "Нет возобновляемых");
  // A contract uploaded 340 days ago is counted, one of 200 days is not. The age runs from the
  // upload, not from a date in the document.
  const stale = renewable.filter((document) => ageInDays(document, now) >= STALE_DAYS);
  // Two rows of counts, then up to four stale files in the order of the listing, so these need not
  // be the oldest.
  const rows: Row[] = [
    ["Возобновляемых", renewable.length],
    ["Старше 11 мес", stale.length],
    ...stale.slice(0, 4).map(datedRow),
  ];
  return listBlock("Возможно истекают", stale.length, rows, "Срок не хранится — эвристика по типу+возрасту");
}

/**
 * Each block takes what it needs from the same RailData and returns its own empty state, so none
 * depends on another having been painted.
 */
export const DOCUMENT_BLOCKS: readonly RailBlock<RailData>[] = [
  { key: "total", title: "Всего файлов", render: docBlockTotal },
  { key: "cats", title: "По категориям", render: docBlockCats },
  { key: "cities", title: "По городам", render: docBlockCities },
  { key: "recent", title: "Недавние загрузки", render: docBlockRecent },
  { key: "orphans", title: "Без сотрудника", render: docBlockOrphans },
  { key: "expiring", title: "Возможно истекают", render: docBlockExpiring },
];
