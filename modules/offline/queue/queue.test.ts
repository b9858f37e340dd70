/*
 * Checks in a real browser what a person sees of the writes that wait on the device, and what they
 * can do with them. Most tests mount a screen, cut the connection and put entries straight into
 * the device's storage with `store`, so a refusal or a conflict needs no server. They then draw
 * either a screen's panel with `renderWaitingActions` or the dialog with `openDeviceQueue`, and
 * read titles, texts and buttons. An entry has to be stored before the panel or dialog is opened.
 * Expected texts are Russian, as the interface shows them.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { OutboxEntry, OutboxKind, WriteBody } from "../../../contracts/outbox";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { pwa } from "../outbox";
import { reminderScope } from "../outbox/rights";

const REMOVE = { name: "Убрать отклонённое предложение" };
const CITY = "severogorsk";

/**
 * Shared by all tests of the file and never set back, so no two entries get the same id.
 */
let made = 0;

/**
 * `changes` is spread last and replaces whole fields: a caller that passes its own `meta` must
 * repeat `kind` in it, or the entry loses it.
 */
function store(kind: OutboxKind, path: string, body: WriteBody, changes: Partial<OutboxEntry> = {}): Promise<void> {
  // The id is evaluated first and raises the counter, so `createdAt` gets the same number: the
  // first entry is `entry-1`, made at 1. Later calls therefore count as later writes.
  const own = { id: `entry-${++made}`, actorRef: pwa.actingRef(), createdAt: made, attempts: 0, lastError: "" };
  return pwa.putQueued({ ...own, status: "pending", path, body, meta: { kind }, ...changes });
}

/**
 * The screen is mounted while there is still a connection. `place` is an empty panel of the test's
 * own at the top of `main`; a test narrows it through its `dataset` and then has it drawn.
 */
async function mountOffline(login: string) {
  const screen = await mountScreen("offline.queue", login);
  screen.setOnline(false);
  const place = document.createElement("div");
  document.querySelector("main")?.prepend(place);
  onTestFinished(() => place.remove());
  return { ...screen, place };
}

/**
 * The titles come in the order of the page, so comparing the whole list checks the order of the
 * cards too.
 */
const titlesIn = (place: Element) => [...place.querySelectorAll("h3")].map(({ textContent }) => textContent);

// Each row gives the panel's data attributes and the titles that must be left of the same six
// writes. No attributes means no narrowing, and still only five titles, as the comment on a task
// has none here. Lead 8 is found under `hiring-edit` and `/api/leads/` although its write is a
// `hiring-command` sent to `/api/interviews`.
test.each<[DOMStringMap, string[]]>([
  [{}, ["Заметка · 2026-07-01", "Заметка · 2026-07-02", "Правка лида №7", "Правка лида №8", "Купить бумагу"]],
  [{ city: CITY, offlineKind: "summary-note" }, ["Заметка · 2026-07-01"]],
  [{ offlineKind: "hiring-edit", entityPrefix: "/api/leads/" }, ["Правка лида №7", "Правка лида №8"]],
  [{ entityPath: "/api/leads/7/status" }, ["Правка лида №7"]],
  [{ city: "zarechye" }, ["Заметка · 2026-07-02", "Купить бумагу"]],
  [{ offlineKind: "shift" }, []],
])("a screen's panel narrowed by %j", async (fields, titles) => {
  const { place } = await mountOffline("owner");
  await store("summary-note", "/api/summary-notes", { city: CITY, date: "2026-07-01", note: "Дождь" });
  await store("summary-note", "/api/summary-notes", { city: "zarechye", date: "2026-07-02" });
  await store("hiring-edit", "/api/leads/7/status", { city: CITY, status: "callback" });
  await store("hiring-command", "/api/interviews", { city: CITY, action: "convert", leadId: 8 });
  // A task for two cities: it has to turn up under `zarechye` although that city stands second in
  // the list.
  await store("task-create", "/api/tasks", { title: "Купить бумагу", expectedCities: [CITY, "zarechye"] });
  await store("task-comment", "/api/tasks/5/action", { text: "Готово" });
  Object.assign(place.dataset, fields);
  await pwa.renderWaitingActions(place);
  expect(titlesIn(place)).toEqual(titles);
  // With nothing to show the section stays in the page but hidden. Were it missing, `undefined`
  // would fail against either boolean.
  expect(place.querySelector("section")?.hidden).toBe(!titles.length);
});

