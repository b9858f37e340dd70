// Draws the leaderboards' memes. The results are committed; after a change run `npm run memes` and raise
// MEDIA_VERSION in lib/screen/memes/memes.ts. Chromium draws the frames and encodes them, so it must have H.264.
import { mkdirSync, writeFileSync } from "node:fs";
import { chromium } from "@playwright/test";
import { MEME_CATALOG, memeFiles } from "../../lib/domain/leaderboard-memes";
import { launchOptions } from "../chromium.mjs";
import { mp4Of } from "./mp4";
import { frameOf } from "./scenes";

const FOLDER = new URL("../../assets/memes/leaderboards/", import.meta.url);
const FORMAT = { size: 160, framesPerSecond: 16 };
const FRAMES = 32;

/** Runs in the browser. The first drawing is the picture; several are also a video. */
async function render({ drawings, size, framesPerSecond }: typeof FORMAT & { drawings: string[] }) {
  const canvas = Object.assign(document.createElement("canvas"), { width: size, height: size });
  const result = { picture: "", decoderConfig: [] as number[], frames: [] as number[][] };
  const encoder = new VideoEncoder({
    output(chunk, { decoderConfig } = {}) {
      const bytes = new Uint8Array(chunk.byteLength);
      chunk.copyTo(bytes);
      result.frames.push([...bytes]);
      const description = decoderConfig?.description;
      if (description instanceof ArrayBuffer) result.decoderConfig = [...new Uint8Array(description)];
    },
    error: console.error,
  });
  encoder.configure({ codec: "avc1.42001e", width: size, height: size, framerate: framesPerSecond, bitrate: 90_000 });
  for (const [index, drawing] of drawings.entries()) {
    const image = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(drawing)}` });
    await image.decode();
    canvas.getContext("2d")?.drawImage(image, 0, 0);
    result.picture ||= canvas.toDataURL(drawings.length > 1 ? "image/webp" : "image/jpeg", 0.8);
    const frame = new VideoFrame(canvas, { timestamp: (index * 1e6) / framesPerSecond });
    encoder.encode(frame, { keyFrame: index === 0 });
    frame.close();
  }
  await encoder.flush();
  return result;
}

const browser = await chromium.launch(launchOptions());
try {
  // The encoder exists only on a secure page.
  const page = await browser.newPage();
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "" }));
  await page.goto("http://localhost/");
  mkdirSync(new URL("posters/", FOLDER), { recursive: true });

  for (const meme of MEME_CATALOG) {
    const { file, poster } = memeFiles(meme);
    const drawings = Array.from({ length: poster ? FRAMES : 1 }, (_, index) =>
      frameOf(meme.id, index / FRAMES, FORMAT.size),
    );
    const { picture, decoderConfig, frames } = await page.evaluate(render, { ...FORMAT, drawings });
    writeFileSync(new URL(poster ?? file, FOLDER), Buffer.from(picture.split(",")[1] ?? "", "base64"));
    if (!poster) continue;
    const clip = {
      ...FORMAT,
      decoderConfig: Buffer.from(decoderConfig),
      frames: frames.map((bytes) => Buffer.from(bytes)),
    };
    writeFileSync(new URL(file, FOLDER), mp4Of(clip));
  }
} finally {
  await browser.close();
}
