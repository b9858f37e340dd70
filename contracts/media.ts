/** The receipts that the viewer steps through; `i` is the one shown. */
export interface ShipGallery {
  items: { url: string; name: string }[];
  i: number;
}
