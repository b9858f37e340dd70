// A browser with a 12-hour clock makes 23:20 of 11:20 that is typed over 16:00. There a time is typed as a text, as the workday's are.
import { parseTimeInput } from "../../lib/domain/typed-time";

const TIME_FIELD = "input[type=time]";
const TYPED = "data-typed-time";

/** A phone's wheel asks for the half of the day by itself. */
function readsTypedTimesWrongly(): boolean {
  const { hour12 } = new Intl.DateTimeFormat(undefined, { hour: "numeric" }).resolvedOptions();
  return hour12 === true && !matchMedia("(pointer: coarse)").matches;
}

function makeText(field: HTMLInputElement): void {
  const { value } = field;
  field.toggleAttribute(TYPED, true);
  Object.assign(field, { type: "text", inputMode: "numeric", placeholder: "чч:мм", autocomplete: "off", value });
}

/** Like the browser's own field, it holds a whole time or nothing. */
function complete({ target }: Event): void {
  if (target instanceof HTMLInputElement && target.hasAttribute(TYPED))
    target.value = parseTimeInput(target.value) ?? "";
}

export function initTimeFields(): void {
  if (!readsTypedTimesWrongly()) return;
  const makeTexts = () => document.querySelectorAll<HTMLInputElement>(TIME_FIELD).forEach(makeText);
  makeTexts();
  new MutationObserver(makeTexts).observe(document.body, { childList: true, subtree: true });
  // Ahead of the screen, which reads the value at the same event.
  addEventListener("change", complete, true);
}
