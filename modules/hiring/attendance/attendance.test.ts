/*
 * Runs the attendance question and the choice of a responsible person in a real page against an
 * in-process server. A test usually gives the duty, mounts a screen, presses buttons by their
 * visible names, and then checks both the page and the server's own records. Faults, held replies
 * and clock changes come from `server.switches`, and they have to be set before the request they
 * are meant to meet. Session storage outlives a second mount, which is how a reload is played.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { cityByCode } from "../../../server/ground/rights";
import { interviewsOf } from "../../../server/hiring/records";
import { type InProcessServer, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { CITY, MARK, overdueMeeting, RESPONSIBLE } from "./attendance.fixture";

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * Returns a reader, not a text, so that `expect.poll` can look again on each try. It gives
 * undefined when the element is absent, which is how the tests say that no dialog is open.
 */
const textOf = (selector: string) => () => document.querySelector(selector)?.textContent?.replace(/\s+/g, " ").trim();
const asked = textOf(".ha-dialog[open] h2");
const holder = textOf(".ha-holder p");
const CAME = /^Пришел/;

/**
 * A second call with the same server stands for a reload: the screen is built anew, while the
 * server's records and the tab's session storage stay.
 */
async function mount(route: string, login: string, server: InProcessServer) {
  const mounted = await mountScreen(route, login, { server });
  await globals.showHiringAttendance();
  return mounted;
}

/**
 * The duty is given before the screen is mounted, so its first read already finds the overdue
 * meeting. The promise resolves only with the question open, so callers can press an answer at
 * once.
 */
async function questionedManager() {
  const world = overdueMeeting();
  await world.assign("manager");
  const mounted = await mount("hiring.attendance", "manager", world.server);
  await expect.poll(asked).toBe("Кандидат пришел?");
  return { ...world, ...mounted };
}

test("nobody is asked before the duty is given, then only its holder, and only about today's meetings", async () => {
  const { server, meeting, assign, queueOf } = overdueMeeting();
  expect((await queueOf("manager")).items).toEqual([]);
  expect((await assign("manager", 0, "manager")).status).toBe(403);
  expect((await assign("observer")).status).toBe(409);
  // The first assignment makes revision 1. Giving the duty to the same holder again leaves it at
  // 1, and so a different holder sent against 0 is refused as overtaken.
  expect((await assign("manager")).body).toMatchObject({ operationRevision: 1 });
  expect((await assign("manager", 1)).body).toMatchObject({ operationRevision: 1 });
  expect((await assign("admin", 0)).status).toBe(409);

  // Read at UTC+3, 14:42Z is 17:42, one hour after the meeting's 16:42 start and one hour before
  // the present 18:42.
  expect(await queueOf("manager")).toMatchObject({
    items: [{ interviewId: meeting.id, dueAtUtc: "2026-07-16T14:42:00.000Z" }],
    nextDueAtUTC: "2026-07-16T18:15:00.000Z",
  });
  for (const login of ["admin", "recruiter", "observer"]) expect((await queueOf(login)).items).toEqual([]);

  // Losing the city does not erase the assignment: the former holder is asked nothing, and the
  // city's record shows that it requires attention.
  server.switches.takeCity("manager", CITY);
  expect((await queueOf("manager")).items).toEqual([]);
  expect((await server.api("regional").get(`/api/hiring/attendance/city?city=${CITY}`)).body).toMatchObject({
    assignment: { status: "requires_attention" },
  });
});

test("nobody is asked about an archived city, which would take no answer", async () => {
  const { server, assign, queueOf } = overdueMeeting();
  await assign("manager");
  expect((await queueOf("manager")).items).toHaveLength(1);
  // Archived only after the queue has shown its one item, so the empty queue that follows can have
  // no other cause.
  cityByCode(server.world, CITY).isArchived = true;
  expect(await queueOf("manager")).toMatchObject({ items: [], nextDueAtUTC: null });
});

