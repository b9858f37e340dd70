/*
 * Two messages about naming and paying a city's leader, each keyed by its Russian wording, with
 * the English, Belarusian and Kazakh texts in that order.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Руководителем можно назначить только администратора этого города": ["Only an administrator of this city can be its leader", "Кіраўніком можна прызначыць толькі адміністратара гэтага горада", "Басшы етіп тек осы қаланың әкімшісін тағайындауға болады"],
  "Отметку о выплате руководителю снять нельзя": ["A leader's payment mark cannot be taken off", "Адзнаку аб выплаце кіраўніку зняць нельга", "Басшыға төлем белгісін алып тастауға болмайды"],
};
