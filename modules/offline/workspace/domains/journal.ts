/*
 * Draws the saved journal as cards and puts on them the forms its reader may send: undo, submit
 * for review, resolve and reopen. journalForms walks a section's rows and decides which fall on
 * the current page, showRow turns a row into a card, and offersFor picks the forms by the reader's
 * rights and the row's state. The page position and the set of shown keys live on the desk and
 * carry over between sections, so the order in which sections arrive decides which copy of a row
 * is shown.
 */
import type { IntegrityIssueRecord } from "../../../../contracts/history";
import { changeRows } from "../../../../lib/domain/audit/rows";
import { headlineOf, type ToldEvent } from "../../../../lib/domain/audit/subject";
import { asRecord, asRecords, asText, firstText } from "../../../../lib/parse";
import { readDataUrl } from "../../../../lib/screen/files/content";
import type { Desk, Section, SectionForms } from "../desk";
import type { FormDesign } from "../form/design";
import { FILES } from "../form/files";
import { reason as demandReason } from "../values";
import { addEntry, addLine, type Row } from "./listing";
import { dateText, momentText } from "./words";

const MOST_CHANGES = 5;
const EVIDENCE_LIMIT = 20 * 1024 * 1024;

export async function readEvidence(
  file: File | undefined,
): Promise<{ name: string; mime: string; data: string } | undefined> {
  if (!file) return undefined;
  // Checked before reading, so an oversized file is never loaded into memory. A file of exactly
  // 20,971,520 bytes still passes.
  if (file.size > EVIDENCE_LIMIT) throw new Error("Файл должен быть меньше 20 МБ");
  const data = await readDataUrl(file);
  return { name: file.name || "Подтверждение", mime: file.type || "application/octet-stream", data };
}

/**
 * Cuts only at the first colon: "audit_event:42" gives "42" and "a:b:c" gives "b:c". Text without
 * a colon gives an empty string.
 */
const afterColon = (targetKey: unknown) => asText(targetKey).split(":").slice(1).join(":");

function journalId(row: Row): string {
  const { targetKey } = asRecord(row._offlineCurrent);
  // This id is both the mark against repeats in journalForms and the target of the forms, so a
  // change in the order of candidates changes both.
  return firstText(row.auditEventId, row.auditId, afterColon(targetKey), row.id);
}

type Offer = Pick<FormDesign, "title" | "files" | "operation" | "path"> & {
  name: string;
  label: string;
  body(reason: string | string[] | undefined, files: readonly File[]): object | Promise<object>;
};

function offersFor(row: Row, id: string, { value }: Section): Offer[] {
  // The two are not merged: where access is present, capabilities is not consulted.
  const rights = asRecord(value.access ?? value.capabilities);
  const { city } = asRecord(row._offlineCurrent);
  const target = { targetKind: "audit_event", targetKey: `audit_event:${id}`, city };
  const isResolved = [asRecord(row.review).status, row.status].includes("resolved");
  const undo: Offer = {
    name: "undo",
    title: "Предложить отмену изменения",
    label: "Причина отмены",
    operation: "audit.undo",
    path: "/api/audit/undo",
    // Nobody can be asked about an expense that was entered anew, so the server is to refuse to bring its like back.
    body: (reason) => ({ auditId: Number(id), reason, beside: [] }),
  };
  const submit: Offer = {
    name: "submit",
    title: "Передать на проверку",
    label: "Объяснение",
    files: FILES.evidence,
    operation: "audit.review.submit",
    path: "/api/audit-review/submit",
    // Only the first chosen file is sent. Without one the file key is left out of the body
    // altogether, and a file over the limit makes the whole build fail.
    async body(reason, [chosen]) {
      const file = await readEvidence(chosen);
      return { ...target, reason: demandReason(reason), ...(file && { file }) };
    },
  };
  const resolve: Offer = {
    name: "resolve",
    title: "Зафиксировать результат разбора",
    label: "Результат",
    operation: "audit.review.resolve",
    path: "/api/audit-review/resolve",
    body: (reason) => ({ ...target, reason: demandReason(reason) }),
  };
  const reopen: Offer = {
    name: "reopen",
    title: "Вернуть на проверку",
    label: "Причина",
    operation: "audit.review.reopen",
    path: "/api/audit-review/reopen",
    body: (reason) => ({ ...target, reason: demandReason(reason) }),
  };
  // The order here is the order of the forms on the card. Undo needs the right and an available
  // undo on the row itself; reopening accepts either of two rights, but only once the row is
  // resolved.
  return [
    ...(rights.canUndo && asRecord(row.undo).available ? [undo] : []),
    ...(rights.canSubmit ? [submit] : []),
    ...(rights.canResolve ? [resolve] : []),
    ...((rights.canReopen || rights.canResolve) && isResolved ? [reopen] : []),
  ];
}

