/*
 * Runs the export entry in a browser page against a server whose connection can be cut, delayed or
 * garbled, and checks what a manager gets in each case. `mount` replaces the click on a link, so a
 * file handed over shows up as a name in `saved` and nothing is downloaded. The tests then compare
 * three signs of one request: the last toast, the text of the files card, and `saved`. Several of
 * them go offline and online again within one mounted screen, so the order of their steps matters.
 */
import { expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import { ready, type } from "../../tests/faults/hands";
import { mountScreen } from "../../tests/support/mount-screen";

const ADDRESS = "/api/payroll.csv?city=severogorsk&from=2026-06-01&to=2026-06-10";
const FILE = { path: "/api/payroll.csv" };

/**
 * Undefined when the card is not on the page, and the tests use that as the sign that no files are
 * listed. Runs of whitespace become one space, so line breaks in the markup do not matter.
 */
const card = () => document.getElementById("financeExportFiles")?.textContent?.replace(/\s+/g, " ");
const download = () => globals.downloadExactExport(ADDRESS, "Зарплата.csv");

async function mount(name = "finance-exports") {
  const saved: string[] = [];
  // A `function` and not an arrow, since `this` has to be the link that was clicked.
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download);
  });
  return { ...(await mountScreen(name, "manager")), saved };
}

test("a request made offline waits, is fetched with the network, and is offered offline for a day", async () => {
  const { setOnline, toasts, saved } = await mount();
  setOnline(false);
  await download();
  expect(card()).toContain("Зарплата.csv — ожидает подключения");
  document.querySelector<HTMLElement>("[data-export-resume]")?.click();
  await expect.poll(() => toasts.at(-1)).toMatch(/^Связи пока нет/);
  setOnline(true);
  await expect.poll(card).toContain("готов · серверный файл от");
  // A file that arrives after waiting is stored and announced but not handed over, so `saved` is
  // still empty here.
  expect([toasts.at(-1), saved]).toEqual(["Экспорт готов: Зарплата.csv. Откройте «Файлы экспорта»", []]);

  setOnline(false);
  await download();
  expect([toasts.at(-1), saved]).toEqual([
    expect.stringMatching(/^Сохранённый серверный файл от 16.07/),
    ["Зарплата.csv"],
  ]);
  // One millisecond more than a day. A record lives for a day from its request, so the copy has
  // expired, and with no network the third request adds nothing to `saved`.
  vi.setSystemTime(Date.now() + 86_400_001);
  await download();
  expect(saved).toHaveLength(1);
});

test("a file has what was typed before it was asked for, also without a network; what still waits is named", async () => {
  const { setOnline, toasts, server } = await mount("today");
  const made: unknown[] = [];
  // `push` returns the new length, so the addresses run blob:1, blob:2 and so on, while
  // `made.at(-1)` is the file made last.
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => `blob:${made.push(file)}`);
  const address = "/api/export/summary.csv?city=severogorsk&month=2026-07";
  const ask = () => globals.downloadExactExport(address, "Сводные.csv");
  const turnover = async () => /2026-07-16;(\d+)/.exec(await new Response(made.at(-1) as Blob).text())?.[1];
  const waiting = async () => (await globalThis.TarkelPWA?.queueRecords())?.length;
  await ask();
  const before = Number(await turnover());
  const field = await ready('[data-field="revenue"]');
  const takings = Number((field as HTMLInputElement).value.replace(/\s/g, ""));

  setOnline(false);
  await type('[data-field="revenue"]', String(takings + 1000));
  await expect.poll(waiting).toBe(1);
  // The same query in another order. A record's id is built from the address as written, so this
  // is a second file beside the first, and two copies are expected below.
  await globals.downloadExactExport("/api/export/summary.csv?month=2026-07&city=severogorsk", "Вечер.csv");
  // The queued write is held until 300 ms after the resume press. A file fetched without waiting
  // for it would still carry the old turnover, and the check for `before + 1000` would fail.
  const sending = server.switches.hold({ method: "WRITE", path: "/api/work-day/shift" });
  setOnline(true);
  await sending.hit;
  document.querySelector<HTMLElement>("[data-export-resume]")?.click();
  setTimeout(sending.off, 300);
  await expect.poll(() => toasts.at(-1)).toBe("Связь есть, все файлы готовы");
  expect(toasts.at(-2)).toContain("Экспорт готов: Вечер.csv");
  const copies = () => document.querySelectorAll<HTMLElement>("[data-export-save]");
  await expect.poll(() => copies().length).toBe(2);
  copies()[1]?.click();
  expect(Number(await turnover())).toBe(before + 1000);

  // Now the write is refused and stays in the queue, so the file comes without it and the toast
  // counts one waiting record.
  server.switches.refuse({ method: "WRITE", path: "/api/work-day/shift" });
  setOnline(false);
  await type('[data-field="revenue"]', String(takings + 2000));
  await expect.poll(waiting).toBe(1);
  setOnline(true);
  await ask();
  expect(toasts.at(-1)).toBe("Сводные.csv: в файле нет записей, которые ещё ждут отправки (1)");
});

