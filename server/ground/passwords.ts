/*
 * Derives a salted PBKDF2 digest from a password, and checks a password by deriving it again with
 * the stored salt.
 */
import { randomHex, toHex } from "./bytes";

export interface PasswordHash {
  salt: string;
  digest: string;
}

/**
 * `PasswordHash` does not record this count, so digests made with another one no longer match.
 */
const ITERATIONS = 100_000;

export async function hashPassword(password: string, salt = randomHex(16)): Promise<PasswordHash> {
  const encoder = new TextEncoder();
  const key = await crypto.subtle.importKey("raw", encoder.encode(password), "PBKDF2", false, ["deriveBits"]);
  const recipe = { name: "PBKDF2", hash: "SHA-256", salt: encoder.encode(salt), iterations: ITERATIONS };
  return { salt, digest: toHex(await crypto.subtle.deriveBits(recipe, key, 256)) };
}

export async function passwordMatches(password: string, stored: Promise<PasswordHash>): Promise<boolean> {
  const { salt, digest } = await stored;
  return (await hashPassword(password, salt)).digest === digest;
}
