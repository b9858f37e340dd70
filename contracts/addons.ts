/** Add-on products sold beside the photographs. All their money is in minor units. */

export interface AddonProduct {
  id: string;
  name: string;
  image_url: string;
  category_label: string;
  recommended_price_minor: number;
  alert_price_minor: number;
}

/** What a shift was handed of one product; `id` is the product's. */
export interface AddonIssueStock {
  id: string;
  qty_issued: number;
  qty_sold: number;
  qty_remaining: number;
}

export interface AddonSaleLine {
  product_id: string;
  name: string;
  quantity: number;
  line_total_minor: number;
  /** The photographer's percent, fixed at the time of the sale. */
  commission_pct: number;
  recommended_total_minor: number;
  alert_total_minor: number;
}

export interface AddonSale {
  id: string;
  /** A voided sale counts in no total and stays listed. */
  status: "posted" | "voided";
  total_minor: number;
  commission_minor: number;
  company_minor: number;
  below_alert: boolean;
  items: AddonSaleLine[];
}

export interface AddonTotals {
  gross_minor?: number;
  /** The photographers' part. */
  commission_minor?: number;
  company_minor?: number;
}

export interface AddonShift {
  issued: AddonIssueStock[];
  sales: AddonSale[];
  totals: AddonTotals;
}

export interface AddonDay {
  enabled: boolean;
  products: AddonProduct[];
  /** By the shift's server id. */
  shifts: Record<string, AddonShift>;
  totals: AddonTotals;
}

export type AddonCorrectionItem = Pick<
  AddonSaleLine,
  "product_id" | "commission_pct" | "quantity" | "line_total_minor"
>;

declare module "./state" {
  interface AppState {
    /** Of the current city and business date; `parseAddonDay` makes it. */
    addonDay: AddonDay;
  }
}
