// Short texts for an event that has neither snapshots nor fields from which rows could be made.
import { asNumber, asRecord, isRecord } from "../../parse";
import {
  APPROVAL_LABELS,
  type Cities,
  cityMoney,
  cityOnTheWay,
  fieldText,
  KIND_LABELS,
  labelIn,
  STATUS_LABELS,
} from "./display";
import { FIELD_LABELS, fieldLabel, isTechnicalField } from "./fields";
import { isSuspicious } from "./rank";
import { type AddonSaleSnapshot, addonSaleSides, isAddonSaleAction } from "./sides";
import type { ToldEvent } from "./subject";
import { cleanText, isFilled, isSet } from "./values";

/**
 * In this and the next two lists the order is the preference: the first name that holds a value
 * wins.
 */
const EMPLOYEE = ["employee_name", "employeeName", "employee"];
const CATEGORY = ["category_name", "categoryName", "category"];
const POINT = ["location_name", "locationName", "point_name"];

/**
 * The order of the keys is the order in which changes are told, and so decides which of them fall
 * past the limit. A key ending in `Minor` is written as money from hundredths.
 */
const COMPARED: Readonly<Record<string, string>> = {
  amountMinor: "сумма",
  revenueMinor: "сбор",
  bonusMinor: "бонус",
  planMinor: "план",
  approval: "статус",
  date: "дата",
  regionalPct: "регионал",
  regionalDirectorPct: "рег дир",
  adminPct: "админ",
  status: "статус",
};
/**
 * Counts fields in the comparison of snapshots, where three fields make six chips, but single
 * chips in the last branch of `usualChips`.
 */
const MOST_COMPARED = 3;

const SALE: readonly (keyof AddonSaleSnapshot)[] = [
  ...(["productName", "quantity", "grossMinor", "photographerMinor", "companyMinor", "correctionReason"] as const),
];

/** What both builders write with. A text that cleans to nothing makes no chip. */
function chipsOf(event: ToldEvent, cities: Cities) {
  // The helpers below all write into this one array, which is returned with them. The order of a
  // builder's calls is thus the order of the chips, and each call of `chipsOf` starts an empty
  // list.
  const detail = asRecord(event.detail);
  const chips: string[] = [];
  const text = (value: unknown, lead = "") => {
    if (value && cleanText(value)) chips.push(lead + cleanText(value));
  };
  const money = (value: unknown, lead = "") => {
    if (isSet(value)) chips.push(lead + cityMoney(value, event, cities));
  };
  // An unset sum is passed on as undefined and makes no chip, where dividing it could have shown a
  // figure that nobody recorded. 90000 is written as 900.
  const minor = (value: unknown, lead = "") => money(isSet(value) ? asNumber(value) / 100 : undefined, lead);
  const pieces = (value: unknown) => isSet(value) && chips.push(`${cleanText(value)} шт.`);
  const told = (key: string, value: unknown) => fieldText(key, value, event, cities);
  // A code without a label gets a general phrase, so the pair of old and new status stays complete
  // and no raw code is shown.
  const statuses = () => {
    text(labelIn(STATUS_LABELS, detail.from) ?? "прежний статус");
    text(labelIn(STATUS_LABELS, detail.to) ?? "новый статус");
  };
  const sale = () => {
    const { before, after } = addonSaleSides(event.action, detail);
    // A deleted sale has only its earlier side, so its fields are read from there.
    const current = after ?? before ?? {};
    for (const key of SALE) {
      const [old, next] = [before?.[key], after?.[key]];
      // Compared as JSON, because two equal lists or objects from different snapshots are never
      // `===`. A quantity that goes from 1 to 2 makes two chips, the old one first; one that stays
      // at 2 makes a single chip.
      const isPair = isSet(old) && isSet(next) && JSON.stringify(old) !== JSON.stringify(next);
      for (const value of isPair ? [old, next] : [current[key]]) {
        if (isSet(value)) text(`${fieldLabel(key)}: ${told(key, value)}`);
      }
    }
  };
  return { detail, chips, text, money, minor, pieces, told, statuses, sale };
}

/**
 * Takes the first truthy value, so an empty name under one key does not hide a filled one under
 * the next.
 */
const given = (record: Record<string, unknown>, keys: readonly string[]) =>
  keys.map((key) => record[key]).find(Boolean);

