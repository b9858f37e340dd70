/**
 * What stands above a read's data, or in its place: the skeleton, the error with its retry, the saved copy's time. And under
 * a list that comes in pages, the way to the next one.
 */

import type { Html } from "../../contracts/html";
import { closest } from "../dom/dom";
import { html } from "../dom/html";
import { icon } from "../dom/icon";
import { type Marks, marksHtml } from "../dom/marks";
import { paint } from "../dom/paint";
import { cityWallClock } from "../domain/dates";
import { onServerClock } from "../net/server-clock";
import { errorStateHtml, skeletonHtml } from "./placeholders";
import "./read-notice.css";

/** Asked for by a person, by the live refresh, or for a further page. */
export type ReadMode = "load" | "quiet" | "more";

export interface ReadStatus {
  hasData: boolean;
  /** The request that is under way. */
  loading: ReadMode | undefined;
  /**
   * Somebody waits for what is loading, and is told so. Who comes back to kept data is told only when it takes long: words
   * that come and go within a moment say nothing.
   */
  isWaitedFor: boolean;
  /** The last read failed; data that is still shown is from before it. The status is 0 when no response came. */
  failure: { message: string; status: number; mode: ReadMode } | undefined;
  /** Why the next page did not come. Until somebody asks for it again: a quiet read has nothing to say of it. */
  pageFailure: string | undefined;
  /** The network is away and the data is what the device held at that time: it is for display only. */
  savedAt: number | undefined;
}

type Notice = Omit<ReadStatus, "isWaitedFor" | "pageFailure">;

interface NoticeOptions {
  title: string;
  lines: number | undefined;
  retry(): unknown;
}

/** Stands above figures that are the device's copy. Nothing above the server's own. */
export function savedHtml(savedAt: number | undefined): Html | undefined {
  if (savedAt === undefined) return undefined;
  const time = new Date(savedAt).toLocaleString("ru-RU", { dateStyle: "short", timeStyle: "short" });
  return html`<p class="read-notice" role="status">
    ${icon("cloud-off")}<span><span>Сохранённые данные</span>${savedAt > 0 && html` <time>${time}</time>`}</span>
  </p>`;
}

function noticeHtml({ hasData, loading, failure, savedAt }: Notice, { title, lines }: NoticeOptions) {
  const detail = failure?.message === title ? undefined : failure?.message;
  if (!hasData && failure) return errorStateHtml(title, { detail });
  if (!hasData) return loading && skeletonHtml(lines);
  if (!failure || failure.mode === "quiet") return savedHtml(savedAt);
  return html`<p class="read-notice is-error" role="alert">
    ${icon("cloud-off")}<span><b>${title}</b> ${detail && html`<span>${detail}</span>`}</span>
    <button class="btn btn-sm" type="button" data-error-retry>${icon("refresh-cw")}Повторить</button>
  </p>`;
}

export function showReadNotice(element: Element | null | undefined, status: Notice, options: NoticeOptions): void {
  if (!(element instanceof HTMLElement)) return;
  const content = noticeHtml(status, options);
  paint(element, content ?? html``);
  element.toggleAttribute("hidden", !content);
  element.onclick = (event) => void (closest(event, "[data-error-retry]") && options.retry());
}

/** Says at the button what went wrong there: nobody sees the top of a long list from its end. */
export function moreHtml({ loading, pageFailure }: Pick<ReadStatus, "loading" | "pageFailure">, marks: Marks): Html {
  const isBusy = loading === "more";
  return html`${pageFailure && html`<span class="note tone-bad" role="alert">${pageFailure}</span>`}
    <button class="btn btn-sm" type="button"${marksHtml({ "aria-busy": isBusy && "true", ...marks })}>${isBusy ? "Загружаем…" : "Показать ещё"}</button>`;
}

/** For a screen's status line, when `at` is its last confirmed read. In the city's time: the operator may sit in another zone. */
export function freshnessText(
  { loading, isWaitedFor, failure, savedAt, hasData }: ReadStatus,
  at: number,
  timezone: string,
): string {
  // A quiet refresh stays quiet: on a busy evening the words would change with every check.
  if (isWaitedFor || (loading && !hasData)) return "Обновляем…";
  if (failure) return hasData ? "Не обновлено" : "";
  if (savedAt !== undefined || !at) return "";
  return `Обновлено ${cityWallClock(timezone, new Date(onServerClock(at))).time}`;
}
