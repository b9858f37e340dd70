import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { PostRecord, PostsReply } from "../../contracts/posts";
import { sleep } from "../../lib/async";
import { globals } from "../../lib/globals";
import { seededPicture } from "../../server/galleries/seed/pictures";
import { toBase64 } from "../../server/ground/bytes";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

const CITY = "severogorsk";
const titled = (title: string) =>
  [...document.querySelectorAll<HTMLElement>(".post-card")].find(
    (card) => card.querySelector("h3")?.textContent === title,
  );

function dropPhoto(variant: number): void {
  const dataTransfer = new DataTransfer();
  const { content, type } = seededPicture(variant);
  dataTransfer.items.add(new File([content], "photo.png", { type }));
  find("#postDialog").dispatchEvent(new DragEvent("drop", { bubbles: true, cancelable: true, dataTransfer }));
}

function setUp() {
  const server = startInProcess();
  const stored = async (title: string) =>
    (await server.api("owner").get<PostsReply>(`/api/posts?city=${CITY}`)).body.items.filter(
      (post) => post.title === title,
    );
  const write = async (login: string, body: object) =>
    (
      await server
        .api(login)
        .post<{ post: PostRecord }>("/api/posts", { title: "Пост", city: CITY, submit: true, ...body })
    ).body.post;
  return { server, stored, write };
}

test("a post is written once although its reply is lost, and an empty one is refused", async () => {
  const { server, stored } = setUp();
  const { toasts } = await mountScreen("posts", "manager", { server });
  find("#postsNewBtn").click();
  find("#postSubmitBtn").click();
  await expect.poll(() => find("#postForm").textContent).toContain("Пост пустой — добавь текст");
  const lost = server.switches.dropReply({ method: "POST", path: "/api/posts" });
  void lost.hit.then(lost.off);
  await userEvent.fill(find("#postTitle"), "Закат");
  find("#postSubmitBtn").click();
  await expect.poll(() => toasts).toContain("Пост сохранён на устройстве · ожидает отправки");
  await expect.poll(async () => (await stored("Закат")).map(({ status }) => status)).toEqual(["pending"]);
  await expect.poll(() => titled("Закат")?.textContent).toContain("ждёт одобрения регионала");
});

test("a server that takes nothing from the queue gets a post once, too", async () => {
  const { server, stored } = setUp();
  const reply = { ok: true, items: [], pendingCount: 0, offlineCurrent: {} };
  server.switches.refuse({ method: "GET", path: "/api/posts" }, 200, reply);
  const { toasts } = await mountScreen("posts", "manager", { server });
  find("#postsNewBtn").click();
  await userEvent.fill(find("#postTitle"), "Рассвет");
  server.switches.dropReply({ method: "POST", path: "/api/posts", times: 1 });
  find("#postSubmitBtn").click();
  await expect.poll(() => document.querySelector("#postForm .field-error")).not.toBeNull();
  find("#postSubmitBtn").click();
  await expect.poll(() => toasts).toContain("Пост отправлен на согласование");
  server.switches.heal();
  expect(await stored("Рассвет")).toHaveLength(1);
});

test("a rejected post becomes a corrected copy with its photos, also after a lost page, and stays", async () => {
  const { server, stored, write } = setUp();
  const photos = [0, 1].map((variant) => `data:image/png;base64,${toBase64(seededPicture(variant).content)}`);
  const { id } = await write("manager", { title: "Скидки", photos });
  await server.api("owner").post(`/api/posts/${id}/decide`, { status: "rejected", note: "Без цен" });
  async function correct(): Promise<HTMLInputElement> {
    await mountScreen("posts", "manager", { server });
    expect(titled("Скидки")?.textContent).toContain("Без цен");
    titled("Скидки")?.querySelector<HTMLElement>("[data-post-edit]")?.click();
    await expect.poll(() => document.querySelectorAll("#postShots img").length).toBe(2);
    expect(find<HTMLInputElement>("#postTitle").readOnly).toBe(true);
    find("#postFixBtn").click();
    return find<HTMLInputElement>("#postTitle");
  }
  await userEvent.fill(await correct(), "Без скидок");
  // A phone ends the page, and the correction goes on where it was.
  const title = await correct();
  await expect.poll(() => title.value).toBe("Без скидок");
  find("#postSubmitBtn").click();
  await expect.poll(async () => (await stored("Без скидок")).map(({ photoCount }) => photoCount)).toEqual([2]);
  expect((await stored("Скидки")).map(({ status }) => status)).toEqual(["rejected"]);
});

