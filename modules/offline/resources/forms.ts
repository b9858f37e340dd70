/*
 * Tests values of unknown shape against patterns, sizes and hashes. The type guards let the caller
 * use a value as what it was proven to be, and must() turns a failed condition into an error.
 */
import { sha256Hex } from "../../../lib/canonical-json";
import { isCount } from "../../../lib/parse";

export const MEBIBYTE = 1024 * 1024;

export const fits = (form: RegExp, value: unknown): value is string => typeof value === "string" && form.test(value);
export const isHash = (value: unknown) => fits(/^[0-9a-f]{64}$/, value);
export const isDocumentId = (value: unknown) => fits(/^[0-9a-f]{32}$/, value);
export const isFilledText = (value: unknown): value is string => typeof value === "string" && value !== "";
export const isPositive = (value: unknown): value is number => isCount(value) && value > 0;
export const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/**
 * Any falsy value is a refusal, including zero and empty text.
 */
export function must(isMet: unknown, refusal: string): asserts isMet {
  if (!isMet) throw new Error(refusal);
}

export async function fileHash(file: Blob): Promise<string> {
  return sha256Hex(await file.arrayBuffer());
}

/** A file that the device can no longer read is as damaged as one with other bytes. */
export async function isIntact(file: unknown, size: unknown, sha256: unknown): Promise<boolean> {
  // The size is compared first, so a file of the wrong length is never read. A failed read becomes
  // null, which equals no hash text.
  return file instanceof Blob && file.size === size && (await fileHash(file).catch(() => null)) === sha256;
}
