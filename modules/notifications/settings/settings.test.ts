/*
 * Drives the notifications tab in a real browser and compares what the screen shows with what the
 * test server has kept. Requests can be held or refused, so the tests decide in which state a
 * later press finds the page. A second login or a direct call to the API plays the colleague or
 * the other device. Since saves finish in their own time, results that depend on them are polled
 * for.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type {
  NotificationPrefsReply,
  NotificationsReply,
  NotificationTemplatesReply,
} from "../../../contracts/notifications";
import { find } from "../../../page/page.fixture";
import { mountScreen } from "../../../tests/support/mount-screen";

/**
 * One kind has a switch for each channel, so both marks are needed to find it.
 */
const switchOf = (kind: string, channel = "push") =>
  find<HTMLInputElement>(`[data-notif-kind="${kind}"][data-notif-channel="${channel}"]`);
const field = (part: "title" | "body", key: string) => find(`[data-ntpl-key="${key}"][data-ntpl-field="${part}"]`);

/**
 * Returns once the first switch is drawn, so the tests may press at once. `kept` asks the server
 * anew at each call and thus tells what is stored, whatever the screen shows.
 */
async function openTab(login: string) {
  const mounted = await mountScreen("settings", login);
  await page.getByRole("tab", { name: "Уведомления", exact: true }).click();
  await expect.poll(() => document.querySelector("[data-notif-kind]")).toBeTruthy();
  const api = mounted.server.api(login);
  async function kept(kind: string) {
    const { items } = (await api.get<NotificationPrefsReply>("/api/notifications/prefs")).body;
    return items.find((item) => item.kind === kind);
  }
  return { ...mounted, api, kept };
}

test("a refused switch springs back, and the one pressed after it holds", async () => {
  const { server, toasts, kept } = await openTab("manager");
  const held = server.switches.hold({ method: "POST", path: "/api/notifications/prefs", times: 1 });
  switchOf("task").click();
  // The hold must have caught the first save before the refusal is set up; otherwise the refusal
  // could fall on "task" instead of on the next request, the push of "lead".
  await held.hit;
  server.switches.refuse({ method: "POST", path: "/api/notifications/prefs", times: 1 }, 422);
  switchOf("lead").click();
  switchOf("lead", "inApp").click();
  // No reply has come yet: one save is held and two are waiting, and all three switches already
  // show off.
  expect([switchOf("task").checked, switchOf("lead").checked, switchOf("lead", "inApp").checked]).toEqual([
    false,
    false,
    false,
  ]);
  held.off();
  await expect.poll(() => toasts).toHaveLength(1);
  // The third save is built after the second was refused, so it carries push: true and doesn't
  // bring the refused choice in with it.
  await expect.poll(() => kept("lead")).toMatchObject({ inApp: false, push: true });
  await expect.poll(() => switchOf("lead").checked).toBe(true);
  expect([switchOf("task").checked, switchOf("lead", "inApp").checked]).toEqual([false, false]);
  expect(await kept("task")).toMatchObject({ push: false });
  // A manager here may not edit for all, so neither the presets nor the texts are asked for.
  expect(server.switches.requests({ path: /notifications\/(role-defaults|templates)/ })).toEqual([]);
});

test("a typed text outlives switches and another text's save, and arrives with both lines", async () => {
  const { toasts, api } = await openTab("owner");
  await expect.poll(() => document.querySelector("[data-notif-texts=check]")).toBeTruthy();
  find("[data-notif-texts=check]").click();
  await userEvent.click(field("body", "check"));
  await userEvent.keyboard("{Control>}a{/Control}{Delete}Принят{Enter}");
  // The body had the focus last, so the chip goes there. A blank follows it, and the caret stands
  // after that blank, ready for the next word.
  find("[data-ntpl-of=check][data-ntpl-insert=sum]").click();
  await userEvent.keyboard("сегодня");
  await userEvent.click(field("title", "check_deleted"));
  // Enter does nothing in a title, so the exclamation mark is all that is added.
  await userEvent.keyboard("{End}{Enter}!");

  // The switch repaints the grid, and the save after it replaces the whole list of templates. The
  // unsaved text of "check" has to come through both.
  switchOf("task").click();
  find("[data-ntpl-save=check_deleted]").click();
  await expect.poll(() => toasts).toEqual(["Текст сохранён"]);
  // The first press closes the editor and the second opens it, so the fields are made anew and
  // filled from the draft.
  find("[data-notif-texts=check]").click();
  find("[data-notif-texts=check]").click();
  expect(field("body", "check").textContent).toBe("Принят\nСумма сегодня");

  find("[data-ntpl-save=check]").click();
  await expect.poll(() => toasts).toHaveLength(2);
  find("[data-ntpl-test=check]").click();
  await expect.poll(() => toasts).toHaveLength(3);
  const [newest] = (await api.get<NotificationsReply>("/api/notifications?limit=50")).body.items;
  // The amount may be written with a blank that doesn't break, which \s matches too.
  expect(newest?.body).toMatch(/^Принят\n4\s500\s₽ сегодня$/);

  // Empty words are sent, and the factory's text comes back as two chips with a dot between them.
  find("[data-ntpl-reset=check]").click();
  await expect.poll(() => field("body", "check").textContent).toBe("Город · Время");
});

