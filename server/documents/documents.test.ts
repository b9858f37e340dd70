/*
 * Drives the documents and quick-links API through an in-process server, from paging, search and
 * rights to offline commands, moves and archives. Each test opens a server of its own, signs in as
 * one or more roles and checks statuses and bodies as a client would get them. Tests of queued
 * work first read a lease and a baseline, then send commands built from them, often after a
 * colleague has changed the same file. The steps inside a test share that server's state, so their
 * order matters. Several tests also rely on seeded files and folders, which they look up by name.
 */
import { unzipSync } from "fflate";
import { expect, test } from "vitest";
import type {
  DocumentFolder,
  DocumentIdsReply,
  DocumentRecord,
  DocumentsLevelReply,
  DocumentsSearchReply,
  FoldersTreeReply,
  NoteReply,
  UploadCapabilityReply,
} from "../../contracts/documents";
import { sha256Of, toBase64 } from "../ground/bytes";
import { digestOf } from "../ground/offline/receipts";
import { startInProcess } from "../in-process";

/**
 * The city that the manager's files, folders and leases belong to in these tests. Another city,
 * primorsk, plays the foreign one.
 */
const HOME = "severogorsk";

/**
 * Starts a server and returns a factory of clients for it. Clients made from one call see each
 * other's changes, which the tests with a colleague need; two calls would give two separate
 * worlds.
 */
function open() {
  const server = startInProcess();
  const as = (login: string) => {
    const api = server.api(login);
    const level = async (query = "") => (await api.get<DocumentsLevelReply>(`/api/documents/browse?${query}`)).body;
    const search = async (q: string) =>
      (await api.get<DocumentsSearchReply>(`/api/documents/search?q=${encodeURIComponent(q)}`)).body;
    // The given fields are spread last, so a test can replace the default name and type or add a
    // city or folder. The text becomes UTF-8 bytes and then base64, as the endpoint takes it.
    const upload = async (fields: object, text = "текст") => {
      const dataBase64 = toBase64(new TextEncoder().encode(text));
      const body = { name: "Файл.txt", type: "text/plain", dataBase64, ...fields };
      return api.post<{ id: string; document: DocumentRecord; error?: string }>("/api/documents", body);
    };
    const folder = async (name: string, fields: object) =>
      (await api.post<{ folder: DocumentFolder }>("/api/document-folders", { name, ...fields })).body.folder;
    // Gives the raw Response, for tests that look at headers or bytes where the other helpers
    // return a parsed body.
    const file = (path: string) => server.connect(login)(path);
    return { ...api, level, search, upload, folder, file };
  };
  return { server, as };
}

type Client = ReturnType<ReturnType<typeof open>["as"]>;

/** As the outbox sends it. The lease and the baseline come from a read. */
function command(lease: DocumentsLevelReply["offlineOperations"], operation: string, key: string, more: object) {
  // The actor comes from the lease that was read, while the city is set to HOME. A command for
  // anything else must override it through the last argument.
  const shared = { offlineProtocol: 3, offlineOperation: operation, expectedActor: lease.actor, expectedCity: HOME };
  // The extra fields are spread last and win over the defaults. The note test uses this to send
  // expectedCity "common" and an empty city.
  return { ...shared, clientKey: `op:documents-${key}`, city: HOME, ...more };
}

const documentOf = async (client: Client, name: string) => {
  // A search may return more than the one file, so the exact name is picked out of its results. A
  // missing file throws at once, which keeps a changed seed from showing up as a puzzling failure
  // later.
  const found = (await client.search(name)).results.find((document) => document.name === name);
  if (!found) throw new Error(`The seed has no ${name}`);
  return found;
};

