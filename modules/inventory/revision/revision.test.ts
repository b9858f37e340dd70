/*
 * Runs the whole inventory screen in a browser against a server in the same process, and checks a
 * stock-take from its start to its finish. Most tests call openCount to leave just the named lines
 * uncounted, then act through the screen's buttons while countOf speaks to the server directly, as
 * a colleague or to see what was really stored. Results that arrive later are polled. One test
 * works on the drafts alone, without a screen.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Host } from "../../../contracts/host";
import type {
  InventoryRevision,
  InventoryRevisionLine,
  RevisionPhotosReply,
  RevisionReply,
} from "../../../contracts/inventory";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { startClock } from "../../../tests/support/running-clock";
import { at, click, stockOf, textOf } from "../inventory.fixture";
import { createDrafts } from "./drafts";

const CITY = "severogorsk";
const LAMP = "Кольцевая лампа";
const BATTERY = "Аккумулятор NP-FM500H";
/**
 * Short, yet accepted as a picture by the upload in these tests.
 */
const PNG = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10, 1);
/**
 * The same words as statusOf gives for a proposed mark; change both together.
 */
const WAITS = "Предложение сохранено · ожидает сервера";

/**
 * A way to the server that bypasses the screen. Marks made here are unknown to the screen until it
 * reads again, which is how the tests play the colleague.
 */
function countOf(server: InProcessServer, login = "manager") {
  const api = server.api(login);
  const revision = async () => {
    const { audit } = (await api.get<RevisionReply>(`/api/inventory/audit?city=${CITY}`)).body;
    if (!audit) throw new Error("fixture: no stock-take");
    return audit;
  };
  // Read anew on each call, so it shows what the server holds now. A misspelt name fails at once
  // instead of giving undefined.
  const line = async (name: string): Promise<InventoryRevisionLine> => {
    const found = (await revision()).lines.find((each) => each.name === name);
    if (!found) throw new Error(`fixture: no line ${name}`);
    return found;
  };
  async function mark(name: string, fields: object = { verdict: "ok" }) {
    // Takes the line's present checked_at as the base, so this mark is made on the newest state
    // and the screen's own older one is what falls behind.
    const { id, checked_at } = await line(name);
    const { id: audit_id } = await revision();
    return api.post("/api/inventory/audit/check", { audit_id, line_id: id, base_checked_at: checked_at, ...fields });
  }
  return { api, revision, line, mark };
}

/**
 * Marks one line after another as present, passing over the names in except.
 */
async function markAll({ api, revision }: ReturnType<typeof countOf>, except: readonly string[] = []): Promise<void> {
  const { id: audit_id, lines } = await revision();
  for (const { name, id, checked_at } of lines) {
    if (except.includes(name)) continue;
    const mark = { audit_id, line_id: id, verdict: "ok", base_checked_at: checked_at };
    await api.post("/api/inventory/audit/check", mark);
  }
}

/** A stock-take in which only the named lines are still to be counted. */
async function openCount(...left: string[]) {
  const screen = await mountScreen("inventory", "manager");
  const count = countOf(screen.server);
  await count.api.post("/api/inventory/audit/start", { city: CITY });
  await markAll(count, left);
  // The marks above went past the screen, so it has to read them before a test begins. The ids
  // come back in the order of the names.
  await screen.reload();
  const ids = await Promise.all(left.map(async (name) => (await count.line(name)).id));
  return { ...screen, ...count, ids };
}

/**
 * The space before inside makes it a descendant of the row; left empty, the selector is the row
 * itself.
 */
const line = (id: number | undefined, inside = "") => `[data-inva-line="${id}"] ${inside}`;
/**
 * The action may carry a value: "verdict=diff" becomes the selector [data-inva-verdict=diff].
 */
const press = (id: number | undefined, action: string) => click(line(id, `[data-inva-${action}]`));
/**
 * Looked up at each call, so a poll sees the button as it is after a redraw.
 */
const finish = () => at<HTMLButtonElement>("[data-inva-finish]");
/**
 * Finds a button by its exact trimmed text in an open dialog, and gives undefined until there is
 * one.
 */
const confirmDialog = (label: string) =>
  [...document.querySelectorAll<HTMLButtonElement>("dialog[open] button")].find(
    ({ textContent }) => textContent?.trim() === label,
  );

