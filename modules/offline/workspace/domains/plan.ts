/*
 * Draws saved day plans, shifts, tasks and documents into the page and attaches forms to those
 * that may be changed. The exported functions take a place, a saved section and the desk: they
 * list entries in the place and hand form designs to `desk.form`, whose `build` turns typed fields
 * into a request body. `desk.seen` is shared between calls, so a record that several saved
 * sections hold is drawn by the first of them. For a plan, `isEditable` decides whether forms are
 * offered, and `offer` wraps the header's and the rows' commands in one common body.
 */
import { formatDayShort, parseTimestamp } from "../../../../lib/domain/dates";
import { asNumber, asRecord, asRecords, asText } from "../../../../lib/parse";
import type { Desk, Section, SectionForms } from "../desk";
import type { Draw, FormDesign, FormField, Values } from "../form/design";
import { staff } from "../gates";
import { lines } from "../values";
import { addEntry, addLine, listing, type Row } from "./listing";
import { dateText, ownChange, statusWord } from "./words";

/**
 * The first of each pair is the value that is sent, the second the label. "none" must stay among
 * them, because `remarksOf` falls back on it for a row without a risk.
 */
const RISKS = [
  ["none", "Нет"],
  ["watch", "Есть риск"],
  ["high", "Высокий"],
] as const;

/**
 * What differs between the form for the plan's comment and the one for a row. `command` gives the
 * part of the body that is its own; `offer` adds city, date, plan revision and idempotency key.
 */
type Offer = Pick<FormDesign, "key" | "title" | "fields" | "initial" | "operation"> & {
  command(draw: Draw): { command: string; payload: object };
};

/**
 * Facts with an empty text drop out before joining, so that no separator is left hanging at an end
 * or doubled in the middle.
 */
const joined = (...facts: unknown[]) => facts.map(asText).filter(Boolean).join(" · ");

/**
 * Finds the row in the copy that a draft was begun on, which may be older than the section on the
 * screen. Ids are compared as text; a row that is absent gives undefined.
 */
const rowIn = (baseline: unknown, id: string) =>
  asRecords(asRecord(asRecord(baseline).plan).roster).find((row) => asText(row.id) === id);

/**
 * Flattens a row into the names of the form's fields. The form's initial values and the comparison
 * in `command` both come from here, so a missing note or risk reads the same on both sides and
 * does not pass for a change.
 */
function remarksOf({ note, risk }: Row): Record<string, string> {
  const { reason, level } = asRecord(risk);
  return { note: asText(note), riskReason: asText(reason), riskLevel: asText(level) || "none" };
}

function rowOffer(planKey: string, row: Row): Offer {
  const id = asText(row.id);
  return {
    key: `${planKey}|${id}`,
    title: "Комментарий и риск",
    fields: [
      { name: "note", label: "Комментарий", type: "textarea" },
      { name: "riskReason", label: "Причина риска", type: "textarea" },
      { name: "riskLevel", label: "Риск", type: "select", choices: RISKS },
    ],
    initial: remarksOf(row),
    operation: "dayplan.row_note",
    // Sends the fields that differ from the baseline. With a baseline of no note and no risk,
    // typing the note "Опоздает" and choosing "watch" gives changes of `note` and `riskLevel`,
    // while the empty `riskReason` stays out.
    command({ fields, baseline }) {
      // With no such row in the baseline, the fields are compared with blank defaults and the
      // expected row revision is undefined.
      const before = rowIn(baseline, id) ?? {};
      const shown = remarksOf(before);
      // What was typed into the plan itself may still be on its way, and is not to be put back.
      const changed = Object.entries(fields).filter(([name, value]) => value !== shown[name]);
      const changes = Object.fromEntries(changed);
      return { command: "patch_row", payload: { rowId: id, expectedRowRevision: before.revision, changes } };
    },
  };
}

/**
 * The conditions must hold together. Permissions are compared with `true`, so a missing one means
 * no, whereas a missing `frozen` or `dayClosed` does not stand in the way.
 */
function isEditable({ value, isReadOnly }: Section, plan: Row): boolean {
  const workflow = asRecord(plan.workflow);
  return (
    !isReadOnly &&
    Boolean(value.offlineCurrent) &&
    asRecord(plan.capabilities).canEdit === true &&
    workflow.enabled === true &&
    !workflow.frozen &&
    workflow.phase !== "history" &&
    !asRecord(plan.header).dayClosed
  );
}

