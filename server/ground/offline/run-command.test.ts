/*
 * Sends outbox commands to an in-process server and checks what is applied, what is refused and
 * which receipt comes back. `setUp` gives each test its own domain and server, signs in as the
 * manager and returns `edit`, which builds a valid change of post 7 from "первый". The tests
 * spoil, repeat or chain such commands under a client key, then read the status, the reply and the
 * domain's `applied`, `posts` or `tasks`. Expected hashes come from `hashOf` and `digestOf`, which
 * `runCommand` uses too, so what is pinned is the hashed content, not the algorithm.
 */
import { expect, test } from "vitest";
import type { OfflineCapabilityLease } from "../../../contracts/offline-operations";
import type { SignedInProfile } from "../../../contracts/profile";
import { hashOf, sha256Hex } from "../../../lib/canonical-json";
import { actorOf } from "../../../lib/domain/offline-actor";
import { startInProcess, TEST_NOW } from "../../in-process";
import { createOfflineDomain } from "../../testing/offline-domain";
import { digestOf } from "./receipts";

const city = "severogorsk";
/**
 * The content is just the text "photo", so `bytes` is 5, and the hash is taken of those bytes, not
 * of the data URL around them.
 */
const file = {
  data: `data:image/png;base64,${btoa("photo")}`,
  bytes: 5,
  sha256: await sha256Hex(new TextEncoder().encode("photo")),
};

async function setUp() {
  const domain = createOfflineDomain();
  const server = startInProcess({ extra: domain.extra });
  const api = server.api("manager");
  const { user } = (await api.get<{ user: SignedInProfile }>("/api/me")).body;
  const expectedActor = actorOf(user);
  // `more` is spread last, so a test can replace any member, or blank one with `undefined`.
  const edit = (clientKey: string, text: string, more = {}) => ({
    offlineProtocol: 3,
    offlineOperation: "posts.upsert",
    expectedActor,
    expectedCity: city,
    expectedCurrent: { id: 7, text: "первый" },
    entityKey: "7",
    clientKey: `op:key-${clientKey}`,
    id: 7,
    text,
    ...more,
  });
  return { ...domain, server, api, user, expectedActor, edit };
}

// Each flaw is laid over a valid command. The two city rows differ because of the order in
// `runCommand`: "primorsk" is a known city, so `admit` refuses it with 403 for want of a right,
// while "all" names no city, passes `admit` and is caught by `findEntity` with 409.
test.each([
  ["an operation of another route", { offlineOperation: "posts.delete" }, 400],
  ["another protocol", { offlineProtocol: 2 }, 400],
  ["a short key", { clientKey: "k" }, 400],
  ["no baseline", { expectedCurrent: undefined }, 400],
  ["another actor", { expectedActor: { uid: "999", aid: null } }, 409],
  ["another employee", { expectedEmployeeId: "e1" }, 409],
  ["a city without the right", { expectedCity: "primorsk" }, 403],
  ["a city that is not the record's", { expectedCity: "all" }, 409],
  ["another entity's key", { entityKey: "8" }, 409],
  ["a photo without its proof", { photos: [file.data] }, 422],
  ["a photo that differs from its proof", { photos: [file.data], photoProofs: [{ ...file, bytes: 6 }] }, 422],
  ["a record that is gone", { id: 9 }, 404],
  ["a stale baseline", { expectedCurrent: { id: 7, text: "старый" } }, 409],
])("%s is refused, and the refusal is not kept", async (_case, flaw, status) => {
  const { api, edit, applied } = await setUp();
  expect((await api.post("/api/posts", edit("1", "новый", flaw))).status).toBe(status);
  // The same key with a sound body: had the refusal been kept under "op:key-1", this different
  // body would count as a second use of the key.
  expect((await api.post("/api/posts", edit("1", "новый"))).status).toBe(200);
  expect(applied).toEqual(["новый"]);
});

