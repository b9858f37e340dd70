// The four forms of the course, each as a table of its fields: how a record is typed, shown again and sent.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { MODULE_KINDS } from "../../../lib/domain/academy";
import { asText } from "../../../lib/parse";
import type { Fields } from "../../../lib/screen/form-fields";
import { readMedia } from "./media-field";

export type ContentKind = "module" | "lesson" | "test" | "question";

/** A row of the catalogue, or the body of a proposal that was not accepted: both name their members alike. */
export type Values = Readonly<Record<string, unknown>>;

/**
 * One field in both directions: typed turns a stored value into the control's text, and read turns
 * the control back into the value that is sent. The two have to mirror each other, or opening and
 * saving a record would change it.
 */
interface FieldSpec {
  name: string;
  label: string;
  /** Carried over when it is left out. */
  control?: "text" | "number" | "area" | "code" | "kind";
  marks?: Marks;
  /** What a new record begins with. */
  start?: string;
  /**
   * Called only for a value that is neither null nor undefined; asText serves when it is left out.
   */
  typed?(value: unknown): string;
  /**
   * When it is left out, the field's own text is sent.
   */
  read?(fields: Fields): unknown;
  hint?: Html;
}

interface FormDesign {
  isNew: string;
  isKnown: string;
  /** The member that names what the record stands in. */
  parent?: "moduleId" | "testId";
  fields: readonly FieldSpec[];
}

/**
 * Only empty text gives the fallback. For passPercent an empty field gives 80, while a typed 0
 * stays 0, because the string "0" counts as filled.
 */
const number = (name: string, ifEmpty: number) => (fields: Fields) => {
  const text = fields.text(name);
  return text ? Number(text) : ifEmpty;
};
/**
 * An empty field is sent as null. A filled one stays a string, so a rank of 3 goes out as "3", not
 * as a number.
 */
const textOrNothing = (name: string) => (fields: Fields) => fields.text(name) || null;
const asTyped = (name: string) => (fields: Fields) => fields.exact(name);

const ORDER: FieldSpec = {
  name: "ord",
  label: "Порядок",
  control: "number",
  marks: { min: 0, step: 1 },
  start: "0",
  read: number("ord", 0),
};
/**
 * The module form spreads this and gives its own marks. Marks are replaced as a whole, so it has
 * to repeat required.
 */
const TITLE: FieldSpec = { name: "title", label: "Название", control: "text", marks: { required: true } };

/**
 * Lines are trimmed and blank ones dropped: "A", an empty line and " B" give ["A", "B"]. The
 * numbers of the right answers therefore count filled lines only, and B is number 2. With no line
 * left the field is refused.
 */
function readOptions(fields: Fields): string[] {
  const options = fields
    .text("options")
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  return options.length ? options : fields.refuse("Добавь варианты ответа", "options");
}

/** People count from 1, the server from 0. */
export function readCorrect(text: string): number[] {
  // Text that is no number becomes NaN and fails the comparison, as does a typed 0, which becomes
  // -1. Order and repeats are kept: "3,1,3" gives [2, 0, 2].
  return text
    .split(",")
    .map((piece) => Number.parseInt(piece, 10) - 1)
    .filter((index) => index >= 0);
}

const OFFLINE_FIELD = `{"mime":"video/mp4","bytes":123456,"sha256":"…"}`;
const MEDIA_HINT = html`<div data-acadm-media></div><details class="acad-adm-hint note">
  <summary>Внешние файлы для занятий без сети ${icon("chevron-down", "fold-mark")}</summary>
  <p><span>Для сохранения внешнего файла без сети добавьте к элементу JSON поле</span> <code data-i18n-skip>offline: ${OFFLINE_FIELD}</code></p>
  <p><code data-i18n-skip>sha256</code>: <span>64 строчных hex-символа SHA-256 исходного файла</span></p>
  <p>Укажите точный размер и SHA-256 исходного файла.</p>
  <p>Нужна прямая публичная HTTPS-ссылка с расширением mp4/webm/mp3/ogg/wav/pdf/png/jpg/webp/gif и разрешённым CORS.</p>
  <p>Лимиты: 20 МБ на файл, 16 файлов / 80 МБ на устройство.</p>
  <p>YouTube/VK/Rutube, DRM и ссылки с авторизацией сохраняются только для открытия с интернетом.</p>
  <p>Ученику нужно заранее нажать «Сохранить на устройство».</p>
</details>`;

/**
 * The order of fields here is their order inside each group that formHtml draws. A field without a
 * control becomes a hidden input, so a value the editor does not show, such as badge_code or
 * qtype, is still sent back with an edit instead of being lost.
 */
