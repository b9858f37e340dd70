/** What the inventory's side rail reads. */

export interface EquipmentUnit {
  name?: string;
  kind?: string;
  status?: string;
  holder_name?: string;
  cost?: number | string | null;
}

export interface StockItem {
  name?: string;
  category?: string;
  status?: string;
  qty?: number | string | null;
}

declare module "./state" {
  interface AppState {
    equipment?: EquipmentUnit[];
    /** Units per status. */
    equipTotals?: Record<string, number>;
    stuckLeads?: Record<string, { days?: number }>;
  }
}
