import { html } from "../../../../lib/dom/html";
import { formatPhone } from "../../../../lib/domain/phone";
import { asRecord, asRecords, asText, firstText, isRecord } from "../../../../lib/parse";
import type { Desk, Section, SectionForms } from "../desk";
import { dateText, statusWord } from "./words";

const LISTS = ["items", "employees", "slots", "templates", "days"];
const TITLES = ["full_name", "title", "name"];
const LINES = ["telegram", "body", "comment", "note"];

export type Row = Record<string, unknown>;

/** The first of the reply's lists; a single record counts as a list of one. */
function rowsOf({ value }: Section, single = ""): Row[] {
  const list = LISTS.map((name) => value[name]).find((found) => found !== undefined && found !== null);
  return list === undefined && isRecord(value[single]) ? [asRecord(value[single])] : asRecords(list);
}

const idOf = (row: Row) => asText(row.id) || asText(row.day);

/** A city has a dozen cameras of one model: their serial numbers tell them apart. */
export function titleOf(row: Row, otherwise: string): string {
  const title = firstText(...TITLES.map((name) => row[name]), dateText(row.day), otherwise);
  return row.serial ? `${title} · S/N ${asText(row.serial)}` : title;
}

/** The card of one record: forms are appended to what it answers. Its title names their proposals in the outbox. */
export function addEntry(place: Element, title: string, lines: readonly unknown[] = []): HTMLElement {
  const entry = Object.assign(document.createElement("article"), { className: "card offline-entry" });
  entry.dataset.subject = title;
  const texts = lines.map(asText).filter(Boolean);
  entry.innerHTML = html`<h4>${title}</h4>${texts.map((text) => html`<p>${text}</p>`)}`.markup;
  place.append(entry);
  return entry;
}

export function addLine(place: Element, text: string): void {
  const line = Object.assign(document.createElement("p"), { className: "note", textContent: text });
  place.append(line);
}

export interface ListingParts {
  /** Named where one record stands in place of a list. */
  single?: string;
  /** Forms above the rows. */
  before?(place: Element, section: Section, desk: Desk): void;
  /** Forms of a row that carries a baseline. */
  forms?(place: Element, section: Section, row: Row, desk: Desk): void;
  /** Above the row's own lines. */
  lines?(row: Row): unknown[];
  /** Shows one page of the rows in place of all. */
  isPaged?: boolean;
}

/** The rows of a saved section, each once however many sections hold it. */
export function listing({ single, before, forms, lines, isPaged }: ListingParts = {}): SectionForms {
  return (place, section, desk) => {
    const { domain, path } = section;
    function draw(row: Row): void {
      const key = `${domain}|${idOf(row)}`;
      if (!idOf(row) || desk.seen.has(key)) return;
      desk.seen.add(key);
      const entry = addEntry(place, titleOf(row, "Запись"), [
        ...(lines?.(row) ?? []),
        statusWord(domain, row.status),
        formatPhone(asText(row.phone)),
        ...LINES.map((name) => row[name]),
      ]);
      if (row._offlineCurrent !== undefined) forms?.(entry, section, row, desk);
    }
    before?.(place, section, desk);
    const rows = rowsOf(section, single);
    if (isPaged) desk.pagedRows(rows, `${path}|items`, place, draw);
    else rows.forEach(draw);
  };
}