// Ten entries, seven files and three folders, are read two at a time in four sort orders, with a
// file added in the middle of each pass.
test("one cursor leads past every file and folder once, whatever is added between the pages", async () => {
  const manager = open().as("manager");
  const folder = await manager.folder("Много", { city: HOME });
  const names = Array.from({ length: 7 }, (_, place) => `Скан ${place + 1}.txt`);
  for (const name of names) await manager.upload({ name, folder: folder.id });
  for (const name of ["Б", "А", "В"]) await manager.folder(name, { parentId: folder.id });

  for (const sort of ["name", "oldest", "date", "size"]) {
    const seen: string[] = [];
    let cursor = "";
    // The first request sends an empty cursor, and an empty nextCursor ends the loop, so the body
    // has to run at least once.
    do {
      const page = await manager.level(`folder=${folder.id}&pageSize=2&sort=${sort}&cursor=${cursor}`);
      expect(page.matched.folders).toBe(3);
      seen.push(...[...page.documents, ...page.folders].map(({ name }) => name));
      cursor = page.nextCursor;
      // After two full pages one more file is uploaded, with the sort order as its category. It
      // may or may not turn up in the pages that remain, so it is filtered out below.
      if (seen.length === 4) await manager.upload({ name: "Новый.txt", folder: folder.id, category: sort });
    } while (cursor);
    const known = seen.filter((name) => name !== "Новый.txt");
    // Both sides are sorted, so this checks completeness alone: a skipped entry or one seen twice
    // would make the lists differ.
    expect([...known].sort()).toEqual([...names, "А", "Б", "В"].sort());
    // Only for the name order is the sequence itself compared, and only among the seven scans.
    if (sort === "name") expect(known.filter((name) => names.includes(name))).toEqual(names);
  }
  const { totals, categories, matched } = await manager.level(`folder=${folder.id}&category=date`);
  // Seven scans and one new file from each of the four passes make 11. The category filter narrows
  // matched to 1, while totals and the category counts still cover the whole folder.
  expect([totals.count, categories, matched.count]).toEqual([11, { name: 1, oldest: 1, date: 1, size: 1 }, 1]);
  // With idsOnly a page of 200 takes in all 11 files, so the cursor comes back empty. Each id has
  // its offline record beside it.
  const ids = await manager.get<DocumentIdsReply>(`/api/documents/browse?folder=${folder.id}&idsOnly=1&pageSize=200`);
  expect([ids.body.ids.length, ids.body.offlineRecords.length, ids.body.nextCursor]).toEqual([11, 11, ""]);
});

test("a search finds what lies deep, and nobody finds another city's files", async () => {
  const { as } = open();
  const [owner, manager] = [as("owner"), as("manager")];
  const { results } = await manager.search("СВЕТ воды");
  // The query differs in case and leaves out the word between, yet must find the file. An array in
  // toMatchObject has to match in length too, so this is also the only result.
  expect(results).toMatchObject([{ name: "Свет у воды.pdf", pathText: "Инструкции / Приёмы съёмки" }]);
  // The query is spelled with "е" and the folder with "ё", and the two must count as equal.
  expect((await manager.search("приемы")).folders).toMatchObject([{ pathText: "Инструкции" }]);

  const { body } = await owner.upload({ city: "primorsk", name: "Чужой.txt" });
  expect((await manager.search("Чужой")).results).toEqual([]);
  const { id } = body;
  // The order of the kinds fixes the order of the statuses expected below: view, download, note,
  // manifest, and then the zip request. The note route answers 404, the other four 403.
  const reads = ["view", "download", "note", "offline-manifest"].map((kind) =>
    manager.get(`/api/documents/${id}/${kind}`),
  );
  const statuses = (await Promise.all(reads)).map(({ status }) => status);
  expect([...statuses, (await manager.post("/api/documents/zip", { ids: [id] })).status]).toEqual([
    403, 403, 404, 403, 403,
  ]);
  // A folder id that does not exist is a 404 and not an empty listing.
  expect((await manager.get("/api/documents/browse?folder=gone")).status).toBe(404);
});

