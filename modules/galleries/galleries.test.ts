/*
 * Plays a manager's work with galleries in a real browser against a server in the same process,
 * then compares the page with what the server holds. `openReview` mounts the screen and opens one
 * gallery's viewer. `photosOf` asks the server directly, past the page and its queue, so it tells
 * what has really arrived. `decideElsewhere` acts as a colleague with another login, and the
 * server's switches lose, cut or refuse chosen requests. Two tests measure the layout at a fixed
 * window size, and one checks the wording of the time left without any page.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { ActiveGalleriesReply, ManagerGallery, ManagerReviewReply } from "../../contracts/galleries";
import { sleep } from "../../lib/async";
import { galleriesOf } from "../../server/galleries/store";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { expiryMeta } from "./record";

/** An Enter that comes sooner after a question belongs to the press that has opened it. */
const READING_MS = 750;
const FRESH = "Мария и Олег";
const REVIEWED = "Семья на набережной";
const QUEUED = "Сохранено на устройстве. Ожидает подтверждения сервера";

/** Longer than the outbox rests after a lost reply. */
const soon = <Value>(value: () => Value) => expect.poll(value, { interval: 10, timeout: 20_000 });
/**
 * For elements that must be there: the error names the selector. Where absence is a valid outcome,
 * the tests call `document.querySelector` themselves.
 */
function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const found = document.querySelector<Found>(selector);
  if (!found) throw new Error(`The page has no ${selector}`);
  return found;
}
const cards = () => [...document.querySelectorAll<HTMLElement>(".gm-card")];
const titles = () => cards().map((card) => card.querySelector("h3")?.textContent);
/**
 * An unknown title gives index -1 and so undefined, which is why callers use `?.`.
 */
const cardOf = (title: string) => cards()[titles().indexOf(title)];
/**
 * The mark may include a value, as in `filter=changes`. A value that starts with a digit or a
 * minus and a digit needs quotes, as in `step='1'`, or the selector is invalid.
 */
const press = (mark: string) => find(`[data-gm-${mark}]`).click();
/**
 * `place` counts from zero, so star 3 gives a rating of 4. A place that does not exist is passed
 * over silently.
 */
const pressNth = (mark: string, place: number) =>
  document.querySelectorAll<HTMLElement>(`[data-gm-${mark}]`)[place]?.click();
const comment = () => document.querySelector<HTMLTextAreaElement>("[data-gm-review-comment]");
const question = () => page.getByRole("dialog", { name: "Причина удаления фотографии" }).getByRole("textbox");
const viewer = () => find<HTMLDialogElement>("#gmViewerDialog");

/**
 * The cast hides a missing gallery: a wrong title shows up only when the caller reads a field of
 * the result.
 */
async function galleryOf(server: InProcessServer, title: string, login = "owner"): Promise<ManagerGallery> {
  const { galleries } = (await server.api(login).get<ActiveGalleriesReply>("/api/galleries/active?limit=200")).body;
  return galleries.find((gallery) => gallery.title === title) as ManagerGallery;
}

async function photosOf(server: InProcessServer, title: string) {
  const { reviewUrl } = await galleryOf(server, title);
  return (await server.api("owner").get<ManagerReviewReply>(reviewUrl)).body.gallery.photos;
}

async function openReview(title: string, options: { server?: InProcessServer; login?: string } = {}) {
  const mounted = await mountScreen("galleries", options.login ?? "manager", { server: options.server });
  // The cover carries the same mark and stands earlier in the card, so `footer` is needed to reach
  // the button.
  cardOf(title)?.querySelector<HTMLElement>("footer [data-gm-open]")?.click();
  // The comment field appears with the review, so waiting for it lets the tests press the viewer's
  // buttons straight away.
  await soon(comment).toBeTruthy();
  return mounted;
}

/**
 * Sends a whole decision, so besides setting the rating it blanks the comment and the status and
 * clears the selection of that photo.
 */
