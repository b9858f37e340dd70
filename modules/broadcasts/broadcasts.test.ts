/*
 * Checks whom a broadcast would reach, how it is delivered, and that it goes out once although
 * replies are lost or pages killed. The first tests call reachOf and deliver directly. The others
 * mount the team screen, work the form through the page and mostly check the result through the
 * API of an in-process server. Mounting again with the same server plays a reload, since
 * localStorage and the outbox carry over between mounts. Some tests put copied draft entries back
 * to play a page that was killed before it could remove them.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { BroadcastsReply } from "../../contracts/broadcasts";
import { globals } from "../../lib/globals";
import { createCommand } from "../../lib/screen/command";
import { heldHost } from "../../lib/screen/ground.fixture";
import { seededPicture } from "../../server/galleries/seed/pictures";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";
import { deliver } from "./delivery";
import { type BroadcastDraft, reachOf } from "./draft";

/**
 * A personal message to everyone that can be sent; the tests spread their own changes over it.
 * Both channels are on, so switching the mode to workchats already gives two channels per city.
 */
const DRAFT: BroadcastDraft = {
  text: "Сбор в десять",
  mode: "personal",
  scope: "all",
  cities: new Set(),
  people: new Map(),
  telegram: true,
  vk: true,
  pin: false,
  mentionAll: false,
};
const CITIES = ["a", "b", "c"].map((code) => ({ code }));
/**
 * One target with tg and one without, in different cities: everyone gives a count of 1 out of 2,
 * and city b alone gives 0.
 */
const TARGETS = [
  { id: "1", name: "Анна", city: "a", photo: "", tg: true },
  { id: "2", name: "Олег", city: "b", photo: "", tg: false },
];

// Set takes a string apart into characters, so new Set("b") holds the one code b. Its one target
// has no tg, hence a count of 0 and no sending although a city is chosen. For chats, 3 cities
// times 2 channels make 6 deliveries.
test.each<[Partial<BroadcastDraft>, string, boolean]>([
  [{}, "Получат: 1 человек", true],
  [{ text: "  " }, "Получат: 1 человек", false],
  [{ scope: "cities" }, "Выбери города", false],
  [{ scope: "cities", cities: new Set("b") }, "Получат: 0 человек", false],
  [{ scope: "people" }, "Добавь получателей", false],
  [{ mode: "workchats" }, "3 города · Telegram + VK · 6 доставок", true],
  [{ mode: "workchats", vk: false, telegram: false }, "Выбери хотя бы один канал", false],
])("%o reaches: %s", (change, text, canSend) => {
  expect(reachOf({ ...DRAFT, ...change }, TARGETS, CITIES)).toMatchObject({ text, canSend });
});

test("until the recipients are read, nothing can be sent", () => {
  expect(reachOf(DRAFT, undefined, CITIES)).toMatchObject({ text: "Загружаю получателей…", canSend: false });
});

test("sent without the outbox and with its reply lost, a broadcast with a picture is repeated as the same one", async () => {
  const { host, next } = heldHost();
  const commands = {
    broadcast: createCommand(host, { failure: "рассылка" }),
    picture: createCommand(host, { failure: "изображение" }),
  };
  // Personal mode would drop the picture. The same File object serves all three attempts, because
  // deliver remembers an uploaded picture by object and not by content.
  const message: BroadcastDraft = { ...DRAFT, mode: "workchats", media: new File(["x"], "план.png") };
  // Without targets deliver takes the direct way: picture first, then the message. The upload is
  // refused with 500, so no broadcast follows and no id is remembered, and the next attempt has to
  // upload again.
  const refused = deliver(message, commands, undefined, "draft");
  (await next()).answer({ ok: false }, 500);
  expect(await refused).toMatchObject({ message: "изображение" });
  const first = deliver(message, commands, undefined, "draft");
  const upload = await next();
  expect([upload.url, upload.body]).toEqual(["/api/broadcasts/media", { image: message.media }]);
  upload.answer({ ok: true, id: "picture" });
  const lost = await next();
  lost.drop();
  expect((await first).kind).toBe("unanswered");
  // By now the id of the picture is known, so the very next request must be the broadcast itself;
  // a second upload would show here as another url. This attempt gets no answer and is therefore
  // not awaited.
  void deliver(message, commands, undefined, "draft");
  const repeat = await next();
  expect([repeat.url, repeat.body]).toEqual(["/api/broadcasts", lost.body]);
  expect(repeat.body).toMatchObject({ mediaId: "picture", text: message.text });
});

