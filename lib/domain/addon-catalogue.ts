/*
 * Labels the add-on categories in Russian and builds records with one value for each term.
 */
import type { AddonCategory, AddonTerms } from "../../contracts/addon-catalogue";

export const ADDON_CATEGORY_LABELS: Readonly<Record<AddonCategory, string>> = {
  keychain: "Брелок",
  instant_photo: "Моментальное фото",
};

/**
 * Because the result type names every key of `AddonTerms`, a new term won't compile until it is
 * listed here.
 */
export function termsBy<Value>(pick: (term: keyof AddonTerms) => Value): Record<keyof AddonTerms, Value> {
  return {
    cost_minor: pick("cost_minor"),
    recommended_price_minor: pick("recommended_price_minor"),
    alert_price_minor: pick("alert_price_minor"),
    commission_pct: pick("commission_pct"),
  };
}
