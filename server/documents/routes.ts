// The drive of documents. Everybody in management reads, adds, renames and moves; what cannot be taken back needs more.
import type { DocumentReply } from "../../contracts/documents";
import { asRecord, asText } from "../../lib/parse";
import { reportPage } from "../closure/report";
import { readsDirectorBoard } from "../director/rights";
import type { Call } from "../ground/call";
import { readChoice, readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { demand, demandCity, isAdministrator, isApprover, isManagement, noCity } from "../ground/rights";
import { read, readByPost, write } from "../ground/route";
import { downloadResponse, fileManifest, selectionArchive, viewResponse } from "./archives";
import { deleteDocuments, demandMovable, documentEntity, documentTrail, makeCommon, moveDocument } from "./changes";
import { folderRoutes } from "./folders";
import { levelReply, namedPlace, namedScope, newestReply, searchReply } from "./listing";
import { noteFileName, noteRoutes, readName } from "./notes";
import { driveOf, type FoundDocument, folderNamed, foundDocument, mayRead, type StoredDocument } from "./records";
import { uploadCapability, uploadRoute } from "./uploads";
import { documentRecord } from "./views";

/**
 * Counted after repeated ids are dropped. The refusal in `readDocuments` spells the number out, so
 * the two change together.
 */
const MOST_AT_ONCE = 500;

/** Also of a folder that the caller may have lost meanwhile. */
function destinationNamed({ world, account, input }: Call) {
  // An empty id means the root, which gives undefined and needs no check of a city. An unknown id
  // is refused.
  const folder = folderNamed(world, input.folderId);
  if (folder) demandCity(account, folder.city);
  return folder;
}

/** Each once, in the order of the call. */
function readDocuments({ world, account, input }: Call): { records: StoredDocument[]; missing: number } {
  // A Set keeps the first of each id in its place: a, b, a becomes a, b. Anything but a list
  // counts as nothing chosen.
  const ids = Array.isArray(input.ids) ? [...new Set(input.ids.map(asText))] : [];
  if (!ids.length) throw new Refusal(422, "Выбери документы");
  if (ids.length > MOST_AT_ONCE) throw new Refusal(422, "За один раз можно выбрать до 500 файлов");
  // Indexed once, so that a long selection does not walk the whole drive for each id.
  const byId = new Map(driveOf(world).documents.map((record) => [record.id, record]));
  // An id that is gone adds nothing here and is counted as missing: of three ids with one deleted,
  // two records come back and `missing` is 1. The caller decides whether that matters.
  const records = ids.flatMap((id) => byId.get(id) ?? []);
  // Every record is checked before any is returned, so one forbidden document refuses the whole
  // selection.
  for (const { city } of records) demandCity(account, city);
  for (const record of records) demand(mayRead(account, record));
  return { records, missing: ids.length - records.length };
}

const reply = ({ record }: FoundDocument): DocumentReply => ({ ok: true, document: documentRecord(record) });

/** A closed month's report is a page, and stays one for the month's card when somebody deletes the document. */
function foundToView(call: Call): FoundDocument | { city: null; report: Response } {
  // The report is looked for first, because `foundDocument` would throw 404 once the document is
  // deleted.
  const report = reportPage(call.world, asText(call.input.id));
  return report ? { city: null, report } : foundDocument(call);
}

export const routes = [
  read("GET /api/documents", { who: isManagement, find: namedScope, reply: newestReply }),
  read("GET /api/documents/browse", { who: isManagement, find: namedPlace, reply: levelReply }),
  read("GET /api/documents/search", { who: isManagement, find: namedScope, reply: searchReply }),
  read("GET /api/documents/offline-capabilities", { who: isManagement, find: namedPlace, reply: uploadCapability }),
  read("GET /api/documents/:id/offline-manifest", { who: isManagement, find: foundDocument, reply: fileManifest }),
  read("GET /api/documents/:id/download", {
    who: isManagement,
    find: foundDocument,
    reply: (_call, found) => downloadResponse(found),
  }),
  read("GET /api/documents/:id/view", {
    who: isManagement,
    find: foundToView,
    reply({ account }, found) {
      // A report has not passed through `foundDocument` and its `mayRead`, so the right to the
      // directors' board is demanded here before the page goes out.
      if (!("report" in found)) return viewResponse(found);
      demand(readsDirectorBoard(account));
      return found.report;
    },
  }),
  uploadRoute,
  ...noteRoutes,
  ...folderRoutes,

  write("POST /api/documents/:id", {
    who: isManagement,
    find: foundDocument,
    offline: { ...documentEntity, name: "document.rename" },
    apply(call, found) {
      const { record } = found;
      const title = readName(call.input.title);
      // The file name of a note follows its title. Any other file keeps the name it has, and only
      // the title changes.
      const names = record.isNote ? { title, name: noteFileName(title) } : { title };
      documentTrail.changed(call, { world: call.world, record }, { action: "document.rename" }, () =>
        Object.assign(record, names),
      );
      return reply(found);
    },
  }),
  write("POST /api/documents/:id/expiry", {
    who: isManagement,
    find: foundDocument,
    offline: {
      ...documentEntity,
      name: "document.expiry",
      // It overwrites nothing of a colleague's new text.
      outlives: ({ record }, _isKnown, { input }) =>
        asRecord(asRecord(input.expectedCurrent).row).expiresAt === record.expiresAt,
    },
    apply(call, found) {
      const { record } = found;
      // No date clears the expiry, which is stored as an empty string. A date is read before the
      // trail is called, so a refused one changes nothing.
      const expiresAt = call.input.date ? readDate(call.input.date) : "";
      documentTrail.changed(call, { world: call.world, record }, { action: "document.expiry" }, () =>
        Object.assign(record, { expiresAt }),
      );
      return reply(found);
    },
  }),
  write("POST /api/documents/:id/move", {
    who: isManagement,
    find: foundDocument,
    offline: { ...documentEntity, name: "document.move" },
    apply(call, found) {
      // Both the destination and the document's right to go there are settled before anything
      // moves. An empty `folderId` moves it to the root.
      const folder = destinationNamed(call);
      demandMovable(call.account, found.record, folder);
      moveDocument(call, found.record, folder);
      return reply(found);
    },
  }),
  write("POST /api/documents/:id/city", {
    who: isAdministrator,
    find: foundDocument,
    offline: { ...documentEntity, name: "document.set_city" },
    apply(call, found) {
      // `targetCity` falls back to `city` only when it is not sent at all. A city in `city` alone
      // is refused, while an empty `targetCity` beside it passes, as does a call that names
      // neither.
      const { city, targetCity = city } = call.input;
      if (targetCity) throw new Refusal(422, "Документ можно сделать только общим для всех городов");
      makeCommon(call, found.record);
      return reply(found);
    },
  }),
  write("DELETE /api/documents/:id", {
    who: isApprover,
    find: foundDocument,
    offline: { ...documentEntity, name: "document.delete" },
    apply(call, { record }) {
      // The same path as the bulk deletion, with a list of one.
      deleteDocuments(call, [record]);
      return { ok: true, id: record.id };
    },
  }),
  write("POST /api/documents/bulk", {
    who: isManagement,
    find: noCity,
    // One selection can span several cities, so the route finds no single city and `readDocuments`
    // checks that of each document.
    apply(call) {
      const action = readChoice(call.input.action, "Действие", ["delete", "move"]);
      // The route is open to all management, but deleting needs an approver here just as it does
      // for a single document.
      if (action === "delete") demand(isApprover(call.account));
      // Documents already gone are passed over: of three ids with one deleted, two are handled and
      // `done` is 2.
      const { records } = readDocuments(call);
      const folder = destinationNamed(call);
      if (action === "delete") deleteDocuments(call, records);
      else {
        // A loop of its own, so that a document which may not be moved stops the call before the
        // first one has left its place.
        for (const record of records) demandMovable(call.account, record, folder);
        for (const record of records) moveDocument(call, record, folder);
      }
      return { ok: true, done: records.length };
    },
  }),
  readByPost("POST /api/documents/zip", {
    who: isManagement,
    find: noCity,
    reply(call) {
      const { records, missing } = readDocuments(call);
      // Unlike the bulk route, a gap refuses the whole call: otherwise the archive would arrive
      // with fewer files than were chosen.
      if (missing) throw new Refusal(409, "Часть файлов уже удалена. Обнови список и выбери заново");
      return selectionArchive(records);
    },
  }),
];
