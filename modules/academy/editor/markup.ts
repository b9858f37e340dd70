/*
 * Turns the catalogue into the editor's views: the list of modules, one module with its lessons
 * and tests, the questions of one test, and notices for what was not accepted. The functions keep
 * no state and attach no listeners; each view is made anew from the catalogue it is given. What a
 * press means is carried in data attributes holding a kind, an id or a key, so renaming one here
 * also means changing the code that looks for it. Titles from the catalogue or a proposal go in as
 * text and not as markup.
 */
import type {
  AcademyCatalogue,
  CatalogueLesson,
  CatalogueModule,
  CatalogueQuestion,
  CatalogueTest,
} from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, noticeHtml } from "../../../lib/screen/look/panels";
import { moduleKind } from "../frame/kinds";
import type { ContentKind } from "./forms";
import { type Proposal, titleOf } from "./proposals";

/**
 * The attribute's name carries the kind and its value the record, as in data-acadm-lesson="12".
 * The same attribute with an empty value, as add writes it, asks for a new record.
 */
const edit = (kind: ContentKind, id: string) =>
  iconButtonHtml({ label: "Изменить", icon: "pencil", kind: "quiet", marks: { [`data-acadm-${kind}`]: id } });
/**
 * Deleting has one attribute for all kinds, with the kind as its value and the id beside it. It
 * must not carry the attribute that edit uses, or one press could mean both.
 */
const remove = (kind: ContentKind, id: string) =>
  iconButtonHtml({
    label: "Удалить",
    icon: "trash-2",
    kind: "quiet",
    marks: { "data-acadm-delete": kind, "data-requires-write": true, "data-id": id },
  });

/**
 * The parent tells the new record where it will stand. A module stands in nothing, so its parent
 * stays empty.
 */
const add = (kind: ContentKind, label: string, parent = "") =>
  buttonHtml({ label, icon: "plus", marks: { [`data-acadm-${kind}`]: "", "data-parent": parent } });

/**
 * The optional part goes before the two common buttons; a test row puts its way to the questions
 * there.
 */
const actionsHtml = (kind: ContentKind, id: string, before?: Html) =>
  html`<span class="acad-adm-actions">${before}${edit(kind, id)}${remove(kind, id)}</span>`;

export function toolbarHtml(): Html {
  return html`<div class="toolbar">
    ${add("module", "Модуль")}
    ${buttonHtml({ label: "Импорт из бота", icon: "download", marks: { "data-acadm-import": true } })}
    ${buttonHtml({ label: "Команда", icon: "users", marks: { "data-acadm-team": true } })}
    ${buttonHtml({ label: "Обновить", icon: "refresh-cw", kind: "quiet", marks: { "data-acadm-refresh": true } })}
  </div>`;
}

/**
 * In a module row lessons and tests are numbers to be shown, unlike the catalogue's lists of the
 * same names.
 */
function moduleRowHtml({ id, code, title, kind, rank, lessons, tests }: CatalogueModule): Html {
  const { label, icon: name } = moduleKind(kind);
  return boardRowHtml({
    key: id,
    lead: icon(name),
    title: typed(title),
    note: html`<span>${lessons} ур.</span> · <span>${tests} тест.</span> · <span data-i18n-skip>code:${code}</span>`,
    cells: [
      html`${chipHtml(label)}${rank ? html` ${chipHtml(`Ступень ${rank}`, "info")}` : ""}`,
      actionsHtml("module", id),
    ],
    opens: { "data-acadm-open": id },
  });
}

/**
 * The toolbar is drawn for an empty catalogue too, since importing and creating are the ways out
 * of it.
 */
export function modulesHtml({ modules }: AcademyCatalogue): Html {
  const rows = modules.length
    ? modules.map(moduleRowHtml)
    : emptyHtml({ icon: "graduation-cap", title: "Модулей пока нет. Импортируй из бота или создай вручную." });
  return html`${toolbarHtml()}${boardHtml({ label: "Модули", columns: "17rem 5.5rem", rows })}`;
}

const headHtml = (title: string, action: Html) =>
  html`<header class="toolbar acad-adm-head"><h3 class="title">${title}</h3><span class="push">${action}</span></header>`;

function lessonRowHtml({ id, ord, title }: CatalogueLesson): Html {
  return boardRowHtml({ key: id, lead: ord, title: typed(title), cells: [actionsHtml("lesson", id)] });
}

