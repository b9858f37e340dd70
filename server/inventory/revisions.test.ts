/*
 * Plays whole stock-takes against a server started in the test process and checks what the finish
 * does to quantities and losses. A test begins a count, builds its marks on the view it holds,
 * lets markRest fill in the lines left over and read the revision again, and finishes with that
 * view's etag. Which view is passed on therefore decides whether a write is accepted or meets a
 * conflict. Devices that were offline are played by moving the server's clock and sending the time
 * waited in a header. The last tests turn to files.
 */
import { expect, test } from "vitest";
import type { AuditFeedReply, IntegrityCenterReply } from "../../contracts/history";
import type {
  InventoryRevision,
  InventoryRevisionLine,
  ItemFilesReply,
  RevisionCheckReply,
  RevisionPhotosReply,
  RevisionReportReply,
  RevisionStartReply,
} from "../../contracts/inventory";
import { sha256Hex } from "../../lib/canonical-json";
import { startInProcess, TEST_NOW } from "../in-process";
import { HOME, openStock } from "./inventory.fixture";

type Opened = ReturnType<typeof openStock>;

/**
 * A PNG signature and the start of a header chunk, with no picture behind it. That is enough for
 * the uploads here to be taken as image/png.
 */
const PNG = `data:image/png;base64,${btoa("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x01\0\0\0\x01\x08\x06\0\0\0\x1f\x15\xc4\x89")}`;
const MONTH = "2026-07";

async function begin(opened: Opened): Promise<InventoryRevision> {
  const { body } = await opened.api.post<RevisionStartReply>("/api/inventory/audit/start", { city: HOME });
  return body.audit;
}

function lineNamed({ lines }: InventoryRevision, name: string): InventoryRevisionLine {
  const line = lines.find((each) => each.name === name);
  if (!line) throw new Error(`no line ${name}`);
  return line;
}

/**
 * The base time comes from the view that is passed in, not from the server, so an old view makes a
 * stale mark. The fields of mark are spread last and win over the plain "ok".
 */
const markOf = (audit: InventoryRevision, line: InventoryRevisionLine, mark: object) => ({
  audit_id: audit.id,
  line_id: line.id,
  verdict: "ok",
  comment: "",
  base_checked_at: line.checked_at,
  ...mark,
});

/**
 * Lines that have a verdict are left as they are. The revision is read again at the end because
 * each mark changes the etag, and a finish needs the current one; with nothing left to mark, this
 * is just a fresh read.
 */
async function markRest({ api, revision }: Opened): Promise<InventoryRevision> {
  const { audit } = await revision();
  if (!audit) throw new Error("no revision");
  for (const line of audit.lines) {
    if (!line.verdict) await api.post("/api/inventory/audit/check", markOf(audit, line, {}));
  }
  return (await revision()).audit ?? audit;
}

const finishOf = ({ id, etag }: InventoryRevision) => ({ audit_id: id, audit_etag: etag, apply_diffs: true });

