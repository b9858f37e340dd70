// What stands under the hand may change just before a press: a row leaves, a sheet closes, a colleague's change arrives. The
// press was meant for what had stood there, and does nothing. Enter needs no guard: the focus of a control that has gone
// goes to one that decides nothing (`lib/dom/hold-place.ts`).
import { isEntryField } from "../../lib/dom/dom";
import { MEANT_MS, showNotTaken } from "../../lib/dom/not-taken";

const CONTROLS = "a, button, input, select, textarea, summary, label, [tabindex='0']";
const SWITCHES = "[type=checkbox], [type=radio], [type=button], [type=submit]";
/** They decide nothing. But whoever has pressed twice in a sheet would leave the screen by the bar beneath it. */
const CHOOSING = "a, summary, [role=tab], [aria-expanded]";
/** A hand that presses twice at one place comes as near as that. */
const NEAR_PX = 20;
/** By then what glides or unfolds has come to rest. */
const AT_REST_MS = 300;

const now = () => performance.now();

function controlAbove(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest(CONTROLS) : null;
}

/** A press beside a dialog's controls, or on its backdrop, is meant for it, too. */
function aimAt(target: EventTarget | null): Element | null {
  return controlAbove(target) ?? (target instanceof Element ? target.closest("dialog") : null);
}

const recordOf = (control: Element) => control.closest<HTMLElement>("[data-key], [data-id]")?.dataset;

/** Also one that was only painted anew. */
function isSame(one: Element | null, other: Element | null): boolean {
  if (one === other || !one || !other) return one === other;
  const [record, another] = [recordOf(one), recordOf(other)];
  return one.isEqualNode(other) && record?.key === another?.key && record?.id === another?.id;
}

/** Where the hand is, and what stands there. */
let place = { x: -1, y: -1 };
let there: Element | null = null;
/** What the person has seen there before the page moved. */
let meant: Element | null = null;
let movedAt = Number.NEGATIVE_INFINITY;
let scrolledAt = Number.NEGATIVE_INFINITY;
let pressedAt = 0;
/** A press on a label is followed by the click of its field. */
let isJudged = false;
let hasChanged = false;

function look(): void {
  hasChanged = false;
  const present = aimAt(document.elementFromPoint(place.x, place.y));
  // Whoever scrolls sees the page move.
  if (!isSame(present, there) && now() - scrolledAt > MEANT_MS) {
    if (now() - movedAt > MEANT_MS) meant = there;
    movedAt = now();
  }
  there = present;
}

let atRest: ReturnType<typeof setTimeout> | undefined;

/** After the frame, so that the page is not laid out for this. */
function noteChange(): void {
  if (hasChanged) return;
  hasChanged = true;
  requestAnimationFrame(() => setTimeout(look));
  clearTimeout(atRest);
  atRest = setTimeout(look, AT_REST_MS);
}

const isNear = ({ clientX, clientY }: MouseEvent) => Math.hypot(clientX - place.x, clientY - place.y) < NEAR_PX;

function followHand(event: PointerEvent): void {
  if (hasChanged) look();
  if (event.type === "pointerdown") [pressedAt, isJudged] = [now(), false];
  if (isNear(event) && now() - movedAt < MEANT_MS) return;
  place = { x: event.clientX, y: event.clientY };
  there = aimAt(event.target);
  movedAt = Number.NEGATIVE_INFINITY;
}

function judge(event: MouseEvent): void {
  const control = controlAbove(event.target);
  // A key's click has no place.
  if (!event.isTrusted || !event.detail || !control || (isEntryField(control) && !control.matches(SWITCHES))) return;
  if (isJudged) return;
  isJudged = true;
  if (hasChanged) look();
  if (pressedAt - movedAt > MEANT_MS || !isNear(event) || !meant || isSame(control, meant)) return;
  if (control.matches(CHOOSING) && !meant.closest("dialog")) return;
  // What the person has opened themselves is no surprise; a double click is kept out of it by `ignoreOpeningPress`.
  const dialog = control.closest("dialog");
  if (dialog && !dialog.contains(meant)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  showNotTaken(control);
}

const attributeFilter = ["hidden", "open"];
new MutationObserver(noteChange).observe(document, {
  subtree: true,
  childList: true,
  attributes: true,
  attributeFilter,
});
for (const type of ["pointermove", "pointerdown"] as const) addEventListener(type, followHand, true);
for (const type of ["wheel", "touchmove"])
  addEventListener(type, () => (scrolledAt = now()), { capture: true, passive: true });
addEventListener("click", judge, true);
