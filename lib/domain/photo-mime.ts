const BRANDS_END = 40;

/** The type of a picture by its first bytes; phones often name it wrongly. */
export function photoMime(bytes: Uint8Array): string | null {
  const head = String.fromCharCode(...bytes.subarray(0, BRANDS_END));
  if (head.startsWith("\x89PNG\r\n\x1a\n")) return "image/png";
  if (head.startsWith("\xff\xd8\xff")) return "image/jpeg";
  if (/^GIF8[79]a/.test(head)) return "image/gif";
  if (/^RIFF.{4}WEBP/s.test(head)) return "image/webp";
  if (!/^.{4}ftyp.{8}/s.test(head)) return null;
  const brands = head.slice(8).match(/.{4}/gs) ?? [];
  if (brands.some((brand) => /avi[fs]/i.test(brand))) return "image/avif";
  return brands.some((brand) => /he[iv][cx]|mif1|msf1/i.test(brand)) ? "image/heic" : null;
}