test("each role may do what its screen offers, and no more", async () => {
  const { as } = open();
  const { id } = (await as("manager").upload({ city: HOME })).body;
  const folder = await as("admin").folder("Пустая", { city: HOME });
  // Each role sends these in this order against one shared file and folder, so changes carry over
  // from role to role. The admin's fourth request makes the file common before the director gets
  // to it. Deletion stands last, so the earlier requests still find the file.
  const requests: [method: string, path: string, body: object][] = [
    ["POST", `/api/documents/${id}/expiry`, { date: "2026-12-01" }],
    ["POST", `/api/document-folders/${folder.id}`, { name: "Полная" }],
    ["PUT", "/api/quick-links", { tg: "https://t.example/x" }],
    ["POST", `/api/documents/${id}/city`, { city: "" }],
    ["POST", "/api/documents/bulk", { action: "delete", ids: [id] }],
  ];
  const allowed: Record<string, boolean[]> = {};
  for (const login of ["photographer", "recruiter", "observer", "manager", "admin", "director"]) {
    allowed[login] = [];
    for (const [method, path, body] of requests) {
      const { status } = await as(login).send(method, path, body);
      // Any other status, such as a 422 for a malformed body, would fail here and not be mistaken
      // for an answer about rights.
      expect([200, 403, 404]).toContain(status);
      // Only a 403 counts as not allowed. A 404 would mean that the request got past the question
      // of rights.
      allowed[login].push(status !== 403);
    }
  }
  // The columns follow the requests: expiry, folder name, quick links, city, bulk deletion. The
  // admin may make a file common but not delete in bulk, and for the director it is the other way
  // round.
  expect(allowed).toEqual({
    photographer: [false, false, false, false, false],
    recruiter: [false, false, false, false, false],
    observer: [false, false, false, false, false],
    manager: [true, false, false, false, false],
    admin: [true, true, false, true, false],
    director: [true, true, false, false, true],
  });
  // Asking is open to a role that may not upload: the answer is a 200 that says no, not a 403.
  const capability = await as("observer").get("/api/documents/offline-capabilities?city=&folder=&employee=");
  expect(capability).toMatchObject({ status: 200, body: { uploadAllowed: false } });
});

test("a queued upload lands once, in the folder's city, byte for byte; a deleted one is not said to be safe", async () => {
  const { as } = open();
  const [owner, manager] = [as("owner"), as("manager")];
  const folder = await manager.folder("Сканы", { city: HOME });
  const place = `city=&folder=${folder.id}&employee=`;
  // The city is left empty in the query, and the destination that comes back takes it from the
  // folder.
  const { body: capability } = await manager.get<UploadCapabilityReply>(`/api/documents/offline-capabilities?${place}`);
  expect(capability.destination).toMatchObject({ city: HOME, folderId: folder.id });
  // The client key depends on the key argument alone, so two sends with the same key and text are
  // the same queued upload. Size and hash are taken from the text itself, to agree with the base64
  // data.
  const queued = (key: string, text: string) => ({
    offlineProtocol: 1,
    clientKey: `document:${key}-key`,
    name: `Скан ${key}.txt`,
    type: "text/plain",
    expectedActor: capability.actor,
    destination: capability.destination,
    expectedEmployee: null,
    city: HOME,
    folder: folder.id,
    owner_id: "",
    category: "Акты",
    title: "",
    sizeBytes: new TextEncoder().encode(text).length,
    contentSha256: sha256Of(text),
    dataBase64: `data:text/plain;base64,${toBase64(new TextEncoder().encode(text))}`,
  });
  const send = (key: string, text = `текст ${key}`) =>
    manager.post<{ id: string; offlineReceipt: object }>("/api/documents", queued(key, text));

  // The awaits inside the array run one after another, so the repeat of "1" is sent only after
  // both uploads have been answered.
  const [first, second, again] = [await send("1"), await send("2"), await send("1")];
  // The repeat must return the whole first body, with the same id and receipt, not merely succeed.
  expect([first.status, second.status, again.body]).toEqual([200, 200, first.body]);
  const { documents, folder: shown } = await manager.level(`folder=${folder.id}`);
  // Two files, not three, show that the repeat stored nothing. The default order puts the later
  // upload first.
  expect([documents.map(({ name }) => name), shown?.docCount]).toEqual([["Скан 2.txt", "Скан 1.txt"], 2]);
  expect(await (await manager.file(`/api/documents/${first.body.id}/download`)).text()).toBe("текст 1");

  expect((await owner.send("DELETE", `/api/documents/${first.body.id}`)).status).toBe(200);
  // deleteDocuments amends the reply kept for this upload, so the same key now gets the old id
  // with fileState "missing". A device that missed the first answer thus learns that the file is
  // gone.
  expect((await send("1")).body).toMatchObject({ id: first.body.id, acceptedHistory: true, fileState: "missing" });
  // The late repeat has not brought the deleted file back: only the second scan is left.
  expect((await manager.level(`folder=${folder.id}`)).documents).toHaveLength(1);
  // That remaining scan is why the folder cannot be deleted: removeFolder refuses one that is
  // still in use.
  expect((await owner.post(`/api/document-folders/${folder.id}/delete`, {})).status).toBe(422);
});

