import type { TextTable } from "../../../contracts/texts";

export const texts: TextTable = {
  "Укажи время как 09:30": ["Enter the time as 09:30", "Пазнач час як 09:30", "Уақытты 09:30 түрінде көрсет"],
  "Укажи последний рабочий день": ["Enter your last working day", "Пазнач апошні працоўны дзень", "Соңғы жұмыс күнін көрсет"],
  "Смен в неделю": ["Shifts a week", "Змен на тыдзень", "Аптасына ауысым"],
  "График уже изменён.": ["The schedule has already been changed.", "Графік ужо зменены.", "Кесте өзгертіліп қойған."],
  "Укажи фамилию и имя": ["Enter your surname and first name", "Пазнач прозвішча і імя", "Тегің мен атыңды көрсет"],
  "Telegram — от 3 до 32 латинских букв, цифр или подчёркиваний": ["Telegram is 3 to 32 Latin letters, digits or underscores", "Telegram — ад 3 да 32 лацінскіх літар, лічбаў або падкрэсліванняў", "Telegram — 3-тен 32-ге дейін латын әрпі, цифр немесе астын сызу"],
  "Этот Telegram уже указан у другого сотрудника": ["Another employee already has this Telegram", "Гэты Telegram ужо пазначаны ў іншага супрацоўніка", "Бұл Telegram басқа қызметкерде көрсетілген"],
  "Так уже зовут другого человека в городе. Если это твоё имя, его впишет руководитель": ["Somebody else in the city already has this name. If it is yours, your manager will enter it", "Так ужо завуць іншага чалавека ў горадзе. Калі гэта тваё імя, яго ўпіша кіраўнік", "Қалада басқа адамның аты осындай. Бұл сенің атың болса, оны басшы жазады"],
  "Этот ID VK уже указан у другого сотрудника": ["Another employee already has this VK ID", "Гэты ID VK ужо пазначаны ў іншага супрацоўніка", "Бұл VK ID басқа қызметкерде көрсетілген"],
};