test("a finish applies only what differs, together with what moved after the count, and needs every reason", async () => {
  const opened = openStock();
  const { api, stock, revision } = opened;
  expect((await revision()).audit).toBeNull();
  const audit = await begin(opened);
  expect((await api.post("/api/inventory/audit/start", { city: HOME })).body).toMatchObject({
    resumed: true,
    audit: { id: audit.id },
  });
  const check = async (name: string, mark: object) =>
    (await api.post<RevisionCheckReply>("/api/inventory/audit/check", markOf(audit, lineNamed(audit, name), mark)))
      .body;

  const battery = lineNamed(audit, "Аккумулятор NP-FM500H");
  // 14 is the expected number, so the "diff" comes back as "ok". The next mark still carries the
  // base from before this one and must be refused.
  expect((await check(battery.name, { verdict: "diff", qty_actual: 14 })).line.verdict).toBe("ok");
  expect(await check(battery.name, { verdict: "diff", qty_actual: 1 })).toMatchObject({ conflict: true });
  await check("Повербанк 20 000 мАч", { verdict: "diff", qty_actual: 4, comment: "Два не вернули" });
  await check("Кольцевая лампа", { verdict: "missing" });

  // After the count one power bank is bought, and a battery that was in place is taken away.
  const { items } = await stock();
  const idOf = (wanted: string) => items.find(({ name }) => name === wanted)?.id;
  // The power banks go from 6 to 7 and the batteries from 14 to 13, both after their marks. The
  // first change has to come through the sum in the finish, the second through the finish leaving
  // an "ok" line alone.
  await api.post("/api/inventory", { city: HOME, id: idOf("Повербанк 20 000 мАч"), qty: 7 });
  await api.post("/api/inventory", { city: HOME, id: battery.item_id, qty: 13, reason: "Сгорел" });

  // This view is from before the marks, so its etag is out of date and gives 409. With a fresh
  // etag the next try gets past the guard and fails with 422, as some lines are still unmarked.
  expect((await api.post("/api/inventory/audit/finish", finishOf(audit))).status).toBe(409);
  const { audit: half } = await revision();
  expect((await api.post("/api/inventory/audit/finish", finishOf(half ?? audit))).status).toBe(422);
  const marked = await markRest(opened);
  expect((await api.post("/api/inventory/audit/finish", finishOf(marked))).body).toMatchObject({
    error: expect.stringContaining("При недостаче укажи причину или прикрепи фото"),
  });

  const lamp = lineNamed(marked, "Кольцевая лампа");
  const photo = { city: HOME, month: MONTH, auditId: audit.id, lineId: lamp.id, name: "полка.png", data: PNG };
  expect((await api.post("/api/inventory-audit/files", photo)).status).toBe(200);
  // The photo takes the place of the lamp's reason. The view from before the upload still serves,
  // so a photo must not change the revision's etag.
  const finished = await api.post("/api/inventory/audit/finish", finishOf(marked));
  // Two power banks at 1900 and two lamps at 3200 make 10,200, times 100 for minor units. The bank
  // that was bought later does not make the loss smaller.
  expect(finished.body).toMatchObject({
    applied: 2,
    audit: { status: "done", losses_minor: (2 * 1900 + 2 * 3200) * 100 },
  });
  const after = await stock();
  const qtyOf = (wanted: string) => after.items.find(({ name }) => name === wanted)?.qty;
  // The battery keeps its 13, the power banks come to 4 + 7 - 6 = 5, and the lamps to 0 + 2 - 2 =
  // 0.
  expect([battery.name, "Повербанк 20 000 мАч", "Кольцевая лампа"].map(qtyOf)).toEqual([13, 5, 0]);
  expect((await api.post("/api/inventory/audit/start", { city: HOME })).status).toBe(409);

  const overview = await opened.server.api("director").get(`/api/inventory/audits-overview?month=${MONTH}`);
  const rows = (overview.body as { cities: object[] }).cities;
  expect(rows[0]).toMatchObject({ status: "done", audit_id: audit.id, counts: { diff: 1, missing: 1 } });
  const report = `inventory/audit/history?audit_id=${audit.id}`;
  for (const [login, path] of [
    ["director", `/api/${report}`],
    ["regional", `/api/regional/${report}`],
  ] as const) {
    const { body } = await opened.server.api(login).get<RevisionReportReply>(path);
    expect(lineNamed(body.audit, "Кольцевая лампа")).toMatchObject({ verdict: "missing", photo_count: 1 });
  }
});

test("what is bought between the count and its late arrival is not lost by the finish", async () => {
  const opened = openStock();
  const { server, api, item } = opened;
  const name = "Повербанк 20 000 мАч";
  const audit = await begin(opened);
  const { id, qty } = await item((each) => each.name === name);
  const [boughtAt, arrivesAt] = [TEST_NOW + 3_600_000, TEST_NOW + 7_200_000];
  server.switches.setClock(boughtAt);
  await api.post("/api/inventory", { city: HOME, id, qty: qty + 3 });
  server.switches.setClock(arrivesAt);
  const mark = markOf(audit, lineNamed(audit, name), { verdict: "diff", qty_actual: qty - 2, comment: "Не вернули" });
  // The wait dates the count at one second after TEST_NOW, so before the purchase, though the mark
  // arrives an hour after it. If the arrival were taken as the time of the count, the 3 new units
  // would seem to be in the books already.
  const headers = { "Content-Type": "application/json", "X-Tarkel-Waited-Ms": String(arrivesAt - TEST_NOW - 1000) };
  const body = JSON.stringify(mark);
  expect((await server.connect("manager")("/api/inventory/audit/check", { method: "POST", headers, body })).ok).toBe(
    true,
  );
  await api.post("/api/inventory/audit/finish", finishOf(await markRest(opened)));
  // With 6 at the start, 4 are counted, and the books hold 6 at the count and 9 at the finish: 4 +
  // 9 - 6 = 7.
  expect((await item((each) => each.name === name)).qty).toBe(qty - 2 + 3);
});