function showCities(place: Element, { value }: Section): void {
  // A city's row without a date of its own takes the date of the whole overview.
  for (const row of asRecords(value.cities)) {
    addEntry(place, asText(row.title) || asText(row.city) || "Город", [
      dateText(row.businessDate ?? value.businessDate),
    ]);
  }
  addLine(place, "Сохранённый обзор. Для комментариев откройте план нужного города с интернетом.");
}

/** The comment of a city's plan, and comment and risk of each person on its roster. */
export const dayPlanForms: SectionForms = (place, section, desk) => {
  const { value, city, isReadOnly, path } = section;
  if (isReadOnly && value.cities) return showCities(place, section);
  // The plan lies either under `plan` or directly in the saved value.
  const plan = value.plan ? asRecord(value.plan) : value;
  const header = asRecord(plan.header);
  const date = asText(plan.businessDate);
  const key = `dayplan:${city}:${date}`;
  // The key is city and date, not the path, so one plan saved under two addresses gets one entry
  // and one set of forms.
  if (desk.seen.has(key)) return;
  desk.seen.add(key);
  const summary = asText(header.summaryNote);
  const entry = addEntry(place, `План · ${dateText(date)}`, [summary || "Комментарий к плану пока не указан"]);

  // The saved path may be relative, and `URL` needs a base to parse it. `surface` and `view_uid`
  // of the read go back with the change; if empty or absent they are left out of the body.
  const query = new URL(path, location.href).searchParams;
  const [surface, viewUid] = [query.get("surface"), query.get("view_uid")];
  const where = { city, date, ...(surface && { surface }), ...(viewUid && { viewUid }) };

  // Takes `command` out of the design and passes the rest to the desk unchanged. The body is put
  // together in `build` from the draft, so its revision and idempotency key belong to that draft
  // and not to the moment of drawing.
  function offer(parent: Element, { command, ...form }: Offer): void {
    desk.form(parent, section, {
      ...form,
      build: (draw) => ({
        ...where,
        ...command(draw),
        // A draft stays bound to the copy that it was begun on.
        expectedPlanRevision: asRecord(asRecord(asRecord(draw.baseline).plan).header).revision,
        idempotencyKey: `dp:${draw.clientKey}`,
      }),
      path: "/api/operations/day-plan",
      city,
      current: value.offlineCurrent,
      entityKey: key,
    });
  }

  // A plan that can't be edited still gets its entries below, just without forms.
  const editable = isEditable(section, plan);
  if (editable) {
    offer(entry, {
      key: `${key}|summary`,
      title: "Комментарий к плану",
      fields: [{ name: "summaryNote", label: "Комментарий", type: "textarea" }],
      initial: { summaryNote: summary },
      operation: "dayplan.summary_note",
      command: ({ fields }) => ({ command: "set_header", payload: fields }),
    });
  }
  for (const row of asRecords(plan.roster)) {
    const person = addEntry(place, asText(asRecord(row.person).name) || "Сотрудник", [row.note]);
    if (editable) offer(person, rowOffer(key, row));
  }
};

function availabilityForms(place: Element, section: Section, desk: Desk): void {
  const { value, city, path } = section;
  const employeeId = asText(asRecord(asRecord(value.offlineOperations).actor).employeeId);
  // Day keys such as "2026-07-22" sort by date when they are compared as text.
  for (const [day, current] of Object.entries(asRecord(value.offlineCurrent)).sort(([a], [b]) => (a < b ? -1 : 1))) {
    const row = asRecord(asRecord(current).row);
    // Names the employee and the day but not the path, so two saved weeks that overlap show a day
    // once. The form's own key does carry the path.
    const key = `availability:${employeeId}:${day}`;
    if (desk.seen.has(key)) continue;
    desk.seen.add(key);
    desk.form(place, section, {
      key: `${path}|${day}`,
      title: `Доступность · ${formatDayShort(day)}`,
      fields: [
        {
          name: "status",
          label: "Доступность",
          type: "select",
          choices: [
            ["available", "Доступен"],
            ["unavailable", "Занят"],
          ],
        },
        { name: "note", label: "Комментарий", type: "textarea" },
      ],
      initial: { status: asText(row.status) || "available", note: row.note },
      build: ({ fields }) => ({ day, ...fields }),
      operation: "shift.availability.set",
      path: "/api/my/availability",
      city,
      current,
      entityKey: key,
      waitsForOwn: ownChange("shift.availability."),
    });
  }
}

const slots = listing({
  lines: ({ slot_date, slot_time }) => [joined(dateText(slot_date), slot_time)],
});

/**
 * Both kinds of saved read come under one section; the path tells the person's own availability,
 * which has forms, from slots, which are just listed.
 */
