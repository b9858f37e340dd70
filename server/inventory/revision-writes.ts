// Counting. What moves in the stock while people count is neither lost nor undone by the finish.
import type { RevisionCheckReply, RevisionFinishReply, RevisionStartReply } from "../../contracts/inventory";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { sumOf } from "../../lib/domain/money";
import { asRecord, asRecords, asText } from "../../lib/parse";
import { type AuditEvent, auditLog, auditTrail } from "../ground/audit";
import { type Call, type RequestCall, sentAt } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readChoice, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { keptWrite } from "../ground/idempotency";
import type { Entity } from "../ground/offline/operation";
import { digestOf } from "../ground/offline/receipts";
import { newId } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { write } from "../ground/route";
import { type City, utcTime, type World } from "../ground/world";
import { demandOpen } from "./access";
import { itemTrail } from "./items";
import { countsOf, lossesOf, snapshotOf } from "./lines";
import {
  cityStamp,
  currentMonth,
  type InCity,
  type Item,
  inventoryOf,
  type Line,
  openRevision,
  type Revision,
  stockOf,
} from "./records";
import {
  applyBaseline,
  etagOf,
  lineBaseline,
  lineRecord,
  namedRevision,
  photoCountOf,
  revisionBaseline,
  revisionRecord,
  startBaseline,
} from "./revisions";

/**
 * Goes both on the conflicts thrown here and into the offline definitions below, so one code is
 * met whichever way a write came.
 */
const CONFLICT = "INVENTORY_AUDIT_CONFLICT";

type Marked = InCity<Revision> & { line: Line };

/** The saved list's forms write the names of the members in camel case, the screen does not. */
const either = (input: Body, snake: string, camel: string) => input[snake] ?? input[camel];

const changedElsewhere = (message: string) => conflict(message, { code: CONFLICT });
const REVISION_CHANGED = "Ревизия изменена на другом устройстве";

/**
 * A mark is filed under the item's id, beside the item's own stock events. Its quantities are
 * called qty_expected and qty_actual; a plain qty is what bookedAt reads as a movement of stock.
 */
const lineTrail = auditTrail<Marked>({
  entity: "inventory",
  right: isManagement,
  describe({ city, record, line }) {
    const { itemId, name, expected, actual, verdict, comment } = line;
    return {
      id: itemId,
      city,
      fields: { name, qty_expected: expected, qty_actual: actual, verdict, comment },
      target: { route: "inventory", recordLabel: name },
      detail: { item_id: itemId, name, audit_id: record.id, month: record.month },
    };
  },
});

const revisionTrail = auditTrail<InCity<Revision>>({
  entity: "inventory_audit",
  right: isManagement,
  describe({ city, record }) {
    const { id, month, lines, finished } = record;
    const { total, checked, diff, missing } = countsOf(lines);
    return {
      id,
      city,
      fields: {
        month,
        status: finished ? "done" : "open",
        total,
        checked,
        diff,
        missing,
        lossesMinor: finished?.lossesMinor ?? null,
      },
      target: { route: "inventory", recordLabel: month },
      detail: { currency: city.currencyCode },
    };
  },
});

/**
 * An open count wins over the calendar: it is handed back as resumed, even when it was begun in an
 * earlier month. Without one, a revision found for the current month must be a finished one, and
 * the month gets no second.
 */
function start(call: Call, { city }: { city: City }): RevisionStartReply {
  const open = openRevision(city);
  if (open) return { ok: true, audit: revisionRecord(call, { city, record: open }), resumed: true };
  const month = currentMonth(city);
  const { revisions } = inventoryOf(city);
  if (revisions.some((revision) => revision.month === month))
    throw changedElsewhere("Ревизия этого месяца уже завершена");
  // It would be this month's only one, with nothing counted.
  const stock = stockOf(city);
  if (!stock.length) throw new Refusal(422, "Склад пуст: сначала добавь позиции, потом начинай ревизию");
  const { world, account } = call;
  const record: Revision = {
    id: Number(newId(world)),
    month,
    lines: stock.map((item) => snapshotOf(item, Number(newId(world)))),
    version: 1,
    startedBy: account.fullName,
    startedAt: cityStamp(city, world.now()),
  };
  revisions.push(record);
  revisionTrail.created(call, { city, record }, { action: "inventory.audit_start" });
  return { ok: true, audit: revisionRecord(call, { city, record }), resumed: false };
}

