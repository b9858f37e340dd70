// The one toast that ends an upload. A toast replaces the one before it, so whatever was left out is said in it.
import type { ToastKind } from "../../../contracts/globals/shell";
import type { ExpenseFileUploadResult } from "./upload";

type Summary = readonly [text: string, kind: ToastKind];

export function boardSummary({ uploaded, queued, failed }: ExpenseFileUploadResult): Summary {
  const [attached, waiting] = [uploaded.length, queued.length];
  // The order sets the tone: a failure outweighs waiting files, and these outweigh attached ones.
  if (failed.length) {
    const text = `Не удалось отправить файлов: ${failed.length}. Прикреплено: ${attached}, ждут сеть: ${waiting}. Повтори загрузку неотправленных файлов.`;
    return [text, "error"];
  }
  if (waiting) return [waiting === 1 ? "Чек сохранён и ждёт сеть" : `Чеки ждут сеть: ${waiting}`, "warn"];
  return [attached === 1 ? "Файл прикреплён" : `Файлы прикреплены: ${attached}`, "success"];
}

/**
 * Says nothing of failures; `withProblems` adds them. With nothing attached or queued the text is
 * empty.
 */
export function classicSummary({ uploaded, queued }: ExpenseFileUploadResult): Summary {
  if (queued.length) return [`Квитанции: ${uploaded.length} прикреплено · ${queued.length} ожидают отправки`, "warn"];
  return [uploaded.length ? `Квитанции: ${uploaded.length} прикреплено` : "", "success"];
}

/**
 * Empty pieces are dropped, so no separator is left hanging. One attached and one refused file
 * give "Квитанции: 1 прикреплено · …" as an error, since a single problem overrides the summary's
 * own kind.
 */
export function withProblems([text, kind]: Summary, problems: readonly string[]): Summary {
  return [[text, ...problems].filter(Boolean).join(" · "), problems.length ? "error" : kind];
}
