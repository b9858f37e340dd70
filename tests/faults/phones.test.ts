// Phones are kept as somebody has typed them. Whoever compares two lists by eye needs one way of writing.
import { expect, test, vi } from "vitest";
import { interviewsOf, leadsOf } from "../../server/hiring/records";
import { startInProcess } from "../../server/in-process";
import { seeEveryTab } from "../support/every-tab";
import { mountScreen } from "../support/mount-screen";

test("every screen shows phones in one way", async () => {
  const server = startInProcess();
  // Digits alone with a leading 8, so "+7 900 123-45-67" is kept as "89001234567": a screen that
  // prints what is stored gives itself away.
  for (const city of server.world.cities)
    for (const record of [...city.employees, ...leadsOf(city), ...interviewsOf(city)])
      record.phone = record.phone.replace(/\D/g, "").replace(/^7/, "8");
  vi.stubGlobal("TarkelEnsureMapAssets", () => new Promise(() => {}));
  const { open } = await mountScreen("home", "owner", { server });
  const [raw, shown] = [new Set<string>(), new Set<string>()];
  await seeEveryTab(open, (lines, route, tab) => {
    for (const line of lines) {
      // The lookarounds keep longer runs of digits, such as ids, from counting as phones.
      if (/(?<!\d)(\+?7|8)900\d{7}(?!\d)/.test(line)) raw.add(`${route}, ${tab}: ${line}`);
      if (/\+7 900 \d{3}-\d\d-\d\d/.test(line)) shown.add(route);
    }
  });
  expect([...raw]).toEqual([]);
  // A Set keeps the order of first insertion, so this list also holds the order in which the
  // screens are gone through.
  expect([...shown]).toEqual(["recruiting", "interviews", "hiring", "leads", "regional"]);
}, 180_000);
