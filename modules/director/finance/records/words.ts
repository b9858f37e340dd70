/**
 * Holds three ready-made messages about finance records that were not changed.
 */
export const NOT_EDITABLE = "Отменённая запись или доступ только для просмотра";

export const UNCHANGED = "Ничего не изменилось";

export const RECORD_STALE = "Запись или доступ изменились. Откройте запись заново.";