test("only pictures, PDF and plain text are shown; a page is a download", async () => {
  const manager = open().as("manager");
  // Uploads the text under the claimed type and returns what the view answers: the content type,
  // the disposition without its file name, and the sniffing header.
  const headers = async (type: string, text: string, name = "Файл") => {
    const { id } = (await manager.upload({ name, type, city: HOME }, text)).body;
    const response = await manager.file(`/api/documents/${id}/view`);
    const [disposition, sniff] = ["Content-Disposition", "X-Content-Type-Options"].map((key) =>
      response.headers.get(key),
    );
    return [response.headers.get("Content-Type"), disposition?.split(";")[0], sniff];
  };
  expect(await headers("text/plain", "привет")).toEqual(["text/plain; charset=utf-8", "inline", "nosniff"]);
  // The claimed type says nothing useful, but the content begins as a PDF does, and the view
  // answers with application/pdf.
  expect(await headers("application/octet-stream", "%PDF-1.4 ")).toEqual(["application/pdf", "inline", "nosniff"]);
  const page = "<script>alert(1)</script>";
  expect(await headers("text/html", page)).toEqual(["text/html", "attachment", "nosniff"]);
  // Here the claim is a picture and the content is a page. The claim alone must not be enough to
  // have it shown inline.
  expect((await headers("image/png", page))[1]).toBe("attachment");
  // SVG is a picture type, but it can carry scripts, so it has to arrive as a download too.
  expect((await headers("image/svg+xml", `<svg xmlns="http://www.w3.org/2000/svg">${page}</svg>`))[1]).toBe(
    "attachment",
  );
});

test("a device's rename and move of one file follow each other; a colleague's earlier name stands", async () => {
  const { as } = open();
  const [manager, colleague] = [as("manager"), as("admin")];
  const { offlineOperations: lease } = await manager.level(`city=${HOME}`);
  const { folders } = (await manager.get<FoldersTreeReply>(`/api/documents/folders-tree?city=${HOME}`)).body;
  const contracts = folders.find(({ name }) => name === "Договоры");
  const scan = await documentOf(manager, "Схема точек.png");
  // Both commands below carry this one baseline, read before either was sent, as a device without
  // a network would do.
  const about = { entityKey: `document:${scan.id}`, expectedCurrent: scan._offlineCurrent };
  const rename = command(lease, "document.rename", "1", { ...about, title: "Точки лета" });
  // After the rename the baseline no longer fits the file. The move is still accepted because
  // previousClientKey names the device's own rename as the change in between.
  const move = command(lease, "document.move", "2", {
    ...about,
    previousClientKey: rename.clientKey,
    folderId: contracts?.id,
  });
  expect((await manager.post(`/api/documents/${scan.id}`, rename)).status).toBe(200);
  const moved = await manager.post<{ offlineAfter: object }>(`/api/documents/${scan.id}/move`, move);
  // The hash in the receipt must be the digest of the state returned beside it, so that a device
  // can take that state as its next baseline.
  expect(moved.body).toMatchObject({ offlineReceipt: { afterHash: digestOf(moved.body.offlineAfter), city: HOME } });
  // The rename changed the title and not the name, so the file is still found by its old name.
  // Title and path together show that both commands took effect.
  expect(await documentOf(manager, scan.name)).toMatchObject({ title: "Точки лета", pathText: "Договоры" });

  // The baseline has to be read before the colleague's change. Read afterwards, it would be
  // current and the late rename would go through.
  const stale = await documentOf(manager, "medkniga.pdf");
  await colleague.post(`/api/documents/${stale.id}`, { title: "Имя коллеги" });
  const late = command(lease, "document.rename", "3", {
    entityKey: `document:${stale.id}`,
    expectedCurrent: stale._offlineCurrent,
    title: "Поздно",
  });
  // This command names no earlier one of its own, so the difference from its baseline is somebody
  // else's change and a conflict.
  expect(await manager.post(`/api/documents/${stale.id}`, late)).toMatchObject({
    status: 409,
    body: { conflict: true },
  });
  expect(await documentOf(manager, stale.name)).toMatchObject({ title: "Имя коллеги" });
});

