/** Puts the parts on the page: view bar, list with its filters, inspector. */
import type { Html } from "../../../contracts/html";
import type { TaskRecord } from "../../../contracts/tasks";
import { createStillList } from "../../../lib/dom/at-work";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { boardHtml } from "../../../lib/screen/look/board";
import { buttonHtml, iconButtonHtml, segmentsHtml, tabsHtml } from "../../../lib/screen/look/controls";
import { withInspectorHtml } from "../../../lib/screen/look/inspector";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { viewBarHtml } from "../../../lib/screen/look/view-bar";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { showReadNotice } from "../../../lib/screen/read-notice";
import { pluralize } from "../../../lib/text";
import { todayIso } from "../core/rules";
import type { createBulk } from "./bulk";
import type { Workspace } from "./context";
import { selectionHtml } from "./inspector";
import { sectionsHtml, summaryText, teamHtml } from "./list";
import { countsOf, type Placed, type Row, rowsOf, sectionsOf } from "./queue";
import type { createRules } from "./rules";
import type { createSavedViews } from "./saved-views";

interface Parts {
  bulk: ReturnType<typeof createBulk>;
  rules: ReturnType<typeof createRules>;
  savedViews: ReturnType<typeof createSavedViews>;
}

const QUEUE_LABELS = { my_day: "Мой день", attention: "Требуют внимания", all: "Все" };
/**
 * Looked up by the current mode, so each mode needs its entry here.
 */
const COLUMNS = { queue: "3.25rem 7.5rem 10rem", team: "5.5rem 5.5rem 5.5rem", recurring: "2.75rem auto" };

/**
 * There is a single way to the page: paint works out all markup from the view, the tasks and the
 * rules, then patches the bar and the content. It keeps no copy of the data. The one thing
 * remembered between paints is the still list, which can keep rows in place after they have left
 * the queue, until letGo is called.
 */
