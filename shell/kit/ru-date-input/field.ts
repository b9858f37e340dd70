import { noteTyped } from "../../../lib/dom/hands";
import { say } from "../../../lib/dom/say";
import {
  applyEdit,
  DATE_SLOTS,
  DATE_TIME_SLOTS,
  type Edit,
  maskText,
  readSlots,
  readValue,
  type Slots,
  shownText,
} from "./mask";
import { type DateFieldParts, hasTime } from "./parts";

/**
 * One date field's state. The native value follows the typing at once, empty while the date is incomplete so
 * that an older one is never sent, but the page hears "input" and "change" only at the commit.
 */
export class DateField {
  slots: Slots | null = null;
  /** Edited since the last commit. */
  unfinished = false;
  composing = false;
  /**
   * An edit that the browser makes itself (an on-screen keyboard's that cannot be cancelled, an input method's),
   * with the slots from before it: the mask is rebuilt from these, not from the changed text.
   */
  pending: { slots: Slots | null; edit: Edit } | null = null;
  readonly length: number;
  private committed = "";

  constructor(readonly parts: DateFieldParts) {
    this.length = hasTime(parts.native) ? DATE_TIME_SLOTS : DATE_SLOTS;
  }

  get blocked(): boolean {
    return this.parts.native.matches(":disabled") || this.parts.native.readOnly;
  }

  /** Goes around the field's own `value` property, which would synchronise the text. */
  setNativeValue(iso: unknown): void {
    Reflect.set(HTMLInputElement.prototype, "value", iso, this.parts.native);
  }

  /** Takes over the native value and drops whatever was being typed. */
  synchronise(): void {
    const { native, text } = this.parts;
    this.committed = native.value;
    this.unfinished = false;
    this.composing = false;
    this.pending = null;
    text.value = shownText(native.value);
    this.slots = readSlots(text.value, this.length);
    this.validate(false);
  }

  /** Answers whether the mask took the edit. */
  apply(edit: Edit, slots = this.slots): boolean {
    if (this.blocked) return true;
    const result = slots && applyEdit(slots, edit);
    if (result) this.showSlots(result.slots, result.caret);
    return Boolean(result);
  }

  /** Reads back what the browser put into the text. */
  readText(): void {
    const { text } = this.parts;
    this.slots = readSlots(text.value, this.length);
    if (this.slots) this.showSlots(this.slots, text.selectionStart ?? 0);
    else this.markEdited();
  }

  markEdited(): void {
    this.unfinished = true;
    this.setNativeValue((!this.composing && this.typedDate()) || "");
    this.validate(true);
  }

  /** Answers whether the entry stands; a refused one keeps its text and shows why. */
  commit(): boolean {
    const valid = this.validate(true);
    if (this.blocked) return true;
    // Not at the first digit, when every date is unfinished.
    if (!valid && this.unfinished) say(this.parts.message.textContent);
    if (!valid || !this.unfinished) return valid;
    const { native } = this.parts;
    const changed = native.value !== this.committed;
    this.synchronise();
    if (changed) for (const type of ["input", "change"]) native.dispatchEvent(new Event(type, { bubbles: true }));
    return true;
  }

  /**
   * A filter applies at once, so a date that was left unfinished in it would name another day than the one on screen. In a
   * form it stays to be corrected: the one before it must not be sent.
   */
  leave(): void {
    const { native, text } = this.parts;
    // Whoever looks the date up in another window comes back to the same text.
    if (this.commit() || this.composing || !("dateFilter" in native.dataset) || document.activeElement === text) return;
    this.restore();
  }

  /** Gives way to the date before what was typed. */
  restore(): void {
    this.setNativeValue(this.committed);
    this.synchronise();
  }

  validate(show: boolean): boolean {
    const { native, text, message, wrapper } = this.parts;
    this.mirrorControls();
    const problem = this.problem();
    const shown = show && !this.blocked ? problem : "";
    native.setCustomValidity(problem);
    text.setCustomValidity(problem);
    text.setAttribute("aria-invalid", String(Boolean(problem)));
    // Compared with an attribute, since translation rewrites the text; a rewrite would be announced again.
    if (message.dataset.problem !== shown) message.textContent = shown;
    message.dataset.problem = shown;
    message.hidden = !shown;
    wrapper.classList.toggle("rudate-invalid", Boolean(shown));
    return !problem;
  }

  private showSlots(slots: Slots, caret: number): void {
    const { text } = this.parts;
    this.slots = slots;
    text.value = maskText(slots);
    text.setSelectionRange(caret, caret);
    noteTyped(text);
    this.markEdited();
  }

  private mirrorControls(): void {
    const { native, text, message, calendarButton } = this.parts;
    text.disabled = native.matches(":disabled");
    text.readOnly = native.readOnly;
    text.required = native.required;
    // Not the label's whole text: the message stands in the label too.
    const label = native.labels?.[0]?.querySelector(".field-label")?.textContent;
    text.setAttribute("aria-label", native.getAttribute("aria-label") || label || native.name || "Дата");
    text.setAttribute("aria-describedby", `${native.getAttribute("aria-describedby") ?? ""} ${message.id}`.trim());
    if (calendarButton) calendarButton.disabled = this.blocked;
  }

  /** A slip must not open the year 202, but a date of birth has a `min` before 2000. */
  private typedDate(): string | null {
    const { native, text } = this.parts;
    const firstYear = Math.min(2000, Number.parseInt(native.min, 10) || 2000);
    return readValue(text.value, this.length, firstYear, this.committed);
  }

  private problem(): string {
    const { native } = this.parts;
    const typed = this.parts.text.value;
    if (this.composing) return "Завершите ввод даты";
    if (this.unfinished && typed && !this.typedDate()) {
      if (this.length === DATE_TIME_SLOTS) return "Укажите дату и время: дд.мм.гггг чч:мм";
      return typed.includes("_") ? "Введите дату полностью: дд.мм.гггг" : "Укажите существующую дату: дд.мм.гггг";
    }
    if (native.validity.rangeUnderflow) return `Дата не раньше ${shownText(native.min)}`;
    if (native.validity.rangeOverflow) return `Дата не позже ${shownText(native.max)}`;
    if (native.validity.stepMismatch) return "Дата вне допустимого диапазона";
    return native.required && !typed ? "Укажите дату" : "";
  }
}
