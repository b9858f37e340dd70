import type { City } from "../ground/world";
import type { Bonus } from "./records";

/** The place in the default city's team of the one who has a bonus of each status. */
const REWARDED = 5;

/** The approved one falls on the day of the start, so no decade that is already paid holds it. */
export function seedBonuses({ seed, world }: City): Bonus[] {
  const employeeId = seed.team[REWARDED]?.id;
  const [proposer, decider] = ["admin", "owner"].map((login) => world.accounts.find((one) => one.login === login));
  if (seed.index > 0 || !employeeId || !proposer || !decider) return [];
  const shared = { employeeId, proposedBy: { id: proposer.id, fullName: proposer.fullName } };
  const decided = { byName: decider.fullName, date: seed.today };
  return [
    { ...shared, id: "b1", amount: 3000, reason: "Съёмка в ливень", decision: { ...decided, status: "rejected" } },
    { ...shared, id: "b2", amount: 1500, reason: "Подмена в выходной", decision: { ...decided, status: "approved" } },
    { ...shared, id: "b3", amount: 2000, reason: "Рекорд точки за месяц" },
  ];
}