test("two tabs that send together get one application and one reply; the key takes no other body", async () => {
  const { server, api, edit, applied } = await setUp();
  // Neither request waits for the other, so both may pass the first `admit`; the later one then
  // meets its twin's reply when `admit` is asked again after a wait.
  const replies = await Promise.all(
    [api, server.api("manager")].map((tab) => tab.post("/api/posts", edit("1", "новый"))),
  );
  expect(replies[0]).toEqual(replies[1]);
  expect(replies[0]?.body.offlineAfter).toEqual({ id: 7, text: "новый" });
  expect((await api.post("/api/posts", edit("1", "другой"))).status).toBe(409);
  expect(applied).toEqual(["новый"]);
});

test("a repeat that was stamped with other cities since is no second command, and gets its own proof", async () => {
  const { api, edit, applied, expectedActor } = await setUp();
  const first = await api.post<{ id: number }>("/api/posts", edit("1", "новый"));
  // `expectedActor` stays out of the hash that identifies the intent, so the added city changes
  // the body but not the command.
  const anew = edit("1", "новый", { expectedActor: { ...expectedActor, cities: [city, "primorsk"] } });
  const repeated = await api.post<Record<string, object>>("/api/posts", anew);
  expect([repeated.status, repeated.body.id, applied]).toEqual([200, first.body.id, ["новый"]]);
  // The receipt must carry the hash of the body sent now, since the device compares it with that
  // and not with the first one.
  expect(repeated.body.offlineReceipt).toMatchObject({ actor: anew.expectedActor, requestHash: await hashOf(anew) });
});

test("a chain goes on from its own change, but not past anybody else's", async () => {
  const { api, edit, posts } = await setUp();
  await api.post("/api/posts", edit("1", "а"));
  // The post now holds "а" while the command still expects "первый", and without a named
  // predecessor nothing explains the difference.
  expect((await api.post("/api/posts", edit("2", "б"))).status).toBe(409);
  // Naming "op:key-1" helps because the digest of the present post equals the `afterHash` kept
  // with that command.
  expect((await api.post("/api/posts", edit("2", "б", { previousClientKey: "op:key-1" }))).status).toBe(200);
  await api.post("/api/posts", { id: 7, text: "чужой" });
  // The direct write in between left "чужой", which is neither the expected baseline nor what
  // "op:key-2" left behind, so the chain breaks here.
  expect(await api.post("/api/posts", edit("3", "в", { previousClientKey: "op:key-2" }))).toMatchObject({
    status: 409,
    body: { conflict: true, code: "ITEM_CONFLICT", current: { id: 7, text: "чужой" } },
  });
  expect(posts[0]?.text).toBe("чужой");
});

test("a task's command names its queued file by key, and both get the receipts of the resources", async () => {
  const { api, user, tasks } = await setUp();
  const principal = `a:${user.accountId}`;
  const envelope = {
    offlineProtocol: 2,
    expectedActorId: principal,
    expectedEmployeeId: "",
    expectedCity: city,
    expectedBaseline: digestOf("задача"),
  };
  // The photo id is "local-" plus the client key of the upload below. The comment starts with
  // "local-" too, to show that ordinary text is not taken for such a reference.
  const submit = {
    ...envelope,
    clientKey: "task:key-2",
    action: "submit",
    comment: "local-текст",
    photo_ids: ["local-task-file:1"],
  };
  // The file has not been uploaded yet. The identical command succeeds further down, so this
  // refusal must not be kept either.
  expect((await api.post("/api/tasks/7/action", submit)).status).toBe(422);

  // `data` is split off because the receipt's `requestHash` covers the upload without its content.
  const { data, ...queued } = {
    ...envelope,
    ...file,
    clientKey: "task-file:1",
    taskId: 7,
    name: "а.png",
    mime: "image/png",
  };
  const { body: upload } = await api.post("/api/tasks/photo", { ...queued, data });
  const shared = {
    accepted: true,
    offlineProtocol: 2,
    taskId: 7,
    city,
    actorPrincipal: principal,
    employeeId: "",
    actorUid: user.id,
    actorAccountId: user.accountId,
  };
  // `toEqual` allows no further members. An upload leaves the task's text alone, so the baseline
  // after it is still that of "задача".
  expect(upload.offlineReceipt).toEqual({
    ...shared,
    operation: "task.upload",
    clientKey: "task-file:1",
    requestHash: await hashOf(queued),
    afterBaseline: digestOf("задача"),
    fileId: upload.id,
    sha256: file.sha256,
    bytes: 5,
    name: "а.png",
    mime: "image/png",
  });

  const { body } = await api.post("/api/tasks/7/action", submit);
  const afterBaseline = digestOf("local-текст");
  expect(body.offlineReceipt).toEqual({
    ...shared,
    operation: "task.submit",
    clientKey: "task:key-2",
    requestHash: await hashOf(submit),
    afterBaseline,
  });
  // The local file id has become the one the server gave, while the comment kept its "local-"
  // prefix.
  expect(tasks[0]).toEqual({ id: 7, text: "local-текст", files: [upload.id] });
});

