/*
 * Runs shared files through the whole path: posted to the in-process server, offered in a chooser,
 * then taken into an expense or the documents. Each test mounts the dialogs anew, shares as the
 * manager and only then calls the offer, since the offer reads what already waits on the server.
 * Results are checked on both sides, in the saved expense or documents and in what is left of the
 * staged list.
 */
import { expect, test } from "vitest";
import type { DocumentsSearchReply } from "../../../contracts/documents";
import type { SharedStagedReply } from "../../../contracts/expense-files";
import { globals } from "../../../lib/globals";
import type { InProcessServer } from "../../../server/in-process";
import { CREATE, find, isOpen, mountDialogs, pdfs, press, save, type } from "../form/dialogs.fixture";

async function share(server: InProcessServer, files: readonly File[]): Promise<void> {
  const body = new FormData();
  for (const file of files) body.append("files", file);
  await server.connect("manager")("/share-receiver", { method: "POST", body });
}

async function staged(server: InProcessServer, login = "manager") {
  return (await server.api(login).get<SharedStagedReply>("/api/share/staged")).body.items;
}

test("ten of twelve shared files go into an expense, and only the saved ones leave the inbox", async () => {
  const { server, toasts, added } = await mountDialogs();
  await share(server, pdfs(12));
  expect(await globals.offerSharedFiles()).toBe(true);
  find("[data-share-target=ad]").click();
  await expect.poll(() => toasts).toEqual(["Файлы прикреплены — заполни расход · Максимум 10 файлов за раз"]);
  // The form holds 1.pdf to 10.pdf. Taking out index 0 removes 1.pdf, so nine are saved, and 1.pdf
  // stays in the inbox beside 11.pdf and 12.pdf, which never fitted.
  find('[data-exp-unstage="0"]').click();
  type({ amount: "900" });
  await save();
  expect(added().map(({ kind, files }) => [kind, files.length])).toEqual([["ad", 9]]);
  await expect.poll(async () => (await staged(server)).map(({ name }) => name)).toEqual(["1.pdf", "11.pdf", "12.pdf"]);
});

test("a shared file whose expense is saved only from the next form is not offered again either", async () => {
  const { server, added, switches } = await mountDialogs();
  await share(server, pdfs(1));
  await globals.offerSharedFiles();
  find("[data-share-target=expense]").click();
  await expect.poll(() => isOpen()).toBe(true);
  type({ amount: "900" });
  // The create request is held so that Cancel comes while it is still under way, and is refused
  // after that. Both switches work once, so the second save goes through.
  const held = switches.hold({ ...CREATE, times: 1 });
  switches.refuse({ ...CREATE, times: 1 });
  press();
  await held.hit;
  find("#cancelExpenseButton").click();
  held.off();
  // The refusal has to settle before the next form opens. That form then gets no typing at all:
  // the 900 and the file must come from the failed one.
  await expect.poll(() => globals.expenseFormIsSaving?.()).toBe(false);
  await globals.openExpenseDialog();
  await save();
  expect(added()).toMatchObject([{ amount: 900, files: ["1.pdf"] }]);
  await expect.poll(() => staged(server)).toEqual([]);
});

test("shared files go into the documents as they are, all of them, and are not offered again", async () => {
  const { server } = await mountDialogs();
  await share(server, pdfs(12));
  await globals.offerSharedFiles();
  find("[data-share-target=docs]").click();
  await expect.poll(() => staged(server)).toEqual([]);
  const found = () => server.api("owner").get<DocumentsSearchReply>("/api/documents/search?q=12.pdf");
  await expect.poll(async () => (await found()).body.results.map(({ name }) => name)).toContain("12.pdf");
});

test("the chooser stays when nothing can be fetched", async () => {
  const { server, toasts, switches } = await mountDialogs();
  await share(server, pdfs(1));
  await globals.offerSharedFiles();
  // The pattern needs a character after the slash, so it hits the address of a single file and not
  // the list.
  switches.refuse({ path: /staged\/./ }, 404);
  find("[data-share-target=expense]").click();
  await expect.poll(() => toasts[0]).toMatch(/^Не удалось получить файлы · «1.pdf».*404/);
  expect([isOpen("shareStagedDialog"), isOpen()]).toEqual([true, false]);
});

test("shared files are their sender's alone, for a day", async () => {
  const { server, switches } = await mountDialogs();
  await share(server, pdfs(1));
  const path = `/api/share/staged/${(await staged(server))[0]?.id}`;
  const owner = server.api("owner");
  // Another login gets the same 404 for reading and for deleting, even with the right id.
  const foreign = [await owner.get(path), await owner.send("DELETE", path)].map(({ status }) => status);
  expect([await staged(server, "owner"), foreign]).toEqual([[], [404, 404]]);
  switches.setClock(server.world.now() + 24 * 3_600_000);
  expect(await globals.offerSharedFiles()).toBe(false);
});
