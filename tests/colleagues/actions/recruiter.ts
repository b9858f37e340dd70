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

async function bookInterview(me: Person): Promise<void> {
  await me.goTo("leads");
  const { row, id } = await me.any("[data-lead-action=convert]", "data-lead-id");
  await me.press(row);
  const time = `1${me.pick([1, 3, 5, 7])}:${me.pick([10, 20, 40])}`;
  await me.type("#interviewDialog [name=time]", time.replace(":", ""));
  me.means(() => ({ [`interview of lead ${id} at ${time}`]: 1 }));
  await me.press("#interviewDialog [type=submit]");
}

export const RECRUITER: Record<string, Action> = {
  "enters a lead": enterLead,
  "books an interview": bookInterview,
};
