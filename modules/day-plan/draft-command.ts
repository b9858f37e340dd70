// From what was typed to the command that saves it.
import type { DayPlan, DayPlanPayloads, DayPlanRosterRow, DayPlanRowChanges } from "../../contracts/day-plan";
import { parseTimeInput } from "../../lib/domain/typed-time";
import { componentValues } from "./city-form";
import { commandBody } from "./send";
import {
  type DayPlanDraft,
  type DayPlanEditorState,
  type DayPlanPending,
  isAddition,
  pdCountValue,
  rowOf,
} from "./state";
import { cityRevision, personLabel, plannedMoney } from "./values";

/**
 * Turns the texts of one draft into the body of one server command, checking them on the way.
 * `snapshotCommand` copies the draft, narrows the copy to what may go now and passes it to
 * `bodyOf`, which picks the command by the draft's key: the city, the summary, an addition or an
 * existing row. Text that can't be sent throws an `InvalidField` naming its input, and a missing
 * row throws `RowGone`, so no command comes out of a faulty draft.
 */
export class InvalidField extends Error {
  readonly inputName: string;

  constructor(message: string, inputName: string) {
    super(message);
    this.inputName = inputName;
  }
}

/** Somebody else has removed the row that a draft belongs to. */
export class RowGone extends Error {}

/** What one field of a row changes. Throws an `InvalidField`. */
export function rowChange(row: DayPlanRosterRow, field: string, text: string): DayPlanRowChanges {
  const label = personLabel(row);
  switch (field) {
    case "minimumTarget": {
      const minimumTargetMinor = plannedMoney(text);
      // Compared with null, because a plan of 0 is a valid sum.
      if (minimumTargetMinor === null) throw new InvalidField(`${label}: проверьте сумму плана`, field);
      return { minimumTargetMinor };
    }
    case "plannedStartLocal":
    case "plannedEndLocal": {
      const time = parseTimeInput(text);
      if (time === null) throw new InvalidField(`${label}: время в формате 14, 1430 или 14:30`, field);
      return { [field]: time };
    }
    case "note":
    case "riskReason": {
      const limit = field === "note" ? 1000 : 500;
      // The length is taken before trimming, so a note of 995 characters followed by ten spaces is
      // refused.
      if (text.length > limit) throw new InvalidField(`${label}: не более ${limit} символов`, field);
      return { [field]: text.trim() };
    }
    case "locationName":
      if (text.length > 120) throw new InvalidField(`${label}: название точки не длиннее 120 символов`, field);
      return { locationName: text.trim() };
    case "riskLevel":
    case "mentorEmployeeId":
    case "employeeId":
      return { [field]: text.trim() };
    default:
      // Fields without a case add nothing to the command. `employeeName` is one: it travels in an
      // addition's draft, but the payload names the person by `employeeId`.
      return {};
  }
}

const OUTCOMES = ["no_show", "cancelled", ""] as const;

function rowPatch(row: DayPlanRosterRow, draft: DayPlanDraft): DayPlanPayloads["patch_row"] {
  const changes: DayPlanRowChanges = {};
  for (const [field, text] of Object.entries(draft.values)) Object.assign(changes, rowChange(row, field, text));
  // A revision of 0 has to get through, hence `??`: `adoptWithDrafts` sets it for a row that a
  // colleague added and nobody here has seen. Falling back to the row's current revision would
  // claim that it had been seen.
  return { rowId: row.id, expectedRowRevision: draft.rowRevision ?? row.revision, changes };
}