test("an empty stock offers its first item: a stock-take would be the month's only one", async () => {
  const server = startInProcess();
  const city = { code: "batumi", title: "Батуми", timezone: "", country_code: "GE", team: [] };
  // A newly made city starts with an empty stock, which the usual one does not have.
  await server.api("owner").post("/api/cities", city);
  const { selectCity } = await mountScreen("inventory", "owner", { server });
  await selectCity(city.code);
  await expect.poll(() => document.querySelector("[data-key=invitation]")?.textContent).toContain("Склад пуст");
  expect(document.querySelector("[data-inva-start]")).toBeNull();
  click("[data-key=invitation] [data-inb-add]");
  await expect.poll(() => document.querySelector("dialog[open]")?.textContent).toContain("Название");
});

test("what is counted without a network outlives a reload, and its finish sets the stock once", async () => {
  const first = await openCount(LAMP, BATTERY);
  const { server, ids, toasts } = first;
  const [lamp, battery] = ids;
  first.setOnline(false);

  press(lamp, "verdict=diff");
  // Zero is fewer than the books say, so saving without a reason is refused first and goes through
  // once the comment is filled.
  await userEvent.fill(at(line(lamp, "[data-inva-qty]")) as HTMLElement, "0");
  press(lamp, "diff-save");
  expect(toasts.at(-1)).toContain("При недостаче укажи причину или прикрепи фото");
  await userEvent.fill(at(line(lamp, "[data-inva-comment]")) as HTMLElement, "Разбили");
  press(lamp, "diff-save");
  await expect.poll(() => textOf(line(lamp))).toContain(WAITS);

  // The second mount stands for the reload. With the API refusing as well, the waiting mark can
  // only come from what the device kept.
  server.switches.refuse({ path: "/api/" }, 503);
  const { setOnline, ...second } = await mountScreen("inventory", "manager", { server });
  setOnline(false);
  await expect.poll(() => textOf(line(lamp))).toContain(WAITS);
  // Two lines were left open and the lamp's mark waits, so one remains: a proposal counts as
  // checked.
  expect(finish()?.textContent).toBe("Проверить ещё 1");
  press(battery, "verdict=ok");
  await expect.poll(() => finish()?.textContent).toBe("Завершить ревизию");
  finish()?.click();
  await expect.poll(() => textOf("dialog[open]")).toContain("Расхождений: 1. Фактические остатки будут применены.");
  // The finish is also given offline, so it joins the waiting marks and is told as a proposal.
  confirmDialog("Применить и завершить")?.click();
  await expect.poll(() => second.toasts.join()).toContain("Завершение сохранено как предложение");

  // Marks and finish now go out by themselves, hence the longer wait.
  server.switches.heal();
  setOnline(true);
  await expect.poll(() => textOf("#inbAudit"), { timeout: 15_000 }).toContain("Ревизия завершена");
  expect(textOf("#inbAudit")).toMatch(/Потери [\d\s]+ ₽/);
  // The lamp was counted as 0, and the finish carries that into the stock. It is the one line that
  // differed, so one balance is reported as updated.
  expect((await stockOf(server).only(LAMP)).qty).toBe(0);
  await expect.poll(() => second.toasts.join()).toContain("остатки обновлены: 1");
});

test("two windows that count at once keep each other's open editors", () => {
  // Drafts left by another test would show up in the lists compared below.
  localStorage.clear();
  const host = { state: { profile: { id: 7, role: "manager" } }, city: { code: () => CITY } } as unknown as Host;
  const revision = { id: 3, status: "open", lines: [{ id: 1 }, { id: 2 }] } as InventoryRevision;
  const openWindow = () => {
    const drafts = createDrafts(host);
    drafts.belongTo(revision);
    return drafts;
  };
  // Both are opened before either writes, so neither has seen the other's draft when it saves its
  // own.
  const [one, other] = [openWindow(), openWindow()];
  one.set(1, { mode: "diff", qty: "4", comment: "Разбили", openedOn: "" });
  other.set(2, { mode: "diff", qty: "1", comment: "", openedOn: "" });
  // A third window sees both drafts: the second save added to the first and did not replace it.
  expect([...openWindow().all().keys()]).toEqual([1, 2]);
  other.drop(2);
  expect([...openWindow().all().keys()]).toEqual([1]);
});

