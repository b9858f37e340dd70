import { expect, test } from "vitest";
import { mountScreen } from "../../tests/support/mount-screen";

test("a live reload reads the day's checks before its shifts", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  const dayReads = () => server.switches.requests({ method: "GET", path: /^\/api\/work-day\?/ }).length;
  const before = dayReads();
  const held = server.switches.hold({ path: /^\/api\/checks\?/ });
  const reloading = reload();
  await held.hit;
  expect(dayReads()).toBe(before);
  held.off();
  await reloading;
  expect(dayReads()).toBe(before + 1);
});
