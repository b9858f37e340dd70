// The workset stores nothing itself: each section is read through whoever keeps that kind of reply anyway.
import type { WorksetBridge, WorksetStep } from "../../../contracts/workset";
import { globals } from "../../../lib/globals";

type ReadThrough = (path: string, init: RequestInit) => Promise<Response>;

/** Without a keeper the server is still asked, so that the section shows the server's own word. */
export function readerOf({ kind }: WorksetStep, bridge: WorksetBridge): ReadThrough {
  const hiring: ReadThrough = async (path, init) =>
    ((await globals.hiringOffline?.())?.readHiring ?? bridge.request)(path, init);
  const readers: Partial<Record<WorksetStep["kind"], ReadThrough | undefined>> = {
    hiring,
    hrprep: hiring,
    shift: globalThis.TarkelPWA?.readShiftWeek,
    tasks: globalThis.TarkelPWA?.readTasks,
    operation: globalThis.TarkelOfflineOperations?.read,
  };
  return readers[kind] ?? bridge.request;
}

/** Two keepers store in the background; the others have stored by the time they answer. */
export async function whenKept({ kind, path }: WorksetStep): Promise<boolean | undefined> {
  if (kind === "operation") return globalThis.TarkelOfflineOperations?.whenReadSaved(path);
  return kind === "scoped" ? globalThis.TarkelOfflineReads?.whenReadSaved(path) : true;
}

export async function keptTaskView(path: string) {
  return (await globals.offlineResources())?.getSavedRead("tasks", path);
}