// The body has no id, so `recordOf` finds no record and `isShownHere` holds on the tasks screen.
// From the dialog the same entry does have an opener, which ends at the waiting card itself.
test("a new record that waits is found on its screen, where its card leads nowhere further", async () => {
  const { setOnline } = await mountScreen("tasks", "manager");
  setOnline(false);
  await store("task-create", "/api/tasks", { title: "Купить бумагу", expectedCities: [CITY] });
  await pwa.renderWaitingActions(document.querySelector<HTMLElement>("#tasksPage .task-queue"));
  // Looked up afresh at each call, so that a redraw of the panel between two steps does not leave
  // the test with a detached element.
  const card = () => document.querySelector("#tasksPage [data-offline-actions] [data-key]");
  expect(card()?.textContent).toContain("Купить бумагу");
  expect(card()?.textContent).not.toContain("Открыть");
  await globals.openDeviceQueue();
  await page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("button", { name: "Открыть" }).click();
  await expect.poll(() => card()?.className).toContain("is-revealed");
});

test("a note in conflict shows both texts, cannot be sent again, and goes only after a yes", async () => {
  const { place } = await mountOffline("manager");
  const refusal = { status: "failed", lastError: "Уже изменена", conflict: { currentNote: "<b>Снег</b>" } } as const;
  await store("summary-note", "/api/summary-notes", { city: CITY, date: "2026-07-01", note: "Дождь" }, refusal);
  await pwa.renderWaitingActions(place);
  // The tags are expected as visible characters: a note from the server has to be shown as text.
  // Were it parsed as markup, `<b>` would be gone from the text content and the pattern would
  // fail.
  await expect.element(place).toHaveTextContent(/Дождь.*На сервере: <b>Снег<\/b>\. Ваш текст сохранён выше\./);
  // The full list in its order. It has no button for sending again, which is how the test proves
  // that a conflict cannot be repeated.
  const buttons = ["Открыть", "Скопировать текст", REMOVE.name];
  expect([...place.querySelectorAll("button")].map(({ textContent }) => textContent)).toEqual(buttons);
  // The refusal has to come first: it leaves the entry in place for the second round, while a yes
  // would leave nothing to click.
  for (const [answer, left] of [
    ["Отмена", 1],
    ["Убрать", 0],
  ] as const) {
    await page.getByRole("button", REMOVE).click();
    // Without `exact` the name "Убрать" would also fit the longer name of the card's own button,
    // and the locator would find two.
    await page.getByRole("button", { name: answer, exact: true }).click();
    await expect.poll(() => titlesIn(place)).toHaveLength(left);
    // The storage is asked as well, since a card could vanish from the panel while its entry
    // stays.
    expect(await pwa.queuedEntries()).toHaveLength(left);
  }
});

test("a refused task offers its text where the form for tasks does not open, as in a cabinet that a manager looks at", async () => {
  const { host } = await mountOffline("owner");
  // In this mode `openerOf` looks only among the cabinet's tabs. None of them fits `/api/tasks`,
  // so the card has nowhere to lead and must offer its text.
  host.state.portalMode = true;
  const body = { title: "Купить бумагу", expectedCities: [CITY] };
  await store("task-create", "/api/tasks", body, { status: "failed", lastError: "Такой файл не принимается" });
  await globals.openDeviceQueue();
  const card = page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("group");
  await expect.element(card).toHaveTextContent(/Скопировать текст/);
  await expect.element(card).not.toHaveTextContent("Изменить");
});

test("a reminder that was changed elsewhere says when it comes by its city's clock", async () => {
  const { place } = await mountOffline("manager");
  // The offset is what has to be added to local time to get UTC, so -180 means three hours ahead:
  // 06:00 UTC is shown as 09:00.
  const current = { text: "Касса", nextFireUtc: "2026-07-18 06:00", tzOffsetMin: -180 };
  const refusal = { status: "failed", lastError: "Уже изменено", conflict: { current } } as const;
  const meta = { kind: "reminder-edit", personalScope: reminderScope() } as const;
  await store("reminder-edit", "/api/reminders/7", { text: "Сдать кассу" }, { ...refusal, meta });
  place.dataset.offlineKind = "reminders";
  await pwa.renderWaitingActions(place);
  await expect.element(place).toHaveTextContent("На сервере: Касса · 18.07 09:00");
});

