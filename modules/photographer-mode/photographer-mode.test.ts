/*
 * These browser tests pin how the photographer's form tells a repeated check from a new, equal
 * one. They mount the screen as a manager, open the dialog through the global hook and submit
 * through the real form, while the mock server drops or holds replies. What counts is how many
 * checks the page lists, which toast came last and which amounts reached the server. Most outcomes
 * are polled, because the submit runs on after the helper has returned.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { globals } from "../../lib/globals";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

const CHECK = { method: "POST", path: "/api/photographer/check" };
const listed = () => document.querySelectorAll(".photog-check").length;

/**
 * Without an amount the form is sent with whatever the field still holds, which is how a person
 * presses the button again. `requestSubmit` fires the submit event, so the form's own handler
 * runs.
 */
function punch(amount?: string): void {
  if (amount) find<HTMLInputElement>("#photogAmount").value = amount;
  find<HTMLFormElement>("#photographerForm").requestSubmit();
}

test("a check whose reply was lost shows, and the next customer's equal one is not taken for recorded", async () => {
  const { server, toasts } = await mountScreen("photographer-mode", "manager");
  globals.openPhotographerDialog();
  punch("500");
  await expect.poll(listed).toBe(1);
  await expect.poll(() => toasts.length).toBe(1);

  // The check is recorded although its answer is lost, so the list grows to 2. The bare submit
  // after it is recognised as that same check, and a freshly entered 700 then counts as the third.
  server.switches.dropReply({ ...CHECK, times: 1 });
  punch("700");
  await expect.poll(listed).toBe(2);
  punch();
  await expect.poll(() => toasts.at(-1)).toContain("уже был записан");
  punch("700");
  await expect.poll(listed).toBe(3);
});

test("a check whose reply was lost is known again after the next customer's, too", async () => {
  const { server, toasts } = await mountScreen("photographer-mode", "manager");
  globals.openPhotographerDialog();
  server.switches.dropReply({ ...CHECK, times: 1 });
  punch("700");
  await expect.poll(listed).toBe(1);
  // Another customer's check in between must not wipe the memory of the unanswered 700: its repeat
  // leaves the list at 2.
  punch("300");
  await expect.poll(listed).toBe(2);
  punch("700");
  await expect.poll(() => toasts.at(-1)).toContain("уже был записан");
  expect(listed()).toBe(2);
});

test("a sum of last night is recorded on the new day only after asking", async () => {
  const { server } = await mountScreen("photographer-mode", "manager");
  const recorded = () => server.switches.requests(CHECK).map(({ body }) => body.amount);
  globals.openPhotographerDialog();
  // Filling as a user fires input events, which a plain assignment to `value` does not. The clock
  // moves only afterwards, so the sum belongs to the 16th.
  await userEvent.fill(find("#photogAmount"), "500");
  vi.setSystemTime(Date.parse("2026-07-17T09:00:00+03:00"));
  punch();
  await expect
    .poll(() => document.querySelector("#photographerForm [data-form-problem]")?.textContent)
    .toContain("Сумма введена 16 июля");
  // The first submit just asks and sends nothing. The second one confirms, and the 700 typed on
  // the new day goes out with one submit.
  expect(recorded()).toEqual([]);
  punch();
  await expect.poll(listed).toBe(1);

  await userEvent.fill(find("#photogAmount"), "700");
  punch();
  await expect.poll(recorded).toEqual([500, 700]);
});

test("closed over a slow answer and opened for the next customer's equal sum, it takes that for no repeat", async () => {
  const { server, toasts } = await mountScreen("photographer-mode", "manager");
  globals.openPhotographerDialog();
  const answer = server.switches.holdReply({ ...CHECK, times: 1 });
  punch("500");
  // Waiting for the hit makes sure the request is in flight before the dialog is closed.
  await answer.hit;
  find("#photographerDialog [data-dialog-dismiss]").click();
  globals.openPhotographerDialog();
  punch("500");
  await expect
    .poll(() => document.querySelector("#photographerForm [data-form-problem]")?.textContent)
    .toContain("ещё отправляется");
  answer.off();
  await expect.poll(() => toasts.at(-1)).toContain("смена");
  punch();
  await expect.poll(listed).toBe(2);
});
