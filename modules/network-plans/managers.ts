import type { Host } from "../../contracts/host";
import { acceptedRead, exchange, SIDE_LIMIT_MS } from "../../lib/net/api";
import { type Managers, parseManagers } from "./reply";

/** Whose cities may be chosen. It is read once, and both panels go by it. */
export function createDirectory({ state, transport }: Pick<Host, "state" | "transport">) {
  let managers: Managers | undefined;
  let reading: Promise<void> | undefined;

  async function read(): Promise<void> {
    try {
      const answer = await exchange(transport, "/api/reg-directory", { cache: "no-store" }, SIDE_LIMIT_MS);
      managers = parseManagers(acceptedRead(answer, "Ошибка"));
    } catch {
      // The choice stays away, and the next opening asks again.
    }
    reading = undefined;
  }

  const mayChoose = () => Boolean(state.profile?.can_approve || state.profile?.can_view_all);

  return {
    known: () => managers,
    /** Whoever may choose while the list has not come. */
    isMissing: () => !managers && mayChoose(),
    /** The network's reply may bring the list along. */
    learn(found: Managers | undefined): void {
      managers = found ?? managers;
    },
    /** Settles at once for whoever has nothing to choose, so that their cities are not kept waiting. */
    async ready(): Promise<void> {
      if (managers || !mayChoose()) return;
      reading ??= read();
      await reading;
    },
  };
}

export type Directory = ReturnType<typeof createDirectory>;