async function decideElsewhere(server: InProcessServer, title: string, place: number, rating: number): Promise<void> {
  const photo = (await photosOf(server, title))[place];
  const { id } = await galleryOf(server, title);
  const decision = { rating, comment: "", status: "", selected: false, annotations: [] };
  await server.api("regional").post(`/api/galleries/${id}/photos/${photo?.id}/review`, decision);
}

test("where more galleries are active than the server lists, the screen says so", async () => {
  const server = startInProcess();
  const galleries = galleriesOf(cityByCode(server.world, "severogorsk"));
  const [one] = galleries.filter(({ expiresAt }) => expiresAt > server.world.now());
  if (!one) throw new Error("no gallery is active");
  // The copies go into the server's own list. Together with the galleries already active they
  // exceed 200, the most that the screen gets. The source must be unexpired, or its copies would
  // not count as active.
  for (let id = 1; id <= 200; id++) galleries.push({ ...one, id: `more-${id}` });
  await mountScreen("galleries", "manager", { server });
  expect(find("#galleriesCount").textContent).toBe("200 галерей · показаны не все активные");
});

test("the time left is told in the largest unit that says enough", () => {
  const now = Date.now();
  const label = (hours: number) =>
    expiryMeta({ expiresAt: new Date(now + hours * 3_600_000).toISOString() }, now).join();
  // 1/180 of an hour is 20 seconds and reads as 1 minute, not 0. Twelve hours is the last value in
  // the urgent tone; 12.5 is rounded up to 13 and only warns; 36 hours is a day and a half and
  // reads as 2 days.
  expect([1 / 180, 0.5, 12, 12.5, 36].map(label)).toEqual([
    "1 мин,bad",
    "30 мин,bad",
    "12 ч,bad",
    "13 ч,warn",
    "2 дн,muted",
  ]);
  expect(expiryMeta({ expiresAt: "" })[0]).toBe("Без срока");
});

test("filters, search and city choose among the cards; a price is in the currency of the gallery's city", async () => {
  const { server } = await mountScreen("galleries", "owner");
  expect(cardOf("Юбилей у реки")?.textContent).toMatch(/12\s000\s₸/);
  press("filter=changes");
  expect(titles()).toEqual([REVIEWED]);
  await userEvent.fill(find("#galleriesSearch"), "никого");
  expect(find("#galleriesGrid").textContent).toContain("Ничего не найдено");
  press("reset");
  // One reset has to clear both the filter and the search, as the full number of galleries is
  // expected again.
  expect(titles()).toHaveLength(
    (await server.api("owner").get<ActiveGalleriesReply>("/api/galleries/active?limit=200")).body.galleries.length,
  );
  expect(titles()[0]).toBe("Детский праздник");
});

test("without a network a review, the selection and a message wait, and all stand although the first reply is lost", async () => {
  const { server, setOnline, toasts } = await openReview(FRESH);
  setOnline(false);
  pressNth("star", 3);
  // The space at the end is deliberate: the server is expected to hold the comment without it.
  await userEvent.fill(find("[data-gm-review-comment]"), "Хороший свет ");
  press("review-save");
  await soon(() => toasts).toContain(QUEUED);
  press("select");
  await userEvent.fill(find("[data-gm-message-body]"), "Успеешь?");
  press("message-send");
  await soon(() => toasts.filter((text) => text === QUEUED)).toHaveLength(3);
  // The server takes the review but its answer is lost, so the page cannot know and has to send it
  // again. The switch goes off at the first hit, which lets the repeat through.
  const lost = server.switches.dropReply({ method: "POST", path: /\/review$/ });
  void lost.hit.then(lost.off);
  setOnline(true);
  await soon(() => find(".gm-dialogue .photo-thread").textContent).toContain("Успеешь?");
  // The list of messages has to match in length too, so a message delivered twice would fail here.
  expect((await photosOf(server, FRESH))[0]).toMatchObject({
    rating: 4,
    comment: "Хороший свет",
    selected: true,
    messages: [{ body: "Успеешь?" }],
  });
  await soon(() => find<HTMLTextAreaElement>("[data-gm-message-body]").value).toBe("");
  find("#gmViewerDialog [data-dialog-dismiss]").click();
  await soon(() => viewer().open).toBe(false);
});

