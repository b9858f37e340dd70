import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Чужой кабинет недоступен": ["Another person's portal is not available", "Чужы кабінет недаступны", "Басқа адамның кабинеті қолжетімсіз"],
  "Не указан сотрудник": ["No employee is named", "Не пазначаны супрацоўнік", "Қызметкер көрсетілмеген"],
};
