/*
 * Turns the session's view and the dialog's choices into the directory's HTML: status, search,
 * list, buttons and form. directoryHtml() is the way in and hands the same view down to the
 * smaller builders, which keep no state between calls. What can be pressed follows from mayWrite,
 * isCurrent and isBusy, though the session checks again before it sends a change. The data-pd
 * marks are the names under which the dialog's handlers are bound, so both sides have to change
 * together.
 */
import type { Html } from "../../../contracts/html";
import type { ShootingPoint } from "../../../contracts/points";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import type { Directory } from "./requests";
import "./points.css";

/**
 * One list gives the menu its order, formActionOf() its check and FormAction its union, for which
 * the const assertion is needed. An action added here reaches changeOf() in the dialog, where it
 * is sent with the card's id alone unless it gets a branch of its own.
 */
const FORM_ACTIONS = [
  ["create", "Создать точку"],
  ["rename", "Переименовать"],
  ["alias", "Добавить вариант названия"],
  ["merge", "Объединить с другой точкой"],
  ["archive", "Убрать в архив"],
  ["restore", "Восстановить из архива"],
] as const;

type FormAction = (typeof FORM_ACTIONS)[number][0];

/**
 * Typed text is not part of this: it lives in the form's fields until submit reads it.
 */
export interface PointForm {
  /** Counts the openings: each starts with fields of its own. */
  serial: number;
  /** None for a new point. */
  card?: ShootingPoint;
  action: FormAction;
  /**
   * Counts for a merge only. Choosing an action sets it back to false, so a tick does not survive
   * a switch to another action and back.
   */
  isSamePlace: boolean;
}

/**
 * Two owners meet here: query, showsArchived and form are the dialog's choices, the title comes
 * from its opener, and the rest is the session's.
 */
export interface DirectoryView {
  cityTitle: string;
  /**
   * Absent until a first read succeeds. A later failed read leaves the previous list in place.
   */
  directory?: Directory;
  query: string;
  showsArchived: boolean;
  form?: PointForm;
  status: { text: string; isError?: boolean };
  isCurrent: boolean;
  isBusy: boolean;
  /**
   * True from just before a command is sent until its final answer, and again after a reload while
   * that command is still kept.
   */
  hasPending: boolean;
  /** The list is known to be the server's, and nothing is on its way. */
  mayWrite: boolean;
}

/**
 * Select values arrive as plain strings. An unknown one gives undefined, for which the dialog
 * falls back to "create".
 */
export function formActionOf(value: string): FormAction | undefined {
  return FORM_ACTIONS.find(([action]) => action === value)?.[0];
}

/**
 * The whole card is the button that opens its form, so without mayWrite no card can be opened.
 * While a form for a new point is open, its card is undefined and no entry is marked as current.
 */
function cardHtml(card: ShootingPoint, view: DirectoryView): Html {
  const marks = {
    "data-pd-card": card.id,
    disabled: !view.mayWrite,
    "aria-current": card.id === view.form?.card?.id && "true",
  };
  return html`<button class="pd-card" type="button" data-record data-key="${card.id}"${marksHtml(marks)}>
    <span><b>${typed(card.name)}</b><small>${card.aliases.length ? typed(card.aliases.join(" · ")) : "Одно основное название"}</small></span>
    ${card.archived ? chipHtml("Архив") : html`<small>Изменить</small>`}
  </button>`;
}

function listHtml(view: DirectoryView): HtmlValue {
  // Before the first read nothing is shown, since an empty-list message would claim something not
  // yet known.
  if (!view.directory) return "";
  // Both sides are lower-cased by Russian rules: " ПРИ " becomes "при" and finds "Причал". An
  // empty query is contained in every name and so filters nothing out.
  const query = view.query.trim().toLocaleLowerCase("ru");
  const matches = (name: string) => name.toLocaleLowerCase("ru").includes(query);
  // A match on an alias is enough, which is how a former name kept as an alias still finds its
  // point. An archived card stays out even on a match until the switch is on.
  const cards = view.directory.items.filter(
    (card) => (view.showsArchived || !card.archived) && [card.name, ...card.aliases].some(matches),
  );
  if (cards.length) return cards.map((card) => cardHtml(card, view));
  return html`<p class="empty">${
    view.directory.initialized
      ? "Точек по этому фильтру нет."
      : "Справочник ещё не создан. Старые точки пока доступны в плане как раньше."
  }</p>`;
}

/**
 * An unsuitable field is hidden, not removed, so its text outlasts a change of action. Hidden
 * fields are still submitted, which is why changeOf() picks by action. The label doubles as the
 * key and must be unique among its siblings.
 */
function fieldHtml(label: string, isShown: boolean, control: Html): Html {
  return html`<label class="field" data-key="${label}"${marksHtml({ hidden: !isShown })}><span class="field-label">${label}</span>${control}</label>`;
}

