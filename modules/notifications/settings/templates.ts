// The owner's own words for a notification. What is typed here stays until it is saved, whatever is painted meanwhile.

import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { NotificationTemplate } from "../../../contracts/notifications";
import type { Reply } from "../../../contracts/reply";
import { closest } from "../../../lib/dom/dom";
import { html, typed } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { globals } from "../../../lib/globals";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { report } from "../../../lib/screen/outcome";
import type { Read } from "../../../lib/screen/read";
import { judgeField, theirsHtml, type Verdict } from "../../../lib/screen/theirs";
import { insertChip, sampleOf, showText, textIn } from "./template-text";

type Part = "title" | "body";
type Words = Readonly<Record<Part, string>>;

/**
 * Exists while the typed words differ from the stored ones, and holds both parts even if one was
 * typed in.
 */
interface Draft {
  words: Words;
  /** What stood there when the typing began. */
  shown: Words;
}

/**
 * Also reads the reply to a save, which carries the whole list. A reply without a list throws;
 * within it every field is brought to its type, so the code below needs no checks of its own.
 */
export function parseTemplates(reply: Reply): NotificationTemplate[] {
  if (!Array.isArray(reply.items)) throw new Error();
  return asRecords(reply.items).map((template) => ({
    key: asText(template.key),
    kind: asText(template.kind),
    label: asText(template.label),
    title: asText(template.title),
    body: asText(template.body),
    isCustom: template.isCustom === true,
    placeholders: asRecords(template.placeholders).map(({ name, label, hint }) => ({
      name: asText(name),
      label: asText(label),
      hint: asText(hint),
    })),
    sample: Object.fromEntries(Object.entries(asRecord(template.sample)).map(([name, value]) => [name, asText(value)])),
  }));
}

const FIELD = "[data-ntpl-field]";

/**
 * Typing goes from the field into a draft, and from there paint draws the marks and the preview.
 * The fields are drawn empty, so whoever paints must call fillFields afterwards. The listeners sit
 * on the grid, not on the fields, and so outlast the fields that a paint replaces.
 */
