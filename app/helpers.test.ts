/*
 * Expects `withPortalAs` to leave a URL alone when nobody is previewed, and otherwise to add an
 * encoded `as` after `?` or `&`.
 */
import "./helpers";
import { expect, it } from "vitest";
import { globals } from "../lib/globals";
import { state } from "./state";

it.each([
  ["", "/api/my/checks", "/api/my/checks"],
  ["57", "/api/my/checks", "/api/my/checks?as=57"],
  ["5 &7", "/api/my/arena?limit=20", "/api/my/arena?limit=20&as=5%20%267"],
])("previewing %j, %s is asked as %s", (employee, url, asked) => {
  state.portalAs = employee;
  expect(globals.withPortalAs(url)).toBe(asked);
});
