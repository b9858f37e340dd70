import { newClientKey } from "../../lib/net/client-key";

/** What is typed survives a reload. One draft at a time: its key is kept until the reminder is on its way. */
export function createDrafts(onTrouble: (error: unknown) => void) {
  let key = "";
  let saves: Promise<unknown> = Promise.resolve();

  function store() {
    if (!globalThis.TarkelPWA) throw new Error("Черновик не сохранён на устройстве");
    return globalThis.TarkelPWA;
  }

  return {
    /** In turn, so that an older text never replaces a newer one. */
    save(fields: Record<string, unknown>): void {
      key ||= newClientKey();
      const own = key;
      saves = saves.then(() => store().saveDeviceDraft("reminders", "", fields, own)).catch(onTrouble);
    },
    async restore(): Promise<Record<string, unknown> | undefined> {
      const draft = await store().readDeviceDraft("reminders", "");
      if (!draft || key) return undefined;
      key = draft.clientKey;
      return draft.fields;
    },
    /** Another window may have typed on: only the draft of exactly these fields goes. */
    async sent(fields: Record<string, unknown>): Promise<void> {
      await saves;
      if (key) await store().clearDeviceDraft("reminders", "", key, fields);
    },
    forgetKey(): void {
      key = "";
    },
  };
}