test("an approver decides others' posts and no own one; an observer only reads", async () => {
  const { server, write } = setUp();
  await write("regional", { title: "Своё" });
  await write("manager", { title: "Чужое" });
  await mountScreen("posts", "regional", { server });
  const decides = (title: string) => titled(title)?.querySelectorAll("[data-post-decide]").length;
  expect([decides("Своё"), decides("Чужое")]).toEqual([0, 2]);
  await mountScreen("posts", "observer", { server });
  const left = [...(titled("Чужое")?.querySelectorAll("button") ?? [])].map(({ textContent }) => textContent);
  expect([left, find("#postsNewBtn").hidden]).toEqual([["Открыть"], true]);
});

test.each(["manager", "observer"])(
  "whoever publishes an approved post takes its text and photos from it: %s",
  async (login) => {
    const { server, write } = setUp();
    const photos = [0, 1].map((variant) => `data:image/png;base64,${toBase64(seededPicture(variant).content)}`);
    const body = Array.from({ length: 9 }, (_line, place) => `Строка ${place}`).join("\n");
    const { id } = await write("regional", { title: "Акция", body, photos });
    await server.api("owner").post(`/api/posts/${id}/decide`, { status: "approved" });
    const copied = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
    const viewed = vi.spyOn(globals, "showReceiptGallery");
    await mountScreen("posts", login, { server });
    titled("Акция")?.querySelector<HTMLElement>("footer button")?.click();
    await expect.poll(() => document.querySelectorAll("#postShots img").length).toBe(2);
    find("#postCopyText").click();
    await expect.poll(() => copied.mock.calls).toEqual([[body]]);
    find("[data-post-photo='1']").click();
    expect(viewed).toHaveBeenCalledWith({ i: 1, items: [expect.anything(), { name: "фото 2.png", url: photos[1] }] });
    const offered = [...document.querySelectorAll<HTMLElement>("#postDialog .actions button")];
    expect(offered.filter((button) => button.checkVisibility()).map(({ id }) => id)).toEqual([]);
  },
);

test("a filter that hides the post of a notification gives way to it", async () => {
  const { server, write } = setUp();
  const { id } = await write("manager", { title: "Искомый" });
  const { screen } = await mountScreen("posts", "regional", { server });
  find("[data-posts-status=draft]").click();
  await expect.poll(() => titled("Искомый")).toBeUndefined();
  await screen()?.reveal?.({ kind: "post", id });
  expect(titled("Искомый")?.className).toContain("is-revealed");
});

test("a photo that is added while the stored ones still load joins them", async () => {
  const { server, stored, write } = setUp();
  const photos = [0, 1].map((variant) => `data:image/png;base64,${toBase64(seededPicture(variant).content)}`);
  await write("manager", { title: "Пирс", photos, submit: false });
  await mountScreen("posts", "manager", { server });
  const slow = server.switches.hold({ path: /\/photo\?i=1/ });
  titled("Пирс")?.querySelector<HTMLElement>("[data-post-edit]")?.click();
  await slow.hit;
  dropPhoto(2);
  await expect.poll(() => document.querySelectorAll("#postShots img").length).toBe(2);
  slow.off();
  await expect.poll(() => document.querySelectorAll("#postShots img").length).toBe(3);
  find("#postSaveDraft").click();
  await expect.poll(async () => (await stored("Пирс")).map(({ photoCount }) => photoCount)).toEqual([3]);
});