test("a mark that a colleague overtook counts for nothing, shows why, and can be made anew", async () => {
  const { ids, setOnline, mark, line: lineOf } = await openCount(BATTERY, LAMP);
  const [battery] = ids;
  setOnline(false);
  press(battery, "verdict=ok");
  // Two of the 42 lines were left open, so 40 were counted; the offline mark makes it 41.
  await expect.poll(() => textOf("#inbAudit .figure")).toBe("41 / 42");
  // Made on the server while the screen is offline, so the waiting mark now rests on an outdated
  // base.
  await mark(BATTERY, { verdict: "diff", qty_actual: 3, comment: "Взяли на точку" });
  setOnline(true);
  await expect.poll(() => textOf("[data-inva-filter=issues]")).toBe("С вопросами");
  click("[data-inva-filter=issues]");
  await expect.poll(() => textOf(line(battery)), { timeout: 15_000 }).toContain("Не сохранено · повтори отметку");
  // The refused mark blocks the finish until it is made again.
  await expect.poll(() => finish()?.textContent).toBe("Сохрани отметки");
  await expect.poll(() => textOf(line(battery))).toContain("Взяли на точку");
  // The row now stands on the colleague's mark, so the same press is accepted.
  press(battery, "verdict=ok");
  await expect.poll(async () => (await lineOf(BATTERY)).verdict, { timeout: 15_000 }).toBe("ok");
});

test("a count that is typed neither hides the colleague's nor replaces it unseen", async () => {
  const { ids, mark, line: lineOf, reload, toasts } = await openCount(BATTERY);
  const [battery] = ids;
  press(battery, "verdict=diff");
  await userEvent.fill(at(line(battery, "[data-inva-qty]")) as HTMLElement, "5");
  await userEvent.fill(at(line(battery, "[data-inva-comment]")) as HTMLElement, "Один у мастера");
  await mark(BATTERY, { verdict: "diff", qty_actual: 2, comment: "Остальные украли" });
  // Brings the colleague's mark in while the editor is open: it appears beside the typed values,
  // which stay.
  await reload();
  expect(textOf(line(battery, ".field-theirs"))).toMatch(/Факт 2 шт\. · Остальные украли/);

  // The first save only warns, and the server still holds 2. The second, made after the warning,
  // replaces it with 5.
  press(battery, "diff-save");
  await expect.poll(() => toasts.at(-1)).toContain("уже отметил коллега");
  expect(await lineOf(BATTERY)).toMatchObject({ qty_actual: 2 });
  press(battery, "diff-save");
  await expect.poll(() => lineOf(BATTERY)).toMatchObject({ qty_actual: 5, comment: "Один у мастера" });
  await expect.poll(() => at(line(battery, "[data-inva-editor]"))).toBeNull();
});

test("a refused count comes back into its editor, beside the colleague's, and either is one press away", async () => {
  const { ids, mark, line: lineOf, setOnline } = await openCount(BATTERY, LAMP);
  // Fills in and saves a difference for one line, then waits until it stands as a proposal, so the
  // next step does not overtake it.
  const count = async (id: number | undefined, qty: string) => {
    press(id, "verdict=diff");
    await userEvent.fill(at(line(id, "[data-inva-qty]")) as HTMLElement, qty);
    await userEvent.fill(at(line(id, "[data-inva-comment]")) as HTMLElement, "Мой счёт");
    press(id, "diff-save");
    await expect.poll(() => textOf(line(id))).toContain(WAITS);
  };
  const [battery, lamp] = ids;
  setOnline(false);
  await count(battery, "5");
  await count(lamp, "0");
  // Both lines are marked by the colleague before the screen is back online, so both waiting
  // counts will be refused.
  for (const name of [BATTERY, LAMP]) await mark(name, { verdict: "diff", qty_actual: 1, comment: "Счёт коллеги" });
  setOnline(true);
  for (const id of ids)
    await expect.poll(() => textOf(line(id, ".field-theirs")), { timeout: 15_000 }).toContain("Счёт коллеги");
  // The refused count of 5 is back in the input and did not have to be typed again.
  expect(at<HTMLInputElement>(line(battery, "[data-inva-qty]"))?.value).toBe("5");
  // One line is settled each way: the battery keeps one's own count, the lamp takes the
  // colleague's. Either choice clears the line, so the finish is offered again.
  press(battery, "diff-save");
  press(lamp, "take");
  await expect.poll(() => lineOf(BATTERY)).toMatchObject({ qty_actual: 5, comment: "Мой счёт" });
  expect(await lineOf(LAMP)).toMatchObject({ comment: "Счёт коллеги" });
  await expect.poll(() => finish()?.textContent).toBe("Завершить ревизию");
});

