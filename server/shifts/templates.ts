// Named staffing patterns, and the norm that one of them gives a week. Neither touches a booking.

import type { ShiftTemplate, ShiftTemplateCell, ShiftTemplatesReply } from "../../contracts/shifts";
import type { AuditAction } from "../../lib/domain/audit/actions";
import { WEEKDAYS_SHORT } from "../../lib/domain/calendar";
import { MAX_CAPACITY, SHIFT_TIMES } from "../../lib/domain/shift-board";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readChoice, readRecords, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { newId } from "../ground/records";
import { isManagement, namedCity, ownCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { readWeek, type Template, templatesOf, weekOf } from "./records";

/**
 * Addresses one norm without holding the week's record: weekOf(city, monday) looks the record up
 * wherever it is needed.
 */
interface CityWeek {
  city: City;
  monday: string;
}

/** A save without an id finds only its city. */
type MaybeTemplate = { city: City; template?: Template };

/**
 * Both audit trails and every route below take this one right, so a change here moves them
 * together.
 */
const who = isManagement;
const conflictCode = "SHIFT_TEMPLATE_CONFLICT";

/**
 * The revision is not among the recorded fields: it is a counter that saveTemplate raises only
 * after this trail has reported a change.
 */
const templateTrail = auditTrail<{ city: City; template: Template }>({
  entity: "shift_template",
  right: who,
  describe: ({ city, template: { id, name, note, cells } }) => ({
    id,
    city,
    fields: { name, note, cells },
    target: { route: "shifts", recordLabel: name },
  }),
});

/**
 * The norm is read afresh through weekOf on each description, so the same pair describes the old
 * cells before a replacement and the new ones after it. The Monday alone is the id, since the city
 * is given beside it.
 */
const normTrail = auditTrail<CityWeek>({
  entity: "shift_capacity",
  right: who,
  describe: ({ city, monday }) => ({
    id: monday,
    city,
    fields: { cells: weekOf(city, monday).norm },
    target: { route: "shifts", businessDate: monday },
  }),
});

/**
 * An update that changes a template raises its revision, so a pair taken earlier no longer equals
 * the current one.
 */
const templateBaseline = ({ id, revision }: Template) => ({ id, revision });
/**
 * Cities share the same Mondays, so the city code has to be in the key. Apply and clear-week both
 * use it, as both replace the same norm.
 */
const normKey = ({ city, monday }: CityWeek) => `capacity:${city.code}:${monday}`;

/**
 * Follows the week's norm alone. Editing or deleting a template that was applied earlier leaves
 * this revision as it was, because setNorm stored a copy of the cells.
 */
export function normBaseline(city: City, monday: string) {
  return { week: monday, revision: weekOf(city, monday).normRevision };
}

/**
 * Puts the baseline into the row itself, so the reply to a save already carries the revision that
 * the next offline change starts from.
 */
function templateRow(template: Template): ShiftTemplate {
  const { id, name, note, cells } = template;
  return { id, name, note, cells, _offlineCurrent: templateBaseline(template) };
}

export function findWeek(call: Call): CityWeek {
  return { city: ownCity(call, call.input.city), monday: readWeek(call.input.week) };
}

/**
 * Searches only the list of the caller's city, so an id from another city ends in the same
 * conflict as a deleted one. The id may come from elsewhere than the input: apply passes
 * templateId, and the offline creation passes the id of the new template.
 */
function findTemplate(call: Call, id = call.input.id) {
  const city = ownCity(call, call.input.city);
  const template = templatesOf(city).find((each) => each.id === asText(id));
  if (!template) throw conflict("Этот шаблон уже удалён", { code: conflictCode });
  return { city, template };
}

/**
 * The list limit is the number of distinct weekday and time pairs, the most that a list without
 * repeats can hold. Weekdays count from 0. Capacity starts at 1, so a time without places is
 * expressed by leaving its cell out.
 */
function readCells(value: unknown): ShiftTemplateCell[] {
  const cells = readRecords(value, "Ячейки", WEEKDAYS_SHORT.length * SHIFT_TIMES.length).map((cell) => ({
    weekday: readWhole(cell.weekday, "День недели", 0, WEEKDAYS_SHORT.length - 1),
    slotTime: readChoice(cell.slotTime, "Время", SHIFT_TIMES),
    capacity: readWhole(cell.capacity, "Мест", 1, MAX_CAPACITY),
  }));
  // Capacity stays out of the key: two cells for weekday 2 at the same time, one with 1 place and
  // one with 3, give one key for two cells and are refused rather than merged.
  const places = new Set(cells.map(({ weekday, slotTime }) => `${weekday} ${slotTime}`));
  if (places.size < cells.length) throw new Refusal(400, "Одно и то же время указано дважды");
  return cells;
}

/**
 * A field that is missing or null keeps its stored value, so an update may send only what changes.
 * An empty string is not missing: it clears the note, but is refused as a name.
 */
function readFields(input: Body, before?: Template) {
  const name = readText(input.name ?? before?.name, "Название", 120).trim();
  if (!name) throw new Refusal(400, "Введи название");
  const note = readText(input.note ?? before?.note, "Заметка", 500).trim();
  return { name, note, cells: readCells(input.cells ?? before?.cells) };
}

/**
 * All fields are read before anything is touched, so a refused input leaves the stored template as
 * it was and adds no new one.
 */
function saveTemplate(call: Call, city: City, existing: Template | undefined): Template {
  const fields = readFields(call.input, existing);
  if (existing) {
    const note = { action: "shift_template.update" } as const;
    // The assignment is handed over as a callback, so the trail can compare the template on both
    // sides of it. It alters the object in place, which keeps its id and its position in the
    // city's list.
    if (templateTrail.changed(call, { city, template: existing }, note, () => Object.assign(existing, fields))) {
      existing.revision += 1;
    }
    return existing;
  }
  const template = { id: newId(call.world), ...fields, revision: 1 };
  templatesOf(city).push(template);
  templateTrail.created(call, { city, template }, { action: "shift_template.create" });
  return template;
}

/**
 * Replaces the whole norm and merges nothing: cells of the old norm that the new list lacks are
 * gone. An empty list therefore clears the week.
 */
function setNorm(call: Call, found: CityWeek, cells: ShiftTemplateCell[], action: AuditAction): void {
  const week = weekOf(found.city, found.monday);
  // Apply passes the template's own array. Without the copy, the week and the template would share
  // their cells, and an edit in place of one would reach the other.
  const replace = () => Object.assign(week, { norm: structuredClone(cells) });
  if (normTrail.changed(call, found, { action }, replace)) week.normRevision += 1;
}

/**
 * Shared by update and delete, whose finders both throw when the template is gone, so the optional
 * template is present whenever these two run for them.
 */
const templateEntity = {
  entityKey: ({ template }: MaybeTemplate) => `template:${template?.id}`,
  baseline: ({ template }: MaybeTemplate) => template && templateBaseline(template),
  conflictCode,
};

export const templateRoutes = [
  read("GET /api/shift-templates", {
    who,
    find: namedCity,
    reply: (call, { city }): ShiftTemplatesReply => ({
      ok: true,
      city: city.code,
      templates: templatesOf(city).map(templateRow),
      offlineOperations: leaseOf(call, city),
      offlineCurrent: { rows: templatesOf(city).map(templateBaseline) },
    }),
  }),
  write("POST /api/shift-templates", {
    who,
    // An empty id counts as none and leads to a creation. The two offline operations below divide
    // on the same test.
    find: (call: Call): MaybeTemplate => (call.input.id ? findTemplate(call) : namedCity(call)),
    offline: [
      { ...templateEntity, name: "shift.template.update", when: ({ id }) => Boolean(id) },
      {
        name: "shift.template.create",
        when: ({ id }) => !id,
        // A new template has no id to be keyed by yet, so the operation is filed under the city's
        // list and has no baseline.
        entityKey: ({ city }) => `templates:${city.code}`,
        baseline: null,
        conflictCode,
        // Looks the template up by the id it is given, since the input of a creation has none.
        created: ({ id }, call) => templateBaseline(findTemplate(call, id).template),
      },
    ],
    apply(call, { city, template: existing }) {
      const template = saveTemplate(call, city, existing);
      return { ok: true, id: template.id, template: templateRow(template) } as const;
    },
  }),
  write("DELETE /api/shift-templates/:id", {
    who,
    find: (call: Call) => findTemplate(call),
    offline: { ...templateEntity, name: "shift.template.delete" },
    apply(call: Call, { city, template }: Required<MaybeTemplate>) {
      // indexOf compares by identity, which works because findTemplate returned the very object in
      // this list.
      templatesOf(city).splice(templatesOf(city).indexOf(template), 1);
      templateTrail.removed(call, { city, template }, { action: "shift_template.delete" });
      return { ok: true, deleted: 1 } as const;
    },
  }),
  write("POST /api/shift-templates/apply", {
    who,
    // asText also keeps the argument from being undefined, which would make findTemplate fall back
    // to input.id.
    find: (call: Call) => ({ ...findWeek(call), ...findTemplate(call, asText(call.input.templateId)) }),
    offline: {
      name: "shift.template.apply",
      entityKey: (found) => normKey(found),
      // Both sides count: the template may have been edited, or the week's norm replaced, since
      // the operation was prepared.
      baseline: ({ city, monday, template }) => ({
        template: templateBaseline(template),
        capacity: normBaseline(city, monday),
      }),
      conflictCode,
    },
    apply(call, found) {
      setNorm(call, found, found.template.cells, "shift_capacity.apply");
      return { ok: true, applied: found.template.cells.length } as const;
    },
  }),
  write("POST /api/shift-templates/clear-week", {
    who,
    find: findWeek,
    offline: {
      name: "shift.template.clear-week",
      entityKey: normKey,
      baseline: ({ city, monday }) => normBaseline(city, monday),
      conflictCode,
    },
    apply(call, found) {
      // Counted before setNorm empties the list: a norm of 5 cells answers 5, while a count taken
      // afterwards would be 0.
      const deleted = weekOf(found.city, found.monday).norm.length;
      setNorm(call, found, [], "shift_capacity.clear");
      return { ok: true, deleted } as const;
    },
  }),
];
