// The one way in which a day changes: its revision rises, the audit log gets an event and the colleagues' feed a line.
import type { AuditEntity } from "../../lib/domain/audit/actions";
import { sumOf } from "../../lib/domain/money";
import type { Product } from "../addon-products/records";
import type { Plan } from "../day-plan/records";
import { type AuditedRecord, type AuditNote, type AuditTarget, auditTrail } from "../ground/audit";
import { fileFacts } from "../ground/files";
import { isManagement } from "../ground/rights";
import { type Author, cardOfPerson } from "../ground/world";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { lineTotals } from "./finance";
import { activeChecks, type Check, type Day, type Sale, type Shift } from "./records";

interface DayNote extends AuditNote {
  /** The feed's line. A change that only follows from another has none. */
  summary?: string;
}

interface Described extends Pick<AuditedRecord, "id" | "fields" | "detail"> {
  target?: Partial<AuditTarget>;
}

/** Reports, marks and receipts change no figure, so they stay possible on a locked date. */
const BESIDE_THE_MONEY = { movesMoney: false };

function announce({ world, account }: Author, day: Day, { action, summary }: DayNote): void {
  if (!summary) return;
  day.changes.push({ id: world.cursor, actorUid: account.id, actorName: account.fullName, action, summary });
}

/** For a record of another domain that counts on the day, such as an expense. Its own trail has logged it. */
export function noteOutsideChange(author: Author, day: Day, note: DayNote): void {
  day.revision += 1;
  announce(author, day, note);
}

/**
 * Builds the trail for one kind of record that belongs to a day. It wraps auditTrail so that each
 * write first passes the guard, raises the day's revision and ends with the feed's line; describe
 * supplies what differs between kinds. Unless the last argument says otherwise, the change counts
 * as moving money.
 */
function dayTrail<Item extends { day: Day }>(
  entity: AuditEntity,
  describe: (item: Item) => Described,
  { entityType = entity as string, movesMoney = true } = {},
) {
  const trail = auditTrail<Item>({
    entity,
    entityType,
    right: isManagement,
    describe(item) {
      const { day } = item;
      // The record's own target and detail are spread after the day's, so they win where both name
      // a key: a check can put dayWasClosed to false. With the revision it is the other way round,
      // and describe cannot replace it.
      const { id, fields, target, detail } = describe(item);
      return {
        id,
        city: day.city,
        fields: { ...fields, revision: day.revision },
        target: { route: "today", businessDate: day.date, businessDayId: day.id, ...target },
        detail: {
          currency: day.city.currencyCode,
          dayWasClosed: day.wasClosed === true,
          shipmentWasMarked: day.payments.shipment.markedAmount !== undefined,
          ...detail,
        },
      };
    },
  });

  // The result is not used, so a locked month can stop a change only by a throw. Each method calls
  // this first, while neither the revision nor the record has been touched.
  function guard({ city, date }: Day): void {
    if (movesMoney) demandMoneyUnlocked(city, date);
  }

  // The revision is raised before a change runs, because records are stamped with it.
  return {
    fieldsOf: trail.fieldsOf,
    lastChange: trail.lastChange,
    created(author: Author, day: Day, note: DayNote, create: () => Item): Item {
      guard(day);
      day.revision += 1;
      const item = create();
      trail.created(author, item, note);
      announce(author, day, note);
      return item;
    },
    changed(author: Author, item: Item, note: DayNote, change: () => void): void {
      guard(item.day);
      // Raising the revision inside the callback lets the trail read the fields before it with the
      // old number and after it with the new one, say 4 and then 5.
      trail.changed(author, item, note, () => {
        item.day.revision += 1;
        change();
      });
      announce(author, item.day, note);
    },
    removed(author: Author, item: Item, note: DayNote, remove: () => void): void {
      guard(item.day);
      // Logged before the removal, while the record and whatever is counted from the day, such as
      // a shift's checks, are still in place.
      trail.removed(author, item, note);
      item.day.revision += 1;
      remove();
      announce(author, item.day, note);
    },
  };
}

function shiftTarget({ id, fields }: Shift): Partial<AuditTarget> {
  return { shiftId: id, employeeId: fields.employee_id, employeeName: fields.employee_name };
}

export interface LoggedDay {
  day: Day;
  /** By which terms the day is paid, once somebody has chosen them in this change. */
  payTerms?: "agreed" | "rates" | "present";
  /** The part of the day's target that the day plan keeps for first days. */
  firstDay?: Plan["firstDay"];
}

/**
 * The status follows closedWith at the moment of describing, while dayWasClosed in the detail
 * follows wasClosed, so a reopened day can be logged as open and yet once closed.
 */
