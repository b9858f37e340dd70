// Who can be named as a shift's trainee: the city's employees, read when one of its editors is opened.
import type { Host } from "../../../contracts/host";
import { receiptActor } from "../../../lib/domain/receipts";
import { accepted, readJson } from "../../../lib/net/api";
import { asRecords, asText, errorMessage } from "../../../lib/parse";

/**
 * An employee cut down to three texts, whatever types the reply had.
 */
export interface Trainee {
  id: string;
  name: string;
  telegram: string;
}

export type Trainees = ReturnType<typeof createTrainees>;

const FAILURE = "Не удалось загрузить сотрудников города";

export function createTrainees(host: Host, repaint: () => void) {
  const lists = new Map<string, Trainee[]>();
  const loading = new Set<string>();

  async function load(city: string): Promise<void> {
    // The list and the error message are used just when this actor is still the current one after
    // the wait.
    const actor = receiptActor(host.state);
    if (!actor || loading.has(city)) return;
    loading.add(city);
    try {
      const reply = accepted(await readJson(host.transport, "/api/employees", { city }), FAILURE);
      if (!Array.isArray(reply.employees)) throw new Error(FAILURE);
      // Fired people are left out by their status, merged cards by merged_into_id. The order is
      // that of the reply, as nothing sorts it here.
      const people = asRecords(reply.employees)
        .filter(({ id, full_name, status, merged_into_id }) => id && full_name && status !== "fired" && !merged_into_id)
        .map(({ id, full_name, telegram }) => ({
          id: asText(id),
          name: asText(full_name),
          telegram: asText(telegram),
        }));
      if (receiptActor(host.state) === actor) lists.set(city, people);
    } catch (error) {
      if (receiptActor(host.state) === actor) host.toast(errorMessage(error, FAILURE), "error");
    } finally {
      // Success and failure both end here: the city becomes free for another read before the
      // repaint asks about it.
      loading.delete(city);
      repaint();
    }
  }

  return {
    load,
    /** Empty until it is read. */
    of: (city: string): readonly Trainee[] => lists.get(city) ?? [],
    isMissing: (city: string) => !lists.has(city),
    // Speaks of a first read. When a city with a list is read again, this stays false and the old
    // list remains in use.
    isLoading: (city: string) => loading.has(city) && !lists.has(city),
    clear: () => lists.clear(),
  };
}
