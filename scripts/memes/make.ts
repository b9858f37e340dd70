// Draws the leaderboards' memes. The results are committed; after a change run `npm run memes` and raise
// MEDIA_VERSION in lib/screen/memes/memes.ts. Chromium draws the frames and encodes them, so it must have H.264.
import { mkdirSync, writeFileSync } from "node:fs";
import { chromium } from "@playwright/test";
import { MEME_CATALOG, memeFiles } from "../../lib/domain/leaderboard-memes";
import { launchOptions } from "../chromium.mjs";
import { mp4Of } from "./mp4";
import { clipOf, render, studioIn } from "./render";
import { frameOf } from "./scenes";

const FOLDER = new URL("../../assets/memes/leaderboards/", import.meta.url);
const FORMAT = { size: 160, framesPerSecond: 16 };
const FRAMES = 32;

const browser = await chromium.launch(launchOptions());
try {
  const page = await studioIn(browser);
  mkdirSync(new URL("posters/", FOLDER), { recursive: true });

  for (const meme of MEME_CATALOG) {
    const { file, poster } = memeFiles(meme);
    const drawings = Array.from({ length: poster ? FRAMES : 1 }, (_, index) =>
      frameOf(meme.id, index / FRAMES, FORMAT.size),
    );
    const { picture, ...film } = await page.evaluate(render, { ...FORMAT, drawings });
    writeFileSync(new URL(poster ?? file, FOLDER), Buffer.from(picture.split(",")[1] ?? "", "base64"));
    if (!poster) continue;
    writeFileSync(new URL(file, FOLDER), mp4Of(clipOf(FORMAT, film)));
  }
} finally {
  await browser.close();
}
