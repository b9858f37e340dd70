/*
 * Builds the finance proposals of a saved section: payouts, payout notes, expense decisions and
 * month closing for financeForms, and edits or deletions of a day's checks for checkForms. The
 * small offer functions describe one form each and turn its fields into a request body, while the
 * two exported functions decide from role, city and context kind which offers are drawn. Both mark
 * what they draw in desk.seen, so overlapping saved copies do not repeat a form. Money is compared
 * in hundredths and sent divided by 100.
 */
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { asRecord, asRecords, asText } from "../../../../lib/parse";
import { actingRef } from "../../outbox/fence";
import type { Desk, Section, SectionForms } from "../desk";
import type { Draw, FormDesign } from "../form/design";
import { approver, cityCap, owner, staff } from "../gates";
import { amount, month, reason, wholeMoney } from "../values";
import { addLine, listing, type Row } from "./listing";

const APPROVALS = [
  ["approved", "Одобрить"],
  ["rejected", "Отклонить"],
  ["pending", "Вернуть на рассмотрение"],
] as const;
/** Each has two forms. */
const CHECKS_PER_PAGE = 20;
/**
 * Tests the shape alone, four digits, a hyphen and two digits; it does not check that the month
 * number exists.
 */
const MONTH = /^\d{4}-\d{2}$/;

type Offer = Omit<FormDesign, "city" | "current" | "entityKey">;

/** Payable people by id: those of the payroll context first, then the city's saved roster. */
async function payableIn(section: Section, display: Row, desk: Desk): Promise<[string, string][]> {
  // Employee sections saved for other cities are left out, so their people do not become payable
  // here.
  const sections = (await desk.snapshots()).filter(
    ({ domain, value }) => domain === "employees" && asRecord(value.offlineOperations).city === section.city,
  );
  const listed = asRecords(display.employees).map(({ employee_id, employee_name, status }) => ({
    id: employee_id,
    name: employee_name,
    status,
  }));
  // The roster may sit under items or employees and names a person differently, so both sources
  // are brought to the same id, name and status shape before merging.
  const roster = sections.flatMap(({ value }) =>
    asRecords(value.items ?? value.employees).map(({ id, full_name, status }) => ({ id, name: full_name, status })),
  );
  const names = new Map<string, string>();
  for (const { id, name, status } of [...listed, ...roster]) {
    // The first usable entry for an id wins. If payroll lists id 7 as "Anna" and the roster has 7
    // as "Anna K.", the choice reads "Anna". Entries without an id or a name, and those marked
    // fired, are passed over.
    if (asText(id) && asText(name) && status !== "fired" && !names.has(asText(id))) names.set(asText(id), asText(name));
  }
  return [...names];
}

function payoutOffer(entityKey: string, city: string, people: [string, string][]): Offer {
  return {
    key: `${entityKey}|payout`,
    title: "Выплата сотруднику (сохранённый каталог)",
    fields: [
      // Nobody is chosen beforehand: a person who is not looked for must not be paid.
      { name: "employee_id", label: "Сотрудник", type: "select", choices: [["", "Выбери сотрудника"], ...people] },
      { name: "month", label: "Месяц выплаты", type: "month" },
      { name: "amount", label: "Сумма выплаты" },
      { name: "note", label: "Комментарий", type: "textarea" },
    ],
    build({ fields }) {
      // The blank first choice is not among the people, so leaving the select untouched stops
      // here, as does an id that is no longer in the list this form was drawn with.
      if (!people.some(([id]) => id === fields.employee_id)) {
        throw new Error("Сотрудник отсутствует в исходном каталоге");
      }
      // The parsed sum is in hundredths: 150000 here is sent as 1500. Zero is refused before the
      // body is built.
      const sum = wholeMoney(fields.amount, "сумму выплаты");
      if (!sum) throw new Error("Выплата должна быть больше нуля");
      const { employee_id, note } = fields;
      return { city, employee_id, month: month(fields.month), amount: sum / 100, note };
    },
    operation: "payroll.payout",
    path: "/api/payroll/payout",
  };
}

