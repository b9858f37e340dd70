/*
 * Checks the hiring lists on a mounted screen with a fake server, and the filter of change signals
 * by itself. The screen tests steer single requests, refusing or holding them, and then read what
 * the page shows.
 */
import { expect, test } from "vitest";
import { bindOfflineWorkset } from "../../../app/startup/workset-context";
import { mountScreen } from "../../../tests/support/mount-screen";
import { concernsCity } from "./changes";

const notice = () => document.querySelector('[data-hiring-notice="leads"]')?.textContent;

// The refused read comes first, to show the plain failure. Only after the workset is prepared and
// the network is off does a reload bring the partial list, whose note gives its dates and its
// count.
test("with only a prepared part on the device, the list says that it is not whole", async () => {
  const { server, host, setOnline, reload } = await mountScreen("summary", "manager");
  server.switches.refuse({ path: /^\/api\/leads\?city=\w+$/ });
  await host.navigate("leads");
  expect(notice()).toContain("Не удалось загрузить лидов");

  await host.load("offline.workset");
  bindOfflineWorkset();
  const prepared = await globalThis.TarkelOfflineWorkset?.prepare();
  expect(prepared?.sections.map(({ state }) => state)).toEqual(["ready", "ready", "ready", "ready"]);
  setOnline(false);
  await reload();
  expect(notice()).toMatch(/Оффлайн.*только активные 2026-06-16–2026-07-16 · 27 из 27 · список неполный/s);
});

// The catalogue's reply is held back so that the list arrives first. The badge then has only the
// code to show, and must change without a second reply of leads.
test("a lead that brings only its source's code gets the source's name as soon as the catalogue is there", async () => {
  const { server, host } = await mountScreen("summary", "manager");
  const lead = { id: "1", name: "Зоя Ким", status: "new", attribution: { source_code: "newspaper" } };
  server.switches.refuse({ path: "/api/leads" }, 200, { ok: true, leads: [lead], counts: {} });
  const catalogue = server.switches.hold({ path: "/api/hiring/sources" });
  const badge = () => document.querySelector("[data-hire-source-bucket]")?.textContent;
  await host.navigate("leads");
  await expect.poll(badge).toBe("newspaper");
  catalogue.off();
  await expect.poll(badge).toBe("Газета");
});

// One's own signal counts only when marked remote, and a city is compared trimmed and in lower
// case. Without a city, only attendance that touches interviews counts.
test.each([
  [{ source: "legacy", city: "aksai" }, false],
  [{ source: "legacy", city: " Aksai ", remote: true }, true],
  [{ source: "settings", city: "primorsk" }, false],
  [{ source: "attendance", resources: ["interviews"] }, true],
  [{ source: "team", resources: ["interviews"] }, false],
])("the signal %j concerns the open city: %s", (signal, concerns) => {
  expect(concernsCity(signal, "aksai")).toBe(concerns);
});
