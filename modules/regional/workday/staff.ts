// Who can be named on a shift: the city's employees, read when one of its editors is opened.

import type { EmployeeRosterEntry } from "../../../contracts/directory";
import type { Host } from "../../../contracts/host";
import { byName } from "../../../lib/domain/people";
import { receiptActor } from "../../../lib/domain/receipts";
import { isWorking, parseEmployee } from "../../../lib/domain/roster";
import { accepted, readJson } from "../../../lib/net/api";
import { asRecords, errorMessage } from "../../../lib/parse";

export type Staff = ReturnType<typeof createStaff>;

const FAILURE = "Не удалось загрузить сотрудников города";

export function createStaff(host: Host, repaint: () => void) {
  const lists = new Map<string, EmployeeRosterEntry[]>();
  // Cities with a read under way; a second load of the same city returns at once.
  const loading = new Set<string>();

  async function load(city: string): Promise<void> {
    // Kept to be compared after the wait: if the actor has changed by then, neither the list nor
    // the error of this read is used.
    const actor = receiptActor(host.state);
    if (!actor || loading.has(city)) return;
    loading.add(city);
    try {
      const reply = accepted(await readJson(host.transport, "/api/employees", { city }), FAILURE);
      if (!Array.isArray(reply.employees)) throw new Error(FAILURE);
      // Records without an id or a name, and those merged into another, are dropped before
      // parsing; those not working, after it.
      const people = asRecords(reply.employees)
        .filter(({ id, full_name, merged_into_id }) => id && full_name && !merged_into_id)
        .map(parseEmployee)
        .filter(isWorking);
      if (receiptActor(host.state) === actor)
        lists.set(
          city,
          byName(people, ({ full_name }) => full_name),
        );
    } catch (error) {
      if (receiptActor(host.state) === actor) host.toast(errorMessage(error, FAILURE), "error");
    } finally {
      // Runs after a failure too, so the city can be read again, and the repaint shows the
      // outcome.
      loading.delete(city);
      repaint();
    }
  }

  return {
    load,
    /** Empty until it is read. */
    of: (city: string): readonly EmployeeRosterEntry[] => lists.get(city) ?? [],
    // Stays true after a failed read, whereas an empty list that was read makes it false.
    isMissing: (city: string) => !lists.has(city),
    isLoading: (city: string) => loading.has(city) && !lists.has(city),
    clear: () => lists.clear(),
  };
}
