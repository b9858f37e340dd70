/*
 * Gives the payout messages their translations: each Russian sentence is itself the key, followed
 * by its English, Belarusian and Kazakh wording in that order, so a reworded key no longer matches
 * the old sentence.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Выплата проводится за декаду или за месяц": ["A payout is for a ten-day period or a month", "Выплата праводзіцца за дэкаду або за месяц", "Төлем онкүндікке немесе айға жасалады"],
  "Эта выплата уже записана на другую сумму": ["This payout is already recorded with another amount", "Гэтая выплата ўжо запісана на іншую суму", "Бұл төлем басқа сомаға жазылып қойған"],
  "Выплата не найдена": ["Payout not found", "Выплата не знойдзена", "Төлем табылмады"],
  "Начало периода позже его конца": ["The period begins after its end", "Пачатак перыяду пазнейшы за яго канец", "Кезеңнің басы соңынан кеш"],
};
