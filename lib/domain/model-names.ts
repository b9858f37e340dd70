/** The form in which models are compared: "Sony α6000" and "sony a6000" are one. */
export function normalizedModelName(name: unknown): string {
  return String(name ?? "")
    .normalize("NFKC")
    .toLocaleLowerCase("ru-RU")
    .replaceAll("ё", "е")
    .replaceAll("α", "a")
    .replace(/[^a-zа-я0-9]+/g, " ")
    .trim();
}
