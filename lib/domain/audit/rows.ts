// What a change did, as rows of "before" and "after". The log has had several shapes: the richest that an event has is used.
import { asNumber, asRecord, asRecords, isRecord } from "../../parse";
import { differencesIn } from "../differences";
import { detailChips } from "./chips";
import { type Cities, cityOnTheWay, fieldText, NO_VALUE, preparedText } from "./display";
import { FIELD_LABELS, fieldLabel, isTechnicalField } from "./fields";
import { sidesOf } from "./sides";
import type { ToldEvent } from "./subject";
import { cleanText, firstOf, isFilled, isSet } from "./values";

/**
 * "legacy" marks a row built from an event without full snapshots. changeVerdict picks its wording
 * by these kinds, and one that it does not test for ends as a plain change.
 */
export type RowKind = "added" | "changed" | "removed" | "legacy";

/** Texts, ready to be shown. */
export interface ChangeRow {
  key: string;
  /**
   * The intersection with {} lets a prepared row bring a kind of its own while editors still
   * suggest the four known ones.
   */
  kind: RowKind | (string & {});
  label: string;
  before: string;
  after: string;
}

/**
 * Counted after technical fields are dropped. The two limits apply separately, so a joined event
 * can reach 12 prepared rows, 8 compared ones and the row of cities.
 */
const MOST_PREPARED = 12;
const MOST_ROWS = 8;
const WAS_NOT = "не было";
const OLD_IS_LOST = "старое значение не сохранено";

function preparedRows(diff: readonly Record<string, unknown>[]): ChangeRow[] {
  const keyOf = (row: Record<string, unknown>) => cleanText(row.field || row.key);
  return diff
    .filter((row) => !isTechnicalField(keyOf(row)))
    .slice(0, MOST_PREPARED)
    .map((row, index) => {
      const key = keyOf(row);
      const label = cleanText(row.label) || fieldLabel(key);
      // Prepared rows come in two shapes, before/after and old/new. A null in the first falls
      // through to the second.
      const [before, after] = [row.before ?? row.old, row.after ?? row.new];
      // The server may send the dash itself as a value; it counts as missing, so "—" to "5" is
      // "added" and not "changed".
      const isMissing = (value: unknown) => !isSet(value) || value === NO_VALUE;
      // The row's own kind wins. Otherwise `before` is tested first, so a row with neither value
      // is "added".
      return {
        key: key || `field-${index}`,
        kind: cleanText(row.kind) || (isMissing(before) ? "added" : isMissing(after) ? "removed" : "changed"),
        label,
        before: preparedText(key, label, row.beforeText, before),
        after: preparedText(key, label, row.afterText, after),
      };
    });
}

function comparedRows(event: ToldEvent, cities: Cities): ChangeRow[] {
  const { before, after } = sidesOf(event);
  // Without snapshots there is nothing to compare, and the empty list lets changeRows go on to the
  // loose fields.
  if (!before && !after) return [];
  const told = (key: string, value: unknown) => fieldText(key, value, event, cities);
  const isFields = (side: unknown) => !isSet(side) || typeof side === "object";
  // A side can be a bare text or number instead of a record. It has no fields to pair up, so the
  // whole value becomes a single row.
  if (!isFields(before) || !isFields(after)) {
    const kind = !after ? "removed" : before ? "changed" : "added";
    return [{ key: "value", label: "Значение", kind, before: told("value", before), after: told("value", after) }];
  }
  const [old, next] = [asRecord(before), asRecord(after)];
  // Keys of both sides, the old record's first. A missing field equals null, and nested values are
  // compared as JSON, where the order of their keys counts. The limit comes last, so unchanged
  // fields do not use up the eight places.
  return Object.keys({ ...old, ...next })
    .filter((key) => Object.hasOwn(FIELD_LABELS, key) && !isTechnicalField(key))
    .filter((key) => isFilled(old[key]) || isFilled(next[key]))
    .filter((key) => JSON.stringify(old[key] ?? null) !== JSON.stringify(next[key] ?? null))
    .slice(0, MOST_ROWS)
    .map((key) => {
      // Decided by whether a side is filled, not by whether the key exists: a note that was
      // emptied is "removed" even though its key is still there.
      const kind = !isFilled(next[key]) ? "removed" : isFilled(old[key]) ? "changed" : "added";
      return {
        key,
        kind,
        label: fieldLabel(key),
        before: kind === "added" ? WAS_NOT : told(key, old[key]),
        after: kind === "removed" ? "удалено" : told(key, next[key]),
      };
    });
}

