/*
 * Reads the width and height of a picture from its header bytes, without decoding the image. The
 * media type picks a reader, which takes the numbers from fixed offsets or, for JPEG, walks the
 * segments first. A type with no reader and a read past the end both come out as 0 by 0.
 */
import type { Upload } from "../ground/files";

type Size = [width: number, height: number];

/** The frame header is the first C0–CF segment that is no table. */
function jpegSize(bytes: DataView): Size {
  // Starts behind the two-byte start marker. A segment's length counts itself but not its marker,
  // hence the 2 more. Past the end the read throws, which ends the loop.
  for (let place = 2; ; place += 2 + bytes.getUint16(place + 2)) {
    const marker = bytes.getUint8(place + 1);
    const isFrame = marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return [bytes.getUint16(place + 7), bytes.getUint16(place + 5)];
  }
}

function webpSize(bytes: DataView): Size {
  const form = String.fromCharCode(bytes.getUint8(15));
  // The sizes are 24 bits wide and stored less one. Reading from one byte earlier and shifting by
  // 8 drops that extra byte.
  if (form === "X") return [(bytes.getUint32(23, true) >>> 8) + 1, (bytes.getUint32(26, true) >>> 8) + 1];
  if (form !== "L") return [bytes.getUint16(26, true) & 0x3fff, bytes.getUint16(28, true) & 0x3fff];
  const bits = bytes.getUint32(21, true);
  return [(bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1];
}

const READERS: Record<string, (bytes: DataView) => Size> = {
  "image/jpeg": jpegSize,
  "image/webp": webpSize,
  "image/png": (bytes) => [bytes.getUint32(16), bytes.getUint32(20)],
  "image/gif": (bytes) => [bytes.getUint16(6, true), bytes.getUint16(8, true)],
};

/** From the file's header; 0 by 0 when that breaks off. */
export function pictureSize({ type, content }: Pick<Upload, "type" | "content">): { width: number; height: number } {
  try {
    const [width = 0, height = 0] =
      READERS[type]?.(new DataView(content.buffer, content.byteOffset, content.length)) ?? [];
    return { width, height };
  } catch {
    return { width: 0, height: 0 };
  }
}