test("a refused edit of the own card names who stands there now", async () => {
  const { server, setOnline } = await mountScreen("offline.queue", "photographer");
  // Has to come before the connection is cut, while the profile can still be fetched.
  await pwa.readOwn("profile");
  setOnline(false);
  await pwa.enqueueOwn("profile-edit", { full_name: "Анна Громова" });
  const colleague = { full_name: "Анна Седова", telegram: "", vk_user_id: null };
  // Goes to the server past the screen, which is still offline. When the connection returns, the
  // queued edit meets a card that has changed since it was read, and is refused.
  await server.api("photographer").post("/api/my/profile", colleague);
  setOnline(true);
  await globals.openDeviceQueue();
  const card = page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("group");
  await expect.element(card).toHaveTextContent(/Анна Громова.*Анна Седова/);
});

const BOOKING = { id: "s7", name: "Глеб Орлов", slot_date: "2026-07-19", slot_time: "11:00" };
const MEETING = { name: "Зоя Ким", status: "planned", scheduledAt: "2026-07-16 19:30" };
/**
 * The edit below spreads this record and also has it as its baseline. Only phone and telegram
 * differ, so `typedValues` drops the unchanged name and tells just those two.
 */
const ADA = { id: "9", full_name: "Ада Новикова", phone: "+79005550111", telegram: "" };

// A row holds what is checked, the entry's kind, path, body and extra `meta`, and the text its
// card must have. Sums in `_minor` fields are hundredths: 60_000 reads as 600 ₽. Both stakes of
// the duel are 10, but only participant A's field has a label, so the stake is said once. The last
// bonus, 200, also occurs in 20.07.2026 read without its dots, and must be said all the same.
test.each<[string, OutboxKind, string, WriteBody, OutboxEntry["meta"], RegExp]>([
  [
    "an interview's new day and hour",
    "hiring-command",
    "/api/interviews/7",
    {
      city: CITY,
      action: "edit",
      name: "Зоя Ким",
      scheduledDate: "2026-07-18",
      time: "21:00",
      expectedCurrent: MEETING,
    },
    {},
    /Зоя Ким.*18\.07\.2026.*21:00/,
  ],
  [
    "a callback's time",
    "hiring-edit",
    "/api/leads/7/status",
    { city: CITY, status: "callback", callback_at: "2026-07-18T14:30", expectedCurrent: { status: "new" } },
    {},
    /Статус: .*2026-07-18 14:30/,
  ],
  [
    "an employee's fields",
    "operation-command",
    "/api/employees",
    { ...ADA, phone: "+79005550222", telegram: "ada", expectedCurrent: { rows: ADA } },
    { title: "Ада Новикова" },
    /Ада Новикова.*Телефон: \+79005550222 · Телеграм: ada/,
  ],
  [
    "whose booking was deleted",
    "operation-command",
    "/api/shift-slots/s7",
    { city: CITY, id: "s7", expectedCurrent: BOOKING },
    { title: "Удаление смены" },
    /Удаление смены.*Глеб Орлов 19\.07\.2026 11:00/,
  ],
  [
    "the form and the card of a file, and then its name",
    "operation-command",
    "/api/inventory/1001/files",
    { city: CITY, name: "a.png" },
    { title: "Добавить файл · Сейф" },
    /Добавить файл · Сейф.*Название: a\.png/,
  ],
  [
    "a stake in per cent and how long it holds",
    "operation-command",
    "/api/work-day/duels",
    { city: CITY, participantAStakePercent: 10, participantBStakePercent: 10, durationMinutes: 90 },
    { title: "Новое соревнование фотографов" },
    /Ставка, %: 10 · Длительность, мин\.: 90/,
  ],
  [
    "an address",
    "operation-command",
    "/api/profile",
    { email: "olga@example.org" },
    { title: "Свои контакты" },
    /Email: olga@example\.org/,
  ],
  [
    "which week was cleared",
    "operation-command",
    "/api/shift-slots/clear-week",
    { city: CITY, week: "2026-07-20" },
    { title: "Очистка недели" },
    /Очистка недели.*20\.07\.2026/,
  ],
  [
    "a sale's goods and sum",
    "addon-sale",
    "/api/my/addon-sales",
    { items: [{ product_id: "m1", quantity: 2, line_total_minor: 60_000 }] },
    { total_minor: 60_000, goods: "Магнит × 2" },
    /Допродажа.*Магнит × 2.*600\s₽/,
  ],
  [
    "how often it will remind, and not what the other kinds had in their fields",
    "reminder-create",
    "/api/reminders",
    { text: "Аренда", kind: "monthly", timeHm: "10:30", weekday: 4, monthDay: 15, intervalMin: 3000, count: 12 },
    {},
    /Аренда\s*Ежемесячно · 15-го · 10:30 · Повторов: 12/,
  ],
  [
    "a shift's takings and not its plan",
    "operation-command",
    "/api/work-day/shift",
    {
      city: CITY,
      id: "d1",
      revenue: 5000,
      plan: 3000,
      expectedCurrent: { shifts: [{ id: "d1", revenue: 0, plan: 3000 }] },
    },
    { title: "Выход · Глеб Орлов" },
    /Выход · Глеб Орлов\s*5\s000\s₽/,
  ],
  [
    "a bonus whose digits stand in the day's date",
    "operation-command",
    "/api/work-day/shift",
    { city: CITY, id: "d1", date: "2026-07-20", revenue: 5000, bonus: 200 },
    { title: "Выход · Глеб Орлов", domain: "workday" },
    /20\.07\.2026 · [^·]+: 200/,
  ],
])("the queue says %s, and never offers only to delete it", async (_what, kind, path, body, meta, text) => {
  await mountOffline("manager");
  const refusal = { status: "failed", lastError: "Уже изменено", conflict: { message: "Уже изменено" } } as const;
  const personalScope = globalThis.TarkelOfflineResources?.scope();
  await store(kind, path, body, { ...refusal, meta: { kind, ...meta, personalScope } });
  await globals.openDeviceQueue();
  const card = page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("group");
  await expect.element(card).toHaveTextContent(text);
  // Two rows carry a 3000 that must stay out: the interval of a reminder that is monthly, and a
  // plan that equals its baseline.
  await expect.element(card).not.toHaveTextContent("3 000");
  // No row of `SCREENS` fits `/api/reminders` or `/api/profile`, so such writes have no opener and
  // copying the text has to come first.
  await expect.element(card.getByRole("button").first()).toHaveTextContent(/Открыть|Скопировать текст/);
});

