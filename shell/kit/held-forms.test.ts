/*
 * Runs one form through a save in the browser: busy, answered in the middle of typing, and free
 * again once the typing has paused.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { html } from "../../lib/dom/html";
import { globals } from "../../lib/globals";
import { find } from "../../page/page.fixture.ts";
import "./held-forms";

test("a form takes nothing in while it is saved, nor the rest of what somebody is typing then, and says so once", async () => {
  const showToast = vi.fn();
  vi.stubGlobal("showToast", showToast);
  const sent = vi.fn((event: Event) => event.preventDefault());
  document.body.innerHTML = html`<form>
    <input id="sum" value="5000"><input id="paid" type="checkbox"><select id="city"><option>A<option>B</select>
    <input id="locked" readonly><button id="save">Сохранить</button></form>`.markup;
  const sum = find<HTMLInputElement>("#sum");
  find("form").addEventListener("submit", sent);
  expect(globals.showToast).toBe(showToast);

  find("#save").ariaBusy = "true";
  await userEvent.click(find("#paid"));
  find("#city").focus();
  await userEvent.keyboard("{ArrowDown}");
  sum.select();
  // The answer comes between two keys.
  let keys = 0;
  // The first two keys meet a held form. The last two zeros and Enter come after the answer, when
  // the field still waits for a rest.
  sum.addEventListener("keyup", () => {
    if (++keys === 2) find("#save").ariaBusy = null;
  });
  // The old text is selected, so a field freed at the answer would end up as 00.
  await userEvent.keyboard("5000{Enter}");
  const held = [sum.value, find<HTMLInputElement>("#paid").checked, find<HTMLSelectElement>("#city").value];
  expect([held, showToast.mock.calls.length, sent.mock.calls.length]).toEqual([["5000", false, "A"], 1, 0]);

  // The field opens only after a pause in typing, hence the polling.
  await expect.poll(() => sum.readOnly).toBe(false);
  await userEvent.keyboard("50000{Enter}");
  expect([sum.value, sent.mock.calls.length]).toEqual(["50000", 1]);
  // It was read only before the save, so the release must leave it alone.
  expect(find<HTMLInputElement>("#locked").readOnly).toBe(true);
});
