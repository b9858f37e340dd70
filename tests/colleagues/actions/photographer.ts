import type { World } from "../../../server/ground/world";
import { sumFact } from "../ledger";
import type { Person } from "../person";
import type { Action } from "./hands";

async function enterOwnCheck(me: Person): Promise<void> {
  await me.press('#checkAddBtn, [data-check-add=""]');
  const sum = me.sum();
  await me.type("#checkAmountInput", sum);
  me.means(() => ({ [`check of ${sum}`]: sum }));
  await (me.chance(0.5) ? me.key("Enter") : me.press("#checkSubmit"));
}

/** The manager may have typed the day's total by the time it arrives. */
async function enterOwnCheckInATunnel(me: Person): Promise<void> {
  const network = me.page.context();
  await network.setOffline(true);
  try {
    await enterOwnCheck(me);
    await me.pause(4000, 12_000);
  } finally {
    await network.setOffline(false);
  }
}

async function openTab(me: Person, tab: string, mark: string): Promise<void> {
  if (await me.seen(mark).isVisible()) return;
  await me.press("#portalNavToggle");
  await me.press(`[data-portal-tab=${tab}]`);
}

async function correctOwnCheck(me: Person, world: World): Promise<void> {
  await openTab(me, "checks", "#checkAddBtn");
  const { row, id } = await me.any("[data-edit-check]", "data-edit-check");
  await me.press(row);
  const sum = me.sum();
  await me.type("#checkAmountInput", sum);
  me.means(() => ({ [sumFact(world, "check", id)]: sum }));
  await me.press("#checkSubmit");
}

async function sellGoods(me: Person): Promise<void> {
  await openTab(me, "today", "[data-addon-open]");
  await me.press("[data-addon-open]");
  await me.press("#addonSaleForm [data-addon-select]");
  const sum = me.sum();
  await me.type("#addonSaleForm [data-addon-unit-price]", sum);
  me.means(() => ({ [`add-on sale of ${sum}`]: sum }));
  await me.press("#addonSaleSubmit");
}

export const PHOTOGRAPHER: Record<string, Action> = {
  "enters a check": enterOwnCheck,
  "enters a check in a tunnel": enterOwnCheckInATunnel,
  "corrects a check": correctOwnCheck,
  "sells goods": sellGoods,
};
