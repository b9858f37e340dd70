/** Which files a device may keep a checked copy of. The server offers no others, and the device takes no others. */

const MEBIBYTE = 1024 * 1024;
export const LARGEST_FILE = 20 * MEBIBYTE;
export const LARGEST_TOTAL = 80 * MEBIBYTE;
export const MOST_FILES = 16;

/** The types that are safe to show, each with how its first bytes read, one character per byte. */
export const SIGNATURES = new Map([
  ["image/png", /^\x89PNG/],
  ["image/jpeg", /^\xff\xd8\xff/],
  ["image/gif", /^GIF8[79]a/],
  ["image/webp", /^RIFF.{4}WEBP/s],
  ["video/mp4", /^.{4}ftyp/s],
  ["video/webm", new RegExp(`^${String.fromCharCode(26, 69, 223, 163)}`)],
  ["audio/ogg", /^OggS/],
  ["audio/wav", /^RIFF.{4}WAVE/s],
  ["audio/mpeg", /^(ID3|\xff[\xe0-\xff])/],
  ["application/pdf", /^%PDF-/],
]);

function isPublicHost(hostname: string): boolean {
  const host = hostname.replace(/\.$/, "");
  const labels = host.split(".");
  const areNames = labels.every((label) => /^[a-z\d]([a-z\d-]{0,61}[a-z\d])?$/.test(label));
  return labels.length > 1 && areNames && !/\.(localhost|local|internal|lan|home\.arpa|\d+)$/.test(host);
}

/** A direct link to a file on another site, without a login in it. */
export function isPublicFile({ protocol, hostname, pathname, username, password, hash }: URL): boolean {
  if (protocol !== "https:" || username || password || hash || !isPublicHost(hostname)) return false;
  return /\.(png|jpe?g|webp|gif|mp4|webm|mp3|ogg|wav|pdf)$/i.test(pathname);
}