test("neither Escape nor Back dismisses a question, but a reload is free; after the hire their first day is asked about", async () => {
  const { server, meeting } = await questionedManager();
  // `dispatchEvent` returns false when a listener cancels the event, so true means that nothing
  // tries to hold the person back from reloading.
  expect(dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(true);
  await userEvent.keyboard("{Escape}{Escape}{Enter}");
  location.hash = "elsewhere";
  // The question is open already, so a poll alone would pass before the hash change had any
  // effect. The pause gives a wrong dismissal time to happen.
  await sleep(50);
  await expect.poll(asked).toBe("Кандидат пришел?");
  await button(CAME).click();
  await expect.poll(asked).toBeUndefined();
  expect(meeting.status).toBe("completed");
  const card = { city: CITY, full_name: meeting.name, status: "active", hired_at: TEST_DATE };
  await server.api("manager").post("/api/employees", { ...card, interviewId: meeting.id });
  dispatchEvent(new Event("focus"));
  // Waits until the read after the hire is done; without it the missing dialog could just mean
  // that nothing has been loaded yet.
  await expect.poll(() => globals.getCityDutyState()?.ready).toBe(true);
  expect(asked()).toBeUndefined();
  // The other meetings would also be overdue by the next morning and could be asked about first.
  for (const other of interviewsOf(cityByCode(server.world, CITY))) if (other !== meeting) other.status = "cancelled";
  server.switches.setClock("2026-07-17T09:00:00+03:00");
  dispatchEvent(new Event("focus"));
  await expect.poll(asked).toBe("Вышел работать?");
  await button(/^Вышел/).click();
  await expect.poll(asked).toBeUndefined();
  // Revision 2 stands for the two answers, one about the interview and one about the first day.
  expect(meeting).toMatchObject({ status: "completed", firstExitAttendance: "attended", workflowRevision: 2 });
});

test("whoever was not there puts each question off for an hour, also over a reload, and it goes when the duty does", async () => {
  // Registered before anything can fail, so a broken test does not leave the fake date to the
  // tests after it.
  onTestFinished(() => void vi.useRealTimers());
  const { server, assign } = await questionedManager();
  const [, other] = interviewsOf(cityByCode(server.world, CITY));
  // At 18:42 a meeting of 17:00 is overdue as well, so putting off the first question must bring
  // up this one and not close the dialog for good.
  Object.assign(other ?? {}, { time: "17:00" });
  await button("Спросить позже").click();
  await expect.poll(textOf(".ha-dialog[open] .ha-candidate strong")).toBe(other?.name);
  await button("Спросить позже").click();
  expect(asked()).toBeUndefined();
  await mount("hiring.attendance", "manager", server);
  await expect.poll(() => globals.getCityDutyState()?.ready).toBe(true);
  expect(asked()).toBeUndefined();

  // Only `Date` is faked and moved on by 3,600,000 ms, one hour. Real timers keep running, since
  // the polling here depends on them.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3_600_000 });
  dispatchEvent(new Event("focus"));
  await expect.poll(asked).toBe("Кандидат пришел?");
  // The manager's assignment made revision 1, so the withdrawal is sent against 1.
  await assign(null, 1);
  dispatchEvent(new Event("focus"));
  await expect.poll(asked).toBeUndefined();
});

test("a question waits while somebody types, also between two fields", async () => {
  const { server, assign } = overdueMeeting();
  await assign("manager");
  // The queue's reply is held from before the mount until a field has the focus; otherwise the
  // question could open before any typing starts.
  const slow = server.switches.holdReply({ path: /attendance\/pending/ });
  await mount("hiring.attendance", "manager", server);
  const fields = [document.createElement("input"), document.createElement("input")];
  document.body.append(...fields);
  fields[0]?.focus();
  slow.off();
  await expect.poll(() => globals.getCityDutyState()?.ready).toBe(true);
  await userEvent.keyboard("15{Tab}20");
  // That something does not appear cannot be polled for. The wait is long enough for a question to
  // slip in after the Tab, and the two values show that no keystroke went astray.
  await sleep(500);
  expect([asked(), ...fields.map(({ value }) => value)]).toEqual([undefined, "15", "20"]);
  fields[1]?.blur();
  await expect.poll(asked).toBe("Кандидат пришел?");
  for (const field of fields) field.remove();
});

test.each(["dropReply", "garbleReply", "cut"] as const)(
  "%s: the answer survives a reload, is never resent by itself, and its repeat marks once",
  async (fault) => {
    const { server, meeting, toasts } = await questionedManager();
    // The fault strikes once, so the first sending stays unconfirmed and the repeat gets a proper
    // reply.
    server.switches[fault]({ ...MARK, times: 1 });
    await button(/^Не пришел/).click();
    await button("Продолжить работу").click();
    expect(asked()).toBeUndefined();
    expect(toasts.at(-1)).toMatch(/Результат не подтверждён\.$/);
    // Spreading copies the stored entries into a plain object, so the search covers the whole of
    // session storage.
    expect(JSON.stringify({ ...sessionStorage })).not.toContain(meeting.name);

    await mount("hiring.attendance", "manager", server);
    await expect.poll(() => globals.getCityDutyState()?.ready).toBe(true);
    expect(textOf(".ha-pending")()).toContain("Отправок без подтверждения: 1.");
    // Still one request after the reload: the mounted screen has read the journal but has sent
    // nothing from it.
    expect(server.switches.requests(MARK)).toHaveLength(1);
    await button(fault === "cut" ? "Повторить ту же отправку" : "Проверить отправку 1").click();
    await expect.poll(textOf(".ha-pending")).toBeUndefined();
    const [first, second] = server.switches.requests(MARK);
    // The bodies are equal down to the client key, by which the server can tell a repeat from a
    // second answer. Hence revision 1 below, though two requests were made.
    expect(second?.body).toEqual(first?.body);
    expect(meeting).toMatchObject({ status: "no_show", workflowRevision: 1 });
  },
);

// The second column is the question expected afterwards: a confirmed meeting is asked about again,
// a cancelled one is not.
test.each([
  ["confirmed", "Кандидат пришел?"],
  ["cancelled", undefined],
])("an answer about a meeting that a colleague has %s is dropped and blocks nothing", async (status, next) => {
  const { server, meeting, toasts } = await questionedManager();
  // The page does not hear of this change, so the answer still carries the old status and revision
  // and is refused as a conflict. A conflict settles the intent, which is why no unconfirmed
  // sending is left over.
  await server.api("admin").send("PATCH", `/api/interviews/${meeting.id}`, { status });
  await button(CAME).click();
  await expect.poll(() => toasts).toEqual(["Карточку собеседования уже изменили"]);
  await expect.poll(() => globals.getCityDutyState()?.ready).toBe(true);
  expect([asked(), textOf(".ha-pending")()]).toEqual([next, undefined]);
  if (next) await expect.element(button(CAME)).toBeEnabled();
});

test("a reply that comes after a change of city leaves the intent in the journal", async () => {
  const { server, assign } = overdueMeeting();
  await assign("admin");
  const { selectCity } = await mount("hiring.attendance", "admin", server);
  const slow = server.switches.holdReply(MARK);
  await button(/^Не пришел/).click();
  // The request must have reached the server before the city changes, or there would be no reply
  // to come late. The change outdates the flight, so the released reply fails the `isCurrent`
  // check and the intent is never settled.
  await slow.hit;
  await selectCity("primorsk");
  slow.off();
  await expect.element(button("Проверить отправку 1")).toBeEnabled();
});

test("a damaged journal is left alone and lets nothing be answered", async () => {
  const { server, principalOf } = await questionedManager();
  const key = `tarkel:hiring-attendance:pending:v1:${principalOf("manager")}`;
  // Valid JSON, but the entry has no scope key and no body. One such entry makes `readJournal`
  // reject the whole list.
  sessionStorage.setItem(key, '[{"kind":"mark"}]');
  await mount("hiring.attendance", "manager", server);
  await expect.poll(textOf(".ha-dialog .ha-status")).toContain("Недоступна локальная запись");
  await expect.element(button(CAME)).toBeDisabled();
  await button("Продолжить работу").click();
  // The stored text is compared as it stands: closing the question must neither repair nor clear
  // it.
  expect([asked(), sessionStorage.getItem(key)]).toEqual([undefined, '[{"kind":"mark"}]']);
});

test("a withdrawn right takes the candidate off the page", async () => {
  const { server, meeting } = await questionedManager();
  // A 403 makes the desk drop the queue and the city it has read, and the candidate's name has to
  // leave the page with them.
  server.switches.refuse({ path: /attendance/ }, 403);
  await button("Обновить").click();
  await expect.poll(asked).toBeUndefined();
  expect(document.body.textContent).not.toContain(meeting.name);
});

test("the regional manager's choice: refused when overtaken, held when unanswered, then saved once", async () => {
  const { server, assign, principalOf } = overdueMeeting();
  const { toasts } = await mount("settings", "regional", server);
  async function choose(): Promise<void> {
    await button("Изменить").click();
    await expect.element(page.getByLabelText("Ответственный за город")).toBeEnabled();
    await page.getByLabelText("Ответственный за город").selectOptions(principalOf("manager"));
    await button("Сохранить").click();
  }
  await page.getByRole("button", { name: /^Команда/ }).click();
  await page.getByRole("tab", { name: "Команда и доступы" }).click();
  await expect.poll(holder).toBe("Не назначен · Северогорск · Контроль ещё не включён");

  // Somebody else assigns after the page has read revision 0, so the choice below is sent against
  // 0 while the server is already at 1.
  await assign("recruiter", 0, "owner");
  await choose();
  await expect.poll(holder).toBe("Лидия Нестерова · Северогорск");
  expect(toasts).toEqual(["Ответственного за город уже изменили"]);

  server.switches.dropReply({ ...RESPONSIBLE, times: 1 });
  await choose();
  await button("Обновить").click();
  await button("Личное").click();
  await expect.poll(() => toasts.at(-1)).toBe("Сначала завершите или проверьте текущий запрос найма.");
  await button("Повторить ту же отправку").click();
  await expect.element(button("Изменить")).toBeEnabled();
  await expect.poll(holder).toBe("Ольга Громова · Северогорск");
  // The recruiter's assignment made revision 1 and the manager's made 2. That 2 is accepted here
  // shows that the repeated sending did not raise it again.
  expect((await assign("manager", 2)).status).toBe(200);
});
