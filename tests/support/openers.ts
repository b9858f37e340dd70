// How the labels of buttons begin that a test presses to see all that a screen has. The first is a phone's «…».
const USUAL =
  "Вид и действия|Выплатить|Добавить|Изменить|Исправить|Настроить|Нов|Подробности|Редактировать|Создать|Шаблон";
const RARER =
  "Внести|Выдать|Документ|Записать|Заметка|Назначить|Отчёт|Передать|Перенести|Переместить|Поручить|Правка|Разделить";
const CHOICES = "Выбрать|Дать|Открыть|Фильтры";

/** For a test that takes long in each form. */
export const USUAL_FORMS = `^(${USUAL})`;
export const ALL_FORMS = `^(${USUAL}|${RARER})`;
export const FORMS_AND_CHOICES = `^(${USUAL}|${RARER}|${CHOICES})`;