test("of the photos that two people have added to a post none is lost", async () => {
  const { server, stored, write } = setUp();
  const photos = [0, 1].map((variant) => `data:image/png;base64,${toBase64(seededPicture(variant).content)}`);
  const { id } = await write("manager", { title: "Пирс", photos: photos.slice(0, 1), submit: false });
  await mountScreen("posts", "manager", { server });
  const shots = () => document.querySelectorAll("#postShots img").length;
  titled("Пирс")?.querySelector<HTMLElement>("[data-post-edit]")?.click();
  await expect.poll(shots).toBe(1);
  dropPhoto(2);
  await expect.poll(shots).toBe(2);
  await server.api("owner").post("/api/posts", { id, title: "Пирс", city: CITY, photos });
  find("#postSaveDraft").click();
  await expect.poll(() => document.querySelector("[data-post-reopen]")).not.toBeNull();
  find("[data-post-reopen]").click();
  await expect.poll(shots).toBe(3);
  find("#postSaveDraft").click();
  await expect.poll(async () => (await stored("Пирс")).map(({ photoCount }) => photoCount)).toEqual([3]);
});

test("what the server does not take comes back to its author, and holds up neither other posts nor decisions", async () => {
  const { server, stored, write } = setUp();
  const { id } = await write("manager", { title: "Пирс", submit: false });
  const { toasts } = await mountScreen("posts", "manager", { server });
  const pen = async (title: string) => {
    await userEvent.fill(find("#postTitle"), title);
    find("#postSaveDraft").click();
  };
  // A colleague has approved it while the author was still writing.
  titled("Пирс")?.querySelector<HTMLElement>("[data-post-edit]")?.click();
  await expect.poll(() => find<HTMLDialogElement>("#postDialog").open).toBe(true);
  await server.api("manager").post(`/api/posts/${id}/submit`);
  await server.api("owner").post(`/api/posts/${id}/decide`, { status: "approved" });
  await pen("Новый пирс");
  await expect.poll(() => titled("Новый пирс")?.textContent).toContain("Не сохранён");
  titled("Новый пирс")?.querySelector<HTMLElement>("[data-post-reopen]")?.click();
  await expect.poll(() => find<HTMLDialogElement>("#postDialog").open).toBe(true);
  expect(find<HTMLInputElement>("#postTitle").value).toBe("Новый пирс");
  // What is being sent is not offered once more, also before the outbox has been read anew.
  const outbox = globalThis.TarkelPWA ?? expect.unreachable();
  let looked = () => {};
  const look = new Promise<void>((resolve) => {
    looked = resolve;
  });
  vi.stubGlobal("TarkelPWA", { ...outbox, queuedEntries: () => look.then(outbox.queuedEntries) });
  find("#postSaveDraft").click();
  await expect.poll(() => find<HTMLDialogElement>("#postDialog").open).toBe(false);
  expect(document.querySelector("[data-post-reopen]")).toBeNull();
  looked();
  await expect.poll(async () => (await stored("Новый пирс")).length).toBe(1);
  expect(await stored("Пирс")).toHaveLength(1);

  // Two new posts wait, and only the first is refused.
  const refusal = server.switches.refuse({ method: "POST", path: "/api/posts", times: 1 }, 422);
  find("#postsNewBtn").click();
  await pen("Первый");
  await refusal.hit;
  await expect.poll(() => titled("Первый")?.textContent).toContain("Не сохранён");
  find("#postsNewBtn").click();
  await pen("Второй");
  await expect.poll(async () => (await stored("Второй")).length).toBe(1);
  expect(titled("Первый")?.textContent).toContain("Не сохранён");
  expect(toasts).not.toContain("Предыдущее изменение требует сверки. Исходное предложение сохранено");
});

test("a post that is opened while its author's own change is on the way has that change, and is saved", async () => {
  const { server, stored, write } = setUp();
  await write("manager", { title: "Пирс", submit: false });
  await mountScreen("posts", "manager", { server });
  const dialog = find<HTMLDialogElement>("#postDialog");
  const press = (title: string, button: string) => titled(title)?.querySelector<HTMLElement>(button)?.click();
  async function opened(title: string): Promise<void> {
    await expect.poll(() => [dialog.open, find<HTMLInputElement>("#postTitle").value]).toEqual([true, title]);
  }

  press("Пирс", "[data-post-edit]");
  await opened("Пирс");
  await userEvent.fill(find("#postTitle"), "Старый пирс");
  const saving = server.switches.hold({ method: "POST", path: "/api/posts" });
  find("#postSaveDraft").click();
  await saving.hit;
  press("Пирс", "[data-post-edit]");
  await sleep(300);
  saving.off();
  await opened("Старый пирс");
  dialog.close();

  const submitting = server.switches.hold({ method: "POST", path: /submit$/ });
  press("Старый пирс", "[data-post-submit]");
  await submitting.hit;
  press("Старый пирс", "[data-post-edit]");
  await sleep(300);
  submitting.off();
  await opened("Старый пирс");
  await expect.poll(async () => (await stored("Старый пирс"))[0]?.status).toBe("pending");
  await userEvent.fill(find("#postTitle"), "Новый пирс");
  find("#postSubmitBtn").click();
  await expect.poll(async () => (await stored("Новый пирс"))[0]?.status).toBe("pending");
});

