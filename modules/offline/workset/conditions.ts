/*
 * Decides whether a section may be downloaded now: blocked looks at the network, the page's
 * visibility and data saving, and queued at the person's unsent writes.
 */
import { asRecord } from "../../../lib/parse";
import type { WorksetContext } from "./context";

export const NO_NETWORK = "Подготовка приостановлена: нет сети";
export const SAVING_DATA = "Подготовка приостановлена: включена экономия трафика";
export const MOVED_ON = "Аккаунт, город или рабочая дата изменились";

/**
 * Undefined in browsers without the Network Information API.
 */
export function connectionHint(): EventTarget | undefined {
  return Reflect.get(navigator, "connection");
}

export function savesData(): boolean {
  return asRecord(connectionHint()).saveData === true;
}

/** Why nothing may be downloaded now; empty when it may. */
export function blocked(): string {
  if (!navigator.onLine) return NO_NETWORK;
  if (document.hidden) return "Подготовка приостановлена: откройте приложение";
  return savesData() ? SAVING_DATA : "";
}

/** Whether this person's writes still wait. Failed ones count: they need the person first. */
export async function queued(context: WorksetContext): Promise<boolean> {
  const outbox = globalThis.TarkelPWA;
  function demandCurrent(): void {
    if (!context.isCurrent()) throw new Error("Аккаунт или город изменился");
  }
  const entries = ((await outbox?.queueRecords()) ?? []).filter(({ actorRef }) => actorRef === context.actor);
  demandCurrent();
  // A running sync counts even when none of the waiting records belong to this person.
  if (outbox?.OFFLINE.syncing) return true;
  if (!entries.length) return false;
  // A record without a scope, or with this one, settles the answer at once. Records from another
  // scope count only if the snapshot below still lists them as pending.
  if (entries.some(({ meta }) => !meta.personalScope || meta.personalScope === context.scope)) return true;
  const pending = (await outbox?.actionsSnapshot())?.pending ?? [];
  demandCurrent();
  return entries.some((entry) => pending.some(({ id }) => id === entry.id));
}