function usualChips(event: ToldEvent, cities: Cities): string[] {
  const { action } = event;
  const { detail, chips, text, money, minor, pieces, told, statuses, sale } = chipsOf(event, cities);
  const { before, after } = detail;
  // The argument is what to write when the kind has no label: a general phrase for expenses, the
  // raw kind for mass approvals.
  const kind = (unknown: unknown) => text(labelIn(KIND_LABELS, detail.kind) ?? unknown);

  // Sales are left out because `sale` compares their sides by its own list of fields.
  if (!isAddonSaleAction(action) && isRecord(before) && isRecord(after)) {
    // A field has to stand in both snapshots. One that only a single side recorded says nothing
    // about a change and is passed over.
    const changed = Object.keys(COMPARED).filter(
      (key) => key in before && key in after && JSON.stringify(before[key]) !== JSON.stringify(after[key]),
    );
    for (const key of changed.slice(0, MOST_COMPARED)) {
      for (const value of [before[key], after[key]]) {
        // With `revenueMinor` going from 500000 to 300000 this makes "сбор: 5 000 ₽" and then
        // "сбор: 3 000 ₽". A sum that is null on one side is written as zero, so that the pair is
        // not left with one half.
        if (key.endsWith("Minor")) minor(value ?? 0, `${COMPARED[key]}: `);
        else text(`${COMPARED[key]}: ${told(key, value)}`);
      }
    }
    // Leaves an event with two snapshots at least one chip, so that `detailChips` does not go on
    // to the builder for the oldest events.
    if (!changed.length) text("Состав записи изменён");
  }
  text(detail.currency);

  if (isAddonSaleAction(action)) sale();
  else if (action === "expense.approval") {
    // With both snapshots present the comparison above has already told the approval.
    if (!before || !after) {
      text(labelIn(APPROVAL_LABELS, detail.from) ?? "прежний статус");
      text(labelIn(APPROVAL_LABELS, detail.to) ?? "новый статус");
    }
    money(detail.amount);
    kind("тип расхода");
  } else if (action === "work_day.status_change") statuses();
  else if (/^work_day\.shift_(edit|create|delete)$/.test(action)) {
    text(detail.employee_name);
    money(detail.revenue);
    if (asNumber(detail.bonus)) money(detail.bonus, "бонус ");
  } else if (action === "inventory.upsert") {
    text(detail.name);
    pieces(detail.qty);
  } else if (action === "dir_settlement.set") {
    text(detail.partner);
    money(detail.paid);
    text(detail.month);
  } else if (/^(dir_)?expense\.(create|update)$/.test(action)) {
    money(detail.amount);
    kind("тип расхода");
    text(labelIn(APPROVAL_LABELS, detail.approval) ?? detail.approval);
    text(detail.date);
    text(detail.category_name || detail.category, "Категория: ");
    text(given(detail, POINT), "Точка: ");
    text(detail.comment || detail.note, "Комментарий: ");
  } else if (action === "payroll.payout") {
    text(detail.employee);
    money(detail.amount);
    text(detail.period);
  } else if (action === "target.set") {
    money(detail.target);
    text(detail.month);
  } else if (/^expense\.approve_all(_cities)?$/.test(action)) {
    pieces(detail.approved);
    kind(detail.kind);
  } else if (action.endsWith(".delete")) {
    // What was deleted is described by its last snapshot, or by the detail itself where no
    // snapshot was kept. The reason is read from the detail in either case, as it belongs to the
    // deletion and not to the record.
    const saved = isRecord(before) ? before : detail;
    if (isSet(saved.amount)) money(saved.amount);
    else minor(saved.amountMinor ?? saved.amount_minor);
    text(given(saved, EMPLOYEE));
    text(given(saved, CATEGORY), "Категория: ");
    text(given(saved, POINT), "Точка: ");
    text(saved.comment || saved.note, "Комментарий: ");
    text(detail.reason, "Причина: ");
    if (saved.approval) text(labelIn(APPROVAL_LABELS, saved.approval) ?? "статус расхода");
  } else {
    for (const [key, value] of Object.entries(detail)) {
      const isPlain = isSet(value) && typeof value !== "object" && typeof value !== "boolean";
      // Only fields with a label of their own are told, so an unknown key never shows up under its
      // technical name.
      if (!isPlain || key === "new" || isTechnicalField(key) || !Object.hasOwn(FIELD_LABELS, key)) continue;
      text(`${fieldLabel(key)}: ${told(key, value)}`);
      // The limit counts chips already written, so a currency told above takes one of the three
      // places.
      if (chips.length >= MOST_COMPARED) break;
    }
  }
  return chips;
}