test("an unsaved comment outlives the page, and is gone once it is taken back", async () => {
  const { server } = await openReview(FRESH);
  await userEvent.fill(find("[data-gm-review-comment]"), "Обрежь слева");
  // A draft belongs to its photo, so the next one opens with an empty comment.
  press("step='1'");
  await soon(() => comment()?.value).toBe("");
  const { id } = await galleryOf(server, FRESH);
  const kept = async () => JSON.stringify(await globalThis.TarkelOfflineOperations?.getDraft(`gallery-review:${id}`));
  await soon(kept).toContain("Обрежь слева");
  // A second mount on the same server stands for a new visit. The comment was never sent, so it
  // can only come back from the device.
  await openReview(FRESH, { server });
  await soon(() => comment()?.value).toBe("Обрежь слева");
  // Spaces alone count as no comment. The viewer then closes at once, as no unsaved text is left
  // to hold it open.
  await userEvent.fill(find("[data-gm-review-comment]"), "  ");
  find("#gmViewerDialog [data-dialog-dismiss]").click();
  await soon(() => viewer().open).toBe(false);
});

test("decisions on different photos stand side by side; on one photo the later manager is told and keeps the draft", async () => {
  const { server, toasts } = await openReview(FRESH);
  await decideElsewhere(server, FRESH, 0, 2);
  // The colleague's rating is already on the server, while this page has not seen it. The cut
  // makes both of the manager's reviews wait, so they are sent only after that rating.
  const held = server.switches.cut({ method: "POST", path: /\/review$/ });
  pressNth("star", 4);
  press("review-save");
  await held.hit;
  press("step='1'");
  pressNth("star", 2);
  press("review-save");
  await soon(() => toasts.filter((text) => text === QUEUED)).toHaveLength(2);
  held.off();
  await globalThis.TarkelPWA?.retryFailed();
  await soon(() => toasts).toContain("Разбор изменён другим руководителем. Сверь данные и повтори");
  // The first photo keeps the colleague's 2, as the late review was turned down. The second takes
  // its 3, so one conflict does not hold back a review of another photo.
  await expect.poll(async () => (await photosOf(server, FRESH)).map(({ rating }) => rating)).toEqual([2, 3, null]);
  press("step='-1'");
  await soon(() => find("[data-gm-selected-rating]").dataset.gmSelectedRating).toBe("5");
  await soon(() => find(".gm-outdated").textContent).toContain("★ 2");
  // The draft of 5 was kept and the colleague's 2 is now shown beside it, so the same press is an
  // informed choice and goes through.
  press("review-save");
  await expect.poll(async () => (await photosOf(server, FRESH)).map(({ rating }) => rating)).toEqual([5, 3, null]);
});

test("a decision in the moment in which the server refuses an earlier one is not lost", async () => {
  const { server } = await openReview(FRESH);
  server.switches.refuse({ path: /\/status$/ }, 422);
  await userEvent.selectOptions(find("[data-gm-workflow]"), "done");
  const isRefused = async () =>
    (await globalThis.TarkelPWA?.queuedEntries())?.some(({ status }) => status === "failed");
  // Asks every millisecond, so that the next press falls as close as possible to the moment of the
  // refusal.
  await vi.waitUntil(isRefused, { interval: 1, timeout: 20_000 });
  press("review-selected");
  await soon(async () => (await photosOf(server, FRESH))[0]?.selected).toBe(true);
});

test("one's own save does not outdate the draft of another photo", async () => {
  const { server, toasts } = await openReview(FRESH);
  await userEvent.fill(find("[data-gm-review-comment]"), "Позже");
  press("step='1'");
  pressNth("star", 0);
  press("review-save");
  await soon(() => find("[data-gm-progress]").textContent).toContain("1 / 3");
  press("step='-1'");
  press("review-save");
  await expect.poll(async () => (await photosOf(server, FRESH))[0]?.comment).toBe("Позже");
  // The exact list matters: a warning about a changed review would be a third toast and fail the
  // test.
  await soon(() => toasts).toEqual(["Разбор сохранён", "Разбор сохранён"]);
});

