/*
 * Translates the messages of the SMS settings and the provider. Each key is the exact Russian text
 * used in the code, so rewording it there means changing it here too.
 */
import type { TextTable } from "../../contracts/texts";

/**
 * The order within an entry is English, Belarusian, Kazakh.
 */
export const texts: TextTable = {
  "Сначала сохрани API-токен и имя отправителя": ["Save the API token and the sender name first", "Спачатку захавай API-токен і імя адпраўніка", "Алдымен API-токен мен жіберуші атын сақта"],
  "Баланс МТС ниже порога — пополни счёт": ["The MTS balance is below the threshold: top it up", "Баланс МТС ніжэй за парог — папоўні рахунак", "МТС балансы шектен төмен — шотты толтыр"],
  "На счёте МТС не хватает денег": ["Not enough money in the MTS account", "На рахунку МТС не хапае грошай", "МТС шотында ақша жеткіліксіз"],
  "Общие тексты не могут быть пустыми": ["The general texts cannot be empty", "Агульныя тэксты не могуць быць пустымі", "Жалпы мәтіндер бос болмауы керек"],
};