// The day stands only in the `readPath` of the entry in the first case, and in its body as well in
// the second. Either way it must be said exactly once.
test.each([{}, { date: "2026-07-15" }])(
  "refused takings of yesterday say so once, and lead to yesterday %j",
  async (own) => {
    const { host } = await mountScreen("today", "manager");
    const personalScope = globalThis.TarkelOfflineResources?.scope();
    const [kind, readPath] = ["operation-command", `/api/work-day?city=${CITY}&date=2026-07-15`] as const;
    const body = { expectedCity: CITY, offlineOperation: "workday.shift", revenue: 5000, ...own };
    const meta = { kind, domain: "workday", title: "Выход · Вера Зимина", personalScope, readPath };
    await store(kind, "/api/work-day/shift", body, { status: "failed", lastError: "Уже изменено", meta });
    await globals.openDeviceQueue();
    const card = page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("group");
    await expect.element(card).toHaveTextContent("15.07.2026");
    // Splitting by a text that occurs once gives two parts; a second mention of the day would give
    // three.
    expect(card.element().textContent?.split("15.07.2026")).toHaveLength(2);
    await card.getByRole("button", { name: "Открыть" }).click();
    await expect.poll(() => host.state.date).toBe("2026-07-15");
  },
);

test("what has not left yet can be taken back, but not where the open day would send it again", async () => {
  await mountOffline("manager");
  const personalScope = globalThis.TarkelOfflineResources?.scope();
  const kind = "operation-command";
  // Path and body are otherwise alike, so the operation alone decides. Of the three, only
  // `expense.create` may be taken back.
  for (const offlineOperation of ["workday.shift", "workday.plan", "expense.create"]) {
    const meta = { kind, title: offlineOperation, madeOnline: false, personalScope } as const;
    await store(kind, "/api/expenses", { city: CITY, offlineOperation }, { meta });
  }
  await globals.openDeviceQueue();
  const dialog = page.getByRole("dialog", { name: "Очередь на устройстве" });
  await expect.element(dialog.getByRole("group")).toHaveLength(3);
  await expect.element(dialog.getByRole("button", { name: "Не отправлять" })).toHaveLength(1);
  const expense = dialog.getByRole("group", { name: "expense.create" });
  await expect.element(expense.getByRole("button", { name: "Не отправлять" })).toBeVisible();
});