test("an empty form leaves alone what another window has kept", async () => {
  const { server } = await mountScreen("team", "manager");
  await globals.openBroadcastDialog();
  await userEvent.fill(find("#brText"), "Завтра в десять");
  // Copied while the text is still in the form, since clearing the field may take the entries
  // away.
  const kept = Object.entries(localStorage).filter(([key]) => key.startsWith("tarkel:broadcast-draft:"));
  await userEvent.clear(find("#brText"));
  // Puts the entries back as another window would have written them. The click on a scope then
  // changes the empty form, which must not overwrite them.
  for (const [key, text] of kept) localStorage.setItem(key, text);
  find("[data-br-scope=cities]").click();
  await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  expect(find<HTMLTextAreaElement>("#brText").value).toBe("Завтра в десять");
});

test("a message outlives a reload with the people it is for; with its reply lost it still goes out once, and its readers are counted", async () => {
  const server = startInProcess();
  await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  find("[data-br-scope=people]").click();
  await userEvent.fill(find("#brPeopleSearch"), "а");
  // Picks someone without the tone-warn mark. The chosen person needs tg, because reachOf counts a
  // person without it as unreachable, and a count of 0 forbids sending.
  find("[data-br-pick]:not(:has(.tone-warn))").click();
  const people = () => find("#brPeopleChips").textContent;
  const chosen = people();
  await userEvent.fill(find("#brText"), "Завтра в десять");
  const { toasts } = await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  expect([find<HTMLTextAreaElement>("#brText").value, people()]).toEqual(["Завтра в десять", chosen]);
  // The server takes the message but its reply is lost. Dropping ends with the first hit, so a
  // repeat gets its answer; the hit is not awaited here because nothing has been sent yet.
  const lost = server.switches.dropReply({ method: "POST", path: "/api/broadcasts" });
  void lost.hit.then(lost.off);
  find("#brSendBtn").click();
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  const name = find("#brPeopleChips b").textContent ?? "";
  expect(find("#confirmDialog").textContent).toContain(`Кому: ${name}`);
  find("#confirmOkBtn").click();
  await expect.poll(() => toasts.join()).toContain("Рассылка сохранена на устройстве");
  expect(find<HTMLTextAreaElement>("#brText").value).toBe("");
  const sent = async () =>
    (await server.api("manager").get<BroadcastsReply>("/api/broadcasts")).body.items.filter(
      ({ text }) => text === "Завтра в десять",
    ).length;
  await expect.poll(sent).toBe(1);
  find("[data-br-view=history]").click();
  await expect.poll(() => find("#brList").textContent).toContain("Завтра в десять");
  // Counted again after the history has loaded: the poll above stops at the first 1 and would miss
  // a repeat that arrives later.
  expect(await sent()).toBe(1);
});

test("a message that waited while one of its cities was archived goes only to the others, once its writer agrees", async () => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("team", "owner", { server });
  await globals.openBroadcastDialog();
  const send = async () => {
    find("#brSendBtn").click();
    await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
    find("#confirmOkBtn").click();
  };
  find("[data-br-scope=cities]").click();
  const chips = [...document.querySelectorAll<HTMLElement>("[data-br-city]")].slice(0, 2);
  const [closed, other] = chips.map((chip) => chip.dataset.brCity);
  for (const chip of chips) chip.click();
  await userEvent.fill(find("#brText"), "Завтра в десять");
  setOnline(false);
  await send();
  await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("");
  // Changes the server's data directly while the page is offline and the message waits in the
  // queue. The refusal comes once the connection is back.
  for (const city of server.world.cities) if (city.code === closed) city.isArchived = true;
  setOnline(true);
  await expect.poll(() => find("#brUnsent").textContent).toContain("Город в архиве");
  await mountScreen("team", "owner", { server });
  await globals.openBroadcastDialog();
  await expect.poll(() => document.querySelector("[data-br-take]")).not.toBeNull();
  find("[data-br-take]").click();
  await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("Завтра в десять");
  await send();
  const scopes = async () =>
    (await server.api("owner").get<BroadcastsReply>("/api/broadcasts")).body.items
      .filter(({ text }) => text === "Завтра в десять")
      .map(({ scope }) => scope);
  await expect.poll(scopes).toEqual([{ kind: "cities", cities: [other] }]);
});

test("a message whose only city was archived while it was being written is not sent to nobody", async () => {
  await mountScreen("team", "owner");
  await globals.openBroadcastDialog();
  find("[data-br-scope=cities]").click();
  const closed = find("[data-br-city]").dataset.brCity;
  find("[data-br-city]").click();
  await userEvent.fill(find("#brText"), "Завтра в десять");
  await expect.poll(() => find<HTMLButtonElement>("#brSendBtn").disabled).toBe(false);
  const { state } = globals;
  // Replaces the array in the shared state without touching the form. The click on the send button
  // has to notice that the chosen city is gone.
  state.cities = state.cities.map((city) => (city.code === closed ? { ...city, is_active: false } : city));
  find("#brSendBtn").click();
  // In personal mode reachOf gives this text when the set of chosen cities is empty, so the
  // archived code has to leave the draft and not merely be skipped in the count.
  await expect.poll(() => find("#brReach").textContent).toContain("Выбери города");
  expect(find<HTMLDialogElement>("#confirmDialog").open).toBe(false);
  expect(find<HTMLTextAreaElement>("#brText").value).toBe("Завтра в десять");
});

