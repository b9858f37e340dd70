import { encodeText, toBits } from "./qr-codewords";

/** Rows from the top; 1 is a dark module. */
type QrMatrix = number[][];

/** A module that no pattern has claimed yet. */
const FREE = -1;

const ALIGNMENT_CENTRES = [
  [],
  [6, 18],
  [6, 22],
  [6, 26],
  [6, 30],
  [6, 34],
  [6, 22, 38],
  [6, 24, 42],
  [6, 26, 46],
  [6, 28, 50],
];

/** A module is inverted where its mask gives 0. */
const MASKS: readonly ((row: number, column: number) => number)[] = [
  (row, column) => (row + column) % 2,
  (row) => row % 2,
  (_row, column) => column % 3,
  (row, column) => (row + column) % 3,
  (row, column) => (Math.floor(row / 2) + Math.floor(column / 3)) % 2,
  (row, column) => ((row * column) % 2) + ((row * column) % 3),
  (row, column) => (((row * column) % 2) + ((row * column) % 3)) % 2,
  (row, column) => (((row + column) % 2) + ((row * column) % 3)) % 2,
];

/** What falls outside the symbol, such as a finder's outer separator, is left out. */
function put(matrix: QrMatrix, row: number, column: number, dark: boolean | number): void {
  const line = matrix[row];
  if (line?.[column] !== undefined) line[column] = dark ? 1 : 0;
}

/** Concentric squares around a centre; `rings` gives their colours from the inside out. */
function putRings(matrix: QrMatrix, row: number, column: number, rings: string): void {
  const radius = rings.length - 1;
  for (let down = -radius; down <= radius; down++) {
    for (let right = -radius; right <= radius; right++) {
      put(matrix, row + down, column + right, rings[Math.max(Math.abs(down), Math.abs(right))] === "1");
    }
  }
}

function withBchCode(value: number, generator: number, degree: number): number {
  let remainder = value;
  for (let step = 0; step < degree; step++) remainder = (remainder << 1) ^ ((remainder >> (degree - 1)) * generator);
  return (value << degree) | remainder;
}

function functionPatterns(version: number, maskNumber: number): QrMatrix {
  const size = 4 * version + 17;
  const matrix = Array.from({ length: size }, () => new Array<number>(size).fill(FREE));
  putRings(matrix, 3, 3, "11010");
  putRings(matrix, 3, size - 4, "11010");
  putRings(matrix, size - 4, 3, "11010");

  const centres = ALIGNMENT_CENTRES[version - 1] ?? [];
  for (const row of centres) {
    for (const column of centres) if (matrix[row]?.[column] === FREE) putRings(matrix, row, column, "101");
  }
  for (let index = 8; index < size - 8; index++) {
    put(matrix, 6, index, index % 2 === 0);
    put(matrix, index, 6, index % 2 === 0);
  }
  put(matrix, size - 8, 8, true);

  // Level M is 00, so the mask number alone makes the five bits.
  const format = withBchCode(maskNumber, 0x537, 10) ^ 0x5412;
  for (let bit = 0; bit < 15; bit++) {
    const dark = (format >> bit) & 1;
    if (bit < 8) {
      put(matrix, bit < 6 ? bit : bit + 1, 8, dark);
      put(matrix, 8, size - 1 - bit, dark);
    } else {
      put(matrix, 8, bit === 8 ? 7 : 14 - bit, dark);
      put(matrix, size - 15 + bit, 8, dark);
    }
  }

  if (version < 7) return matrix;
  const versionCode = withBchCode(version, 0x1f25, 12);
  for (let bit = 0; bit < 18; bit++) {
    const [along, across] = [Math.floor(bit / 3), size - 11 + (bit % 3)];
    put(matrix, along, across, (versionCode >> bit) & 1);
    put(matrix, across, along, (versionCode >> bit) & 1);
  }
  return matrix;
}

/** Fills the free modules in pairs of columns from the right, upward and downward in turn. */
function placeBits(matrix: QrMatrix, bits: string, mask: (typeof MASKS)[number]): QrMatrix {
  const size = matrix.length;
  let next = 0;
  let upward = true;
  for (let right = size - 1; right > 0; right -= right === 8 ? 3 : 2) {
    for (let step = 0; step < size; step++) {
      const row = upward ? size - 1 - step : step;
      for (const column of [right, right - 1]) {
        if (matrix[row]?.[column] === FREE) put(matrix, row, column, (bits[next++] === "1") !== !mask(row, column));
      }
    }
    upward = !upward;
  }
  return matrix;
}

/** How hard the symbol is for a camera: long runs, false finders, solid squares, too dark or too light. */
export function penalty(matrix: QrMatrix): number {
  const rows = matrix.map((row) => row.join(""));
  const columns = matrix.map((_, column) => matrix.map((row) => row[column]).join(""));
  let score = 0;
  for (const line of [...rows, ...columns]) {
    for (const run of line.match(/0{5,}|1{5,}/g) ?? []) score += run.length - 2;
    score += 40 * (line.match(/(?=00001011101|10111010000)/g)?.length ?? 0);
  }
  rows.forEach((row, index) => {
    for (const { 1: pair = "", index: column } of row.matchAll(/(?=(00|11))/g)) {
      if (rows[index + 1]?.startsWith(pair, column)) score += 3;
    }
  });
  const darkPercent = (100 * rows.join("").replaceAll("0", "").length) / matrix.length ** 2;
  return score + 10 * Math.floor(Math.abs(darkPercent - 50) / 5);
}

/** The text under the mask with the lowest penalty; among equals the lowest number wins. */
export function buildQrMatrix(text: string): QrMatrix {
  const { version, codewords } = encodeText(text);
  const bits = codewords.map((codeword) => toBits(codeword, 8)).join("");
  return MASKS.map((mask, maskNumber) => placeBits(functionPatterns(version, maskNumber), bits, mask))
    .map((matrix) => ({ matrix, score: penalty(matrix) }))
    .reduce((best, candidate) => (candidate.score < best.score ? candidate : best)).matrix;
}
