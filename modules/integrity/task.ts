/*
 * Turns an issue into a title and a labelled description and hands both to the app's task dialog.
 * When no dialog is registered it throws, and nothing opens.
 */
import type { CityRecord } from "../../contracts/city";
import { cityTitleByCode } from "../../lib/domain/city";
import { dottedDate } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { type Issue, recordNameOf } from "./issue";

/** The task form opens filled in; the person completes and sends it there. */
export function openTaskAbout(issue: Issue, cities: readonly CityRecord[]): void {
  const { title, city, reason, recommendedAction, passport, businessDate } = issue;
  const record = recordNameOf(issue);
  const subject = [title, record].filter(Boolean).join(": ");
  const lines = [
    ["Город", cityTitleByCode(cities, city)],
    ["Запись", [record, businessDate && dottedDate(businessDate), passport.location].filter(Boolean).join(" · ")],
    ["Причина", reason],
    ["Что сделать", recommendedAction],
    ["Источник", `${location.origin}${location.pathname}#integrity`],
  ];
  // A line with no value goes together with its label, so an issue without a reason has no
  // «Причина». The cut to 2000 characters comes after the joining and takes from the end.
  const descr = lines.flatMap(([name, value]) => (value ? [`${name}: ${value}`] : [])).join("\n");
  if (!globals.openTaskDialogWith) throw new Error("Создание задач сейчас недоступно");
  globals.openTaskDialogWith({
    title: `Проверить: ${subject}`.slice(0, 200),
    descr: descr.slice(0, 2000),
  });
}
