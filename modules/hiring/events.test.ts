/*
 * Binds the hiring listeners once, at load, to a bridge that records calls instead of running the
 * real functions. A case puts markup into a page or opens the interview dialog, fires clicks, keys
 * or input, and then compares the recorded calls, the shared state and the DOM. Canned answers
 * stand for what the bridge functions return, so a cancelled question can be played by answering
 * false.
 */
import { expect, it } from "vitest";
import {
  answers,
  called,
  calls,
  click,
  enter,
  find,
  notingBridge,
  press,
  settled,
  show,
  state,
} from "../../tests/support/board-events";
import { bindHiringEvents, HIRING_CALLS } from "./events";

bindHiringEvents(notingBridge(HIRING_CALLS));

it("a lead unfolds by its line and folds by its chevron, but not by its controls", async () => {
  show(
    "leadsPage",
    `<div class="lb-row" data-lead-id="4"><p class="lb-line"><select></select><button data-lb-toggle="4"></button></p></div>`,
  );
  const looks = [];
  for (const target of [".lb-line", "main select", "[data-lb-toggle]"]) {
    await click(target);
    // The row's class and the stored set are read together, because the two must agree after every
    // press.
    looks.push([find(".lb-row").matches(".open"), state._lbOpen?.has("4")]);
  }
  expect(looks).toEqual([
    [true, true],
    [true, true],
    [false, false],
  ]);
});

it("a status whose call time was cancelled is drawn back", async () => {
  // The id is a number here and text in the markup, so the lookup has to bridge the two types to
  // find "12:00".
  state.leads = [{ id: 4, callbackAt: "12:00" }];
  answers.set("sendLeadStatus", async () => false);
  show("leadsPage", `<select data-lead-status-select data-lead-id="4"><option>callback</select>`);
  await enter("main select", "callback");
  expect(calls).toEqual([["sendLeadStatus", "4", "callback", "12:00"], ["renderLeads"]]);
});

it.each([
  ["leads", "main button", {}, true],
  ["leads", "main button", { shiftKey: true }, false],
  ["leads", "main input", {}, false],
  ["team", "main button", {}, false],
])("an arrow on %s in %s with %j switches the kind: %s", (route, focused, keys, switches) => {
  state.route = route;
  show("leadsPage", "<button></button><input>");
  find(focused).focus();
  expect([press(focused, "ArrowLeft", keys), calls]).toEqual([switches, switches ? [["hireToggleKind", -1]] : []]);
});

it("the interview dialog asks before it loses typed input, except during a submit", async () => {
  const dialog = find<HTMLDialogElement>("#interviewDialog");
  // dispatchEvent returns false once a listener has prevented the default, so true means that
  // Escape may close the dialog.
  const escapes = () => dialog.dispatchEvent(new Event("cancel", { cancelable: true }));
  answers.set("closeInterviewDialog", () => dialog.close()).set("askConfirm", async () => false);
  dialog.showModal();
  expect(escapes()).toBe(true);

  await enter("#interviewForm input", "Анна", "input");
  expect(escapes()).toBe(false);
  await settled();
  await click("[data-dialog-dismiss]");
  // One question comes from Escape and one from the dismiss button.
  expect([dialog.open, called()]).toEqual([true, ["askConfirm", "askConfirm"]]);

  find("#interviewForm").dataset.submitting = "1";
  expect(escapes()).toBe(true);
  delete find("#interviewForm").dataset.submitting;
  answers.set("askConfirm", async () => true);
  await click("[data-dialog-dismiss]");
  expect([dialog.open, find("#interviewForm").dataset.tarkelDiscardDirty]).toEqual([false, undefined]);
});
