export function normalizeCamera(value: unknown): string {
  return String(value ?? "")
    .trim()
    .replace(/\s+/g, " ");
}
