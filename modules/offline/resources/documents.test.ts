/*
 * Follows saved documents and folders from download to loss: opening without a network, a change
 * on the server, damaged bytes, unsound manifests and a queued upload. The tests start from
 * withSavedFolder, which gives them a device, the manifest and an open view of the folder. Some
 * calls go through pwa() and others straight to the resources, and both work on the same saved
 * rows. Several tests depend on order, because a device learns of a change on the server only by
 * reading again.
 */
import { expect, test } from "vitest";
import type { DocumentFolderManifest } from "../../../contracts/offline-resources";
import { needsManualReview } from "../../../lib/net/manual-review";
import { serverNow } from "../../../lib/net/server-clock";
import { CONTRACT_ID, FOLDER_ID, HOME, MEMO_ID } from "../../../server/testing/resources-domain";
import { setHoursAhead } from "../../../tests/support/wrong-clock";
import { fillDevice, flushUntil, present, pwa, spoilSaved, startDevice } from "./resources.fixture";

const manifestOf = (id: string) => pwa().readDocuments(`/api/documents/${id}/offline-manifest`);

async function withSavedFolder(hoursAhead = 0) {
  const device = await startDevice();
  // The clock is set wrong before the first read, so that the leases of everything saved later are
  // worked out under it.
  if (hoursAhead) setHoursAhead(device, hoursAhead);
  const response = await pwa().readDocuments(`/api/document-folders/${FOLDER_ID}/offline-manifest`);
  const manifest: DocumentFolderManifest = await response.json();
  // With no file saved yet the folder must be refused; only after the loop below does the same
  // manifest pass.
  await expect(pwa().keepDocumentFolder(manifest)).rejects.toThrow("Один из файлов папки не сохранён");
  for (const file of manifest.files) await pwa().keepDocumentFile(file);
  return { ...device, manifest, folder: present(await pwa().keepDocumentFolder(manifest)) };
}

test("a saved folder opens offline after a reload, for its owner only", async () => {
  const { signIn, resources } = await withSavedFolder();
  // Another person signs in on the same device and must see neither the file nor the folder.
  await signIn("admin");
  expect([await pwa().savedDocumentFile(MEMO_ID), await resources.listDocumentFolders()]).toEqual([null, []]);
  // The owner returns and the network goes, so what follows can come only from the device.
  (await signIn("manager")).setOnline(false);
  const folder = present(await pwa().savedDocumentFolder(FOLDER_ID));
  expect(await Promise.all(folder.files.map(({ row }) => row.file.text()))).toEqual(["contract", "memo"]);
  // listDocuments puts the latest saved first, so the ids are sorted before they are compared.
  expect((await resources.listDocuments()).map(({ id }) => id).sort()).toEqual([CONTRACT_ID, MEMO_ID]);
  await expect(resources.saveDocument(MEMO_ID)).rejects.toThrow("Для сохранения новой версии нужна связь");
});

// Both cases hit the memo, once by new text and once by its removal, and leave the contract alone.
test.each([
  ["has a new version", (documents: { text: string }[]) => Object.assign(present(documents[1]), { text: "memo 2" })],
  ["is gone", (documents: { text: string }[]) => documents.pop()],
])("a document that %s takes its copy and the folder, and leaves other files", async (_, change) => {
  const { documents, resources, folder } = await withSavedFolder();
  const handle = present(await resources.getDocumentFile(MEMO_ID));
  // Both handles are shown to hold first, so that the later false can come only from the change.
  expect([handle.valid(), folder.valid()]).toEqual([true, true]);
  change(documents);
  // Changing the server's list does not reach the device by itself; this read brings the news.
  await manifestOf(MEMO_ID);
  expect([handle.valid(), folder.valid()]).toEqual([false, false]);
  expect([await resources.getDocumentFile(MEMO_ID), await resources.getSavedDocumentFolder(FOLDER_ID)]).toEqual([
    null,
    null,
  ]);
  expect(await (await resources.getDocumentFile(CONTRACT_ID))?.file.text()).toBe("contract");
});

test("a wrong download or a full device leaves the earlier copy; a damaged copy is never handed out", async () => {
  const { resources, switches } = await withSavedFolder();
  // One download arrives garbled. The attempt must fail without replacing the good memo, which is
  // read again further down.
  switches.garble({ path: /download/, times: 1 });
  await expect(resources.saveDocument(MEMO_ID)).rejects.toThrow("Содержимое файла изменилось");
  // fillDevice returns the function that frees the space again.
  const makeRoom = fillDevice();
  await expect(resources.saveDocument(MEMO_ID)).rejects.toThrow("Память устройства заполнена");
  makeRoom();
  expect(await (await resources.getDocumentFile(MEMO_ID))?.file.text()).toBe("memo");
  // The spoiled text has the same eight bytes in length as "contract", so the size check passes
  // and only the hash tells the two apart.
  await spoilSaved("resource-file|", new Blob(["CONTRACT"]));
  await expect(resources.getDocumentFile(CONTRACT_ID)).rejects.toThrow("Сохранённый файл повреждён");
  await expect(resources.getSavedDocumentFolder(FOLDER_ID)).rejects.toThrow("Файл папки повреждён");
});

