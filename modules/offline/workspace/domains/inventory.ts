/*
 * Draws the inventory sections and builds their proposals: stock items, a stock-take with its line
 * checks, stock-take photos, and the files of one item. inventoryForms picks the view from the
 * path of the saved read, and each view adds entries and forms to the page through the desk.
 * Finishing a stock-take ties these together, because its body names the line checks still queued
 * or already confirmed on the same baseline. Both file views also offer device copies through a
 * store that is loaded when the section lists binary files.
 */
import type { OutboxEntry, ScopedConfirmation } from "../../../../contracts/outbox";
import type { InventoryOfflineFiles } from "../../../../contracts/stored-files";
import { isCanonicallyEqual } from "../../../../lib/canonical-json";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { INV_STATUSES } from "../../../../lib/domain/stock-tables";
import { globals } from "../../../../lib/globals";
import { asNumber, asRecord, asRecords, asText } from "../../../../lib/parse";
import type { Desk, Section, SectionForms } from "../desk";
import type { Draw, FormDesign, FormField } from "../form/design";
import { FILES } from "../form/files";
import { integer, reason } from "../values";
import { readEvidence } from "./journal";
import { addEntry, addLine, listing, type Row, titleOf } from "./listing";
import { addFileControls, type FileTexts } from "./stored-file";
import { ownChange } from "./words";

/**
 * Upper limit on the line checks one finishing request may name; dependenciesOf refuses to build
 * beyond it.
 */
const MOST_DEPENDENCIES = 5000;

const STATUSES = INV_STATUSES.map(({ code, label }) => [code, label] as const);
const VERDICTS = [
  ["ok", "Всё на месте"],
  ["diff", "Расхождение"],
  ["missing", "Нет на месте"],
] as const;

const FILE_TEXTS: FileTexts = {
  labels: {
    save: "Сохранить файл на устройство",
    open: "Открыть сохранённый файл",
    remove: "Удалить местную копию",
  },
  done: {
    save: "Файл сохранён на устройстве",
    open: "Открыта проверенная копия с устройства",
    remove: "Местная копия удалена",
  },
  failure: "Не удалось открыть файл",
  // Any image type gets the HEIC label and extension, every other type the PDF ones.
  download: (mime) =>
    mime.startsWith("image/")
      ? { label: "Скачать сохранённое фото HEIC", extension: ".heic" }
      : { label: "Скачать сохранённый PDF", extension: ".pdf" },
};

const NAME: FormField = { name: "name", label: "Название" };

/**
 * Gives an item its quantity form and, when a write-off baseline is saved and the profile may
 * approve, a write-off form. The two stand on different baselines but share the item id as entity
 * key.
 */
function itemForms(place: Element, section: Section, row: Row, desk: Desk): void {
  const { city } = section;
  const id = asText(row.id);
  if (!desk.writable()) return;
  desk.form(place, section, {
    key: `inventory|${id}`,
    title: "Количество и состояние",
    fields: [
      { name: "qty", label: "Количество", type: "number" },
      { name: "status", label: "Состояние", type: "select", choices: STATUSES },
      { name: "comment", label: "Комментарий", type: "textarea" },
      { name: "repair_qty", label: "В ремонте", type: "number" },
      { name: "repair_note", label: "Где ремонтируют", type: "textarea" },
    ],
    initial: row,
    build({ fields }) {
      // A field that lost its number must not empty the shelf.
      const isFewer = integer(fields.qty, "количество") < asNumber(row.qty);
      // A lower quantity needs a freshly written comment. Going from 5 to 3 with the old comment
      // left in place passes an empty text to reason(), so a past explanation cannot stand in for
      // this loss.
      const isNewComment = fields.comment !== asText(row.comment);
      if (isFewer) reason(isNewComment ? fields.comment : "", "Напиши в комментарии, куда делась единица");
      const typed = fields.repair_qty ? integer(fields.repair_qty, "количество в ремонте") : 0;
      // An item in repair counts at least one unit there: an empty or zero field becomes 1, a
      // typed 3 stays 3. With another status the typed number is kept, or 0 when the field is
      // empty.
      const repair_qty = fields.status === "repair" ? Math.max(1, typed) : typed;
      // Name, category and price have no field in this form, so they are carried over from the
      // saved row to keep the sent record whole. A missing price is sent as null.
      const { name, category, price = null } = row;
      return { city, id: row.id, name, category, ...fields, repair_qty, price };
    },
    operation: "inventory.upsert",
    path: "/api/inventory",
    city,
    current: row._offlineCurrent,
    entityKey: id,
    waitsForOwn: ownChange("inventory."),
  });
  if (!row._offlineWriteoffCurrent || desk.profile().can_approve !== true) return;
  desk.form(place, section, {
    key: `inventory|${id}|writeoff`,
    title: "Списать позицию",
    fields: [{ name: "reason", label: "Причина списания", type: "textarea" }],
    files: FILES.evidence,
    async build({ fields, files: [file] }) {
      // The file is optional, but a chosen one must be of a listed type. This is checked before
      // the file is read.
      if (file && !/^(image\/(png|jpeg)|application\/pdf)$/.test(file.type)) throw new Error("Нужен PNG, JPEG или PDF");
      const evidence = await readEvidence(file);
      // Without evidence the proof property is absent from the body rather than sent empty.
      return {
        reason: reason(fields.reason),
        ...(evidence && { proof: { name: evidence.name, data: evidence.data } }),
      };
    },
    operation: "inventory.writeoff",
    path: `/api/inventory/${encodeURIComponent(id)}/cancel`,
    city,
    current: row._offlineWriteoffCurrent,
    entityKey: id,
  });
}

