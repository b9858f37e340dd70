/**
 * A new record's form begins with what was left in it last, which may be about somebody else by now. So its name is selected:
 * whoever types over that first begins anew, and whoever does anything else first goes on with the draft.
 */
export function offerDraft(name: HTMLInputElement | HTMLTextAreaElement | null, beginAnew: () => void): void {
  if (!name?.value) return;
  const offer = new AbortController();
  function end({ type, target }: Event): void {
    offer.abort();
    const isWhole = name?.selectionStart === 0 && name.selectionEnd === name.value.length;
    // What is being typed then goes into the empty field.
    if (type === "beforeinput" && target === name && isWhole) beginAnew();
  }
  for (const type of ["beforeinput", "input"]) name.form?.addEventListener(type, end, { signal: offer.signal });
  if (name === document.activeElement) name.select();
}
