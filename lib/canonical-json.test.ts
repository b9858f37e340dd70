/*
 * Pins the canonical text and its hash to literal values.
 */
import { expect, test } from "vitest";
import { canonicalJson, hashOf } from "./canonical-json";

test("keys stand in the order of their code units at every level, and absent members are left out", () => {
  // JavaScript itself lists the integer keys 2 and 10 in numeric order, so only the sort can put
  // "10" first.
  expect(canonicalJson({ b: 1, a: [true, undefined, { 2: "я", 10: Number.NaN }], c: undefined })).toBe(
    '{"a":[true,null,{"10":null,"2":"я"}],"b":1}',
  );
});

test("the hash is the SHA-256 of that text", async () => {
  // The hashed text is the two characters {}.
  expect(await hashOf({})).toBe("44136fa355b3678a1146ad16f7e8649e94fb4fc21fe77e8310c060f61caaff8a");
});
