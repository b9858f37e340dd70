// The faces in the top bar, and the popover that lists the people and shows where one of them is.
import { closest, onAttention } from "../../lib/dom/dom";
import { setMobileMenu } from "../../lib/dom/mobile-menu";
import { paint } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { host, state } from "./page";
import { lineHtml, listHtml, profileHtml, stackHtml } from "./people-markup";

const ROW = "[data-presence-uid]";

/** On phones and upright tablets more would not fit into the bar's one row. */
const ONE_FACE = matchMedia("(max-width: 1000px)");

/** Empty while the list is shown. */
let profileUid = "";

/**
 * Looked up at each call and possibly undefined, so the callers use optional chaining.
 */
function popover(): HTMLElement | undefined {
  return globals.elements.presencePopover;
}

/** On phones, whose bar has no room for faces, the menu has a line in their place. */
function menuLine(): HTMLElement | null {
  return document.getElementById("presenceLine");
}

/**
 * A missing popover counts as closed.
 */
function isOpen(): boolean {
  return popover()?.hidden === false;
}

function focusInPopover(selector: string): void {
  popover()?.querySelector<HTMLElement>(selector)?.focus();
}

/**
 * Clearing the uid here makes the popover open on the list, whichever profile was shown last.
 */
function setOpen(open: boolean): void {
  profileUid = "";
  popover()?.toggleAttribute("hidden", !open);
  globals.elements.presenceStack?.setAttribute("aria-expanded", String(open));
}

function closeToStack(): void {
  setOpen(false);
  globals.elements.presenceStack?.focus();
}

function renderPresencePopover(): void {
  const people = state.presenceActive;
  // The check for an empty profileUid keeps a person whose uid is empty from being taken as
  // chosen. If the person shown has gone offline, the view falls back to the list.
  const person = people.find(({ uid }) => profileUid && uid === profileUid);
  if (!person) profileUid = "";
  patch(popover(), person ? profileHtml(person) : listHtml(people));
}

export function renderPresenceStack(): void {
  const stack = globals.elements.presenceStack;
  const people = state.presenceActive;
  if (!stack) return;
  stack.toggleAttribute("hidden", !people.length);
  paint(stack, stackHtml(people, ONE_FACE.matches ? 1 : 5));
  menuLine()?.toggleAttribute("hidden", !people.length);
  paint(menuLine(), lineHtml(people));
  stack.setAttribute("aria-label", `Сейчас в сети: ${people.map(({ name }) => name).join(", ")}`);
  // An empty list closes the popover; otherwise an open one is redrawn and keeps the profile it
  // shows.
  if (!people.length) setOpen(false);
  else if (isOpen()) renderPresencePopover();
}

/**
 * The city is switched before the hash changes, so the screen opens in the right city. An empty or
 * already current city skips the switch.
 */
async function goToPresence(city: string | undefined, route: string): Promise<void> {
  setOpen(false);
  try {
    // A switch that is refused has told the person why.
    if (city && city !== host.city.code() && (await host.city.select(city)) === false) return;
    location.hash = `#${route}`;
  } catch {
    host.toast("Не удалось перейти к экрану сотрудника", "error");
  }
}

/**
 * Focus comes last because the element it looks for may exist only after the redraw.
 */
function showView(uid: string, focus: string): void {
  profileUid = uid;
  renderPresencePopover();
  focusInPopover(focus);
}

function handlePopoverClick(event: Event): void {
  // The clicked element is about to be replaced; the page would then take the click for one outside.
  event.stopPropagation();
  const marks = closest(event, "button")?.dataset ?? {};
  // Going back puts the focus on the row of the person just viewed. The selector is built before
  // showView clears profileUid, and the uid is escaped because it stands inside a quoted attribute
  // value.
  if ("presenceClose" in marks) closeToStack();
  else if ("presenceBack" in marks) showView("", `[data-presence-uid="${CSS.escape(profileUid)}"]`);
  else if (marks.presenceRoute) goToPresence(marks.presenceCity, marks.presenceRoute);
  else if (marks.presenceUid) showView(marks.presenceUid, "[data-presence-back]");
}

function moveBetweenRows(event: KeyboardEvent): void {
  const rows = [...(popover()?.querySelectorAll<HTMLElement>(ROW) ?? [])];
  const at = rows.findIndex((row) => row.matches(":focus"));
  const last = rows.length - 1;
  // Arrows wrap around: with three rows, ArrowDown on row 2 goes to 0 and ArrowUp on row 0 goes to
  // 2. With no row focused `at` is -1, so ArrowDown starts at the first and ArrowUp at the last.
  const targets: Record<string, number> = {
    Home: 0,
    End: last,
    ArrowDown: at === last ? 0 : at + 1,
    ArrowUp: at > 0 ? at - 1 : last,
  };
  // Other keys, and the profile view with its lack of rows, find no target and keep their normal
  // behaviour.
  const next = rows[targets[event.key] ?? -1];
  if (!next) return;
  event.preventDefault();
  next.focus();
}

/**
 * Meant to run once: a second call would add a second toggle, and one click would open the popover
 * and shut it again.
 */
export function wireStack(onOpen: () => void): void {
  const stack = globals.elements.presenceStack;
  if (!stack) return;

  function toggle(): void {
    // Opens only when there is somebody to list. The known people are drawn at once, and onOpen
    // then asks for fresher data.
    setOpen(!isOpen() && state.presenceActive.length > 0);
    if (!isOpen()) return;
    renderPresencePopover();
    onOpen();
  }

  stack.setAttribute("aria-haspopup", "dialog");
  stack.setAttribute("aria-controls", "presencePopover");
  popover()?.setAttribute("aria-labelledby", "presenceHeading");
  // Brings `hidden` and aria-expanded into agreement before the first click.
  setOpen(false);
  stack.addEventListener("click", toggle);
  stack.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    // Keeps Space from scrolling and a native button from adding its own click, which would toggle
    // a second time.
    event.preventDefault();
    toggle();
    focusInPopover(ROW);
  });
  menuLine()?.addEventListener("click", () => {
    setMobileMenu(false);
    toggle();
    focusInPopover(ROW);
  });
  popover()?.addEventListener("click", handlePopoverClick);
  popover()?.addEventListener("keydown", moveBetweenRows);
  // Attention elsewhere closes the popover without moving the focus, while Escape returns it to
  // the faces.
  onAttention((event) => isOpen() && !closest(event, ".presence-wrap, .presence-line") && setOpen(false));
  document.addEventListener("keydown", (event) => event.key === "Escape" && isOpen() && closeToStack());
  // Crossing 1000px changes the number of faces between 1 and 5 without waiting for a heartbeat.
  ONE_FACE.addEventListener("change", renderPresenceStack);
}
