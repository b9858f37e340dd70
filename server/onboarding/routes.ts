/*
 * Serves the onboarding checklist of an employee and the template of steps behind it.
 * Administrators and network observers may read, only administrators may write. Writes find their
 * record, check the sent texts against the present ones with demandUnmoved, and then change the
 * shared lists of steps and progress, leaving an entry in one of two audit trails. Progress refers
 * to steps by id, which is why deleting a step has to clear both lists.
 */
import type { OnboardingTemplateStep } from "../../contracts/onboarding";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { demandUnmoved, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { newId, removeWhere } from "../ground/records";
import { isAdministrator, isNetworkObserver, noCity, type Right } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";
import { type Card, namedCard } from "../team/cards";
import { checklistOf, type Progress, progressAt, progressOf, templateOf } from "./records";

const readsOnboarding: Right = (account) => isAdministrator(account) || isNetworkObserver(account);

const stepTrail = auditTrail<OnboardingTemplateStep>({
  entity: "onboarding_template",
  right: readsOnboarding,
  describe: ({ id, ...fields }) => ({ id, city: null, fields, target: { route: "team", recordLabel: fields.step } }),
});

/**
 * Progress has no id of its own; employee and step together name it, for the audit entry and for
 * looking up its last change alike.
 */
const progressId = ({ employeeId, stepId }: Progress) => `${employeeId}:${stepId}`;

const progressTrail = auditTrail<Card & { own: Progress }>({
  entity: "onboarding",
  right: readsOnboarding,
  // The audit gets done as yes or no, without the time at which the step was ticked.
  describe: ({ city, employee, own }) => ({
    id: progressId(own),
    city,
    fields: { done: own.doneAt !== undefined, note: own.note },
    target: { route: "team", employeeId: employee.id, employeeName: employee.fullName },
  }),
});

/**
 * Finds archived steps too, so they can be brought back and their progress can still be edited.
 */
function stepById(world: World, id: unknown): OnboardingTemplateStep {
  const step = templateOf(world).find((known) => known.id === asText(id));
  if (!step) throw new Refusal(404, "Шаг не найден");
  return step;
}

/**
 * Trims before the check, so a name of spaces alone is refused.
 */
function readName(value: unknown): string {
  const name = readText(value, "Шаг").trim();
  if (!name) throw new Refusal(400, "Укажи название шага");
  return name;
}

const editing = { who: isAdministrator, find: noCity };

export const routes = [
  read("GET /api/employees/:id/onboarding", {
    who: readsOnboarding,
    find: namedCard,
    reply: ({ world }, { employee }) => ({ ok: true, ...checklistOf(world, employee.id) }),
  }),
  write("POST /api/employees/:id/onboarding", {
    who: isAdministrator,
    find: namedCard,
    apply(call, card) {
      const { world, input } = call;
      const [employeeId, stepId] = [card.employee.id, stepById(world, input.step_id).id];
      const known = progressAt(world, employeeId, stepId);
      // A first touch makes a fresh record that is not in the list yet. It is pushed only inside
      // the change below, so a refused request leaves no empty progress behind, which would keep
      // an archived step on the checklist.
      const own: Progress = known ?? { employeeId, stepId, note: "" };
      const note = input.note === undefined ? own.note : readText(input.note, "Заметка", 500);
      const present = { note: own.note };
      // Only the note is handed over for comparison; done is not. This has to run before the
      // change, while own still holds the old note.
      demandUnmoved(input, present, { note }, present, progressTrail.lastChange(call, progressId(own)));
      progressTrail.changed(call, { ...card, own }, { action: "onboarding.update" }, () => {
        if (!known) progressOf(world).push(own);
        own.note = note;
        // Ticking a done step again keeps its first time. Unticking clears the time, so the next
        // tick gets a new one. Without a boolean the state stays as it is.
        if (typeof input.done === "boolean") own.doneAt = input.done ? (own.doneAt ?? world.now()) : undefined;
      });
      return { ok: true, ...checklistOf(world, employeeId) };
    },
  }),
  read("GET /api/onboarding/template", {
    who: readsOnboarding,
    find: noCity,
    // Archived steps are left out unless the request asks for all.
    reply: ({ world, input }) => ({ ok: true, steps: templateOf(world).filter(({ active }) => active || input.all) }),
  }),
  write("POST /api/onboarding/template", {
    ...editing,
    apply(call) {
      const step = { step: readName(call.input.step), id: newId(call.world), active: true };
      templateOf(call.world).push(step);
      stepTrail.created(call, step, { action: "onboarding_step.create" });
      return { ok: true, id: step.id };
    },
  }),
  write("PATCH /api/onboarding/template/:id", {
    ...editing,
    apply(call) {
      const { id, step: name, active } = call.input;
      const step = stepById(call.world, id);
      // Only the name is compared with what the sender saw; a request that just archives or
      // restores a step skips the check.
      const present = { step: step.step };
      if (name !== undefined)
        demandUnmoved(call.input, present, { step: readName(name) }, present, stepTrail.lastChange(call, step.id));
      // Fields that were not sent are absent here, not undefined, so Object.assign leaves them
      // alone. Sending only active as false archives the step and keeps its name and everybody's
      // progress.
      const next = {
        ...(name !== undefined && { step: readName(name) }),
        ...(typeof active === "boolean" && { active }),
      };
      stepTrail.changed(call, step, { action: "onboarding_step.update" }, () => Object.assign(step, next));
      return { ok: true };
    },
  }),
  write("DELETE /api/onboarding/template/:id", {
    ...editing,
    apply(call) {
      const step = stepById(call.world, call.input.id);
      const present = { step: step.step };
      // Runs before either list is touched, so a refusal deletes nothing.
      demandUnmoved(call.input, present, {}, present, stepTrail.lastChange(call, step.id));
      removeWhere(templateOf(call.world), (known) => known === step);
      // Checklists are built from the template, so progress left behind would never be shown
      // again. To keep it, a step is archived instead.
      removeWhere(progressOf(call.world), ({ stepId }) => stepId === step.id);
      // The step is out of the list by now, but the reference still holds its fields for the audit
      // entry.
      stepTrail.removed(call, step, { action: "onboarding_step.delete" });
      return { ok: true };
    },
  }),
];
