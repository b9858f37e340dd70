/** A form's fields by name: reading them, and saying what is wrong with one. */
import { isRendered } from "../dom/dom";
import { paintText } from "../dom/paint";
import { type MoneyRules, readMoney } from "./money-field";

export type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

export class FieldProblem extends Error {
  readonly fieldName: string;

  constructor(message: string, fieldName: string) {
    super(message);
    this.fieldName = fieldName;
  }
}

/** The first refusal ends the reading, and the form shows it under its field. */
export interface Fields {
  /** Trimmed. With `ifEmpty` the field is required. For radio buttons, the chosen one's value. */
  text(name: string, ifEmpty?: string): string;
  /** As typed: a password's blanks are part of it. */
  exact(name: string, ifEmpty?: string): string;
  money(name: string, rules?: MoneyRules): number;
  checked(name: string): boolean;
  /** The values of the ticked boxes of that name. */
  list(name: string): string[];
  refuse(message: string, name?: string): never;
}

export function isField(element: unknown): element is Field {
  return [HTMLInputElement, HTMLSelectElement, HTMLTextAreaElement].some((kind) => element instanceof kind);
}

function fieldsNamed(form: HTMLFormElement, name: string): Field[] {
  return [...form.elements].filter(isField).filter((field) => field.name === name);
}

export function fieldOf(form: HTMLFormElement, name: string): Field {
  const [field] = fieldsNamed(form, name);
  if (!field) throw new Error(`The form #${form.getAttribute("id")} has no field ${name}`);
  return field;
}

export function fieldsOf(form: HTMLFormElement): Fields {
  const list = (name: string) =>
    fieldsNamed(form, name)
      .filter((field) => field.matches(":checked"))
      .map(({ value }) => value);

  function refuse(message: string, name = ""): never {
    throw new FieldProblem(message, name);
  }

  function valueIn(name: string): string {
    const field = fieldOf(form, name);
    return field.type === "radio" ? (list(name)[0] ?? "") : field.value;
  }

  const required = (value: string, name: string, ifEmpty?: string) =>
    !value && ifEmpty ? refuse(ifEmpty, name) : value;

  return {
    text: (name, ifEmpty) => required(valueIn(name).trim(), name, ifEmpty),
    exact: (name, ifEmpty) => required(valueIn(name), name, ifEmpty),
    money(name, rules) {
      const typed = readMoney(valueIn(name), rules);
      return "problem" in typed ? refuse(typed.problem, name) : typed.amount;
    },
    checked: (name) => fieldOf(form, name).matches(":checked"),
    list,
    refuse,
  };
}

/** Says what a typed number goes beyond, if anything. */
export function passedLimit({ type, max, validity }: Field & { max?: string }): string {
  return type === "number" && validity.rangeOverflow ? `Не больше ${max}` : "";
}

/**
 * A half typed time or number reads as an empty field, and would be saved as none. What is locked or out of sight counts
 * for nothing, and nobody could finish it there.
 */
export function demandFinished(form: HTMLFormElement): void {
  const isOpen = (field: Field) => !field.matches(":disabled") && isRendered(field);
  const isWrong = (field: Field) => field.validity.badInput || field.validity.customError || passedLimit(field);
  const field = [...form.elements].filter(isField).find((each) => isWrong(each) && isOpen(each));
  if (!field) return;
  const unfinished = field.type === "number" ? "Введи число цифрами" : "Заполни поле до конца или очисти его";
  // A date field says itself what is wrong with its text.
  const problem = field.validity.customError ? field.validationMessage : passedLimit(field);
  throw new FieldProblem(problem || unfinished, field.name);
}

function problemLine(form: HTMLFormElement): Element {
  const known = form.querySelector("[data-form-problem]");
  if (known) return known;
  const line = Object.assign(document.createElement("p"), { className: "field-error", role: "alert" });
  line.toggleAttribute("data-form-problem");
  return form.appendChild(line);
}

/** Writes it under the field it is about or else over the buttons, and leaves the caret and the page where they are. */
export function nameProblem(form: HTMLFormElement, message: string, fieldName = ""): Field | undefined {
  clearProblem(form);
  const line = problemLine(form);
  const [field] = fieldName ? fieldsNamed(form, fieldName) : [];
  const place = field?.closest(".field");
  if (place) place.append(line);
  else form.querySelector("[type=submit]")?.closest(".actions, footer")?.before(line);
  paintText(line, message);
  field?.setAttribute("aria-invalid", "true");
  return field;
}

/**
 * Says what is wrong, and leads there. A form with tabs of its own shows that of a field which hears `invalid`, as from the
 * browser's own check.
 */
export function showProblem(form: HTMLFormElement, message: string, fieldName = ""): void {
  const field = nameProblem(form, message, fieldName);
  if (field && !isRendered(field)) field.dispatchEvent(new Event("invalid"));
  field?.focus();
  problemLine(form).scrollIntoView({ block: "nearest" });
}

export function clearProblem(form: HTMLFormElement): void {
  paintText(form.querySelector("[data-form-problem]"), "");
  for (const marked of form.querySelectorAll("[aria-invalid]")) marked.removeAttribute("aria-invalid");
}