test("a date set without a network outlives a colleague's new text, and a text behind it does not go over theirs", async () => {
  const { as } = open();
  const [manager, colleague] = [as("manager"), as("admin")];
  const { offlineOperations: lease } = await manager.level(`city=${HOME}`);
  const note = await documentOf(manager, "Телефоны охраны.txt");
  const path = `/api/documents/${note.id}`;
  // Taken before the colleague rewrites the note, so all three commands below start from a state
  // that has since changed.
  const about = { entityKey: `document:${note.id}`, expectedCurrent: note._offlineCurrent };
  await colleague.post(`${path}/note`, { title: note.title, body: "Текст коллеги" });
  const date = command(lease, "document.expiry", "1", { ...about, date: "2027-05-05" });
  // Naming the accepted date command as its predecessor does not help this text: the colleague's
  // body, which the baseline does not know, lies in between.
  const text = { ...about, previousClientKey: date.clientKey, title: note.title, body: "Мой текст" };
  // Passes in spite of the stale baseline, because the colleague changed the text and not the
  // date.
  expect((await manager.post(`${path}/expiry`, date)).status).toBe(200);
  expect((await manager.post(`${path}/note`, command(lease, "document.note.edit", "2", text))).status).toBe(409);
  // The same baseline, but without previousClientKey. The date is now 2027-05-05 and no longer
  // what the baseline says, so even the same person's second date is refused.
  const later = command(lease, "document.expiry", "3", { ...about, date: "2027-06-06" });
  expect((await manager.post(`${path}/expiry`, later)).status).toBe(409);
  // Refused commands must leave nothing behind: the text is still the colleague's, and the date
  // below is the first one, not 2027-06-06.
  expect((await manager.get<NoteReply>(`${path}/note`)).body.text).toBe("Текст коллеги");
  expect(await documentOf(manager, note.name)).toMatchObject({ expiresAt: "2027-05-05" });
});

test("a note made in a city's folder arrives as common, and its receipt is the baseline of the next save", async () => {
  const manager = open().as("manager");
  const folder = await manager.folder("Заметки", { city: HOME });
  // A new note has no baseline of its own, so its command carries the one read for the folder's
  // listing.
  const { offlineOperations: lease, offlineCurrent } = await manager.level(`folder=${folder.id}`);
  const made = await manager.post<{ id: string; offlineAfter: object }>(
    "/api/documents/note",
    command(lease, "document.note.create", "1", {
      expectedCity: "common",
      city: "",
      folder: folder.id,
      title: "План",
      body: "один",
      entityKey: `documents::${folder.id}`,
      expectedCurrent: offlineCurrent,
    }),
  );
  const { id, offlineAfter } = made.body;
  const path = `/api/documents/${id}/note`;
  // The state returned on creation serves as the baseline, with no read in between. This command
  // goes out under HOME, the default of the helper, although the creation was sent as "common".
  const edit = { entityKey: `document:${id}`, expectedCurrent: offlineAfter, title: "План", body: "два" };
  expect((await manager.post(path, command(lease, "document.note.edit", "2", edit))).status).toBe(200);
  expect((await manager.get<NoteReply>(path)).body).toMatchObject({ title: "План", text: "два" });
  // The folder has decided the city: the note is stored under HOME although its command named
  // none. Its file name is the title with .txt added.
  expect((await manager.level(`folder=${folder.id}`)).documents).toMatchObject([{ city: HOME, name: "План.txt" }]);
});

