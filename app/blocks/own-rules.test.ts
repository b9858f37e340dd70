// What a few blocks decide themselves instead of forwarding.
import "../helpers";
import "./bridge-runtime";
import { beforeAll, expect, it, vi } from "vitest";
import { globals } from "../../lib/globals";
import { state } from "../state";
import { startDirectorFinance } from "./core/director-finance";
import { startDocuments } from "./core/documents";
import { startPortalShell } from "./core/portal-shell";

// The starters run once for the whole file, so all cases share one set of published globals;
// nothing here puts `state.portalAs` back after a case has set it.
beforeAll(() => {
  startDirectorFinance();
  startDocuments();
  startPortalShell();
});

// Of these rows, just the literal `false` unlocks the month: a missing view, a view without the
// method and a falsy `0` all read as locked.
it.each([
  [undefined, true],
  [{}, true],
  [{ dirFinanceReadOnly: () => 0 }, true],
  [{ dirFinanceReadOnly: () => false }, false],
])("a month may be closed only when the director's view says exactly so (%#)", (view, isReadOnly) => {
  vi.stubGlobal("TarkelDirectorView", view);
  expect(Reflect.get(globalThis, "TarkelDirectorFinanceBridge").dirFinanceReadOnly()).toBe(isReadOnly);
});

// In the last row the address already has a `?`, so `as` is joined with `&`, and `5 &7` is encoded
// to `5%20%267`. An empty employee adds nothing.
it.each([
  ["", "/api/my/checks", "/api/my/checks"],
  ["57", "/api/my/checks", "/api/my/checks?as=57"],
  ["5 &7", "/api/my/arena?limit=20", "/api/my/arena?limit=20&as=5%20%267"],
])("previewing %j, %s is asked as %s", (employee, url, asked) => {
  state.portalAs = employee;
  expect(globals.withPortalAs(url)).toBe(asked);
});

it("the documents' state is a stand-in until their module is bound, and the module's own from then on", () => {
  const own = { items: ["договор"], folder: "" };
  globals.docsState.folder = "early";
  expect(globals.docsState.items).toEqual([]);
  vi.stubGlobal("TarkelDocuments", { bind() {}, getState: () => own });
  expect({ ...globals.docsState }).toEqual({ items: ["договор"], folder: "" });
  globals.docsState.folder = "late";
  expect(own.folder).toBe("late");
});