export const businessDayTrail = dayTrail("business_day", ({ day, payTerms, firstDay }: LoggedDay) => ({
  id: day.id,
  fields: {
    status: day.closedWith ? "closed" : "open",
    planMinor: day.plan * 100,
    ...(payTerms && { payTerms }),
    ...(firstDay && { firstDay }),
  },
  detail: { date: day.date },
}));

export const reportTrail = dayTrail(
  "shift_report",
  ({ day }: { day: Day }) => {
    // Before the first report there are no figures, so the fields are empty rather than zero, and
    // dayTrail adds the revision alone.
    if (!day.report) return { id: day.id, fields: {} };
    const { cash, issues, ...counts } = day.report;
    return { id: day.id, fields: { cashMinor: cash * 100, ...counts, comment: issues } };
  },
  BESIDE_THE_MONEY,
);

export const shiftTrail = dayTrail("work_shift", ({ day, shift }: { day: Day; shift: Shift }) => {
  // The amounts are taken out to be logged in minor units under other names; the rest goes through
  // typed as it is. A new amount among the shift's fields would thus be logged in whole units
  // until it is taken out here as well.
  const { employee_name, revenue, bonus, plan, obzvon, ...typed } = shift.fields;
  const checks = activeChecks(day, shift);
  // Counted from active checks, in whole units like revenue, so the two compare directly: 9000
  // against checks of 11_400 is marked, an equal sum is not.
  const sumChecks = sumOf(checks, ({ amount }) => amount);
  return {
    id: shift.id,
    // A change shows its first fields only: whose money it was comes before everything else.
    fields: {
      employee_name,
      revenueMinor: revenue * 100,
      ...typed,
      referrer_name: cardOfPerson(day.city, typed.referrer_employee_id ?? "")?.fullName ?? "",
      bonusMinor: bonus * 100,
      planMinor: plan * 100,
      obzvonMinor: obzvon * 100,
    },
    target: shiftTarget(shift),
    detail: { checksCount: checks.length, sumChecks, ...(revenue < sumChecks && { suspicion: "underpayment" }) },
  };
});

export const checkTrail = dayTrail(
  "photo_check",
  ({ day, check }: { day: Day; check: Check }) => {
    const { id, shiftId, employeeId, employeeName, amount, time, source, storedAt = 0 } = check;
    // A check stored at the reopening or later was not part of the closed day, so its entry says
    // dayWasClosed false. With openedAgainAt 500, a check stored at 500 is new and one at 499 is
    // not; without storedAt it counts as 0 and so as old.
    const isNew = day.openedAgainAt !== undefined && storedAt >= day.openedAgainAt;
    return {
      id,
      ...(isNew && { detail: { dayWasClosed: false } }),
      fields: { amountMinor: amount * 100, employee_name: employeeName, shift_id: shiftId, time, source },
      target: { checkId: id, shiftId, employeeId, employeeName },
    };
  },
  { entityType: "check" },
);

export const saleTrail = dayTrail("addon_sale", ({ shift, sale }: { day: Day; shift: Shift; sale: Sale }) => {
  // These totals are already in minor units, so unlike a shift's amounts they are not multiplied
  // by 100.
  const { gross_minor, commission_minor, company_minor } = lineTotals(sale.lines);
  return {
    id: sale.id,
    fields: {
      items: sale.lines,
      grossMinor: gross_minor,
      photographerMinor: commission_minor,
      companyMinor: company_minor,
      employeeName: shift.fields.employee_name,
    },
    target: { ...shiftTarget(shift), saleId: sale.id },
  };
});

/**
 * One record stands for a shift and a product together, hence the joined id. A product missing
 * from the shift's map reads as 0, so the fields can be described before anything was issued.
 */
export const issueTrail = dayTrail(
  "addon_issue",
  ({ shift, product }: { day: Day; shift: Shift; product: Product }) => ({
    id: `${shift.id}:${product.id}`,
    fields: { product_id: product.id, productName: product.name, quantity: shift.issued.get(product.id) ?? 0 },
    target: shiftTarget(shift),
  }),
);

const paymentTrail = (entity: AuditEntity, kind: keyof Day["payments"]) =>
  dayTrail(
    entity,
    ({ day }: { day: Day }) => {
      // No mark gives null while a mark of 0 stays 0, so the log tells the two apart; a mark of
      // 150 becomes 15_000.
      const { markedAmount, receipts } = day.payments[kind];
      const amountMinor = markedAmount === undefined ? null : markedAmount * 100;
      return {
        id: `${day.id}:${kind}`,
        fields: { amountMinor, receipts: receipts.map(fileFacts) },
        detail: { payment: kind, date: day.date },
      };
    },
    BESIDE_THE_MONEY,
  );

export const paymentTrails = {
  shipment: paymentTrail("shipment_mark", "shipment"),
  regional: paymentTrail("regional_salary", "regional"),
  director: paymentTrail("director_salary", "director"),
};
