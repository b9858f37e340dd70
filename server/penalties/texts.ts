/*
 * Translates two penalty texts, keyed by their Russian wording, into three languages.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Штраф не найден": ["Penalty not found", "Штраф не знойдзены", "Айыппұл табылмады"],
  "отменён штраф": ["a penalty was cancelled", "скасаваны штраф", "айыппұлдың күші жойылды"],
};
