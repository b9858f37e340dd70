/*
 * Gives Russian refusal texts of the bonus routes in English, Belarusian and Kazakh, in that
 * order; a key must repeat the thrown text exactly.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Бонус не найден": ["The bonus was not found", "Бонус не знойдзены", "Бонус табылмады"],
  "Своё предложение решает другой руководитель": ["Your own proposal is decided by another manager", "Уласную прапанову вырашае іншы кіраўнік", "Өз ұсынысыңды басқа басшы шешеді"],
  "По этому бонусу уже есть решение": ["This bonus has already been decided", "Па гэтым бонусе ўжо ёсць рашэнне", "Бұл бонус бойынша шешім қабылданған"],
};