test("a reason that is added after a purchase is no new count: the purchase stays, and is no loss", async () => {
  const opened = openStock();
  const { api, item } = opened;
  const name = "Повербанк 20 000 мАч";
  const audit = await begin(opened);
  const { id, qty } = await item((each) => each.name === name);
  const counted = { verdict: "diff", qty_actual: qty - 1 };
  const mark = async (current: InventoryRevision, fields: object) =>
    api.post("/api/inventory/audit/check", markOf(current, lineNamed(current, name), { ...counted, ...fields }));
  await mark(audit, { comment: "Один" });
  await api.post("/api/inventory", { city: HOME, id, qty: qty + 3 });
  // markRest serves here to get the line's new checked_at, without which the second mark would be
  // refused. Verdict and quantity stay the same, so bookedAtMark must remain at its level from
  // before the purchase.
  expect((await mark(await markRest(opened), { comment: "Один не вернули" })).status).toBe(200);
  const finished = await api.post("/api/inventory/audit/finish", finishOf(await markRest(opened)));
  expect(finished.body).toMatchObject({ audit: { losses_minor: 1900 * 100 } });
  // From 6 units: 5 + 9 - 6 = 8. Were the books taken anew with the second mark, it would be 5 + 9
  // - 9 = 5 and the purchase gone.
  expect((await item((each) => each.id === id)).qty).toBe(qty - 1 + 3);
});

test("a mistake in the books that is undone after the count does not come on top of it", async () => {
  const opened = openStock();
  const { server, api, item } = opened;
  const name = "Повербанк 20 000 мАч";
  const { id, qty } = await item((each) => each.name === name);
  await api.post("/api/inventory", { city: HOME, id, qty: qty - 2, reason: "описка" });
  const audit = await begin(opened);
  // The count starts on books that are 2 too low, so finding the full number is a surplus, which
  // needs no reason.
  await api.post(
    "/api/inventory/audit/check",
    markOf(audit, lineNamed(audit, name), { verdict: "diff", qty_actual: qty }),
  );
  const owner = server.api("owner");
  const { events } = (await owner.get<AuditFeedReply>("/api/audit")).body;
  const mistake = events.find(({ action }) => action === "inventory.upsert");
  expect((await owner.post("/api/audit/undo", { auditId: mistake?.id, reason: "" })).status).toBe(200);
  expect((await api.post("/api/inventory/audit/finish", finishOf(await markRest(opened)))).status).toBe(200);
  // 6 units are counted against books of 4. The undo lifts both the books and bookedAtMark to 6,
  // which gives 6 + 6 - 6 = 6; with bookedAtMark left at 4 it would be 8.
  expect((await item((each) => each.name === name)).qty).toBe(qty);
});

