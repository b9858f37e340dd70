/*
 * Runs the workset in a browser page against a test server whose switches refuse, delay or cut
 * single paths and record requests. The earlier tests go through the public workset, from button
 * or call to the resulting status. The last one writes snapshot rows by hand and reads them back
 * as a joined hiring list. Together they cover what is downloaded again, what stops a run and
 * which copies count as proof.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { bindOfflineWorkset } from "../../../app/startup/workset-context";
import type { WorksetBridge, WorksetStatus } from "../../../contracts/workset";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { deriveContext } from "./context";
import { hiringSaved } from "./hiring-pages";
import { hiringPath } from "./plan";

async function start(login = "manager") {
  const mounted = await mountScreen("offline.workset", login);
  const { TarkelOfflineWorkset: workset, TarkelPWA: outbox } = globalThis;
  // Both globals are needed by the tests below, so a page without them fails here with a clear
  // message.
  if (!workset || !outbox) throw new Error("The page lacks the offline layer");
  bindOfflineWorkset();
  return { ...mounted, workset, outbox, switches: mounted.server.switches };
}

const stateOf = ({ sections }: WorksetStatus, id: string) => sections.find((section) => section.id === id);

test("a manager prepares the day by hand, and finds a point among the saved sections", async () => {
  const { workset, switches } = await start();
  const card = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => card.remove());
  // One refused section leaves the run to finish, with tasks as an error and points ready.
  switches.refuse({ path: "/api/tasks" }, 500);
  workset.mountEntry(card)?.click();
  const panel = page.getByRole("dialog", { name: "Подготовить работу без связи" });
  await expect.element(panel).toHaveTextContent("Рабочий день · Не подготовлено");
  await panel.getByRole("button", { name: "Подготовить", exact: true }).click();
  await expect.element(panel.getByRole("status")).toHaveTextContent("Подготовка завершена.");
  for (const section of ["Точки города · Готово", "Задачи города · Ошибка"]) {
    await expect.element(panel).toHaveTextContent(section);
  }

  const reads = () => ["/api/points", "/api/tasks"].map((path) => switches.requests({ path }).length);
  await Promise.all([workset.prepare({ retry: true }), workset.prepare({ retry: true })]);
  // Points were proven by the first run and are not asked again. Tasks are asked once more, not
  // twice, because the two simultaneous calls share one run.
  expect(reads()).toEqual([1, 2]);

  await panel.getByText("Другие действия").click();
  await panel.getByRole("button", { name: "Закрепить хранение" }).click();
  await expect.element(panel.getByRole("status")).toHaveTextContent(/закреп/);
  await panel.getByRole("button", { name: "Сохранённые разделы" }).click();
  await page.getByRole("searchbox").fill("набережная");
  await expect.element(page.getByText("Найдено разделов: 1")).toBeVisible();
  globalThis.TarkelOfflineReads?.close();
});

// Only the acting person's own waiting writes hold up a preparation: with one of those no points
// are requested, with another actor's they are requested once.
test.each([
  ["own", /Очередь имеет приоритет/, 0],
  ["somebody else's", /Подготовка завершена/, 1],
])("with %s failed write in the queue", async (whose, message, reads) => {
  const { workset, outbox, switches } = await start();
  const actorRef = whose === "own" ? outbox.actingRef() : "tg:999";
  const entry = { id: "1", path: "/api/my/check", body: {}, meta: {}, createdAt: 1, attempts: 1, lastError: "" };
  await outbox.putQueued({ ...entry, actorRef, status: "failed" });
  // The queue has to come to rest first, so that the preparation meets a settled failed entry and
  // not a sync in progress.
  await expect.poll(() => outbox.OFFLINE.syncing).toBe(false);
  expect((await workset.prepare()).message).toMatch(message);
  expect(switches.requests({ path: "/api/points" })).toHaveLength(reads);
});

test("a pause records no failure, and a copy from the device is no preparation", async () => {
  const { workset, switches } = await start();
  const paused = workset.subscribe((status) => {
    if (stateOf(status, "workday")?.state !== "preparing") return;
    // Unsubscribes before pausing, because the pause itself refreshes and could call this listener
    // again.
    paused();
    workset.pause();
  });
  // The delay of 5 seconds stays under the 20-second section limit, so the pause and not the
  // timeout ends these downloads.
  const slow = switches.delay({ path: /^\/api\/(work-day|employees)/ }, 5000);
  const afterPause = await workset.prepare();
  // The aborted section is missing rather than failed, as load records no error once the run has
  // been stopped.
  expect([afterPause.message, stateOf(afterPause, "workday")?.state]).toEqual(["Подготовка приостановлена", "missing"]);

  slow.off();
  // Leaves a recorded failure for points, without which the last run would accept the copy stored
  // below and not download at all.
  const refusal = switches.refuse({ path: "/api/points" }, 500);
  await workset.prepare();
  refusal.off();
  const points = `/api/points?city=${globals.currentCity()}`;
  // An ordinary read stores a copy, which can then answer when the path is cut. The preparation
  // must refuse that answer, since it does not come from the server.
  await fetch(points);
  await globalThis.TarkelOfflineReads?.whenReadSaved(points);
  switches.cut({ path: "/api/points" });
  expect(stateOf(await workset.prepare(), "points")).toMatchObject({
    state: "failed",
    message: "Нужно свежее подтверждение сервера",
  });
});

test("a failed section is prepared by the next attempt, although the open screen has stored it meanwhile", async () => {
  const { workset, outbox, switches } = await start();
  const refusal = switches.refuse({ path: /^\/api\/(work-day|tasks)/ }, 500);
  const { sections } = await workset.prepare();
  refusal.off();
  const failed = sections.filter(({ state }) => state === "failed").map(({ path }) => path);
  // Sections keep the order of the plan, where the work day comes before the tasks.
  const [day = "", tasks = ""] = failed;
  // Both replies are now stored by other means, but their failures are still recorded, so the next
  // run has to load them again.
  await outbox.readTasks(tasks);
  await globalThis.TarkelOfflineOperations?.read(day, { cache: "no-store" });
  expect(await globalThis.TarkelOfflineOperations?.whenReadSaved(day)).toBe(true);
  // The overall state is ready only if every section is, so this also proves that the two old
  // failures are gone.
  expect([failed.length, (await workset.prepare({ retry: true })).state]).toEqual([2, "ready"]);
});

test("nothing is prepared for an observer or with offline access off", async () => {
  const { workset } = await start("observer");
  expect(await workset.prepare()).toMatchObject({
    state: "unavailable",
    message: "Подтвердите аккаунт и доступ к городу с интернетом",
  });
  // Replaces just the switch and keeps the other members; status has to report the block without a
  // run being started.
  vi.stubGlobal("TarkelOfflineAccess", { ...globalThis.TarkelOfflineAccess, isEnabled: () => false });
  expect((await workset.status()).message).toBe("Офлайн-доступ выключен на этом устройстве");
});

// Columns: the case, the records on each stored page, the total that the pages claim, and the
// expected summary, where null means the whole list is refused. In the short-page case 99 and 50
// do add up to 149, so only the rule of full pages rejects it. In the largest case the fourth page
// is stored but not read.
test.each<[string, number[], number, object | null]>([
  ["one page", [70], 70, { preparedCount: 70, complete: true }],
  ["three pages", [100, 100, 50], 250, { preparedCount: 250, complete: true }],
  ["more than fits", [100, 100, 100, 100], 400, { preparedCount: 300, complete: false }],
  ["a short page in the middle", [99, 50], 149, null],
  ["fewer than the total", [100, 20], 121, null],
])("prepared leads of %s", async (_kind, sizes, total, expected) => {
  const { outbox } = await start();
  const { profile, summaryCity: city } = globals.state;
  const bridge: WorksetBridge = {
    getContext: () => ({ profile, city, profileKind: "hr", timeZone: "UTC", preview: false }),
    // This day makes the leads path run from 2026-07-01 to 2026-07-31, the dates that the stored
    // replies below must echo.
    cityOperationalDateIso: () => "2026-07-31",
    request: fetch,
  };
  const context = deriveContext(bridge);
  const owned = { schema: 1, actorRef: context.actor, personalScope: context.scope, savedAt: Date.now() };
  // Without an identity row hiringPages stops at once, and the refused cases would pass for the
  // wrong reason.
  await outbox.snapshotRow("identity", { ...owned, profile, cities: [] });
  for (const [index, size] of sizes.entries()) {
    const hasMore = index < sizes.length - 1;
    const list = {
      protocol: 1,
      entity: "lead",
      city,
      active: true,
      from: "2026-07-01",
      to: "2026-07-31",
      limit: 100,
      total,
    };
    const paging = {
      hasMore,
      complete: sizes.length === 1,
      snapshot: "a".repeat(64),
      nextCursor: hasMore ? `p${index + 1}` : null,
    };
    // Ids go on across pages, with the second page starting at 101, so no case fails because of
    // duplicates.
    const leads = Array.from({ length: size }, (_, row) => ({ id: index * 100 + row + 1, status: "new" }));
    const payload = { ok: true, city, leads, offlinePreparation: { ...list, ...paging } };
    // The key must equal the one built while reading: the first page has the plain path, and page
    // index 1 has the cursor p1 that the page before it announced.
    await outbox.snapshotRow(`${context.actor}|${hiringPath("leads", context)}${index ? `&cursor=p${index}` : ""}`, {
      ...owned,
      payload,
    });
  }
  // A refused list gives null instead of a response, which the optional call turns into undefined.
  const reply = await (await hiringSaved(`/api/leads?city=${city}`, context))?.json();
  if (expected) expect(reply).toMatchObject({ offlinePreparation: expected, counts: { new: reply.leads.length } });
  else expect(reply).toBeUndefined();
  // A filtered request is refused even where the full list is prepared, as the saved list stands
  // for the unfiltered one alone.
  expect(await hiringSaved(`/api/leads?city=${city}&status=new`, context)).toBeNull();
});
