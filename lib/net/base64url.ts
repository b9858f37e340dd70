/** Reads both alphabets, with or without padding; throws on anything else. */
export function b64urlToBuf(text = ""): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text.replaceAll("-", "+").replaceAll("_", "/")), (letter) => letter.charCodeAt(0));
}

/** Without padding, as browsers write a credential's id and challenge. */
export function bufToB64url(bytes: ArrayBuffer | Uint8Array): string {
  const standard = btoa(Array.from(new Uint8Array(bytes), (byte) => String.fromCharCode(byte)).join(""));
  return standard.replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");
}
