import type { HiringDraft, OutboxEntry } from "../../../contracts/outbox";
import { asText, isRecord } from "../../../lib/parse";
import { isProtocolKey } from "./bodies";
import { idsStartingWith, type OpenTransaction, openDatabase, transactOutbox } from "./database";
import { isReminderState, isWholeOrNull } from "./domain-rules";
import { accessFence, actingProfile, actingRef, offlineEpoch } from "./fence";
import { leasedIdentity, reminderLease } from "./identity-record";
import { actingHiringId, canWriteCity, canWriteReminders, canWriteShifts, reminderScope } from "./rights";
import { OFFLINE } from "./state";

/** What forms keep while somebody types. A draft is never sent and never expires; it only refills its form. */

type Fields = Record<string, unknown>;
type DraftContext = Pick<HiringDraft, "prefix" | "actorRef" | "city" | "kind" | "personalScope" | "epoch">;

const CITY_KINDS = ["leads", "interviews", "lead-edits", "interview-edits", "tasks", "summary-notes"];

const HIRING_DRAFT_FIELDS = `name phone telegram age comment chatUrl scheduledDate time status callback_at
  sourceCode recruiterEmployeeId campaignDetail sourceCampaign sourceDetail reason correctionReason firstExitAttendance
  smsEnabledOverride smsConsentConfirmed entityId expectedCurrent commandCapability title descr due_date due_time
  priority need_photo assignees checklist date note expectedNote remText remKind timeHm onceLocal testSignature
  answerJson step`.split(/\s+/);

const USUAL_LENGTH = 300;
const ANSWERS_LENGTH = 65_536;
const LENGTHS: Record<string, number> = {
  answerJson: ANSWERS_LENGTH,
  remText: 5000,
  descr: 6000,
  assignees: 6000,
  checklist: 6000,
  expectedCurrent: 6000,
  commandCapability: 6000,
  chatUrl: 2048,
  expectedNote: 2048,
  comment: 1200,
};

function draftValues(fields: Fields): Fields {
  // A cut list of answers would not parse, and all of them would be lost.
  if (asText(fields.answerJson).length > ANSWERS_LENGTH) {
    throw new Error("Ответов слишком много для локального черновика. Они остались в открытом тесте");
  }
  const values: Fields = {};
  for (const name of HIRING_DRAFT_FIELDS) {
    const value = fields[name];
    if (typeof value === "string") values[name] = value.slice(0, LENGTHS[name] ?? USUAL_LENGTH);
  }
  if (!Object.hasOwn(fields, "remKind")) return values;
  for (const name of ["weekday", "monthDay", "intervalMin", "tzOffsetMin", "count"]) {
    if (isWholeOrNull(fields[name])) values[name] = fields[name];
  }
  const { expectedCurrent } = fields;
  if (expectedCurrent === null || isReminderState(expectedCurrent)) {
    values.expectedCurrent = structuredClone(expectedCurrent);
  }
  return values;
}

function mayKeep(kind: string, city: string): boolean {
  if (kind === "reminders") return city === "" && canWriteReminders();
  if (kind === "academy-test") return canWriteShifts(actingProfile(), city);
  return CITY_KINDS.includes(kind) && canWriteCity(actingProfile(), city);
}

function draftContext(kind: string, city: string): DraftContext {
  if (OFFLINE.paused || !mayKeep(kind, city)) throw new Error("Нет доступа к черновику этого города");
  const actorRef = actingRef();
  const context = { prefix: `draft|${actorRef}|${city}|${kind}|`, actorRef, city, kind, epoch: offlineEpoch() };
  if (kind !== "reminders") return context;
  const personalScope = reminderScope();
  return { ...context, personalScope, prefix: `${context.prefix}${encodeURIComponent(personalScope)}|` };
}

function isCurrent({ actorRef, epoch, personalScope }: DraftContext): boolean {
  return accessFence(actorRef, epoch).holds() && (!personalScope || personalScope === reminderScope());
}

async function demandDraftAccess(context: DraftContext): Promise<void> {
  if (context.kind === "reminders") await reminderLease(context.personalScope);
  if (context.kind !== "academy-test") return;
  const { profile } = (await leasedIdentity(accessFence(context.actorRef, context.epoch))) ?? {};
  if (!canWriteShifts(profile, context.city) || actingHiringId(profile) !== actingHiringId()) {
    throw new Error("Для доступа к учебному черновику нужен вход с интернетом. Локальный доступ — 24 часа");
  }
}

/** By the draft's id, the fields that this page has last read or written there. */
const known = new Map<string, string>();