/** A discrepancy has both sides of its change beside the action. */
type ToldRow = Row & ToldEvent & Pick<IntegrityIssueRecord, "before" | "after">;

const isEvent = (row: Row): row is ToldRow => typeof row.action === "string" && typeof row.city === "string";

/** The title of a discrepancy says only what is wrong. Whoever decides on it must know with whom or what, when and how much. */
function caseTitle({ title, city, subject, target, businessDate, riskMinor }: Row, desk: Desk): string {
  const { employeeName, recordLabel } = asRecord(target);
  // The amount is in hundredths: 12550 becomes 125.5. Zero or nothing leaves the sum out of the
  // title.
  const sum = riskMinor ? desk.sumIn(asText(city), Number(riskMinor) / 100) : "";
  // The set keeps a name from standing twice when the record is labelled with the subject's own
  // name.
  const names = new Set([firstText(subject, employeeName), asText(recordLabel)]);
  const about = [...names, dateText(businessDate), sum].filter(Boolean).join(" · ");
  return title && about ? `${asText(title)}: ${about}` : asText(title);
}

/** As the journal's own screen tells it: nobody decides on an operation's code. */
function told(row: Row, desk: Desk): { headline?: string; changes: string[] } {
  if (!isEvent(row)) return { changes: [] };
  const cities = desk.cities();
  const { before, after } = row;
  // The row is spread last, so a detail of its own replaces the one put together from before and
  // after.
  const changes = changeRows({ detail: { before, after }, ...row }, cities).map(
    ({ label, before, after }) => `${label}: ${dateText(before)} → ${dateText(after)}`,
  );
  return { headline: headlineOf(row, cities), changes };
}

function showRow(place: Element, section: Section, row: Row, key: string, desk: Desk): void {
  const { headline, changes } = told(row, desk);
  const title = [caseTitle(row, desk), row.actionLabel, headline, row.action].map(asText).find(Boolean) ?? "Изменение";
  const city = asText(row.city) && desk.cityTitle(asText(row.city));
  const author = firstText(asRecord(row.actorPerson).name, row.actor_name, row.actorName);
  const facts = [city, momentText(row.ts ?? row.date), author].filter(Boolean);
  const entry = addEntry(place, title, [
    facts.join(" · "),
    ...changes.slice(0, MOST_CHANGES),
    row.summary,
    row.description,
    row.reason,
    asRecord(row.review).reason,
  ]);
  const current = row._offlineCurrent;
  // The card stays readable in either case; only the forms need a baseline and a writable desk.
  if (!current || !desk.writable()) return;
  // What is left in form (title, files, operation, path) goes to the desk as it stands. The name
  // sets the keys of one row's forms apart, while entityKey stays the same for them.
  for (const { name, label, body, ...form } of offersFor(row, journalId(row), section)) {
    desk.form(entry, section, {
      ...form,
      key: `${key}|${name}`,
      fields: [{ name: "reason", label, type: "textarea" }],
      build: ({ fields, files }) => body(fields.reason, files),
      city: asText(asRecord(current).city),
      current,
      entityKey: key,
    });
  }
}

/** The journal, page by page over all its saved sections: a row that a newer one has shown is not counted again. */
export const journalForms: SectionForms = (place, section, desk) => {
  const { value } = section;
  const { journal, seen } = desk;
  const { loadedThrough, total, pageComplete } = asRecord(value.completeness);
  if (value.completeness) {
    const extent = pageComplete ? "выбранный период полностью" : "выбранный период частично";
    addLine(place, `Загружено ${asText(loadedThrough)} из ${asText(value.total ?? total)} записей · ${extent}`);
  }
  for (const row of asRecords(value.events ?? value.issues)) {
    const key = `audit-event:${journalId(row)}`;
    if (seen.has(key)) continue;
    // The index counts distinct rows over all sections so far. With offset 20 and limit 10, rows
    // 21 to 30 are drawn, and the 31st only proves that there is another page.
    if (journal.index >= journal.offset + journal.limit) {
      journal.hasMore = true;
      return;
    }
    // Rows of earlier pages are marked too, or their repeats in a later section would push the
    // page forward.
    seen.add(key);
    journal.index += 1;
    if (journal.index <= journal.offset) continue;
    journal.count += 1;
    showRow(place, section, row, key, desk);
  }
};
