// What the fields of a logged record are called, and which of them say nothing to a person.

const KEYS_BY_LABEL: Record<string, string> = {
  Сумма: "amount amountMinor amount_minor",
  Сбор: "revenue revenueMinor",
  Бонус: "bonus bonusMinor",
  План: "plan planMinor",
  Обзвон: "obzvonMinor",
  Сотрудник: "employee_name employeeName",
  Камера: "camera",
  Категория: "category categoryName category_name",
  Точка: "locationName location_name point pointName point_name",
  Стажировщик: "traineeName trainee_name",
  Уровень: "levelCode level_code",
  Статус: "status approval",
  Начало: "startTime start_time",
  Конец: "endTime end_time",
  Телефон: "phone",
  Телеграм: "telegram",
  Название: "name",
  Количество: "qty quantity",
  Товар: "productName product_name",
  Продажа: "grossMinor gross_minor totalMinor total_minor",
  Фотографу: "photographerMinor photographer_minor commissionMinor commission_minor",
  Компании: "companyMinor company_minor",
  Причина: "correctionReason correction_reason reason",
  "В ремонте": "repair_qty",
  "Где ремонт": "repair_note",
  Цена: "price",
  Серийник: "serial",
  Тип: "kind",
  Стоимость: "cost",
  "Кому выдано": "holder_id holder_name",
  Заметка: "note",
  Комментарий: "comment",
  Дата: "date businessDate business_date",
  Регионал: "regionalPct",
  "Рег дир": "regionalDirectorPct",
  "Источник найма": "hiringSourceCode",
  Кампания: "hiringCampaign",
  Админ: "adminPct",
};

/**
 * Turns the table inside out: the keys of a label are split at the spaces, so "qty quantity" gives
 * two entries that both read "Количество". If a key stood under two labels, the later one would
 * win. comparedRows skips a key that has no entry here, so a new field stays out of compared rows
 * until it is listed above.
 */
export const FIELD_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(KEYS_BY_LABEL).flatMap(([label, keys]) => keys.split(" ").map((key) => [key, label])),
);

export function fieldLabel(key: string): string {
  // Object.hasOwn keeps a logged key such as "constructor" from reaching what the object inherits;
  // it gets the general label like any other unlisted key.
  return Object.hasOwn(FIELD_LABELS, key) ? (FIELD_LABELS[key] ?? "") : "Другие данные";
}

/** Never shown as a row, and no reason to call two records different. */
export const TECHNICAL_FIELDS =
  "id city city_id employee_id holder_id businessDayId business_day_id shift_id revision".split(" ");

export function isTechnicalField(key: string): boolean {
  // The pattern catches snake_case ids that the list does not name, such as "item_id". A camelCase
  // id like "checkId" does not match it and has to be listed.
  return TECHNICAL_FIELDS.includes(key) || /^id$|_id$/i.test(key);
}
