// Saved conditions of a duel, without people. Each account has its own and sees no others.
import type { ArenaSavedReply, DuelTemplate, DuelTemplatesReply } from "../../contracts/arena-league";
import { cityDateIso, dottedDate } from "../../lib/domain/dates";
import { asRecord, asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readChoice, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { newId, worldRecords } from "../ground/records";
import { isApprover, isManagement, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { readCityConditions, readConditions } from "./conditions";

/**
 * Checked only when a template is created: with 29 saved the next one is accepted, with 30 it is
 * refused. Edits are possible at the limit.
 */
const MOST_TEMPLATES = 30;

/**
 * The stored form keeps a plain revision, from which templateView builds the _offlineCurrent of
 * the contract.
 */
interface Template extends Omit<DuelTemplate, "_offlineCurrent"> {
  ownerId: number;
  revision: number;
}

/**
 * One list per world holds the templates of every account, so reads for a caller must go through
 * ownTemplates.
 */
const templatesOf = worldRecords("arena.templates", (): Template[] => []);

const trail = auditTrail<Template>({
  entity: "duel_template",
  right: isApprover,
  // The stake is taken out of the conditions and recorded in minor units instead, so 500 is
  // written as 50000.
  describe: ({ id, kind, title, conditions: { stakeAmount, ...terms } }) => ({
    id,
    city: null,
    fields: { kind, title, ...terms, stakeMinor: stakeAmount * 100 },
    target: { route: "duels", recordLabel: title },
  }),
});

/**
 * The filter returns a new array holding the stored objects themselves. Changing a template
 * through it works, but adding or removing one must be done on templatesOf.
 */
function ownTemplates({ world, account }: Call): Template[] {
  return templatesOf(world).filter(({ ownerId }) => ownerId === account.id);
}

/**
 * Another account's template gives the same 404 as an id that does not exist.
 */
function findTemplate(call: Call): { city: null; template: Template } {
  const template = ownTemplates(call).find(({ id }) => id === asText(call.input.id));
  if (!template) throw new Refusal(404, "Шаблон не найден");
  return { city: null, template };
}

function listBaseline(call: Call): DuelTemplatesReply["offlineCurrent"] {
  return { ownerUid: String(call.account.id), count: ownTemplates(call).length };
}

/**
 * Drops the owner from the reply and moves the revision into _offlineCurrent, in the same shape
 * that the entity below uses as its baseline.
 */
function templateView({ ownerId: _ownerId, revision, ...template }: Template): DuelTemplate {
  return { ...template, _offlineCurrent: { id: template.id, revision } };
}

function readTemplate({ world, account, input }: Call) {
  const kind = readChoice(input.kind ?? "photo", "Вид зарубы", ["photo", "city"]);
  const title = readText(asText(input.title).trim(), "Название", 80);
  if (!title) throw new Refusal(400, "Укажи название шаблона");
  const sent = asRecord(input.conditions);
  const format = readChoice(sent.format ?? "pair", "Формат", ["pair", "group"]);
  // The format is spread in last, so the value checked here wins over any format among the
  // conditions read.
  const conditions = { ...(kind === "city" ? readCityConditions(sent) : readConditions(sent)), format };
  // A template belongs to no city, so its date follows the time zone of the first city the account
  // can see.
  const today = cityDateIso(visibleCities(world, account)[0]?.timezone, new Date(world.now()));
  return { kind, title, conditions, updatedAt: dottedDate(today) };
}

/**
 * With a template found, its fields are overwritten in place: id, owner and position in the list
 * stay, and the revision rises by one. Without one, a new template starts at revision 1.
 */
function saveTemplate(call: Call, { template }: { template?: Template }): ArenaSavedReply {
  const fields = readTemplate(call);
  if (template) {
    const revision = template.revision + 1;
    trail.changed(call, template, { action: "duel_template.update" }, () =>
      Object.assign(template, fields, { revision }),
    );
    return { ok: true, id: template.id };
  }
  if (ownTemplates(call).length >= MOST_TEMPLATES) throw new Refusal(409, "Шаблонов слишком много. Убери ненужные");
  const made = { ...fields, id: newId(call.world), ownerId: call.account.id, revision: 1 };
  templatesOf(call.world).push(made);
  trail.created(call, made, { action: "duel_template.create" });
  return { ok: true, id: made.id };
}

/**
 * A template that does not exist yet has no id to key on, so its creation is keyed on the
 * account's whole list.
 */
const entity: Entity<{ city: null; template?: Template }> = {
  entityKey: ({ template }, { account }) =>
    template ? `arena-template:${template.id}` : `arena-templates:${account.id}`,
  baseline: ({ template }) => template && templateView(template)._offlineCurrent,
  conflictCode: "ARENA_TEMPLATE_CONFLICT",
};

export const templateRoutes = [
  read("GET /api/work-day/duels/templates", {
    who: isManagement,
    find: noCity,
    // Templates are appended when made, so reversing shows the newest first. The map has already
    // built a new array, which leaves the stored order alone.
    reply: (call): DuelTemplatesReply => ({
      ok: true,
      items: ownTemplates(call).map(templateView).reverse(),
      offlineCurrent: listBaseline(call),
      offlineOperations: leaseOf(call, "personal"),
    }),
  }),
  write("POST /api/work-day/duels/templates", {
    who: isManagement,
    // A filled id means an edit and must match one of the caller's own templates; an empty or
    // absent id means a new one.
    find: (call: Call): { city: null; template?: Template } => (call.input.id ? findTemplate(call) : noCity()),
    offline: [
      { ...entity, name: "arena.template.save", when: ({ id }) => Boolean(id) },
      { ...entity, name: "arena.template.save", baseline: null, created: (_reply, call) => listBaseline(call) },
    ],
    apply: saveTemplate,
  }),
  write<ReturnType<typeof findTemplate>, ArenaSavedReply>("POST /api/work-day/duels/templates/:id/archive", {
    who: isManagement,
    find: findTemplate,
    offline: { ...entity, name: "arena.template.archive" },
    apply(call, { template }) {
      // The splice has to act on the stored array. The template comes from findTemplate as the
      // stored object, so indexOf finds it by identity.
      const templates = templatesOf(call.world);
      templates.splice(templates.indexOf(template), 1);
      trail.removed(call, template, { action: "duel_template.archive" });
      return { ok: true, id: template.id };
    },
  }),
];