/** Of goods that were moved both cities read where from and where to, beside their own number. */
function wayRows(event: ToldEvent, cities: Cities): ChangeRow[] {
  if (event.action !== "inventory.move") return [];
  const [before, after] = [cityOnTheWay(event, "from", cities), cityOnTheWay(event, "to", cities)];
  return before && after ? [{ key: "city", kind: "changed", label: "Куда", before, after }] : [];
}

/** From the loose fields of an event that has no snapshots. */
function looseRows(event: ToldEvent, cities: Cities): ChangeRow[] {
  const { action } = event;
  const detail = asRecord(event.detail);
  const rows: ChangeRow[] = [];
  // A value that is not filled adds no row, so the branches below can name fields without checking
  // them. `row` is spread last and can override the kind, the label and both texts.
  const add = (key: string, value: unknown, row: Partial<ChangeRow>) => {
    if (!isFilled(value)) return;
    const after = fieldText(key, value, event, cities);
    rows.push({ key, kind: "changed", label: fieldLabel(key), before: OLD_IS_LOST, after, ...row });
  };
  const fields = (keys: string, kind: RowKind) => {
    for (const key of keys.split(" ")) add(key, detail[key], { kind, ...(kind === "added" && { before: WAS_NOT }) });
  };
  // The same fact was logged under different keys, and firstOf picks from them in the order given.
  // `key` decides how the value is worded, while `label` replaces the usual name of that field.
  const named = (label: string, key: string, keys: readonly string[], after?: (value: unknown) => string) => {
    const value = firstOf(detail, keys);
    const row = { label, kind: "legacy", before: "старый журнал без снимка" };
    add(key, value, { ...row, ...(after && { after: after(value) }) });
  };
  // Here `new` is a flag, but in inventory.serial it holds the new serial number, so only a
  // literal true counts as creation.
  const creation = detail.new === true ? "added" : "legacy";
  const equipment = ["name", "itemName"];

  if (action === "work_day.shift_create") fields("employee_name revenue bonus date", "added");
  else if (action === "work_day.shift_edit") fields("employee_name revenue bonus", "changed");
  else if (action === "work_day.plan_edit") fields("plan", "changed");
  else if (/^(photo_)?check\.edit$/.test(action)) fields("amount", "changed");
  else if (action === "inventory.upsert") fields("name qty status category", creation);
  else if (action === "equipment.upsert") {
    add("name", firstOf(detail, equipment), { kind: creation, ...(creation === "added" && { before: WAS_NOT }) });
    // `type` is read as a fallback but worded as "kind", which gives it the names of equipment
    // kinds.
    add("kind", firstOf(detail, ["kind", "type"]), { kind: "legacy" });
    fields("status serial", "legacy");
  } else if (action === "equipment.issue") {
    named("Техника", "name", equipment);
    named("Кому выдали", "holder_name", ["holder_name", "employee", "employee_name", "employeeName"]);
  } else if (action === "equipment.return") {
    named("Техника", "name", equipment);
    // Pushed directly because the status follows from the action itself and is not read from the
    // detail.
    rows.push({
      key: "status",
      kind: "legacy",
      label: "Статус",
      before: "старый журнал без снимка",
      after: "на складе",
    });
  } else if (action === "inventory.serial") {
    // Pushed without add(), so the row appears even when a serial is empty; fieldText then gives a
    // dash.
    const [old, next] = [detail.old || detail.before, detail.new || detail.after].map((value) =>
      fieldText("serial", value, event, cities),
    );
    const kind = detail.old ? "changed" : "legacy";
    rows.push({ key: "serial", kind, label: "Серийник", before: old ?? NO_VALUE, after: next ?? NO_VALUE });
    named("Позиция", "name", ["name"]);
  } else if (action === "inventory.move") {
    named("Позиция", "name", ["name"]);
    named("Количество", "qty", ["qty", "moved"]);
    // `to` only decides whether there is a row. The text comes from cityOnTheWay, which can use
    // the title kept in the log when the reader does not have that city.
    named("Куда", "city", ["to"], () => cityOnTheWay(event, "to", cities));
  } else if (action === "inventory.split") {
    named("Позиция", "name", ["name"]);
    named("Создано единиц", "qty", ["created", "qty"]);
  } else if (action.endsWith(".delete")) {
    const { amount, amount_minor, name } = detail;
    // The sum is shown under the key "amount", which fieldText takes as whole units, so hundredths
    // are divided first: amount_minor 12 500 becomes 125. A logged `amount` wins over it, even
    // when it is zero.
    const sum = amount ?? (isSet(amount_minor) ? asNumber(amount_minor) / 100 : undefined);
    add("name", name, { kind: "removed", before: "запись была" });
    add("amount", sum, { kind: "removed", before: "запись была" });
  }
  return rows.slice(0, MOST_ROWS);
}

