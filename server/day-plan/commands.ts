// The one way in which a plan changes: a named command on a known revision, which raises it and leaves an audit event.
import type { DayPlanCommandName, DayPlanCommandReply } from "../../contracts/day-plan";
import { asRecord, asRecords, asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { intentUnder, keepReply, knownReply } from "../ground/idempotency";
import { demand, isManagement } from "../ground/rights";
import { cardOfPerson } from "../ground/world";
import { demandOpen } from "../workday/days";
import { contentHash, withdrawOutdatedApproval } from "./approval";
import { demandPlanUnchanged, demandRowUnchanged, demandTargetUnchanged, revisionConflict } from "./guards";
import { mayApprovePlan } from "./powers";
import { cityTargetMinor, nameOfRow, type Plan, type PlannedDay } from "./records";
import { planRecord } from "./reply";
import { deleteRow, patchRow, previewReplacement, replaceRow, setOutcome, upsertRow } from "./row-commands";
import { offersFor, takeOffers } from "./sources";
import { setCityPlan, setFirstDayPlan, setPlanComponents, setTarget } from "./target-commands";

/**
 * A command works in two stages. `read` checks the payload and throws if it is wrong; the function
 * that it answers makes the change later, inside `record`. A refused command has therefore not
 * touched the plan.
 */
interface Command {
  /** What it must have seen unchanged, beside the plan as a whole. */
  standsOn?: "row" | "target";
  /** Refuses, or answers the change. */
  read(planned: PlannedDay, payload: Body, call: Call): () => unknown;
}

/**
 * `applyCommand` handles these two itself. They have no entry in `COMMANDS`, and `guardCommand`
 * lets them through without comparing revisions.
 */
const ONLINE_ONLY = ["prepare_workflow", "preview_replacement"] as const;

/**
 * The plan's name in the audit trail, such as "severogorsk:2026-07-15". Writing and looking up
 * must build it alike, or `lastChange` finds nothing.
 */
const planId = ({ city, plan }: PlannedDay) => `${city.code}:${plan.date}`;

const planTrail = auditTrail<PlannedDay>({
  entity: "day_plan",
  right: isManagement,
  // These fields are also read back: `guardCommand` picks `roster`, `planMinor` and `firstDay` out
  // of them to find who last changed a row or the target. Rename one here and it has to be renamed
  // there.
  describe: ({ city, plan, day }) => ({
    id: planId({ city, plan, day }),
    city,
    fields: {
      revision: plan.revision,
      summaryNote: plan.summaryNote,
      planMinor: cityTargetMinor(day),
      firstDay: plan.firstDay ?? null,
      approved: plan.approval?.contentSha256 !== undefined,
      roster: plan.rows.map(({ source, ...row }) => ({
        ...row,
        name: nameOfRow(city, row),
        mentor: cardOfPerson(city, row.mentorId)?.fullName ?? "",
      })),
    },
    target: { route: "today", businessDate: plan.date, businessDayId: day.id },
    detail: { currency: city.currencyCode, date: plan.date },
  }),
});

function setHeader({ plan }: PlannedDay, payload: Body) {
  const summaryNote = readText(payload.summaryNote, "Комментарий", 2000).trim();
  return () => Object.assign(plan, { summaryNote });
}

function setApproval(planned: PlannedDay, { approved, contentSha256 }: Body, { world, account }: Call) {
  if (typeof approved !== "boolean") throw new Refusal(400, "Укажите, одобрен ли план");
  const present = contentHash(planned);
  // The editor sends the hash of what it showed, so nobody approves a sum or a roster that has
  // changed since.
  if (contentSha256 !== present) throw revisionConflict("Сумма или состав изменились. Проверьте план ещё раз.");
  // Withdrawing stores undefined and not an approval without a hash, so `approvalOf` then reports
  // "pending" or "unrecorded" and not "changed".
  const approval = approved ? { contentSha256: present, byUid: account.id, at: world.now() } : undefined;
  return () => Object.assign(planned.plan, { approval });
}

function publish({ city, plan }: PlannedDay) {
  // Runs before `record` raises the revision: publishing a plan at revision 7 files 7, and the
  // plan itself moves on to 8.
  return () => Object.assign(plan, { published: { revision: plan.revision, at: city.world.now() } });
}

function returnToDraft({ plan }: PlannedDay) {
  return () => Object.assign(plan, { published: undefined });
}

/**
 * The type demands an entry for each command name except the two above. `standsOn` adds a narrower
 * check to the one on the whole plan.
 */
const COMMANDS: Record<Exclude<DayPlanCommandName, (typeof ONLINE_ONLY)[number]>, Command> = {
  set_header: { read: setHeader },
  set_plan_components: { read: setPlanComponents, standsOn: "target" },
  set_city_plan: { read: setCityPlan, standsOn: "target" },
  set_pd_plan: { read: setFirstDayPlan, standsOn: "target" },
  upsert_row: { read: upsertRow },
  patch_row: { read: patchRow, standsOn: "row" },
  delete_row: { read: deleteRow, standsOn: "row" },
  replace_row: { read: replaceRow, standsOn: "row" },
  set_outcome: { read: setOutcome, standsOn: "row" },
  set_regional_approval: { read: setApproval },
  publish: { read: publish },
  return_to_draft: { read: returnToDraft },
};

export function isOnlineOnly({ command }: Body): boolean {
  return ONLINE_ONLY.some((name) => name === command);
}

function commandOf({ input }: Call): Command {
  // Searched among the table's own entries and not indexed by the input, so a name like
  // "constructor" finds no inherited property and is refused.
  const [, command] = Object.entries(COMMANDS).find(([name]) => name === input.command) ?? [];
  if (!command) throw new Refusal(400, "Неизвестная команда плана");
  return command;
}

/** A plan's command has a key of its own, whichever way it travels. */
function intentOfCommand(call: RequestCall, { city, plan }: PlannedDay) {
  // City, date, command and payload are tied to the key. Without a key there is no intent, so the
  // command is never taken for a repeat and no reply is kept for it.
  const { idempotencyKey, command, payload } = call.input;
  const key = readText(idempotencyKey, "Ключ операции", 500);
  return key ? intentUnder(`day plan ${key}`, call, [city.code, plan.date, command, payload]) : undefined;
}

function isRepeat(call: RequestCall, planned: PlannedDay): boolean {
  const intent = intentOfCommand(call, planned);
  return intent !== undefined && knownReply(call, intent) !== undefined;
}

export function guardCommand(call: RequestCall, planned: PlannedDay): void {
  // A repeat has to pass here: its first run already raised the revision that it names, so the
  // checks below could refuse a command that had in fact succeeded.
  if (isOnlineOnly(call.input) || isRepeat(call, planned)) return;
  const { standsOn } = commandOf(call);
  if (call.input.command === "set_regional_approval") {
    demand(
      mayApprovePlan(call.account, planned.city),
      "План одобряет регионал города, регдир или главный администратор",
    );
  }
  demandOpen(planned.day);
  // Answers a function, so the trail is searched only if a guard calls it. `partOf` narrows the
  // search to one row or to the target; without it any change of the plan counts.
  const lastChange = (partOf?: (fields: Body) => unknown) => () => planTrail.lastChange(call, planId(planned), partOf);
  const { rowId } = asRecord(call.input.payload);
  const rowIn = ({ roster }: Body) => asRecords(roster).find(({ id }) => id === rowId);
  // The narrower guards come before the one on the whole plan, so a clash over this row or the
  // target is met first.
  if (standsOn === "row") demandRowUnchanged(call, planned.plan, lastChange(rowIn));
  if (standsOn === "target")
    demandTargetUnchanged(
      call,
      planned,
      lastChange(({ planMinor, firstDay }) => [planMinor, firstDay]),
    );
  demandPlanUnchanged(call, planned.plan, lastChange());
}

/** A `change` that answers false has changed nothing. */
function record(call: Call, planned: PlannedDay, change: () => unknown): void {
  const reason = asText(asRecord(call.input.payload).reason);
  planTrail.changed(call, planned, { action: `day_plan.${asText(call.input.command)}`, reason }, () => {
    // Only an explicit false stops here; a change that answers undefined or an object still raises
    // the revision.
    if (change() === false) return;
    planned.plan.revision += 1;
    // Comes after the change, since the hash must be taken of the new content. An approval that
    // was just set carries that same hash and survives.
    withdrawOutdatedApproval(planned);
  });
}

interface Target {
  totalMinor: number;
  firstDay: Plan["firstDay"];
}

/** Sets the city's whole target, and the first days' part of it, as the editor's own command does. */
export function changeCityPlan(
  call: Call,
  planned: PlannedDay,
  { totalMinor, firstDay }: Target,
  reason: string,
): void {
  // This way does not pass through `guardCommand`, so the day is checked here.
  demandOpen(planned.day);
  const change = setTarget(call, planned, totalMinor, firstDay);
  // The caller's own input is replaced, because `record` takes the action's name and the reason
  // from it. The trail then reads "day_plan.set_city_plan", as if the editor had sent it.
  record({ ...call, input: { command: "set_city_plan", payload: { reason } } }, planned, change);
}

/**
 * Counts on `guardCommand` having run: for ordinary commands neither the open day nor the revision
 * is checked again here.
 */
export function applyCommand(call: RequestCall, planned: PlannedDay): DayPlanCommandReply {
  const { city, plan, day } = planned;
  const payload = asRecord(call.input.payload);
  // A function, so that the record is built when it is called, after the change, and shows the new
  // revision.
  const answer = () => ({ ok: true as const, ...planRecord(call, planned) });
  if (call.input.command === "preview_replacement") {
    demandOpen(day);
    return { ...answer(), preview: previewReplacement(planned, payload) };
  }
  if (call.input.command === "prepare_workflow") {
    // The day may have been closed since the editor read it, and its opening must not fail for that.
    if (!day.closedWith) record(call, planned, () => takeOffers(plan, offersFor(plan)));
    return answer();
  }
  // A repeat changes nothing and answers the plan as it stands now, which may already hold later
  // changes by others.
  if (isRepeat(call, planned)) return { ...answer(), idempotent: true };

  // `read` runs while the arguments are worked out, so its refusal comes before `record` begins.
  record(call, planned, commandOf(call).read(planned, payload, call));
  const intent = intentOfCommand(call, planned);
  // Kept only after the change went through, so a command that failed can be sent again under the
  // same key. The kept reply is empty because a repeat builds its answer from the plan.
  if (intent) keepReply(call, intent, { city, reply: {} });
  return answer();
}
