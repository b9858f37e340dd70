/*
 * Checks that a review of a stake holds only in the context in which it was made. The tests mount
 * the duels screen, then change the host's state or press the dialog's buttons. The last one
 * covers the dialog with a form and expects its question to stay open.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { press } from "../../tests/faults/hands";
import { mountScreen } from "../../tests/support/mount-screen";
import { captureArenaContext, confirmArenaTerms } from "./arena-review";

test.each([
  ["the city", { summaryCity: "primorsk" }],
  ["the date", { date: "2026-07-10" }],
  ["the viewed employee", { portalEmployee: { id: 4 } }],
  ["observer mode", undefined],
])("an arena check ends with a change of %s", async (_what, change) => {
  const { host } = await mountScreen("duels", "owner");
  const stillCurrent = captureArenaContext(host);
  expect(stillCurrent()).toBe(true);
  if (change) Object.assign(host.state, change);
  else vi.stubGlobal("TarkelObserverMode", { isReadOnly: () => true });
  expect(stillCurrent()).toBe(false);
});

test.each([
  { button: "Поставить", signsOut: false, confirmed: true },
  { button: "Назад", signsOut: false, confirmed: false },
  { button: "Поставить", signsOut: true, confirmed: false },
])("the review answers $confirmed to $button, signed out: $signsOut", async ({ button, signsOut, confirmed }) => {
  const { host } = await mountScreen("duels", "manager");
  const answer = confirmArenaTerms(host, { rows: [["Ставка", "500 ₽"]], action: "Поставить" });
  // Without a profile there is no actor, so even a press on the action button resolves to false.
  if (signsOut) host.state.profile = null;
  await page.getByRole("button", { name: button }).click();
  expect([await answer, document.querySelector(".arena-review")]).toEqual([confirmed, null]);
});

test("terms over which a form has opened come out from under it, and wait for their answer", async () => {
  const { host } = await mountScreen("duels", "manager");
  const answer = confirmArenaTerms(host, { action: "Поставить" });
  const form = document.body.appendChild(document.createElement("dialog"));
  onTestFinished(() => form.remove());
  form.style.cssText = "width: 100vw; height: 100vh";
  form.showModal();
  // A close event does not bubble, so the window hears it only while capturing, and has to listen
  // before the next question is asked.
  const closed = new Promise((resolve) => addEventListener("close", resolve, { capture: true, once: true }));
  const next = host.confirm("Записать моё?");
  await closed;
  // The form fills the viewport, so this click lands only if the terms lie above it. The close
  // just heard has not answered them, because the dialog was open again by then.
  await page.getByRole("button", { name: "Поставить" }).click();
  expect(await answer).toBe(true);
  await press("#confirmDialog[open] #confirmCancelBtn");
  expect(await next).toBe(false);
});
