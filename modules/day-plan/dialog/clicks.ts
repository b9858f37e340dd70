// Every button of the editor, by its `data-dp-…` mark.
import { closest } from "../../../lib/dom/dom";
import { openRecord } from "../../../lib/screen/open-record";
import { flush, retry } from "../autosave";
import { resolveConflict } from "../conflict";
import { editingField, enterField, fieldOf, rowElement } from "../editing";
import { openPointDirectory } from "../points/dialog";
import { failureText } from "../reads";
import { editorOwner } from "../send";
import { type DayPlanEditorState, editable, isCurrent, isSameActor, mobile } from "../state";
import { directory, loadPoints } from "../view/directory";
import { moveField, selectMobileRow } from "../view/narrow";
import { choosePoint } from "../view/point-picker";
import { previewReplacement } from "../view/replacement";
import { weather } from "../view/weather";
import * as commands from "./commands";
import type { PlanRoom } from "./room";

/**
 * The value is the text of the button's mark: data-dp-delete="r1" calls the delete action with
 * "r1". A mark without a value gives an empty string.
 */
type Actions = Readonly<Record<string, (state: DayPlanEditorState, value: string, room: PlanRoom) => unknown>>;

/**
 * A point list loaded within this time opens as it is; an older one opens too, and is loaded again
 * meanwhile.
 */
const POINTS_FRESH_MS = 60_000;

const { renderAndFocus, warn } = commands;

/**
 * Changes the state object in place, because the room and running work hold the same object; a
 * copy would leave them behind.
 */
function repaintWith(state: DayPlanEditorState, changes: Partial<DayPlanEditorState>): void {
  state.view.render(Object.assign(state, changes));
}

/**
 * Closes only after flush has answered truthily and the editor is still the current one. An open
 * replacement goes out through its own confirm button and not as a draft, so it stops the close
 * with a warning instead of being lost silently.
 */
async function saveAndClose(state: DayPlanEditorState, room: PlanRoom): Promise<void> {
  repaintWith(state, { closePrompt: false });
  if (state.replacement) return warn(state, "Сначала подтвердите или отмените замену сотрудника.");
  if ((await flush(state)) && isCurrent(state)) await room.close();
}

/**
 * Success opens the plan afresh with the same options and skips the last paint. Without the bridge
 * the answer is undefined and the editor is just painted again. The awaited opening is inside the
 * try as well, so its failure also ends up in workdayError.
 */
async function resolveWorkday(state: DayPlanEditorState, room: PlanRoom): Promise<void> {
  try {
    const isResolved = await globalThis.TarkelDayPlanBridge?.resolvePendingConflicts(state.options);
    if (isResolved && isCurrent(state)) return void (await room.open(state.options));
  } catch (error) {
    state.workdayError = failureText(error);
  }
  state.view.render(state);
}

async function openEmployee(state: DayPlanEditorState, employeeId: string): Promise<void> {
  const bridge = globalThis.TarkelDayPlanBridge;
  if (!bridge) return warn(state, "Карточка временно недоступна. Обновите CRM.");
  // The editor may have gone while the card was being fetched; a failure is then dropped, as there
  // is no longer a place to show it.
  await bridge.openEmployeeById({ employeeId, city: state.options.city }).catch((error: unknown) => {
    if (isCurrent(state)) warn(state, failureText(error));
  });
}

/**
 * A close that is refused, for instance over unsaved changes, keeps the person here. After the
 * close the check is for the same actor and not for a current editor, since this editor has just
 * been left.
 */
async function leaveFor(state: DayPlanEditorState, room: PlanRoom, route: string): Promise<void> {
  if (!(await room.close()) || !isSameActor(state)) return;
  dispatchEvent(new CustomEvent("tarkel:network-open-city", { detail: { city: state.options.city, route } }));
}

/**
 * Opens the shift's own record on the today screen, under the same two conditions as leaveFor. The
 * plan's business date wins over the date the editor was opened with.
 */
async function moveShift(state: DayPlanEditorState, id: string, room: PlanRoom): Promise<void> {
  const { city, date } = state.options;
  if (!(await room.close()) || !isSameActor(state)) return;
  await openRecord(state.host, {
    route: "today",
    city,
    date: state.plan?.businessDate ?? date,
    record: { kind: "shift", id },
    isDeleted: false,
  });
}

