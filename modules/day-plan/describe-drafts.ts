// What waits on the device of a plan whose editor is closed, in a person's words.
import type { KeptDraft } from "../../lib/net/kept-drafts";
import { type DayPlanDraft, type DayPlanEditorState, isAddition, rowOf } from "./state";
import { dateText, personLabel } from "./values";

const FIELD_WORDS: Readonly<Record<string, string>> = {
  minimumTarget: "план",
  plannedStartLocal: "начало",
  plannedEndLocal: "окончание",
  locationName: "точка",
  note: "комментарий",
  teamPlan: "план команды",
  pdPlan: "план ПД",
  pdCount: "количество ПД",
  cityPlan: "план города",
  summaryNote: "комментарий",
};
/** Ids and codes: the row that is named beside them shows them in words. */
const UNSPOKEN = ["employeeId", "employeeName", "mentorEmployeeId", "riskLevel", "outcome"];

function subjectOf(state: DayPlanEditorState, id: string, { values }: DayPlanDraft): string {
  if (isAddition(id)) return `Добавить в состав: ${values.employeeName || "сотрудник"}`;
  if (id === "city") return "План города";
  return id === "summary" ? "План дня" : personLabel(rowOf(state, id));
}

function typedText({ values }: DayPlanDraft): string {
  const spoken = Object.entries(values).filter(([field]) => !UNSPOKEN.includes(field));
  return spoken.map(([field, text]) => `${FIELD_WORDS[field] ?? field} ${text.trim() || "—"}`).join(", ");
}

/** Without what its own command has taken along, which is in the outbox. */
export function describeDrafts(state: DayPlanEditorState, open: () => unknown): KeptDraft[] {
  const { options, errors, conflict, failure } = state;
  const command = state.pending ?? state.refused;
  const isSent = (id: string, { values }: DayPlanDraft) =>
    command?.id === id && Object.entries(values).every(([field, text]) => command.draft?.values[field] === text);
  const waiting = [...state.drafts].filter(([id, draft]) => !isSent(id, draft));
  return waiting.map(([id, draft]) => ({
    key: `${options.city} ${options.date} ${id}`,
    title: `План дня · ${options.cityTitle} · ${dateText(options.date)}`,
    details: [subjectOf(state, id, draft), typedText(draft)].filter(Boolean).join(": "),
    trouble: errors.get(id)?.message ?? (conflict || !command ? failure?.message : undefined),
    open,
  }));
}
