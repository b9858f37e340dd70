import type { AcademyLesson } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { dottedDate } from "../../../lib/domain/dates";
import { lessonTextHtml } from "../../../lib/screen/lesson-text";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { academyMediaOfflineHtml } from "../lessons/copies";
import { academyExternalMediaHtml, isWithoutMedia } from "../lessons/media";
import type { Answers } from "../tests/draft";
import { questionHtml, stepperHtml } from "../tests/markup";
import { isQueueable } from "../tests/queue";
import type { SavedMaterial } from "./saved";

export function frameHtml(materials: readonly SavedMaterial[]): Html {
  return html`<p class="caption">Читайте сохранённые уроки и отвечайте на вопросы. Здесь нет проверки, оценки и начисления XP.</p>
    <label class="field"><span class="field-label">Сохранённый материал</span>
      <select class="input" data-study-pick data-i18n-skip${!materials.length && html` disabled`}>${materials.map(
        ({ title }, place) => html`<option value="${place}">${title}</option>`,
      )}</select>
    </label>
    <div class="stack" data-study-content></div>
    <div>${buttonHtml({ label: "Открыть с интернетом", icon: "refresh-cw", kind: "quiet", marks: { "data-study-online": true } })}</div>`;
}

function lessonHtml(lesson: AcademyLesson, savedAt: number): Html {
  const { title, body, mediaOffline, mediaExternalOffline } = lesson;
  return html`<article class="acad-lesson stack">
    <header class="acad-title"><h2 data-i18n-skip>${title}</h2></header>
    <div class="acad-text">${body?.trim() ? lessonTextHtml(body) : html`<p>Текст урока не сохранён.</p>`}</div>
    ${isWithoutMedia(lesson, savedAt) && html`<p class="caption">Фото и видео доступны с интернетом.</p>`}
    ${academyExternalMediaHtml(lesson)}
    ${
      (mediaOffline || mediaExternalOffline) &&
      html`<p class="caption">Заранее сохранённые файлы можно открыть ниже. Внешний файл требует прямой ссылки, контрольной суммы автора и разрешённого CORS; плееры доступны с интернетом.</p>`
    }
    ${academyMediaOfflineHtml(lesson)}
  </article>`;
}

function certificateHtml({ certificate, eligible }: SavedMaterial["data"]): Html {
  if (!certificate || eligible !== true) {
    return html`<p class="card">В сохранённых данных нет выданного сертификата для этого курса.</p>`;
  }
  return html`<div class="card stack">
    <h2 class="title">🏅 ${typed(certificate.title || certificate.scope)}</h2>
    <p>${`Выдан: ${dottedDate(certificate.issued_at)}`}</p>
    <p class="caption">Сертификат, ранее выданный сервером.</p>
  </div>`;
}

export function materialHtml({ path, data, savedAt, title }: SavedMaterial): Html {
  if (data.lesson) return lessonHtml(data.lesson, savedAt);
  if (path.startsWith("/api/academy/certificate")) return certificateHtml(data);
  const lists: (readonly { title: string }[] | undefined)[] = [data.modules, data.lessons, data.tests];
  const rows = lists.flatMap((list) => list ?? []);
  return html`<h2 class="title">${data.module?.title ? typed(data.module.title) : title}</h2>
    ${rows.length > 0 && html`<ul class="panel list acad-saved-rows">${rows.map((row) => html`<li>${row.title ? typed(row.title) : "Материал"}</li>`)}</ul>`}
    <p class="caption">Выберите сохранённый урок или тест в списке. Новые материалы загрузятся с интернетом.</p>`;
}

interface StudiedTest {
  read: Parameters<typeof isQueueable>[0];
  answers: Answers;
  step: number;
  /** Its answers wait for the server. */
  isWaiting: boolean;
  isBusy: boolean;
  /** What became of the last press, beside the buttons. */
  message?: string;
}

export function testHtml({ read, answers, step, isWaiting, isBusy, message }: StudiedTest): Html {
  const { test, questions } = read;
  const question = questions[step];
  const heading = html`<header class="acad-title"><h2 data-i18n-skip>${test.title}</h2></header>`;
  if (!question) {
    return html`${heading}<p class="card">Вопросы ещё не сохранены. Откройте тест с интернетом.</p>`;
  }
  const isLast = step === questions.length - 1;
  const mayQueue = isQueueable(read);
  const previous = { "data-key": "prev", "data-acad-step": "prev", disabled: step === 0 };
  const next = { "data-key": "next", "data-acad-step": "next", disabled: isLast };
  const keep = { "data-key": "keep", "data-study-keep": true, disabled: isBusy };
  const send = {
    "data-key": "send",
    "data-study-send": true,
    "data-requires-write": true,
    disabled: isBusy || isWaiting,
  };
  return html`${heading}${stepperHtml({ read, answers, step })}${questionHtml(question, answers)}
    <footer class="acad-test-foot">${buttonHtml({ label: "Назад", marks: previous })}${buttonHtml({ label: "Дальше", kind: isLast ? undefined : "main", marks: next })}</footer>
    ${message && html`<p class="card acad-said" role="status">${message}</p>`}
    ${mayQueue && buttonHtml({ label: "Отправить на проверку и запросить сертификат", kind: isLast ? "main" : undefined, marks: send })}
    ${buttonHtml({ label: "Сохранить ответы", kind: isLast && !mayQueue ? "main" : undefined, marks: keep })}`;
}
