/*
 * Builds the markup of the two study screens: a module with its lesson and test rows, and a single
 * lesson with media, text and footer. Data arrives already loaded and goes one way, from the rows
 * through small row builders into one block of HTML. No listener is attached here: a button names
 * its action and its argument in data-acad-* attributes. The lesson screen also reads the learner
 * state, which tells its place in the module and where the back button leads.
 */
import type {
  AcademyLesson,
  AcademyLessonRow,
  AcademyModuleRead,
  AcademySocial,
  AcademyTestRow,
} from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { lessonTextHtml } from "../../../lib/screen/lesson-text";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { pluralize } from "../../../lib/text";
import { moduleKind } from "../frame/kinds";
import type { LearnerState } from "../frame/state";
import { academyMediaOfflineHtml } from "./copies";
import { academyExternalMediaHtml, academyMediaHtml, isWithoutMedia } from "./media";

const CHARACTERS_A_MINUTE = 900;

export function backHtml(target: "map" | "module" | "knowledge", label: string): Html {
  return html`<div class="acad-back">${buttonHtml({ label, icon: "arrow-left", kind: "quiet", marks: { "data-acad-back": target } })}</div>`;
}

/**
 * The function is handed straight to `lessons.map`, so `place` is the zero-based index and the
 * first unread, open lesson shows 1. A read lesson shows the check even if it is locked too. A
 * locked row stays clickable and keeps its lesson id; `data-acad-locked` tells the two cases
 * apart.
 */
function lessonRowHtml({ id, title, read, locked }: AcademyLessonRow, place: number): Html {
  const mark = read ? icon("check") : locked ? icon("lock") : place + 1;
  const state = classes("acad-lrow", read && "is-read", locked && "is-locked");
  return html`<button class="${state}" type="button" data-key="${id}" data-acad-lesson="${id}"${locked && html` data-acad-locked`}>
    <span class="acad-mark">${mark}</span><span>${typed(title)}</span>${icon("chevron-right")}
  </button>`;
}

function testRowHtml({ id, title, passed, locked, bestPercent, passPercent }: AcademyTestRow): Html {
  const mark = { "data-acad-test": id };
  // The order of the cases matters: a passed test keeps its result and its retake button even when
  // it is locked. In the open case a best result of 0 counts as no result yet, so the pass mark is
  // shown instead.
  const look = passed
    ? {
        sign: "circle-check",
        chip: chipHtml(`сдан · ${bestPercent}%`, "good"),
        button: buttonHtml({ label: "Пересдать", marks: mark }),
      }
    : locked
      ? {
          sign: "lock",
          chip: chipHtml("откроется после уроков"),
          // Not disabled: it says what is missing.
          button: buttonHtml({ label: "Закрыт", marks: { ...mark, "data-acad-locked": true } }),
        }
      : {
          sign: "clipboard-check",
          chip: bestPercent > 0 ? chipHtml(`лучший ${bestPercent}%`, "warn") : chipHtml(`проходной ${passPercent}%`),
          button: buttonHtml({ label: "Пройти", kind: "main", marks: mark }),
        };
  return html`<div class="${classes("acad-trow", locked && !passed && "is-locked")}" data-key="${id}">
    ${icon(look.sign, passed ? "tone-good" : "")}<p><b>${typed(title)}</b>${look.chip}</p>${look.button}
  </div>`;
}

/**
 * The negated comparisons also catch a count that is missing or not a number. With 3 started and 2
 * completed the line has both parts; with 3 and 0 it ends after the first.
 */
function socialText({ started, completed }: NonNullable<AcademySocial["module"]>): string | undefined {
  if (!(started > 0) && !(completed > 0)) return undefined;
  const begun = `${started} ${pluralize(started, "человек начал", "человека начали", "человек начали")}`;
  return completed > 0 ? `${begun} · ${completed} прошли до конца` : begun;
}

