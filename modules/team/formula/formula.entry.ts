// What stands behind the rating: its formula, and the gaps in its data.
import { defineEntry } from "../../../lib/define-entry";
import "../../../lib/screen/look/editor.css";
import { createFormulaDialog, type FormulaOpening } from "./formula-dialog";
import { createQualityDialog } from "./quality-dialog";

declare global {
  interface Globals {
    openRatingFormula(opening: FormulaOpening): unknown;
    openRatingQuality(city: string, month: string): unknown;
  }
}

export default defineEntry({
  offers: ["openRatingFormula", "openRatingQuality"],
  mount: (host) => ({ openRatingFormula: createFormulaDialog(host), openRatingQuality: createQualityDialog(host) }),
});
