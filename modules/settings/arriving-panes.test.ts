/*
 * Mounts the settings screen as the owner and checks when the panes of other areas are asked for.
 * One test follows the requests and a typed value across a change of tabs, the other lets the
 * first load fail and presses again.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { mountScreen } from "../../tests/support/mount-screen";
import { find, textOf } from "../../tests/support/on-page";
import { createArrivingPanes } from "./arriving-panes";

const press = (id: string) => find(`#${id}`).click();
const rate = () => find<HTMLInputElement>("#ratesForm [name='tier-Н-0']");

const OTHER_TABS = /rates|tg-chats|tokens|hiring-sms|system|addon|gamif|staff-credentials/;

test("the settings ask for nothing that only another tab shows, and read its pane once it is opened", async () => {
  const { server } = await mountScreen("settings", "owner");
  // Reads the request log at each call, so the same helper serves before and after the tab is
  // opened.
  const asked = () => server.switches.requests({ method: "GET" }).map(({ path }) => path);
  expect(asked().filter((path) => OTHER_TABS.test(path))).toEqual([]);

  press("ratesTabBtn");
  await expect.poll(() => rate().value).toBeTruthy();
  await userEvent.fill(rate(), "33");
  press("profileTabBtn");
  press("ratesTabBtn");
  // Two openings but one request: the second did not read the form again, which is why the typed
  // 33 is still there.
  expect([rate().value, asked().filter((path) => path === "/api/rates")]).toEqual(["33", ["/api/rates"]]);
});

test("a pane that does not come says so, and is asked for again at the next press", async () => {
  const { host } = await mountScreen("settings", "owner");
  // Only the first call resolves to false; later ones go through to the real load. The callback
  // runs after both, hence the count of 2.
  const load = vi.fn(host.load).mockResolvedValueOnce(false);
  const panes = createArrivingPanes({ ...host, load });
  const show = vi.fn();
  panes.bring("rates", show);
  await expect.poll(() => textOf("#settingsPaneState")).toContain("Не удалось загрузить раздел");
  panes.bring("rates", show);
  await expect.poll(() => rate().value).toBeTruthy();
  expect([textOf("#settingsPaneState"), show.mock.calls.length]).toEqual(["", 2]);
});
