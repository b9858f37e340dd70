/*
 * Checks the settings screen's about pane against an in-process server, along with the two helpers
 * that prepare a package link. openPane mounts the screen, turns requests for HOSTS.mediaCdnHost
 * back to that same server and records their paths, so one set of server switches steers the
 * version record, the history and the route probes. The tests press controls by their data
 * attributes and wait for the pane's text, because answers arrive after the press.
 */
import { expect, test, vi } from "vitest";
import { HOUR_MS } from "../../lib/durations";
import { globals } from "../../lib/globals";
import { HOSTS, WEB_VERSION } from "../../lib/settings";
import { find } from "../../page/page.fixture";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { apkUpdateHref, normalizedSha256 } from "./android-package";

/**
 * Sixty-four hex digits, the one length that normalizedSha256 lets through.
 */
const DIGEST = "a".repeat(64);
/**
 * Must equal STORAGE_KEY in backup-route.ts, or a check planted by a test is not the one the pane
 * reads.
 */
const CHECK_KEY = "tk:bs-device-check:v1";

/** The backup address is this server, unless the test blocks it. */
async function openPane(server = startInProcess(), login = "manager") {
  const mounted = await mountScreen("settings", login, { server });
  // Taken before the spy replaces it: calling globalThis.fetch inside the mock would call the mock
  // itself without end.
  const send = globalThis.fetch;
  const probes: string[] = [];
  vi.spyOn(globalThis, "fetch").mockImplementation((input, init) => {
    // The base is there for relative inputs such as /assets/app-version.json, which new URL could
    // not parse alone.
    const { origin, pathname } = new URL(String(input), "http://localhost");
    if (origin !== `https://${HOSTS.mediaCdnHost}`) return send(input, init);
    probes.push(pathname);
    // Only the path goes on, so the changing device-check query is dropped.
    return send(pathname, init);
  });
  find("#aboutTabBtn").click();
  await vi.waitFor(() => expect(pane()).toContain("Версия интерфейса"));
  return { ...mounted, probes };
}

const pane = () => find("#aboutPaneBody").textContent ?? "";
const press = (mark: string) => find(`#aboutPaneBody [${mark}]`).click();

test("a newer version is named only when the server has said so, and a failed check is no good news", async () => {
  const { server, toasts } = await openPane();
  // No build is published yet, so the version record cannot be read, and the pane must say so
  // instead of calling the page current.
  await vi.waitFor(() => expect(pane()).toContain(`${WEB_VERSION} · проверка не удалась`));
  expect(pane()).not.toContain("актуальна");
  expect(pane()).toContain("История недоступна");

  const current = server.switches.publishBuild({ web: WEB_VERSION, notes: "<b>Новое</b>" });
  press("data-about-check");
  await vi.waitFor(() => expect(pane()).toContain(`${WEB_VERSION} · актуальна`));
  // The tags show up in textContent only if the notes were painted as text; as markup they would
  // leave just the word between them.
  expect([toasts.at(-1), pane()]).toEqual(["Проверяю…", expect.stringContaining("<b>Новое</b>")]);
  expect(document.querySelector("[data-about-apply]")).toBeNull();
  current.off();

  server.switches.publishBuild({ web: WEB_VERSION + 1 });
  press("data-about-check");
  await vi.waitFor(() => expect(pane()).toContain(`→ ${WEB_VERSION + 1} новее`));
  expect(find("[data-about-apply]").textContent).toBe("Обновить сейчас");
});

test("the history comes once, in the file's order, for either kind", async () => {
  const server = startInProcess();
  const web = [
    { v: 2, date: "02.07.2026", time: "10:00", text: "Второе" },
    { v: 1, date: "01.07.2026", text: "Первое" },
  ];
  // With status 200 this is no failure: it puts the given body in place of the file.
  server.switches.refuse({ path: "/assets/changelog.json" }, 200, { web });
  await openPane(server);
  const list = () => find("#aboutHistList").textContent?.replace(/\s+/g, " ").trim();
  // "v202.07.2026" is v2 directly followed by 02.07.2026, since textContent puts nothing between
  // the two elements. The second entry has no time, so its separator is gone too.
  await vi.waitFor(() => expect(list()).toBe("v202.07.2026 · 10:00 Второе v101.07.2026 Первое"));
  press('data-hist-tab="apk"');
  // The answer had no apk list, which reads as an empty history, not as a missing one. No waiting
  // is needed, as switching tabs repaints from what is already held.
  expect(list()).toBe("Пусто");
  await globals.renderAboutPane();
  expect(server.switches.requests({ path: "/assets/changelog.json" })).toHaveLength(1);
});