export function academyModuleHtml(
  { module, lessons, tests }: AcademyModuleRead,
  social?: AcademySocial["module"],
): Html {
  const { label, icon: sign } = moduleKind(module.kind);
  // An empty list leaves `false` here, and `filter(Boolean)` takes it out. Five lessons, two of
  // them read, and no tests give just "2/5 уроков".
  const counts = [
    lessons.length > 0 && `${lessons.filter(({ read }) => read).length}/${lessons.length} уроков`,
    tests.length > 0 && `${tests.filter(({ passed }) => passed).length}/${tests.length} тестов`,
  ].filter(Boolean);
  const others = social && socialText(social);
  // Without lessons their section is left out, while the section of tests stays and says that
  // there are none.
  return html`${backHtml("map", "К пути")}
    <header class="acad-title">
      <span class="caption">${icon(sign)}${label}</span>
      <h2 data-i18n-skip>${module.title}</h2>
      ${counts.length > 0 && html`<p>${dotted(counts.join(" · "))}</p>`}
      ${others && html`<p class="caption">${dotted(others)}</p>`}
    </header>
    ${lessons.length > 0 && html`<section class="stack"><h3 class="portal-caption">Уроки</h3><div class="panel list acad-rows">${lessons.map(lessonRowHtml)}</div></section>`}
    <section class="stack"><h3 class="portal-caption">Тесты и экзамены</h3>${
      tests.length
        ? html`<div class="panel list">${tests.map(testRowHtml)}</div>`
        : html`<p class="card">Тестов в этом модуле нет</p>`
    }</section>`;
}

/** Where the lesson stands in its module. Nothing until that has been read. */
function placeOf({ moduleData }: Pick<LearnerState, "moduleData">, lessonId: string) {
  const rows = moduleData?.lessons ?? [];
  // The result is -1 both before the module has arrived and when the loaded module does not hold
  // this lesson. For index 1 of 4 rows the answer is number 2, count 4 and the row at index 2 as
  // `next`; after the last row `next` is undefined.
  const place = rows.findIndex(({ id }) => id === lessonId);
  return place < 0 ? undefined : { row: rows[place], number: place + 1, count: rows.length, next: rows[place + 1] };
}

export function readingMinutes(text: string): number {
  // Text of 2250 characters gives 2.5 and rounds to 3 minutes. The lower bound keeps a short or
  // empty text at 1 instead of 0.
  return Math.max(1, Math.round(text.length / CHARACTERS_A_MINUTE));
}

function backTo({ tab, moduleId }: LearnerState): "knowledge" | "module" | "map" {
  // The knowledge tab goes first, because a module id may be set in the state at the same time.
  if (tab === "knowledge") return "knowledge";
  return moduleId ? "module" : "map";
}

function mediaHtml(lesson: AcademyLesson, savedAt: number | undefined): Html {
  // Either the links or the media themselves are drawn, not both; the offline block follows in
  // both cases.
  const own = isWithoutMedia(lesson, savedAt)
    ? html`<p class="caption">Текст урока сохранён полностью. Медиа доступны отдельно ниже.</p>${academyExternalMediaHtml(lesson)}`
    : academyMediaHtml(lesson.media ?? []);
  return html`${own}${academyMediaOfflineHtml(lesson)}`;
}

/** `gained` is the line under the button, where nothing pops up. */
export function academyLessonHtml(lesson: AcademyLesson, state: LearnerState, savedAt?: number, gained = ""): Html {
  const { id, title, body } = lesson;
  const place = placeOf(state, id);
  // Either source is enough: the lesson's own flag, or its row in the loaded module.
  const isRead = lesson.read || place?.row?.read;
  const meta = [place && `Урок ${place.number} из ${place.count}`, `~${readingMinutes(body)} мин чтения`].filter(
    Boolean,
  );
  // The finished button is disabled and has no `data-acad-read`, so it cannot send the lesson a
  // second time.
  const button = isRead
    ? html`<button class="btn btn-lg btn-block is-read" type="button" disabled data-key="read">${icon("check")}Пройдено</button>`
    : html`<button class="btn btn-main btn-lg btn-block" type="button" data-key="read" data-acad-read="${id}">Пройдено (+5 XP)</button>`;
  // The next lesson is offered before this one is read as well; `is-waiting` merely changes the
  // look.
  const next = place?.next;
  return html`<article class="acad-lesson stack">
    ${backHtml(backTo(state), "Назад")}
    <header class="acad-title"><h2${title && html` data-i18n-skip`}>${title || "Урок"}</h2><p>${dotted(meta.join(" · "))}</p></header>
    ${mediaHtml(lesson, savedAt)}
    ${body.trim() ? html`<div class="acad-text">${lessonTextHtml(body)}</div>` : html`<p class="acad-text">Текст урока скоро появится.</p>`}
    <footer class="stack" data-acad-foot>
      ${button}
      ${gained && html`<p class="acad-gained" role="status">${dotted(gained)}</p>`}
      ${next && html`<button class="${classes("acad-next", !isRead && "is-waiting")}" type="button" data-acad-lesson="${next.id}"><span><small>Дальше</small><b>${typed(next.title)}</b></span>${icon("chevron-right")}</button>`}
    </footer>
  </article>`;
}