const FORMS: Readonly<Record<ContentKind, FormDesign>> = {
  module: {
    isNew: "Новый модуль",
    isKnown: "Изменить модуль",
    fields: [
      { ...TITLE, marks: { required: true, placeholder: "Например, «Основы позирования»" } },
      {
        name: "code",
        label: "Код (латиницей)",
        control: "text",
        marks: { placeholder: "pro / staff / role_leader", autocapitalize: "off", spellcheck: "false" },
      },
      { name: "kind", label: "Тип", control: "kind", start: "common" },
      {
        name: "rank",
        label: "Ступень (число, необязат.)",
        control: "number",
        marks: { min: 1, max: 5, step: 1 },
        read: textOrNothing("rank"),
      },
      ORDER,
      { name: "badge_code", label: "Бейдж", read: textOrNothing("badge_code") },
      { name: "role_code", label: "Роль", read: textOrNothing("role_code") },
    ],
  },
  lesson: {
    isNew: "Новый урок",
    isKnown: "Изменить урок",
    parent: "moduleId",
    fields: [
      TITLE,
      ORDER,
      {
        name: "body",
        label: "Текст урока",
        control: "area",
        marks: { rows: 12, placeholder: "Тело урока. Абзацы разделяй пустой строкой." },
        read: asTyped("body"),
      },
      {
        name: "media",
        label: "Медиа (JSON, необязательно)",
        control: "code",
        marks: {
          rows: 3,
          placeholder: `[{"type":"video","url":"…"},{"type":"beforeAfter","before":"…","after":"…"}]`,
        },
        // An empty list shows as an empty field rather than as brackets, and readMedia turns empty
        // text back into an empty list.
        typed: (media) => (Array.isArray(media) && media.length ? JSON.stringify(media, undefined, 2) : ""),
        // The problem is looked at first, because readMedia may return a list together with one.
        read(fields) {
          const { media, problem } = readMedia(fields.text("media"));
          return problem ? fields.refuse(problem, "media") : media;
        },
        hint: MEDIA_HINT,
      },
    ],
  },
  test: {
    isNew: "Новый тест",
    isKnown: "Изменить тест",
    parent: "moduleId",
    fields: [
      TITLE,
      { name: "code", label: "Код", control: "text", marks: { required: true, autocapitalize: "off" } },
      {
        name: "pointsAward",
        label: "Награда XP",
        control: "number",
        marks: { min: 0, step: 1 },
        start: "20",
        read: number("pointsAward", 0),
      },
      {
        name: "passPercent",
        label: "Проходной %",
        control: "number",
        marks: { min: 1, max: 100, step: 1 },
        start: "80",
        read: number("passPercent", 80),
      },
      ORDER,
      { name: "rank", label: "Ступень", read: textOrNothing("rank") },
    ],
  },
  question: {
    isNew: "Новый вопрос",
    isKnown: "Изменить вопрос",
    parent: "testId",
    fields: [
      { name: "text", label: "Вопрос", control: "area", marks: { rows: 2, required: true } },
      {
        name: "options",
        label: "Варианты (по одному на строку)",
        control: "area",
        marks: { rows: 4, required: true, placeholder: "Вариант 1\nВариант 2\nВариант 3" },
        // The reverse of readOptions, one option to a line.
        typed: (options) => (Array.isArray(options) ? options.join("\n") : ""),
        read: readOptions,
      },
      {
        name: "correct",
        label: "Номера верных (через запятую, начиная с 1)",
        control: "text",
        marks: { placeholder: "1  или  1,3", inputmode: "text" },
        // The reverse of readCorrect: [0, 2] is shown as "1, 3". Where the record carries no list
        // of right answers the field stays empty and has to be filled in again.
        typed: (correct) => (Array.isArray(correct) ? correct.map((index) => Number(index) + 1).join(", ") : ""),
        read: (fields) => readCorrect(fields.text("correct")),
      },
      {
        name: "explanation",
        label: "Пояснение (после ответа)",
        control: "area",
        marks: { rows: 2 },
        read: asTyped("explanation"),
      },
      ORDER,
      { name: "qtype", label: "Вид вопроса", start: "single" },
    ],
  },
};

export function parentOf(kind: ContentKind, values: Values): string {
  // A module has no parent member, so the lookup falls to an empty name and finds nothing.
  return asText(values[FORMS[kind].parent ?? ""]);
}

/**
 * Three cases: no record at all gives the start value, a record without this member gives empty
 * text, and otherwise the value is typed out. A known test without a pass mark thus shows an empty
 * field, not 80. The comparison is with null and undefined, so a stored 0 is shown as "0".
 */
