/*
 * Drives the opening and closing of a city's inventory through mounted screens, from the click
 * through the confirmation to the repainted switch or button. The settings' block and the
 * inventory screen are tested apart, with «zarechye» as the city that starts closed. Replies
 * arrive later than clicks, so most steps poll the page until it shows the expected state.
 */
import { expect, onTestFinished, test } from "vitest";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { at, click, showCatalog, textOf } from "../inventory.fixture";

const BLOCK = "#inventoryAccessSettings";
const CLOSED = `${BLOCK} [data-inventory-access-city=zarechye]`;

/**
 * The section has to be in the document before the load, which finds it by its id. It starts
 * hidden, so a visible block is the work of the paint.
 */
async function openBlock(login: string) {
  const section = Object.assign(document.createElement("section"), { id: "inventoryAccessSettings", hidden: true });
  document.body.append(section);
  onTestFinished(() => section.remove());
  const mounted = await mountScreen("inventory.city-access", login);
  await globals.loadInventoryAccessStatus();
  return { ...mounted, section };
}

test("the settings' block opens any city, and a switch that failed or was thought better of stands as before", async () => {
  const { server, toasts } = await openBlock("owner");
  // Counted from the drawn switches, so the test does not depend on how many cities there are,
  // only on one being closed.
  const total = document.querySelectorAll(`${BLOCK} .switch`).length;
  expect(textOf(`${BLOCK} summary`)).toContain(`${total - 1} открыто · 1 закрыто`);
  expect(textOf(BLOCK)).toContain("по умолчанию");

  click(CLOSED);
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Открыть инвентаризацию города Заречье?");
  click("#confirmCancelBtn");
  // The click has already flipped the checkbox, so this waits for it to be put back after the
  // refusal.
  await expect.poll(() => at<HTMLInputElement>(CLOSED)?.checked).toBe(false);

  server.switches.refuse({ method: "POST", path: "/api/inventory-access" }, 503);
  click(CLOSED);
  await expect.poll(() => at("#confirmDialog[open]")).not.toBe(null);
  click("#confirmOkBtn");
  // Exactly one toast: the cancelled attempt before it must have left none.
  await expect.poll(() => toasts.length).toBe(1);
  // Switches are disabled while a request runs, so `:enabled` makes this wait for the end of the
  // sending.
  await expect.poll(() => at<HTMLInputElement>(`${CLOSED}:enabled`)?.checked).toBe(false);

  server.switches.heal();
  click(CLOSED);
  await expect.poll(() => at("#confirmDialog[open]")).not.toBe(null);
  click("#confirmOkBtn");
  await expect.poll(() => toasts.at(-1)).toBe("Инвентаризация открыта · Заречье");
  await expect.poll(() => at<HTMLInputElement>(`${CLOSED}:enabled`)?.checked).toBe(true);
  expect(textOf(`${BLOCK} summary`)).toContain(`${total} открыто · 0 закрыто`);
});

test("who may not switch has no block", async () => {
  const { section } = await openBlock("manager");
  expect([section.hidden, section.innerHTML]).toEqual([true, ""]);
});

test("a closed city offers nothing to add, until it is opened", async () => {
  const { toasts } = await mountScreen("inventory", "owner", { city: "zarechye" });
  showCatalog();
  const adds = () => document.querySelectorAll("[data-inb-add], [data-inb-addequip]").length;
  // The button appears only once the access has been read, so the zero below is counted for a city
  // known to be closed.
  await expect.poll(() => textOf("#invAccess")).toBe("Открыть город");
  expect(adds()).toBe(0);
  click("[data-inv-access]");
  await expect.poll(() => at("#confirmDialog[open]")).not.toBe(null);
  click("#confirmOkBtn");
  await expect.poll(() => toasts.at(-1)).toBe("Инвентаризация открыта · Заречье");
  expect(adds()).toBeGreaterThan(0);
});
