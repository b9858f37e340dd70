/*
 * The refusal is thrown as one text, but its two sentences have separate entries here.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Ссылка больше не действует.": ["The link is no longer valid.", "Спасылка больш не дзейнічае.", "Сілтеме енді жарамсыз."],
  "Подключи аккаунт ещё раз": ["Connect the account again", "Падключы акаўнт яшчэ раз", "Аккаунтты қайта қос"],
};