/** For the oldest events, whose fields stand in the detail or in one of its snapshots. */
function oldestChips(event: ToldEvent, cities: Cities): string[] {
  const { action } = event;
  const { detail, chips, text, money, minor, pieces, statuses, sale } = chipsOf(event, cities);
  const places = [detail, asRecord(detail.after), asRecord(detail.before)];
  // The place counts before the key: with "comment" and "note", a note in the detail wins over a
  // comment in `after`. `before` comes last, so the old state is read only when the newer ones are
  // silent.
  const read = (...keys: string[]) =>
    places.flatMap((place) => keys.map((key) => place[key])).find((value) => isFilled(value) && cleanText(value));
  const sum = (whole: readonly string[], hundredths: readonly string[], lead = "") => {
    const amount = read(...whole);
    if (isSet(amount)) money(amount, lead);
    else minor(read(...hundredths), lead);
  };
  const context = (whole = ["amount"], hundredths = ["amountMinor", "amount_minor"]) => {
    sum(whole, hundredths);
    const category = read("categoryName", "category_name", "category", "kind");
    text(labelIn(KIND_LABELS, category) ?? category, "Категория: ");
    text(read("locationName", "location_name", "pointName", "point_name", "point", "location"), "Точка: ");
    text(read("comment", "note"), "Комментарий: ");
    text(read("businessDate", "business_date", "date"), "Дата: ");
  };

  if (isAddonSaleAction(action)) sale();
  else if (/^work_day\.shift_(edit|create|delete)$/.test(action)) {
    text(read(...EMPLOYEE));
    context(["revenue"], ["revenueMinor", "revenue_minor"]);
    // A bonus in whole units wins over one in hundredths, and when both are zero there is no chip.
    const [bonus, bonusMinor] = [asNumber(read("bonus")), asNumber(read("bonusMinor", "bonus_minor"))];
    if (bonus || bonusMinor) money(bonus || bonusMinor / 100, "Бонус: ");
  } else if (/^(photo_)?check\.(edit|delete)$/.test(action)) {
    text(read(...EMPLOYEE));
    context();
    if (!isSet(read("amount", "amountMinor", "amount_minor"))) money(detail.new);
    money(detail.prev, "Было: ");
  } else if (action === "work_day.status_change") statuses();
  else if (action === "work_day.reopen") text(detail.date);
  else if (action === "payroll.payout") {
    text(detail.employee);
    money(detail.amount);
    text(detail.period);
  } else if (/^(dir_)?expense\.(create|update|delete|approval)$/.test(action)) {
    context();
    const approval = read("approval", "to");
    if (approval) text(labelIn(APPROVAL_LABELS, approval) ?? "Статус расхода изменён");
  } else if (action === "dir_settlement.set") {
    text(detail.partner);
    money(detail.paid);
  } else if (action.startsWith("bonus_rule")) {
    text(detail.name || detail.title);
    money(detail.amount);
  } else if (/^inventory\.(upsert|delete|move)$/.test(action)) {
    text(detail.name);
    pieces(detail.qty);
    if (action === "inventory.move") text(cityOnTheWay(event, "to", cities), "в ");
  } else if (action === "inventory.serial") {
    text(detail.name);
    // The dash keeps both places filled: otherwise a first serial number could not be told from a
    // removed one.
    text(detail.old || "—");
    text(detail.new || "—");
  } else if (action === "inventory.split") text(detail.created, "создано ");
  else if (/^equipment\.(upsert|delete)$/.test(action)) {
    text(detail.name);
    text(detail.serial);
  } else if (/^equipment\.(issue|return)$/.test(action)) {
    text(detail.name);
    // After a return the new state may name no holder, and then the earlier one tells who had the
    // item.
    text(asRecord(detail.after).holder_name || asRecord(detail.before).holder_name);
  }

  if (isSuspicious(event)) money(detail.sumChecks, "чеков ");
  const { reason, comment, note } = detail;
  // A reason that merely repeats the comment or the note is not told a second time. Sales bring
  // their own reason among the fields of `SALE`.
  if (!isAddonSaleAction(action) && reason !== comment && reason !== note) text(reason, "Причина: ");
  return chips;
}

/**
 * The two builders are never mixed: the second runs only when the first has found nothing at all,
 * and it starts its own list.
 */
export function detailChips(event: ToldEvent, cities: Cities): string[] {
  const usual = usualChips(event, cities);
  return usual.length ? usual : oldestChips(event, cities);
}