test("the backup route is ready only when the gateway and the CRM behind it answer", async () => {
  const server = startInProcess();
  const { toasts, probes } = await openPane(server);
  await vi.waitFor(() => expect(pane()).toContain("БС полностью готова"));
  // Opening the pane with nothing stored starts the automatic check: the gateway first, then the
  // CRM, and no toast.
  expect([probes, toasts]).toEqual([["/edge-health", "/api/v1/health"], []]);

  const check = async (title: string) => {
    press("data-bs-route-check");
    // The second press joins the first.
    press("data-bs-route-check");
    await vi.waitFor(() => expect(pane()).toContain(title));
  };
  server.switches.refuse({ path: "/api/v1/health" }, 200, {
    ok: true,
    data: { service: "tarkel-operations", db: "down" },
  });
  await check("CRM через БС не отвечает");
  server.switches.garble({ path: "/edge-health" });
  await check("БС блокируется");
  // Two probes on opening, two for the CRM that is down, and one for the garbled gateway, after
  // which the CRM is not tried.
  expect(probes).toHaveLength(5);
  // Four presses give two toasts, one for each check that ran.
  expect(toasts).toEqual(Array(2).fill("Проверка БС завершена — смотри подсказку"));
});

// The limit is 24 hours, so 23 stands and 25 does not. "fine" is not a known status, so that
// record is dropped however recent it is. A repeated check costs two probes.
test.each([
  ["of 23 hours ago stands", { status: "ready", latencyMs: 5 }, 23, 0],
  ["of 25 hours ago is repeated", { status: "ready", latencyMs: 5 }, 25, 2],
  ["that says nothing known is repeated", { status: "fine", latencyMs: 5 }, 1, 2],
])("a kept check of the route %s", async (_case, kept, hours, count) => {
  const server = startInProcess();
  await mountScreen("settings", "manager", { server });
  // Written before openPane mounts the screen again, because the route reads its stored check
  // once, when it is created.
  localStorage.setItem(CHECK_KEY, JSON.stringify({ ...kept, checkedAt: Date.now() - hours * HOUR_MS }));
  const { probes } = await openPane(server);
  // A kept "ready" and a repeated one show the same title, so only the number of probes tells them
  // apart.
  await vi.waitFor(() => expect(pane()).toContain("БС полностью готова"));
  await vi.waitFor(() => expect(probes).toHaveLength(count));
});

test("the backup route's link counts as copied only when it was", async () => {
  const { toasts } = await openPane();
  // Both ways of copying are closed at first. Later only execCommand succeeds, and that is enough
  // for the link to count as copied.
  vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("refused"));
  const copy = vi.spyOn(document, "execCommand").mockReturnValue(false);
  press("data-bs-route-copy");
  await vi.waitFor(() => expect(toasts).toEqual(["Не удалось скопировать ссылку"]));
  copy.mockReturnValue(true);
  press("data-bs-route-copy");
  await vi.waitFor(() => expect(toasts[1]).toBe("Ссылка БС скопирована"));
});

test("only the app's own page hands a package to the app, and only with a digest", () => {
  const file = "https://crm.example/app.apk";
  expect(apkUpdateHref(file, DIGEST)).toBe(file);
  // Version 10 is one short of the first version with an updater, so even a good digest leaves the
  // plain file link.
  vi.stubGlobal("TarkelNativeShell", { bundled: true, appVersion: 10 });
  expect(apkUpdateHref(file, DIGEST)).toBe(file);
  vi.stubGlobal("TarkelNativeShell", { bundled: true, appVersion: 11 });
  // The app is new enough now, but without a digest it has nothing to check the package against.
  expect(apkUpdateHref(file, "")).toBe(file);
  expect(apkUpdateHref(file, DIGEST)).toMatch(/^intent:\/\/update\?u=https%3A%2F%2Fcrm.*&sha256=a{64}#Intent;.*;end$/);
  // In turn: a good digest in capitals with whitespace around it, 65 digits, 63 digits, and 64
  // letters that are not hex.
  const digests = [` ${DIGEST.toUpperCase()}\n`, `${DIGEST}a`, DIGEST.slice(1), "g".repeat(64)];
  expect(digests.map(normalizedSha256)).toEqual([DIGEST, "", "", ""]);
});
