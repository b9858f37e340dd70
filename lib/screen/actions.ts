/**
 * What the controls of a screen do, by their `data-` marks. One listener per kind of event, so the markup may be
 * painted at any time.
 *
 *   bindActions(host, elements.payrollPage, {
 *     click: { "pay-open": (id) => dialog.open(rowOf(id)), "month-step": (step) => stepMonth(Number(step)) },
 *     change: { "decade-plan": (decade, field) => savePlan(decade, field.value) },
 *   });
 *
 * The mark nearest to the event wins, so a button in a row does not open the row as well. A marked element that is
 * no button answers Enter and Space once it has a `tabindex`. What a handler throws is shown as a toast.
 */
import type { Host } from "../../contracts/host";
import { errorMessage } from "../parse";
import { type Field, isField } from "./form-fields";

/** By the mark's name without "data-". The handler hears the mark's value. */
type Handlers<Control, Kind> = Readonly<Record<string, (value: string, control: Control, event: Kind) => unknown>>;

export interface Actions {
  click?: Handlers<HTMLElement, MouseEvent>;
  /** A typed value is committed: on Enter and on leaving the field. */
  change?: Handlers<Field, Event>;
  input?: Handlers<Field, Event>;
}

const OWN_CONTROL = "a[href], button, input, select, textarea, label, summary";
const INERT = ":disabled, [aria-disabled=true], [aria-busy=true]";

const DOUBLE_PRESS_MS = 400;
/** When each control that says whether it is on was pressed last. */
const switched = new WeakMap<Element, number>();

/** A double click is one decision: its second half would take off the mark that the first has set. */
function isSecondHalf(control: Element, { detail, timeStamp }: MouseEvent): boolean {
  if (!control.matches("[aria-pressed], [aria-checked]")) return false;
  if (detail > 1 || timeStamp - (switched.get(control) ?? -DOUBLE_PRESS_MS) < DOUBLE_PRESS_MS) return true;
  switched.set(control, timeStamp);
  return false;
}

/** Until the host's signal fires; pass a visit's for controls that live only that long. */
export function bindActions(
  host: Pick<Host, "toast" | "signal">,
  root: HTMLElement,
  actions: Actions,
  signal = host.signal,
): void {
  const markOf = (element: Element, handlers: object = {}) =>
    Object.keys(handlers).find((mark) => element.hasAttribute(`data-${mark}`));

  async function run<Control extends Element, Kind>(
    handlers: Handlers<Control, Kind> | undefined,
    control: Control,
    event: Kind,
  ): Promise<void> {
    const mark = markOf(control, handlers);
    if (!mark || control.matches(INERT)) return;
    try {
      await handlers?.[mark]?.(control.getAttribute(`data-${mark}`) ?? "", control, event);
    } catch (error) {
      console.error(`[action] ${mark}`, error);
      host.toast(errorMessage(error, "Ошибка"), "error");
    }
  }

  function onClick(event: MouseEvent): void {
    for (const element of event.composedPath()) {
      if (!(element instanceof HTMLElement)) continue;
      if (markOf(element, actions.click))
        return void (isSecondHalf(element, event) || run(actions.click, element, event));
      // A link or a field inside a marked row does its own job.
      if (element === root || element.matches(OWN_CONTROL)) return;
    }
  }

  function onKey(event: KeyboardEvent): void {
    const { target, key } = event;
    if (event.defaultPrevented || (key !== "Enter" && key !== " ") || !(target instanceof HTMLElement)) return;
    if (!markOf(target, actions.click)) return;
    // The browser presses a button by itself, and again and again while Enter is held: a mark would be set and taken back.
    if (target.matches("button") && event.repeat) event.preventDefault();
    if (target.matches(OWN_CONTROL)) return;
    event.preventDefault();
    if (!event.repeat) target.click();
  }

  root.addEventListener("click", onClick, { signal });
  root.addEventListener("keydown", onKey, { signal });
  for (const type of ["change", "input"] as const) {
    const onField = (event: Event) => isField(event.target) && run(actions[type], event.target, event);
    if (actions[type]) root.addEventListener(type, onField, { signal });
  }
}