/** What happens in turn, an hour apart. The count reaches the server with "arrives". */
test.each([
  "mistake count undo arrives",
  "count mistake arrives undo",
  "count mistake undo arrives",
  "mistake count arrives undo redo undo",
])("a count that waited on the device is neither doubled nor halved by an undo: %s", async (order) => {
  const opened = openStock();
  const { server, api, item } = opened;
  const owner = server.api("owner");
  const name = "Повербанк 20 000 мАч";
  const { id, qty } = await item((each) => each.name === name);
  const audit = await begin(opened);
  let countedAt = 0;
  // Undo and redo are the same step: the first inventory.upsert event of the feed is undone. The
  // last order asks for three in a row, so movedAt has a chain to follow back to the mistake.
  async function undoNewest(): Promise<void> {
    const { events } = (await owner.get<AuditFeedReply>("/api/audit")).body;
    const newest = events.find(({ action }) => action === "inventory.upsert");
    expect((await owner.post("/api/audit/undo", { auditId: newest?.id, reason: "" })).status).toBe(200);
  }
  const steps: Record<string, () => unknown> = {
    mistake: () => api.post("/api/inventory", { city: HOME, id, qty: qty - 2, reason: "описка" }),
    undo: undoNewest,
    redo: undoNewest,
    // Sends nothing and only keeps the time, from which arrives works out how long the mark has
    // waited.
    count() {
      countedAt = server.world.now();
    },
    arrives() {
      const mark = markOf(audit, lineNamed(audit, name), { verdict: "diff", qty_actual: qty - 1, comment: "Один" });
      const waited = String(server.world.now() - countedAt);
      const headers = { "Content-Type": "application/json", "X-Tarkel-Waited-Ms": waited };
      const request = { method: "POST", headers, body: JSON.stringify(mark) };
      return server.connect("manager")("/api/inventory/audit/check", request);
    },
  };
  // The first step happens one hour after TEST_NOW, later than the start of the revision, and no
  // two steps share a moment. The words of an order must be keys of steps: an unknown one is
  // passed over.
  for (const [hour, step] of order.split(" ").entries()) {
    server.switches.setClock(TEST_NOW + (hour + 1) * 3_600_000);
    await steps[step]?.();
  }
  expect((await api.post("/api/inventory/audit/finish", finishOf(await markRest(opened)))).status).toBe(200);
  // In each order 5 of 6 units remain. Where the mistake falls between count and arrival, books of
  // 4 less a move of -2 give bookedAtMark 6; the undo brings the books back to 6, and 5 + 6 - 6 =
  // 5.
  expect((await item((each) => each.id === id)).qty).toBe(qty - 1);
});

test("what a count has missed is a loss, also when the row was written off before the count arrived", async () => {
  const opened = openStock();
  const { server, api, item } = opened;
  const name = "Кольцевая лампа";
  const audit = await begin(opened);
  const { id } = await item((each) => each.name === name);
  server.switches.setClock(TEST_NOW + 3_600_000);
  expect((await api.post(`/api/inventory/${id}/cancel`, { city: HOME, reason: "пропала" })).status).toBe(200);
  server.switches.setClock(TEST_NOW + 7_200_000);
  const mark = markOf(audit, lineNamed(audit, name), { verdict: "missing", comment: "Нет на складе" });
  // With the clock 7,200 seconds past TEST_NOW, a wait of 7,000 puts the count at 200 seconds,
  // well before the write-off.
  const headers = { "Content-Type": "application/json", "X-Tarkel-Waited-Ms": "7000000" };
  await server.connect("manager")("/api/inventory/audit/check", {
    method: "POST",
    headers,
    body: JSON.stringify(mark),
  });
  const finished = await api.post("/api/inventory/audit/finish", finishOf(await markRest(opened)));
  // The row has left the stock, so its books are rebuilt from the write-off: 0 - (-2) = 2 lamps
  // stood there when the count was made, and both are a loss of 3200 each.
  expect(finished.body).toMatchObject({ audit: { losses_minor: 2 * 3200 * 100 } });
});

test("what went to another city before it was counted is no loss, and what is short besides is", async () => {
  const opened = openStock();
  const { api, item } = opened;
  const name = "Повербанк 20 000 мАч";
  const audit = await begin(opened);
  const { id, qty, price } = await item((each) => each.name === name);
  await api.post("/api/inventory/move", { itemId: id, toCity: "primorsk", qty: 2 });
  const mark = { verdict: "diff", qty_actual: qty - 3, comment: "Два в Приморске, один потеряли" };
  await api.post("/api/inventory/audit/check", markOf(audit, lineNamed(audit, name), mark));
  const centre = await opened.server.api("owner").get<IntegrityCenterReply>("/api/integrity-center?status=critical");
  const inCentre = centre.body.issues.find(({ rule }) => rule === "inventory_revision_mismatch");
  // Of 6 units 2 went away and 3 are counted, so 1 is short of the 4 then in the books. The open
  // count already shows that one unit's price as its risk, the same sum that the finish then takes
  // as the loss.
  expect(inCentre?.riskMinor).toBe((price ?? 0) * 100);
  const { body } = await api.post("/api/inventory/audit/finish", finishOf(await markRest(opened)));
  expect(body).toMatchObject({ audit: { losses_minor: (price ?? 0) * 100 } });
  expect((await item((each) => each.id === id)).qty).toBe(qty - 3);
});