export function createTemplates(host: Host, grid: HTMLElement, read: Read<NotificationTemplate[]>, paint: () => void) {
  const save = createCommand(host, { failure: "Не удалось", keyField: false });
  const test = createCommand(host, {
    failure: "Не удалось отправить",
    keyField: false,
    keyHeaders: ["Idempotency-Key"],
  });
  // By the template's key. A draft outlives its editor, so closing and reopening a row loses
  // nothing.
  const drafts = new Map<string, Draft>();
  /** Where a placeholder goes, by template. */
  const lastField = new Map<string, Part>();

  // A mark that is missing gives the empty key; until the texts are read there is no template
  // either, and callers must expect undefined.
  const templateOf = (key = "") => read.data?.find((template) => template.key === key);
  /** A colleague may have saved the same text since: it shows under one's own, and what is not typed over follows. */
  function standing(template: NotificationTemplate, part: Part): Verdict {
    // Without a draft the template stands for both, that is, nothing has been typed.
    const { words, shown } = drafts.get(template.key) ?? { words: template, shown: template };
    return judgeField({ typed: words[part], shown: shown[part] }, template[part]);
  }
  /** What has been shown without a dispute is what the next text stands on. */
  function put(template: NotificationTemplate, words: Words): void {
    // Judged against the draft as it was before this call, since the new one is set last. Say the
    // typing began on "A" and a colleague has saved "C": the body is disputed and keeps "A" as its
    // base, so the dispute isn't lost at the next key. An undisputed title takes the stored one as
    // its base.
    const isDisputed = (part: Part) => standing(template, part).theirs !== undefined;
    const base = drafts.get(template.key)?.shown ?? template;
    const shownIn = (part: Part) => (isDisputed(part) ? base : template)[part];
    // Whoever types the stored text back has no draft any more, and the mark of unsaved words
    // goes.
    const isSame = words.title === template.title && words.body === template.body;
    if (isSame) drafts.delete(template.key);
    else drafts.set(template.key, { words, shown: { title: shownIn("title"), body: shownIn("body") } });
  }
  const wordsOf = (template: NotificationTemplate): Words => ({
    title: standing(template, "title").value,
    body: standing(template, "body").value,
  });
  // The key is put into a selector, so it is escaped.
  const fieldsOf = (key: string) => grid.querySelectorAll<HTMLElement>(`[data-ntpl-key="${CSS.escape(key)}"]`);
  const partOf = (field: HTMLElement) => field.dataset.ntplField as Part;

  function fieldHtml(template: NotificationTemplate, part: Part, label: string): Html {
    const { key } = template;
    const { theirs } = standing(template, part);
    const marks = {
      "data-ntpl-key": key,
      "data-ntpl-field": part,
      "aria-label": label,
      "aria-multiline": String(part === "body"),
    };
    // Its content is none of the markup's business.
    return html`<div class="field"><span class="field-label">${label}</span>
      <div class="input ntpl-field" contenteditable="plaintext-only" role="textbox" spellcheck="false"${marksHtml(marks)}></div>${
        theirs !== undefined &&
        html`<span class="field-theirs" data-key="theirs">${theirsHtml(typed(sampleOf(theirs, template.sample)), {}, { "data-ntpl-take": part, "data-ntpl-of": key })}</span>`
      }</div>`;
  }

  function cardHtml(template: NotificationTemplate, hasNeighbours: boolean): Html {
    const { key, label, isCustom, placeholders, sample } = template;
    // Includes what is typed but not saved, so the preview follows the typing.
    const { title, body } = wordsOf(template);
    const isTyped = drafts.has(key);
    return html`<section class="ntpl" data-key="${key}">
      ${
        (hasNeighbours || isCustom || isTyped) &&
        html`<header class="toolbar">
        ${hasNeighbours && html`<h4>${label}</h4>`}${isCustom && chipHtml("изменён")}${isTyped && chipHtml("не сохранён", "local")}
      </header>`
      }
      ${fieldHtml(template, "title", "Заголовок")}${fieldHtml(template, "body", "Текст")}
      <div class="toolbar"><span class="note">Вставить данные →</span>
        ${placeholders.map(
          ({ name, label: shown, hint }) =>
            html`<button class="btn btn-sm" type="button"${marksHtml({ "data-ntpl-insert": name, "data-ntpl-of": key, title: hint || undefined })}>+ <span>${shown || name}</span></button>`,
        )}</div>
      <div class="ntpl-preview"><span class="note">Как придёт в шторку:</span>
        <p><b>${typed(sampleOf(title, sample))}</b>${typed(`\n${sampleOf(body, sample)}`)}</p></div>
      <div class="actions">
        ${buttonHtml({ label: "Сохранить", kind: isTyped ? "main" : undefined, marks: { "data-ntpl-save": key, "data-requires-write": true } })}
        ${buttonHtml({ label: "Отправить тест", marks: { "data-ntpl-test": key } })}
        ${buttonHtml({ label: "Сбросить", kind: "quiet", marks: { "data-ntpl-reset": key } })}
      </div>
    </section>`;
  }

  /** Both empty bring the factory's text back. */
  async function send(key: string, words: Words, control: HTMLElement): Promise<void> {
    // Kept to be compared after the reply. Each input sets a new object, so the same object later
    // means that nothing was typed during the save.
    const draft = drafts.get(key);
    // The stored words as this page knows them. They go along as `before`, by which the server can
    // tell that somebody else has saved since.
    const { title, body } = templateOf(key) ?? words;
    const outcome = await save.send({
      path: "/api/notifications/templates",
      body: { key, title: words.title, body: words.body, before: { title, body } },
      about: key,
      control,
    });
    // An accepted reply brings the new list with it. After a conflict the draft stays and the list
    // is read again, so the colleague's words can show under the typed ones.
    if (outcome.kind === "accepted") {
      // Whoever typed on meanwhile keeps that.
      if (drafts.get(key) === draft) drafts.delete(key);
      read.amend(() => parseTemplates(outcome.reply));
    } else if (outcome.kind === "conflict") await read.reload();
    report(host, outcome, words.title || words.body ? "Текст сохранён" : "Возвращён заводской текст");
  }

  /** In the form in which the server keeps it. A title is one line, whatever was pasted. */
  function wordsIn(field: HTMLElement): string {
    const text = textIn(field);
    // A title pasted as "Новый", a line break and "чек" becomes "Новый чек": the break and the
    // blanks around it shrink to one blank.
    return partOf(field) === "title" ? text.replace(/\s*\n\s*/g, " ").trim() : text;
  }

  function onInput(event: Event): void {
    const template = templateOf(closest(event, FIELD)?.dataset.ntplKey);
    if (!template) return;
    const words: Record<Part, string> = { title: "", body: "" };
    // Both fields are read although one was typed in, because a draft replaces both parts at once.
    // A chip put in by insertChip arrives here too, through the input event it sends.
    for (const field of fieldsOf(template.key)) words[partOf(field)] = wordsIn(field);
    put(template, words);
    paint();
  }

  function onKey(event: KeyboardEvent): void {
    // Stops the key alone; line breaks that come by pasting are taken out in wordsIn.
    if (event.key === "Enter" && closest(event, FIELD)?.dataset.ntplField === "title") event.preventDefault();
  }

  function onFocus(event: Event): void {
    const field = closest(event, FIELD);
    // Kept after the focus has gone, so a later press on a placeholder still knows its field.
    if (field?.dataset.ntplKey) lastField.set(field.dataset.ntplKey, partOf(field));
  }

  /** A pasted or typed "{sum}" becomes a chip. */
  function onLeave(event: Event): void {
    const field = closest(event, FIELD);
    const template = templateOf(field?.dataset.ntplKey);
    // A chip shows its label without braces, so a brace means that something stands there as plain
    // text. The field's content is replaced, which would lose the caret during typing and is
    // therefore left until the focus goes.
    if (field?.textContent?.includes("{") && template) showText(field, wordsIn(field), template);
  }

  /** Placeholders leave a field as they are kept, so that they can be moved. */
  function onCopy(event: ClipboardEvent): void {
    const selection = getSelection();
    if (!closest(event, FIELD) || !selection?.rangeCount) return;
    event.preventDefault();
    // The copied fragment still has its chips, and textIn turns them back into the form "{sum}".
    event.clipboardData?.setData("text/plain", textIn(selection.getRangeAt(0).cloneContents()));
    // The browser's own cut was stopped above, so the selection is removed here. That raises an
    // input event, and the draft follows.
    if (event.type === "cut") document.execCommand("delete");
  }

  const { signal } = host;
  grid.addEventListener("input", onInput, { signal });
  grid.addEventListener("keydown", onKey, { signal });
  grid.addEventListener("focusin", onFocus, { signal });
  grid.addEventListener("focusout", onLeave, { signal });
  grid.addEventListener("copy", onCopy, { signal });
  grid.addEventListener("cut", onCopy, { signal });
  // The caret stays where the placeholder is to go.
  const keepCaret = (event: Event) => closest(event, "[data-ntpl-insert]") && event.preventDefault();
  // The focus moves on mousedown, before the click, so it has to be held here; the click itself
  // still comes.
  grid.addEventListener("mousedown", keepCaret, { signal });

  bindActions(host, grid, {
    click: {
      "ntpl-insert"(name, { dataset }) {
        const template = templateOf(dataset.ntplOf);
        const placeholder = template?.placeholders.find((one) => one.name === name);
        // If neither field has had the focus yet, the placeholder goes into the body.
        const part = lastField.get(template?.key ?? "") ?? "body";
        const field = [...fieldsOf(template?.key ?? "")].find((one) => partOf(one) === part);
        if (field && placeholder) insertChip(field, placeholder);
      },
      "ntpl-take"(part, { dataset }) {
        const template = templateOf(dataset.ntplOf);
        if (!template) return;
        // Takes the colleague's words for this part and leaves the other as it stands. The fields
        // get them from fillFields after the paint.
        put(template, { ...wordsOf(template), [part]: template[part as Part] });
        paint();
      },
      "ntpl-save"(key, button) {
        const template = templateOf(key);
        // Sends the words as they are shown: typed ones where there are some, stored ones
        // elsewhere.
        return template && send(key, wordsOf(template), button);
      },
      "ntpl-reset": (key, button) => send(key, { title: "", body: "" }, button),
      // The key is all that is sent, so an unsaved draft has no part in the test.
      async "ntpl-test"(key, control) {
        const outcome = await test.send({
          path: "/api/notifications/templates/test",
          body: { key },
          about: key,
          control,
        });
        if (report(host, outcome, "Тест отправлен — смотри шторку 🔔")) globals.refreshNotifications();
      },
    },
  });

  return {
    // False until the texts have been read, so the rows are plain at first and become buttons with
    // the paint that follows.
    isEditable: (kind: string) => read.data?.some((template) => template.kind === kind) ?? false,
    editorHtml(kind: string): Html {
      const templates = read.data?.filter((template) => template.kind === kind) ?? [];
      return html`<div class="ntpl-editor" data-key="editor">${templates.map((template) => cardHtml(template, templates.length > 1))}</div>`;
    },
    /** After each paint. What already stands in a field is left alone, and the caret with it. */
    fillFields(): void {
      for (const field of grid.querySelectorAll<HTMLElement>(FIELD)) {
        const template = templateOf(field.dataset.ntplKey);
        const words = template && wordsOf(template)[partOf(field)];
        // Compares the words as they would be kept, not the markup. Somebody who has typed "Чек"
        // and a blank has "Чек" in the draft; the two count as equal, so the field isn't redrawn
        // and the blank stays for the next word.
        if (template && words !== undefined && wordsIn(field) !== words) showText(field, words, template);
      }
    },
  };
}
