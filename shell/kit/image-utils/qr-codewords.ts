/** Byte mode at error correction level M (ISO/IEC 18004), versions 1 to 10. */
const VERSIONS = [
  { dataCodewords: 16, blocks: 1, correctionPerBlock: 10 },
  { dataCodewords: 28, blocks: 1, correctionPerBlock: 16 },
  { dataCodewords: 44, blocks: 1, correctionPerBlock: 26 },
  { dataCodewords: 64, blocks: 2, correctionPerBlock: 18 },
  { dataCodewords: 86, blocks: 2, correctionPerBlock: 24 },
  { dataCodewords: 108, blocks: 4, correctionPerBlock: 16 },
  { dataCodewords: 124, blocks: 4, correctionPerBlock: 18 },
  { dataCodewords: 154, blocks: 4, correctionPerBlock: 22 },
  { dataCodewords: 182, blocks: 5, correctionPerBlock: 22 },
  { dataCodewords: 216, blocks: 5, correctionPerBlock: 26 },
].map((layout, index) => ({ ...layout, version: index + 1, countBits: index < 9 ? 8 : 16 }));

type Version = (typeof VERSIONS)[number];

export function toBits(value: number, width: number): string {
  return value.toString(2).padStart(width, "0");
}

/** In the field of 256 elements with the reducing polynomial 0x11D. */
function multiply(left: number, right: number): number {
  let product = 0;
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ (product & 0x80 ? 0x11d : 0);
    if ((right >> bit) & 1) product ^= left;
  }
  return product;
}

/** The Reed-Solomon remainder of the block by (x − α⁰)…(x − αⁿ⁻¹). */
function correctionCodewords(block: readonly number[], count: number): number[] {
  let generator = [1];
  for (let root = 1; generator.length <= count; root = multiply(root, 2)) {
    const lower = generator;
    generator = [...lower, 0].map((coefficient, index) => coefficient ^ multiply(lower[index - 1] ?? 0, root));
  }
  let remainder = new Array<number>(count).fill(0);
  for (const codeword of block) {
    const [head = 0, ...rest] = remainder;
    remainder = generator
      .slice(1)
      .map((coefficient, index) => (rest[index] ?? 0) ^ multiply(coefficient, codeword ^ head));
  }
  return remainder;
}

function paddedData(bytes: Uint8Array, { dataCodewords, countBits }: Version): number[] {
  // The mode and the terminator are four bits each, so the stream always ends on a byte boundary.
  const stream = `0100${toBits(bytes.length, countBits)}${[...bytes].map((byte) => toBits(byte, 8)).join("")}0000`;
  const codewords = (stream.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2));
  const padding = Array.from({ length: dataCodewords - codewords.length }, (_, index) => (index % 2 ? 0x11 : 0xec));
  return [...codewords, ...padding];
}

function interleave(blocks: readonly number[][]): number[] {
  const longest = blocks.at(-1) ?? [];
  return longest.flatMap((_, index) => blocks.flatMap((block) => block[index] ?? []));
}

/** The smallest version that holds the text, and its codewords in the order in which they are placed. */
export function encodeText(text: string): { version: number; codewords: number[] } {
  const bytes = new TextEncoder().encode(text);
  const layout = VERSIONS.find(({ dataCodewords, countBits }) => 4 + countBits + 8 * bytes.length <= 8 * dataCodewords);
  if (!layout) throw new Error("QR text is too long");
  const data = paddedData(bytes, layout);
  // Rounding down leaves the longer blocks for the end, as the standard has them.
  const blocks = Array.from({ length: layout.blocks }, (_, index) =>
    data.splice(0, Math.floor(data.length / (layout.blocks - index))),
  );
  const corrections = blocks.map((block) => correctionCodewords(block, layout.correctionPerBlock));
  return { version: layout.version, codewords: [...interleave(blocks), ...interleave(corrections)] };
}
