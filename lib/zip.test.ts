/*
 * Checks the archive writer against an independent unpacker and, where an unpacker would not show
 * the difference, against single bytes of the format. The name helpers are checked by plain lists
 * of inputs and results, in which order matters for `distinctNames`.
 */
import { strFromU8, strToU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { distinctNames, safeFileName, type ZipEntry, zipFile } from "./zip";

const bytesOf = async (entries: ZipEntry[]) => new Uint8Array(await zipFile(entries).arrayBuffer());

test("an unpacker finds folders, names and contents", async () => {
  const entries = [
    { name: "Договоры/" },
    { name: "Договоры/Аренда №1.txt", content: new Uint8Array(strToU8("до 31 мая")) },
    { name: "пусто.txt", content: new Uint8Array() },
  ];
  const unpacked = Object.entries(unzipSync(await bytesOf(entries))).map(([name, data]) => [name, strFromU8(data)]);
  expect(unpacked).toEqual([
    ["Договоры/", ""],
    ["Договоры/Аренда №1.txt", "до 31 мая"],
    ["пусто.txt", ""],
  ]);
  expect(await bytesOf([])).toHaveLength(22);
  // By Unix, or "unzip" spoils the names; with the rights that it then gives.
  const folder = new DataView((await bytesOf([{ name: "Я/" }])).buffer, 33);
  // The folder's own entry takes 33 bytes, 30 of header and 3 for "Я/" in UTF-8, so the view
  // starts at its listing. There byte 5 is the system and the upper half of the number at 38 the
  // mode.
  expect([folder.getUint8(5), folder.getUint32(38, true) >>> 16]).toEqual([3, 0o040755]);
  // The checksum of "abc" is known: 352441C2.
  const abc = await bytesOf([{ name: "abc", content: new Uint8Array(strToU8("abc")) }]);
  expect(new DataView(abc.buffer).getUint32(14, true)).toBe(0x352441c2);
});

test("names lead nowhere else and stay apart without regard to case", () => {
  expect(["../../a.txt", "CON?.pdf", "..", " Акт. ", ""].map(safeFileName)).toEqual([
    "__.._a.txt",
    "CON_.pdf",
    "_",
    "Акт_",
    "_",
  ]);
  const name = distinctNames();
  expect(["Скан.pdf", "скан.PDF", "Скан.pdf", "без точки", "БЕЗ точки"].map(name)).toEqual([
    "Скан.pdf",
    "скан (2).PDF",
    "Скан (3).pdf",
    "без точки",
    "БЕЗ точки (2)",
  ]);
});