function demandUnfinished({ finished }: Revision): void {
  if (finished) throw changedElsewhere("Ревизия уже завершена");
}

function namedLine(call: Call): Marked {
  const found = namedRevision(call, either(call.input, "audit_id", "auditId"));
  const id = asText(either(call.input, "line_id", "lineId"));
  const line = found.record.lines.find((each) => String(each.id) === id);
  if (!line) throw new Refusal(404, "В ревизии нет такой позиции");
  return { ...found, line };
}

/**
 * Only "diff" reads a quantity from the input; a number sent along with "missing" is ignored. A
 * "diff" that equals the expected quantity becomes "ok": with 14 expected and 14 sent, the finish
 * leaves the line alone.
 */
function readMark({ input }: Call, { expected }: Line): Pick<Line, "verdict" | "actual"> {
  const verdict = readChoice(input.verdict, "Отметка", ["", "ok", "diff", "missing"]);
  if (verdict === "") return { verdict, actual: null };
  if (verdict === "missing") return { verdict, actual: 0 };
  if (verdict === "ok") return { verdict, actual: expected };
  const actual = readWhole(either(input, "qty_actual", "qtyActual"), "Факт");
  return { verdict: actual === expected ? "ok" : verdict, actual };
}

/** An undo moves no unit: whoever has counted since the mistake has met what the books then lacked. */
function movedAt(world: World, { ts, detail }: AuditEvent): string {
  // Follows a chain of undoes back to its first event. With a mistake at 10:00, its undo at 12:00
  // and a redo at 13:00, all three count as moved at 10:00. An event that undoes nothing finds no
  // match and keeps its own time.
  const mistake = auditLog(world).find(({ id }) => id === detail.undoes);
  return mistake ? movedAt(world, mistake) : ts;
}

/** A mark may arrive hours after the count. What moved meanwhile is not in the counted quantity. */
function bookedAt(world: World, { city, line }: Marked, countedAt: string): number {
  const present = stockOf(city).find(({ id }) => id === line.itemId)?.qty ?? 0;
  const moves = auditLog(world).flatMap((event) => {
    // A row that was written off has no quantity any more.
    const [before, after = 0] = [event.before?.qty, event.after?.qty];
    const isOfLine = event.entityId === line.itemId && event.city === city.code;
    if (!isOfLine || typeof before !== "number" || typeof after !== "number") return [];
    // Strictly later: a move at the very moment of the count is taken as already in it. The ">="
    // in restateCount is the other half of this rule. Times are compared as text, so both must
    // have one sortable format.
    return movedAt(world, event) > countedAt ? after - before : [];
  });
  // Takes the later moves off again to get the books as of the count. With 6 units then and 3
  // bought before the mark arrives, 9 - 3 gives 6. For a row of 2 written off after the count, 0 -
  // (-2) gives 2.
  return present - sumOf(moves, (units) => units);
}

