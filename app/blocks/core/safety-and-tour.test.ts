/*
 * Pins what the dialog globals answer at first, and that `askDangerAction` opens its dialog once
 * the dialogs module has been imported, with no second start of the block.
 */
import "../bridge-runtime";
import { expect, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { find } from "../../../page/page.fixture";
import { startSafetyAndTour } from "./safety-and-tour";

test("without their module the dialogs say no; a module that comes late answers the very next question", async () => {
  const showToast = vi.fn();
  vi.stubGlobal("showToast", showToast);
  vi.spyOn(console, "warn").mockImplementation(() => {});
  startSafetyAndTour();

  const answers = [globals.askConfirm("Удалить?"), globals.askPrompt(), globals.askDangerAction()];
  expect(await Promise.all(answers)).toEqual([false, null, null]);
  expect(globals.hintIcon("Подсказка").markup).toBe("");
  // A missing count and 0 both give the default of 3 lines, -5 is raised to 1, and 2.7 is cut to
  // 2.
  const bars = [undefined, 0, -5, 2.7].map((lines) => globals.skeletonHtml(lines).markup.match(/-line/g)?.length);
  expect(bars).toEqual([3, 3, 1, 2]);

  await import("../../../modules/kit/safety-dialogs");
  globals.askDangerAction();
  expect(find<HTMLDialogElement>("#dangerActionDialog").open).toBe(true);
  expect(showToast.mock.calls).toEqual([["Защитное окно ещё загружается. Повтори действие.", "warn"]]);
});