type Waiting = OutboxEntry | ScopedConfirmation;

/**
 * Queued entries carry a status and confirmations do not, which is how the two are told apart once
 * they are mixed in one list.
 */
const isEntry = (row: Waiting): row is OutboxEntry => "status" in row;

/**
 * Gives both kinds of row one number to compare by age. The sequence sits under meta in a queued
 * entry and directly on a confirmation; a row without one falls back to its creation time.
 */
function sequenceOf(row: Waiting): number {
  const own = isEntry(row) ? row.meta.operationSequence : row.operationSequence;
  return own ?? row.createdAt;
}

/** The newest check of each line that stands on the baseline's line: the server waits for exactly these. */
async function dependenciesOf(audit: Row, { baseline }: Draw, section: Section, desk: Desk) {
  // The baseline's lines decide which checks count, while the names from the drawn audit serve the
  // error message alone.
  const lines = new Map(asRecords(asRecord(baseline).lines).map((line) => [asText(line.id), line]));
  const names = new Map(asRecords(audit.lines).map((line) => [asText(line.id), asText(line.name)]));
  const { actor } = asRecord(section.value.offlineOperations);
  const { pending, confirmed } = await desk.rows();
  const newest = new Map<string, Waiting>();
  for (const row of [...pending, ...confirmed]) {
    const { body } = row;
    const lineId = asText(body.entityKey);
    // A check counts when it belongs to this audit, city and actor and was made on exactly the
    // line state held in the baseline. A check made on an older state of the line is left out,
    // since the baseline has moved past it.
    const counts =
      body.offlineOperation === "inventory.audit_check" &&
      lines.has(lineId) &&
      Number(body.auditId ?? body.audit_id) === Number(audit.id) &&
      body.expectedCity === section.city &&
      isCanonicallyEqual(body.expectedActor, actor) &&
      isCanonicallyEqual(body.expectedCurrent, lines.get(lineId));
    const known = newest.get(lineId);
    if (counts && (!known || sequenceOf(row) > sequenceOf(known))) newest.set(lineId, row);
  }
  // Looks at the newest checks alone: a failed check followed by a later one for the same line
  // does not block finishing, but a failed newest one does.
  const refused = [...newest].find(([, row]) => isEntry(row) && row.status === "failed");
  if (refused) {
    const [lineId] = refused;
    throw new Error(`Отметка «${names.get(lineId) || lineId}» требует сверки в очереди`);
  }
  if (newest.size > MOST_DEPENDENCIES) {
    throw new Error("Слишком большая ревизия. Отправьте отметки и обновите данные.");
  }
  // Sorted by line number, so the same set of checks gives the same list whatever order the queue
  // returned them in.
  return [...newest]
    .map(([lineId, { body }]) => ({ lineId: Number(lineId), clientKey: asText(body.clientKey) }))
    .sort((a, b) => a.lineId - b.lineId);
}