test("a bulk decision reaches its photos, and a draft that is saved after it undoes nothing", async () => {
  const { server, toasts } = await openReview(FRESH);
  await userEvent.fill(find("[data-gm-review-comment]"), "Мягче");
  pressNth("bulk", 0);
  pressNth("bulk", 1);
  press("bulk-apply");
  // Applying with no action chosen gives just this hint, and the ticked photos stay ticked for the
  // next try.
  expect(toasts).toEqual(["Выбери массовое действие"]);
  await userEvent.selectOptions(find("[data-gm-bulk-status]"), "ready");
  press("bulk-apply");
  await soon(() => document.querySelector("[data-gm-bulk-apply]")).toBeNull();
  press("review-save");
  const decisions = async () => (await photosOf(server, FRESH)).map(({ status, comment }) => [status, comment].join());
  // The first photo has both the bulk status and the comment saved after it, so saving the draft
  // did not put the old status back. The third was not ticked and stays empty.
  await expect.poll(decisions).toEqual(["ready,Мягче", "ready,", ","]);
});

test("a photo stays when a colleague has reviewed it while its deletion was asked for; one press more deletes it", async () => {
  const { server, reload, toasts } = await openReview(FRESH);
  const remove = () => page.getByRole("dialog").getByRole("button", { name: "Удалить", exact: true }).click();
  press("photo-delete");
  await expect.element(question()).toHaveValue("Ошибка загрузки");
  await sleep(READING_MS);
  await userEvent.keyboard("{Enter}");
  // The colleague's review falls between giving the reason and the final confirmation, which is
  // still open when the page learns of it.
  await decideElsewhere(server, FRESH, 0, 5);
  await reload();
  await remove();
  await soon(() => toasts.join()).toContain("за это время разобрал коллега");
  expect(await photosOf(server, FRESH)).toHaveLength(3);

  // The second attempt begins with the colleague's review already known, so the same steps now
  // delete the photo. The viewer then moves on to the photo that has become first.
  press("photo-delete");
  await expect.element(question()).toHaveValue("Ошибка загрузки");
  await sleep(READING_MS);
  await userEvent.keyboard("{Enter}");
  await remove();
  await expect.poll(async () => (await photosOf(server, FRESH)).length).toBe(2);
  const [next] = await photosOf(server, FRESH);
  await soon(() => find(".gm-thumb.is-active").dataset.key).toBe(next?.id);
});

test("what was meant for a photo that a colleague has deleted is not saved to the next one", async () => {
  const { server, reload } = await openReview(FRESH);
  const [, second, third] = await photosOf(server, FRESH);
  const { id } = await galleryOf(server, FRESH);
  press("step='1'");
  await userEvent.fill(find("[data-gm-review-comment]"), "Обрежь слева");
  const body = { reason: "Ошибка загрузки" };
  await server.api("regional").send("DELETE", `/api/galleries/${id}/photos/${second?.id}`, body);
  await reload();
  await soon(() => find("[data-gm-stage]").textContent).toContain("Это фото удалили из галереи");
  // This key would set a rating on a photo. Here the photo is gone, so it must do nothing, and the
  // save button is not offered.
  await userEvent.keyboard("5");
  expect(document.querySelector("[data-gm-review-save]")).toBeNull();
  await userEvent.keyboard("{ArrowRight}");
  await soon(() => find("[data-gm-selected-rating]").dataset.gmSelectedRating).toBe("0");
  press("review-save");
  // Exactly one review may have been sent, and to the third photo. The comment typed for the
  // deleted one must not appear in either of the two that remain.
  await soon(() => server.switches.requests({ method: "POST", path: /\/review$/ }).map(({ path }) => path)).toEqual([
    expect.stringContaining(String(third?.id)),
  ]);
  expect((await photosOf(server, FRESH)).map(({ rating, comment }) => [rating, comment])).toEqual([
    [null, ""],
    [null, ""],
  ]);
});

