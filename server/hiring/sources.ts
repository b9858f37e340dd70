// A city's own sources. None is ever deleted: saved candidates keep naming it.
import type { HiringSource } from "../../contracts/hiring";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { demandUnmoved, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { isAdministrator, namedCity } from "../ground/rights";
import { write } from "../ground/route";
import { type InCity, sourcesOf } from "./records";

/**
 * The history records a source by its code, label and enabled flag, so a change to any other field
 * of the record would not show among these.
 */
const trail = auditTrail<InCity<HiringSource>>({
  entity: "hiring_source",
  right: isAdministrator,
  describe({ city, record: { id, code, label, enabled } }) {
    return { id, city, fields: { code, label, enabled }, target: { route: "settings", recordLabel: label } };
  },
});

function readLabel(input: Body): string {
  // The fallback to label works on null and undefined alone: an empty title is not replaced by the
  // label but refused below.
  const label = readText(input.title ?? input.label, "Название источника", 80).trim();
  if (!label) throw new Refusal(422, "Название источника не может быть пустым");
  return label;
}

export const sourceRoutes = [
  write("POST /api/hiring/sources", {
    who: isAdministrator,
    find: namedCity,
    // A new source goes to the end of the list: after sort orders 10 and 20 it gets 30. The 0 in
    // Math.max gives the first source of an empty city 10 instead of -Infinity.
    apply(call, { city }) {
      const sources = sourcesOf(city);
      const [label, code] = [readLabel(call.input), asText(call.input.code)];
      if (!/^[a-z0-9-]{1,48}$/.test(code)) throw new Refusal(400, "Некорректный код источника");
      // A source that is switched off still holds its code, because attributions find their source
      // by it.
      if (sources.some((source) => source.code === code)) throw new Refusal(409, "Такой источник уже есть");
      const record: HiringSource = {
        id: newId(call.world),
        code,
        label,
        scope: "city",
        builtin: false,
        editable: true,
        enabled: true,
        requiresRecruiter: false,
        sortOrder: Math.max(0, ...sources.map(({ sortOrder }) => sortOrder)) + 10,
      };
      sources.push(record);
      trail.created(call, { city, record }, { action: "hiring.source.create" });
      return { ok: true, source: record };
    },
  }),
  write("PATCH /api/hiring/sources/:id", {
    who: isAdministrator,
    // The search covers the named city's list alone, so the id of another city's source ends in
    // 404.
    find(call) {
      const { city } = namedCity(call);
      const record = sourcesOf(city).find(({ id }) => id === asText(call.input.id));
      if (!record) throw new Refusal(404, "Источник не найден");
      return { city, record };
    },
    apply(call, found) {
      const { record } = found;
      const { enabled } = call.input;
      if (!record.editable) throw new Refusal(422, "Системный источник нельзя изменить");
      // A missing or non-boolean enabled, such as the string "false", keeps the stored value. The
      // label is read each time, so a blank one refuses even a plain switch-off.
      const next = { label: readLabel(call.input), enabled: typeof enabled === "boolean" ? enabled : record.enabled };
      const present = { label: record.label, enabled: record.enabled };
      demandUnmoved(call.input, present, next, present, trail.lastChange(call, record.id));
      // The record stays untouched until the trail runs this callback. As next holds no code, the
      // code that saved attributions refer to cannot change here.
      trail.changed(call, found, { action: "hiring.source.update" }, () => Object.assign(record, next));
      return { ok: true, source: record };
    },
  }),
];
