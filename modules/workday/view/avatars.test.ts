import { expect, test } from "vitest";
import { parseEmployee } from "../../../lib/domain/roster";
import { blankRow } from "../../../lib/domain/workday-row";
import { state as startingState } from "../../../shell/state";
import { hydrateAvatars } from "./avatars";

test("a card's photo is asked for once, even when it fails, and goes with its photographer", () => {
  const row = { ...blankRow("r", ""), employee_id: "1" };
  const empDir = [{ id: 1, avatar_version: 3 }, { id: 2 }].map(parseEmployee);
  const state = { ...structuredClone(startingState), route: "today", empDir, rows: [row] };
  document.body.innerHTML =
    '<div id="betaList"><p class="beta-row" data-row-id="r"><i class="beta-ava"><b></b></i></p></div>';
  const photos = () => {
    hydrateAvatars(state);
    return [...document.querySelectorAll("img")].map((photo) => photo.getAttribute("src"));
  };
  expect(photos()).toEqual(["/api/employees/1/avatar?v=3"]);
  const [asked] = document.images;
  asked?.dispatchEvent(new Event("error"));
  photos();
  expect(document.images[0]).toBe(asked);
  row.employee_id = "2";
  expect(photos()).toEqual(["/api/employees/2/avatar?v=0"]);
  row.employee_id = "";
  expect(photos()).toEqual([]);
});
