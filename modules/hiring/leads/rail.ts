/*
 * Turns the loaded leads data into small blocks of figures for the side rail. Every block is a
 * function of the same data and keeps no state, so the blocks can be rendered in any order.
 * Figures come by two paths: some blocks add up the ready counts per status, others go through the
 * lead rows after these are normalised to trimmed strings. The data may be null, and the blocks
 * read it with that in mind. Registration passes on the block list together with a getter for the
 * data.
 */
import type { RailBlock } from "../../../contracts/layout";
import { typed } from "../../../lib/dom/html";
import { LEAD_SOURCES, LEAD_STATUS_MAP, LEAD_STATUSES } from "../../../lib/domain/staff-tables";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";
import { emptyBlock, listBlock, type Row, registerRail } from "../../../lib/screen/rail-blocks";
import { percent, ranking, sum } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";

/**
 * The values are typed `unknown`, so they are converted at the point of use and not relied on as
 * they arrive.
 */
interface LeadsBoard {
  leads?: readonly unknown[];
  /** Leads per status. */
  counts?: Readonly<Record<string, unknown>>;
  /** By lead id, each with its `days`. */
  stuck?: Readonly<Record<string, unknown>>;
}

type LeadsData = LeadsBoard | null;

type Lead = Record<"id" | "name" | "status" | "source" | "phone" | "telegram" | "comment", string>;

/**
 * Trimming matters to the blocks that test for emptiness: a phone of spaces only becomes "" and
 * counts as no phone.
 */
function leadsOf(data: LeadsData): Lead[] {
  return asRecords(data?.leads).map((lead) => {
    const text = (field: keyof Lead) => asText(lead[field]).trim();
    const contacts = { phone: text("phone"), telegram: text("telegram"), comment: text("comment") };
    return { id: text("id"), name: text("name"), status: text("status"), source: text("source"), ...contacts };
  });
}

/**
 * Adds the counts of the given codes. A code passed twice would be added twice.
 */
function count(data: LeadsData, ...codes: string[]): number {
  return sum(codes.map((code) => asNumber(data?.counts?.[code])));
}

/**
 * Covers the statuses listed in LEAD_STATUSES; a count under any other key is left out of the
 * total and so out of the shares based on it.
 */
function total(data: LeadsData): number {
  return count(data, ...LEAD_STATUSES.map((status) => status.code));
}

/**
 * Statuses without leads are dropped from the rows. Counts of 5, 0 and 2 give a heading of 7 and
 * two rows.
 */
function funnel(data: LeadsData) {
  if (!total(data)) return emptyBlock("Воронка", "Нет лидов");
  const rows = LEAD_STATUSES.map(({ code, label }): Row => [label, count(data, code)]);
  return listBlock(
    "Воронка по статусам",
    total(data),
    rows.filter(([, leads]) => leads),
  );
}

function conversion(data: LeadsData) {
  // There is no empty branch here, so with no leads `percent` receives 0 as its second argument.
  return listBlock("Конверсия в запись", fmtPct(percent(count(data, "scheduled"), total(data))), [
    ["Всего лидов", total(data)],
    ["Записаны", count(data, "scheduled")],
    ["Отказы", count(data, "refused")],
  ]);
}

/**
 * The heading is the sum of the three rows below it, so a status added to one must be added to the
 * other.
 */
function queue(data: LeadsData) {
  return listBlock("Очередь обзвона", count(data, "new", "callback", "no_answer"), [
    ["Новые", count(data, "new")],
    ["Перезвонить", count(data, "callback")],
    ["Не ответили", count(data, "no_answer")],
  ]);
}

function sources(data: LeadsData) {
  // Leads without a source form a group of their own under "—" and compete for the seven places.
  // The heading figure is the number of sources listed, not of leads.
  const top = ranking(leadsOf(data).map((lead) => lead.source || "—")).slice(0, 7);
  if (!top.length) return emptyBlock("Источники");
  // A source code missing from the table is shown as it was entered.
  const label = (source: string) => LEAD_SOURCES.find(({ code }) => code === source)?.label ?? typed(source);
  const rows = top.map(([source, leads]): Row => [label(source), leads]);
  return listBlock("Источники лидов", top.length, rows);
}

