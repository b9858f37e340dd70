/*
 * Drives one day plan over its HTTP interface as one signed-in person, for tests. The helpers read
 * the plan anew and build each command on the revisions and the hash found there, so that calls
 * made one after another do not conflict. Without a given server every call of `planAt` starts its
 * own, so two people on the same plan have to share one.
 */
import type { DayPlanCommandName, DayPlanCommandReply, DayPlanReply } from "../../contracts/day-plan";
import { type InProcessServer, startInProcess } from "../in-process";

export const PLAN_PATH = "/api/operations/day-plan";

/** One person's hands on one plan. */
export function planAt(
  { login = "manager", city = "severogorsk", date = "today" } = {},
  server: InProcessServer = startInProcess(),
) {
  const api = server.api(login);
  const read = async () => (await api.get<DayPlanReply>(`${PLAN_PATH}?city=${city}&date=${date}`)).body;

  /** Built on the plan as it is now, unless `more` says otherwise. */
  async function send(command: DayPlanCommandName, payload: object = {}, more: object = {}) {
    // `more` is spread last below, so a test can pin an old revision or reuse a key. Otherwise a
    // send has a fresh key and never counts as a repeat.
    const built = { city, date, command, payload, expectedPlanRevision: (await read()).header.revision };
    return api.post<DayPlanCommandReply>(PLAN_PATH, { ...built, idempotencyKey: crypto.randomUUID(), ...more });
  }

  async function rowOf(name: string) {
    const row = (await read()).roster.find(({ person }) => person.name === name);
    if (!row) throw new Error(`no row of ${name}`);
    return { row, target: { rowId: row.id, expectedRowRevision: row.revision } };
  }

  return {
    server,
    api,
    read,
    send,
    rowOf,
    patch: async (name: string, changes: object) => send("patch_row", { ...(await rowOf(name)).target, changes }),
    async setTarget(teamAmountMinor: number, pdAmountMinor = 0, pdCount = 0) {
      const expectedBusinessDayRevision = (await read()).cityPlan.revision;
      return send("set_plan_components", { teamAmountMinor, pdAmountMinor, pdCount, expectedBusinessDayRevision });
    },
    async approve(approved = true) {
      const { contentSha256 } = (await read()).header.regionalApproval;
      return send("set_regional_approval", { approved, contentSha256 });
    },
  };
}
