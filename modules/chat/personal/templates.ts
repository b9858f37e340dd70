/*
 * Adds an entry to the composer's menu that opens a list of saved texts, to be inserted into the
 * message, edited, added or deleted. One dialog serves all steps: `showList`, `showEditor` and
 * `askToDelete` replace one another and hand `before` along, so the way back leads to the same
 * place in the draft. The templates stay in the workspace data and are changed only through
 * `workspace.change`. Search text and failures belong to a single showing and start empty at the
 * next.
 */
import type { ChatTemplate } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { DISCARD_QUESTION } from "../../../lib/screen/modal";
import { fitsText } from "../rooms/filter";
import type { ComposerAddition } from "../writing/additions";
import type { Composer } from "../writing/composer";
import { type DraftPlace, isSamePlace } from "../writing/draft";
import "./personal.css";

/**
 * Applies to new templates only, so a full list can still be edited. It is checked on opening the
 * editor and again on saving.
 */
const MOST = 50;
/**
 * Limits what can be typed into the text of a template, and is shown beside the counter.
 */
const LONGEST = 4000;

/** Where the caret was left, and what the field held then. */
interface Before {
  place: DraftPlace | undefined;
  text: string;
}

/** Texts that a person keeps to write them again. */
export function createTemplates(composer: Composer): ComposerAddition {
  const { view } = composer;
  const { chat } = view;
  const { workspace, edits } = chat;
  /** What stands in the field now, be it a draft or an edit. */
  const written = () => edits.of(composer.place())?.text ?? composer.draft().body;

  // Remembers the place and its text before the wait, then loads the workspace. The list opens
  // only if the view still lives, the dialog is as it was and the composer is still at the same
  // place. Otherwise it would come up over something that the person has turned to meanwhile.
  async function open(): Promise<void> {
    const before = { place: composer.place(), text: written() };
    const isClear = view.dialog.capture();
    await workspace.load(true);
    if (!view.signal.aborted && isClear() && isSamePlace(before.place, composer.place())) showList(before);
  }

  // `before` must come from `open` unchanged: taken anew on the way back from the editor, it would
  // hide a change of the draft made in between.
  function showList(before: Before): void {
    let query = "";
    let failure = "";

    function fail(text: string): void {
      failure = text;
      view.dialog.repaint();
    }

    /** Why it cannot go in, or an empty text once it has. */
    function insert({ body }: ChatTemplate): string {
      if (!composer.place()) return "Сначала открой переписку.";
      // The caret belongs to the text it was left in. If another tab has replaced the draft, the
      // old position could fall into the middle of other words, so nothing is inserted.
      if (!isSamePlace(before.place, composer.place()) || written() !== before.text)
        return "Черновик изменился. Открой шаблоны заново, чтобы выбрать место вставки.";
      // The composer answers whether the text went in; a refusal is told as a lack of room.
      return composer.insert(body) ? "" : "В сообщении не помещается шаблон. Сократи черновик и повтори.";
    }

    function use(id: string): void {
      const template = workspace.data.templates.find((known) => known.id === id);
      if (!template) return;
      // Called with an empty text too, which wipes the message of an earlier try. After that
      // `failure` tells whether the insertion worked.
      fail(insert(template));
      if (failure) return;
      // The dialog closes first, then the caret goes back to the field.
      view.dialog.close();
      composer.focus();
    }

    function create(): void {
      if (workspace.data.templates.length < MOST) showEditor(before);
      else fail("Можно сохранить до 50 шаблонов. Удали ненужный.");
    }

    function templateHtml({ id, title, body }: ChatTemplate): Html {
      return html`<div class="tq-template" data-record data-key="${id}"><button class="menu-item" type="button" data-template-use="${id}"><span class="tq-person"><b data-i18n-skip>${title}</b><span class="note" data-i18n-skip>${body}</span></span></button>
        ${iconButtonHtml({ label: "Изменить шаблон", icon: "pencil", kind: "quiet", marks: { "data-template-edit": id, "data-requires-write": true } })}
        ${iconButtonHtml({ label: "Удалить шаблон", icon: "trash", kind: "quiet", marks: { "data-template-drop": id } })}</div>`;
    }

    function listHtml(): Html {
      const { templates } = workspace.data;
      // The search looks at title and text alike. An empty list and a search without a hit get
      // different notes.
      const found = templates.filter(({ title, body }) => fitsText(query, title, body));
      if (!templates.length) return html`<p class="note">Сохрани текст, который пишешь часто.</p>`;
      return found.length ? html`${found.map(templateHtml)}` : html`<p class="note">Ничего не найдено</p>`;
    }

    view.dialog.show({
      title: "Шаблоны",
      content:
        () => html`${workspace.data.templates.length > 0 && html`<label class="tq-search">${icon("search")}<input class="input" type="search" placeholder="Поиск шаблона" aria-label="Поиск шаблона" data-template-search></label>`}
        <div class="tq-picks">${listHtml()}</div><p class="field-error" role="alert">${failure}</p>
        <div class="actions"><button class="btn" type="button" data-dialog-dismiss>Закрыть</button><button class="btn btn-main" type="button" data-template-new>Новый шаблон</button></div>`,
      actions: {
        click: {
          "template-use": use,
          "template-new": create,
          "template-edit": (id) =>
            showEditor(
              before,
              workspace.data.templates.find((known) => known.id === id),
            ),
          "template-drop": (id) =>
            askToDelete(
              before,
              workspace.data.templates.find((known) => known.id === id),
            ),
        },
        input: {
          "template-search": (_, { value }) => {
            query = value;
            view.dialog.repaint();
          },
        },
      },
    });
  }

  // Without `old` it makes a new template, with it the template is changed under its own id.
  function showEditor(before: Before, old?: ChatTemplate): void {
    // A working copy, so the stored template stays untouched until it is saved. The id of a new
    // one is made here and not in `save`: another try after a failure finds the same id and cannot
    // add the text twice.
    const template = { id: old?.id ?? newClientKey(), title: old?.title ?? "", body: old?.body ?? "" };
    let failure = "";
    // Compares what was typed before trimming, so even an added space counts as a change.
    const isDirty = () => template.title !== (old?.title ?? "") || template.body !== (old?.body ?? "");

    async function goBack(): Promise<void> {
      // Unchanged text goes back without a question. If the person declines to discard, the editor
      // simply stays.
      if (!isDirty() || (await chat.host.confirm(DISCARD_QUESTION))) showList(before);
    }

    async function save(_: string, control: HTMLElement): Promise<void> {
      // Trimmed into a copy, so a refused save leaves the typed text alone. A title of two spaces
      // becomes empty and is refused.
      const saved = { ...template, title: template.title.trim(), body: template.body.trim() };
      failure = saved.title && saved.body ? "" : "Укажи название и текст шаблона.";
      // The list may have filled up since the editor was opened. Here this message takes the place
      // of the one about empty fields.
      if (!old && workspace.data.templates.length >= MOST) failure = "Можно сохранить до 50 шаблонов.";
      if (failure) return view.dialog.repaint();
      // Marks the button as busy while the change is under way; it is unmarked after success and
      // failure alike.
      control.setAttribute("aria-busy", "true");
      try {
        // Works on the data it is handed, not on what was painted. A known id is replaced where it
        // stands, which keeps the order; an unknown one goes to the end. A template deleted
        // elsewhere during the edit is thus added again.
        await workspace.change((data) => {
          const isKnown = data.templates.some(({ id }) => id === saved.id);
          const templates = isKnown
            ? data.templates.map((known) => (known.id === saved.id ? saved : known))
            : [...data.templates, saved];
          return { ...data, templates };
        });
        // The button is no longer in the page if the dialog has been closed or replaced during the
        // save. The list must not spring up then.
        if (control.isConnected) showList(before);
      } catch (error) {
        failure = errorMessage(error);
        view.dialog.repaint();
      }
      control.removeAttribute("aria-busy");
    }

    const dialog = view.dialog.show({
      title: old ? "Изменить шаблон" : "Новый шаблон",
      isDirty,
      // The fields are painted with the starting values; what has been typed is kept in
      // `template`, from which the counter and `save` read.
      content:
        () => html`<label class="field"><span class="field-label">Название</span><input class="input" maxlength="300" value="${old?.title}" data-template-title></label>
        <label class="field"><span class="field-label">Текст</span><textarea class="input" rows="6" maxlength="${LONGEST}" data-template-body>${old?.body}</textarea></label>
        <p class="note">${template.body.length} / ${LONGEST}</p><p class="field-error" role="alert">${failure}</p>
        <div class="actions"><button class="btn" type="button" data-template-back>Назад</button><button class="btn btn-main" type="button" data-template-save data-requires-write>Сохранить</button></div>`,
      actions: {
        click: { "template-back": goBack, "template-save": save },
        input: {
          "template-title": (_, { value }) => {
            template.title = value;
          },
          "template-body": (_, { value }) => {
            template.body = value;
            // Needed for the counter of characters. The title has none, so typing there repaints
            // nothing.
            view.dialog.repaint();
          },
        },
      },
    });
    dialog.querySelector("input")?.focus();
  }

  function askToDelete(before: Before, template: ChatTemplate | undefined): void {
    // The template may have gone between the painting of the list and the click.
    if (!template) return;
    let failure = "";

    async function drop(_: string, control: HTMLElement): Promise<void> {
      control.setAttribute("aria-busy", "true");
      try {
        // Filters by id, so a template that is already gone does no harm: the rest is kept as it
        // is.
        await workspace.change((data) => ({
          ...data,
          templates: data.templates.filter(({ id }) => id !== template?.id),
        }));
        if (control.isConnected) showList(before);
      } catch (error) {
        failure = errorMessage(error);
        view.dialog.repaint();
      }
      control.removeAttribute("aria-busy");
    }

    view.dialog.show({
      title: "Удалить шаблон?",
      content:
        () => html`<p>${typed(template.title)}</p><p class="dialog-text">Уже отправленные сообщения сохранятся.</p>
        <p class="field-error" role="alert">${failure}</p>
        <div class="actions"><button class="btn" type="button" data-template-back>Отмена</button><button class="btn btn-danger" type="button" data-template-confirm>Удалить шаблон</button></div>`,
      actions: { click: { "template-back": () => showList(before), "template-confirm": drop } },
    });
  }

  return { menu: () => [{ label: "Шаблоны", icon: "notebook-text", run: open }] };
}
