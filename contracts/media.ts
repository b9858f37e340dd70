/** The receipts that the viewer steps through; `i` is the one shown. */
export interface ShipGallery {
  items: { url: string; name: string }[];
  i: number;
}

declare module "./state" {
  interface AppState {
    /** The day of the shipment cell under the pointer: a pasted picture then is that day's receipt. */
    _shipHoverDate?: string | null;
  }
}
