// Draws SVG frames in Chromium, which also encodes them.
import type { Browser, Page } from "@playwright/test";
import type { Clip } from "./mp4";

interface Format {
  size: number;
  framesPerSecond: number;
  bitrate?: number;
}

export async function studioIn(browser: Browser): Promise<Page> {
  // The encoder exists only on a secure page.
  const page = await browser.newPage();
  // Every request is answered with an empty page, so opening localhost needs no server, and
  // Chromium counts localhost as secure.
  await page.route("**", (route) => route.fulfill({ contentType: "text/html", body: "" }));
  await page.goto("http://localhost/");
  return page;
}

/** Runs in the browser. The first drawing is the picture; several are also a video. */
export async function render({ drawings, size, framesPerSecond, bitrate = 90_000 }: Format & { drawings: string[] }) {
  // Playwright sends this function to the page as source text, so it can use no constant or import
  // of this module. What it returns must survive the way back, hence plain arrays of numbers.
  const canvas = Object.assign(document.createElement("canvas"), { width: size, height: size });
  const result = { picture: "", decoderConfig: [] as number[], frames: [] as number[][] };
  const encoder = new VideoEncoder({
    output(chunk, { decoderConfig } = {}) {
      const bytes = new Uint8Array(chunk.byteLength);
      chunk.copyTo(bytes);
      result.frames.push([...bytes]);
      const description = decoderConfig?.description;
      // The description comes with the key frame; a chunk that brings none leaves the stored bytes
      // alone.
      if (description instanceof ArrayBuffer) result.decoderConfig = [...new Uint8Array(description)];
    },
    error: console.error,
  });
  encoder.configure({ codec: "avc1.42001e", width: size, height: size, framerate: framesPerSecond, bitrate });
  for (const [index, drawing] of drawings.entries()) {
    const image = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(drawing)}` });
    await image.decode();
    // Nothing clears the canvas between drawings: each must cover all of it, as the background of
    // `frameOf` does.
    canvas.getContext("2d")?.drawImage(image, 0, 0);
    result.picture ||= canvas.toDataURL(drawings.length > 1 ? "image/webp" : "image/jpeg", 0.8);
    // In microseconds: at 16 frames a second the second frame stands at 62,500.
    const frame = new VideoFrame(canvas, { timestamp: (index * 1e6) / framesPerSecond });
    encoder.encode(frame, { keyFrame: index === 0 });
    frame.close();
  }
  // Chunks arrive through the callback in their own time; returning before the flush could lose
  // the last of them.
  await encoder.flush();
  return result;
}

export function clipOf({ size, framesPerSecond }: Format, film: { decoderConfig: number[]; frames: number[][] }): Clip {
  const frames = film.frames.map((bytes) => Buffer.from(bytes));
  return { size, framesPerSecond, decoderConfig: Buffer.from(film.decoderConfig), frames };
}
