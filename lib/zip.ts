/**
 * A ZIP archive of uncompressed entries with names in UTF-8: the files in it are pictures and documents, which hardly
 * shrink. For the page and the server alike.
 *
 *   const archive = zipFile([{ name: "Договоры/" }, { name: "Договоры/Аренда.pdf", content }]);
 *
 * The entries may come from a generator, which then has a say before each of them and after the last.
 */

export interface ZipEntry {
  /** A path with slashes. That of a folder ends in one. */
  name: string;
  content?: Uint8Array<ArrayBuffer>;
}

/** A file: signature, version needed, UTF-8 flag, no compression, no time. */
const ENTRY = [0x04034b50, 20, 0x0800, 0, 0, 0] as const;
/**
 * The same entry in the list at the end, which also says what wrote it: Unix. From others `unzip` takes a name in UTF-8
 * for one in an old code page.
 */
const LISTED = [0x02014b50, 0x0314, ...ENTRY.slice(1)] as const;
const END = 0x06054b50;
/** Unix gives what it unpacks exactly these rights. */
const [FILE_MODE, FOLDER_MODE] = [0o100644, 0o040755];

const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

function crc32(content: Uint8Array): number {
  let value = -1;
  // A plain loop: a folder has up to 150 million bytes.
  for (let place = 0; place < content.length; place++) {
    value = (CRC_TABLE[(value ^ (content[place] ?? 0)) & 0xff] ?? 0) ^ (value >>> 8);
  }
  return ~value >>> 0;
}

/** Little-endian. Each number stands with its width: "4" or "2" bytes. */
function record(widths: string, numbers: readonly number[]): Uint8Array<ArrayBuffer> {
  const bytes = new DataView(new ArrayBuffer([...widths].reduce((sum, width) => sum + Number(width), 0)));
  let place = 0;
  for (const [index, width] of [...widths].entries()) {
    if (width === "4") bytes.setUint32(place, numbers[index] ?? 0, true);
    else bytes.setUint16(place, numbers[index] ?? 0, true);
    place += Number(width);
  }
  return new Uint8Array(bytes.buffer);
}

export function zipFile(entries: Iterable<ZipEntry>): Blob {
  const files: Uint8Array<ArrayBuffer>[] = [];
  const list: Uint8Array<ArrayBuffer>[] = [];
  const lengthOf = (parts: readonly Uint8Array[]) => parts.reduce((sum, part) => sum + part.length, 0);
  let offset = 0;
  for (const { name, content = new Uint8Array() } of entries) {
    const nameBytes = new TextEncoder().encode(name);
    const facts = [crc32(content), content.length, content.length, nameBytes.length, 0];
    const entry = [record("42222244422", [...ENTRY, ...facts]), nameBytes, content];
    files.push(...entry);
    const attributes = (name.endsWith("/") ? FOLDER_MODE : FILE_MODE) * 0x10000;
    list.push(record("42222224442222244", [...LISTED, ...facts, 0, 0, 0, attributes, offset]), nameBytes);
    offset += lengthOf(entry);
  }
  const count = list.length / 2;
  const end = record("42222442", [END, 0, 0, count, count, lengthOf(list), offset, 0]);
  return new Blob([...files, ...list, end], { type: "application/zip" });
}

/** A name that every system can unpack, and that leads nowhere else. */
export function safeFileName(name: string): string {
  const plain = name.replace(/[\p{Cc}\p{Cs}/\\:*?"<>|]/gu, "_").trim();
  return plain.replace(/^\.+/, "_").replace(/[. ]+$/, "_") || "_";
}

/**
 * Gives each name a place of its own in one folder, for systems that do not tell "Акт" from "акт":
 * "Скан.pdf", "Скан (2).pdf".
 */
export function distinctNames(): (name: string) => string {
  const taken = new Set<string>();
  return (name) => {
    const [, stem = name, extension = ""] = /^(.+?)(\.[^.]{1,10})?$/su.exec(name) ?? [];
    let free = name;
    for (let copy = 2; taken.has(free.toLowerCase()); copy++) free = `${stem} (${copy})${extension}`;
    taken.add(free.toLowerCase());
    return free;
  };
}