/** Newest first. */
export async function listDeviceDrafts(kind: string, city: string): Promise<HiringDraft[]> {
  const context = draftContext(kind, city);
  await demandDraftAccess(context);
  const rows = await transactOutbox(OFFLINE.SNAPSHOTS, "readonly", ({ store, read }) =>
    read<HiringDraft[]>(store(OFFLINE.SNAPSHOTS).getAll(idsStartingWith(context.prefix))),
  );
  if (!isCurrent(context)) return [];
  for (const { id, fields } of rows) known.set(id, JSON.stringify(fields));
  return rows
    .filter((row) => row.schema === 1 && row.actorRef === context.actorRef && row.city === city && row.kind === kind)
    .filter((row) => isRecord(row.fields) && Number.isFinite(row.savedAt) && isProtocolKey(row.clientKey))
    .sort((a, b) => b.savedAt - a.savedAt);
}

/** Without a key, the newest. The empty key names none. */
export async function readDeviceDraft(
  kind: string,
  city: string,
  clientKey?: string,
): Promise<HiringDraft | undefined> {
  return (await listDeviceDrafts(kind, city)).find((draft) => clientKey === undefined || draft.clientKey === clientKey);
}

export async function saveDeviceDraft(kind: string, city: string, fields: Fields, clientKey: string): Promise<void> {
  const context = draftContext(kind, city);
  const values = draftValues(fields);
  await openDatabase();
  await demandDraftAccess(context);
  function save({ store }: OpenTransaction): void {
    if (!isCurrent(context)) throw new Error("Аккаунт изменился — черновик не записан");
    if (!isProtocolKey(clientKey)) throw new Error("Не подтверждён ключ черновика");
    const id = context.prefix + clientKey;
    const draft: HiringDraft = { ...context, id, schema: 1, fields: values, clientKey, savedAt: Date.now() };
    store(OFFLINE.SNAPSHOTS).put(draft);
    known.set(id, JSON.stringify(values));
  }
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", save, "Черновик не сохранён на устройстве");
}

/** Only while the draft still holds these very fields: what another window has typed since then survives. */
export async function clearDeviceDraft(kind: string, city: string, clientKey: string, fields?: Fields): Promise<void> {
  const context = draftContext(kind, city);
  const submitted = fields && JSON.stringify(draftValues(fields));
  await openDatabase();
  await demandDraftAccess(context);
  async function clear({ store, read }: OpenTransaction): Promise<void> {
    const draft = await read<HiringDraft | undefined>(store(OFFLINE.SNAPSHOTS).get(context.prefix + clientKey));
    const isSubmitted = draft?.clientKey === clientKey && JSON.stringify(draft.fields) === submitted;
    if (isSubmitted && isCurrent(context)) store(OFFLINE.SNAPSHOTS).delete(draft.id);
  }
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", clear, "Черновик не очищен");
}

/**
 * What a write was typed into goes with its storing. Were it left to the form, a page that is reloaded in that moment would
 * bring it back, and enter the next one under the key of a record that is there already. What another window has typed on
 * stays.
 */
export async function dropSentDraft(
  { store, read }: OpenTransaction,
  { actorRef, body: { clientKey }, meta }: OutboxEntry,
): Promise<void> {
  // A command's stays until that is proven.
  if (!clientKey || meta.kind === "hiring-command") return;
  const drafts = await read<HiringDraft[]>(store(OFFLINE.SNAPSHOTS).getAll(idsStartingWith(`draft|${actorRef}|`)));
  for (const { id, clientKey: key, fields } of drafts)
    if (key === clientKey && known.get(id) === JSON.stringify(fields)) store(OFFLINE.SNAPSHOTS).delete(id);
}

/** A hiring command takes its form's draft along, unless that has moved on to another state of the card. */
export async function dropCommandDraft(
  { store, read }: OpenTransaction,
  { actorRef, body, meta }: OutboxEntry,
  ending: "confirmed" | "removed",
): Promise<void> {
  if (meta.kind !== "hiring-command") return;
  const id = `draft|${actorRef}|${body.city}|${meta.entity}-edits|${body.clientKey}`;
  const { fields } = (await read<HiringDraft | undefined>(store(OFFLINE.SNAPSHOTS).get(id))) ?? {};
  if (fields?.entityId !== asText(meta.entityId) || fields.expectedCurrent !== JSON.stringify(body.expectedCurrent))
    return;
  const isSameGrant = fields.commandCapability === JSON.stringify(meta.capability);
  if (ending === "confirmed" || isSameGrant) store(OFFLINE.SNAPSHOTS).delete(id);
}