/**
 * Describes the check form of one line, leaving the city to the caller. Its entity key is the bare
 * line id, the same value by which dependenciesOf later finds the queued check, so the two must
 * change together.
 */
function lineOffer(audit: Row, line: Row): Omit<FormDesign, "city"> {
  const [auditId, lineId] = [asText(audit.id), asText(line.id)];
  return {
    key: `inventory-audit:${auditId}|line:${lineId}`,
    title: "Результат сверки",
    fields: [
      { name: "verdict", label: "Результат", type: "select", choices: VERDICTS },
      { name: "qtyActual", label: "Фактическое количество", type: "number" },
      { name: "comment", label: "Причина / комментарий", type: "textarea" },
    ],
    initial: {
      verdict: asText(line.verdict) || "ok",
      qtyActual: line.qty_actual ?? line.qty_expected,
      comment: line.comment,
    },
    build({ fields: { verdict, qtyActual, comment } }) {
      // The typed quantity matters for a discrepancy alone. With 5 expected, "missing" sends 0,
      // "ok" sends 5, and "diff" sends the typed number after it is checked, even if the field
      // held something else under the other verdicts.
      const counted = verdict === "missing" ? 0 : line.qty_expected;
      const quantity = verdict === "diff" ? integer(qtyActual, "фактическое количество") : counted;
      // Sends the time of the last check this form was drawn from, or null for a line not checked
      // yet.
      const baseCheckedAt = line.checked_at ?? null;
      return { auditId: audit.id, lineId: line.id, verdict, qtyActual: quantity, comment, baseCheckedAt };
    },
    operation: "inventory.audit_check",
    path: "/api/inventory/audit/check",
    current: line._offlineCurrent,
    entityKey: lineId,
  };
}

function auditForms(place: Element, section: Section, desk: Desk): void {
  const { value, city } = section;
  const audit = asRecord(value.audit);
  const id = asText(audit.id);
  // Without a saved audit there is nothing to check against, so the view ends with a hint.
  if (!value.audit) {
    addLine(place, "Для сверки сначала сохраните начатую ревизию с интернетом.");
    return;
  }
  // The total falls back to the number of saved lines when the audit has no count of its own.
  const { checked, total } = asRecord(audit.counts);
  const lines = asRecords(audit.lines);
  const isOpen = audit.status === "open";
  const status = isOpen ? "идёт" : "завершена";
  addEntry(place, `Ревизия · ${monthLabelRu(asText(audit.month))}`, [
    `Подтверждено сервером: ${asNumber(checked)} из ${asNumber(total, lines.length)}. Статус: ${status}`,
  ]);
  function drawLine(line: Row): void {
    // Zero is a real count and is shown as such; null and undefined alone mean that the line is
    // not checked yet.
    const fact = line.qty_actual === null || line.qty_actual === undefined ? "не проверен" : asText(line.qty_actual);
    const entry = addEntry(place, titleOf(line, "Позиция"), [
      `Учёт: ${asText(line.qty_expected)}. Подтверждённый факт: ${fact}`,
    ]);
    // A closed audit or a line without a baseline is still listed, just without a form.
    if (isOpen && line._offlineCurrent && desk.writable()) {
      desk.form(entry, section, { ...lineOffer(audit, line), city });
    }
  }
  desk.pagedRows(lines, `inventory-audit:${id}|lines`, place, drawLine);
  if (!isOpen || !audit._offlineApplyCurrent || !desk.writable()) return;
  addLine(
    place,
    "Отметки из очереди учитываются только после подтверждения сервером. Если вы добавили фото, сначала отправьте их и обновите сохранённую ревизию.",
  );
  desk.form(place, section, {
    key: `inventory-audit:${id}|apply`,
    title: "Завершить ревизию и применить расхождения",
    // The dependencies are gathered when the body is built, not when the form is drawn, so checks
    // queued in between are included. If one of them needs attention, dependenciesOf throws and no
    // body is made.
    build: async (draw) => ({
      auditId: audit.id,
      auditEtag: audit.etag,
      applyDiffs: true,
      force: false,
      lineDependencies: await dependenciesOf(audit, draw, section, desk),
    }),
    operation: "inventory.audit_apply",
    path: "/api/inventory/audit/finish",
    city,
    current: audit._offlineApplyCurrent,
    entityKey: id,
  });
}

