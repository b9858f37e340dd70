/*
 * Translates the refusal for an unknown employee, keyed by its Russian text.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Сотрудник не найден": ["Employee not found", "Супрацоўнік не знойдзены", "Қызметкер табылмады"],
};
