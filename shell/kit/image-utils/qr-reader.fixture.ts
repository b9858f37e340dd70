// A strict reader written from the standard's tables. It shares no code with the encoder and corrects nothing:
// one wrong module anywhere makes it throw.

/** Level M, as the standard prints them: [blocks, codewords in each, data codewords in each]. */
const BLOCKS: [number, number, number][][] = [
  [[1, 26, 16]],
  [[1, 44, 28]],
  [[1, 70, 44]],
  [[2, 50, 32]],
  [[2, 67, 43]],
  [[4, 43, 27]],
  [[4, 49, 31]],
  [
    [2, 60, 38],
    [2, 61, 39],
  ],
  [
    [3, 58, 36],
    [2, 59, 37],
  ],
  [
    [4, 69, 43],
    [1, 70, 44],
  ],
];
/**
 * The position in the list is the mask number: readQr looks the word up with indexOf, and an
 * unknown word gives -1 and fails.
 */
const FORMAT_WORDS = [0x5412, 0x5125, 0x5e7c, 0x5b4b, 0x45f9, 0x40ce, 0x4f97, 0x4aa0];
/**
 * For versions 7 to 10, so the index is the version minus 7.
 */
const VERSION_WORDS = [0x07c94, 0x085bc, 0x09a99, 0x0a4d3];
/**
 * Rows are parted by spaces because `area` joins them that way.
 */
const FINDER = "1111111 1000001 1011101 1011101 1011101 1000001 1111111";
const ALIGNMENT = "11111 10001 10101 10001 11111";

/**
 * Powers of 2 in the 256-element field: 128 doubles to 256, which 285 reduces to 29. The index of
 * a value is its logarithm, and after 255 entries the powers repeat.
 */
const POWERS = [1];
while (POWERS.length < 255) {
  const doubled = (POWERS.at(-1) ?? 0) * 2;
  POWERS.push(doubled > 255 ? doubled ^ 285 : doubled);
}

/**
 * Both ends are included, and it counts down when `to` is the smaller: range(5, 0) gives 5, 4, 3,
 * 2, 1, 0.
 */
const range = (from: number, to: number) =>
  Array.from({ length: Math.abs(to - from) + 1 }, (_, step) => from + step * Math.sign(to - from));

function demand(holds: boolean, what: string): void {
  if (!holds) throw new Error(`QR reader: wrong ${what}`);
}

/**
 * True where the mask inverts the module, that is where the chosen rule is even. For mask 5 at row
 * 2, column 3 the product 6 divides by 6, the rule gives 0 and the module is inverted.
 */
function isMasked(mask: number, i: number, j: number): boolean {
  const product = i * j;
  const rules = [i + j, i, j % 3 ? 1 : 0, (i + j) % 3 ? 1 : 0, (i >> 1) + Math.trunc(j / 3), product % 6 ? 1 : 0];
  return ([...rules, product + (product % 3), i + j + (product % 3)][mask] ?? 1) % 2 === 0;
}

/**
 * Evaluates the block as a polynomial, first word at the highest power, at `count` successive
 * powers of 2; an intact block gives 0 at each. A zero word has no logarithm, so it adds 0 without
 * a lookup.
 */
function checkSyndromes(block: number[], count: number): void {
  for (const root of range(0, count - 1)) {
    const terms = block.map(
      (word, at) => word && POWERS[(POWERS.indexOf(word) + root * (block.length - 1 - at)) % 255],
    );
    demand(terms.reduce((sum: number, term = 0) => sum ^ term, 0) === 0, "error correction");
  }
}

