/*
 * Checks the direct upload from the cutting of requests to the strip and toasts that the user
 * sees. A scripted line takes the place of the network and records the waits instead of sitting
 * through them, so the retry schedule can be compared as numbers. The last test runs the real
 * image compression on a drawn canvas.
 */
import { expect, test } from "vitest";
import { compressImageFile } from "../../../../lib/screen/files/gallery-photo";
import { picture } from "../photos.fixture";
import { runPass, takeBySize } from "./batches";
import { uploadDirectly } from "./direct";
import type { Progress } from "./progress";

const MIB = 1024 * 1024;
/**
 * The size is merely declared in bytes and the data URL has no content, so large photos cost no
 * memory here.
 */
const photoOf = (mib: number, type = "jpeg") => ({
  dataUrl: `data:image/${type};base64,`,
  filename: "",
  bytes: mib * MIB,
});

/** Answers by the script, then accepts everything. */
function scriptedLine(script: (number | string)[]) {
  // A number in the script is an HTTP status; a string is a refusal with status 422 and that
  // reason. Once the script is used up, everything is accepted.
  const waits: number[] = [];
  async function post({ length: added }: unknown[]) {
    const next = script.shift() ?? 200;
    const reply = typeof next === "string" ? { ok: false, error: next } : { ok: next === 200, added };
    return { response: new Response("", { status: typeof next === "string" ? 422 : next }), reply };
  }
  return { waits, post, sleep: async (ms: number) => waits.push(ms), changed() {} };
}

// With a budget of 24 MiB, 10 + 10 fits and the third 10 would make 30, so two go. A first photo
// of 25 goes although it is over the budget, since a request is never empty. A HEIC file is cut
// off from its neighbours on either side.
test.each([
  [[photoOf(10), photoOf(10), photoOf(10)], 2],
  [[photoOf(25), photoOf(1)], 1],
  [[photoOf(1), photoOf(1, "heic"), photoOf(1)], 1],
  [[photoOf(1, "heic"), photoOf(1)], 1],
])("a request is cut by size, and a doubtful file travels alone (%#)", (photos, count) => {
  expect(takeBySize(photos, 24 * MIB)).toHaveLength(count);
});

test("a gateway's failure is tried again, and a limit ends the pass", async () => {
  const line = scriptedLine([503, 503, 200, "Достигнут лимит"]);
  const result = await runPass(line, [photoOf(20), photoOf(21), photoOf(22)], () => {});
  // The first photo gets through at the third attempt, after waits of 700 and 1400 ms. The second
  // meets the limit, which returns it together with the third, though that one was never posted.
  expect(result).toEqual({ added: 1, failed: [photoOf(21), photoOf(22)], reason: "", limit: "Достигнут лимит" });
  expect(line.waits).toEqual([700, 1400]);
});

test("what three passes leave waits for a retry, as often as it takes", async () => {
  // Three refusals use up the three passes and the fourth meets the first retry; the second retry
  // finds the script empty and succeeds. A refusal is not tried again within a pass, so the waits
  // are just those between passes, 900 and 1800 ms.
  const line = scriptedLine(["Нет", "Нет", "Нет", "Нет"]);
  const toasts: string[] = [];
  const strip: { shown?: Progress } = {};
  const view = {
    toast: (text: string) => void toasts.push(text),
    show: (shown?: Progress) => Object.assign(strip, { shown }),
  };
  await uploadDirectly(view, [picture(0), picture(1)], line);
  expect([strip.shown?.text, line.waits]).toEqual(["Не удалось: 2 из 2", [900, 1800]]);
  await strip.shown?.retry?.();
  await strip.shown?.retry?.();
  expect(strip.shown).toBeUndefined();
  expect(toasts).toEqual([
    "Добавлено: 0, не загрузилось: 2 (Нет) — нажми «Повторить»",
    "Добавлено: 0, осталось: 2 (Нет) — можно повторить ещё раз",
    "Догружено фото: 2",
  ]);
});

test("a photo that the phone cannot read is told, and holds back none beside it", async () => {
  const unreadable = new File(["?"], "облако.jpg", { type: "image/jpeg" });
  // Imitates a file that is listed on the device but whose content cannot be fetched.
  unreadable.arrayBuffer = () => Promise.reject(new DOMException("", "NotReadableError"));
  const toasts: string[] = [];
  const view = { toast: (text: string) => void toasts.push(text), show() {} };
  for (const files of [[unreadable, picture(0)], [unreadable]]) await uploadDirectly(view, files, scriptedLine([]));
  const told = "1 фото не удалось прочитать — выбери их снова";
  expect(toasts).toEqual([told, "Добавлено фото: 1", told]);
});

test("a large photo leaves as a JPEG of 2000 pixels", async () => {
  const canvas = new OffscreenCanvas(4000, 3000);
  canvas.getContext("2d");
  const file = await compressImageFile(new File([await canvas.convertToBlob()], "a.b.png", { type: "image/png" }));
  // If compression gave no file, the empty Blob cannot be decoded and the test fails here.
  const { width, height } = await createImageBitmap(file ?? new Blob());
  expect([file?.name, file?.type, width, height]).toEqual(["a.b.jpg", "image/jpeg", 2000, 1500]);
});
