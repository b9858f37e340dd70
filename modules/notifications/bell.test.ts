/*
 * Drives the bell in a real browser page against a server running in the same process. Most tests
 * go through openBell, which mounts the screen, opens the panel and waits until a known entry is
 * listed. The server's switches then hold, refuse or lose replies and deliver checks, so that
 * races and failures happen at a chosen moment. What the person would see is read back from the
 * page, mostly by polling, because the effects arrive asynchronously.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { globals } from "../../lib/globals";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";

const at = <Found extends HTMLElement>(selector: string) => document.querySelector<Found>(selector);
/**
 * Runs of whitespace, no-break spaces included, become one plain space, so expectations can be
 * written with ordinary ones. A missing element reads as an empty string.
 */
const textOf = (selector: string) => at(selector)?.textContent?.replace(/\s+/g, " ").trim() ?? "";
/**
 * Waits until a matching item appears in the panel, and fails by timeout if none does.
 */
const entry = (text: string) =>
  vi.waitUntil(() =>
    [...document.querySelectorAll<HTMLElement>("#notifPanel .notif-item")].find((item) =>
      item.textContent?.includes(text),
    ),
  );
/**
 * If the entry has no such button, the body is returned: the click then hits nothing of use, and
 * the expectation after it fails.
 */
const button = async (text: string, selector: string) =>
  (await entry(text)).querySelector<HTMLButtonElement>(selector) ?? document.body;

/**
 * Pass a server to prepare its data before the bell first reads it. Waiting for the closed shift
 * means the list has loaded when a test goes on. The reads counter takes in writes whose path
 * contains "/read", which includes read-all.
 */
async function openBell(login: string, server = startInProcess()) {
  const mounted = await mountScreen("notifications.bell", login, { server });
  await globals.openNotifications();
  await entry("Смена закрыта");
  return { ...mounted, reads: () => server.switches.requests({ method: "WRITE", path: /\/read/ }).length };
}

test("a merged entry counts once, is read whole, and a poll that left before the mark does not take it back", async () => {
  const { server, reads } = await openBell("manager");
  await expect.poll(() => textOf("#notifBadge")).toBe("3");
  expect(textOf("#notifPanel")).toContain("Повторы объединены · 2");

  // The hold is set before the refresh, and its hit is awaited, so this poll has surely left
  // before the entry is marked as read.
  const held = server.switches.hold({ path: /^\/api\/notifications\?/ });
  void globals.refreshNotifications();
  await held.hit;
  (await entry("Новый лид")).click();
  // The merged entry stands for two notifications, so one click sends two read requests, while the
  // badge falls by one, from 3 to 2.
  await expect.poll(reads).toBe(2);
  expect(at<HTMLDialogElement>("#notifPanel")?.open).toBe(false);
  // Now the old answer arrives, still listing the entry as unread; the badge must come to 2 all
  // the same.
  held.off();
  await expect.poll(() => textOf("#notifBadge")).toBe("2");

  await globals.openNotifications();
  // A refused read-all must leave its button in view, so that the second press below can succeed
  // once the refusal is lifted.
  const refusal = server.switches.refuse({ path: "/api/notifications/read-all" }, 500);
  at("#notifReadAll")?.click();
  await refusal.hit;
  refusal.off();
  expect(at("#notifReadAll")?.hidden).toBe(false);
  at("#notifReadAll")?.click();
  await expect.poll(() => [at("#notifBadge")?.hidden, at("#notifReadAll")?.hidden]).toEqual([true, true]);
});

test("what was read elsewhere takes its number off the application's icon", async () => {
  const server = startInProcess();
  await server.api("manager").post("/api/notifications/read-all", {});
  // The spy has to be in place before the bell mounts, because the call it counts comes with the
  // first load.
  const clear = vi.spyOn(navigator, "clearAppBadge");
  await openBell("manager", server);
  expect([clear.mock.calls.length, at("#notifBadge")?.hidden]).toEqual([1, true]);
});

test("what has come since the last look is not read with all the others", async () => {
  const { server } = await openBell("admin");
  const employee = server.world.cities[0]?.employees[0]?.id ?? "";
  // The check reaches the server without a refresh of the page, so the press on the next line
  // covers only what the bell already knew of.
  server.switches.deliverCheck({ employee, amount: 4321 });
  at("#notifReadAll")?.click();
  const unread = () => [...document.querySelectorAll("#notifPanel .unread")].map((item) => item.textContent);
  // The amount is matched with \s, since the thousands separator may be a no-break space.
  await expect.poll(unread).toEqual([expect.stringMatching(/4\s321/)]);
});

