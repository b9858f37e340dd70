import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Раздел «Найм» пока недоступен": ["The “Hiring” section is not available yet", "Раздзел «Наём» пакуль недаступны", "«Жалдау» бөлімі әзірге қолжетімсіз"],
  "Раздел «Лиды» пока недоступен": ["The “Leads” section is not available yet", "Раздзел «Ліды» пакуль недаступны", "«Лидтер» бөлімі әзірге қолжетімсіз"],
};
