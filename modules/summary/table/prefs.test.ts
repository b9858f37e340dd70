/*
 * Checks which columns are left out at a given width.
 */
import { expect, it } from "vitest";
import { sparedAt } from "./prefs";

// At 68 letters 0.5 is lacking, so the first candidate covers it alone: addonCompany, or trainee
// when that is empty.
it.each<[room: number, empty: string[], spared: string[]]>([
  [70, ["trainee", "referral"], []],
  [68, [], ["addonCompany"]],
  [68, ["trainee", "referral"], ["trainee"]],
  [63, ["referral"], ["referral", "addonCompany"]],
  [59.7, [], ["addonCompany", "addonSalary", "trainee"]],
  [53, [], ["addonCompany", "addonSalary", "trainee", "referral", "addons"]],
])("in %d letters, with %j empty, the table leaves out %j", (room, empty, spared) => {
  expect(sparedAt(room, (key) => empty.includes(key))).toEqual(spared);
});
