import { expect, test } from "vitest";
import { press } from "../../../tests/faults/hands";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";
import { state } from "../page";
import { highlightIncompleteRows } from "./point-out";

test("the field that a closing lacks comes into sight, also below unfolded cards that were never on screen", async () => {
  await mountScreen("today", "manager");
  await press("[data-beta-expand]");
  const last = state.rows.at(-1);
  if (!last) throw new Error("the day has no shifts");
  Object.assign(last, { location: "" });
  highlightIncompleteRows([{ num: state.rows.length, id: last.id, missing: ["точка"] }]);
  const middle = () => {
    const { top, bottom } = find(
      `[data-row-id="${CSS.escape(last.id)}"] [data-field="location"]`,
    ).getBoundingClientRect();
    return (top + bottom) / 2 / innerHeight;
  };
  await expect.poll(middle).toBeCloseTo(0.5, 0);
});
