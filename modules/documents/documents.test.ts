import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type {
  DocumentRecord,
  DocumentsLevelReply,
  DocumentsSearchReply,
  UploadCapabilityReply,
} from "../../contracts/documents";
import { globals } from "../../lib/globals";
import { bytesText } from "../../lib/screen/files/size";
import { mountScreen } from "../../tests/support/mount-screen";
import { find, textOf } from "../../tests/support/on-page";
import { docbHighlight } from "./cards";
import { DOCUMENT_BLOCKS } from "./classic/rail";
import { docbToneFor, docsFormatDate, docsIconFor, expiryOf, parseDocument } from "./record";

type Device = Awaited<ReturnType<typeof mountScreen>>;

const HOME = "severogorsk";
const click = (selector: string) => find(selector).click();
const cards = () => [...document.querySelectorAll("#docbList .docb-title")].map(({ textContent }) => textContent);
const folderButton = (name: string) => find(`[aria-label="Открыть папку ${name}"]`);

async function openFolder(name: string) {
  folderButton(name).click();
  await expect.poll(() => textOf(".documents-crumbs [aria-current]")).toBe(name);
}

/** The owner sees files of one name in every city. */
async function showHome() {
  await userEvent.selectOptions(find("#docsFilterCity"), HOME);
  await expect.poll(() => document.querySelectorAll(".docs-folder").length).toBe(5);
}

async function found({ server }: Device, name: string): Promise<DocumentRecord> {
  const path = `/api/documents/search?city=${HOME}&q=${encodeURIComponent(name)}`;
  const [first] = (await server.api("owner").get<DocumentsSearchReply>(path)).body.results;
  if (!first) throw new Error(`No file ${name}`);
  return first;
}

function upload({ server }: Device, name: string, more = {}) {
  const file = { name, type: "text/plain", dataBase64: btoa("text"), city: HOME, ...more };
  return server.api("owner").post("/api/documents", { ...file, clientKey: `document:${name}` });
}

test("a quiet reload keeps what was paged in, the selection and an open menu", async () => {
  const device = await mountScreen("documents", "manager");
  await openFolder("Акты за сезон");
  await expect.poll(() => cards().length).toBe(60);
  click("[data-docs-more]");
  await expect.poll(() => cards().length).toBe(64);
  expect(textOf(".docs-caption .note")).toBe("Загружено файлов 64 из 64 · папок 0 из 0");

  const last = [...document.querySelectorAll<HTMLElement>(".docb-card")].at(-1);
  last?.querySelector<HTMLElement>("[data-docb-select]")?.click();
  last?.querySelector<HTMLElement>("summary")?.click();
  const { folderId } = await found(device, "Акт № 1.pdf");
  await upload(device, "Новый.txt", { folder: folderId });
  await device.reload();
  expect([cards().length, cards()[0]]).toEqual([65, "Новый.txt"]);
  expect([last?.isConnected, last?.querySelector("details")?.open]).toEqual([true, true]);
  expect(textOf(".bulk-sum b")).toBe("1 документ");

  click('[data-docs-go=""]');
  await expect.poll(() => textOf("#docbStrip .figure")).toBe("82");
  expect(document.querySelector(".bulk-sum")).toBeNull();
});

test("a search finds a file two folders deep and leads there; a category lists the files of all folders", async () => {
  await mountScreen("documents", "manager");
  await userEvent.fill(find("#docsSearch"), "СВЁТ у");
  await expect.poll(() => cards()).toEqual(["Свет у воды.pdf"]);
  expect(textOf(".docb-hl")).toBe("Свет у");
  expect(textOf(".docs-place")).toBe("Открыть папку: Инструкции / Приёмы съёмки");
  click(".docs-place");
  await expect.poll(() => textOf(".documents-crumbs")).toBe("ДискИнструкцииПриёмы съёмки Общая для всех городов");
  expect([find<HTMLInputElement>("#docsSearch").value, cards()[0]]).toEqual(["", "Свет у воды.pdf"]);

  click('[data-docs-go=""]');
  await expect.poll(() => document.querySelectorAll(".docs-folder").length).toBeGreaterThan(3);
  click('[data-docs-category="Акты"]');
  await expect.poll(() => textOf("#docbList > .note")).toBe("Найдено файлов: 64 · папок: 0");
});