function stuck(data: LeadsData) {
  // `stuck` holds only days by lead id; the names are joined in from the lead rows below.
  const waiting = Object.entries(data?.stuck ?? {}).map(([id, lead]) => ({ id, days: asNumber(asRecord(lead).days) }));
  if (!waiting.length) return emptyBlock("Застрявшие", "Нет застрявших");
  const leads = leadsOf(data);
  // The longest waiting come first and six are shown, while the heading counts all: nine stuck
  // leads give 9 above six rows. An id with no matching lead row still appears, named "—".
  const rows = waiting
    .sort((one, other) => other.days - one.days)
    .slice(0, 6)
    .map(({ id, days }): Row => [typed(leads.find((lead) => lead.id === id)?.name || "—"), `${days} дн`]);
  return listBlock("Застрявшие лиды", waiting.length, rows);
}

function recent(data: LeadsData) {
  const row = ({ name, status }: Lead): Row => [typed(name || "—"), LEAD_STATUS_MAP[status]?.label ?? status];
  // Takes the first six in the order received; nothing is sorted here, so freshness depends on the
  // order of `leads`.
  const rows = leadsOf(data).slice(0, 6).map(row);
  return rows.length ? listBlock("Свежие лиды", undefined, rows) : emptyBlock("Свежие", "Нет лидов");
}

function attention(data: LeadsData) {
  return listBlock("Требуют внимания", undefined, [
    ["Застряли", Object.keys(data?.stuck ?? {}).length],
    ["Не ответили", count(data, "no_answer")],
    ["Перезвонить", count(data, "callback")],
  ]);
}

function reach(data: LeadsData) {
  const leads = leadsOf(data);
  if (!leads.length) return emptyBlock("Связь", "Нет лидов");
  // The rows overlap, since a lead with both contacts counts in the first two. Ten leads may show
  // 7, 5 and 2 when four have both.
  return listBlock("Связь", leads.length, [
    ["С телефоном", leads.filter((lead) => lead.phone).length],
    ["С Telegram", leads.filter((lead) => lead.telegram).length],
    ["Без контакта", leads.filter((lead) => !lead.phone && !lead.telegram).length],
  ]);
}

/**
 * Both shares are worked out from the lead rows, whereas the conversion block uses the ready
 * counts, so the two can differ if rows and counts do not cover the same leads.
 */
function outcome(data: LeadsData) {
  const leads = leadsOf(data);
  if (!leads.length) return emptyBlock("Исход", "Нет лидов");
  const scheduled = leads.filter((lead) => lead.status === "scheduled").length;
  const refused = leads.filter((lead) => lead.status === "refused").length;
  return listBlock("Исход · записаны", fmtPct(percent(scheduled, leads.length)), [
    ["Записаны", scheduled],
    ["Отказы", refused],
    ["Отказ %", fmtPct(percent(refused, leads.length))],
  ]);
}

function dataGaps(data: LeadsData) {
  const leads = leadsOf(data);
  if (!leads.length) return emptyBlock("Пробелы", "Нет лидов");
  // A lead lacking both source and comment counts in both rows, so they must not be added up.
  return listBlock("Пробелы данных", undefined, [
    ["Без источника", leads.filter((lead) => !lead.source).length],
    ["Без комментария", leads.filter((lead) => !lead.comment).length],
  ]);
}

/**
 * A new block needs a `key` of its own and a `render` that accepts null.
 */
export const LEADS_BLOCKS: readonly RailBlock<LeadsData>[] = [
  { key: "funnel", title: "Воронка по статусам", render: funnel },
  { key: "conversion", title: "Конверсия в запись", render: conversion },
  { key: "queue", title: "Очередь обзвона", render: queue },
  { key: "sources", title: "Источники", render: sources },
  { key: "stuck", title: "Застрявшие", render: stuck },
  { key: "recent", title: "Свежие лиды", render: recent, off: true },
  { key: "attention", title: "Требуют внимания", render: attention, off: true },
  { key: "reach", title: "Связь", render: reach, off: true },
  { key: "outcome", title: "Исход", render: outcome, off: true },
  { key: "datagaps", title: "Пробелы данных", render: dataGaps, off: true },
];

/**
 * Takes a getter instead of the data itself, so leads loaded after registration can still be read.
 */
export function registerLeadsRail(getData: () => LeadsData): void {
  registerRail("leads", "Блоки лидов", LEADS_BLOCKS, getData);
}
