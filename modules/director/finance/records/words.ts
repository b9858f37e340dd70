export const NOT_EDITABLE = "Отменённая запись или доступ только для просмотра";

export const RECORD_STALE = "Запись или доступ изменились. Откройте запись заново.";
