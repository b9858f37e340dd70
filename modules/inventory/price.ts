// A price is for one piece, in the city's currency, and keeps its fraction.
import type { Host } from "../../contracts/host";
import type { InventoryItem } from "../../contracts/inventory";
import { formatMinor, withoutBlanks, withoutCurrency } from "../../lib/domain/money";

export function priceText(price: number, { city }: Pick<Host, "city">): string {
  return formatMinor(Math.round(price * 100), city.currency(), city.locale());
}

/** As typed: "1 500,5". Null for an empty field, nothing for a text that is no price or may mean two, as «1.500» does. */
export function readPrice(text: string): number | null | undefined {
  const typed = withoutBlanks(withoutCurrency(text)).replace(",", ".");
  if (!typed) return null;
  const isThousands = /^\d{1,3}\.\d{3}$/.test(typed);
  return !isThousands && /^\d+(\.\d*)?$|^\.\d+$/.test(typed) ? Number(typed) : undefined;
}

export function priceProvenance({ priceSource, priceUpdatedAt }: InventoryItem): string {
  const at = new Date(priceUpdatedAt || Number.NaN);
  const date = Number.isNaN(at.getTime()) ? "дата неизвестна" : at.toLocaleDateString("ru-RU");
  return `${priceSource || "Источник не указан"} · ${date}`;
}
