// The device's copy of what the server has not confirmed. It is written on every key.
import type { CityRecord } from "../../contracts/city";
import type { DayPlanOptions } from "../../contracts/day-plan";
import type { OutboxEntry } from "../../contracts/outbox";
import { PLAN_DRAFTS_PREFIX as PREFIX } from "../../lib/domain/plan-drafts";
import { durableKeys, readDurable, restoreDurable, wasRestored, writeDurable } from "../../lib/durable-storage";
import { asRecord, isRecord, parseJson } from "../../lib/parse";
import { readSession, removeSession } from "../../lib/storage";
import { currentActorKey, planOptions, scopeOf } from "./options";
import type { DayPlanDraft, DayPlanEditorState, DayPlanPending, DayPlanReplacement } from "./state";

function keyOf({ options }: DayPlanEditorState): string | undefined {
  return options.actorKey ? PREFIX + scopeOf(options) : undefined;
}

export const entityKeyOf = ({ city, date }: { city: string; date: string }) => `dayplan:${city}:${date}`;

/** The plan's commands in the outbox, whoever has made them. */
export async function entriesOf({ options }: DayPlanEditorState): Promise<OutboxEntry[]> {
  const entries = (await globalThis.TarkelPWA?.queuedEntries()) ?? [];
  return entries.filter(({ body }) => body.entityKey === entityKeyOf(options));
}

function isDraft(value: unknown): value is DayPlanDraft {
  const { values } = asRecord(value);
  return isRecord(values) && Object.values(values).every((text) => typeof text === "string");
}

function isPending(value: unknown): value is DayPlanPending {
  const { id, body } = asRecord(value);
  return typeof id === "string" && isRecord(asRecord(body).payload);
}

function isReplacement(value: unknown): value is DayPlanReplacement {
  return typeof asRecord(value).rowId === "string";
}

/** Brings back what a killed browser had not yet written to its local storage. */
export async function prepareStored(): Promise<void> {
  if (!wasRestored(PREFIX)) await restoreDurable(PREFIX);
}

/** The plans of which the device holds something that this person has typed and the server has not confirmed. */
export async function keptPlans(cities: readonly CityRecord[]): Promise<DayPlanOptions[]> {
  await prepareStored();
  const own = `${PREFIX}${currentActorKey()}|`;
  return durableKeys(own).map((key) => {
    const [city = "", date, surface, viewUid] = key.slice(own.length).split("|");
    const cityTitle = cities.find(({ code }) => code === city)?.title;
    return planOptions({ city, cityTitle, date, surface: surface as DayPlanOptions["surface"], viewUid });
  });
}

function partsOf(text: string | null) {
  const { drafts, pending, replacement } = asRecord(parseJson(text));
  return {
    drafts: Object.entries(asRecord(drafts)).filter((entry): entry is [string, DayPlanDraft] => isDraft(entry[1])),
    pending: isPending(pending) ? pending : null,
    replacement: isReplacement(replacement) ? replacement : null,
  };
}

type Parts = ReturnType<typeof partsOf>;

function textOf({ drafts, pending, replacement }: Parts): string | null {
  if (!drafts.length && !pending && !replacement) return null;
  return JSON.stringify({ drafts: Object.fromEntries(drafts), pending, replacement });
}

/** Every window with this plan writes the one record. What this editor has neither read nor written is another's. */
function withOtherWindows(own: Parts, known: Parts, stored: Parts): Parts {
  const others = stored.drafts.filter(([id]) => !known.drafts.some(([knownId]) => knownId === id));
  const isOwnCommand = stored.pending?.body.idempotencyKey === known.pending?.body.idempotencyKey;
  return {
    drafts: [...others, ...own.drafts],
    pending: own.pending ?? (isOwnCommand ? null : stored.pending),
    replacement: own.replacement ?? (known.replacement ? null : stored.replacement),
  };
}

export function persist(state: DayPlanEditorState): void {
  const key = keyOf(state);
  // Without a plan the record has not been read, and writing would erase it.
  if (!key || !state.plan) return;
  const own = {
    drafts: [...state.drafts],
    // The next opening asks the outbox about a refused command and so hears the refusal again.
    pending: state.pending ?? state.refused,
    replacement: state.replacement && { ...state.replacement, preview: null, loading: false },
  };
  const text = textOf(own);
  if (text === state.storedText) return;
  writeDurable(key, textOf(withOtherWindows(own, partsOf(state.storedText), partsOf(readDurable(key)))));
  state.storedText = text;
}

/** An older version kept the record only for the life of the tab. */
function readRecord(key: string): string | null {
  const ofTab = readSession(key);
  removeSession(key);
  if (ofTab !== null && readDurable(key) === null) writeDurable(key, ofTab);
  return readDurable(key);
}

/** Puts the record of the editor's scope into the editor. */
export function restoreStored(state: DayPlanEditorState): void {
  const key = keyOf(state);
  state.storedText = key ? readRecord(key) : null;
  const { drafts, pending, replacement } = partsOf(state.storedText);
  for (const [id, draft] of drafts) state.drafts.set(id, draft);
  state.pending = pending;
  if (replacement) {
    const error = "Черновик замены восстановлен. Выберите сотрудника для повторной проверки.";
    state.replacement = { ...replacement, preview: null, loading: false, error };
  }
}