function managePoints(state: DayPlanEditorState): void {
  if (!state.directory?.canManagePoints) return;
  const { city, cityTitle, actorKey } = state.options;
  // One ownership check serves both the directory dialog and the reload after a change, so a late
  // answer is measured against the editor that asked. Only an exact true from loadPoints counts as
  // a successful reload.
  const isOwned = editorOwner(state);
  const onChange = async () => (await loadPoints(state, isOwned)) === true;
  openPointDirectory(state.host, { city, cityTitle, actorKey, isCurrent: isOwned, onChange });
}

/**
 * On a wide screen the row is looked up after the paint, so that scrolling and focus reach the
 * element now in the dialog.
 */
function showPointRow(state: DayPlanEditorState, id: string): unknown {
  if (mobile()) return selectMobileRow(state, id);
  repaintWith(state, { mobileRow: id });
  const row = rowElement(state, id);
  row?.scrollIntoView({ block: "center", behavior: "smooth" });
  return enterField(fieldOf(row, "locationName"));
}

function togglePointList(state: DayPlanEditorState, id: string): void {
  const row = rowElement(state, id);
  // Read before the focus moves, because that move can clear the picker. With row b's list open, a
  // press on row a gives false here and opens a's list; a second press on a gives true and closes
  // it.
  const wasOpen = state.pointPicker?.id === id;
  if (!row) return;
  // The focus moves first: leaving another row's field closes whatever list is open.
  if (mobile()) row.querySelector<HTMLElement>("[data-dp-point-toggle]")?.focus({ preventScroll: true });
  else enterField(fieldOf(row, "locationName"));
  state.pointPicker = wasOpen ? null : { id, query: "", index: -1 };
  state.view.syncStatus(state);
  // Closing the list does not load anything, and neither does opening it during a load. The call
  // is not awaited: the list is already on screen with the points known so far.
  if (!wasOpen && !state.pointsLoading && Date.now() - state.pointsLoadedAt > POINTS_FRESH_MS) void directory(state);
}

function openAddPanel(state: DayPlanEditorState): void {
  // On a phone the chosen row is let go as well, the same as the roster-back button does.
  state.addOpen = true;
  if (mobile()) state.mobileRow = "";
  // A phone keeps its keyboard down until the person taps the search.
  renderAndFocus(state, mobile() ? "[data-dp-close-add]" : "[name=employeeSearch]");
  fieldOf(state.dialog, "employeeSearch")?.scrollIntoView({ block: "nearest" });
}

export function closeAddPanel(state: DayPlanEditorState): void {
  // The blur runs before the search text is emptied, so whatever listens to leaving the field
  // still meets the old state. Focus then lands on the button that opens the panel.
  editingField(state)?.blur();
  renderAndFocus(Object.assign(state, { addOpen: false, search: "" }), "[data-dp-focus-add]");
}

/** These leave the focus in the field, and with it a phone's keyboard. */
const FIELD_NAVIGATION: Actions = {
  "field-prev": (state) => moveField(state, -1),
  "field-next": (state) => moveField(state, 1),
  "field-done": (state) => moveField(state, 0),
};

/**
 * Offered even while a plan is being opened, when the later groups are withheld; otherwise an
 * opening that hangs or fails could be neither closed nor retried.
 */
const ALWAYS: Actions = {
  close: (_state, _value, room) => room.close(),
  "keep-editing": (state) => repaintWith(state, { closePrompt: false }),
  "save-close": (state, _value, room) => saveAndClose(state, room),
  "close-anyway": (state, _value, room) => room.closeWithoutWaiting(state),
  "retry-open": (state, _value, room) => room.open(state.options),
  "resolve-workday": (state, _value, room) => resolveWorkday(state, room),
};

/**
 * Withheld during opening but not tied to editable, so rows, details and people can still be
 * looked at in a plan that does not accept changes.
 */