test("new tasks and documents are hashed without their file data, which must match what is declared", async () => {
  const { api, expectedActor } = await setUp();
  const { data, ...facts } = file;
  const newTask = {
    offlineProtocol: 3,
    offlineOperation: "task.create-files",
    clientKey: "task:key-1",
    expectedActor,
    expectedCities: [city],
  };
  expect((await api.post("/api/tasks", { ...newTask, files: [{ ...file, sha256: "0" }] })).status).toBe(422);
  expect((await api.post("/api/tasks", { ...newTask, files: [file] })).body.offlineReceipt).toMatchObject({
    operation: "task.create-files",
    actor: expectedActor,
    cities: [city],
    ids: [8],
    requestHash: await hashOf({ ...newTask, files: [facts] }),
  });

  const proof = { destination: { city }, contentSha256: file.sha256, sizeBytes: 5 };
  const upload = { offlineProtocol: 1, clientKey: "document:1", expectedActor, city, ...proof };
  // "other" is five bytes long like "photo", so the declared size fits and only the hash can tell
  // them apart.
  expect((await api.post("/api/documents", { ...upload, dataBase64: btoa("other") })).status).toBe(422);
  expect((await api.post("/api/documents", { ...upload, dataBase64: data })).body.offlineReceipt).toMatchObject({
    ...proof,
    offlineProtocol: 1,
    operation: "document.upload",
    documentId: "d".repeat(32),
    requestHash: await hashOf(upload),
  });
});

// `toMatchObject` checks just the members given here, so the rows without `cities` leave that
// member open.
test.each([
  ["manager", "/api/posts", { cities: [city], readOnly: false }, false],
  ["admin", "/api/posts", { cities: null, readOnly: false }, false],
  ["observer", "/api/posts", { readOnly: true }, true],
  ["manager", "/api/employees", { readOnly: false }, false],
])("%s gets a lease with %s that ends on a full hour", async (login, path, actor, readOnly) => {
  const { server } = await setUp();
  const { body } = await server.api(login).get<{ offlineOperations: OfflineCapabilityLease }>(`${path}?city=${city}`);
  // The lease runs 23 hours and 18 minutes, or 1398 minutes, from the test clock: from 42 minutes
  // past an hour that reaches a full hour.
  expect(body.offlineOperations).toMatchObject({
    protocol: 3,
    actor,
    city,
    readOnly,
    expiresAt: TEST_NOW + (23 * 60 + 18) * 60_000,
  });
  // This catches extra members, which `toMatchObject` lets through, and fixes their order as well.
  expect(Object.keys(body.offlineOperations.actor)).toEqual(["uid", "aid", "employeeId", "role", "cities", "readOnly"]);
});