test("a broken line gives the earlier file, and a hotspot's page never becomes one", async () => {
  const { server, toasts, saved } = await mount();
  await download();
  const cut = server.switches.cut(FILE);
  await download();
  expect([toasts.at(-1), saved.length]).toEqual([expect.stringContaining("Нет связи. Сохранённый серверный файл"), 2]);
  expect(card()).toContain("готов · серверный файл от");

  cut.off();
  server.switches.garble(FILE);
  await download();
  // Still 2: neither the garbled reply nor the earlier copy is handed over, unlike with the cut
  // line above.
  expect([toasts.at(-1), saved.length]).toEqual(["Сервер не вернул файл заявленного формата", 2]);
  expect(card()).toContain("не готов: ");
});

test("a full device gives the file all the same, and says that it keeps no copy", async () => {
  const { toasts, saved } = await mount();
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await download();
  expect([toasts.at(-1), saved]).toEqual([expect.stringContaining("Память устройства заполнена"), ["Зарплата.csv"]]);
});

test("with offline access off nothing waits, and another account finds no files", async () => {
  const { setOnline, toasts, server } = await mount();
  await download();
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  setOnline(false);
  await download();
  expect([toasts.at(-1), card()]).toEqual(["Офлайн-доступ выключен. Подключись к интернету", undefined]);
  globalThis.TarkelOfflineAccess?.setEnabled(true);
  setOnline(true);

  const filesOf = async (login: string) => {
    await mountScreen("finance-exports", login, { server });
    expect(await globals.openSavedExports()).toBe(true);
    return card();
  };
  // The accounts are mounted one after the other on the same device: the admin sees no card, while
  // the manager's single file is still there.
  expect([await filesOf("admin"), await filesOf("manager")]).toEqual([undefined, expect.stringContaining("(1)")]);
  // The card must be gone at once, as it is read right after the event. Mounting the manager again
  // then shows that the stored rows were erased too.
  dispatchEvent(new Event("tarkel:account-changing"));
  expect([card(), await filesOf("manager")]).toEqual([undefined, undefined]);
});

test("the payroll's CSV is the decade's, its workbook the month's; the summary has one too", async () => {
  const { toasts, saved, open } = await mount("payroll");
  const press = async (mark: string) => {
    // Waiting for the count to grow before the next press keeps `saved` in the order of the
    // presses.
    const before = saved.length;
    document.querySelector<HTMLElement>(`[${mark}]`)?.click();
    await expect.poll(() => saved.length).toBe(before + 1);
  };
  await press('data-payroll-export="csv"');
  await press('data-payroll-export="xlsx"');
  expect(toasts).toContain("В файл выгружается весь Июль 2026, а не декада (декаду выгружает CSV)");
  await open("summary");
  await press("data-sumb-xlsx");
  expect(saved).toEqual([
    "Зарплата_Северогорск_2026-07-11_2026-07-20.csv",
    "Зарплата_Северогорск_2026-07.xlsx",
    "Сводные_Северогорск_2026-07.xlsx",
  ]);
});
