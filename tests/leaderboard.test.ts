/*
 * Plays the photographers' leaderboard in a real browser and compares it with the records the
 * server holds. The first test plants a meme in those records, watches the videos run, then
 * switches one slot off through the settings and reads the choice back. The second loads the
 * catalogue's files straight into a page, without the board. The third lets the page save a read
 * while it is online, because what it expects after the network is cut has to come from that copy.
 */
import { MEME_CATALOG, memeFiles } from "../lib/domain/leaderboard-memes";
import { gamificationOf } from "../server/gamification/records";
import { expect, test } from "./support/app";
import { openSettingsTab } from "./support/views";

const MEMES = "/assets/memes/leaderboards/";

test("the sidebar opens the board, whose memes move; a slot that is off shows none", async ({ app }) => {
  // Set before the page opens, so that the board's first read already brings a meme for the last
  // place.
  gamificationOf(app.world).leaderboardMemes.last.month = "last-01-cry";
  const page = await app.open("owner", { route: "duels", storage: { "tk:presentation:leaderboard": "classic" } });
  await page.getByRole("link", { name: "Топ фотографов" }).click();
  await page.getByLabel("Город рейтинга").selectOption("severogorsk");
  await expect(page.locator("#lbbPodium")).toContainText("Анна Ветрова");
  const [first, last] = [page.locator("#lbbPodium .meme"), page.locator("[data-lbb-row]").last().locator(".meme")];
  for (const meme of [first, last]) {
    await meme.scrollIntoViewIfNeeded();
    const played = () => meme.locator("video").evaluate((video: HTMLVideoElement) => video.currentTime);
    // A video that is merely present, or stuck on its first frame, stays at 0.
    await expect.poll(played).toBeGreaterThan(0.1);
  }

  await page.goto(`${app.url}/#settings`);
  await openSettingsTab(page, "Геймификация");
  await page.getByRole("tab", { name: "Мемы" }).click();
  // Counted from zero, so this is the third slot; the record read after saving shows that it holds
  // leader.month.
  const slot = page.locator(".gamif-meme-slot").nth(2);
  await expect(slot.locator("video")).toBeVisible();
  await slot.locator("select").selectOption({ label: "Выключено" });
  await expect(slot.locator("[data-gamif-preview]")).toHaveText("Выключено");
  await page.locator("#gamifSaveButton").click();
  await expect.poll(() => gamificationOf(app.world).leaderboardMemes.leader.month).toBe("");

  await page.getByRole("link", { name: "Топ фотографов" }).click();
  // Locators look anew each time, so this asks the podium drawn now. The last row's meme must
  // still be there, or a board without any memes would pass.
  await expect(first).toHaveCount(0);
  await expect(last).toBeVisible();
});

test("every meme is served and decodes, and the service worker installs none", async ({ app }) => {
  const page = await app.open("manager", { route: "leaderboard" });
  const files = MEME_CATALOG.flatMap((meme) => Object.values(memeFiles(meme))).map((file) => MEMES + file);
  const widths = await page.evaluate(async (addresses) => {
    const found = [];
    for (const src of addresses) {
      // Browsers let a video start without a gesture only when it is muted; otherwise play() would
      // reject.
      const media = src.endsWith(".mp4")
        ? Object.assign(document.createElement("video"), { muted: true })
        : new Image();
      media.src = src;
      // Either promise rejects for a file that cannot be decoded, which fails the test. Only
      // afterwards are the widths known.
      await (media instanceof Image ? media.decode() : media.play());
      found.push(media instanceof Image ? media.naturalWidth : media.videoWidth);
    }
    return found;
  }, files);
  // The length counts too: a 28th file fails here just as a wrong width does.
  expect(widths).toEqual(Array(27).fill(160));

  // An MP4 names its first box in bytes 4 to 7. Status 206 with just these four letters shows that
  // the range was honoured; the whole file would come with 200.
  const piece = await page.request.get(`${app.url}${MEMES}last-01-cry.mp4`, { headers: { Range: "bytes=4-7" } });
  expect([piece.status(), await piece.text()]).toEqual([206, "ftyp"]);
  expect(await (await page.request.get(`${app.url}/sw.js`)).text()).not.toContain(MEMES);
});

test("without a network the board shows what it showed, and says that it is a saved copy", async ({ app }) => {
  const page = await app.open("owner", { route: "leaderboard" });
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.getByLabel("Город рейтинга").selectOption("aksai");
  await page.locator("[data-lbb-toggle]").first().click();
  await expect(page.locator("#lbbKpis")).toContainText("₸");
  await expect(page.locator("#lbbPodium .meme img")).toBeVisible();
  await expect(page.locator("#lbbPodium video")).toHaveCount(0);
  const figures = async () => [
    await page.locator("#lbbKpis").innerText(),
    await page.locator(".leaders-ranking").first().innerText(),
  ];
  const read = "/api/gamification/leaderboard?period=month&limit=500&city=aksai";
  // Going offline before this read is saved would leave the board nothing to fall back on.
  await expect.poll(() => page.evaluate((path) => TarkelOfflineReads?.getSaved(path), read)).toBeTruthy();
  const shown = await figures();
  // Another period replaces the figures, so that the return to the month offline has to bring them
  // back rather than find them still standing.
  await page.getByRole("button", { name: "Декада" }).click();
  await expect(page.locator("#lbbSummary")).toContainText("11 июля");

  app.expectError(/ERR_INTERNET_DISCONNECTED|Failed to fetch/);
  await page.context().setOffline(true);
  await page.getByRole("button", { name: "Месяц" }).click();
  await expect(page.locator("#lbNotice")).toContainText("Сохранённые данные");
  await expect.poll(figures).toEqual(shown);
});
