import type { CityRecord } from "../../contracts/city";
import { cityTitleByCode } from "../../lib/domain/city";
import { globals } from "../../lib/globals";
import type { Issue } from "./issue";

/** The task form opens filled in; the person completes and sends it there. */
export function openTaskAbout({ title, city, reason, recommendedAction }: Issue, cities: readonly CityRecord[]): void {
  const lines = [
    ["Город", cityTitleByCode(cities, city)],
    ["Причина", reason],
    ["Что сделать", recommendedAction],
    ["Источник", `${location.origin}${location.pathname}#integrity`],
  ];
  const descr = lines.flatMap(([name, value]) => (value ? [`${name}: ${value}`] : [])).join("\n");
  if (!globals.openTaskDialogWith) throw new Error("Создание задач сейчас недоступно");
  globals.openTaskDialogWith({ title: `Проверить: ${title}`.slice(0, 200), descr: descr.slice(0, 2000) });
}