test("a text that a colleague has saved meanwhile shows under one's own, and the second press saves", async () => {
  const { server, api } = await openTab("owner");
  await expect.poll(() => document.querySelector("[data-notif-texts=check]")).toBeTruthy();
  find("[data-notif-texts=check]").click();
  await userEvent.click(field("body", "check"));
  await userEvent.keyboard("{Control>}a{/Control}{Delete}Мой текст");
  const colleague = { key: "check", title: "Новый заголовок", body: "Текст коллеги" };
  // The page still holds the text from before this save, so its own save names an outdated
  // `before` and meets a conflict.
  await api.post("/api/notifications/templates", colleague);
  find("[data-ntpl-save=check]").click();
  await expect.poll(() => document.querySelector(".field-theirs")?.textContent).toContain("Текст коллеги");
  // The title was not typed over and follows the colleague's; the body was, and stays.
  expect([field("title", "check").textContent, field("body", "check").textContent]).toEqual([
    "Новый заголовок",
    "Мой текст",
  ]);
  // The conflict has made the page read the texts again, so this time `before` matches what is
  // stored.
  find("[data-ntpl-save=check]").click();
  const stored = async () =>
    (await server.api("owner").get<NotificationTemplatesReply>("/api/notifications/templates")).body.items;
  await expect.poll(stored).toContainEqual(expect.objectContaining({ ...colleague, body: "Мой текст" }));
});

test("a role's preset applies to whoever has not chosen, and a choice of one's own wins", async () => {
  const { server, kept } = await openTab("owner");
  const own = await kept("task");
  await page.getByRole("button", { name: "Руководитель", exact: true }).click();
  switchOf("task").click();
  const managers = async () =>
    (await server.api("manager").get<NotificationPrefsReply>("/api/notifications/prefs")).body.items;
  await expect.poll(managers).toContainEqual(expect.objectContaining({ kind: "task", push: false }));
  // Changing the managers' preset leaves the owner's own switch as it was.
  expect(await kept("task")).toEqual(own);
});

test("a choice made on one device leaves those of the other alone", async () => {
  const { server, api, kept } = await openTab("owner");
  const managers = async () =>
    (await server.api("manager").get<NotificationPrefsReply>("/api/notifications/prefs")).body.items;
  // These three posts go past the open page, which still shows the earlier state when its switches
  // are pressed below.
  const other = { extras: { quietHours: { enabled: true } }, changed: ["quietHours.enabled"] };
  await api.post("/api/notifications/extras", other);
  await api.post("/api/notifications/prefs", { prefs: [{ kind: "task", inApp: false }] });
  await api.post("/api/notifications/role-defaults", { role: "manager", prefs: [{ kind: "lead", push: false }] });

  find("[data-notif-rule='dailyDigest.enabled']").click();
  switchOf("task").click();
  // The page sends its outdated inApp along with push, but `changed` names push alone, so the
  // other device's inApp: false holds.
  await expect.poll(() => kept("task")).toMatchObject({ inApp: false, push: false });
  expect((await api.get<NotificationPrefsReply>("/api/notifications/prefs")).body.extras).toMatchObject({
    quietHours: { enabled: true },
    dailyDigest: { enabled: true },
  });
  // Nobody pressed this switch here: the quiet hours arrive with a reply of the server.
  await expect.poll(() => find<HTMLInputElement>("[data-notif-rule='quietHours.enabled']").checked).toBe(true);

  await page.getByRole("button", { name: "Руководитель", exact: true }).click();
  switchOf("task").click();
  await expect.poll(managers).toContainEqual(expect.objectContaining({ kind: "task", push: false }));
  // The preset's whole list was sent from outdated data, and the "lead" set elsewhere still
  // stands.
  expect(await managers()).toContainEqual(expect.objectContaining({ kind: "lead", push: false }));
});
