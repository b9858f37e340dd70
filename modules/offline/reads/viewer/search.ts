/*
 * Prepares the lower-case text in which the viewer looks for a query, and the line that reports
 * the result. The text joins a section's title and context with the values gathered recursively
 * from its data.
 */
import type { ListedRead } from "../../../../contracts/saved-reads";
import { isRecord } from "../../../../lib/parse";
import { CAPTIONS } from "./captions";
import { contextWords } from "./markup";

/**
 * Items of a list keep the key of the list, so the cells of a table row count as "cells", a key
 * let through without a caption.
 */
function searchable(data: unknown, key: string): string[] {
  if (Array.isArray(data)) return data.flatMap((item) => searchable(item, key));
  if (isRecord(data)) return Object.entries(data).flatMap(([innerKey, value]) => searchable(value, innerKey));
  const isShown = CAPTIONS.has(key) || key === "cells";
  return isShown && (typeof data === "string" || typeof data === "number") ? [String(data)] : [];
}

/** The stored values, not the words that stand for them, except those on the section's button. */
export function searchText({ title, context, data }: ListedRead): string {
  // The context goes in both raw and in words, so "c1" and the city's title each find the section.
  return [title, context, contextWords(context), ...searchable(data, "")].join("\n").toLocaleLowerCase("ru");
}

export function searchStatus(query: string, found: number): string {
  if (!query) return `Сохранённых разделов: ${found}`;
  if (found) return `Найдено разделов: ${found}`;
  return "Совпадений в сохранённых разделах нет. Очистите поиск или откройте нужный раздел с интернетом.";
}