test("a finish that a closed city refuses says so, and does not stand in the way of the next", async () => {
  // No names are given, so every line is counted and the finish is available from the start.
  const { server, revision } = await openCount();
  const access = (open: boolean) => server.api("owner").post("/api/inventory-access", { open, city: CITY });
  const confirmFinish = async () => {
    // Waits for the button to be enabled, because it is used a second time after a refusal.
    await expect.poll(() => finish()?.disabled).toBe(false);
    finish()?.click();
    await expect.poll(() => confirmDialog("Завершить")).toBeDefined();
    confirmDialog("Завершить")?.click();
  };
  await access(false);
  await confirmFinish();
  await expect.poll(() => at(".inv-finish [role=alert]")).not.toBeNull();
  // The refusal is shown beside the button, and the revision stays open on the server.
  expect((await revision()).status).toBe("open");
  await access(true);
  await confirmFinish();
  await expect.poll(() => textOf("#inbAudit")).toContain("Ревизия завершена");
});

test("once the last month's stock-take is finished, the next can be started from the same window", async () => {
  startClock(Date.parse("2026-07-31T18:00:00+03:00"));
  const server = startInProcess();
  // The server has its own clock, and it must agree with the page's on which month it is.
  server.switches.setClock(Date.now());
  const { reload } = await mountScreen("inventory", "manager", { server });
  const count = countOf(server);
  const { api, revision } = count;
  const start = () => at<HTMLButtonElement>("[data-inva-start]");
  start()?.click();
  await expect.poll(finish).not.toBeNull();
  await markAll(count);
  // Moves the page into the next month before the old stock-take is finished. The finish goes
  // straight to the server, so the window learns of it only by the reload.
  vi.setSystemTime("2026-08-01T12:00:00+03:00");
  const { id: audit_id, etag: audit_etag } = await revision();
  await api.post("/api/inventory/audit/finish", { audit_id, audit_etag, apply_diffs: true, force: false });
  await reload();
  await expect.poll(() => start()?.disabled).toBe(false);
  start()?.click();
  // Started from the same window, the new stock-take belongs to the new month.
  await expect.poll(async () => (await revision()).month).toBe("2026-08");
});

test("typed text survives another line's answer, a change of view and a reload; a saved «На месте» is not undone", async () => {
  const { server, ids, toasts, line: lineOf } = await openCount(BATTERY, LAMP);
  const [battery, lamp] = ids;
  // Leaves an editor open with a typed reason, which must outlive all that follows.
  press(lamp, "verdict=diff");
  await userEvent.fill(at(line(lamp, "[data-inva-comment]")) as HTMLElement, "Одна у мастера");
  press(battery, "verdict=ok");
  await expect.poll(async () => (await lineOf(BATTERY)).verdict).toBe("ok");
  // It leaves the list when the person does.
  await expect.poll(() => at(line(battery))?.matches("[data-gone]")).toBe(true);
  const comment = () => at<HTMLInputElement>(line(lamp, "[data-inva-comment]"))?.value;
  // The answer redrew the list, yet both the text and the focus are still in the lamp's field.
  expect([comment(), document.activeElement === at(line(lamp, "[data-inva-comment]"))]).toEqual([
    "Одна у мастера",
    true,
  ]);
  // The pointer moves away and the field loses focus, after which the gone line is taken out of
  // the list.
  await userEvent.hover(document.body, { position: { x: 1, y: 1 } });
  at(line(lamp, "[data-inva-comment]"))?.blur();
  await expect.poll(() => at(line(battery))).toBeNull();
  click("[data-inv-mode=catalog]");
  click("[data-inv-mode=audit]");
  expect(comment()).toBe("Одна у мастера");

  click("[data-inva-filter=all]");
  // A second press on a saved «На месте» brings only a message; the verdict on the server stays.
  press(battery, "verdict=ok");
  await expect.poll(() => toasts.join()).toContain("Позиция уже сохранена как «На месте»");
  expect((await lineOf(BATTERY)).verdict).toBe("ok");

  // A new mount has nothing in memory, so the reason can only come from the saved draft.
  await mountScreen("inventory", "manager", { server });
  await expect.poll(comment).toBe("Одна у мастера");
  press(lamp, "diff-cancel");
  expect(at(line(lamp, "[data-inva-editor]"))).toBeNull();
});