test("a post that is saved at once after a photo was chosen has the photo", async () => {
  const { server, stored } = setUp();
  await mountScreen("posts", "manager", { server });
  find("#postsNewBtn").click();
  await userEvent.fill(find("#postTitle"), "Рассвет");
  dropPhoto(1);
  find("#postSaveDraft").click();
  await expect.poll(async () => (await stored("Рассвет")).map(({ photoCount }) => photoCount)).toEqual([1]);
});

test("a draft whose button is pressed twice while its photo is made smaller stays a draft", async () => {
  const { server, stored } = setUp();
  await mountScreen("posts", "manager", { server });
  find("#postsNewBtn").click();
  await userEvent.fill(find("#postTitle"), "Туман");
  dropPhoto(0);
  for (let presses = 0; presses < 2; presses++) find("#postSaveDraft").click();
  await expect.poll(() => stored("Туман")).toMatchObject([{ status: "draft", photoCount: 1 }]);
});

test("a new post's photos come back after a lost page, and belong to no later post", async () => {
  const { server, stored } = setUp();
  const shown = () => document.querySelectorAll("#postShots img").length;
  await mountScreen("posts", "manager", { server });
  find("#postsNewBtn").click();
  dropPhoto(1);
  await expect.poll(shown).toBe(1);
  await mountScreen("posts", "manager", { server });
  find("#postsNewBtn").click();
  await expect.poll(shown).toBe(1);
  for (const title of ["Первый", "Второй"]) {
    if (title === "Второй") find("#postsNewBtn").click();
    await userEvent.fill(find("#postTitle"), title);
    find("#postSaveDraft").click();
    await expect.poll(async () => (await stored(title)).length).toBe(1);
  }
  const counts = [...(await stored("Первый")), ...(await stored("Второй"))].map(({ photoCount }) => photoCount);
  expect(counts).toEqual([1, 0]);
});

test("of two posts that are opened in a row the later press counts, however late the first one's reply", async () => {
  const { server, write } = setUp();
  const slow = await write("manager", { title: "Первый", submit: false });
  const { reload } = await mountScreen("posts", "manager", { server });
  const held = server.switches.holdReply({ method: "GET", path: `/api/posts/${slow.id}` });
  titled("Первый")?.querySelector<HTMLElement>("[data-post-edit]")?.click();
  await held.hit;
  find("#postsNewBtn").click();
  await userEvent.fill(find("#postTitle"), "Новый");
  held.off();
  // Its own reply comes after the one that was held back.
  await reload();
  expect(find<HTMLInputElement>("#postTitle").value).toBe("Новый");
});

test("what was typed behind a press that the server refuses stands on the board as not saved", async () => {
  const { server, write } = setUp();
  const { id } = await write("manager", { title: "Пирс", submit: false });
  await mountScreen("posts", "manager", { server });
  const dialog = find<HTMLDialogElement>("#postDialog");
  const press = (button: string) => titled("Пирс")?.querySelector<HTMLElement>(button)?.click();
  const submitting = server.switches.hold({ method: "POST", path: /submit$/ });
  press("[data-post-submit]");
  await submitting.hit;
  press("[data-post-edit]");
  await expect.poll(() => dialog.open, { timeout: 15_000 }).toBe(true);
  await userEvent.fill(find("#postTitle"), "Новый пирс");
  find("#postSaveDraft").click();
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length).toBe(2);
  await server.api("owner").post("/api/posts", { id, title: "Причал", city: CITY });
  submitting.off();
  await expect.poll(() => titled("Новый пирс")?.textContent, { timeout: 10_000 }).toContain("Не сохранён");
});
