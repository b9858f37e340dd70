/*
 * Drives the real paste listener with made-up pages and records where the pictures end up. `paste`
 * builds the page, configures the bridge with recording handlers, sends one paste event and sums
 * up the result as text. File inputs report through their change handlers and the bridge through
 * its methods, so one string tells which way was taken and whether the event was cancelled. The
 * table covers the choice of place; the last two tests cover file names and the way round an input
 * that cannot be fed.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type ClipboardBridge, clipboardUploads } from "./clipboard-uploads";

/**
 * Only the markup is required; `state` and `bridge` are laid over the defaults in `paste`.
 */
interface Situation {
  markup: string;
  state?: Partial<ReturnType<ClipboardBridge["getState"]>>;
  text?: string;
  names?: string[];
  bridge?: Partial<ClipboardBridge>;
}

// One test freezes the clock; this gives the real one back even when that test fails.
afterEach(() => vi.useRealTimers());

/** Pastes at `[data-here]`, else at the body; answers who received what, and whether the event was taken. */
function paste({ markup, state, text, names = ["a.png", "b.png"], bridge }: Situation): string {
  const received: string[] = [];
  // Adds to the list in the order of arrival, so a picture delivered twice would show up as a
  // second entry.
  const note = (who: unknown, files: Iterable<File>) => received.push(`${who}: ${[...files].map(({ name }) => name)}`);
  // Replaces the page left by the case before, so that no old card or dialog can be chosen.
  document.body.innerHTML = markup;
  for (const input of document.querySelectorAll("input")) {
    // An input is reported only if it both got files and sent `change`. Gallery inputs have no id
    // and go by their gallery's.
    input.onchange = () => note(input.id || input.dataset.galleryUpload, input.files ?? []);
  }
  clipboardUploads.configure({
    getState: () => ({ route: "today", portalMode: false, portalTab: "", ...state }),
    canAttachShipmentReceipt: () => true,
    taskAttachFilesToTask: (id, files) => note(`task ${id}`, files),
    uploadExpenseReceiptFile: (id, files) => note(`expense ${id}`, files),
    finbUploadFiles: (id, files) => note(`card ${id}`, files),
    ...bridge,
  });
  // Runs again for each case on the same document. Since a repeated listener is added only once, a
  // picture is still received once.
  clipboardUploads.bind();
  const clipboardData = new DataTransfer();
  for (const name of names) clipboardData.items.add(new File(["x"], name, { type: "image/png" }));
  if (text) clipboardData.setData("text/plain", text);
  // Without `cancelable` the event could not be prevented and would always read as left; without
  // `bubbles` it would not reach the document's listener.
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  (document.querySelector("[data-here]") ?? document.body).dispatchEvent(event);
  // When nobody received anything the list is empty, and the outcome is the last word alone.
  return [...received, event.defaultPrevented ? "taken" : "left"].join("; ");
}

/**
 * The cursor stands in a text field here, unlike in `task` below, where the dialog itself is the
 * target. The pair shows that text beside a picture matters only in a text field.
 */
const taskDialog =
  '<dialog open id="taskDialog"><textarea data-here></textarea><input type="file" id="taskAttachFile" multiple></dialog>';
/**
 * `pane` can hide the paragraph around the input, as on another tab. The input itself is hidden
 * either way, so only its parent can tell the tabs apart.
 */
const profile = (pane: string) =>
  `<dialog open id="profileDialog" data-here><p ${pane}><input type="file" id="avatarInput" hidden></p></dialog>`;
const openTask = (id: number) => `<div class="tsk-card is-open" data-tsk-id="${id}"></div>`;
/**
 * `flag` takes `disabled`, which marks a gallery that must not be chosen.
 */
const gallery = (id: string, flag = "") =>
  `<div class="gallery-card"><input type="file" multiple data-gallery-upload="${id}" ${flag}></div>`;
const photos = { portalMode: true, portalTab: "photos" };
const task = {
  markup: '<dialog open id="taskDialog" data-here><input type="file" id="taskAttachFile" multiple></dialog>',
};

// Each row holds the place, the situation and the expected report. The book card has both card
// classes, so it also proves that `.finb-card` is asked first. With two equal candidates nothing
// is guessed and the paste is left alone.
test.each<[string, Situation, string]>([
  ["a dialog's field", { markup: taskDialog }, "taskAttachFile: a.png,b.png; taken"],
  ["a text field, with text beside the picture", { markup: taskDialog, text: "ячейка" }, "left"],
  ["no text field, with text beside the picture", { ...task, text: "x" }, "taskAttachFile: a.png,b.png; taken"],
  [
    "an unknown dialog over a task",
    { markup: `${openTask(1)}<dialog open data-here></dialog>`, state: { route: "tasks" } },
    "left",
  ],
  ["the profile tab", { markup: profile("") }, "avatarInput: a.png; taken"],
  ["another tab of the profile", { markup: profile("hidden") }, "left"],
  ["the only open task", { markup: openTask(7), state: { route: "tasks" } }, "task 7: a.png,b.png; taken"],
  [
    "the photographer's own sheet of tasks",
    { markup: `<dialog open><input data-here>${openTask(9)}</dialog>`, state: { portalMode: true } },
    "task 9: a.png,b.png; taken",
  ],
  ["two open tasks", { markup: openTask(7) + openTask(8), state: { route: "tasks" } }, "left"],
  ["a book card", { markup: '<p class="finb-card expense-card" data-id="5" data-here>' }, "card 5: a.png,b.png; taken"],
  ["an expense", { markup: '<p class="expense-card" data-id="6" data-here>' }, "expense 6: a.png,b.png; taken"],
  [
    "the only live gallery",
    { markup: gallery("old", "disabled") + gallery("new"), state: photos },
    "new: a.png,b.png; taken",
  ],
  ["two live galleries", { markup: gallery("a") + gallery("b"), state: photos }, "left"],
  ["a hovered shipment day", { markup: taskDialog, state: { shipHoverDate: "2026-07-14" } }, "left"],
])("a paste into %s", (_place, situation, outcome) => {
  expect(paste(situation)).toBe(outcome);
});

test("screenshots get names of their own", () => {
  // The clock is fixed because the name is made from it: 09:05:03 becomes `090503`. Only the
  // general name `Image.PNG` is replaced, while the second file keeps its own.
  vi.useFakeTimers({ now: new Date("2026-07-14T09:05:03Z") });
  expect(paste({ ...task, names: ["Image.PNG", "чек.png"] })).toBe(
    "taskAttachFile: screenshot-20260714-090503-1.png,чек.png; taken",
  );
});

test("where an input cannot be fed, the screen's handler is called", () => {
  const taskAttachFromInput = vi.fn();
  // Acts as a browser that lets no `DataTransfer` be built, which sends the files to the handler
  // instead of the input.
  const getDataTransferConstructor = () => {
    throw new TypeError("Illegal constructor");
  };
  // No input is named in the outcome: it was never fed, yet the paste counts as taken.
  expect(paste({ ...task, bridge: { taskAttachFromInput, getDataTransferConstructor } })).toBe("taken");
  // The handler gets both pictures in one call, as a list.
  expect(taskAttachFromInput.mock.calls[0]?.[0]).toHaveLength(2);
});
