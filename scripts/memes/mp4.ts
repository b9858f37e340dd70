// The least MP4 file that holds one H.264 track: its first frame is the only key frame, and all lie in one chunk.
// The track plays that chunk thirty times. A browser that has come to a film's end seeks its start and paints the whole
// page anew for it, which cost a board with two such films 40 ms of every two seconds.

export interface Clip {
  size: number;
  framesPerSecond: number;
  /** The encoder's own description of the stream. */
  decoderConfig: Buffer;
  frames: Buffer[];
}

const TURNS = 30;

/** A number is 32 bits, a text its letters. */
type Part = number | string | Buffer;

const ONE = 0x10000;
const UNTURNED = [ONE, 0, 0, 0, ONE, 0, 0, 0, 0x40000000];
const ANY_LANGUAGE = 0x55c40000;
const DOTS_PER_INCH = 72 * ONE;

function bytesOf(part: Part): Buffer {
  if (typeof part !== "number") return Buffer.from(part);
  const word = Buffer.alloc(4);
  word.writeUInt32BE(part);
  return word;
}

function box(type: string, ...parts: Part[]): Buffer {
  const content = Buffer.concat([type, ...parts].map(bytesOf));
  return Buffer.concat([bytesOf(content.length + 4), content]);
}

function movie({ size, framesPerSecond, decoderConfig, frames }: Clip, framesStartAt: number): Buffer {
  const count = frames.length * TURNS;
  const turns = Array.from({ length: TURNS }, (_, turn) => turn * frames.length);
  const gap = (length: number) => Buffer.alloc(length);
  const oneFrameOf24Bits = Buffer.concat([Buffer.from([0, 1]), gap(32), bytesOf(0x18ffff)]);
  const format = box(
    "avc1",
    0,
    1,
    gap(16),
    size * ONE + size,
    DOTS_PER_INCH,
    DOTS_PER_INCH,
    0,
    oneFrameOf24Bits,
    box("avcC", decoderConfig),
  );
  const samples = box(
    "stbl",
    box("stsd", 0, 1, format),
    box("stts", 0, 1, count, 1),
    box("stss", 0, TURNS, ...turns.map((before) => before + 1)),
    box("stsc", 0, 1, 1, frames.length, 1),
    box("stsz", 0, 0, count, ...turns.flatMap(() => frames.map(({ length }) => length))),
    box("stco", 0, TURNS, ...turns.map(() => framesStartAt)),
  );
  const media = box(
    "mdia",
    box("mdhd", 0, 0, 0, framesPerSecond, count, ANY_LANGUAGE),
    box("hdlr", 0, 0, "vide", gap(13)),
    box("minf", box("vmhd", 1, gap(8)), box("dinf", box("dref", 0, 1, box("url ", 1))), samples),
  );
  return box(
    "moov",
    box("mvhd", 0, 0, 0, framesPerSecond, count, ONE, 0x1000000, gap(8), ...UNTURNED, gap(24), 2),
    box("trak", box("tkhd", 3, 0, 0, 1, 0, count, gap(16), ...UNTURNED, size * ONE, size * ONE), media),
  );
}

export function mp4Of(clip: Clip): Buffer {
  const kind = box("ftyp", "isom", 0, "isom", "avc1", "mp41");
  const framesStartAt = kind.length + movie(clip, 0).length + box("mdat").length;
  return Buffer.concat([kind, movie(clip, framesStartAt), box("mdat", ...clip.frames)]);
}