test("an unsound folder manifest is refused", async () => {
  const { manifest, resources } = await withSavedFolder();
  const [first, second] = manifest.files;
  // Changes the first file alone; the second stays sound.
  const withFile = (change: object) => ({ files: [{ ...first, ...change }, second] });
  // Each case breaks one rule of a sound manifest. "ПАПКА" collides because paths are compared in
  // lower case, "a/b/" lacks its parent "a/", a file that ends one millisecond before the folder
  // is refused, and so is a total that is one byte more than the sum of the files.
  const cases: [object, string][] = [
    [{ name: "Папка.rar" }, "Полная папка или исходный доступ"],
    [{ city: "elsewhere" }, "Полная папка или исходный доступ"],
    [withFile({ path: "Папка/../x" }), "Некорректный путь"],
    [withFile({ path: "/x" }), "Некорректный путь"],
    [withFile({ path: "ПАПКА" }), "Повторяющийся путь"],
    [{ directories: ["Папка/", "a/b/"] }, "Структура папки неполна"],
    [withFile({ expiresAt: manifest.expiresAt - 1 }), "Исходный файл папки"],
    [withFile({ downloadUrl: "https://example.org/x" }), "Исходный файл папки"],
    [{ totalBytes: manifest.totalBytes + 1 }, "превышает лимит или сохранена частично"],
  ];
  for (const [change, text] of cases) {
    await expect(resources.saveDocumentFolderSnapshot({ ...manifest, ...change })).rejects.toThrow(text);
  }
  // A folder without files is whole as long as its count and total are zero too.
  const empty = { ...manifest, directories: [], files: [], fileCount: 0, totalBytes: 0 };
  expect((await resources.saveDocumentFolderSnapshot(empty))?.valid()).toBe(true);
});

// The hours are the error of the device's clock: right, two hours behind and thirty ahead. The
// outcome must be the same for all three.
test.each([0, -2, 30])(
  "%i hours ahead, an upload waits offline, arrives once despite a lost reply, and drops the saved folders",
  async (hours) => {
    const { resources, setOnline, switches, applied, folder } = await withSavedFolder(hours);
    // Read while there is still a network, so that the capability can be found on the device
    // afterwards.
    await pwa().readDocuments(`/api/documents/offline-capabilities?city=${HOME}`);
    setOnline(false);
    const capability = present((await resources.getDocumentCapabilities())[0]);
    const { actor: expectedActor, destination } = capability;
    const place = { expectedActor, destination, city: HOME, folder: FOLDER_ID };
    const payload = { offlineProtocol: 1, clientKey: "document:0001", name: "акт.txt", ...place };
    // The first argument alters the body and the second the capability, so each refusal below has
    // one cause.
    const upload = (change = {}, granted = capability) =>
      pwa().enqueueDocument(new Blob(["акт"]), { ...payload, ...change }, granted);
    await expect(upload({ owner_id: "4" })).rejects.toThrow("Исходная папка, права или размер");
    await expect(upload({}, { ...capability, expiresAt: serverNow() - 1 })).rejects.toThrow(
      "Исходная папка, права или размер",
    );
    // uploadDocument does not compare the folder with the destination, so this body gets past its
    // check and is refused later with another message.
    await expect(upload({ folder: "other" })).rejects.toThrow("нельзя безопасно сохранить");
    const entry = await upload();

    // The server carries out the upload but its reply is lost, so the device has to send it again;
    // applied must still show one document.
    switches.dropReply({ method: "POST", times: 1 });
    setOnline(true);
    await flushUntil(0);
    expect(applied).toEqual([`document in ${HOME}`]);
    await expect.poll(folder.valid).toBe(false);

    const { receipt } = present((await pwa().actionsSnapshot()).confirmed[0]);
    // The receipt is altered to say that the accepted file is now missing. That must end in manual
    // review and not count as a success.
    const lostSince = resources.acknowledged(entry, { ...receipt, acceptedHistory: true, fileState: "missing" });
    await expect(lostSince).rejects.toSatisfy(needsManualReview);
  },
);
