import type { TaskTemplate, TaskTemplateReply } from "../../contracts/tasks";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { newId, removeWhere } from "../ground/records";
import { isManagement, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { ASSIGNMENT, readFields } from "./fields";
import { type Template, templatesOf } from "./records";
import { leasesOf } from "./views";

type FoundTemplate = { city: null; template: Template };

const trail = auditTrail<Template>({
  entity: "task_template",
  right: isManagement,
  describe: ({ id, ...fields }) => ({ id, city: null, fields, target: { route: "tasks", recordLabel: fields.title } }),
});

/** Nothing of a template ever changes. */
const baselineOf = ({ id }: { id: number }) => ({ id });

function templateRow(template: Template): TaskTemplate {
  const checklist = template.checklist.map(({ text }) => ({ text }));
  return { ...template, checklist, _offlineCurrent: baselineOf(template) };
}

function namedTemplate({ world, input }: Call): FoundTemplate {
  const template = templatesOf(world).find(({ id }) => String(id) === asText(input.id));
  if (!template) throw new Refusal(404, "Шаблон не найден");
  return { city: null, template };
}

export const templateRoutes = [
  read("GET /api/tasks/templates", {
    who: isManagement,
    find: noCity,
    reply: (call) => ({ ok: true, templates: templatesOf(call.world).map(templateRow), ...leasesOf(call) }),
  }),
  write("POST /api/tasks/templates", {
    who: isManagement,
    find: noCity,
    apply(call): TaskTemplateReply & { id: number } {
      const template = { ...readFields(call.input, ASSIGNMENT), id: Number(newId(call.world)) };
      templatesOf(call.world).unshift(template);
      trail.created(call, template, { action: "task.template.create" });
      return { ok: true, id: template.id, template: templateRow(template) };
    },
    offline: {
      name: "task.template.create",
      entityKey: () => /^template:new/,
      baseline: null,
      conflictCode: "TASK_CONFLICT",
      created: ({ id }) => baselineOf({ id: Number(id) }),
    },
  }),
  write("DELETE /api/tasks/templates/:id", {
    who: isManagement,
    find: namedTemplate,
    apply(call, { template }) {
      removeWhere(templatesOf(call.world), (known) => known === template);
      trail.removed(call, template, { action: "task.template.delete" });
      return { ok: true };
    },
    offline: {
      name: "task.template.delete",
      entityKey: ({ template }) => String(template.id),
      baseline: ({ template }) => baselineOf(template),
      conflictCode: "TASK_CONFLICT",
    },
  }),
];