/**
 * Does nothing without a store or a descriptor, so callers can pass a failed lookup straight in.
 * All four controls work on the same descriptor.
 */
function addStored(place: Element, desk: Desk, store: InventoryOfflineFiles | undefined, descriptor: unknown): void {
  if (!store || !descriptor) return;
  addFileControls(place, desk, FILE_TEXTS, {
    isKept: () => store.has(descriptor),
    save: () => store.save(descriptor),
    open: () => store.open(descriptor),
    remove: () => store.remove(descriptor),
  });
}

/** The store of verified copies, when the section has any to keep. */
async function storeFor({ value }: Section, desk: Desk): Promise<InventoryOfflineFiles | undefined> {
  const store = asRecords(value.binaryFiles).length ? await globals.inventoryOfflineFiles() : undefined;
  // The store's revoke is handed to the desk to run on release, so whatever the store gave out is
  // tied to the life of this view.
  if (store) desk.onRelease(store.revoke);
  return store;
}

/**
 * Matches the kind as well as the id, so a photo and an item file with the same number are not
 * mixed up. Ids are compared as text, since either side may be a number.
 */
function descriptorOf({ value }: Section, kind: string, fileId: unknown): Row | undefined {
  return asRecords(value.binaryFiles).find((one) => one.kind === kind && asText(one.fileId) === asText(fileId));
}

const targetKey = ({ auditId, lineId }: Row) => `${asText(auditId) || "month"}:${asText(lineId) || "all"}`;

async function auditPhotos(place: Element, section: Section, desk: Desk): Promise<void> {
  const { value } = section;
  const { offlineCurrent: current, month, currentMonth } = value;
  const city = asText(value.city);
  // One key for the city and month, shared by the upload and all deletions, so these proposals
  // belong to a single entity.
  const entityKey = `inventory-audit-files:${city}:${asText(month)}`;
  const targets = asRecords(value.uploadTargets);
  const isCurrent = month === currentMonth;
  // Photos of an earlier month stay viewable, but adding and deleting need the current month, a
  // saved baseline and a writable desk.
  const mayChange = Boolean(current) && isCurrent && desk.writable();
  const heading = addEntry(place, `Фото ревизии · ${monthLabelRu(asText(month))}`);
  if (!isCurrent) {
    addLine(heading, "Сохранённый месяц. Для новых фотографий откройте актуальный месяц с интернетом.");
  }
  if (mayChange && targets.length) {
    desk.form(heading, section, {
      key: `${entityKey}|upload`,
      title: "Добавить фото ревизии",
      fields: [
        NAME,
        {
          name: "target",
          label: "Куда добавить",
          type: "select",
          choices: targets.map((target) => [targetKey(target), asText(target.label)]),
        },
      ],
      files: FILES.auditPhoto,
      build({ fields, files: [file] }) {
        // The form holds just a text key, so the target is looked up again to get the original
        // audit and line ids for the body.
        const target = targets.find((one) => targetKey(one) === fields.target);
        if (!target || !file) throw new Error("Выберите исходную ревизию и фотографию");
        const { auditId, lineId } = target;
        const name = fields.name || file.name || "Фото ревизии";
        return { city, month, auditId, lineId, name, mime: file.type, data: file };
      },
      operation: "inventory.audit_photo_upload",
      path: "/api/inventory-audit/files",
      city,
      current,
      entityKey,
    });
  }
  // Loaded once before the loop, so all photos share one store and one revoke.
  const store = await storeFor(section, desk);
  for (const photo of asRecords(value.items)) {
    const id = asText(photo.id);
    const { auditId, lineId } = photo;
    const entry = addEntry(place, asText(photo.name) || "Фото ревизии");
    addStored(entry, desk, store, descriptorOf(section, "audit-photo", id));
    // Deletion is withheld when canDelete is exactly false; a photo that lacks the flag still gets
    // the form.
    if (!mayChange || photo.canDelete === false) continue;
    desk.form(entry, section, {
      key: `${entityKey}|delete|${id}`,
      title: "Удалить фото с сервера",
      build: () => ({ city, month, fileId: id, auditId, lineId }),
      operation: "inventory.audit_photo_delete",
      path: `/api/inventory-audit/files/${encodeURIComponent(id)}/delete`,
      city,
      current,
      entityKey,
    });
  }
}

