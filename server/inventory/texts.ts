/*
 * Maps Russian messages about a closed city inventory to their English, Belarusian and Kazakh
 * wording, in that order. The full Russian sentence is the key, so rewording it makes another
 * entry.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Инвентаризация города закрыта.": ["The city's inventory is closed.", "Інвентарызацыя горада закрыта.", "Қаланың түгендеуі жабық."],
  "Сейчас можно только отдать технику в ремонт": ["For now things can only be sent for repair", "Зараз можна толькі аддаць тэхніку ў рамонт", "Қазір техниканы тек жөндеуге беруге болады"],
  "Укажи, открыть город или закрыть": ["Say whether to open the city or close it", "Пакажы, адкрыць горад ці закрыць", "Қаланы ашу не жабу керегін көрсет"],
};
