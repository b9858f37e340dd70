/*
 * Browser tests of the saved-sections viewer, run through the reads that open it. Each test starts
 * with an empty device, signs a tab in, feeds it replies by address and opens the viewer. The
 * checks then look at the text in the page, so they cover captions, code words, the budget and
 * search together. Polling is used where the viewer changes after a delay or in answer to another
 * tab.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../../../lib/async";
import { globals } from "../../../../lib/globals";
import { coldTab, emptyDevice, MANAGER, signedInTab } from "../reads.fixture";
import { showViewer } from "./dialog";

/**
 * Looked up anew at each call, so null means that the dialog has left the page.
 */
const viewer = () => document.getElementById("tarkel-offline-saved-view");
const textsOf = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].map(({ textContent }) => textContent.trim());

beforeEach(async () => {
  await emptyDevice();
  // The tests never call showViewer themselves; it is put under this global name before each one.
  vi.stubGlobal("showSavedReads", showViewer);
});

test("the entry says when nothing is saved, then opens the last section, searches and gives the focus back", async () => {
  const { reads, read } = signedInTab();
  // Gives c1 a title, without which the search for the city's name below would find nothing.
  globals.state.cities = [{ code: "c1", title: "Казань" }];
  const container = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => {
    // Later tests expect the bare "c1" in the context, so the title must not outlive this one.
    globals.state.cities = [];
    container.remove();
  });
  const button = reads.mountEntry(container);
  // Mounting again in the same container must return the existing button and not add a second.
  expect(reads.mountEntry(container)).toBe(button);
  await page.getByRole("button", { name: "Сохранённые разделы" }).click();
  await expect.element(page.getByRole("status")).toHaveTextContent("Нет доступных сохранённых разделов.");

  await read("/api/points?city=c1", { ok: true, city: "c1", points: ["Набережная"] });
  // The read made last is the section that opens first. Its title holds markup, which has to
  // appear as text.
  await read("/api/tasks", {
    ok: true,
    tasks: [{ title: "<b>Позвонить</b>", status: "new", priority: "urgent", done: false }],
  });
  await page.getByRole("button", { name: "Сохранённые разделы" }).click();
  // The status and priority codes come out as words and false as "Нет", in the order of the
  // record's fields.
  await expect.poll(() => textsOf("[data-saved-content] dd")).toEqual(["<b>Позвонить</b>", "Новая", "Срочный", "Нет"]);
  // The query is trimmed and lower-cased, and it matches the city's title though the reply holds
  // only c1.
  await page.getByRole("searchbox").fill("  КАЗАНЬ ");
  await expect.poll(() => textsOf("[data-saved-section]")).toEqual(["Точки города · Город: Казань"]);
  await page.getByRole("button", { name: /Точки города/ }).click();
  // Text items of a list are drawn as paragraphs, not as cards.
  expect(textsOf(".saved-reads-records > p")).toEqual(["Набережная"]);
  await userEvent.keyboard("{Escape}");
  // A single Escape is enough even after a search, and the focus returns to the button that opened
  // the viewer.
  expect([viewer(), document.activeElement]).toEqual([null, button]);
});

test("a long table is cut and says so, and the viewer goes with a preview or another tab's forgetting", async () => {
  const { reads, read, state } = signedInTab();
  // One cell a row makes the count of cells the count of rows: 120 of 200 are drawn. The budget
  // then stands at -80, so the total beside the table gets no card.
  await read("/api/analysis", { ok: true, headers: ["П"], rows: Array(200).fill({ cells: [1] }), total: 5 });
  expect(await reads.openSaved()).toBe(true);
  expect([textsOf("th"), textsOf("td").length, textsOf("dd")]).toEqual([["Уровень П"], 120, []]);
  expect(textsOf("[data-saved-content] .tone-warn").join()).toContain("Показаны первые 120 записей");
  // Switches the tab to viewing as somebody else, upon which the open viewer has to go without
  // being told.
  state.portalAs = "15";
  await expect.poll(viewer).toBeNull();

  const cold = coldTab();
  // The cold tab has nothing to open until coldOpen has run, so the order of these two calls
  // matters.
  expect([await cold.openSaved(), await cold.coldOpen()]).toEqual([false, true]);
  // Called in the first tab, while the viewer now open belongs to the cold one.
  await reads.forget();
  await expect.poll(viewer).toBeNull();
});

test("a table that just fits is not said to be cut", async () => {
  const { reads, read } = signedInTab();
  // The edge of the budget: 120 rows leave exactly 0, and the notice needs a value below zero.
  await read("/api/analysis", { ok: true, headers: ["П"], rows: Array(120).fill({ cells: [1] }) });
  expect(await reads.openSaved()).toBe(true);
  expect([textsOf("td").length, textsOf("[data-saved-content] .tone-warn")]).toEqual([120, []]);
});

