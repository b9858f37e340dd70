/**
 * A new record's form begins with the draft that was left last, which may be another one by now. It is offered: its name is
 * selected, and whoever types over that begins anew, with none of the old one's fields.
 */
export function offerDraft(name: HTMLInputElement | HTMLTextAreaElement | null, beginAnew: () => void): void {
  if (!name?.value) return;
  const offered = name.value;
  function hear(event: Event): void {
    const isWhole = name?.selectionStart === 0 && name.selectionEnd === name.value.length;
    // What is being typed then goes into the empty field.
    if (name?.value && isWhole && event instanceof InputEvent && event.inputType.startsWith("insert")) beginAnew();
  }
  name.addEventListener("beforeinput", hear, { once: true });
  // Whoever presses there again means to go on with it. The browser puts the caret only after the event.
  name.addEventListener("click", () => setTimeout(() => name.value === offered && name.select()), { once: true });
  if (name === document.activeElement) name.select();
}