export const shiftForms: SectionForms = (place, section, desk) =>
  section.path.startsWith("/api/my/availability")
    ? availabilityForms(place, section, desk)
    : slots(place, section, desk);

const TASK_FIELDS: readonly FormField[] = [
  { name: "title", label: "Название" },
  { name: "descr", label: "Описание", type: "textarea" },
  {
    name: "priority",
    label: "Приоритет",
    type: "select",
    choices: [
      ["normal", "Обычный"],
      ["important", "Важный"],
      ["urgent", "Срочный"],
    ],
  },
  {
    name: "need_photo",
    label: "Нужно фото",
    type: "select",
    choices: [
      ["no", "Нет"],
      ["yes", "Да"],
    ],
  },
  { name: "checklist", label: "Пункты списка (по строке)", type: "textarea" },
];

/**
 * Brings the form's texts into the shape of the request: "yes" becomes true, anything else false,
 * and the checklist's text becomes a list of lines.
 */
const taskBody = ({ title, descr, priority, need_photo, checklist }: Values) => ({
  title,
  descr,
  priority,
  need_photo: need_photo === "yes",
  checklist: lines(checklist),
});

/** Saved tasks to read, and a new template. Work on a task itself has its own dialog. */
export const taskForms: SectionForms = (place, section, desk) => {
  const { value } = section;
  // Several saved sections may hold templates, but the form for a new one is offered once, to
  // staff.
  if (staff(desk) && value.templates && !desk.seen.has("template:new")) {
    desk.seen.add("template:new");
    desk.form(place, section, {
      key: "template:new",
      title: "Новый шаблон задачи",
      fields: TASK_FIELDS,
      build: ({ fields }) => taskBody(fields),
      operation: "task.template.create",
      path: "/api/tasks/templates",
      city: section.city,
      current: null,
      // A template to be created has no id yet, so the key of the request stands in for it and two
      // new templates count as different records.
      entityKey: (body) => `template:new:${asText(body.clientKey)}`,
    });
  }
  for (const row of [value.tasks, value.rules, value.templates].flatMap(asRecords)) {
    // Three lists are pooled here. With the title in the key, a task and a template that share a
    // number but not a title are both shown.
    const key = `task:${asText(row.title)}:${asNumber(row.id)}`;
    if (desk.seen.has(key)) continue;
    desk.seen.add(key);
    const city = asText(row.city_title) || desk.cityTitle(asText(row.city));
    addEntry(place, asText(row.title) || "Задача", [
      joined(city, asRecord(row.assignee).name),
      joined(statusWord("tasks", row.status), row.due_date && `Срок: ${dateText(row.due_date)}`, row.due_time),
      row.descr,
    ]);
  }
};

/** A network has many a «Скан.pdf»: city and person tell which one it is, also in the outbox. */
function showDocument(place: Element, { value }: Section, row: Row, name: string, desk: Desk): HTMLElement {
  const city = asText(row.city) ? desk.cityTitle(asText(row.city)) : "Общий документ";
  // A time that can't be parsed yields undefined, and the line about the upload then leaves it
  // out.
  const uploaded = parseTimestamp(asText(row.uploadedAt))?.toLocaleDateString("ru-RU");
  const whose = joined(city, asText(row.ownerName) || (row.ownerId && "Сотрудник"));
  const entry = addEntry(place, name, [
    whose,
    row.pathText ?? asRecord(value.folder).name,
    joined(uploaded && `Загружен: ${uploaded}`, row.uploadedByName),
  ]);
  entry.dataset.subject = joined(name, whose);
  return entry;
}

export const documentForms: SectionForms = (place, section, desk) => {
  for (const row of [section.value.documents, section.value.items].flatMap(asRecords)) {
    // Without an id there is neither a key nor an address to rename at, so such a row is skipped
    // altogether.
    const id = asText(row.id);
    const key = `document:${id}`;
    if (!id || desk.seen.has(key)) continue;
    desk.seen.add(key);
    const name = asText(row.title) || asText(row.name) || "Документ";
    const entry = showDocument(place, section, row, name, desk);
    // The document is already listed by now; what is skipped is the form, for a row without a
    // saved current state or a reader who is not staff.
    if (row._offlineCurrent === undefined || !staff(desk)) continue;
    const city = asText(row.city) || "common";
    desk.form(entry, section, {
      key: `${key}|rename`,
      title: "Переименовать",
      fields: [{ name: "title", label: "Название" }],
      initial: { title: name },
      build: ({ fields }) => ({ title: fields.title }),
      operation: "document.rename",
      path: `/api/documents/${encodeURIComponent(id)}`,
      city,
      current: row._offlineCurrent,
      entityKey: key,
    });
  }
};