function testRowHtml({ id, title, code, pointsAward, passPercent }: CatalogueTest): Html {
  // Opens the questions of this test, apart from the pencil, which opens the test's own form.
  const marks = { "data-acadm-questions": id };
  return boardRowHtml({
    key: id,
    title: typed(title),
    note: html`<span data-i18n-skip>code:${code} · +${pointsAward} XP · ${passPercent}%</span>`,
    cells: [actionsHtml("test", id, buttonHtml({ label: "Вопросы", isSmall: true, marks }))],
  });
}

/**
 * Depends on no record, so one piece of markup serves both outcomes of moduleHtml.
 */
const backHtml = buttonHtml({
  label: "К модулям",
  icon: "arrow-left",
  kind: "quiet",
  marks: { "data-acadm-back": true },
});

export function moduleHtml({ modules, lessons, tests }: AcademyCatalogue, moduleId: string): Html {
  const module = modules.find(({ id }) => id === moduleId);
  // The open module can vanish when a newer catalogue arrives, for example after a deletion. The
  // way back stays, so that the view is no dead end.
  if (!module) {
    return html`<div>${backHtml}</div>${emptyHtml({ icon: "folder-x", title: "Этого модуля больше нет в каталоге" })}`;
  }
  // The catalogue holds the lessons and tests of all modules in flat lists. The filter keeps their
  // order, so rows appear as the catalogue gives them.
  const ownLessons = lessons.filter((lesson) => lesson.moduleId === moduleId);
  const ownTests = tests.filter((test) => test.moduleId === moduleId);
  return html`<div class="toolbar">${backHtml}${chipHtml(moduleKind(module.kind).label)}<h3 class="title" data-i18n-skip>${module.title}</h3></div>
    <section class="stack">${headHtml("Уроки", add("lesson", "Урок", moduleId))}
      ${boardHtml({ label: "Уроки", columns: "5.5rem", rows: ownLessons.length ? ownLessons.map(lessonRowHtml) : html`<p class="card muted">Уроков нет</p>` })}</section>
    <section class="stack">${headHtml("Тесты", add("test", "Тест", moduleId))}
      ${boardHtml({ label: "Тесты", columns: "11rem", rows: ownTests.length ? ownTests.map(testRowHtml) : html`<p class="card muted">Тестов нет</p>` })}</section>`;
}

/**
 * The number shown is the place in this test's list, counted from 1, and not the stored order: the
 * first row is "1." even if its order is 7. Every type but "multi" is shown as having one answer.
 */
function questionRowHtml({ id, text, qtype, options }: CatalogueQuestion, index: number): Html {
  return boardRowHtml({
    key: id,
    lead: `${index + 1}.`,
    title: typed(text),
    note: html`<span>${qtype === "multi" ? "неск." : "один"}</span> · <span>${options.length} вар.</span>`,
    cells: [actionsHtml("question", id)],
  });
}

export function questionsHtml({ tests, questions }: AcademyCatalogue, testId: string): Html {
  const test = tests.find(({ id }) => id === testId);
  // A test that is no longer in the catalogue leaves this part empty, with no message of its own.
  if (!test) return html``;
  const own = questions.filter((question) => question.testId === testId);
  const rows = own.length ? own.map(questionRowHtml) : html`<p class="card muted">Вопросов нет</p>`;
  const title = `Вопросы теста «${test.title}»`;
  return html`${headHtml(title, add("question", "Вопрос", testId))}${boardHtml({ label: title, columns: "5.5rem", rows })}`;
}

/** What was typed and not accepted, as long as no form holds it. */
export function proposalsHtml(proposals: readonly Proposal[]): Html {
  // Both buttons carry the proposal's key rather than a record's id, because a refused new record
  // has none.
  return html`${proposals.map(({ key, values, message }) =>
    noticeHtml({
      text: html`<b>Не сохранено</b>: ${typed(`«${titleOf(values)}»`)} <span class="note">${message}</span>`,
      icon: "triangle-alert",
      tone: "warn",
      actions: html`<span class="actions">
        ${buttonHtml({ label: "Открыть", isSmall: true, marks: { "data-acadm-proposal": key } })}
        ${buttonHtml({ label: "Убрать", isSmall: true, kind: "quiet", marks: { "data-acadm-drop": key } })}
      </span>`,
    }),
  )}`;
}
