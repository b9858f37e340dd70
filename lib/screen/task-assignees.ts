import type { Host } from "../../contracts/host";
import type { TaskAssigneeTarget } from "../../contracts/tasks";
import { isReadOnlyProfile } from "../domain/offline-actor";
import { asRecords, asText } from "../parse";
import { createRead } from "./read";

/** Who may be given tasks, in all cities of the caller. Every form picks from this one list. */

export const ASSIGNEES = "/api/tasks/assignees";
const LIMIT_MS = 7000;

export interface Assignees {
  /** Nothing until it is read, and for another person or other rights. */
  readonly targets: readonly TaskAssigneeTarget[] | undefined;
  /** Why it could not be read. */
  readonly failure: string;
  /** Whether this employee may be given tasks. True also while nobody knows. */
  mayReceive(id: string): boolean;
  /** Reads it once; all forms share the answer. */
  load(): Promise<boolean>;
  reload(): Promise<boolean>;
}

export function parseTargets(sent: unknown): TaskAssigneeTarget[] {
  return asRecords(sent).map(({ id, name, city, role }) => ({
    id: asText(id),
    name: asText(name),
    city: asText(city),
    role: asText(role),
  }));
}

export function createAssignees(host: Host, changed: () => void): Assignees {
  let owner = "";

  function scope(): string {
    const { profile, portalMode } = host.state;
    // A 403 would erase the device's saved copies.
    if (!profile || portalMode || profile.role === "employee" || profile.hiring_only || isReadOnlyProfile(profile))
      return "";
    const cities = [profile.cities ?? []].flat().toSorted();
    return JSON.stringify([globalThis.TarkelPWA?.actingRef(), profile.employee_id, cities, profile.is_admin]);
  }

  const read = createRead(
    {
      transport: host.transport,
      capture() {
        const own = scope();
        return () => own === scope();
      },
    },
    {
      url: () => (scope() ? ASSIGNEES : undefined),
      parse: ({ targets }) => ({ targets: parseTargets(targets) }),
      paint: changed,
      onStatus: changed,
      failure: "Не удалось загрузить админ-состав",
      limitMs: LIMIT_MS,
      timeoutText: "Сервер не ответил вовремя. Проверь связь и повтори.",
    },
  );

  function forgetOthers(): void {
    const present = scope();
    if (owner !== present) read.clear();
    owner = present;
  }

  const targets = () => (owner === scope() ? read.data?.targets : undefined);

  return {
    get targets() {
      return targets();
    },
    mayReceive: (employeeId) => targets()?.some(({ id }) => id === employeeId) ?? true,
    get failure() {
      return read.status.failure?.message ?? "";
    },
    async load() {
      forgetOthers();
      return read.data !== undefined || read.load();
    },
    reload() {
      forgetOthers();
      return read.reload();
    },
  };
}
