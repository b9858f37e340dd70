// Whoever decides about other people's money, and takes back what somebody has got wrong.
import { auditLog } from "../../../server/ground/audit";
import { utcTime, type World } from "../../../server/ground/world";
import { undoneBy } from "../../../server/history/undo";
import { TEST_NOW } from "../../../server/in-process";
import { bonusFact, decisionFact } from "../facts-people";
import { undoneFacts } from "../facts-undone";
import type { Person } from "../person";
import type { Action } from "./hands";

async function approveExpense(me: Person): Promise<void> {
  await me.goTo("approvals");
  const { row, id } = await me.any(
    "#approvalsBetaBoard [data-id]:has([data-approval-action=approve]:enabled)",
    "data-id",
  );
  const sum = Number((await me.seen(`${row} .approvals-amount`).textContent())?.replace(/\D/g, ""));
  me.means(() => decisionFact(id, sum, "approved"));
  await me.press(`${row} [data-approval-action=approve]`);
}

async function approveBonus(me: Person): Promise<void> {
  await me.goTo("team");
  const { row, id } = await me.any("#teamBonuses [data-bonus-decide=approved]", "data-id");
  me.means(() => bonusFact(id, "approved"));
  await me.press(row);
  await me.answer();
}

async function undoChange(me: Person, world: World): Promise<void> {
  // Most of what happens on a day only moves forward. An older list may still offer what was undone, and nothing happens then.
  const rows = auditLog(world)
    .filter((event) => event.ts >= utcTime(TEST_NOW) && undoneFacts(world, [event.id]) && !undoneBy(world, event))
    .map(({ id }) => `[data-history-open="${id}"]`);
  if (!rows.length) return;
  await me.goTo("history");
  await me.press((await me.any(`#historyFeed :is(${rows})`, "data-history-open")).row);
  await me.seen("[data-history-close]").waitFor();
  const undo = me.seen("[data-history-undo]");
  if (!(await undo.isVisible())) return;
  const id = (await undo.getAttribute("data-history-undo")) ?? "";
  const saves = await me.page
    .locator(".history-saves [data-key]")
    .evaluateAll((all) => all.map((save) => Number(save.getAttribute("data-key"))));
  const undone = () => undoneFacts(world, saves.length ? saves : [Number(id)]);
  if (!undone()) return;
  await me.press(`[data-history-undo="${id}"]`);
  await me.answer();
  // Nobody has to say why.
  await me.seen("#appPromptDialog[open]").waitFor();
  await me.pause(500, 1500);
  const stepsBack = me.chance(0.2);
  if (!stepsBack) me.means(() => undone() ?? {});
  await me.key(stepsBack ? "Escape" : "Enter");
}

export const OWNER: Record<string, Action> = {
  "approves an expense": approveExpense,
  "approves a bonus": approveBonus,
  "undoes a change": undoChange,
};
