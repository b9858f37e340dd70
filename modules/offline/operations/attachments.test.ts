/*
 * Checks what is accepted when photos and files are prepared for waiting on the device, and with
 * which message the rest is refused. The refusal tables match on a fragment of the message, so
 * rewording an error can break them. The remaining tests cover the type read from the bytes and
 * the one command that may come without its file.
 */
import { expect, test } from "vitest";
import { photoMime } from "../../../lib/domain/photo-mime";
import { prepareFile, preparePhotos } from "./attachments";

const MIB = 1024 * 1024;
const blob = (size: number, type: string) => new Blob([new Uint8Array(size)], { type });
/**
 * One byte per character, which holds for codes up to 255. A text encoder would turn \x89 into two
 * bytes and spoil the signatures.
 */
const bytesOf = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
/**
 * Sixteen bytes: four of length, eight of "ftypheic" and four zeros. The audit test expects that
 * 16 in the proof.
 */
const HEIC = "\0\0\0\x18ftypheic\0\0\0\0";

test.each([
  [Array(11).fill(blob(1, "image/png")), "не больше 10"],
  [["https://example.test/a.png"], "Не удалось сохранить исходную фотографию"],
  [["data:image/png;base64,@@@"], "Не удалось сохранить исходную фотографию"],
  [[blob(1, "image/svg+xml")], "Поддерживаются фотографии"],
  [[blob(6 * MIB + 1, "image/png")], "превышают размер"],
  [[blob(0, "image/png")], "превышают размер"],
])("photos %# are refused", async (photos, message) => {
  await expect(preparePhotos({ photos })).rejects.toThrow(message);
});

test.each([
  ["inventory.file_upload", { data: "text" }, "Выберите исходный файл заново"],
  ["inventory.model_photo_upload", { data: blob(1, "application/pdf") }, "Этот формат нельзя"],
  ["broadcast.create", { data: blob(9 * MIB, "image/png") }, "Размер или формат"],
  ["inventory.file_upload", { data: blob(1, "image/png"), mime: "image/jpeg" }, "Размер или формат"],
  [
    "inventory.file_upload",
    { data: blob(1, "image/png"), fileProof: { bytes: 2 } },
    "Исходная версия файла изменилась",
  ],
  ["inventory.audit_photo_upload", { data: blob(99, "image/png") }, "Поддерживаются PNG"],
])("%s refuses file %#", async (offlineOperation, fields, message) => {
  await expect(prepareFile({ offlineOperation, ...fields })).rejects.toThrow(message);
});

test("an audit photo gets the type of its bytes, and a broadcast needs no picture", async () => {
  const audit = await prepareFile({
    offlineOperation: "inventory.audit_photo_upload",
    data: new Blob([bytesOf(HEIC)]),
  });
  expect(audit).toMatchObject({
    data: null,
    mime: "image/heic",
    fileProof: { bytes: 16 },
    storedFile: { prefix: "data:image/heic;base64," },
  });
  expect(await prepareFile({ offlineOperation: "broadcast.create" })).toEqual({ offlineOperation: "broadcast.create" });
});

// The AVIF sample keeps heic as its leading brand, so it also fixes which of the two wins. Slicing
// off six characters drops "image/".
test("pictures are known by their first bytes", () => {
  const heads = [
    "\x89PNG\r\n\x1a\n",
    "\xff\xd8\xff",
    "GIF87a",
    "RIFF\n\0\0\0WEBP",
    `${HEIC}AVIF`,
    HEIC,
    "\0\0\0\0ftypisom\0\0\0\0",
  ];
  expect(heads.map((head) => photoMime(bytesOf(head))?.slice(6))).toEqual([
    "png",
    "jpeg",
    "gif",
    "webp",
    "avif",
    "heic",
    undefined,
  ]);
});
