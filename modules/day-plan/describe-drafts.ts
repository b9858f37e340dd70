// What waits on the device of a plan whose editor is closed, in a person's words.
import type { KeptDraft } from "../../lib/net/kept-drafts";
import { type DayPlanDraft, type DayPlanEditorState, isAddition, rowOf } from "./state";
import { dateText, personLabel } from "./values";

export const FIELD_WORDS: Readonly<Record<string, string>> = {
  plannedStartLocal: "начало",
  plannedEndLocal: "окончание",
  locationName: "точка",
  minimumTarget: "план",
  note: "комментарий",
  riskReason: "риск",
  teamPlan: "план команды",
  pdPlan: "план ПД",
  pdCount: "количество ПД",
  cityPlan: "план города",
  summaryNote: "комментарий",
};

/** By the key of a draft, or the name of a command that has none. */
const SUBJECTS: Readonly<Record<string, string>> = {
  city: "План города",
  summary: "План дня",
  approval: "Одобрение плана",
  replacement: "Замена сотрудника",
};

/**
 * Fixed keys have their own words; any other id is looked up as a roster row, and personLabel gets
 * whatever was found, even nothing.
 */
export function subjectOf(state: DayPlanEditorState, id: string): string {
  return SUBJECTS[id] ?? personLabel(rowOf(state, id));
}

const OUTCOMES: Readonly<Record<string, string>> = { no_show: "не вышел", cancelled: "отменён", "": "вернуть в план" };

function typedText({ plan }: DayPlanEditorState, id: string, { values }: DayPlanDraft): string {
  // A mentor id that is not among the plan's options yields no name and is left out, so a raw id
  // is not shown.
  const mentor = plan?.mentorOptions.find(({ employeeId }) => employeeId === values.mentorEmployeeId)?.name;
  // The order is that of FIELD_WORDS, not of typing. A cleared field still counts as typed: an
  // empty minimumTarget reads as «план —», while an absent one is skipped.
  const spoken = Object.entries(FIELD_WORDS).filter(([field]) => values[field] !== undefined);
  const texts = spoken.map(([field, word]) => `${word} ${values[field]?.trim() || "—"}`);
  if (mentor) texts.push(`наставник ${mentor}`);
  if (values.outcome !== undefined) texts.push(OUTCOMES[values.outcome] ?? "");
  // A fresh addition holds just the person's id and name, which have no words above, so it needs a
  // text of its own.
  return texts.join(", ") || (isAddition(id) ? "добавить в состав" : "");
}

/** Without what its own command has taken along, which is in the outbox. */
export function describeDrafts(state: DayPlanEditorState, open: () => unknown): KeptDraft[] {
  const { options, errors, conflict, failure } = state;
  const command = state.pending ?? state.refused;
  // A draft counts as sent only while each of its values equals the one the command took. If the
  // command took "400" and the field now says "500", the draft is waiting again; so is one with a
  // field typed later, which the command lacks.
  const isSent = (id: string, { values }: DayPlanDraft) =>
    command?.id === id && Object.entries(values).every(([field, text]) => command.draft?.values[field] === text);
  const waiting = [...state.drafts].filter(([id, draft]) => !isSent(id, draft));
  // A draft's own error comes first. The general failure is added only in a conflict or when there
  // is no command, since otherwise it may belong to the command and not to this draft.
  return waiting.map(([id, draft]) => ({
    key: `${options.city} ${options.date} ${id}`,
    title: `План дня · ${options.cityTitle} · ${dateText(options.date)}`,
    details: [subjectOf(state, id), typedText(state, id, draft)].filter(Boolean).join(": "),
    trouble: errors.get(id)?.message ?? (conflict || !command ? failure?.message : undefined),
    open,
  }));
}
