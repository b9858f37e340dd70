// Stand-ins for photos: somebody by the sea, in flat colours.
import { sha256 } from "@noble/hashes/sha2";
import { gzipSync, strToU8, zlibSync } from "fflate";
import { toHex } from "../../ground/bytes";
import type { Upload } from "../../ground/files";

/** Sky, sun, sea, shore, coat and face. */
const PALETTES = [
  [0xa9d3ea, 0xfff3c4, 0x3d7fa6, 0xe3cfa5, 0xb5442f, 0xf0c6a0],
  [0xf3b58a, 0xffe9b8, 0x6a5d93, 0xb98f70, 0x24405c, 0xe8b48c],
  [0xcfdde3, 0xffffff, 0x4f8f8a, 0xd6c8ad, 0xd79a2b, 0xf0c6a0],
];

/**
 * Four bytes, the highest first: 600 becomes 0, 0, 2, 88.
 */
function bigEndian(value: number): number[] {
  return [24, 16, 8, 0].map((shift) => (value >>> shift) & 0xff);
}

function chunk(name: string, data: ArrayLike<number>): number[] {
  const body = Uint8Array.from([...strToU8(name), ...Array.from(data)]);
  // A gzip stream ends with the same checksum, in the other byte order.
  const checksum = gzipSync(body, { level: 0 }).slice(-8, -4).reverse();
  // The length counts the data alone, while the checksum covers the name as well.
  return [...bigEndian(data.length), ...body, ...checksum];
}

function draw(variant: number): Uint8Array<ArrayBuffer> {
  const [width, height] = variant % 4 === 3 ? [400, 600] : [600, 400];
  // Variant 2 gives 0.3 + 4 / 10, so the person stands at 420 of 600. The centre stays between 0.3
  // and 0.7 of the width, so the 80 wide coat never starts left of zero, which fill would count
  // from the row's end.
  const person = width * (0.3 + ((variant * 7) % 5) / 10);
  const sun = width * (0.85 - ((variant * 3) % 7) / 10);
  // One palette index per pixel plus the filter byte. The zeros it starts with mean both "no
  // filter" and the sky colour.
  const rows = new Uint8Array((width + 1) * height);
  for (let y = 0; y < height; y++) {
    // The first byte of a row names its filter.
    const row = rows.subarray(y * (width + 1) + 1, (y + 1) * (width + 1));
    const oval = (colour: number, left: number, top: number, across: number, down = across) => {
      // Rows beyond the oval would give the root of a negative number; clamped to 0, they fill an
      // empty range instead.
      const half = across * Math.sqrt(Math.max(0, 1 - ((y - top * height) / down) ** 2));
      row.fill(colour, left - half, left + half);
    };
    // Later fills cover earlier ones, so sea and shore come before the figures. The shore widens
    // by 20 pixels a row.
    if (y > height * 0.55) row.fill(2).fill(3, 0, Math.max(0, (y - height * 0.76) * 20));
    oval(1, sun, 0.2, 34);
    oval(4, person, 1, 80, height * 0.55 - 38);
    oval(5, person, 0.45, 36);
  }
  // Drops the empty top byte, so 0xa9d3ea becomes 169, 211, 234.
  const palette = (PALETTES[variant % PALETTES.length] ?? []).flatMap((colour) => bigEndian(colour).slice(1));
  return Uint8Array.from([
    0x89,
    ...strToU8("PNG\r\n\x1a\n"),
    ...chunk("IHDR", [...bigEndian(width), ...bigEndian(height), 8, 3, 0, 0, 0]),
    ...chunk("PLTE", palette),
    ...chunk("IDAT", zlibSync(rows, { level: 1 })),
    ...chunk("IEND", []),
  ]);
}

const drawn: Upload[] = [];

/**
 * Each variant is drawn and hashed once, and later calls get the same Upload object.
 */
export function seededPicture(variant: number): Upload {
  const known = drawn[variant];
  if (known) return known;
  const content = draw(variant);
  drawn[variant] = { name: `IMG_${4210 + variant}.png`, type: "image/png", content, sha256: toHex(sha256(content)) };
  return drawn[variant];
}
