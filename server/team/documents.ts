// A person's papers as DOCX files. Passport and bank details pass through: they are neither stored nor logged.
import { cityDateIso, isCalendarDate } from "../../lib/domain/dates";
import { callOf } from "../ground/call";
import { readChoice, readText } from "../ground/fields";
import { fileResponse } from "../ground/files";
import { type Body, readBody } from "../ground/http";
import { type Access, demandCity, demandRightToWrite, isManagement } from "../ground/rights";
import type { Route } from "../ground/route";
import { demandSession } from "../ground/sessions";
import { type Card, namedCard } from "./cards";
import { FORMS, type Paper, type Particulars } from "./document-forms";

const DOCX = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";
const BLANK = "______________________";

const dotted = (date: string) => (isCalendarDate(date) ? date.split("-").reverse().join(".") : "");

/** What was left empty stays a line to fill in by hand. */
function particularsOf({ city, employee }: Card, input: Body): Particulars {
  // A control character would make the file's XML unreadable.
  const printable = (text: string) => text.replace(/[\p{Cc}\p{Cs}\ufffe\uffff]/gu, " ").trim();
  const typed = (field: string) => printable(readText(input[field], "Документ", 300));
  return {
    name: printable(employee.fullName),
    city: city.title,
    today: dotted(cityDateIso(city.timezone, new Date(city.world.now()))),
    phone: printable(employee.phone) || BLANK,
    birthDate: dotted(typed("birth_date") || employee.birthDate) || BLANK,
    role: typed("role_label") || "Фотограф",
    detail: (field) => typed(field) || BLANK,
    blank: BLANK,
  };
}

async function docxOf({ title, lines }: Paper): Promise<Uint8Array<ArrayBuffer>> {
  const { AlignmentType, Document, Packer, Paragraph, TextRun } = await import("docx");
  const heading = new Paragraph({
    alignment: AlignmentType.CENTER,
    spacing: { after: 300 },
    children: [new TextRun({ text: title, bold: true, size: 28 })],
  });
  const body = lines.map(
    (text) => new Paragraph({ spacing: { after: 140 }, children: [new TextRun({ text, size: 24 })] }),
  );
  return new Uint8Array(
    await Packer.toArrayBuffer(new Document({ title, sections: [{ children: [heading, ...body] }] })),
  );
}

const access: Access = { who: isManagement };

/** Posted, so that the details stand in no address. It changes nothing and answers a file, so it is no `write`. */
export const documentRoute: Route = {
  method: "POST",
  path: "/api/employees/:id/document",
  access: { ...access, find: namedCard },
  async handle(http) {
    demandSession(http);
    const call = callOf(http, await readBody(http));
    demandRightToWrite(call.account, access);
    const card = namedCard(call);
    demandCity(call.account, card.city);
    const form = FORMS[readChoice(call.input.type ?? "gph", "Документ", ["gph", "act", "permission"])];
    const paper = form(particularsOf(card, call.input));
    const name = `${paper.fileName} ${card.employee.fullName}.docx`;
    return fileResponse({ name, type: DOCX, content: await docxOf(paper) }, { download: true });
  },
};
