// As much of CBOR (RFC 8949) as an authenticator writes: definite lengths, no tags, no fractions.

const MAX_DEPTH = 8;

/** The first value in the bytes; what follows it is left alone. Throws on anything damaged. */
export function decodeCbor(bytes: Uint8Array<ArrayBuffer>): unknown {
  let position = 0;

  function take(count: number): Uint8Array<ArrayBuffer> {
    if (count > bytes.length - position) throw new RangeError("cbor: the value is cut short");
    position += count;
    return bytes.slice(position - count, position);
  }

  function whole(byteCount: number): number {
    return take(byteCount).reduce((number, byte) => number * 256 + byte, 0);
  }

  function value(depth: number): unknown {
    const head = whole(1);
    const [kind, short] = [head >> 5, head & 31];
    if (short > 27 || depth > MAX_DEPTH) throw new RangeError(`cbor: cannot read the head ${head}`);
    const size = short < 24 ? short : whole(2 ** (short - 24));
    if (kind === 0) return size;
    if (kind === 1) return -1 - size;
    if (kind === 2) return take(size);
    if (kind === 3) return new TextDecoder().decode(take(size));
    if (size > bytes.length - position) throw new RangeError("cbor: more members than bytes");
    if (kind === 4) return Array.from({ length: size }, () => value(depth + 1));
    if (kind === 5) return new Map(Array.from({ length: size }, () => [value(depth + 1), value(depth + 1)]));
    throw new RangeError(`cbor: cannot read the head ${head}`);
  }

  return value(0);
}
