/*
 * Holds translations of the Russian label that readRoutes passes to readChoice.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Вид расхода": ["Kind of expense", "Від выдатку", "Шығын түрі"],
};