test("a folder that somebody else deletes gives way to the root", async () => {
  const { server, reload } = await mountScreen("documents", "owner", { city: HOME });
  await showHome();
  await openFolder("Договоры");
  await openFolder("На подпись");
  await expect.poll(() => textOf("#docbList .empty strong")).toBe("Папка пуста");
  const { folders } = (await server.api("owner").get<DocumentsLevelReply>(`/api/documents/browse?city=${HOME}`)).body;
  const parent = folders.find(({ name }) => name === "Договоры")?.id;
  const level = (await server.api("owner").get<DocumentsLevelReply>(`/api/documents/browse?folder=${parent}`)).body;
  const gone = level.folders.find(({ name }) => name === "На подпись")?.id;
  const deletion = await server.api("director").post(`/api/document-folders/${gone}/delete`, {});
  expect(deletion.status).toBe(200);
  await reload();
  await expect.poll(() => document.querySelectorAll(".docs-folder").length).toBeGreaterThan(3);
  expect(find(".documents-crumbs").hidden).toBe(true);
});

test("a queued deletion leaves the list and the selection with its receipt", async () => {
  const device = await mountScreen("documents", "owner", { city: HOME });
  await showHome();
  const plan = await found(device, "Схема точек.png");
  click(`[data-docb-select="${plan.id}"]`);
  const [, other] = document.querySelectorAll<HTMLElement>("[data-docb-select]");
  other?.click();
  expect(textOf(".bulk-sum b")).toBe("2 документа");
  await globalThis.TarkelOfflineOperations?.request(
    `/api/documents/${plan.id}`,
    { method: "DELETE", body: {} },
    {
      operation: "document.delete",
      city: HOME,
      current: plan._offlineCurrent,
      entityKey: `document:${plan.id}`,
    },
  );
  await expect.poll(() => cards()).not.toContain("Схема точек.png");
  expect(textOf(".bulk-sum b")).toBe("1 документ");
});

test("a file that waited on the device shows with its receipt, without a reload", async () => {
  await mountScreen("documents", "manager");
  const offline = globalThis.TarkelPWA;
  const path = "/api/documents/offline-capabilities?city=&folder=&employee=";
  const capability: UploadCapabilityReply = await (await offline?.readDocuments(path))?.json();
  const { actor, destination, expectedEmployee } = capability;
  const file = new File(["акт"], "Акт.txt", { type: "text/plain" });
  await offline?.enqueueDocument(
    file,
    {
      offlineProtocol: 1,
      clientKey: "document:screen-test",
      expectedActor: actor,
      destination,
      expectedEmployee,
      name: file.name,
      type: file.type,
      city: "",
      folder: "",
      owner_id: "",
      category: "",
      title: "",
    },
    capability,
  );
  await expect.poll(() => cards()).toContain("Акт.txt");
});

test("uploads go to the city that the person looks at, and a reload keeps another choice", async () => {
  const { selectCity, reload } = await mountScreen("documents", "regional");
  const city = () => find<HTMLSelectElement>("#docsCitySelect").value;
  const others = globals.state.cities.map(({ code }) => code).filter((code) => code !== globals.state.summaryCity);
  const [other = ""] = others;
  expect(city()).toBe(globals.state.summaryCity);
  await selectCity(other);
  expect(city()).toBe(other);
  find<HTMLSelectElement>("#docsCitySelect").value = "";
  find("#docsCitySelect").dispatchEvent(new Event("change"));
  await reload();
  expect(city()).toBe("");
  await expect.poll(() => textOf("#docsEmployeeSelect")).toBe("— не привязывать —");
});

test("a file is bound to the employee and the category that are in sight, and on the board to neither", async () => {
  const { server } = await mountScreen("documents", "manager");
  const choice = find<HTMLSelectElement>("#docsEmployeeSelect");
  click("[data-presentation=classic]");
  await expect.poll(() => choice.options.length).toBeGreaterThan(1);
  const person = choice.options[1]?.value ?? "";
  await userEvent.selectOptions(choice, person);
  await userEvent.fill(find("#docsCategoryInput"), "Договоры");
  for (const name of ["Договор.txt", "Схема.txt"]) {
    await globals.docsUploadFiles([new File([name], name, { type: "text/plain" })]);
    document.querySelector<HTMLElement>("[data-presentation=board]")?.click();
  }
  const sent = () => server.switches.requests({ method: "POST", path: /^\/api\/documents$/ }).map(({ body }) => body);
  await expect.poll(sent).toMatchObject([
    { name: "Договор.txt", owner_id: person, category: "Договоры" },
    { name: "Схема.txt", owner_id: "", category: "", city: HOME },
  ]);
});

test("the classic list shows the same files, its count and the blocks beside it", async () => {
  await mountScreen("documents", "manager");
  const shown = cards();
  click("[data-presentation=classic]");
  const rows = [...document.querySelectorAll("#docsGrid [data-id] .board-title")].map(({ textContent }) => textContent);
  expect(rows.sort()).toEqual(shown.sort());
  expect(textOf("#docsGrid .board-filters .note")).toBe(`81 файл · показано ${shown.length}`);
  expect(textOf("#documentsRail .dash-head")).toBe(`Всего файлов${shown.length}`);
});