/** A long text is told by what differs. */
const toldShortly = (row: ChangeRow): ChangeRow => ({
  ...row,
  before: differencesIn(row.before, row.after),
  after: differencesIn(row.after, row.before),
});

/**
 * Tries the sources from richest to poorest: prepared rows, compared snapshots, loose fields, then
 * chips put together in one row. Shortening by differences is applied to the first two alone,
 * since the others have a fixed phrase where the old value would be.
 */
export function changeRows(event: ToldEvent, cities: Cities): ChangeRow[] {
  const prepared = preparedRows(asRecords(asRecord(event.presentation).diff));
  // Counted before technical fields are dropped. An unjoined event whose prepared rows were all
  // technical therefore shows nothing, instead of falling back to its loose fields.
  const isPrepared = asRecords(asRecord(event.presentation).diff).length > 0;
  // Of joined saves, some may have come with rows and others without.
  const isJoined = asNumber(asRecord(event.detail)._burstCount) > 1;
  const compared = isPrepared && !isJoined ? [] : comparedRows(event, cities);
  // For a field told by both, the prepared row stays and the compared one is left out.
  const changed = [...prepared, ...compared.filter(({ key }) => !prepared.some((row) => row.key === key))];
  // The cities are added only beside other rows. For a move without any, looseRows tells the
  // destination itself.
  const rows = changed.length ? [...changed, ...wayRows(event, cities)] : [];
  if (rows.length || (isPrepared && !isJoined)) return rows.map(toldShortly);
  const loose = looseRows(event, cities);
  if (loose.length) return loose;
  const chips = detailChips(event, cities);
  if (!chips.length) return [];
  return [
    { key: "detail", kind: "legacy", label: "Деталь", before: "старый формат без снимка", after: chips.join(" ") },
  ];
}

interface ChangeVerdict {
  key: RowKind;
  label: string;
  text: string;
  icon: string;
}

const verdict = (key: RowKind, label: string, text: string, icon: string): ChangeVerdict => ({
  key,
  label,
  text,
  icon,
});

/**
 * A snapshot that holds nothing but ids or empty values counts as no record at all.
 */
function saysSomething(side: unknown): boolean {
  return isRecord(side) && Object.keys(side).some((key) => !isTechnicalField(key) && isFilled(side[key]));
}

/** What kind of change it was. */
export function changeVerdict(event: ToldEvent, rows: readonly ChangeRow[]): ChangeVerdict {
  // The order of the tests matters: the snapshots decide first, then rows that are purely added or
  // removed, then the action's name, and only after that the "legacy" kind. An ordinary edit has
  // something on both sides, so it passes the first two tests.
  const { before, after } = sidesOf(event);
  const [had, has] = [saysSomething(before), saysSomething(after)];
  const removed = verdict("removed", "Удалили", "Запись была удалена", "trash-2");
  const added = verdict("added", "Добавили", "Появилась новая запись", "plus");
  if (had && !has) return removed;
  if (has && !had) return added;
  const kinds = new Set(rows.map(({ kind }) => kind));
  // "legacy" rows do not stand in the way: a mix of "added" and "legacy" still reads as new data.
  if (kinds.has("added") && !kinds.has("changed") && !kinds.has("removed")) {
    return { ...added, text: "Появились новые данные" };
  }
  if (kinds.has("removed") && !kinds.has("changed") && !kinds.has("added")) {
    return verdict("removed", "Удалили", "Данные были убраны", "minus");
  }
  if (event.action.endsWith(".delete")) return removed;
  if (event.action.includes("create") || asRecord(event.detail).new === true) return added;
  // One such row is enough, even among "changed" ones, because the picture of before and after is
  // then incomplete.
  if (kinds.has("legacy")) {
    const text = "Полного снимка было/стало ещё нет, показываю то, что записано в событии";
    return verdict("legacy", "Старый журнал", text, "info");
  }
  if (!rows.length) return verdict("legacy", "Зафиксировано", "Событие сохранено без снимка полей", "info");
  return verdict("changed", "Изменили", "Поля были изменены", "replace");
}