export function readQr(matrix: number[][]): { version: number; text: string } {
  const last = matrix.length - 1;
  const version = (matrix.length - 17) / 4;
  // Modules read as part of a pattern are remembered here, and the data walk skips them. Every
  // pattern therefore has to be read before the walk begins.
  const taken = new Set<string>();
  const take = (row: number, column: number) => {
    taken.add(`${row},${column}`);
    return matrix[row]?.[column] ?? 0;
  };
  const area = (rows: number[], columns: number[]) =>
    rows.map((row) => columns.map((column) => take(row, column)).join("")).join(" ");
  const word = (rows: number[], columns: number[]) => area(rows, columns).replaceAll(" ", "");

  for (const [top, left] of [
    [0, 0],
    [0, last - 6],
    [last - 6, 0],
  ] as const) {
    demand(area(range(top, top + 6), range(left, left + 6)) === FINDER, "finder");
    const withSeparator = word(range(top - 1, top + 7), range(left - 1, left + 7));
    // The finder itself has 24 + 9 = 33 dark modules, so the same count in the 9 by 9 area means
    // that the border around it is light. Places outside the symbol read as 0.
    demand(withSeparator.replaceAll("0", "").length === 33, "separator");
  }
  const timing = word([6], range(8, last - 8));
  demand(/^1(01)+$/.test(timing) && word(range(8, last - 8), [6]) === timing && take(last - 7, 8) === 1, "timing");
  const centres = version === 1 ? [] : [6, ...(version > 6 ? [last / 2] : []), last - 6];
  for (const row of centres) {
    for (const column of centres) {
      // These three corners belong to the finders and carry no alignment pattern.
      if (Math.min(row, column) === 6 && [6, last - 6].includes(Math.max(row, column))) continue;
      demand(area(range(row - 2, row + 2), range(column - 2, column + 2)) === ALIGNMENT, "alignment");
    }
  }

  // Both lists leave out 6, where the timing patterns cross row 8 and column 8.
  const format = word([8], [0, 1, 2, 3, 4, 5, 7, 8]) + word([7, 5, 4, 3, 2, 1, 0], [8]);
  const mask = FORMAT_WORDS.indexOf(Number.parseInt(format, 2));
  demand(mask >= 0 && word(range(last, last - 6), [8]) + word([8], range(last - 7, last)) === format, "format");
  if (version > 6) {
    const topRight = word(range(5, 0), range(last - 8, last - 10));
    const bottomLeft = range(5, 0).map((column) => word(range(last - 8, last - 10), [column]));
    demand(Number.parseInt(topRight, 2) === VERSION_WORDS[version - 7] && bottomLeft.join("") === topRight, "version");
  }

  // Without the vertical timing column an even number of columns remains, so they divide into
  // pairs from the right.
  const columns = range(last, 0).filter((column) => column !== 6);
  let stream = "";
  for (let pair = 0; pair * 2 < columns.length; pair++) {
    for (const row of pair % 2 ? range(0, last) : range(last, 0)) {
      for (const column of columns.slice(pair * 2, pair * 2 + 2)) {
        if (!taken.has(`${row},${column}`)) stream += take(row, column) ^ Number(isMasked(mask, row, column));
      }
    }
  }

  const bytesOf = (bits: string) => (bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2));
  // A tail shorter than eight bits is dropped, such as the 7 bits left over in version 2.
  const codewords = bytesOf(stream);
  const blocks = (BLOCKS[version - 1] ?? []).flatMap(([count, total, data]) =>
    range(1, count).map(() => ({ data, correction: total - data, words: [] as number[] })),
  );
  for (const part of ["data", "correction"] as const) {
    // The longest part has 44 words, so indexes up to 44 reach them all. Shorter blocks drop out
    // early: in version 8 index 38 takes a data word from the last two blocks alone.
    for (const at of range(0, 44))
      for (const block of blocks) if (at < block[part]) block.words.push(codewords.shift() ?? 0);
  }
  for (const { words, correction } of blocks) checkSyndromes(words, correction);

  const bits = blocks
    .flatMap(({ words, data }) => words.slice(0, data).map((byte) => byte.toString(2).padStart(8, "0")))
    .join("");
  // Four mode bits come before a length of 8 bits, or of 16 from version 10.
  const start = version < 10 ? 12 : 20;
  const end = start + 8 * Number.parseInt(bits.slice(4, start), 2);
  demand(bits.startsWith("0100") && /^0000(1110110000010001)*(11101100)?$/.test(bits.slice(end)), "mode or padding");
  return { version, text: new TextDecoder().decode(new Uint8Array(bytesOf(bits.slice(start, end)))) };
}