test("a file takes its folder's city; between a city and all of them only an administrator moves it", async () => {
  const { as } = open();
  const [owner, manager] = [as("owner"), as("manager")];
  const folder = await owner.folder("Приморск", { city: "primorsk" });
  const common = await owner.folder("Всем", {});
  const { id } = (await owner.upload({ city: HOME })).body;
  // The body says HOME on every move, so a different city in the reply can only come from the
  // folder.
  const move = (client: Client, folderId: string) =>
    client.post<{ document: DocumentRecord }>(`/api/documents/${id}/move`, { folderId, city: HOME });
  // Going from a city to a common folder changes who can see the file, which demandMovable leaves
  // to administrators.
  expect((await move(manager, common.id)).status).toBe(422);
  // From one city to another is not such a change for demandMovable, which looks only at moves
  // between a city and the common folders.
  expect((await move(owner, folder.id)).body.document).toMatchObject({ city: "primorsk", folderId: folder.id });
  // An empty city makes the file common. It also has to leave its folder for the root, since a
  // city's folder holds nothing common.
  expect((await owner.post(`/api/documents/${id}/city`, { city: "" })).body).toMatchObject({
    document: { city: "", folderId: "" },
  });
  expect((await move(owner, folder.id)).body.document.city).toBe("primorsk");
});

test("an archive keeps equal names apart and cannot leave its folder", async () => {
  const manager = open().as("manager");
  const folder = await manager.folder("Архив: 2026", { city: HOME });
  const inner = await manager.folder("..", { parentId: folder.id });
  // Each file's content is its own name, and the id is returned for the selection at the end.
  const put = async (name: string, at = folder.id) => (await manager.upload({ name, folder: at }, name)).body.id;
  // The first two names differ only in case and would collide on many file systems. The third has
  // characters that are not allowed in file names on Windows, and lies in a folder called "..".
  const ids = [await put("Акт.txt"), await put("акт.TXT"), await put("a<b>.txt", inner.id)];
  const unpacked = async (response: Response) => Object.keys(unzipSync(new Uint8Array(await response.arrayBuffer())));

  const archive = await manager.file(`/api/document-folders/${folder.id}/download`);
  expect(decodeURIComponent(archive.headers.get("Content-Disposition") ?? "")).toContain("Архив_ 2026.zip");
  // The folder ".." has become "_", so no path climbs out. Directories come first, then the files
  // of subfolders, then the folder's own, as treeOf collects them. The second of the equal names
  // gets "(2)" before its extension.
  expect(await unpacked(archive)).toEqual(["_/", "_/a_b_.txt", "Акт.txt", "акт (2).TXT"]);
  const manifest = () => manager.get<{ version: string }>(`/api/document-folders/${folder.id}/offline-manifest`);
  const { body } = await manifest();
  expect(body).toMatchObject({ complete: true, directories: ["_/"], fileCount: 3, name: "Архив_ 2026.zip" });
  await put("ещё.txt", inner.id);
  // The new file lies in the inner folder, so the version must cover the whole tree and not only
  // the top level.
  expect((await manifest()).body.version).not.toBe(body.version);
  // One unknown id among valid ones fails the whole request, so nobody gets an archive that
  // silently lacks a file.
  expect((await manager.post("/api/documents/zip", { ids: [...ids, "f".repeat(32)] })).status).toBe(409);
});

test("one link changes at a time, and a manager sees the groups of their own city", async () => {
  const { as } = open();
  const owner = as("owner");
  const put = (body: object) => owner.send("PUT", "/api/quick-links", body);
  // The spaces around the address must be gone when it is read back. Only vk is sent, and the
  // city's tg link has to survive.
  expect((await put({ cities: { [HOME]: { vk: " https://vk.example/new " } } })).status).toBe(200);
  expect((await put({ custom: [{ label: "", url: "просто текст" }] })).status).toBe(200);
  // Two links in a single request are refused, even though both are only being emptied.
  expect((await put({ site: "", app: "" })).status).toBe(422);
  const { body } = await as("manager").get<{ cities: object }>("/api/quick-links");
  expect(body).toMatchObject({
    cities: { [HOME]: { vk: "https://vk.example/new", tg: expect.stringContaining(HOME) } },
    custom: [{ label: "", url: "просто текст" }],
  });
  // toMatchObject above would let further cities pass, so the keys are compared exactly here.
  expect(Object.keys(body.cities)).toEqual([HOME]);
});
