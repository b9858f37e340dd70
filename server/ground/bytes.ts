import { sha256 } from "@noble/hashes/sha2";

export function toHex(bytes: ArrayBuffer | Uint8Array): string {
  return Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** Synchronous, for use inside a write. For a file take `sha256Hex`, which is faster. */
export function sha256Of(text: string): string {
  return toHex(sha256(new TextEncoder().encode(text)));
}

export function randomHex(byteCount: number): string {
  return toHex(crypto.getRandomValues(new Uint8Array(byteCount)));
}

export function toBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
}

/** Reads the standard and the URL-safe alphabet; null for anything else. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> | null {
  try {
    const letters = atob(text.replaceAll("-", "+").replaceAll("_", "/"));
    // A plain loop: a receipt has up to twenty million bytes, and `Uint8Array.from` takes seconds over them.
    const bytes = new Uint8Array(letters.length);
    for (let place = 0; place < letters.length; place++) bytes[place] = letters.charCodeAt(place);
    return bytes;
  } catch {
    return null;
  }
}
