/*
 * Turns the text field's browser events into mask edits and hands them to the DateField. Usually
 * beforeinput applies the edit and cancels the browser's own. Where that is impossible, as in a
 * composition, the slots and selection from before are kept in field.pending, and the edit is
 * replayed on them once the browser has changed the text. Enter commits, and losing the focus
 * calls leave.
 */
import type { DateField } from "./field";
import { type Edit, lengthOf } from "./mask";
import { openPicker } from "./parts";

const INSERTIONS = ["insertText", "insertReplacementText", "insertFromPaste"];

function take(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** The text field's reactions. Its own events stop there: the page hears only the native field. */
export function listenToTyping(field: DateField): void {
  const { text } = field.parts;

  function atSelection(inputType: string, data: string): Edit {
    return { inputType, data, start: text.selectionStart ?? 0, end: text.selectionEnd ?? 0 };
  }

  function replayPending(composed?: string): void {
    const { pending } = field;
    field.pending = null;
    // Replaying starts from the slots saved before the browser's change. With no pending edit, or
    // one that is refused, the text is read as it stands.
    const taken = pending && field.apply({ ...pending.edit, data: composed ?? pending.edit.data }, pending.slots);
    if (!taken) field.readText();
  }

  text.addEventListener("beforeinput", (event) => {
    if (field.composing) return;
    field.pending = null;
    const data = event.data ?? event.dataTransfer?.getData("text/plain") ?? "";
    if (!event.inputType.startsWith("delete") && !(data && INSERTIONS.includes(event.inputType))) return;
    const edit = atSelection(event.inputType, data);
    // A refused insertText is still cancelled, so a letter never appears. Other refused edits go
    // through and are read at the input event.
    if (!event.cancelable) field.pending = { slots: field.slots, edit };
    else if (field.apply(edit) || edit.inputType === "insertText") take(event);
  });

  text.addEventListener("input", (event) => {
    event.stopPropagation();
    if (field.composing) field.markEdited();
    else replayPending();
  });

  text.addEventListener("paste", (event) => {
    const pasted = event.clipboardData?.getData("text/plain");
    if (!pasted || field.blocked) return;
    event.preventDefault();
    if (field.apply(atSelection("insertFromPaste", pasted))) return;
    // A paste that the mask refuses is shown, cut to 10 or 16 characters, and judged as text.
    text.value = pasted.slice(0, lengthOf(field.length));
    field.readText();
  });

  text.addEventListener("compositionstart", () => {
    field.composing = true;
    field.pending = { slots: field.slots, edit: atSelection("insertReplacementText", "") };
  });

  text.addEventListener("compositionend", (event) => {
    field.composing = false;
    if (!event.data) field.pending = null;
    replayPending(event.data);
    // The focus may have gone before the composition settled the text, so leaving is handled here
    // too.
    if (document.activeElement !== text) field.leave();
  });

  text.addEventListener("keydown", (event) => {
    if (event.altKey && event.key === "ArrowDown") {
      take(event);
      openPicker(field.parts.native);
      return;
    }
    // Enter during a composition belongs to the input method and must not commit.
    if (event.key !== "Enter" || event.isComposing || field.composing) return;
    take(event);
    if (field.commit()) text.blur();
  });

  text.addEventListener("blur", () => field.leave());
  // The date controls around the field open the calendar on a click; a tap into the text must not.
  for (const type of ["click", "change"]) text.addEventListener(type, (event) => event.stopPropagation());
}