function typedValue({ name, start = "", typed = asText }: FieldSpec, values: Values | undefined): string {
  const value = values?.[name];
  return values && value !== undefined && value !== null ? typed(value) : values ? "" : start;
}

/** The text of each field. Without values those of a new record. */
export function typedValues(kind: ContentKind, values: Values | undefined): Record<string, string> {
  // Goes through the same typedValue as formHtml, so these texts match what a freshly drawn form
  // puts in its controls.
  return Object.fromEntries(FORMS[kind].fields.map((field) => [field.name, typedValue(field, values)]));
}

function controlHtml({ name, control, marks }: FieldSpec, text: string): Html {
  if (control === "area" || control === "code") {
    // The parser drops a line break right after the tag.
    return html`<textarea class="input ${control === "code" && "acad-adm-code"}" name="${name}"${marksHtml(marks)}>${`\n${text}`}</textarea>`;
  }
  if (control === "kind") {
    const known = Object.entries(MODULE_KINDS).map(([value, { label }]) => [value, label] as const);
    // A kind missing from the table is added as a choice of its own. Otherwise the browser would
    // select the first one, and saving any other change would silently change the kind too.
    const choices = text in MODULE_KINDS ? known : [...known, [text, text] as const];
    return html`<select class="input" name="${name}">${choices.map(
      ([value, label]) => html`<option value="${value}"${marksHtml({ selected: value === text })}>${label}</option>`,
    )}</select>`;
  }
  // The control's name serves as the input type, and a field without a control becomes hidden.
  return html`<input class="input" name="${name}" type="${control ?? "hidden"}" value="${text}" autocomplete="off"${marksHtml(marks)}>`;
}

function fieldHtml(field: FieldSpec, text: string): Html {
  const control = controlHtml(field, text);
  if (!field.control) return control;
  return html`<label class="field"><span class="field-label">${field.label}</span>${control}</label>${field.hint}`;
}

/**
 * These controls are narrow enough to share one row at the foot of the form.
 */
const isShort = ({ control }: FieldSpec) => control === "number" || control === "kind";

/**
 * The filters in the markup split the fields into four groups: long controls, the explanation,
 * short controls and hidden ones. Each field must fall into exactly one. Outside all of them it
 * would be missing when the form is read, and in two its name would occur twice.
 */
export function formHtml(kind: ContentKind, id: string, values: Values | undefined): Html {
  const { isNew, isKnown, fields } = FORMS[kind];
  // Whether the record is new depends on the id, not on the values: a refused proposal for a new
  // record has values but no id yet.
  const heading = id ? isKnown : isNew;
  const draw = (field: FieldSpec) => {
    // An edit that leaves the code empty keeps it.
    const isNeeded = kind === "module" && field.name === "code" && !id;
    // The marks are copied because the field tables are shared by each drawing; setting required
    // on them directly would carry over to later edits.
    const marks = { ...field.marks, ...(isNeeded && { required: true }) };
    return fieldHtml({ ...field, marks }, typedValue(field, values));
  };
  return html`<form class="acad-adm-form card panel form" data-acadm-form="${kind}" data-requires-write="shown" aria-label="${heading}">
    <h3 class="title">${heading}</h3>
    <fieldset class="form" data-acadm-fields>
      ${fields.filter((field) => !isShort(field) && field.control !== undefined && field.name !== "explanation").map(draw)}
      ${kind === "question" && id && html`<p class="note">При изменении верные ответы скрыты сервером — укажи их заново.</p>`}
      ${fields.filter(({ name }) => name === "explanation").map(draw)}
      <div class="form-row">${fields.filter(isShort).map(draw)}</div>
      ${fields.filter(({ control }) => !control).map(draw)}
    </fieldset>
    <div class="stack" role="status" data-acadm-notice></div>
    <div class="actions">
      <button class="btn" type="button" data-acadm-cancel>Отмена</button>
      <button class="btn btn-main" type="submit">Сохранить</button>
    </div>
  </form>`;
}

/**
 * The body is the id, then the parent under its own name, then each field as its read gives it. A
 * question in test 5 goes out with testId 5; a module gets no parent member, since spreading
 * undefined adds nothing.
 */
export function readBody(kind: ContentKind, id: string, parentId: string, fields: Fields): Record<string, unknown> {
  const { parent, fields: specs } = FORMS[kind];
  const body = Object.fromEntries(
    specs.map(({ name, read = ({ text }: Fields) => text(name) }) => [name, read(fields)]),
  );
  return { id, ...(parent && { [parent]: parentId }), ...body };
}

export function isContentKind(kind: unknown): kind is ContentKind {
  // Looks at own members only, so an inherited name such as "toString" is not taken for a kind.
  return typeof kind === "string" && Object.hasOwn(FORMS, kind);
}