test("a photo proves a shortage in place of a reason; files that are no pictures are refused whole", async () => {
  const { ids, toasts, api, line: lineOf } = await openCount(LAMP);
  const [lamp] = ids;
  click(line(lamp, "[data-inva-photo]"));
  await expect.poll(() => textOf("#invAuditPhotosBody")).toContain("Фото пока нет");
  const png = new File([PNG], "лампа.png", { type: "image/png" });
  const chooser = at<HTMLInputElement>("#invAuditPhotosInput") as HTMLInputElement;
  const choose = (...files: File[]) => userEvent.upload(chooser, files);
  // One good and one false picture: the type claimed for the second does not help it, and the good
  // one is refused along with it.
  await choose(png, new File(["текст"], "b.png", { type: "image/png" }));
  await expect.poll(() => toasts.join()).toContain("Поддерживаются PNG, JPEG, HEIC, WebP, AVIF и GIF · файлы остаются");
  // Both stay chosen, because take empties the chooser only after an upload that answered true.
  expect(chooser.files).toHaveLength(2);
  await choose(png);
  await expect.poll(() => textOf("#invAuditPhotosCount")).toContain("1 фото");
  const photos = await api.get<RevisionPhotosReply>(`/api/inventory-audit/files?city=${CITY}&month=2026-07`);
  // The photo belongs to the line whose dialog was open, and not to the month in general.
  expect(photos.body.items).toMatchObject([{ name: "лампа.png", lineId: lamp }]);
  // This browser cannot show it.
  await choose(new File(["\0\0\0\x18ftypheic\0\0\0\0mif1heic"], "айфон.heic", { type: "image/heic" }));
  const heic = () => at('.inv-photo[aria-label="айфон.heic"]');
  await expect.poll(() => heic()?.querySelector("img.is-missing")).toBeTruthy();
  // The icon is the button's last child and must be visible where the picture cannot be shown.
  expect(getComputedStyle(heic()?.lastElementChild as Element).display).not.toBe("none");
  click("[data-invap-close]");

  // "missing" is chosen inside the editor that "diff" opens. No reason is typed: the photo
  // attached above is enough for the save.
  press(lamp, "verdict=diff");
  press(lamp, "verdict=missing");
  press(lamp, "diff-save");
  await expect.poll(async () => (await lineOf(LAMP)).verdict).toBe("missing");
});

test("an upload that was cut short goes on after the last photo that was queued", async () => {
  const { api } = await openCount(LAMP);
  const about = { city: CITY, month: "2026-07", auditId: null, lineId: null };
  const current = { city: CITY, month: "2026-07" };
  // The second file differs by one byte, so the two are not the same content under two names.
  const files = ["первое.png", "второе.png"].map((name, place) => new File([PNG, String(place)], name));
  // Index 1 says that the first photo is already in the outbox.
  const draft = { ...about, files, clientKeys: ["op:photo-one", "op:photo-two"], index: 1, current };
  // Must match the key that upload-draft builds for a gallery, where "month" and "all" stand in
  // for the two nulls.
  const key = `inventory-audit-upload|${CITY}|2026-07|month|all`;
  await globalThis.TarkelOfflineOperations?.saveDraft(key, draft, Date.now() + 60_000);
  click("[data-inb-audit-photos]");
  await expect.poll(() => at("[data-invap-resume]")).not.toBeNull();
  click("[data-invap-resume]");
  const isLocked = () => at<HTMLInputElement>("#invAuditPhotosInput")?.disabled;
  // Checked without waiting: the chooser is locked in the same turn as the click, before the first
  // await.
  expect(isLocked()).toBe(true);
  await expect.poll(() => textOf("#invAuditPhotosCount")).toContain("1 фото");
  const photos = await api.get<RevisionPhotosReply>(`/api/inventory-audit/files?city=${CITY}&month=2026-07`);
  // Only the second photo arrives. The first was counted as queued in the draft but never sent
  // here, so its absence proves that the upload went on from the index.
  expect(photos.body.items.map(({ name }) => name)).toEqual(["второе.png"]);
  await expect.poll(isLocked).toBe(false);
  expect(at("[data-invap-resume]")).toBeNull();
});

test("an observer can look at the count and its photos, and change neither", async () => {
  const { server } = await openCount(LAMP);
  // The same server under another login, so the observer sees the stock-take that the manager
  // opened.
  await mountScreen("inventory", "observer", { server, city: CITY });
  await expect.poll(() => textOf("#inbAudit")).toContain(LAMP);
  // Checked only after the line is on screen, as before that the buttons would be absent for
  // anybody.
  expect(at("[data-inva-verdict], [data-inva-finish], [data-inva-start]")).toBeNull();
  click("[data-inb-audit-photos]");
  await expect.poll(() => textOf("#invAuditPhotosBody")).toContain("Фото пока нет");
  // The input itself stays in the page; it is its label that is hidden.
  expect(at("#invAuditPhotosInput")?.closest("label")?.hidden).toBe(true);
});
