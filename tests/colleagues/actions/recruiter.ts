import type { World } from "../../../server/ground/world";
import { bookingFacts, leadFact, meetingFact } from "../facts-people";
import type { Person } from "../person";
import type { Action } from "./hands";

async function enterLead(me: Person): Promise<void> {
  await me.goTo("leads");
  await me.press("#addLeadButton");
  const name = me.name();
  await me.type("#leadForm [name=name]", name);
  await me.press('#leadForm button:has-text("Avito")');
  me.means(() => ({ [`lead ${name}`]: 1 }));
  await me.press("#leadForm [type=submit]");
}

const timeOfDay = (me: Person) => `1${me.pick([1, 3, 5, 7])}:${me.pick([10, 20, 40])}`;

async function bookInterview(me: Person): Promise<void> {
  await me.goTo("leads");
  const { row, id } = await me.any("[data-lead-action=convert]", "data-lead-id");
  await me.press(row);
  const time = timeOfDay(me);
  await me.type("#interviewDialog [name=time]", time.replace(":", ""));
  me.means(() => bookingFacts(id, time));
  await me.press("#interviewDialog [type=submit]");
}

/** The row whose buttons are wanted. */
async function openLead(me: Person): Promise<string> {
  await me.goTo("leads");
  const { row, id } = await me.any("[data-lb-toggle]", "data-lb-toggle");
  if ((await me.seen(row).getAttribute("aria-expanded")) !== "true") await me.press(row);
  return id;
}

export async function noteCall(me: Person): Promise<void> {
  const id = await openLead(me);
  const outcome = me.pick(["callback", "no_answer", "refused"]);
  const button = `[data-lead-status=${outcome}][data-lead-id="${id}"]`;
  // They may have been called with this outcome before.
  await me.seen(button).waitFor({ timeout: 3000 });
  me.means(() => leadFact(id, "status", outcome));
  await me.press(button);
  if (outcome === "callback") await me.press("#callbackAtDialog [type=submit]");
}

async function commentOnLead(me: Person): Promise<void> {
  const id = await openLead(me);
  await me.press(`[data-lead-action=edit][data-lead-id="${id}"]`);
  const comment = `Спросить: ${me.name()}`;
  await me.retype("#leadForm [name=comment]", comment);
  me.means(() => leadFact(id, "comment", comment));
  await me.press("#leadForm [type=submit]");
}

async function moveInterview(me: Person, world: World): Promise<void> {
  await me.goTo("interviews");
  const { row, id } = await me.any("[data-ivb-toggle]", "data-ivb-toggle");
  if ((await me.seen(row).getAttribute("aria-expanded")) !== "true") await me.press(row);
  const move = `[data-interview-action=workflow-reschedule][data-interview-id="${id}"]`;
  await me.seen(`.iv-actions[data-interview-id="${id}"]`).waitFor();
  if (!(await me.seen(move).isVisible())) await me.press(`.iv-actions[data-interview-id="${id}"] .iv-more summary`);
  await me.press(move);
  const time = timeOfDay(me);
  await me.retype("#interviewEditForm [name=time]", time.replace(":", ""));
  await me.type("#interviewEditForm [name=correctionReason]", "Попросили позже");
  me.means(() => meetingFact(world, id, time));
  await me.press("#interviewEditForm [type=submit]");
}

export const RECRUITER: Record<string, Action> = {
  "enters a lead": enterLead,
  "books an interview": bookInterview,
  "notes a call on a lead": noteCall,
  "comments on a lead": commentOnLead,
  "moves an interview": moveInterview,
};
