/** The queue's sections and the load of each person, as rows of the board. */
import type { Html } from "../../../contracts/html";
import type { TaskRecord } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { boardRowHtml, groupHeadHtml, quickActionsHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { avatarHtml } from "../../../lib/screen/look/person";
import type { Selection } from "../../../lib/screen/look/selection";
import { pluralize } from "../../../lib/text";
import { statusChipHtml } from "../core/look";
import { isClosed, needsAttention, todayIso } from "../core/rules";
import type { Workspace } from "./context";
import { ACTIONS, actionMarks, assigneeHtml, closedOf, dueHtml, menuHtml, nextStepOf, progressOf } from "./pieces";
import { countsOf, loadsOf, type PersonLoad, priorityOf, type Row, type Section } from "./queue";

/**
 * An ordinary row still gets the span, empty, so the element stands in the tick cell whatever the
 * priority. For a group, priorityOf answers with the highest one among its members.
 */
function priorityHtml(row: Row): Html {
  const priority = priorityOf(row);
  if (priority === "normal") return html`<span class="task-priority"></span>`;
  const [name, label, tone] =
    priority === "urgent" ? ["chevrons-up", "Срочная", "tone-bad"] : ["chevron-up", "Важная", "tone-warn"];
  return html`<span class="task-priority ${tone}" role="img" aria-label="${label}" title="${label}">${icon(name)}</span>`;
}

/**
 * A recurring task may also carry an auto_key; the recurring mark is tested first and wins, so two
 * icons cannot appear together. With neither field there is no mark.
 */
function originHtml({ recurring_id, auto_key }: TaskRecord): Html | undefined {
  if (recurring_id) return html`<span title="Регулярная задача">${icon("repeat-2")}</span>`;
  return auto_key ? html`<span title="Создана автоматически">${icon("settings-2")}</span>` : undefined;
}

/**
 * Gives nothing to whoever may not manage. Otherwise the menu is drawn in any state, while the
 * buttons beside it depend on the task being open or its row being held.
 */
function quickHtml(workspace: Workspace, task: TaskRecord, isGone?: boolean): Html | undefined {
  if (!workspace.mayManage()) return undefined;
  // `return` and `delete` are reserved words, so they need other local names here.
  const { done, return: giveBack, due, reassign, cancel, delete: remove } = ACTIONS;
  // A closed task keeps the pair it had in review. When a task is accepted and its row is held in
  // place, the same two buttons stay under the pointer, disabled, instead of changing into others.
  const inSight = task.status === "review" || isClosed(task) ? [done, giveBack] : [nextStepOf(task), due];
  // Once a task is closed, handing it over or cancelling it has no place, so deletion is the one
  // entry left.
  const menu = {
    label: "Действия с задачей",
    icon: "ellipsis",
    isSmall: true,
    actions: isClosed(task) ? [remove] : [reassign, cancel, remove],
  };
  // A closed task whose row is not gone shows just the menu. With isGone the buttons are drawn
  // too, and `disabled` is set after the spread of actionMarks so that it holds whatever those
  // marks say.
  return html`<span class="task-quick" role="group" aria-label="Быстрые действия">${
    // The second half of a double click must not fall through to the row.
    (!isClosed(task) || isGone) &&
    inSight.map((action) => {
      const marks = { ...actionMarks(workspace, task, action), disabled: isClosed(task) };
      return iconButtonHtml({ ...action, isSmall: true, marks });
    })
  }${menuHtml(workspace, task, menu)}</span>`;
}

/**
 * Draws a row that holds a single task, so the first record is enough. The row's key is the task's
 * id as text, which is what the selection in the view is compared with.
 */
function taskRowHtml(workspace: Workspace, row: Row, selection: Selection): Html {
  const [task] = row.tasks;
  const { title, checklist_total: total, checklist_done: done } = task;
  // Bulk selection is for managers and open tasks. Other rows get an empty span of the same class,
  // which keeps the place of the box.
  const mayTick = workspace.mayManage() && !isClosed(task);
  // The checklist figure is left out when the total is zero, so "0/0" does not appear. The row
  // counts as local while at least one write for the task is in the "waiting" state; writes in
  // other states do not mark it.
  return boardRowHtml({
    key: row.key,
    tick: [
      priorityHtml(row),
      mayTick ? selection.tickHtml(row.key, `Выбрать задачу «${title}»`) : html`<span class="tick"></span>`,
    ],
    title: html`${originHtml(task)}${typed(title)}`,
    name: [typed(title), assigneeHtml(task), workspace.cityTitle(task.city), dueHtml(task)],
    note: html`${assigneeHtml(task)} · ${typed(workspace.cityTitle(task.city))}`,
    cells: [
      total > 0 && html`<span class="task-progress" title="Чек-лист">${icon("list-checks")}${done}/${total}</span>`,
      quickActionsHtml(statusChipHtml(task), quickHtml(workspace, task, row.isGone)),
      dueHtml(task),
    ],
    opens: { "data-tbx-select": row.key },
    isOpen: workspace.view.selected === row.key,
    isGone: row.isGone,
    isLocal: workspace.tasks.waitingOf(task.id).some(({ state }) => state === "waiting"),
  });
}

/**
 * Shows one figure, the first that applies: members in review, then those that need attention,
 * then the rest still open. With 5 members, 2 closed and none in the first two kinds, the pill
 * says 3.
 */
function groupPillHtml({ tasks }: Row): Html {
  const review = tasks.filter(({ status }) => status === "review").length;
  const overdue = tasks.filter(needsAttention).length;
  if (review) return chipHtml(`${review} на проверке`, "info");
  return overdue ? chipHtml(`${overdue} просрочено`, "bad") : chipHtml(`${tasks.length - closedOf(tasks)} в работе`);
}

/**
 * A group speaks through its first member: the title and the due date are taken from tasks[0]. The
 * tick is an empty span, since a group cannot be picked for bulk work.
 */
function groupRowHtml(workspace: Workspace, row: Row): Html {
  const { key, tasks, isGone } = row;
  const { selected } = workspace.view;
  // Members without a name drop out here, so this list can be shorter than the tasks, and the "и
  // ещё" figure counts names, not members.
  const names = tasks.flatMap(({ assignee }) => assignee?.name || []);
  // These come from progressOf and may exceed the number of records in the row, because finished
  // members can be absent from it.
  const [total, done] = progressOf(workspace, tasks);
  // Five names give the first three and "и ещё 2"; exactly three give no remainder. The row is
  // open for its own key and also when one of its members is selected by id.
  return boardRowHtml({
    key,
    tick: [priorityHtml(row), html`<span class="tick"></span>`],
    title: html`${icon("users")}${typed(tasks[0].title)}`,
    note: html`${typed(names.slice(0, 3).join(", "))}${names.length > 3 && html` <span>и ещё ${names.length - 3}</span>`}`,
    cells: [
      html`<span class="task-progress">${done}/${total}${meterHtml({ value: done, of: total, tone: "good", size: "thin" })}</span>`,
      groupPillHtml(row),
      dueHtml(tasks[0]),
    ],
    opens: { "data-tbx-select": key },
    isOpen: selected === key || tasks.some(({ id }) => String(id) === selected),
    isGone,
  });
}

/** Where only the filter hides tasks, it is named: its neighbour «Все» counts them. */
function nothingHtml({ view: { filter, city, q }, scoped }: Workspace): Html {
  // Nothing in scope with neither a city nor a search text means there are no tasks at all. A
  // search of spaces alone counts as no search.
  if (!scoped()?.length && !city && !q.trim())
    return emptyHtml({
      icon: "list-checks",
      title: "Задач пока нет",
      text: "Первая появится здесь, как только её поставят.",
    });
  // Past the first check, an empty scope can only come from the city or the search, so the advice
  // is to change those.
  if (filter === "all" || !scoped()?.length) {
    return emptyHtml({ icon: "search-x", title: "Задач не найдено", text: "Сбрось фильтр или измени поиск." });
  }
  // From here the scope does hold tasks and the filter is not "all", so the button leads to a list
  // with something in it.
  return emptyHtml({
    icon: "list-checks",
    title: filter === "my_day" ? "В «Моём дне» задач нет" : "Внимания ни одна задача не требует",
    text: "Остальные — в фильтре «Все».",
    action: buttonHtml({ label: "Показать все", marks: { "data-tbx-queue": "all" } }),
  });
}

export function sectionsHtml(workspace: Workspace, sections: readonly Section[], selection: Selection): Html {
  if (!sections.length) return nothingHtml(workspace);
  // The heading counts rows, not tasks, so a group adds one. Rows that are gone are still drawn
  // but left out of the number: three rows with one gone read as 2.
  return html`${sections.map(({ code, title, icon: name, tone, rows }) => [
    groupHeadHtml({ key: code, name: title, note: rows.filter(({ isGone }) => !isGone).length, icon: name, tone }),
    rows.map((row) => (row.isGroup ? groupRowHtml(workspace, row) : taskRowHtml(workspace, row, selection))),
  ])}`;
}

/**
 * The city comes from the person's first task, which is there because a PersonLoad holds at least
 * one.
 */
function loadRowHtml({ view, cityTitle }: Workspace, { key, person, tasks, counts }: PersonLoad): Html {
  const name = person?.name || "Не назначен";
  // The tone is used just for a count above zero, so a zero is not coloured as a problem.
  const figure = (count: number, label: string, tone = "") =>
    html`<span class="amount ${count > 0 && tone}"><span class="task-load-label">${label}</span>${count}</span>`;
  // Only a name from the data goes through `typed`; the fixed wording for nobody is passed as it
  // is.
  return boardRowHtml({
    key,
    lead: avatarHtml({ name }),
    title: person?.name ? typed(name) : name,
    note: typed(cityTitle(tasks[0].city)),
    cells: [
      figure(counts.active, "Активные"),
      figure(counts.overdue, "Просрочено", "tone-bad"),
      figure(counts.review, "Проверка", "tone-info"),
    ],
    opens: { "data-tbx-select": key },
    isOpen: view.selected === key,
  });
}

export function teamHtml(workspace: Workspace): Html {
  // Counts what is queued, not the whole scope. Tasks without an assignee form a row of their own,
  // and they add one to the figure in the heading.
  const loads = loadsOf(workspace.queued(), todayIso());
  if (!loads.length) return emptyHtml({ icon: "users", title: "Сотрудников с задачами нет" });
  // The column heads are hidden from assistive technology, which loses nothing: each figure in a
  // row carries its own label.
  return html`${groupHeadHtml({ key: "team", name: "Нагрузка команды", note: loads.length, icon: "users" })}
    <div class="task-load-head" data-key="head" aria-hidden="true"><span>Сотрудник</span><span>Активные</span><span>Просрочено</span><span>Проверка</span></div>
    ${loads.map((load) => loadRowHtml(workspace, load))}`;
}

/** «12 активных · 4 требуют внимания · 2 на проверке». */
export function summaryText(tasks: readonly TaskRecord[]): string {
  // The three figures are separate counts over the same list and may overlap, so they need not add
  // up to the total.
  const { all, active, attention, review } = countsOf(tasks, todayIso());
  if (!all) return "Задач пока нет.";
  // The verb has just two forms in Russian, hence the same word for "few" and "many".
  return [
    `${active} ${pluralize(active, "активная", "активные", "активных")}`,
    `${attention} ${pluralize(attention, "требует", "требуют", "требуют")} внимания`,
    `${review} на проверке`,
  ].join(" · ");
}
