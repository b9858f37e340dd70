// What an observer may not use. A control that no table and no name gives away carries `data-requires-write`, which
// hides it; with the value "shown" it stays on screen, disabled, and a form shows its values. One that is named like a
// write but changes nothing on the server carries `data-only-reads`.

const WRITE_ACTIONS = new Set(
  (
    "save create add edit delete remove send approve approved reject rejected revoke update cancel archive restore " +
    "merge pay close-month reopen finish start"
  ).split(" "),
);

const WRITE_NAME = /-(save|delete|create|remove|send|approve|reject|edit|pay)$/;

/** In the chat everything writes but this. */
const CHAT_READ_ACTIONS = new Set(
  (
    "back older newer latest retry-bootstrap reload directory catalog self-profile clear-room-search clear-filters " +
    "library-more search-list search-retry search-prev search-next prev-media next-media close-dialog search " +
    "close-search details library pins actions readers copy room-info room-mention filter-library explore-search " +
    "thread-more thread-retry discussion open-thread folders saved later notes close-discussion poll-results ack-list"
  ).split(" "),
);

const CHAT_WRITES =
  "[data-dm], [data-poll-vote], [data-vote], [data-acknowledge], [data-poll-close], [data-react], [data-group-command]";

const HIDDEN = [
  "[data-requires-write]:not([data-requires-write=shown])",
  "[data-save]",
  "[data-delete-row]",
  "[data-route-remove]",
  "[data-apvb-approve-all]",
  "[data-apvb-pick]",
  "[data-apvb-sel-approve]",
  "[data-apvb-sel-reject]",
  "[data-apvb-undo]",
  "[data-approve]",
  "[data-reject]",
  "[data-approval-penalty-cancel]",
  ".ship-toggle:not(.is-readonly)",
  ".regpay-toggle:not(.is-readonly)",
  ".beta-del",
  ".tq-composer",
  ".tq-thread-composer",
  ".tq-discussion-compose",
  "#dupMergeButton",
  "#broadcastButton",
  "#syncTgAvatarsButton",
  "#emptyAddButton",
  "#hiringV2AddAttempt",
  "#undoButton",
  "#redoButton",
  "#fabButton",
  ".fab-menu",
  // The director's money.
  "[data-ship-attach]",
  "[data-ship-unreceipt]",
  "[data-dirb-pedit-toggle]",
  "[data-dirb-pedit-add]",
  "[data-dirb-pedit-del]",
  "[data-dirb-direxp-add]",
  "[data-dirb-leader-assign]",
  "[data-dirb-leader-salary-mark]",
  "[data-dirb-settle-receipt-pick]",
  "[data-ddbt-start]",
  "[data-ddbt-del]",
].join();

/** What a person types or chooses in. */
export const FIELD = "input, select, textarea, [contenteditable]";

const DISABLED = [
  ".cell-input[data-field]",
  ".beta-row [data-field]",
  `[data-requires-write] :is(${FIELD})`,
  `[data-requires-write=shown]:is(button, ${FIELD})`,
  "[data-dirb-settle-input]",
  "[data-dirb-settle-comment]",
  "input[data-dirb-value]",
  "[data-dirb-leader-select]",
  "[data-split-field]",
  "[data-dirb-pedit-label]",
  "[data-dirb-pedit-pct]",
].join();

/** Forms that only write. Those that filter, report or change one's own sign-in are not among them. */
const EDITOR_FORMS = [
  ...(
    "workdayManualCheckForm reminderForm userGrantForm accessDelegationForm addonProductForm ratesForm " +
    "opsSettingsForm gamifForm tokenCreateForm cityForm cityTeamForm cityTemplateForm dirExpenseForm " +
    "profileForm leadForm employeeForm empDocsForm onbTplAddForm inventoryForm photographerForm " +
    "equipmentForm equipmentIssueForm expenseForm payoutForm shiftSlotForm postForm invMoveForm checkForm " +
    "addonSaleForm addonCorrectionForm galleryForm shiftTemplateForm interviewForm interviewEditForm " +
    "taskForm taskEditForm taskReturnForm taskSubmitForm taskRecurForm taskReassignForm taskCancelForm " +
    "taskBulkDueForm invRepairForm hiringV2AttemptForm hiringV2RescheduleForm hiringV2BatchForm " +
    "hiringV2DecisionForm hiringV2GoalForm hiringV2IdentityForm ratingRuleForm systemPenaltyConfig"
  )
    .split(" ")
    .map((id) => `#${id}`),
  ".acad-adm-form",
  "[data-reg-shift-form]",
  "form[data-requires-write]",
].join();

const BUTTON = "button, a[role=button], [type=submit]";

/** Everything that `lockOf` may lock. */
export const LOCKABLE = [HIDDEN, DISABLED, BUTTON, FIELD].join();

/** An "action" is hidden, an "editor" shows its value and cannot be changed. */
export type Lock = "action" | "editor";

function isNamedLikeAWrite({ name, value }: Attr): boolean {
  if (!name.startsWith("data-") || /filter|search/.test(name)) return false;
  return WRITE_NAME.test(name) || (name.endsWith("-action") && WRITE_ACTIONS.has(value));
}

function isWritingControl(element: Element): boolean {
  if (element.closest(".tq-chat")) {
    const action = element.getAttribute("data-act");
    if (action !== null) return !CHAT_READ_ACTIONS.has(action.split(":")[0] ?? "");
    if (element.matches(CHAT_WRITES)) return true;
  }
  return [...element.attributes].some(isNamedLikeAWrite);
}

export function isEditorForm(element: Element): boolean {
  return element.matches(EDITOR_FORMS);
}

export function lockOf(element: Element): Lock | undefined {
  if (element.matches("[data-only-reads]")) return undefined;
  if (element.matches(HIDDEN)) return "action";
  if (element.matches(DISABLED)) return "editor";
  // What people answered in a poll stays readable.
  if (element.matches(BUTTON) && isWritingControl(element))
    return element.matches("[data-poll-vote]") ? "editor" : "action";
  if (!element.closest(EDITOR_FORMS)) return undefined;
  if (element.matches("button:not([type]), [type=submit]")) return "action";
  return element.matches(FIELD) ? "editor" : undefined;
}
