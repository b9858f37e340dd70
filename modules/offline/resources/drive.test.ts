/*
 * Uses the drive of a manager on a mounted screen against a server in the same process. One test
 * changes and uploads documents without a network and then lets them arrive; the other keeps a
 * whole folder on the device. openDrive supplies the helpers that read, search and change through
 * the offline code. What a test needs without a network it must read before it goes offline.
 */
import { expect, test } from "vitest";
import type {
  DocumentFolder,
  DocumentRecord,
  DocumentsLevelReply,
  DocumentsSearchReply,
  FoldersTreeReply,
  UploadCapabilityReply,
} from "../../../contracts/documents";
import type { OfflineCommandInit } from "../../../contracts/offline-operations";
import type { DocumentFolderManifest } from "../../../contracts/offline-resources";
import { globals } from "../../../lib/globals";
import { startInProcess, TEST_NOW } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { startClock } from "../../../tests/support/running-clock";
import { flushUntil, present, pwa } from "./resources.fixture";

const HOME = "severogorsk";

/** The device of a manager, with the drive as the local server has it. */
async function openDrive() {
  // The clock starts before the screen is mounted, so that mounting already runs at the test's
  // time.
  startClock(TEST_NOW);
  const page = await mountScreen("offline.stored-files", "manager", { server: startInProcess() });
  const resources = present(await globals.offlineResources());
  const operations = present(globalThis.TarkelOfflineOperations);
  const ask = async <Reply>(path: string): Promise<Reply> => (await pwa().readDocuments(path)).json();
  const find = async (name: string): Promise<DocumentRecord> => {
    const { results } = await ask<DocumentsSearchReply>(`/api/documents/search?q=${encodeURIComponent(name)}`);
    // The search may return other documents too, so the exact name decides, and a missing one
    // fails the test at once.
    return present(results.find((document) => document.name === name));
  };
  // The document should come from a fresh find(), because its _offlineCurrent goes along with the
  // command.
  const change = (document: DocumentRecord, operation: string, path: string, body: OfflineCommandInit["body"]) =>
    operations.request(
      `/api/documents/${document.id}${path}`,
      { method: operation === "document.delete" ? "DELETE" : "POST", body },
      { operation, city: HOME, current: document._offlineCurrent, entityKey: `document:${document.id}` },
    );
  return { ...page, resources, ask, find, change };
}

test("a file renamed and moved without a network, and a new one, all arrive", async () => {
  const { ask, find, change, setOnline } = await openDrive();
  const { folders } = await ask<FoldersTreeReply>(`/api/documents/folders-tree?city=${HOME}`);
  const { id } = present(folders.find(({ name }) => name === "На подпись"));
  const plan = await find("Схема точек.png");
  // The reply is not used. The folder is read here because it is about to become the target of a
  // move and an upload without a network.
  await ask<DocumentsLevelReply>(`/api/documents/browse?folder=${id}`);
  const capability = await ask<UploadCapabilityReply>(
    `/api/documents/offline-capabilities?city=&folder=${id}&employee=`,
  );

  setOnline(false);
  await change(plan, "document.rename", "", { title: "Точки лета", city: HOME });
  // Both commands use the plan as it was read before the rename, so the move is queued without a
  // newer state from the server.
  await change(plan, "document.move", "/move", { folderId: id, city: HOME });
  const { actor, destination, expectedEmployee } = capability;
  // Actor, destination and employee are taken over unchanged, because the upload is compared with
  // its capability. City and folder must also agree with the destination, or the body does not fit
  // the form that may wait.
  const upload = {
    offlineProtocol: 1,
    clientKey: "document:drive-test",
    expectedActor: actor,
    destination,
    expectedEmployee,
    name: "Акт.txt",
    type: "text/plain",
    city: destination.city,
    folder: id,
    owner_id: "",
    category: "",
    title: "",
  };
  await pwa().enqueueDocument(new File(["акт"], "Акт.txt"), upload, capability);
  setOnline(true);
  await flushUntil(0);
  const { documents } = await ask<DocumentsLevelReply>(`/api/documents/browse?folder=${id}`);
  // The renamed plan shows its new title, while the upload has an empty title and falls back to
  // its file name. The plan's old name must not appear.
  expect(documents.map(({ title, name }) => title || name)).toEqual(["Акт.txt", "Точки лета"]);
});

test("a folder with everything in it is kept on the device", async () => {
  const { ask, resources } = await openDrive();
  const { folders } = await ask<DocumentsLevelReply>("/api/documents/browse");
  const { id }: DocumentFolder = present(folders.find(({ name }) => name === "Инструкции"));
  const manifest = await ask<DocumentFolderManifest>(`/api/document-folders/${id}/offline-manifest`);
  // The files go first, since a folder is refused while one of its files is missing.
  for (const file of manifest.files) await resources.saveDocument(file.id);
  const saved = await resources.saveDocumentFolderSnapshot(manifest);
  // The paths keep the order of the manifest, and files in a subfolder are included with their
  // full path.
  expect(saved?.files.map(({ item }) => item.path)).toEqual([
    "Приёмы съёмки/Свет у воды.pdf",
    "Приёмы съёмки/Пример кадра.png",
    "Памятка.pdf",
  ]);
});