function formHtml({ serial, card, action, isSamePlace }: PointForm, view: DirectoryView): Html {
  // Without a card only "create" can be chosen; with one, every action is open.
  const actions = FORM_ACTIONS.map(
    ([value, label]) =>
      html`<option value="${value}"${marksHtml({ selected: value === action, disabled: !card && value !== "create" })}>${label}</option>`,
  );
  // A point cannot be merged into itself or into an archived one, so neither is offered.
  const targets = (view.directory?.items ?? [])
    .filter((other) => other.id !== card?.id && !other.archived)
    .map(({ id, name }) => html`<option value="${id}" data-key="${id}" data-i18n-skip>${name}</option>`);
  // The serial in the key tells one opening from the next. Disabling the fieldset locks all fields
  // and the save button at once.
  return html`<form class="pd-form" data-key="form-${serial}"><fieldset class="form"${marksHtml({ disabled: !view.mayWrite })}>
    <h3>${card ? typed(card.name) : "Новая точка"}</h3>
    ${fieldHtml("Действие", true, html`<select class="input" name="action" data-pd-action>${actions}</select>`)}
    ${fieldHtml("Название", action === "create" || action === "rename", html`<input class="input" name="name" maxlength="120" autocomplete="off" value="${card?.name}">`)}
    ${fieldHtml("Вариант названия", action === "alias", html`<input class="input" name="alias" maxlength="120" autocomplete="off">`)}
    ${fieldHtml("Оставить основную точку", action === "merge", html`<select class="input" name="targetId"><option value="">Выберите основную точку</option>${targets}</select>`)}
    <label class="choice"${marksHtml({ hidden: action !== "merge" })}><input class="check" type="checkbox" data-pd-same-place${marksHtml({ checked: isSamePlace })}>Подтверждаю: это одно и то же место</label>
    ${fieldHtml("Причина", true, html`<input class="input" name="reason" maxlength="500" autocomplete="off" placeholder="Необязательно">`)}
    <p class="note">Прежние названия останутся доступны поиском. Старые выходы, чеки и суммы не меняются.</p>
    <div class="actions"><button class="btn btn-main">Сохранить</button></div>
  </fieldset></form>`;
}

function buttonsHtml({ directory, isCurrent, isBusy, hasPending, mayWrite }: DirectoryView): Html {
  // Creating from existing names, importing and repeating are left out for somebody who may not
  // manage, while "Новая точка" stays visible but disabled.
  const manages = isCurrent && directory?.mayManage;
  const isInitialized = directory?.initialized;
  const button = (label: string, mark: string, isEnabled: boolean | undefined) =>
    buttonHtml({ label, isSmall: true, marks: { "data-key": mark, [`data-pd-${mark}`]: true, disabled: !isEnabled } });
  // Reload does not ask for mayWrite, because reading again is what restores it after a conflict.
  // Repeat does not either: the waiting command itself keeps mayWrite false.
  return html`<div class="toolbar">
    ${button("Обновить", "reload", isCurrent && !isBusy)}
    ${button("Новая точка", "new", mayWrite && isInitialized)}
    ${manages && !isInitialized && button("Создать из существующих", "initialize", mayWrite)}
    ${manages && isInitialized && button("Найти новые старые названия", "import", mayWrite)}
    ${manages && hasPending && button("Проверить сохранение", "repeat", !isBusy)}
  </div>`;
}

export function directoryHtml(view: DirectoryView): Html {
  // Once the opener is no longer current, this warning replaces whatever the session last said.
  const status = view.isCurrent
    ? view.status
    : { text: "Аккаунт или город изменился. Закройте окно и откройте справочник заново.", isError: true };
  const closeMarks = { "data-dialog-dismiss": true, disabled: view.isBusy };
  return html`<header class="pd-head">
    <div class="dialog-head">
      <div><p class="note">Справочник города</p><h2 class="title" id="pointDirectoryTitle">${view.cityTitle} · точки</h2></div>
      ${iconButtonHtml({ label: "Закрыть справочник точек", icon: "x", kind: "quiet", marks: closeMarks })}
    </div>
    <p class="pd-status${status.isError && " tone-bad"}" role="status" aria-live="polite">${status.text}</p>
  </header>
  <div class="dialog-body">
    <p class="note">Одно место — одна карточка. Варианты названия находятся поиском, не дублируют список. Архив не удаляет историю.</p>
    <div class="pd-filter">
      ${fieldHtml("Поиск", true, html`<input class="input" type="search" placeholder="Название или вариант" autocomplete="off" data-pd-search>`)}
      <label class="choice"><input class="check" type="checkbox" data-pd-archived${marksHtml({ checked: view.showsArchived })}>Показать архивные</label>
    </div>
    <div class="pd-list panel list">${listHtml(view)}</div>
    ${buttonsHtml(view)}
    ${view.form && formHtml(view.form, view)}
  </div>`;
}
