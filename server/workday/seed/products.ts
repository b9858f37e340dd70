import { cityRecords } from "../../ground/records";
import type { City } from "../../ground/world";

/** Name, kind, recommended price, the price below which a sale is flagged, cost. */
const PRODUCTS = [
  ["Магнит с фото", "Сувенир", 400, 300, 90],
  ["Фоторамка", "Рамка", 500, 400, 140],
  ["Брелок", "Сувенир", 300, 200, 60],
] as const;

/** The third city sells none. */
export function seedProducts({ seed: { index, moneyScale } }: City) {
  return (index === 2 ? [] : PRODUCTS).map(([name, category_label, price, alertPrice, cost], place) => ({
    id: String(place + 1),
    name,
    category_label,
    image_url: "",
    recommended_price_minor: price * moneyScale * 100,
    alert_price_minor: alertPrice * moneyScale * 100,
    commissionPct: 25,
    costMinor: cost * moneyScale * 100,
  }));
}

/** What history was sold from: a list of its own, which no change of the catalogue reaches. */
export const seededProducts = cityRecords(seedProducts);
