/*
 * Drives the offline workspace dialog in a browser page against an in-process server. The shared
 * setup delivers a check of 1500, lets the offline engine read and save the work day, and opens
 * the dialog on it. The check tests then type new sums, mostly cut or restore the connection, and
 * compare what the dialog says with the amount the server holds. Sums are typed in whole units and
 * read back in minor ones, so 1700 becomes 170_000. The last test skips that setup and renames a
 * document.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DocumentsLevelReply } from "../../../contracts/documents";
import { asRecords } from "../../../lib/parse";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";

const DAY = `/api/work-day?city=severogorsk&date=${TEST_DATE}`;
const VERA = "Вера Зимина";
/**
 * A locator is looked up anew at each use, so this constant still works after the dialog was
 * closed and opened again.
 */
const dialog = page.getByRole("dialog", { name: "Работа без связи" });

/** A manager who has read the day, with a check of 1500, and opens the workspace. */
async function openWorkspace() {
  const server = startInProcess();
  // Delivered before the day is read, so that the saved copy of the day already holds the check.
  const check = server.switches.deliverCheck({ employee: VERA, amount: 1500 });
  const screen = await mountScreen("offline.workspace", "manager", { server });
  const engine = globalThis.TarkelOfflineOperations;
  const readDay = async () => {
    await engine?.read(DAY);
    await engine?.whenReadSaved(DAY);
  };
  await readDay();

  async function open() {
    // If the engine's global were absent, the optional calls of the read would pass silently; here
    // undefined is not true, and the setup stops.
    expect(await engine?.open()).toBe(true);
    await dialog.getByRole("button", { name: "Рабочий день" }).click();
  }
  async function openForm() {
    await dialog.getByText(`Изменить чек · ${VERA}`).first().click();
    return dialog.getByLabelText("Новая сумма").first();
  }
  // Asks the server directly, past the screen and its saved copy, so it answers while the page is
  // offline too. A check that is gone gives undefined, which fails a comparison with a number.
  const amountOnServer = async () => {
    const { body } = await server.api("manager").get<{ offlineCurrent: { checks: unknown } }>(DAY);
    return asRecords(body.offlineCurrent.checks).find(({ id }) => id === check.id)?.amount_minor;
  };
  await open();
  return { ...screen, check, engine, readDay, open, openForm, amountOnServer };
}

/**
 * Retries until the text shows, so it is also the pause between a press and the next step.
 */
const status = (text: string) => expect.element(dialog.getByText(text).first()).toBeVisible();

test("what is typed survives the workspace, a bad sum is refused, and a lost reply changes the check once", async () => {
  const { server, open, openForm, amountOnServer, setOnline } = await openWorkspace();
  // The space matters: the draft must come back exactly as typed, and the same text is refused as
  // a sum once it is sent.
  await userEvent.fill(await openForm(), "1 700");
  await status("Черновик сохранён на устройстве");
  await dialog.getByRole("button", { name: "Закрыть" }).click();
  await open();
  const field = await openForm();
  await expect.element(field).toHaveValue("1 700");

  setOnline(false);
  await dialog.getByRole("button", { name: "Сохранить для отправки" }).first().click();
  await status("Проверьте сумму чека · исходная форма сохранена");
  // 1000 is below the check's 1500 and brings the question for a reason; 1700 further down is
  // above it and passes with the reason left empty.
  await userEvent.fill(field, "1000");
  await dialog.getByRole("button", { name: "Сохранить для отправки" }).first().click();
  await status("Укажи причину изменения · исходная форма сохранена");
  await userEvent.fill(field, "1700");
  await dialog.getByRole("button", { name: "Сохранить для отправки" }).first().click();
  await status("Сохранено в очереди · ждёт подтверждения сервера");
  await expect.element(field).toBeDisabled();
  expect(await amountOnServer()).toBe(150_000);

  // Set while still offline, because the queue leaves by itself once the connection is back. The
  // lost reply leaves the device without an answer to its first PATCH.
  server.switches.dropReply({ method: "PATCH", times: 1 });
  server.switches.delayReply({ path: "/api/work-day" }, 700);
  setOnline(true);
  await status("Сервер подтвердил изменение. Обновите сохранённый раздел.");
  expect(await amountOnServer()).toBe(170_000);
  await dialog.getByRole("button", { name: "Новая правка" }).click();
  // The new edit starts from the sum as the section writes it, 1700.00, not from the typed 1700.
  await expect.element(dialog.getByLabelText("Новая сумма").first()).toHaveValue("1700.00");
});

test("a proposal that has not left is named in full, and can be taken back", async () => {
  const { openForm, amountOnServer, setOnline } = await openWorkspace();
  await userEvent.fill(await openForm(), "1700");
  setOnline(false);
  await dialog.getByRole("button", { name: "Сохранить для отправки" }).first().click();
  const waiting = dialog.getByRole("group", { name: VERA });
  await expect.element(waiting).toHaveTextContent(/1\s500\s₽ → 1\s700\s₽/);
  await waiting.getByRole("button", { name: "Не отправлять" }).click();
  await page.getByRole("button", { name: "Убрать", exact: true }).click();
  // The card has to be gone before the connection returns, or the proposal could still leave.
  await expect.element(waiting).not.toBeInTheDocument();
  setOnline(true);
  await expect.element(dialog.getByRole("button", { name: "Сохранить для отправки" }).first()).toBeEnabled();
  expect([await globalThis.TarkelPWA?.queuedEntries(), await amountOnServer()]).toEqual([[], 150_000]);
});