test("unread ones that a busy evening has pushed out of the list are counted under it, also under a filter without any", async () => {
  const { server } = await openBell("admin");
  expect(textOf("#notifList")).not.toContain("Не показано");
  const employee = server.world.cities[0]?.employees[0]?.id ?? "";
  // Sixty checks are more than the list holds, which pushes older unread entries out of it.
  // Different amounts tell the checks apart.
  for (let count = 0; count < 60; count++) server.switches.deliverCheck({ employee, amount: 100 + count });
  await globals.refreshNotifications();
  for (const filter of ["all", "expenses"]) {
    at(`[data-notif-filter=${filter}]`)?.click();
    // The count must be two digits and end the list's text, under the expenses filter too, where
    // none of these checks belongs.
    expect(textOf("#notifList")).toMatch(/Не показано более ранних непрочитанных: \d\d$/);
  }
  at("#notifReadAll")?.click();
  await expect.poll(() => textOf("#notifList")).not.toContain("Не показано");
});

test("a colleague's closing stands under its filter with the workday's takings", async () => {
  const { server } = await openBell("admin");
  const manager = server.api("manager");
  const { body } = await manager.get<{ revision: number; finance: { sum: number } }>(
    `/api/work-day?city=severogorsk&date=${TEST_DATE}`,
  );
  // The commit carries the revision just read, so the server can tell that it was made on the
  // current state of the day.
  const commit = { city: "severogorsk", date: TEST_DATE, status: "closed", plan: 1, expectedRevision: body.revision };
  await manager.post("/api/work-day/commit", commit);
  await globals.refreshNotifications();
  at("[data-notif-filter=shiftend]")?.click();
  const closing = await entry("16.07.2026");
  // All whitespace is removed before comparing, so the grouping of digits in the sum does not
  // matter.
  expect(closing.textContent?.replace(/\s/g, "")).toContain(`сбор${body.finance.sum}₽`);
  expect(at("[data-kind=lead]")).toBeNull();
});

test("a lost reply and a second press make one photographer, and a colleague's late press is refused", async () => {
  const { server, toasts } = await openBell("manager");
  // Counts the employees with this name on the server itself: a repeated approval that created a
  // second one would give 2.
  const team = () => server.world.cities[0]?.employees.filter(({ fullName }) => fullName === "Тимофей Ларин").length;
  const approve = () => button("Тимофей Ларин", "[data-reg-approve]");
  // The approval reaches the server but its reply is lost once, so the page cannot know that the
  // first press worked.
  const loss = server.switches.dropReply({ path: /registrations\/701/, times: 1 });
  (await approve()).click();
  await loss.hit;
  // The poll yields false while the button is disabled, so it reaches 1 only when the button can
  // be pressed again and one message has been shown.
  await expect.poll(async () => (await approve()).matches(":enabled") && toasts.length).toBe(1);
  (await approve()).click();
  await expect.poll(() => toasts.at(-1)).toBe("Фотограф принят ✓");
  expect([team(), textOf(".notif-reg-done")]).toEqual([1, "Одобрено ✓"]);

  // The colleague's refusal goes straight to the server, so the manager's panel still offers the
  // button for a request already decided.
  await server.api("admin").post("/api/registrations/702/reject", {});
  (await button("Марья Ёлкина", "[data-reg-approve]")).click();
  await expect.poll(() => toasts.at(-1)).toBe("Заявка уже отклонена");
});

test("whoever turns a candidate away is told whom", async () => {
  const { open } = await openBell("admin");
  (await button("Марья Ёлкина", "[data-reg-reject]")).click();
  expect(textOf("#confirmDetail")).toContain("Марья Ёлкина. ");
  // Cancelling leaves the request undecided; the test is about the name in the question alone.
  at("#confirmCancelBtn")?.click();

  await open("settings?tab=regs");
  await globals.setupRegAdmin();
  at("[data-reg-reject='701']")?.click();
  expect(textOf("#confirmDetail")).toContain("Тимофей Ларин. ");
  at("#confirmCancelBtn")?.click();
});