function noteOffer(entityKey: string, city: string, { id, employee, note }: Row): Offer {
  // The text form of the id serves keys and titles, while the body below sends the id as it was
  // saved.
  const payoutId = asText(id);
  return {
    key: `${entityKey}|note|${payoutId}`,
    title: `Комментарий выплаты · ${asText(employee) || payoutId}`,
    fields: [{ name: "note", label: "Комментарий", type: "textarea" }],
    initial: { note },
    build: ({ fields }) => ({ city, payout_id: id, note: fields.note }),
    operation: "payroll.note",
    path: "/api/payroll/payout/note",
  };
}

/**
 * The key depends on the expense alone, not on the context, so an expense found in two contexts
 * gets one decision form per desk. An expense without a saved approval starts as "pending".
 */
function decisionOffer({ id, comment, approval }: Row): Offer {
  const expenseId = asText(id);
  return {
    key: `expense-decision:${expenseId}`,
    title: `Решение по расходу · ${asText(comment) || expenseId}`,
    fields: [{ name: "approval", label: "Решение", type: "select", choices: APPROVALS }],
    initial: { approval: asText(approval) || "pending" },
    build: ({ fields }) => ({ expense_id: id, approval: fields.approval }),
    operation: "expense.approval",
    path: `/api/expenses/${encodeURIComponent(expenseId)}/approval`,
  };
}

function closeOffer(entityKey: string, shownMonth: unknown): Offer {
  return {
    key: `${entityKey}|director.close`,
    title: "Предложить закрытие месяца",
    fields: [{ name: "month", label: "Месяц", type: "month", start: asText(shownMonth) }],
    build: ({ fields }) => ({ month: month(fields.month) }),
    operation: "director.close",
    path: "/api/dir/month-closure",
  };
}

/**
 * Offers the saved closed months as choices and checks the picked one against the same list when
 * building, so a month with no saved closure cannot be proposed for reopening.
 */
function reopenOffer(entityKey: string, months: readonly string[]): Offer {
  return {
    key: `${entityKey}|director.reopen`,
    title: "Предложить переоткрытие месяца",
    fields: [
      {
        name: "month",
        label: "Закрытый месяц",
        type: "select",
        choices: months.map((one) => [one, monthLabelRu(one)]),
      },
    ],
    build({ fields }) {
      if (!months.some((one) => one === fields.month)) throw new Error("Исходное закрытие месяца не сохранено");
      return { month: month(fields.month) };
    },
    operation: "director.reopen",
    path: "/api/dir/month-closure/reopen",
  };
}

/** All proposals of one context stand on its one baseline and follow each other. */
export const financeForms: SectionForms = async (place, section, desk) => {
  const { value, city } = section;
  const entityKey = asText(value.entityKey);
  const current = asRecord(value.current);
  if (!staff(desk) || !value.current || !entityKey || !cityCap(section, city) || desk.seen.has(entityKey)) return;
  // Marked before the first await below: a second copy of this context arriving while the people
  // are still loading then returns early instead of drawing the forms again.
  desk.seen.add(entityKey);

  const given = asRecord(value.offlineDisplay);
  // Display rows are used when they match the baseline's kind and city. Otherwise an empty record
  // stands in, and forms that need listed rows simply do not appear.
  const display = given.kind === current.kind && given.city === city ? given : {};
  const people = current.kind === "payroll" ? await payableIn(section, display, desk) : [];

  // Adds what all offers of this context share, and skips a key already drawn, such as an expense
  // met in another context.
  function offer(design: Offer): void {
    if (desk.seen.has(design.key)) return;
    desk.seen.add(design.key);
    desk.form(place, section, { ...design, city, current, entityKey });
  }

  if (Object.values(asRecord(display.truncated)).includes(true)) {
    addLine(place, "Сохранена часть записей. Для остальных записей загрузите раздел с интернетом.");
  }
  if (current.kind === "payroll") {
    // With nobody payable the form would have nothing to choose, so it is left out.
    if (people.length) offer(payoutOffer(entityKey, city, people));
    const payouts = asRecords(display.payouts).filter((payout) => payout.id && payout.city === city);
    desk.pagedRows(payouts, `${entityKey}|payouts`, place, (payout) => offer(noteOffer(entityKey, city, payout)));
  }
  if (current.kind === "expenses" && approver(desk)) {
    // Voided and deleted expenses need no decision. The "personal" context takes expenses of every
    // city, any other context those of its own city.
    const expenses = asRecords(display.expenses).filter(
      ({ id, voided, deleted, city: place }) => id && !voided && !deleted && (city === "personal" || place === city),
    );
    desk.pagedRows(expenses, `${entityKey}|expenses`, place, (expense) => offer(decisionOffer(expense)));
  }
  if (current.kind === "director" && owner(desk)) {
    addLine(
      place,
      "Закрытие / переоткрытие — предложение. Даты, открытые дни и права повторно проверит сервер; отчёт создаётся отдельно.",
    );
    offer(closeOffer(entityKey, display.month));
    // A reopening needs a closure flagged exactly true with a month in the expected shape, since
    // that month becomes both a label and a sent value.
    const closed = asRecords(display.closures).filter((row) => row.closed === true && MONTH.test(asText(row.month)));
    if (closed.length)
      offer(
        reopenOffer(
          entityKey,
          closed.map((row) => asText(row.month)),
        ),
      );
  }
};

