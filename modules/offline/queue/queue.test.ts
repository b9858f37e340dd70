import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { OutboxEntry, OutboxKind, WriteBody } from "../../../contracts/outbox";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { pwa } from "../outbox";

const REMOVE = { name: "Убрать отклонённое предложение" };
const CITY = "severogorsk";

let made = 0;

function store(kind: OutboxKind, path: string, body: WriteBody, changes: Partial<OutboxEntry> = {}): Promise<void> {
  const own = { id: `entry-${++made}`, actorRef: pwa.pwaActorRef(), createdAt: made, attempts: 0, lastError: "" };
  return pwa.pwaQueuePut({ ...own, status: "pending", path, body, meta: { kind }, ...changes });
}

async function mountOffline(login: string) {
  const screen = await mountScreen("offline.queue", login);
  screen.setOnline(false);
  const place = document.createElement("div");
  document.querySelector("main")?.prepend(place);
  onTestFinished(() => place.remove());
  return { ...screen, place };
}

const titlesIn = (place: Element) => [...place.querySelectorAll("h3")].map(({ textContent }) => textContent);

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
  await store("task-create", "/api/tasks", { title: "Купить бумагу", expectedCities: [CITY, "zarechye"] });
  await store("task-comment", "/api/tasks/5/action", { text: "Готово" });
  Object.assign(place.dataset, fields);
  await pwa.pwaRenderActions(place);
  expect(titlesIn(place)).toEqual(titles);
  expect(place.querySelector("section")?.hidden).toBe(!titles.length);
});

test("a note in conflict shows both texts, cannot be sent again, and goes only after a yes", async () => {
  const { place } = await mountOffline("manager");
  const refusal = { status: "failed", lastError: "Уже изменена", conflict: { currentNote: "<b>Снег</b>" } } as const;
  await store("summary-note", "/api/summary-notes", { city: CITY, date: "2026-07-01", note: "Дождь" }, refusal);
  await pwa.pwaRenderActions(place);
  await expect.element(place).toHaveTextContent(/Дождь.*На сервере: <b>Снег<\/b>\. Ваш текст сохранён выше\./);
  expect(place.querySelectorAll("button")).toHaveLength(1);
  for (const [answer, left] of [
    ["Отмена", 1],
    ["Убрать", 0],
  ] as const) {
    await page.getByRole("button", REMOVE).click();
    await page.getByRole("button", { name: answer, exact: true }).click();
    await expect.poll(() => titlesIn(place)).toHaveLength(left);
    expect(await pwa.pwaQueueAll()).toHaveLength(left);
  }
});

test("offline, a tap on the chip leaves a refused check removable; the dialog can put it back in the queue", async () => {
  await mountOffline("manager");
  await store("check", "/api/my/check", { amount: 1500 }, { status: "failed", lastError: "Смена закрыта" });
  pwa.pwaRefreshChip();
  await page.getByRole("button", { name: "Не отправлено: 1 · нажми для повтора" }).click();
  const card = page.getByRole("dialog", { name: "Очередь на устройстве" }).getByRole("article");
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
  const broken = vi.spyOn(IDBObjectStore.prototype, "getAll").mockImplementation(() => {
    throw new DOMException("gone", "UnknownError");
  });
  await globals.pwaRenderActions(place);
  await expect.element(place).toHaveTextContent("Не удалось прочитать локальную очередь. Записи не удалены.");
  const chip = page.getByRole("button", { name: /Локальное хранилище недоступно/ });
  await expect.element(chip).toBeVisible();
  expect(broken.mock.calls.length).toBeLessThan(10);
  broken.mockRestore();
  await chip.click();
  await expect.element(chip).not.toBeInTheDocument();
});
