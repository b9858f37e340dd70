/*
 * Translates the label that `weatherReport` puts into its attribution.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "учебный прогноз": ["practice forecast", "вучэбны прагноз", "оқу болжамы"],
};
