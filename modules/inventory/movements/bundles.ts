// What a card that hides a body and its lens becomes, as far as its name tells.
import { normalizedModelName } from "../../../lib/domain/model-names";
import type { StockRow } from "../context";

/** Bodies that were mostly bought with a lens, and what one alone is worth in roubles. */
const KNOWN_BODIES: readonly [found: RegExp, name: string, price: number][] = [
  [/sony ?a ?65/, "Sony A65", 18_000],
  [/sony ?a ?57/, "Sony A57", 12_000],
];

const LENSES: readonly [found: RegExp, name: string][] = [
  [/30 ?(mm|мм).*2 ?8/, "Объектив 30mm F2.8 · модель уточнить"],
  [/55 ?(mm|мм).*3 ?5/, "Объектив 55mm F3.5 · модель уточнить"],
  [/телевик/, "Телеобъектив · модель уточнить"],
];

interface Bundle {
  body: { name: string; price: number | null };
  lensName: string;
}

export function bundleOf({ name, price }: Pick<StockRow, "name" | "price">, currency: string): Bundle {
  const model = normalizedModelName(name);
  const known = KNOWN_BODIES.find(([found]) => found.test(model));
  const lens = LENSES.find(([found]) => found.test(model));
  const [before = ""] = name.split(/\+|\sс\s/i);
  return {
    body: known ? { name: known[1], price: currency === "RUB" ? known[2] : price } : { name: before.trim(), price },
    lensName: lens?.[1] ?? "Объектив · модель уточнить",
  };
}
