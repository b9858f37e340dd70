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