function check(call: RequestCall, found: Marked): RevisionCheckReply {
  const { city, record, line } = found;
  const { input, world, account } = call;
  demandUnfinished(record);
  const mark = readMark(call, line);
  const comment = input.comment === undefined ? line.comment : readText(input.comment, "Причина", 1000);
  // A screen tells two marks of one line by their times, which have no fractions.
  const now = cityStamp(city, world.now());
  // The guard compares checkedAt with the base that the device sends, so a second mark within the
  // same second is stamped one second on: after 12:00:05 comes 12:00:06. With equal stamps a
  // device that knew only the first mark would pass.
  const at = now === line.checkedAt ? cityStamp(city, world.now() + 1000) : now;
  const countedAt = utcTime(sentAt(call));
  const isSameCount = mark.verdict === line.verdict && mark.actual === line.actual;
  // Another reason is no new count: what has moved since the first is still not in it.
  const isReasonOnly = isSameCount && comment !== line.comment;
  // For a new reason alone this is false, and spreading false adds no fields, so countedAt and
  // bookedAtMark stay from the first count. The same mark sent again with the same reason does
  // count anew.
  const count = !isReasonOnly && { countedAt, bookedAtMark: bookedAt(world, found, countedAt) };
  lineTrail.changed(call, found, { action: "inventory.audit_done", reason: comment }, () =>
    Object.assign(line, mark, {
      comment,
      ...count,
      ...(mark.verdict ? { checkedBy: account.fullName, checkedAt: at } : { checkedBy: "", checkedAt: null }),
    }),
  );
  // Comes before the etag is taken for the reply; an etag read before the mark no longer serves
  // for a finish.
  record.version += 1;
  return { ok: true, line: lineRecord(call, found, line), etag: etagOf(record) };
}

/**
 * Every line must stand as the device knew it, or as one of the checks that it had sent before has left it. A check
 * that was refused is no longer there, and then the finish would apply something else than was reviewed.
 */
function demandReviewed(call: RequestCall, { record }: InCity<Revision>): void {
  const known = new Map(asRecords(asRecord(call.body.expectedCurrent).lines).map((line) => [line.id, line]));
  const checks = new Map(
    asRecords(call.body.lineDependencies).map(({ lineId, clientKey }) => [Number(lineId), asText(clientKey)]),
  );
  for (const line of record.lines) {
    const present = lineBaseline(line);
    const key = checks.get(line.id);
    // A line with a named check is held only to what that check left, by the hash kept with the
    // write; if nothing is kept under the key, undefined equals no digest and the finish is
    // refused. Without a named check, the line must equal the device's view.
    const isKnown =
      key === undefined
        ? isCanonicallyEqual(known.get(line.id), present)
        : keptWrite(call, key)?.link?.afterHash === digestOf(present);
    if (!isKnown) throw changedElsewhere(REVISION_CHANGED);
  }
}

function demandComplete({ city, record }: InCity<Revision>): void {
  const { total, checked } = countsOf(record.lines);
  if (checked < total) throw new Refusal(422, `Проверены не все позиции: ${checked} из ${total}`);
  // Only a shortage needs proof: 0 counted of 2 expected is stopped unless there is a reason that
  // is more than blanks, or a photo of the line. A surplus passes as it is.
  const unexplained = record.lines.find(
    (line) => (line.actual ?? 0) < line.expected && !line.comment.trim() && !photoCountOf(city, record, line),
  );
  if (unexplained) throw new Refusal(422, `При недостаче укажи причину или прикрепи фото: ${unexplained.name}`);
}

/** For an undo, which has changed the books by so many units. */
export function restateCount({ city, record }: InCity<Item>, by: number, mistake: AuditEvent): void {
  const line = openRevision(city)?.lines.find(({ itemId }) => itemId === record.id);
  // Books of 6 are wrongly set to 4, then 5 are counted with bookedAtMark 4. The undo brings the
  // books to 6 and this line does the same to bookedAtMark, so the finish gives 5 + 6 - 6 = 5;
  // without it, 7. A mistake made after the count is not in bookedAtMark, which then must stay.
  if (line && line.countedAt >= movedAt(city.world, mistake)) line.bookedAtMark += by;
}