/** One person has many checks: their sums tell them apart. */
function checkOffers(check: Row, actor: string, sum: string): Offer[] {
  const id = asText(check.id);
  const name = `${asText(check.employee_name) || id} · ${sum}`;
  /** The sum that the form was begun on: the server goes by it, so a colleague's correction since then must not count as seen. */
  function proofOf({ baseline }: Draw) {
    // Looks the check up in the baseline of the draft. If it is not there, the sum of the drawn
    // check is used instead.
    const { amount_minor } = asRecords(asRecord(baseline).checks).find((one) => asText(one.id) === id) ?? check;
    return { check_id: check.id, expected_amount_minor: amount_minor, expected_actor: actor };
  }
  const path = `/api/checks/${encodeURIComponent(id)}`;
  return [
    {
      key: `check:${id}|edit`,
      title: `Изменить чек · ${name}`,
      fields: [
        { name: "amount", label: "Новая сумма" },
        { name: "reason", label: "Причина уменьшения / правки", type: "textarea" },
      ],
      initial: { amount: amount(check.amount_minor) },
      build(draw) {
        const minor = wholeMoney(draw.fields.amount, "сумму чека");
        const proof = proofOf(draw);
        // Lowering a sum calls for a reason, raising it does not. With an expected 50000, a typed
        // 450 becomes 45000 and goes through reason(); a typed 600 becomes 60000 and the reason
        // field is sent as it stands.
        const isLower = minor < Number(proof.expected_amount_minor);
        return { ...proof, amount: minor / 100, reason: isLower ? reason(draw.fields.reason) : draw.fields.reason };
      },
      operation: "check.edit",
      path,
      method: "PATCH",
    },
    {
      key: `check:${id}|delete`,
      title: `Предложить удаление чека · ${name}`,
      fields: [{ name: "reason", label: "Причина удаления", type: "textarea" }],
      build: (draw) => ({ ...proofOf(draw), reason: reason(draw.fields.reason) }),
      operation: "check.delete",
      path,
      method: "DELETE",
    },
  ];
}

/** Checks of a day that is still open; all proposals of a day follow each other. */
export const checkForms: SectionForms = (place, section, desk) => {
  const current = asRecord(section.value.offlineCurrent);
  const day = asRecord(current.day);
  const actor = actingRef();
  const { city } = section;
  // Besides role and city, changes need a day with an id that is not closed, and a known actor,
  // because each check proposal sends that actor as expected_actor.
  const mayChange = staff(desk) && day.id && day.status !== "closed" && cityCap(section, city) && actor;
  function draw(check: Row): void {
    const key = `check:${asText(check.id)}`;
    // A check without an id cannot be addressed, and one already drawn from another copy is
    // skipped.
    if (!check.id || desk.seen.has(key)) return;
    desk.seen.add(key);
    for (const offer of checkOffers(check, actor, desk.sumIn(city, Number(check.amount_minor) / 100))) {
      desk.form(place, section, { ...offer, city, current, entityKey: `workday:${asText(day.id)}` });
    }
  }
  // Reversed so that the end of the saved list comes on the first page.
  const newestFirst = asRecords(current.checks).reverse();
  if (mayChange) desk.pagedRows(newestFirst, `workday:${asText(day.id)}`, place, draw, CHECKS_PER_PAGE);
  // The plain listing follows in either case, so someone who may not change checks still gets the
  // saved rows.
  return listing()(place, section, desk);
};
