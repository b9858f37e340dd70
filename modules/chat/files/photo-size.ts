/**
 * Finds the width and height of a PNG or JPEG by walking through its first bytes without decoding
 * the picture. The type that the file claims picks the reader, and the reader checks the signature
 * itself. Whatever is animated, cut short or unknown gives `undefined`, so callers have to do
 * without a size.
 */
interface PhotoSize {
  width: number;
  height: number;
}

const LARGEST_FILE = 32 * 1024 * 1024;
/**
 * A size that stands further in than this is not found.
 */
const HEAD_BYTES = 256 * 1024;
const PNG_SIGNATURE = 0x89504e47_0d0a1a0an;
const EXIF = 0x45786966;
const ORIENTATION_TAG = 0x0112;

function nameAt(view: DataView, offset: number): string {
  return String.fromCharCode(...new Uint8Array(view.buffer, view.byteOffset + offset, 4));
}

function pngSize(view: DataView): PhotoSize | undefined {
  if (view.byteLength < 24 || view.getBigUint64(0) !== PNG_SIGNATURE) return undefined;
  // A chunk is its length, its name, the data and a checksum: 12 bytes besides the data. The
  // header of 13 data bytes leads from 8 to 33.
  for (let offset = 8; offset + 8 <= view.byteLength; offset += view.getUint32(offset) + 12) {
    const name = nameAt(view, offset + 4);
    // An animated PNG names itself before its image data, so the size is given only once IDAT is
    // reached.
    if (name === "acTL") return undefined;
    if (name === "IDAT") return { width: view.getUint32(16), height: view.getUint32(20) };
  }
  return undefined;
}

/** Whether the camera was held upright: then the picture is shown turned by a quarter. */
function isTurned(view: DataView, start: number, end: number): boolean {
  // Six bytes of name and padding, eight of TIFF header and two for the count of entries.
  if (end - start < 16 || view.getUint32(start) !== EXIF) return false;
  const tiff = start + 6;
  const isLittle = view.getUint16(tiff) === 0x4949;
  const directory = tiff + view.getUint32(tiff + 4, isLittle);
  if (directory + 2 > end) return false;
  const count = view.getUint16(directory, isLittle);
  // Entries take 12 bytes each, with the value at the eighth. Orientations 5 to 8 swap the sides.
  for (let index = 0, at = directory + 2; index < count && at + 12 <= end; index++, at += 12)
    if (view.getUint16(at, isLittle) === ORIENTATION_TAG) return view.getUint16(at + 8, isLittle) >= 5;
  return false;
}

function jpegSize(view: DataView): PhotoSize | undefined {
  if (view.byteLength < 4 || view.getUint16(0) !== 0xffd8) return undefined;
  let turned = false;
  let offset = 2;
  // A marker may have several 0xff before it, so all of them are skipped.
  while (offset < view.byteLength && view.getUint8(offset) === 0xff) {
    while (offset < view.byteLength && view.getUint8(offset) === 0xff) offset++;
    // The marker, and the length of its segment, which counts itself.
    if (offset + 3 > view.byteLength) return undefined;
    const marker = view.getUint8(offset);
    const start = offset + 1;
    const length = view.getUint16(start);
    // The image data or the end has come before any frame, or the segment runs past the bytes that
    // were read.
    if (marker === 0xd9 || marker === 0xda || length < 2 || start + length > view.byteLength) return undefined;
    if (marker === 0xe1) turned ||= isTurned(view, start + 2, start + length);
    if (marker >= 0xc0 && marker <= 0xc2 && length >= 8) {
      // Two bytes of length and one of precision come first, then the height, then the width.
      const [height, width] = [view.getUint16(start + 3), view.getUint16(start + 5)];
      return turned ? { width: height, height: width } : { width, height };
    }
    offset = start + length;
  }
  return undefined;
}

/** The size at which a photo is shown, from its first bytes: decoding ten photos would hold up a phone. */
export async function photoDimensions(file: Blob): Promise<PhotoSize | undefined> {
  const read = { "image/png": pngSize, "image/jpeg": jpegSize }[file.type];
  if (!read || file.size > LARGEST_FILE) return undefined;
  return read(new DataView(await file.slice(0, HEAD_BYTES).arrayBuffer()));
}