test("a message whose page was killed as it entered the queue comes back, and sent again goes out once", async () => {
  const server = startInProcess();
  await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  const send = async () => {
    find("#brSendBtn").click();
    await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
    find("#confirmOkBtn").click();
  };
  await userEvent.fill(find("#brText"), "Завтра в десять");
  const kept = Object.entries(localStorage).filter(([key]) => key.startsWith("tarkel:broadcast-draft:"));
  await send();
  await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("");
  // The message has been queued and its draft is back in storage, as if the page had died between
  // the two steps. The repeat has to be recognised by its key, for which deliver passes the
  // draft's key and the content to creationKeyOf.
  for (const [key, text] of kept) localStorage.setItem(key, text);
  const { toasts } = await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  expect(find<HTMLTextAreaElement>("#brText").value).toBe("Завтра в десять");
  await send();
  await expect.poll(() => toasts.join()).toMatch(/Рассылка (сохранена на устройстве|создана)/);
  await globalThis.TarkelPWA?.flushQueue();
  // The queue has to be empty before counting; otherwise a second copy still waiting in it would
  // go unseen.
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  const { items } = (await server.api("manager").get<BroadcastsReply>("/api/broadcasts")).body;
  expect(items.filter(({ text }) => text === "Завтра в десять")).toHaveLength(1);
});

/**
 * Attaches a seeded picture and confirms sending, but does not wait for the outcome. Each call
 * makes a new File with the same bytes, so deliver cannot know it as an object already uploaded,
 * while its digest stays the same.
 */
async function sendWithPicture(): Promise<void> {
  find("[data-br-media]").click();
  const field = find<HTMLInputElement>("#broadcastDialog input[type=file]");
  const { name, type, content } = seededPicture(0);
  // A file field accepts a FileList, which has no constructor; DataTransfer supplies one. Setting
  // files from a script fires no change event, so the event is dispatched by hand.
  const chosen = new DataTransfer();
  chosen.items.add(new File([new Uint8Array(content)], name, { type }));
  field.files = chosen.files;
  field.dispatchEvent(new Event("change"));
  await expect.poll(() => find("#brMediaName").textContent).toContain(name);
  find("#brSendBtn").click();
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  find("#confirmOkBtn").click();
}

test("a message whose page was killed goes out once, although its picture had to be chosen anew", async () => {
  const server = startInProcess();
  await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  find("[data-br-mode=workchats]").click();
  await userEvent.fill(find("#brText"), "План на завтра");
  await sendWithPicture();
  // Read straight after the confirming click and before the wait for an empty form, while the
  // draft is still stored.
  const kept = Object.entries(localStorage).filter(([key]) => key.startsWith("tarkel:broadcast-draft:"));
  await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("");
  for (const [key, text] of kept) localStorage.setItem(key, text);
  const { toasts } = await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  await sendWithPicture();
  await expect.poll(() => toasts.join()).toMatch(/Рассылка (сохранена на устройстве|создана)/);
  await globalThis.TarkelPWA?.flushQueue();
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  const { items } = (await server.api("manager").get<BroadcastsReply>("/api/broadcasts")).body;
  expect(items.filter(({ text }) => text === "План на завтра")).toHaveLength(1);
  expect(toasts[0]).toBe("Текст на месте, а изображение выбери заново");
});

test("sent directly, it says that it may have gone out, and does not go out twice unasked", async () => {
  const server = startInProcess();
  // The device can queue nothing without this list, and chats need none of it.
  server.switches.refuse({ path: "/api/broadcasts/targets" });
  await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  find("[data-br-mode=workchats]").click();
  await userEvent.fill(find("#brText"), "План на завтра");
  const lost = server.switches.dropReply({ method: "POST", path: "/api/broadcasts", times: 1 });
  await sendWithPicture();
  await lost.hit;
  const { toasts } = await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  // Outside the queue no digest is compared: the new File is uploaded anew and deliver is given no
  // proof that the picture is the same. The writer gets a warning, and the count stays at 1.
  await sendWithPicture();
  await expect.poll(() => toasts.join()).toContain("Сообщение могло уже уйти");
  const sent = async () => (await server.api("manager").get<BroadcastsReply>("/api/broadcasts")).body.items;
  const count = async () => (await sent()).filter(({ text }) => text === "План на завтра").length;
  expect(await count()).toBe(1);
  find("#brSendBtn").click();
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  find("#confirmOkBtn").click();
  await expect.poll(count).toBe(2);
});