/** The counted quantity, and what has come or gone since it was counted. Rows that have left the city stay as they are. */
function applyDifferences(call: Call, { city, record }: InCity<Revision>): number {
  let applied = 0;
  const stock = new Map(stockOf(city).map((item) => [item.id, item]));
  for (const { itemId, verdict, actual, bookedAtMark, comment } of record.lines) {
    const item = verdict === "diff" || verdict === "missing" ? stock.get(itemId) : undefined;
    if (!item) continue;
    // With 4 counted, books of 6 at the count and 7 now, this gives 4 + 7 - 6 = 5. It would fall
    // below zero when more was taken afterwards than was counted, hence the floor: 1 + 3 - 6
    // becomes 0.
    const qty = Math.max(0, (actual ?? 0) + item.qty - bookedAtMark);
    const note = { action: "inventory.audit_adjust", reason: comment } as const;
    const adjust = () => Object.assign(item, { qty, repairQty: Math.min(item.repairQty, qty) });
    if (itemTrail.changed(call, { city, record: item, detail: { audit_id: record.id } }, note, adjust)) applied += 1;
  }
  return applied;
}

function finish(call: RequestCall, found: InCity<Revision>): RevisionFinishReply {
  const { city, record } = found;
  demandUnfinished(record);
  demandOpen(city);
  demandComplete(found);
  const { diff, missing } = countsOf(record.lines);
  // The flag must be strictly true, but only when some line differs. The refusals of this function
  // stand before the first stock change, so a finish turned down here has moved nothing.
  if (diff + missing && either(call.input, "apply_diffs", "applyDiffs") !== true)
    throw new Refusal(422, "Для применения нужен полный исходный снимок ревизии");
  const applied = applyDifferences(call, found);
  revisionTrail.changed(call, found, { action: "inventory.audit_finish" }, () => {
    const [by, at] = [call.account.fullName, cityStamp(city, call.world.now())];
    record.finished = { by, at, lossesMinor: lossesOf(record.lines) };
    record.version += 1;
  });
  return { ok: true, audit: revisionRecord(call, found), applied };
}

const revisionEntity: Entity<InCity<Revision>> = {
  entityKey: ({ record }) => String(record.id),
  baseline: revisionBaseline,
  conflictCode: CONFLICT,
};

export const revisionWrites = [
  write("POST /api/inventory/audit/start", {
    who: isManagement,
    find: namedCity,
    apply: start,
    offline: {
      name: "inventory.audit_start",
      entityKey: ({ city }) => `inventory-audit:${city.code}`,
      baseline: startBaseline,
      conflictCode: CONFLICT,
    },
  }),
  write("POST /api/inventory/audit/check", {
    who: isManagement,
    find: namedLine,
    guard({ input }, { line }) {
      const base = either(input, "base_checked_at", "baseCheckedAt");
      // A line without a mark has checkedAt null, and a base that was left out counts as null too.
      if ((base ?? null) !== line.checkedAt) throw changedElsewhere("Отметка изменена на другом устройстве");
    },
    apply: check,
    offline: {
      name: "inventory.audit_check",
      entityKey: ({ line }) => String(line.id),
      // Entity and baseline are the line alone, so marks on other lines of the same revision do
      // not make a queued check stale.
      baseline: ({ line }) => lineBaseline(line),
      conflictCode: CONFLICT,
    },
  }),
  write("POST /api/inventory/audit/finish", {
    who: isManagement,
    find: (call) => namedRevision(call, either(call.input, "audit_id", "auditId")),
    guard(call, found) {
      demandUnfinished(found.record);
      // A queued finish may follow checks of its own that have moved the version since the device
      // read it, so its lines are judged one by one instead of by the etag. One that is sent
      // directly needs the current etag.
      if (call.body.offlineProtocol !== undefined) demandReviewed(call, found);
      else if (either(call.input, "audit_etag", "auditEtag") !== etagOf(found.record))
        throw changedElsewhere(REVISION_CHANGED);
    },
    apply: finish,
    offline: [
      { ...revisionEntity, name: "inventory.audit_finish" },
      {
        ...revisionEntity,
        name: "inventory.audit_apply",
        baseline: applyBaseline,
        // The checks before it change the baseline, so the guard judges.
        marks: ({ record }) => ({ version: record.version }),
      },
    ],
  }),
];