test("a code is shown in words, as its folder's name, or not at all", async () => {
  const { reads, read } = signedInTab();
  // The address holds the folder's number 17, and the button is expected to show the name from the
  // reply.
  await read("/api/documents/browse?folder=17", {
    ok: true,
    folder: { name: "Договоры" },
    documents: [{ name: "Аренда", category: "contracts", role: "manager", code: "rent_2" }],
  });
  expect(await reads.openSaved()).toBe(true);
  expect(textsOf("[data-saved-section]")).toEqual(["Документы · Папка: Договоры"]);
  // The last list is the document's card. Its role has a word, while "contracts" and "rent_2" have
  // none and disappear with their captions.
  expect(textsOf("[data-saved-content] dl:last-child dd")).toEqual(["Аренда", "Руководитель"]);
});

// Each case gives the address, the reply, the expected text of the section button and the texts of
// all records joined without a separator. The first one's "c1" and "16.07.2026" therefore read as
// "c116.07.2026".
test.each<[string, object, string, string]>([
  [
    "/api/operations/day-plan?city=c1&date=today",
    { city: "c1", businessDate: "2026-07-16" },
    "План рабочего дня · Город: c1 · Дата: 16.07.2026",
    "c116.07.2026",
  ],
  [
    "/api/employees?city=c1&projection=directory",
    { employees: [{ full_name: "Вера Зимина" }] },
    "Команда · Город: c1 · Вид списка: краткий",
    "Вера Зимина",
  ],
  [
    "/api/tasks/assignees",
    {
      offlineCreateFilesProtocol: 3,
      offlineActor: { uid: "7", aid: null, employeeId: null, readOnly: false, role: "manager", cities: ["c1"] },
      offlineExpiresAt: Date.now() + 3_600_000,
      assignees: [{ full_name: "Вера Зимина" }],
    },
    "Исполнители задач · Раздел в сохранённом контексте",
    "Вера Зимина",
  ],
])("%s: neither codes nor the reader's own rights are shown", async (address, reply, section, records) => {
  const { reads, read } = signedInTab();
  await read(address, { ok: true, ...reply });
  expect(await reads.openSaved()).toBe(true);
  expect(textsOf("[data-saved-section]")).toEqual([section]);
  // Compared for equality, so one extra field, such as a city from offlineActor, would fail the
  // case.
  expect(textsOf(".saved-reads-records dd, .saved-reads-records > p").join("")).toBe(records);
});

test("a photographer finds the free times of a week, and a lesson as its author has laid it out", async () => {
  // The profile is an employee's, since both addresses below are read in that role.
  const { reads, read } = signedInTab({ profile: { ...MANAGER, role: "employee", employee_id: "101" } });
  await read("/api/my/open-slots?week=2026-07-20", {
    ok: true,
    openSlots: [{ slotDate: "2026-07-21", slotTime: "13:00" }],
  });
  await read("/api/academy/lesson?id=5", { ok: true, lesson: { title: "Свет", body: "**Тень**\n- слева\n- справа" } });
  expect(await reads.openSaved()).toBe(true);
  await page.getByRole("button", { name: /урок/ }).click();
  // The lesson's marks must become elements: bold text and two list items, not asterisks and
  // hyphens.
  expect([textsOf(".saved-reads-records b"), textsOf(".saved-reads-records li")]).toEqual([
    ["Тень"],
    ["слева", "справа"],
  ]);
  await page.getByRole("button", { name: /Свободные смены/ }).click();
  // The date is dotted, while a time without a date stays as it was stored.
  expect(textsOf(".saved-reads-records dd")).toEqual(["21.07.2026", "13:00"]);
});

test("the viewer stays while the rooms of the chat are only confirmed, and goes with a lost one", async () => {
  const { reads, read } = signedInTab();
  // The replies differ only in their room ids, so what the viewer does depends on the list alone.
  const readRooms = (...ids: string[]) => {
    const actor = { id: "t:7" };
    const items = ids.map((id) => ({ id }));
    return read("/api/team-chat/rooms", { ok: true, items, actor, coldTextProtocol: 1, sessionPrincipal: "tg:7" });
  };
  await readRooms("a", "b");
  expect(await reads.openSaved()).toBe(true);
  // The same rooms again: a new read that takes nothing away must leave the viewer open.
  await readRooms("a", "b");
  // It looks once a second.
  await sleep(1500);
  expect(viewer()).not.toBeNull();
  // Room b is now missing, and a lost room has to close what may still show it.
  await readRooms("a");
  await expect.poll(viewer).toBeNull();
});