function cityComponents(
  state: DayPlanEditorState,
  plan: DayPlan,
  draft: DayPlanDraft,
): DayPlanPayloads["set_plan_components"] {
  const { team, pd } = componentValues(state);
  const [teamAmountMinor, pdAmountMinor] = [plannedMoney(team), plannedMoney(pd)];
  const pdCount = pdCountValue(state);
  // A count of 0 goes with an amount of 0. An unreadable amount is null and passes this test even
  // with a count of 0; the next check catches it and names the amount as the field at fault.
  if (pdCount === null || (pdCount === 0 && pdAmountMinor))
    throw new InvalidField("Укажите число ПД: для ненулевого плана нужен хотя бы один человек", "pdCount");
  if (teamAmountMinor === null || pdAmountMinor === null) {
    const field = teamAmountMinor === null ? "teamPlan" : "pdPlan";
    throw new InvalidField("Укажите неотрицательные суммы плана команды и ПД", field);
  }
  const expectedBusinessDayRevision = draft.businessDayRevision ?? cityRevision(plan);
  return { teamAmountMinor, pdAmountMinor, pdCount, expectedBusinessDayRevision };
}

/** What the command that adds somebody takes along. The rest of what was typed follows once they have their row. */
const FIELDS_OF_ADDITION = [
  "employeeId",
  "employeeName",
  "minimumTarget",
  "plannedStartLocal",
  "plannedEndLocal",
  "locationName",
];

function newRow(row: DayPlanRosterRow, { values }: DayPlanDraft): DayPlanPayloads["upsert_row"] {
  const changes: DayPlanRowChanges = {};
  for (const [field, text] of Object.entries(values)) Object.assign(changes, rowChange(row, field, text));
  // The defaults come first, so that whatever was typed, an `employeeId` included, overrides them.
  return {
    employeeId: row.person.employeeId,
    roleKind: "employee",
    commitmentState: "pending",
    minimumTargetMinor: 0,
    plannedStartLocal: "",
    plannedEndLocal: "",
    locationName: "",
    ...changes,
  };
}

function bodyOf(state: DayPlanEditorState, plan: DayPlan, id: string, draft: DayPlanDraft): DayPlanPending["body"] {
  if (id === "city") return commandBody(state, "set_plan_components", cityComponents(state, plan, draft));
  if (id === "summary") {
    const summaryNote = (draft.values.summaryNote ?? "").trim();
    if (summaryNote.length > 2000) throw new InvalidField("Комментарий плана — не более 2000 символов", "summaryNote");
    return commandBody(state, "set_header", { summaryNote });
  }
  const row = rowOf(state, id);
  if (!row) throw new RowGone("Строка больше не существует на сервере. Обновите план.");
  if (isAddition(id)) return commandBody(state, "upsert_row", newRow(row, draft));
  const outcome = OUTCOMES.find((each) => each === draft.values.outcome);
  // A draft whose outcome is absent or not in the list is sent as an ordinary change of the row.
  if (outcome === undefined) return commandBody(state, "patch_row", rowPatch(row, draft));
  return commandBody(state, "set_outcome", {
    rowId: id,
    expectedRowRevision: draft.rowRevision ?? row.revision,
    outcome,
  });
}

/** The command stands on the plan of the draft's birth, not on whatever has been read since. */
export function snapshotCommand(
  state: DayPlanEditorState,
  plan: DayPlan,
  id: string,
  live: DayPlanDraft,
): DayPlanPending {
  // A copy, because typing goes on in the live draft while the command is under way. `dropSent`
  // later compares the two and removes only the texts that are still as they were sent.
  const draft = structuredClone(live);
  // Given a note and the outcome "no_show", the copy keeps just the note and becomes `patch_row`.
  // Once that is confirmed, the live draft holds the outcome alone, and its next snapshot becomes
  // `set_outcome`.
  const { outcome, ...typed } = draft.values;
  // Why somebody did not come has often just been typed as a comment, and goes first.
  if (Object.keys(typed).length) draft.values = typed;
  // A note typed for somebody being added stays out of this command but remains in the live draft,
  // from which `moveToRow` carries it over to the new row.
  if (isAddition(id))
    draft.values = Object.fromEntries(Object.entries(typed).filter(([field]) => FIELDS_OF_ADDITION.includes(field)));
  const { offlineCurrent, offlineActor } = draft;
  return { id, draft, body: bodyOf(state, plan, id, draft), offlineCurrent, offlineActor };
}