/**
 * Common body of item files and model photos. The typed name comes first, then the file's own
 * name, then a general word, so the name sent is not empty.
 */
function fileBody({ fields, files: [file] }: Draw) {
  if (!file) throw new Error("Выберите исходный файл");
  return { name: fields.name || file.name || "Файл", mime: file.type, data: file };
}

/**
 * Shows one item's files together with the photos of its model. The two uploads stand on separate
 * baselines and entity keys, so either form can appear without the other.
 */
async function itemFiles(place: Element, section: Section, desk: Desk): Promise<void> {
  const { value, city, path } = section;
  // Takes the id from the path: "/api/inventory/42/files" splits into an empty part, "api",
  // "inventory", "42" and "files", which puts 42 at index 3. The segment is used as it stands,
  // without decoding, so it can go back into the model photo path.
  const itemId = path.split("/")[3] ?? "";
  const { offlineCurrent: current, modelOfflineCurrent: modelCurrent } = value;
  const { modelKey } = asRecord(modelCurrent);
  const entityKey = `inventory-files:${itemId}`;
  const heading = addEntry(place, asText(asRecord(asRecord(current).item).name) || "Файлы инвентаря");
  if (current && desk.writable()) {
    desk.form(heading, section, {
      key: `${entityKey}|upload`,
      title: "Добавить файл",
      fields: [NAME],
      files: FILES.itemFile,
      build: fileBody,
      operation: "inventory.file_upload",
      path,
      city,
      current,
      entityKey,
    });
  }
  // The model form depends on a model key in its own baseline; an item without one gets no way to
  // add a model photo.
  if (modelKey && desk.writable()) {
    desk.form(heading, section, {
      key: `inventory-model:${itemId}|upload`,
      title: "Добавить фото модели",
      fields: [NAME],
      files: FILES.modelPhoto,
      build: fileBody,
      operation: "inventory.model_photo_upload",
      path: `/api/inventory/${itemId}/model-photo`,
      city,
      current: modelCurrent,
      entityKey: `inventory-model:${asText(modelKey)}:${itemId}`,
    });
  }
  const store = await storeFor(section, desk);
  for (const file of asRecords(value.items)) {
    const id = asText(file.id);
    const entry = addEntry(place, asText(file.name) || "Файл");
    addStored(entry, desk, store, descriptorOf(section, "item-file", id));
    // The entry and its device copy are already drawn at this point, so a read-only desk loses the
    // deletion form and nothing else.
    if (!current || !desk.writable()) continue;
    desk.form(entry, section, {
      key: `${entityKey}|delete|${id}`,
      title: "Удалить файл с сервера",
      build: () => ({ fileId: id }),
      operation: "inventory.file_delete",
      path: `${path}/${encodeURIComponent(id)}/delete`,
      city,
      current,
      entityKey,
    });
  }
  // Model photos are listed from the descriptors alone, so without a store there is nothing to
  // open and they are left out.
  for (const descriptor of asRecords(value.binaryFiles).filter(({ kind }) => kind === "model-photo")) {
    if (store) addStored(addEntry(place, "Фото модели"), desk, store, descriptor);
  }
}

/**
 * The default stock view: the shared listing draws the rows in pages and calls itemForms for the
 * forms of each item.
 */
const items = listing({
  forms: itemForms,
  lines: ({ qty }) => [`${asText(qty)} шт.`],
  isPaged: true,
});

/** A city's stock, its open stock-take, the photos of that, or one item's files: the read's path tells which. */
export const inventoryForms: SectionForms = (place, section, desk) => {
  // The query is cut off before comparing, so "/api/inventory/audit?city=x" still opens the
  // stock-take.
  const path = section.path.split("?")[0] ?? "";
  if (path === "/api/inventory/audit") return auditForms(place, section, desk);
  if (path === "/api/inventory-audit/files") return auditPhotos(place, section, desk);
  // Matches exactly one segment between the two fixed parts. Any path that fits none of the three
  // tests is drawn as the stock list.
  if (/^\/api\/inventory\/[^/]+\/files$/.test(path)) return itemFiles(place, section, desk);
  return items(place, section, desk);
};
