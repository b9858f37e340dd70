import { isRendered } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";

export interface DateFieldParts {
  /** Keeps the ISO value that forms and screens read. */
  native: HTMLInputElement;
  wrapper: HTMLElement;
  text: HTMLInputElement;
  message: HTMLElement;
  calendarButton: HTMLButtonElement | null;
}

const OPEN_CALENDAR = "Открыть календарь";

// Drawn here rather than taken from the icon set, so that it is there from the first paint.
const CALENDAR = html`<svg viewBox="0 0 24 24" width="18" height="18" fill="none" stroke="currentColor" stroke-width="1.75" stroke-linecap="round" aria-hidden="true"><rect x="3.5" y="5" width="17" height="16" rx="2.5"/><path d="M8 3v4M16 3v4M3.5 10h17M8 14h1M15 14h1M8 17.5h1M11.5 14h1M11.5 17.5h1"/></svg>`;

let fieldCount = 0;

export const hasTime = ({ type }: HTMLInputElement) => type === "datetime-local";

function create<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Record<string, string>,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) if (value) element.setAttribute(name, value);
  return element;
}

export function openPicker(native: HTMLInputElement): void {
  if (native.disabled || native.readOnly) return;
  try {
    native.showPicker();
  } catch {
    native.focus({ preventScroll: true });
    native.click();
  }
}

function createCalendarButton(native: HTMLInputElement, wrapper: HTMLElement): HTMLButtonElement {
  const button = create("button", {
    class: "rudate-picker-button",
    type: "button",
    title: OPEN_CALENDAR,
    "aria-label": OPEN_CALENDAR,
    "aria-controls": native.id,
    "data-calendar-for": native.id,
  });
  button.innerHTML = CALENDAR.markup;
  wrapper.classList.add("rudate-has-picker");

  if (typeof native.showPicker !== "function") {
    // The button is only a picture here: the tap goes through it to the native field.
    wrapper.classList.add("rudate-native-picker");
    button.tabIndex = -1;
    button.setAttribute("aria-hidden", "true");
    if (!native.hasAttribute("aria-label")) native.setAttribute("aria-label", OPEN_CALENDAR);
    return button;
  }

  // A press that moved the focus would raise a phone's keyboard over the calendar.
  button.addEventListener("mousedown", (event) => event.preventDefault());
  button.addEventListener("click", (event) => {
    event.preventDefault();
    event.stopPropagation();
    openPicker(native);
  });
  return button;
}

function copyIndent(native: HTMLElement, text: HTMLElement): void {
  const { borderLeftWidth, paddingLeft } = getComputedStyle(native);
  const indent = Number.parseFloat(borderLeftWidth) + Number.parseFloat(paddingLeft);
  if (Number.isFinite(indent)) text.style.setProperty("--rudate-indent", `${indent}px`);
}

/**
 * The workday's date has another padding in the bar of another screen. The observer is told after a layout and before
 * its paint, when measuring costs nothing.
 */
function followIndent(native: HTMLElement, text: HTMLElement): void {
  new ResizeObserver(() => isRendered(native) && copyIndent(native, text)).observe(native);
}

/** Puts the native field into a wrapper, under the text field that people see and type in. */
export function wrapDateInput(native: HTMLInputElement): DateFieldParts {
  const hadFocus = document.activeElement === native;
  const wrapper = create("span", { class: "rudate" });
  // No length limit: with one, some on-screen keyboards do not report an edit of a full date at all.
  const text = create("input", {
    class: "rudate-edit",
    type: "text",
    placeholder: hasTime(native) ? "дд.мм.гггг чч:мм" : "дд.мм.гггг",
    autocomplete: "off",
    spellcheck: "false",
    inputmode: "numeric",
    "data-rudate-for": native.id,
  });
  const message = create("small", { class: "rudate-error", id: `ruDateError${++fieldCount}` });
  const calendarButton = native.dataset.calendarButton === "1" ? createCalendarButton(native, wrapper) : null;

  native.dataset.rudate = "1";
  // One stop for Tab. Otherwise the hidden native text and the calendar's icon would each be one of their own.
  if (typeof native.showPicker === "function") native.tabIndex = -1;
  native.replaceWith(wrapper);
  wrapper.append(native, text, ...(calendarButton ? [calendarButton] : []), message);

  const host = wrapper.closest(".date-control, .dp-date-picker");
  host?.classList.add("rudate-host");
  host?.closest(".dp-date-tabs")?.classList.add("rudate-tabs");

  followIndent(native, text);
  if (hadFocus) text.focus({ preventScroll: true });
  return { native, wrapper, text, message, calendarButton };
}