test("a finish from a queue brings its own checks, but neither a colleague's nor one that was refused", async () => {
  const opened = openStock();
  const { server, api, revision, command } = opened;
  await begin(opened);
  const read = (await markRest(opened)) as InventoryRevision;
  const [first, second] = read.lines as [InventoryRevisionLine, InventoryRevisionLine];
  const check = (key: string, line: InventoryRevisionLine, fields: object) =>
    command("inventory.audit_check", key, String(line.id), line._offlineCurrent, {
      auditId: read.id,
      lineId: line.id,
      baseCheckedAt: line.checked_at,
      verdict: "missing",
      qtyActual: 0,
      ...fields,
    });
  const apply = (key: string, audit: InventoryRevision, lineDependencies: object[]) =>
    command("inventory.audit_apply", key, String(audit.id), audit._offlineApplyCurrent, {
      auditId: audit.id,
      auditEtag: audit.etag,
      applyDiffs: true,
      force: false,
      lineDependencies,
    });
  const send = (path: string, body: object) => api.post(`/api/inventory/audit/${path}`, body);

  expect((await send("check", await check("1", first, { comment: "Украли" }))).body).toMatchObject({ ok: true });
  // Made on the same view, but the colleague came first: the command is refused, and what rests on it too.
  await server.api("admin").post("/api/inventory/audit/check", markOf(read, second, { comment: "Вижу" }));
  expect((await send("check", await check("2", second, { comment: "Нет" }))).status).toBe(409);
  const both = [
    { lineId: first.id, clientKey: "op:key-1" },
    { lineId: second.id, clientKey: "op:key-2" },
  ];
  // Each list fails on the second line. With its key, there is no accepted write to compare with;
  // without it, the line is held against the view in read, which does not have the colleague's
  // mark yet.
  for (const [key, dependencies] of [
    ["3", both],
    ["4", both.slice(0, 1)],
  ] as const) {
    expect((await send("finish", await apply(key, read, [...dependencies]))).body).toMatchObject({
      error: "Ревизия изменена на другом устройстве",
    });
  }

  const fresh = (await revision()).audit as InventoryRevision;
  const [again] = fresh.lines as [InventoryRevisionLine];
  await send("check", await check("5", again, { verdict: "ok", baseCheckedAt: again.checked_at }));
  // The view is from before check 5, but that check is named, so the first line is judged by what
  // it left. All lines are "ok" in the end, hence 0 applied.
  const last = await apply("6", fresh, [{ lineId: first.id, clientKey: "op:key-5" }]);
  expect((await send("finish", last)).body).toMatchObject({ ok: true, applied: 0, audit: { status: "done" } });
});

test("an open stock-take outlives its month, and then the new one can begin", async () => {
  const opened = openStock();
  const { server, api, revision, command } = opened;
  // Read before the first start, so that the queued start further down rests on a view that is out
  // of date by then.
  const { offlineCurrent } = await revision();
  const audit = await begin(opened);
  server.switches.setClock("2026-08-03T12:00:00+03:00");
  expect(await revision()).toMatchObject({ month: "2026-08", audit: { id: audit.id, month: MONTH, status: "open" } });
  await api.post("/api/inventory/audit/finish", finishOf(await markRest(opened)));
  expect(await revision()).toMatchObject({
    audit: null,
    history: [{ id: audit.id }, {}, {}, {}, { losses_minor: null }],
  });
  const late = await command("inventory.audit_start", "1", `inventory-audit:${HOME}`, offlineCurrent, { city: HOME });
  expect((await api.post("/api/inventory/audit/start", late)).status).toBe(409);
  expect((await begin(opened)).month).toBe("2026-08");
});

test("what is counted after midnight in the month's last night is still that month's stock-take", async () => {
  const opened = openStock();
  // By its own offset this moment lies in August, yet the revision must carry July: start takes
  // the month from currentMonth, which decides where a month ends.
  opened.server.switches.setClock("2026-08-01T00:30:00+03:00");
  expect((await begin(opened)).month).toBe(MONTH);
});

test("a photo of the whole stock that has waited over the month's end joins that month's", async () => {
  const { server } = openStock();
  server.switches.setClock("2026-08-02T12:00:00+03:00");
  const body = JSON.stringify({ city: HOME, month: MONTH, name: "a.png", data: PNG });
  async function arrive(daysWaited: number): Promise<number> {
    const waited = String(daysWaited * 86_400_000);
    const headers = { "Content-Type": "application/json", "X-Tarkel-Waited-Ms": waited };
    return (await server.connect("manager")("/api/inventory-audit/files", { method: "POST", headers, body })).status;
  }
  // On 2 August an upload for July that has not waited is refused, while one that waited two days
  // was made on 31 July and is let in.
  expect([await arrive(0), await arrive(2)]).toEqual([409, 200]);
});