test("sent directly and refused as a conflict of no known kind, it is not refused for the same key for ever", async () => {
  const server = startInProcess();
  server.switches.refuse({ path: "/api/broadcasts/targets" });
  const sending = { method: "POST", path: "/api/broadcasts" };
  // One attempt gets a 409. As the targets are refused too, the message goes directly, with the
  // draft's key as its own.
  server.switches.refuse({ ...sending, times: 1 }, 409);
  await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  find("[data-br-mode=workchats]").click();
  await userEvent.fill(find("#brText"), "План на завтра");
  const keys = () => server.switches.requests(sending).map(({ body }) => body.clientKey);
  for (const count of [1, 2]) {
    // The text is not filled in again, so the second round also needs the form to have kept it
    // after the refusal.
    await expect.poll(() => find<HTMLButtonElement>("#brSendBtn").disabled).toBe(false);
    find("#brSendBtn").click();
    await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
    find("#confirmOkBtn").click();
    await expect.poll(keys).toHaveLength(count);
  }
  expect(new Set(keys()).size).toBe(2);
});

test("a refused broadcast can be sent from the form again, and holds up no other", async () => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  // Without a text it sends what the form already holds. It ends when the form is empty, so that
  // the next text does not mix with this one.
  const send = async (text?: string) => {
    if (text) await userEvent.fill(find("#brText"), text);
    find("#brSendBtn").click();
    await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
    find("#confirmOkBtn").click();
    await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("");
  };
  setOnline(false);
  find("[data-br-mode=workchats]").click();
  await send("Первое");
  await send("Второе");
  // Set while both messages wait, so the first to leave, «Первое», takes the 422 and «Второе» must
  // still pass.
  server.switches.refuse({ method: "POST", path: "/api/broadcasts", times: 1 }, 422);
  setOnline(true);
  await expect.poll(() => find("#brUnsent").textContent).toContain("Первое");
  const sent = async () => (await server.api("manager").get<BroadcastsReply>("/api/broadcasts")).body.items;
  const ours = async () => (await sent()).filter(({ text }) => ["Первое", "Второе", "Третье"].includes(text));
  // The mode is compared too, because a message taken back has to return as a workchats one.
  // Sorting makes the order of delivery irrelevant.
  const shown = async () => (await ours()).map(({ text, mode }) => `${text} ${mode}`).sort();
  await expect.poll(shown).toEqual(["Второе workchats"]);
  await send("Третье");
  find("[data-br-take]").click();
  await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("Первое");
  await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  await send();
  await expect.poll(shown).toEqual(["Второе workchats", "Первое workchats", "Третье workchats"]);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

/** The server has refused «Один раз», and it stands in the form again. */
async function takeBackRefused() {
  const server = startInProcess();
  const { toasts } = await mountScreen("team", "manager", { server });
  await globals.openBroadcastDialog();
  const send = async () => {
    find("#brSendBtn").click();
    await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
    find("#confirmOkBtn").click();
  };
  server.switches.refuse({ method: "POST", path: "/api/broadcasts", times: 1 }, 422);
  await userEvent.fill(find("#brText"), "Один раз");
  await send();
  await expect.poll(() => document.querySelector("[data-br-take]")).not.toBeNull();
  find("[data-br-take]").click();
  await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("Один раз");
  const sent = async () =>
    (await server.api("manager").get<BroadcastsReply>("/api/broadcasts")).body.items.filter(
      ({ text }) => text === "Один раз",
    ).length;
  return { toasts, send, sent };
}

test("a message that the queue has delivered meanwhile is not sent from the form a second time", async () => {
  const { toasts, send, sent } = await takeBackRefused();
  // The refused entry is still in the queue while its text stands in the form; the retry delivers
  // it without the form taking part.
  await globalThis.TarkelPWA?.retryFailed();
  await expect.poll(sent).toBe(1);
  await send();
  await expect.poll(() => toasts.join()).toContain("Сообщение могло уже уйти");
  expect(await sent()).toBe(1);
});

test("a message that is sent again is not offered once more, also before the outbox has been read anew", async () => {
  const { send } = await takeBackRefused();
  const outbox = globalThis.TarkelPWA ?? expect.unreachable();
  const entries = await outbox.queuedEntries();
  // The first read returns the entries, the refused one included; later reads never settle. The
  // offer therefore has to vanish without a fresh list.
  const queuedEntries = vi.fn(() => new Promise<typeof entries>(() => {})).mockResolvedValueOnce(entries);
  vi.stubGlobal("TarkelPWA", { ...outbox, queuedEntries });
  await send();
  await expect.poll(() => find<HTMLTextAreaElement>("#brText").value).toBe("");
  expect(document.querySelector("[data-br-take]")).toBeNull();
});
