// A question that follows a press in one record of many says which one it is about: a list may have moved, and whoever hears the page
// sees no row behind it. Every module test looks for that, whatever it presses. A record is known by its neighbours, which have the
// same button.
import { topDialog } from "../../lib/dom/modal-dialog";
import { DISCARD_QUESTION } from "../../lib/screen/modal";

const CONTROLS = "button, select, input, a[href], summary";
/** These choose what the screen shows. */
const VIEWS = "[role=tab], [aria-selected], [aria-current]";

/** What tells the record in which was pressed last from most of its neighbours. */
let about = new Set<string>();
let hasSums = false;
const unnamed = new Set<string>();

const wordsIn = (text = "") => text.toLowerCase().match(/\p{L}+|[1-9]\d*/gu) ?? [];

/** Names change their endings: «Нина Соболева», «уволить Нину Соболеву». */
function isSameWord(one: string, other: string): boolean {
  const stem = Math.max(3, Math.min(one.length, other.length) - 2);
  return one === other || (/^\p{L}{3}/u.test(one) && one.slice(0, stem) === other.slice(0, stem));
}

function wordsOf(record: Element): string[] {
  const fields = [...record.querySelectorAll<HTMLInputElement>("input, textarea")];
  // A name that is being retyped is still the record's.
  const texts = fields.flatMap(({ value, defaultValue }) => [value, defaultValue]);
  const nodes = document.createNodeIterator(record, NodeFilter.SHOW_TEXT);
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) texts.push(node.textContent ?? "");
  return wordsIn(texts.join(" "));
}

function kindOf(control: Element): string {
  const marks = control.getAttributeNames().filter((name) => name.startsWith("data-"));
  const [label] = (control instanceof HTMLInputElement && control.labels) || [];
  const name = wordsIn(control.ariaLabel ?? (label ?? control).textContent ?? "")[0];
  return `${control.tagName} ${marks} ${control.getAttribute("name")} ${name}`;
}

/** What is asked of whoever leaves is about no record. */
export function forgetPress(): void {
  about = new Set();
}

function notePress({ target }: Event): void {
  const control = target instanceof Element ? target.closest(CONTROLS) : null;
  if (!control || control.closest("#confirmDialog, #dangerActionDialog, #appPromptDialog")) return;
  forgetPress();
  if (control.matches(VIEWS)) return;
  const kind = kindOf(control);
  const hasIt = (place: Element) => [place, ...place.querySelectorAll(CONTROLS)].some((each) => kindOf(each) === kind);
  for (let place: Element = control; place.parentElement && !about.size; place = place.parentElement) {
    if (place.matches("dialog, [data-route-page], [data-portal-view]")) return;
    const { tagName } = place;
    const others = [...place.parentElement.children].filter((each) => each !== place && each.tagName === tagName);
    const neighbours = others.filter(hasIt).map((each) => new Set(wordsOf(each)));
    const isOwn = (word: string) => neighbours.filter((words) => words.has(word)).length * 2 < neighbours.length;
    about = new Set(wordsOf(place).filter(isOwn));
    hasSums = /[₽₸]/.test(place.textContent ?? "");
  }
}

for (const type of ["click", "change"]) document.addEventListener(type, notePress, true);

/** What is heard of the dialog when it opens. */
function heardOf(dialog: Element): string {
  const ids = ["labelledby", "describedby"].flatMap((tie) => dialog.getAttribute(`aria-${tie}`)?.split(/\s+/) ?? []);
  return ids.map((id) => document.getElementById(id)?.textContent ?? "").join(" ");
}

/** The same question, looked at once it is asked. */
export function named<About extends unknown[], Answer>(ask: (...about: About) => Answer): (...about: About) => Answer {
  return (...words) => {
    const answer = ask(...words);
    // It is about what stands typed in a form, whatever was pressed.
    if (words[0] === DISCARD_QUESTION) return answer;
    const dialog = topDialog();
    const heard = dialog ? heardOf(dialog) : "";
    const isNamed = wordsIn(heard).some((word) => [...about].some((own) => isSameWord(own, word)));
    if (about.size && !isNamed) unnamed.add(`«${heard.trim()}» is about ${[...about].slice(0, 8).join(" ")}`);
    return answer;
  };
}

/** The same for a message that something was done to a record in which sums stand. */
export function noteDone(message: string, kind?: string): void {
  const isNamed = wordsIn(message).some((word) => [...about].some((own) => isSameWord(own, word)));
  if (kind === "success" && hasSums && about.size && !isNamed)
    unnamed.add(`«${message}» is about ${[...about].slice(0, 8).join(" ")}`);
}

/** Once a test has ended. */
export function demandNamedQuestions(): void {
  const found = [...unnamed];
  unnamed.clear();
  forgetPress();
  if (found.length)
    throw new Error(`A question or a message does not say which record it is about:\n${found.join("\n")}`);
}