test("in the classic list nothing of the next rows lies over an open menu", async () => {
  await mountScreen("documents", "manager");
  click("[data-presentation=classic]");
  click("#docsGrid [data-id] summary");
  const menu = find("#docsGrid details[open] > .menu");
  await expect.poll(() => menu.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight);
  const { left, top, width, height } = menu.getBoundingClientRect();
  const strange = new Set<string>();
  for (let x = left + 4; x < left + width - 4; x += 8)
    for (let y = top + 4; y < top + height - 4; y += 8) {
      const hit = document.elementFromPoint(x, y);
      if (!menu.contains(hit)) strange.add(hit?.outerHTML.slice(0, 80) ?? "nothing");
    }
  expect([...strange]).toEqual([]);
});

test("without a network the drive shows what was read before, and says so", async () => {
  const { open, setOnline } = await mountScreen("documents", "manager");
  const shown = cards();
  await open("home");
  setOnline(false);
  await open("documents");
  await expect.poll(() => textOf("#docsNotice")).toContain("Сохранённые данные");
  expect(cards()).toEqual(shown);
});

test("files are worded by their type, size and dates", () => {
  const kinds = ["Скан.PDF", "фото.heic", "смета.xlsx", "ролик.mov", "txt"].map((name) => {
    const mime = name.endsWith("mov") ? "video/quicktime" : "";
    return [docsIconFor(name, mime), docbToneFor(name, mime)].join(" ");
  });
  expect(kinds).toEqual(["file-text red", "file amber", "sheet green", "film blue", "file blue"]);
  expect([0, 999, 1434, 61_440, 1_468_006].map(bytesText)).toEqual(["0 Б", "999 Б", "1,4 КБ", "60 КБ", "1,4 МБ"]);
  expect([docsFormatDate(" "), docsFormatDate("скоро")]).toEqual(["—", "скоро"]);
  expect(docsFormatDate("2026-07-15 12:30:00")).toBe(docsFormatDate("2026-07-15T12:30:00Z"));
  expect(String(docbHighlight("<b>Акт</b> акт", "АКТ"))).toBe(
    '<span data-i18n-skip>&lt;b&gt;<mark class="docb-hl">Акт</mark>&lt;/b&gt; акт</span>',
  );
});

test.each([
  ["2026-07-15", "просрочен · 15.07.2026", "bad"],
  ["2026-07-16", "истекает сегодня", "bad"],
  ["2026-07-17", "1 день · 17.07.2026", "bad"],
  ["2026-07-23", "7 дней · 23.07.2026", "bad"],
  ["2026-07-24", "8 дн. · 24.07.2026", "warn"],
  ["2026-08-16", "до 16.08.2026", "muted"],
  ["2026-7-20", undefined, undefined],
])("a document valid until %s reads %s", (expiresAt, text, tone) => {
  expect(expiryOf({ expiresAt }, new Date(2026, 6, 16, 23))).toEqual(text && { text, tone });
});

test("the rail counts categories, common files and what may have expired", () => {
  const now = Date.parse("2026-07-16T12:00:00Z");
  const uploaded = (daysAgo: number) => new Date(now - daysAgo * 86_400_000).toISOString();
  const documents = [
    { name: "a.pdf", title: "Договор аренды", category: "Разное", uploadedAt: uploaded(330) },
    { name: "Полис.pdf", uploadedAt: uploaded(329) },
    ...Array.from({ length: 7 }, (_, index) => ({ name: `${index}`, category: `К${index}`, uploadedAt: "?" })),
  ].map(parseDocument);
  const rail = DOCUMENT_BLOCKS.map(({ key, render }) => {
    const text = String(render({ documents, cities: [], now })).replace(/(<[^>]+>|\s)+/g, " ");
    return [key, text.trim()];
  });
  expect(Object.fromEntries(rail)).toMatchObject({
    cats: expect.stringMatching(/^По категориям 9 (?:\S+( \S+)? 1 · 0 Б ?){7}$/),
    cities: "По городам 0 Без города: 9",
    recent: expect.stringMatching(/За 7 дней: 0$/),
    expiring: expect.stringMatching(/^Возможно истекают 1 Возобновляемых 2 Старше 11 мес 1 Договор аренды /),
  });
});

test("Enter after the category of new files does not send the page away", async () => {
  await mountScreen("documents", "owner");
  click("[data-presentation=classic]");
  const sent: Event[] = [];
  const hold = (event: Event) => {
    event.preventDefault();
    sent.push(event);
  };
  document.addEventListener("submit", hold);
  await userEvent.type(find("#docsCategoryInput"), "Акты{Enter}");
  document.removeEventListener("submit", hold);
  expect([find<HTMLInputElement>("#docsCategoryInput").value, sent]).toEqual(["Акты", []]);
});
