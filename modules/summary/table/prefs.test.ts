import { expect, it } from "vitest";
import { sparedAt } from "./prefs";

it.each<[room: number, empty: string[], spared: string[]]>([
  [70, ["trainee", "referral"], []],
  [68, [], ["addonCompany"]],
  [68, ["trainee", "referral"], ["trainee"]],
  [63, ["referral"], ["referral", "addonCompany"]],
  [56, [], ["addonCompany", "addonSalary", "addons"]],
  [53, [], ["addonCompany", "addonSalary", "addons", "trainee"]],
])("in %d letters, with %j empty, the table leaves out %j", (room, empty, spared) => {
  expect(sparedAt(room, (key) => empty.includes(key))).toEqual(spared);
});
