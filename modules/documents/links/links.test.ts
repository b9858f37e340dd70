/*
 * These tests run the documents screen in a browser against an in-process server and check the
 * quick links from both ends: what the page shows and what the server has stored. A second writer
 * is played by direct API calls, placed at chosen moments between the page's read, its questions
 * and its write. The order of these steps is what most of the cases are about. The end of a write
 * is awaited through the last toast, and only then is the stored record compared.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { QuickLinksRecord } from "../../../contracts/documents";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";

const ADDRESS = "Ссылка (очисти поле, чтобы удалить)";

/** Each question is a new form in the one dialog. */
async function answer(label: string, text: string): Promise<void> {
  // The questions follow one another in the same dialog. Waiting for the label keeps the text from
  // going into the form of the question before.
  await expect.poll(() => document.querySelector("dialog[open] .app-prompt-label")?.textContent).toBe(label);
  await userEvent.fill(find(".app-prompt-input"), text);
  find(".app-prompt-ok").click();
}

test("a change of the other links keeps what a colleague has added meanwhile", async () => {
  const { server, toasts } = await mountScreen("documents", "owner");
  const api = server.api("owner");
  const links = async () => (await api.get<QuickLinksRecord>("/api/quick-links")).body.custom;
  const [uniform] = await links();
  const added = { label: "Диск", url: "https://disk.example" };
  // The colleague's link goes in front, so the entry that the page offers at index 0 now stands at
  // 1 on the server. An edit by index alone would overwrite the new link.
  await api.send("PUT", "/api/quick-links", { custom: [added, uniform] });

  find('[data-qlink-custom="0"]').click();
  await answer("Название", "Форма");
  await answer(ADDRESS, "javascript:alert(1)");
  await expect.poll(() => toasts.at(-1)).toBe("Ссылка сохранена");
  // The address is stored just as it was typed, but the panel must not make a link out of it.
  expect(await links()).toEqual([added, { label: "Форма", url: "javascript:alert(1)" }]);
  expect(find("#qlinksPanel").querySelectorAll('a[href^="javascript"]')).toHaveLength(0);

  // This takes away the entry that was just renamed, while the page still offers it at index 1.
  // The lookup then finds nothing, so the late edit ends in a warning and the server's list stays
  // as it is.
  await api.send("PUT", "/api/quick-links", { custom: [added] });
  find('[data-qlink-custom="1"]').click();
  await answer("Название", "Опоздал");
  await answer(ADDRESS, "https://late.example");
  await expect.poll(() => toasts.at(-1)).toMatch(/^Эту ссылку уже изменили/);
  expect(await links()).toEqual([added]);
});

test("of two links that are added at the same moment none is lost", async () => {
  const { server, toasts } = await mountScreen("documents", "owner");
  const api = server.api("owner");
  const links = async () => (await api.get<QuickLinksRecord>("/api/quick-links")).body.custom;
  const [known] = await links();
  const [own, theirs] = ["own", "theirs"].map((label) => ({ label, url: `https://${label}.example` }));
  // Only the page's first write is held. It was built on the list with `known` alone, which is out
  // of date by the time it goes on.
  const held = server.switches.hold({ method: "PUT", path: "/api/quick-links", times: 1 });
  find("[data-qlink-add]").click();
  await answer("Название (что это)", "own");
  await answer("Ссылка для «own»", "https://own.example");
  // The page must have read the list before the colleague writes. Otherwise its own reload would
  // pick up the other link and no conflict would arise.
  await held.hit;
  await api.send("PUT", "/api/quick-links", { custom: [known, theirs] });
  held.off();
  await expect.poll(() => toasts.at(-1)).toBe("Ссылка добавлена");
  // The order shows the repeat: the page has read `theirs` and then put its own link at the end.
  expect(await links()).toEqual([known, theirs, own]);
});

test("an address that a colleague has changed meanwhile is shown before one's own takes its place", async () => {
  const { server, toasts } = await mountScreen("documents", "owner");
  const api = server.api("owner");
  find("[data-qlink-edit=site]").click();
  // The open dialog proves that the page has noted the old address. Were the colleague's write to
  // come sooner, it could pass for the address shown at first, and no second question would
  // follow.
  await expect.poll(() => document.querySelector("dialog[open] .app-prompt-label")).not.toBeNull();
  await api.send("PUT", "/api/quick-links", { site: "https://theirs.example/" });
  await answer("Вставь ссылку (или очисти поле, чтобы удалить)", "https://mine.example/");
  // The second question names their address. The answer goes through because the server still has
  // what this question showed.
  await answer("Коллега за это время сохранил: https://theirs.example/. Оставить твою?", "https://mine.example/");
  await expect.poll(() => toasts.at(-1)).toBe("Ссылка сохранена");
  expect((await api.get<QuickLinksRecord>("/api/quick-links")).body.site).toBe("https://mine.example/");
});

test("a city's link that the owner has set can be shared by its manager, who cannot edit it", async () => {
  const owner = await mountScreen("documents", "owner");
  find('[data-qlink-edit="city:severogorsk:vk"]').click();
  await answer("Вставь ссылку (или очисти поле, чтобы удалить)", "https://vk.example/new");
  await expect.poll(() => owner.toasts.at(-1)).toBe("Ссылка сохранена");
  // At first only the screen's own city is offered. The other one appears after the switch to all
  // cities.
  expect(document.querySelector("[data-qlink-share=kedrovsk]")).toBeNull();
  find("[data-qlinks-cities]").click();
  find("[data-qlink-share=kedrovsk]");

  // The same server is passed on, so the manager reads what the owner has just saved.
  const { toasts } = await mountScreen("documents", "manager", { server: owner.server });
  await expect.poll(() => document.querySelector('a[href="https://vk.example/new"]')).not.toBeNull();
  expect(document.querySelector("[data-qlink-edit], [data-qlink-custom], [data-qlink-add]")).toBeNull();
  // The toast below belongs to the clipboard road, so the test needs `navigator.share` to fail
  // here with something other than an AbortError. The stub catches the text and leaves the real
  // clipboard alone.
  const copied = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  find('[data-qlink-share="severogorsk"]').click();
  await expect.poll(() => toasts.at(-1)).toBe("Ссылки скопированы — вставь в чат");
  expect(copied.mock.calls[0]?.[0].split("\n")).toEqual([
    "Tarkel · Северогорск",
    "Telegram: https://t.example/tarkel_severogorsk",
    "ВКонтакте: https://vk.example/new",
    "Сайт: https://tarkel.example/",
  ]);
});

test("links that could not be read come with the screen's next paint", async () => {
  const server = startInProcess();
  // 503 counts as a failure worth another try. With a 4xx status the next paint would not load
  // again.
  const broken = server.switches.refuse({ path: "/api/quick-links" }, 503);
  await mountScreen("documents", "manager", { server });
  // The first read must have met the refusal before it is lifted, or it would simply succeed and
  // the test would prove nothing.
  await broken.hit;
  broken.off();
  // The click makes the screen paint, which starts the new load, but the panel comes only with the
  // reply. Until it is found, the whole step is repeated, click included.
  await vi.waitFor(() => {
    find("[data-docs-category]").click();
    find("#qlinksPanel");
  });
});
