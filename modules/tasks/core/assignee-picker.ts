import type { Html } from "../../../contracts/html";
import type { TaskAssigneeTarget } from "../../../contracts/tasks";
import { onAttention } from "../../../lib/dom/dom";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { cityTitleOrCode } from "../../../lib/domain/city";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Tasks } from ".";
import { assigneeAvatarHtml } from "./look";
import { isSameId } from "./rules";
import "./assignee-picker.css";

const MOST_SHOWN = 60;

interface AssigneePickerOptions {
  /** A person of the list was pressed. */
  pick(target: TaskAssigneeTarget): unknown;
  isPicked(target: TaskAssigneeTarget): boolean;
  /** For one who cannot be chosen, why: "уже исполнитель". */
  refusal?(target: TaskAssigneeTarget): string;
  /** True shows the list all the time, not only once somebody searches. */
  isAlwaysOpen?: boolean;
  /** While true, nothing is drawn anew. */
  isLocked?(): boolean;
}

/**
 * A search over those who may be given tasks, in an element of its own:
 *
 *   const picker = createAssigneePicker(tasks, elements.taskReasgPicker, { pick, isPicked });
 *   picker.begin();    // the dialog opens: the search is emptied, the list read if needed
 *   picker.render();   // the choice has changed
 */
export function createAssigneePicker(tasks: Tasks, root: HTMLElement, options: AssigneePickerOptions) {
  const { host, assignees } = tasks;
  let query = "";
  let isOpen = false;
  /** Somebody was picked since the search was typed. More of the same may follow, but the next search begins empty. */
  let isAnswered = false;

  const cityTitle = (code: string) => cityTitleOrCode(host.state.cities, code);

  function rowHtml(target: TaskAssigneeTarget): Html {
    const { id, name, city, role } = target;
    const [isPicked, refusal] = [options.isPicked(target), options.refusal?.(target)];
    return html`<button type="button" data-key="${id}" data-tsk-asg="${id}" aria-pressed="${String(isPicked)}"${refusal && html` disabled`}>
      ${assigneeAvatarHtml({ id, name })}
      <span class="task-asg-name">${typed(name)}<small class="note">${typed(cityTitle(city))}${role && html` · ${role}`}${refusal && html` · ${refusal}`}</small></span>
      ${isPicked && icon("check")}</button>`;
  }

  function listHtml(): Html {
    const { targets, failure } = assignees;
    if (!targets && failure) {
      const again = buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-tsk-asg-retry": true } });
      return html`<p class="note" role="alert">${failure}</p>${again}`;
    }
    if (!targets) return html`<p class="note" role="status">Загружаем админ-состав…</p>`;
    if (!targets.length) return html`<p class="note">В доступных городах нет администраторов для назначения.</p>`;
    const wanted = query.trim().toLowerCase();
    const found = targets.filter(({ name, city }) =>
      [name, cityTitle(city)].some((text) => text.toLowerCase().includes(wanted)),
    );
    if (!found.length) return html`<p class="note">По запросу никого из админ-состава не найдено.</p>`;
    return html`${found.slice(0, MOST_SHOWN).map(rowHtml)}`;
  }

  function render(): void {
    if (options.isLocked?.()) return;
    const isShown = isOpen || options.isAlwaysOpen || (!assignees.targets && assignees.failure !== "");
    patch(
      root,
      html`<input class="input" type="search" data-tsk-asg-search aria-label="Найти исполнителя" placeholder="Имя или город" autocomplete="off">
        ${isShown && html`<div class="task-asg-list" role="group" aria-label="Админ-состав">${listHtml()}</div>`}`,
    );
  }

  function fold(): void {
    isOpen = false;
    render();
  }

  const search = () => root.querySelector<HTMLInputElement>("[data-tsk-asg-search]");

  function empty(): void {
    const field = search();
    if (field) field.value = "";
    query = "";
    isAnswered = false;
  }

  function show(): void {
    query = search()?.value ?? "";
    isOpen = true;
    render();
  }

  bindActions(host, root, {
    click: {
      "tsk-asg"(id) {
        const target = assignees.targets?.find((each) => isSameId(each.id, id));
        if (target) options.pick(target);
        isAnswered = true;
        if (document.activeElement === search()) empty();
        render();
      },
      "tsk-asg-retry": () => assignees.reload(),
    },
    input: { "tsk-asg-search": show },
  });
  root.addEventListener(
    "focusin",
    ({ target }) => {
      if (target !== search() || (isOpen && !isAnswered)) return;
      if (isAnswered) empty();
      show();
    },
    { signal: host.signal },
  );
  // Enter chooses the only match, and never sends the form.
  root.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Enter" || event.target !== search()) return;
      event.preventDefault();
      const rows = root.querySelectorAll<HTMLElement>("[data-tsk-asg]");
      if (rows.length === 1) rows[0]?.click();
    },
    { signal: host.signal },
  );
  // Not as soon as the focus leaves: what lies below would move away from under the press.
  onAttention((event) => isOpen && !event.composedPath().includes(root) && fold(), { signal: host.signal });
  tasks.onChange(render);

  return {
    render,
    /** The search is emptied and the list folded. Answers once it is known who may be chosen. */
    begin(): Promise<boolean> {
      empty();
      isOpen = false;
      const reading = assignees.load();
      render();
      return reading;
    },
    /** Folds the list, after a single choice. */
    fold,
    /** After the press that asked for it has folded the list. */
    focus: () => setTimeout(() => search()?.focus(), 30),
  };
}