test("an observer looks and changes nothing", async () => {
  const { server, toasts } = await openReview(REVIEWED, { login: "observer" });
  const before = JSON.stringify(await photosOf(server, REVIEWED));
  pressNth("star", 0);
  for (const mark of ["review-save", "select", "photo-delete"]) press(mark);
  const { gmSelectedRating } = find("[data-gm-selected-rating]").dataset;
  await userEvent.keyboard("2");
  expect(find("[data-gm-selected-rating]").dataset).toMatchObject({ gmSelectedRating });
  // The save button is still in the page but hidden, and the presses above reach it by script all
  // the same. They must stay without a toast and without effect on the server.
  expect([toasts, find("[data-gm-review-save]").checkVisibility()]).toEqual([[], false]);
  expect(find(".photo-notes button").checkVisibility()).toBe(true);
  expect(JSON.stringify(await photosOf(server, REVIEWED))).toBe(before);
});

test("a photo is deleted for a reason only, and leaves the counts with its draft", async () => {
  const { server, toasts } = await openReview(FRESH);
  // Leaves an unsaved rating on the photo. Once the photo is deleted, this draft must go too, or
  // it would stand in the way of closing the viewer at the end.
  pressNth("star", 0);
  press("photo-delete");
  // Two letters are not accepted as a reason, so the photo stays and the deletion has to be asked
  // for again.
  await userEvent.fill(question(), "ок");
  await userEvent.keyboard("{Enter}");
  await soon(() => toasts).toContain("Укажи причину удаления");
  press("photo-delete");
  await expect.element(question()).toHaveValue("Ошибка загрузки");
  await sleep(READING_MS);
  await userEvent.keyboard("{Enter}");
  await page.getByRole("dialog").getByRole("button", { name: "Удалить", exact: true }).click();
  await expect.poll(async () => (await photosOf(server, FRESH)).length).toBe(2);
  await soon(() => find("[data-gm-progress]").textContent).toContain("0 / 2");
  find("#gmViewerDialog [data-dialog-dismiss]").click();
  await soon(() => viewer().open).toBe(false);
});

test("on a phone the bar for many photos neither moves nor covers the tick of the next one", async () => {
  await page.viewport(360, 740);
  await openReview(REVIEWED);
  const next = document.querySelectorAll("[data-gm-bulk]")[1];
  const { left, top, width, height } = next?.getBoundingClientRect() ?? new DOMRect();
  // Looks at what lies on top at the middle of the second tick, at coordinates taken before the
  // bar appears. If the bar covered the tick or pushed it away, another element would be found
  // there.
  const under = () => document.elementFromPoint(left + width / 2, top + height / 2)?.closest("button");
  expect(under()).toBe(next);
  pressNth("bulk", 0);
  await soon(() => document.querySelector("[data-gm-bulk-apply]")).toBeTruthy();
  expect(under()).toBe(next);
});

test("four upright photos side by side are all in sight with their captions", async () => {
  await page.viewport(1280, 800);
  await openReview("Пара на закате");
  for (const place of [0, 1, 2, 3]) pressNth("compare", place);
  press("compare-mode");
  // Replaces the photos with a 600 by 900 picture, since tall ones are the most likely to push the
  // captions out of sight.
  const upright = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="600" height="900"/>`;
  const photos = [...document.querySelectorAll<HTMLImageElement>(".gm-comparison img")];
  // The pictures must be decoded before anything is measured, as their size decides where the
  // captions end up.
  await Promise.all(photos.map((photo) => Object.assign(photo, { src: upright }).decode()));
  const { bottom } = find(".gm-view").getBoundingClientRect();
  const captions = [...document.querySelectorAll("#gmViewerDialog figcaption")];
  expect(captions.filter((caption) => caption.getBoundingClientRect().bottom <= bottom)).toHaveLength(4);
});
