import type { ActionsSnapshot } from "../../../contracts/outbox";

/** What waits on this device and what the server has proven. */
export async function outboxRows(): Promise<ActionsSnapshot> {
  return (await globalThis.TarkelPWA?.actionsSnapshot()) ?? { pending: [], confirmed: [] };
}
