// Ready-made contents of a task, shared by all managers, as chips below the fields, which they would push down otherwise.
import type { TaskPriority, TaskTemplate, TaskTemplateBody } from "../../../contracts/tasks";
import { hashOf } from "../../../lib/canonical-json";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { rowName } from "../../../lib/dom/row-name";
import { AT_ONCE_MS } from "../../../lib/net/waited-writes";
import { asRecords, asText } from "../../../lib/parse";
import { endingOf } from "../../../lib/screen/answer";
import { tellDone } from "../../../lib/screen/ending";
import { createRead } from "../../../lib/screen/read";
import type { Tasks } from "../core";
import { canManageTasks } from "../core/rules";
import { priorityOf } from "./body";

const PATH = "/api/tasks/templates";

interface TemplateContent {
  title: string;
  descr: string;
  priority: TaskPriority;
  need_photo: boolean;
  checklist: readonly string[];
}

interface Place {
  /** Hidden while there is no template. */
  box: HTMLElement;
  row: HTMLElement;
  isLocked(): boolean;
}

/**
 * Brings one record of the reply into the shape that the chips and the form rely on. Checklist
 * entries keep nothing but their text.
 */
function parseTemplate(sent: Record<string, unknown>): TaskTemplate {
  return {
    id: Number(sent.id),
    title: asText(sent.title),
    descr: asText(sent.descr),
    priority: priorityOf(sent.priority),
    need_photo: Boolean(sent.need_photo),
    checklist: asRecords(sent.checklist).map(({ text }) => ({ text: asText(text) })),
    _offlineCurrent: sent._offlineCurrent,
  };
}

/**
 * `load` fills `templates` and paints the chips; `save` and `remove` never touch the list
 * themselves but read it again once their write is confirmed.
 */
export function createTemplates({ host, writes }: Tasks, { box, row, isLocked }: Place) {
  let templates: readonly TaskTemplate[] = [];

  // Nobody is told of a failure: the chips that are known stay.
  const read = createRead(host, {
    // Whoever may not manage tasks gets no address to read from.
    url: () => (canManageTasks(host) ? PATH : undefined),
    parse: (reply) => ({ templates: asRecords(reply.templates).map(parseTemplate) }),
    paint(data) {
      // Without data the old list stays and is painted again.
      if (data) templates = data.templates;
      render();
    },
    failure: "Не удалось загрузить шаблоны",
  });

  function render(): void {
    // While the place is locked the row stays as it is. A list that arrived meanwhile is already
    // in `templates`, so the next `render` after the lock shows it.
    if (isLocked()) return;
    box.hidden = !templates.length;
    const chips = templates.map(
      ({ id, title, descr }) => html`<span class="task-tpl" data-key="${id}"${rowName(title)}>
        <button type="button" data-tsk-tpl="${id}" title="${descr || "Подставить шаблон"}">${typed(title)}</button>
        <button type="button" data-tsk-tpl-del="${id}" aria-label="Удалить шаблон" title="Удалить шаблон">×</button></span>`,
    );
    patch(row, html`${chips}`);
  }

  // A chip hands over its id as text: "12" finds template 12, and text that is no number becomes
  // NaN, which equals no id, so the result is undefined.
  const find = (id: string) => templates.find((template) => template.id === Number(id));

  /** Until the server has answered, another press for the same template adds no second one. */
  const underWay = new Set<string>();

  // Trims first and judges afterwards: a checklist of "a ", "" and " b" is stored as "a" and "b",
  // and a title of spaces alone counts as empty and is refused with a toast.
  async function save({ title, descr, ...content }: TemplateContent): Promise<void> {
    const body: TaskTemplateBody = {
      ...content,
      title: title.trim(),
      descr: descr.trim(),
      checklist: content.checklist.map((text) => text.trim()).filter(Boolean),
    };
    if (!body.title) {
      host.toast("Сначала заполни «Что сделать» — это станет названием шаблона", "warn");
      return;
    }
    // Made from the trimmed body, so two presses that differ in outer spaces share one key, while
    // a changed text gets another and may be saved alongside.
    const entityKey = `template:new:${await hashOf(body)}`;
    // Looked up after the hash has been awaited and claimed with no wait in between; otherwise two
    // quick presses could both get past this line.
    if (underWay.has(entityKey)) return;
    underWay.add(entityKey);
    const outcome = await writes.propose({
      operation: "task.template.create",
      path: PATH,
      body,
      current: null,
      city: "personal",
      readPath: PATH,
      entityKey,
      title: body.title,
      // The list is read anew and not extended here, because the id that a chip needs comes with
      // the server's reply.
      confirmed(_, key) {
        tellDone(host, key, "Шаблон сохранён — теперь в один тап");
        return read.reload();
      },
    });
    writes.tell(outcome);
    // Queued is not yet answered, so the key stays claimed until `endingOf` settles.
    if (outcome.kind === "queued") await endingOf(host, outcome.key, AT_ONCE_MS);
    underWay.delete(entityKey);
  }

  // An id that is no longer in the list, or a locked place, ends it before the person is asked
  // anything. The question names the template, since its removal touches all managers.
  async function remove(id: string): Promise<void> {
    const template = find(id);
    if (!template || isLocked()) return;
    const question = `Удалить шаблон «${template.title}»? Он общий для всех менеджеров.`;
    if (!(await host.confirm(question, { okLabel: "Удалить", danger: true }))) return;
    // `current` passes on the `_offlineCurrent` that came with the template when it was read,
    // whereas a new template has none and sends null.
    const outcome = await writes.propose({
      operation: "task.template.delete",
      method: "DELETE",
      path: `${PATH}/${template.id}`,
      city: "personal",
      current: template._offlineCurrent,
      entityKey: String(template.id),
      readPath: PATH,
      title: template.title,
      confirmed: () => read.reload(),
    });
    writes.tell(outcome, "Шаблон удалён");
  }

  return {
    load: () => read.load(),
    render,
    find,
    save,
    remove,
  };
}