test("a proposal still goes out when the workspace is closed right after the press", async () => {
  const { openForm, amountOnServer } = await openWorkspace();
  await userEvent.fill(await openForm(), "1700");
  await status("Черновик сохранён на устройстве");
  // Both clicks run in one go, without the waiting that locator clicks would put between them, so
  // the dialog is dismissed before the send can have been answered.
  for (const button of ["form [type=submit]", "[data-dialog-dismiss]"]) {
    document.querySelector<HTMLElement>(`#offlineWorkspace ${button}`)?.click();
  }
  await expect.element(dialog).not.toBeInTheDocument();
  await expect.poll(amountOnServer).toBe(170_000);
});

test("a refused proposal waits for the person, and begins again from the colleague's value once it is removed", async () => {
  const { server, check, openForm, amountOnServer, setOnline } = await openWorkspace();
  const field = await openForm();
  setOnline(false);
  // Raising 1500 to 1600 needs no reason, but the second send below lowers 1900 to 1600, and
  // nothing fills the reason in again before it.
  await userEvent.fill(dialog.getByLabelText("Причина уменьшения / правки").first(), "Ошибка кассы");
  await userEvent.fill(field, "1600");
  await dialog.getByRole("button", { name: "Сохранить для отправки" }).first().click();
  await status("Сохранено в очереди · ждёт подтверждения сервера");
  // The owner states 150_000, which is still the server's sum, so the change to 1900 is taken. The
  // queued 1600 was begun on the same 1500 and is outdated from here on.
  await server.api("owner").send("PATCH", `/api/checks/${check.id}`, { amount: 1900, expected_amount_minor: 150_000 });
  setOnline(true);
  await status("Нужна сверка · исходное предложение сохранено");
  expect(await amountOnServer()).toBe(190_000);

  const [entry] = (await globalThis.TarkelPWA?.actionsSnapshot())?.pending ?? [];
  if (entry) await globalThis.TarkelPWA?.discardRejected(entry);
  await expect.element(dialog.getByRole("button", { name: "Сохранить для отправки" }).first()).toBeEnabled();
  await expect.element(dialog.getByLabelText("Новая сумма").first()).toHaveValue("1600");
  await status("Сейчас в разделе: 1900.00");
  await dialog.getByRole("button", { name: "Сохранить для отправки" }).first().click();
  await status("Сервер подтвердил изменение. Обновите сохранённый раздел.");
  expect(await amountOnServer()).toBe(160_000);
});

test("a form that was begun on an older sum does not undo a colleague's correction", async () => {
  const { server, check, readDay, open, openForm, amountOnServer } = await openWorkspace();
  await openForm();
  // The sum stays untouched; the reason alone makes a draft, and that draft keeps the 1500 it was
  // begun on.
  await userEvent.fill(dialog.getByLabelText("Причина уменьшения / правки").first(), "Ошибка кассы");
  await status("Черновик сохранён на устройстве");
  await server.api("owner").send("PATCH", `/api/checks/${check.id}`, { amount: 1900, expected_amount_minor: 150_000 });
  // The saved day now has 1900, yet the form comes back with 1500.00. Were it sent through, the
  // colleague's correction would be undone.
  await readDay();
  await open();
  await expect.element(await openForm()).toHaveValue("1500.00");
  await dialog.getByRole("button", { name: "Сохранить для отправки" }).first().click();
  await status("Нужна сверка · исходное предложение сохранено");
  expect(await amountOnServer()).toBe(190_000);
});

test("of two files with one name the one that is renamed is the person's who stands beside it", async () => {
  const { server } = await mountScreen("offline.workspace", "manager");
  const path = "/api/documents/browse?city=severogorsk";
  await globalThis.TarkelOfflineOperations?.read(path);
  await globalThis.TarkelOfflineOperations?.whenReadSaved(path);
  await globalThis.TarkelOfflineOperations?.open();
  const scans = dialog.getByRole("article").filter({ hasText: "Скан.pdf" });
  const scan = scans.filter({ hasText: "Северогорск · Тимур Садыков" });
  // Both files must be listed first, otherwise picking the right one would prove nothing.
  await expect.element(scans.nth(1)).toBeVisible();
  await scan.getByText("Переименовать").click();
  await userEvent.fill(scan.getByLabelText("Название"), "Договор");
  await scan.getByRole("button", { name: "Сохранить для отправки" }).click();
  await expect
    .poll(async () => {
      const { documents } = (await server.api("manager").get<DocumentsLevelReply>(path)).body;
      // A rename sets the title and leaves the name, so both files are still found by their old
      // name afterwards.
      return documents.filter(({ name }) => name === "Скан.pdf").map(({ ownerName, title }) => [ownerName, title]);
    })
    .toEqual([
      ["Марья Ёлкина", ""],
      ["Тимур Садыков", "Договор"],
    ]);
});
