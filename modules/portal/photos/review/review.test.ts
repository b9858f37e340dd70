/*
 * Drives the review dialog through the page as a photographer would, against a server that runs in
 * the same process. Each test opens the reviewed gallery, types and presses by the data-pgr marks,
 * then checks the screen, the toasts or what the server has stored. The server's switches hold,
 * cut or refuse replies to bring about the awkward moments. Results arrive asynchronously, so most
 * checks poll through soon.
 */
import { expect, test } from "vitest";
import type { InProcessServer } from "../../../../server/in-process";
import { drainOutbox, press, textOf } from "../../checks/checks.fixture";
import { FRESH, openGalleries, pressOn, REVIEWED, soon, storedAs } from "../photos.fixture";

const MESSAGES = { method: "POST", path: /\/messages$/ };

const box = () => document.querySelector<HTMLTextAreaElement>("[data-pgr-reply-body]");
/**
 * Reads the server's store and not the screen, so it proves what was really accepted; undefined if
 * the gallery or the photo is gone.
 */
const said = (server: InProcessServer, photo: number) =>
  storedAs(server, REVIEWED)[0]?.photos[photo]?.messages.map(({ body }) => body);
const waiting = async () => (await globalThis.TarkelPWA?.queuedEntries()) ?? [];

/**
 * Passing the server of an earlier mount opens the page anew over the same stored galleries.
 */
async function openReview(server?: InProcessServer) {
  const mounted = await openGalleries(server);
  pressOn(REVIEWED, "data-gallery-review");
  await soon(box).toBeTruthy();
  return mounted;
}

/**
 * Setting a value by script fires no event, so the input event is sent by hand; it bubbles because
 * the dialog does the listening.
 */
function type(text: string): void {
  Object.assign(box() ?? {}, { value: text });
  box()?.dispatchEvent(new Event("input", { bubbles: true }));
}

test("a confirmed answer stands in the thread and is no draft any more", async () => {
  const { server, toasts } = await openReview();
  type("  ");
  press("[data-pgr-reply]");
  expect(toasts).toEqual(["Напиши ответ"]);
  type("Поправила");
  press("[data-pgr-fixed]");
  await soon(() => textOf(".photo-thread")).toContain("Поправила");
  await soon(() => [box()?.value, textOf("[data-pgr-header] p")]).toEqual(["", "2 выбрано · 1 исправлено"]);

  await openReview(server);
  press("[data-pgr-fixed]");
  // The first two messages were in the thread beforehand. "Исправлено" pressed with an empty box
  // sends that word itself as the message.
  await soon(() => said(server, 0)?.slice(2)).toEqual(["Поправила", "Исправлено"]);
});

test("what is typed while an answer is on its way survives the receipt", async () => {
  const { server } = await openReview();
  const held = server.switches.holdReply(MESSAGES);
  type("Первое");
  press("[data-pgr-reply]");
  await held.hit;
  type("Второе");
  held.off();
  await soon(() => textOf(".photo-thread")).toContain("Первое");
  expect(box()?.value).toBe("Второе");
});

test("an answer that waits is sent once, however often it is pressed and the page is opened", async () => {
  const { server } = await openReview();
  const cut = server.switches.cut(MESSAGES);
  press("[data-pgr-next]");
  type("Спасибо");
  press("[data-pgr-reply]");
  await cut.hit;

  await openReview(server);
  // The first photo's box is empty: the waiting text belongs to the second photo alone.
  expect(box()?.value).toBe("");
  press("[data-pgr-next]");
  await soon(() => box()?.value).toBe("Спасибо");
  press("[data-pgr-reply]");
  cut.off();
  await drainOutbox();
  await soon(() => box()?.value).toBe("");
  expect(said(server, 1)).toEqual(["Спасибо"]);
});

test("a refused answer is told in the server's words and keeps its text, and neither it nor a later one is held back", async () => {
  const { server, toasts } = await openReview();
  type("Сделаю");
  const refused = server.switches.refuse(MESSAGES, 422, { ok: false, error: "Разбор закрыт" });
  press("[data-pgr-reply]");
  await soon(() => toasts).toContain("Ответ не принят. Разбор закрыт");
  // A refused answer leaves the queue, otherwise it would stand in the way of the next one.
  await soon(waiting).toEqual([]);
  refused.off();

  press("[data-pgr-next]");
  type("Спасибо");
  press("[data-pgr-reply]");
  await soon(() => said(server, 1)).toEqual(["Спасибо"]);
  press("[data-pgr-prev]");
  await soon(() => {
    // Polling presses again as long as the box holds text, and the exact list shows that the
    // answer was still stored once.
    if (box()?.value) press("[data-pgr-reply]");
    return said(server, 0)?.slice(2);
  }).toEqual(["Сделаю"]);
});

test("while another review opens nothing of the former is left, and a late one is dropped", async () => {
  const { server } = await openReview();
  press("[data-pgr-close]");
  const held = server.switches.holdReply({ path: /\/review$/, times: 1 });
  pressOn(FRESH, "data-gallery-review");
  await held.hit;
  expect([box(), textOf("[data-pgr-stage]")]).toEqual([null, "Открываем разбор"]);
  press("[data-pgr-close]");
  pressOn(REVIEWED, "data-gallery-review");
  await soon(box).toBeTruthy();
  held.off();
  // One more round trip gives the released reply time to arrive before the header is checked.
  await server.api("photographer").get("/api/me");
  expect(textOf("[data-pgr-header]")).toMatch(/Нужны правки.*1 из 4/);
});

test("«Исправлено» that was meant for a photo that has just been deleted is said of no other", async () => {
  const { server } = await openReview();
  press("[data-pgr-next]");
  // The second photo is deleted behind the dialog's back, and the visibility change below makes
  // the page read again. The dialog falls back to the first photo, so a press aimed at the deleted
  // one would land there.
  storedAs(server, REVIEWED)[0]?.photos.splice(1, 1);
  document.dispatchEvent(new Event("visibilitychange"));
  await soon(() => document.querySelectorAll("[data-pgr-thumb]").length).toBe(3);
  const button = document.querySelector("[data-pgr-fixed]");
  // A raw click with detail 1, as a single pointer click has, comes right after the photo changed
  // and must be ignored. After a step to the next photo the same button works again.
  button?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1 }));
  press("[data-pgr-next]");
  press("[data-pgr-fixed]");
  await soon(() => said(server, 1)).toContain("Исправлено");
  expect(said(server, 0)).not.toContain("Исправлено");
});