const WITH_PLAN: Actions = {
  "manage-points": managePoints,
  "weather-retry": weather,
  "select-row": (state, id) => selectMobileRow(state, id, true),
  "next-row": (state, id) => selectMobileRow(state, id),
  "finish-row": (state) => selectMobileRow(state, ""),
  "roster-back": (state) => selectMobileRow(state, ""),
  comment(state, id) {
    // The id must be in comments before the paint, and the focus comes after it, because the note
    // field may appear only with that paint.
    state.comments.add(id);
    state.view.render(state);
    fieldOf(rowElement(state, id), "note")?.focus({ preventScroll: true });
  },
  "point-row": showPointRow,
  "calculate-cancel": (state) => repaintWith(state, { calculationConfirm: null }),
  "replace-cancel": commands.cancelReplacement,
  "open-plan": (state) => renderAndFocus(Object.assign(state, { planExpanded: true }), "[name=teamPlan]"),
  "focus-add": openAddPanel,
  "close-add": closeAddPanel,
  date: (state, date, room) => room.changeDate(state, date),
  // After a failure the same button repeats the failed work; without one it sends what is waiting.
  save(state) {
    state.cardError = "";
    return state.failure ? retry(state) : flush(state);
  },
  retry,
  // The flag is keepMine. Taking the server's data waits for running work to end; applying one's
  // own does nothing while something is running.
  server: (state) => resolveConflict(state, false),
  mine: (state) => resolveConflict(state, true),
  details(state, id) {
    // Set.delete tells whether the id was there, which makes this a toggle: the first press finds
    // nothing and adds it, the second removes it.
    if (!state.details.delete(id)) state.details.add(id);
    repaintWith(state, { mobileRow: id });
  },
  employee: openEmployee,
  employees: (state, _value, room) => leaveFor(state, room, "#team"),
};

/**
 * Editability is tested at the click and not only when painting, so a button drawn earlier does
 * nothing once the plan has stopped being editable.
 */
const WHILE_EDITABLE: Actions = {
  replace: commands.startReplacement,
  "replacement-person": previewReplacement,
  "replacement-hint": commands.takeReplacementHint,
  "replace-confirm": commands.confirmReplacement,
  "calculate-confirm": commands.confirmCalculation,
  "move-shift": moveShift,
  hiring: (state, _value, room) => leaveFor(state, room, "#interviews"),
  "point-toggle": togglePointList,
  "point-pick": (state, name) => state.pointPicker && choosePoint(state, state.pointPicker.id, name),
  directory,
  calculate: commands.previewCalculation,
  "use-hint": commands.takeHistoryHint,
  add: commands.addEmployee,
  "delete-cancel": (state) => repaintWith(state, { deletePrompt: "" }),
  // The first press only asks. Focus goes to the cancel button, so pressing Enter again does not
  // remove the person.
  delete: (state, id) => renderAndFocus(Object.assign(state, { deletePrompt: id }), "[data-dp-delete-cancel]"),
  "delete-confirm": commands.removeRow,
  "no-show": (state, id) => commands.settleRow(state, id, "no_show"),
  "call-off": (state, id) => commands.settleRow(state, id, "cancelled"),
  expect: (state, id) => commands.settleRow(state, id, ""),
};

/**
 * The click handler skips its blur for these. Leaving the field could close the point list before
 * the pick is read, and would fold a phone's keyboard away between fields.
 */
export const KEEPS_FOCUS =
  "[data-dp-field-prev], [data-dp-field-next], [data-dp-field-done], [data-dp-point-toggle], [data-dp-point-pick]";

/** Answers whether the platform has a picker of its own. */
export function showDatePicker(field: HTMLInputElement): boolean {
  if (!("showPicker" in HTMLInputElement.prototype)) return false;
  // The browser throws when it refuses to open the picker, for instance without a recent user
  // gesture. The field then gets the focus, and the answer is still true because the method
  // exists.
  try {
    field.showPicker();
  } catch {
    field.focus();
  }
  return true;
}

/**
 * Deals with the date field first, then finds the nearest enabled button and runs the one action
 * its mark names. Rejections are not caught here, so an action that can fail has to report that
 * itself.
 */
export async function click(room: PlanRoom, state: DayPlanEditorState, event: MouseEvent): Promise<void> {
  const dateField = closest(event, "[data-dp-date-picker]")?.querySelector<HTMLInputElement>("[name=planDate]");
  if (dateField && showDatePicker(dateField)) return event.preventDefault();
  const button = closest<HTMLButtonElement>(event, "button");
  if (!button || button.disabled) return;
  // Blur events run synchronously, so the handlers for leaving the field are done before the
  // button's action reads the state.
  if (!button.matches(KEEPS_FOCUS)) editingField(state)?.blur();

  // An empty object stands for a withheld group, so its marks are simply not found. The order
  // matters only for a button with several marks: the earliest match wins.
  const groups = [FIELD_NAVIGATION, ALWAYS, state.opening ? {} : WITH_PLAN, editable(state) ? WHILE_EDITABLE : {}];
  // Attribute names are compared whole, so data-dp-close-anyway does not match close. Without a
  // match both names are undefined and nothing runs.
  const [mark, run] =
    groups.flatMap(Object.entries<Actions[string]>).find(([name]) => button.hasAttribute(`data-dp-${name}`)) ?? [];
  await run?.(state, button.getAttribute(`data-dp-${mark}`) ?? "", room);
}
