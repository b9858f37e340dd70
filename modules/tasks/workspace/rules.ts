/** The recurring rules: their list, the switch and the deletion. A rule is made and changed in its own dialog. */
import type { Html } from "../../../contracts/html";
import type { TaskRecurringRule } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { globals } from "../../../lib/globals";
import { asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { tellDone } from "../../../lib/screen/ending";
import { followWrites } from "../../../lib/screen/follow";
import { boardRowHtml, groupHeadHtml } from "../../../lib/screen/look/board";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { parseRule } from "../core/parse";
import type { Workspace } from "./context";
import { scheduleHtml } from "./schedule";

const PATH = "/api/tasks/recurring";

/**
 * Sets up the reader, the watch on writes and the page's actions at once, then hands back the
 * reader and the drawing function. State is held in two places: the rules in `read` and the ids in
 * `waiting`.
 */
export function createRules(workspace: Workspace) {
  // These functions are taken off the workspace and called on their own, so they must work without
  // it as `this`.
  const { host, tasks, page, cityTitle, mayManage, repaint } = workspace;
  /** By the rule's id: what is on its way to the server. */
  let waiting = new Set<string>();

  // The list is drawn again whenever the reader has news; nothing in here paints directly.
  const read = createRead<readonly TaskRecurringRule[]>(host, {
    url: () => PATH,
    parse: ({ rules }) => asRecords(rules).map(parseRule),
    onNews: repaint,
    failure: "Ошибка загрузки правил",
  });
  // Ids from the markup are text, so the rule's id is turned into text before comparing. Until the
  // list has loaded, no rule is found.
  const ruleOf = (id: string) => read.data?.find((rule) => String(rule.id) === id);

  // The part that switching and deleting have in common. `current` passes on the copy of the rule
  // that came with the record.
  const commandOf = ({ id, title, city, _offlineCurrent: current }: TaskRecurringRule) => ({
    path: `${PATH}/${id}`,
    entityKey: String(id),
    readPath: PATH,
    title,
    city,
    current,
  });

  /** The switch shows what the server holds until it confirms the change. */
  async function toggle(id: string, box: { checked?: boolean }): Promise<void> {
    const rule = ruleOf(id);
    if (!rule) return;
    // The browser has already flipped the box when the change event arrives, so it is set back to
    // the known value.
    box.checked = rule.enabled;
    // The new value is the opposite of the rule's, not what the box says: line order does not
    // matter for it, and an enabled rule sends false.
    const change = { operation: "task.recurring.update", method: "PATCH", body: { enabled: !rule.enabled } } as const;
    // Chosen before the wait, from the old state: a rule that was on gets the text for being
    // switched off.
    const done = rule.enabled ? "Правило выключено" : "Правило включено";
    tasks.writes.tell(await tasks.writes.propose({ ...commandOf(rule), ...change }), done);
  }

  async function remove(id: string): Promise<void> {
    const rule = ruleOf(id);
    const question = `Удалить правило «${rule?.title}»? Уже созданные задачи останутся.`;
    // The missing rule is tested first, so a question without a title is never put to anyone. A
    // refusal ends here with nothing sent.
    if (!rule || !(await host.confirm(question, { okLabel: "Удалить", danger: true }))) return;
    // Success is reported from this callback, under the key it receives, and that is why `tell`
    // below gets no text of its own.
    const confirmed = (_: object, key: string) => tellDone(host, key, "Правило удалено");
    const removal = { operation: "task.recurring.delete", method: "DELETE", confirmed } as const;
    tasks.writes.tell(await tasks.writes.propose({ ...commandOf(rule), ...removal }));
  }

  followWrites(host, { operation: "task.recurring" }, (writes) => {
    // The set is built anew from the writes given, so an id disappears as soon as its write stops
    // waiting. Keys are text, as rowHtml looks them up with String(id).
    waiting = new Set(writes.flatMap(({ state, body }) => (state === "waiting" ? asText(body.entityKey) : [])));
    // A rule that holds for today has made its task at once.
    if (writes.some(({ isNews, state }) => isNews && state !== "waiting")) {
      // The rules are read again only if they were loaded before; a list nobody has opened is not
      // fetched for this.
      if (read.data) void read.refresh();
      // The task list is refreshed in either case, since the change may have added tasks to it.
      void tasks.list.refresh();
    }
    // Needed even without news: a write that has just begun to wait must lock its row.
    repaint();
  });

  // Editing an id that is not in the loaded list does nothing, because the dialog opens only with
  // a rule in hand.
  bindActions(host, page, {
    click: {
      "tbx-rec-add": () => globals.openTaskRecurDialog(),
      "tbx-rec-edit": (id) => ruleOf(id) && globals.openTaskRecurDialog(ruleOf(id)),
      "tbx-rec-delete": remove,
    },
    change: { "tbx-rec-toggle": (id, box) => toggle(id, box as HTMLInputElement) },
  });

  function rowHtml(rule: TaskRecurringRule): Html {
    const { id, title, due_time, assignee_mode, assignee, city, enabled, holder } = rule;
    // While a change waits, the switch and both buttons are disabled, so a second change cannot be
    // started on top of it from this row.
    const isWaiting = waiting.has(String(id));
    // The mode comes before the name: a rule set to the city's lead shows that even when an
    // assignee is recorded.
    const who =
      assignee_mode === "city_lead"
        ? html`<span>Руководитель</span> · ${typed(cityTitle(city))}`
        : assignee?.name
          ? typed(assignee.name)
          : html`<span>Исполнитель не выбран</span>`;
    const hint = enabled ? "Правило работает" : "Правило выключено";
    // Someone who may not manage still sees the state of the switch but cannot move it.
    const toggleMarks = {
      "data-tbx-rec-toggle": id,
      checked: enabled,
      disabled: !mayManage() || isWaiting,
      "aria-label": hint,
      title: hint,
    };
    // `mark` does double duty: as an attribute it carries the rule's id for bindActions, and as
    // data-key it tells the two buttons of a row apart.
    const button = (mark: string, label: string, name: string) =>
      iconButtonHtml({
        label,
        icon: name,
        kind: "quiet",
        marks: { [mark]: id, "data-key": mark, "data-requires-write": true, disabled: isWaiting },
      });
    // The warning about a missing assignee needs `holder` to be exactly null; an undefined value
    // gives no warning.
    return boardRowHtml({
      key: String(id),
      lead: icon(enabled ? "circle-check" : "circle-pause", enabled ? "tone-good" : "tone-muted"),
      title: typed(title),
      note: html`${scheduleHtml(rule)}${due_time && ` · ${due_time}`} · ${who}${holder === null && html` · <b>исполнителя нет, задачи не создаются</b>`}${isWaiting && html` · <span>ожидает подтверждения сервера</span>`}`,
      cells: [
        html`<label class="choice"><input class="switch" type="checkbox" role="switch"${marksHtml(toggleMarks)}></label>`,
        mayManage() && [
          button("data-tbx-rec-edit", "Изменить правило", "pencil"),
          button("data-tbx-rec-delete", "Удалить правило", "trash-2"),
        ],
      ],
      isLocal: isWaiting,
    });
  }

  function listHtml(): Html {
    const { failure } = read.status;
    // A failure takes over the page only when there is nothing to show. If rules were loaded
    // earlier, they stay in view. It is tested before the skeleton, or a failed first load would
    // look like one still running.
    if (!read.data && failure) {
      return emptyHtml({
        icon: "cloud-off",
        title: "Не удалось загрузить регулярные задачи",
        text: failure.message,
        action: buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-tbx-refresh": true } }),
      });
    }
    if (!read.data) return skeletonHtml(4);
    const add = buttonHtml({
      label: "Новое правило",
      icon: "plus",
      isSmall: true,
      marks: { "data-tbx-rec-add": true },
    });
    const empty = { icon: "repeat-2", title: "Правил пока нет", text: "Открой редактор и создай первое расписание." };
    // The heading is drawn for an empty list too, so a manager can add the first rule from there.
    return html`<div class="task-rules-head" data-key="head">${groupHeadHtml({ key: "rules", name: "Регулярные задачи", note: read.data.length, icon: "repeat-2" })}${mayManage() && add}</div>
      ${read.data.length ? read.data.map(rowHtml) : emptyHtml(empty)}`;
  }

  return { read, html: listHtml };
}
