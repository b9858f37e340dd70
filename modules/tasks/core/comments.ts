import { readStored, writeStored } from "../../../lib/storage";

/**
 * Comments that are typed and not sent, by the task's id. They outlive a folded card, another selection and a page that
 * the phone ends in the background.
 */
export function createComments() {
  /** What the device did not take. */
  const refused = new Map<string, string>();
  const keyOf = (id: string) => `tarkel:task-comment:${globalThis.TarkelPWA?.actingRef() ?? ""}:${id}`;

  return {
    of: (id: string | number): string => refused.get(keyOf(String(id))) ?? readStored(keyOf(String(id))) ?? "",
    keep(id: string, text: string): void {
      const key = keyOf(id);
      refused.delete(key);
      if (!writeStored(key, text || null)) refused.set(key, text);
    },
  };
}

export type Comments = ReturnType<typeof createComments>;