test("of edits that carry the whole record, only one that no later edit says again can be taken back", async () => {
  await mountOffline("manager");
  const personalScope = globalThis.TarkelOfflineResources?.scope();
  const kind = "operation-command";
  const expectedCurrent = { telegram: "", phone: "1", doc_expiry: "" };
  const command = { city: CITY, offlineOperation: "employee.edit", entityKey: "7", expectedCurrent };
  // Edit 1 brings `vera_z`, and edit 2 carries it again, so taking back edit 1 would not undo it.
  // The `vera` of edit 0 is not repeated by edit 1, and its phone is that of the baseline, so edit
  // 0 can go. Edit 2 has no successor.
  const edits: WriteBody[] = [
    { telegram: "vera", phone: "1" },
    { telegram: "vera_z", phone: "2" },
    { telegram: "vera_z", phone: "3" },
  ];
  for (const [place, edit] of edits.entries()) {
    // For the first edit `place` is 0, and spreading 0 adds nothing: it has no predecessor. Edit 2
    // names `edit-1`, which makes the three a chain.
    const link = { clientKey: `edit-${place}`, ...(place && { previousClientKey: `edit-${place - 1}` }) };
    const meta = { kind, title: `Правка ${place}`, madeOnline: false, personalScope } as const;
    await store(kind, "/api/employees", { ...command, ...edit, ...link }, { meta });
  }
  await globals.openDeviceQueue();
  const dialog = page.getByRole("dialog", { name: "Очередь на устройстве" });
  const withdrawal = (place: number) =>
    dialog.getByRole("group", { name: `Правка ${place}` }).getByRole("button", { name: "Не отправлять" });
  await expect.element(withdrawal(2)).toBeVisible();
  // `elements()` does not wait, so this may be read only after the button of edit 2 has appeared.
  expect([0, 1].map((place) => withdrawal(place).elements().length)).toEqual([1, 0]);
  await withdrawal(2).click();
  await page.getByRole("button", { name: "Убрать", exact: true }).click();
  // With edit 2 gone nothing repeats `vera_z` any more, and edit 1 becomes the one that can be
  // taken back.
  await expect.element(withdrawal(1)).toBeVisible();
});

test("offline, a tap on the chip leaves a refused check removable; the dialog can put it back in the queue", async () => {
  await mountOffline("manager");
  await store("check", "/api/my/check", { amount: 1500 }, { status: "failed", lastError: "Смена закрыта" });
  // `store` writes past the screen, so the chip has to be told to count again before it can be
  // tapped.
  pwa.refreshChip();
  await page.getByRole("button", { name: "Не отправлено: 1 · нажми для повтора" }).click();
  const card = page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("group");
  await expect
    .element(card)
    .toHaveTextContent(/Чек\s*1\s500\s₽\s*Не отправлено: Смена закрыта.*сверь его с менеджером/);
  await expect.element(card.getByRole("button", REMOVE)).toBeVisible();
  await card.getByRole("button", { name: "Повторить отправку" }).click();
  await expect.element(card).toHaveTextContent("Сохранено на телефоне");
  await expect.element(page.getByText("Офлайн · 1 в очереди")).toBeInTheDocument();
});

test("storage that fails is said on panel and chip, is not asked over and over, and the chip recovers", async () => {
  const { place } = await mountOffline("manager");
  // Set on the prototype, so `getAll` throws for every object store, and at the call itself rather
  // than through a failed request.
  const broken = vi.spyOn(IDBObjectStore.prototype, "getAll").mockImplementation(() => {
    throw new DOMException("gone", "UnknownError");
  });
  await globals.renderWaitingActions(place);
  await expect.element(place).toHaveTextContent("Не удалось прочитать локальную очередь. Записи не удалены.");
  const chip = page.getByRole("button", { name: /Локальное хранилище недоступно/ });
  await expect.element(chip).toBeVisible();
  // A failure that caused a redraw, which read and failed again, would run on without end. The
  // bound leaves room for a few honest reads by panel and chip.
  expect(broken.mock.calls.length).toBeLessThan(10);
  // Reading has to work again before the tap, since the tap is what makes the chip try once more.
  // Nothing was stored here, so it then disappears.
  broken.mockRestore();
  await chip.click();
  await expect.element(chip).not.toBeInTheDocument();
});