test("files are typed by their bytes, queued ones follow each other, and only the city's people get them", async () => {
  const server = startInProcess();
  const { api, item, command } = openStock("manager", server);
  const camera = await item(({ name }) => name === "Sony A57");
  const path = `/api/inventory/${camera.id}/files`;
  const files = async () => (await api.get<ItemFilesReply>(path)).body;
  const bytes = Uint8Array.from(atob(PNG.split(",")[1] ?? ""), (letter) => letter.charCodeAt(0));
  const fileProof = { sha256: await sha256Hex(bytes), bytes: bytes.length, mime: "image/png" };
  // Read once, before both uploads. The second is therefore sent on an outdated list, and it is
  // accepted because previousClientKey names the upload that it follows.
  const { offlineCurrent, modelOfflineCurrent } = await files();
  const upload = (key: string, more = {}) =>
    command("inventory.file_upload", key, `inventory-files:${camera.id}`, offlineCurrent, {
      name: `${key}.png`,
      mime: "image/png",
      data: PNG,
      fileProof,
      ...more,
    });
  expect((await api.post(path, await upload("1"))).status).toBe(200);
  expect((await api.post(path, await upload("2", { previousClientKey: "op:key-1" }))).status).toBe(200);
  const html = { name: "a.png", data: `data:image/png;base64,${btoa("<script>")}` };
  expect((await api.post(path, html)).status).toBe(422);
  const { items, binaryFiles } = await files();
  expect(items).toMatchObject([{ name: "1.png", mime: "image/png" }, { name: "2.png" }]);
  expect(binaryFiles).toMatchObject([{ kind: "item-file", sha256: fileProof.sha256, readPath: path }, {}]);
  expect((await server.api("manager2").get(`${path}/${items[0]?.id}`)).status).toBe(404);

  const entity = `inventory-model:${modelOfflineCurrent?.modelKey}:${camera.id}`;
  const photo = await command("inventory.model_photo_upload", "3", entity, modelOfflineCurrent, {
    name: "A57.png",
    mime: "image/png",
    data: PNG,
    fileProof,
    replace: false,
  });
  expect((await api.post(`/api/inventory/${camera.id}/model-photo`, photo)).status).toBe(200);
  // The photo was sent for one camera in the home city and has to show on the cameras of the same
  // name in another. The check on the length keeps the loop from passing on an empty list.
  const elsewhere = (await openStock("owner", server, "primorsk").stock()).items;
  const twins = elsewhere.filter(({ name }) => name === "Sony A57");
  expect(twins.length).toBeGreaterThan(0);
  for (const twin of twins) expect(twin.modelPhoto).toMatchObject({ name: "A57.png" });
});

test("the proof of an open stock-take can be taken back, that of a finished one stays", async () => {
  const { api } = openStock("owner");
  const photosOf = async (city: string, month: string) =>
    (await api.get<RevisionPhotosReply>(`/api/inventory-audit/files?city=${city}&month=${month}`)).body;
  const { uploadTargets, offlineCurrent } = await photosOf("primorsk", MONTH);
  expect((await photosOf("zarechye", MONTH)).uploadTargets).toHaveLength(1);
  expect((await photosOf("primorsk", "2026-06")).uploadTargets).toEqual([]);
  const target = uploadTargets[1];
  const photo = { city: "primorsk", month: MONTH, ...target, name: "a.png", data: PNG };
  const { id } = (await api.post<{ id: string }>("/api/inventory-audit/files", photo)).body;
  const { items } = await photosOf("primorsk", MONTH);
  // The photo carries the same view that the list gave before the upload, so adding one must not
  // change it.
  expect(items).toMatchObject([{ id, canDelete: true, lineId: target?.lineId, _offlineCurrent: offlineCurrent }]);
  expect((await api.post(`/api/inventory-audit/files/${id}/delete`, {})).status).toBe(200);
  expect((await photosOf("primorsk", MONTH)).items).toEqual([]);
  const late = { ...photo, city: "zarechye", auditId: 1, lineId: 2 };
  expect((await api.post("/api/inventory-audit/files", late)).status).toBe(409);
});