export function createFrame(workspace: Workspace, { bulk, rules, savedViews }: Parts) {
  const { host, tasks, view, mayManage } = workspace;
  const elements = findElements({ tbxBar: "element", tbxNotice: "element", tbxContent: "element" });
  // The section is part of the key, so a task that moves to another section counts as having left
  // its old place: from section "a" to "b", task 42 turns from "a 42" into "b 42".
  const keyOf = ({ code, row }: Placed) => `${code} ${row.key}`;
  const still = createStillList(elements.tbxContent, keyOf, workspace.repaint);

  function statusText(): string {
    const scoped = workspace.scoped();
    // A failed read leaves older data usable, and then this line says that they are not fresh.
    // With no data at all it stays empty, because rowsHtml fills the list's place with the failure
    // and a button to retry.
    if (tasks.list.status.failure) {
      return scoped ? "Не удалось обновить задачи — показаны прежние данные. Повтори обновление." : "";
    }
    return scoped ? summaryText(scoped) : "Загрузка задач...";
  }

  function barHtml(): Html {
    const modes = [
      { value: "queue", label: "Очередь" },
      { value: "team", label: "Команда" },
      { value: "recurring", label: "Регулярные" },
    ];
    const create = { label: "Новая задача", icon: "plus", kind: "main" } as const;
    return viewBarHtml({
      hasMore: true,
      start: tabsHtml({ label: "Вид", mark: "data-tbx-mode", chosen: view.mode, choices: modes }),
      status: statusText(),
      statusFolds: !tasks.list.status.failure,
      end: html`<div class="toolbar folds">${[
        iconButtonHtml({ label: "Обновить", icon: "refresh-cw", kind: "quiet", marks: { "data-tbx-refresh": true } }),
        savedViews.html(),
        mayManage() &&
          buttonHtml({
            ...create,
            marks: { "data-key": "create", "data-tbx-create": true, "data-requires-write": true },
          }),
      ]}</div>`,
    });
  }

  function citySelectHtml(): Html | undefined {
    const { cities } = host.state;
    // With one city or none there is nothing to choose between.
    if (cities.length < 2) return undefined;
    const options = cities.map(
      ({ code, title }) => html`<option${marksHtml({ value: code, selected: code === view.city })}>${title}</option>`,
    );
    // The class "folds" is there only while no city is chosen. The search field follows the same
    // rule, so a filter in force is not marked as one that may fold away.
    return html`<select class="${classes("input", !view.city && "folds")}" aria-label="Город" data-tbx-city><option value="">Все города</option>${options}</select>`;
  }

  function filtersHtml(): Html | undefined {
    if (view.mode === "recurring") return undefined;
    const scoped = workspace.scoped();
    // Counted within the city and the search but across all queues, so the numbers show what the
    // other queues hold. Before the first read they are undefined, and the segments have no
    // numbers rather than zeros.
    const counts = scoped && countsOf(scoped, todayIso());
    const queues = (["my_day", "attention", "all"] as const).map((value) => ({
      value,
      label: QUEUE_LABELS[value],
      count: counts?.[value],
    }));
    return html`${segmentsHtml({ label: "Очередь", mark: "data-tbx-queue", chosen: view.filter, choices: queues })}
      <input class="${classes("input list-search", !view.q && "folds")}" type="search" placeholder="Поиск по задачам" aria-label="Поиск по задачам" value="${view.q}" data-tbx-search>
      ${citySelectHtml()}`;
  }

  function resultText(): string {
    const known = view.mode === "recurring" ? rules.read.data : workspace.scoped();
    // Only data that were never read give an empty text. An empty list is truthy and goes on to be
    // told as 0.
    if (!known) return "";
    if (view.mode === "recurring")
      return `${known.length} ${pluralize(known.length, "регулярное правило", "регулярных правила", "регулярных правил")}`;
    // The team mode counts the queue as well, so the chosen filter applies to both.
    const count = workspace.queued().length;
    const told = `${count} ${pluralize(count, "задача", "задачи", "задач")}${view.mode === "team" ? " в нагрузке команды" : ""}`;
    const { missing } = tasks.list;
    // The list can hold fewer open tasks than there are, and the count above covers the loaded
    // ones alone. The remainder is therefore named beside it.
    return missing ? `${told}. Не показано открытых: ${missing}` : told;
  }

  /** What has left its place says there what has become of it. */
  function goneRow(row: Row): Row {
    // A task that find no longer knows keeps the record it was last drawn with, so its row does
    // not go blank.
    const latest = (task: TaskRecord) => tasks.find(task.id) ?? task;
    const [first, ...others] = row.tasks;
    return { ...row, tasks: [latest(first), ...others.map(latest)], isGone: true };
  }

  function hold(placed: readonly Placed[]): Placed[] {
    // The text stands for the question the list answers: another queue, city or search makes it a
    // different one. JSON keeps the parts apart, so city "a" with search "bc" is not taken for
    // "ab" with "c".
    const held = still.hold(placed, JSON.stringify([view.filter, view.city, view.q]));
    // The still list wraps each entry together with whether it has gone. This unwraps them, and
    // only gone rows get their tasks looked up again.
    return held.map(({ row: { code, row }, isGone }) => ({ code, row: isGone ? goneRow(row) : row }));
  }

  function rowsHtml(): Html {
    const scoped = workspace.scoped();
    // Comes before the checks on tasks, because rules are read separately and can be shown even if
    // the task list has failed.
    if (view.mode === "recurring") return rules.html();
    // A failure takes the list's place only when there is nothing to show. With earlier data the
    // rows are drawn as usual and the status line tells of it.
    if (!scoped && tasks.list.status.failure) {
      return emptyHtml({
        icon: "cloud-off",
        title: "Не удалось загрузить задачи",
        text: "Проверь соединение и повтори загрузку.",
        action: buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-tbx-refresh": true } }),
      });
    }
    if (!scoped) return skeletonHtml(7);
    if (view.mode === "team") return teamHtml(workspace);
    // The hold is handed in as a function, so rows that have left are put back while the sections
    // are being made, and the flat list offered to bulk below includes them.
    const sections = sectionsOf(rowsOf(workspace.queued(), scoped), todayIso(), hold);
    // Must precede the markup that reads the selection, both the sections here and the bar and
    // button made in paint.
    bulk.offer(sections.flatMap(({ rows }) => rows));
    return sectionsHtml(workspace, sections, bulk.selection);
  }

  function paint(): void {
    const { status } = tasks.list;
    const notice = { title: "Не удалось загрузить задачи", lines: 0, retry: tasks.list.load };
    // Failures are told in the status line and in the list's own place.
    showReadNotice(elements.tbxNotice, { ...status, hasData: true, failure: undefined }, notice);
    // Kept ahead of boardHtml on purpose: making the rows also tells bulk what is drawn, and the
    // foot and the bulk bar below depend on that. Built the other way round, they would describe
    // the rows of the previous paint.
    const rows = rowsHtml();
    const list = boardHtml({
      label: "Список задач",
      columns: COLUMNS[view.mode],
      filters: filtersHtml(),
      rows,
      foot: html`<span role="status">${resultText()}</span><span class="push">${bulk.selectVisibleHtml()}</span>`,
      bulk: bulk.barHtml(),
    });
    patch(elements.tbxBar, barHtml());
    // Without a selection the second argument is undefined, and the list stands alone.
    patch(elements.tbxContent, withInspectorHtml(list, selectionHtml(workspace)));
  }

  // The screen calls letGo before a paint that the manager asked for, by a filter or a refresh.
  // Paints that come from changed tasks skip it, so rows do not jump under the pointer.
  return { paint, letGo: still.letGo };
}