test("an entry of another city leads there, to its record behind a filter; a stuck check opens its card", async () => {
  const server = startInProcess();
  const [, second] = server.world.cities;
  const { host } = await openBell("director", server);
  // A search that matches nobody is set first, so the record can be revealed only if following the
  // entry gets past that filter.
  await host.reveal("leads", { kind: "search", text: "никто" });
  (await entry("Алина Лисицына")).click();
  await expect.poll(() => textOf(".is-revealed")).toContain("Алина Лисицына");
  expect([host.state.route, host.city.code()]).toEqual(["leads", second?.code]);

  // Back to severogorsk, so that the next entry again has to switch the city.
  await host.city.select("severogorsk");
  const post = { title: "Осенняя акция", body: "Скидка", city: second?.code, submit: true };
  await server.api("owner").post("/api/posts", post);
  await globals.openNotifications();
  await globals.refreshNotifications();
  (await entry("Осенняя акция")).click();
  await expect
    .poll(() => [host.state.route, textOf(".is-revealed")])
    .toEqual(["posts", expect.stringContaining("Осенняя")]);

  const [person] = second?.employees ?? [];
  server.switches.failDelivery({ employee: person?.id ?? "", amount: 4321, city: second?.code });
  await globals.openNotifications();
  await globals.refreshNotifications();
  (await entry("застрял")).click();
  await expect.poll(() => textOf("dialog[open]")).toMatch(/Чек из бота.*4 321/);
});

test("a check deleted from an older day leads to that day", async () => {
  const server = startInProcess();
  const [manager, day] = [server.api("manager"), { city: "severogorsk", date: "2026-07-15" }];
  const query = String(new URLSearchParams(day));
  const { body } = await manager.get<{ items: { id: string; amount: number }[] }>(`/api/checks?${query}`);
  const [check] = body.items;
  // The closed day is reopened first, so that the manager can delete a check from it.
  await server.api("owner").post("/api/work-day/reopen", { ...day, reason: "Лишний чек" });
  // The amount is sent in minor units, hence the factor of 100: a check of 900 goes out as 90000.
  const seen = { expected_amount_minor: (check?.amount ?? 0) * 100, reason: "Пробит дважды" };
  expect((await manager.send("DELETE", `/api/checks/${check?.id}`, seen)).body).toMatchObject({ ok: true });
  const { host } = await openBell("director", server);
  (await entry("Удалён чек")).click();
  // The screen must stand on the check's own day, the 15th, and not on the current one.
  await expect.poll(() => [host.state.route, host.state.date]).toEqual(["today", day.date]);
});

test("with the sound on, the turn of the hour plays one sample; the first poll after a reload plays none", async () => {
  // Replaces the start of a sample, so nothing is really played and the calls can be counted.
  const play = vi.spyOn(AudioBufferSourceNode.prototype, "start").mockImplementation(() => undefined);
  const { server } = await openBell("owner");
  // A real click from the browser driver is needed here: the sound switch ignores events that are
  // not trusted, such as those from element.click().
  await userEvent.click(at("#notifSound") ?? document.body);
  expect(at("#notifSound")?.ariaPressed).toBe("true");
  const [city] = server.world.cities;
  // Page and server must share one clock, because the sound compares the digest's times with the
  // page's own time.
  const moveTo = (moment: string) => {
    vi.setSystemTime(moment);
    server.switches.setClock(moment);
  };
  moveTo("2026-07-16T18:59:40+03:00");
  server.switches.deliverCheck({ employee: city?.employees[0]?.id ?? "", amount: 900 });
  await globals.refreshNotifications();
  // The polls are 25 seconds apart and the hour ended 5 seconds ago, both within the 90 seconds
  // allowed, and the end falls between the two polls, so the till rings.
  moveTo("2026-07-16T19:00:05+03:00");
  await globals.refreshNotifications();
  await expect.poll(() => play.mock.calls.length).toBe(1);
  // The same digest comes again, but its id has already been noted, so the count stays at one.
  await globals.refreshNotifications();

  await mountScreen("notifications.bell", "owner", { server });
  // The switch is written straight to storage, so the sound is on after the new mount without
  // another press.
  localStorage.setItem(`tkc_hourly_cash_sound:${globals.state.profile?.id}`, "1");
  await globals.openNotifications();
  await entry("Касса сети за час");
  // A trusted click lets the page make sound; without it, silence would prove nothing about the
  // first poll.
  await userEvent.click(at("#notifHeading") ?? document.body);
  await globals.refreshNotifications();
  expect(play).toHaveBeenCalledTimes(1);
});

test("a tapped push leads a photographer to the task, in the cabinet's own sheet", async () => {
  const { server } = await mountScreen("notifications.launch", "photographer");
  const { body } = await server.api("photographer").get<{ tasks: { id: number; title: string }[] }>("/api/my/tasks");
  const [task] = body.tasks;
  // The task is found through entityId and linkRoute; the texts are left empty, so they cannot
  // help.
  await globals.followNotification({
    id: "1",
    kind: "task",
    title: "",
    body: "",
    city: "",
    createdAt: "",
    read: true,
    group: "",
    entityId: `task:${task?.id}`,
    linkRoute: "tasks",
  });
  await expect.poll(() => textOf("#myTasksDialog[open] .is-revealed")).toContain(task?.title);
});
