/*
 * Maps each Russian onboarding message to its three translations, in one fixed order.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Шаг не найден": ["Step not found", "Крок не знойдзены", "Қадам табылмады"],
  "Укажи название шага": ["Give the step a name", "Укажы назву кроку", "Қадамның атауын көрсет"],
};
