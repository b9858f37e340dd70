// The row of buttons by which one workspace of a start without a network leads to the others.
import type { Host } from "../../contracts/host";
import { defineEntry } from "../../lib/define-entry";
import { globals } from "../../lib/globals";
import { errorMessage } from "../../lib/parse";
import { actingProfile } from "./outbox/fence";
import { canWriteReminders } from "./outbox/rights";

declare global {
  interface Globals {
    /** Fills the workspace's `.hiring-offline-shortcuts`. Why a button opened nothing is said in `message`. */
    showColdShortcuts(workspace: HTMLElement, message: HTMLElement): Promise<void>;
    /** Adds the ways to what the device has saved, for whoever may read it. */
    offerSavedSections(place: Element, message: Element): Promise<void>;
  }
}

interface Shortcut {
  label: string;
  /** Answers whether something opened. */
  open(): unknown;
  /**
   * Shown when `open` answers something falsy. Without it the click leaves the message as it was,
   * as with the reminders.
   */
  otherwise?: string;
  /**
   * Leaves the button out of the reminders' own workspace, marks it with `data-reminder-shortcut`
   * and disables it for those who may not keep reminders.
   */
  isReminders?: boolean;
}

const SECTION_UNSAVED = "Сначала откройте раздел с интернетом";
const OWN_UNSAVED = "Сначала откройте этот раздел с интернетом";

/**
 * Used twice: as the beginning of the full row, and alone by `offerSavedSections`.
 */
const SAVED: readonly Shortcut[] = [
  {
    label: "Смены, сотрудники и другие разделы",
    // The global is looked up at the click, so it may appear after the button was built. While it
    // is missing the result is undefined, which leads to the `otherwise` text.
    open: () => globalThis.TarkelOfflineOperations?.open(),
    otherwise: "Сначала откройте нужный раздел с интернетом",
  },
  {
    label: "Задачи без связи",
    open: () => globalThis.TarkelOfflineResources?.open("tasks"),
    otherwise: SECTION_UNSAVED,
  },
  {
    label: "Документы без связи",
    open: () => globalThis.TarkelOfflineResources?.open("documents"),
    otherwise: SECTION_UNSAVED,
  },
];

const FOR_EVERYBODY: readonly Shortcut[] = [
  ...SAVED,
  { label: "Личные напоминания", open: () => globals.openRemindersOffline?.(), isReminders: true },
  {
    label: "Чаты без связи",
    open: () => globals.openChatOffline?.(),
    otherwise: "Нет сохранённых переписок. Сначала откройте чаты с интернетом",
  },
];

const OWN: readonly Shortcut[] = [
  { label: "Профиль без связи", open: () => globals.openOwnOffline?.("profile"), otherwise: OWN_UNSAVED },
  { label: "Фото клиенту без связи", open: () => globals.openOwnOffline?.("galleries"), otherwise: OWN_UNSAVED },
];

const SHIFTS: Shortcut = {
  label: "Смены без связи",
  open: () => globals.openShiftsOffline?.(),
  otherwise: "Нет сохранённых смен. Сначала откройте расписание с интернетом",
};

const ACADEMY: Shortcut = {
  label: "Обучение без связи",
  // Tells two failures apart: undefined means the opener is not there and becomes an error with
  // its own text, while another falsy answer leads to `otherwise`.
  async open() {
    const hasOpened = await globals.openAcademyOffline?.();
    if (hasOpened === undefined) throw new Error("Учебный раздел ещё не загружен");
    return hasOpened;
  },
  otherwise: "Нет сохранённого учебного раздела. Сначала откройте его с интернетом",
};

/**
 * The common row has 3 + 1 + 1 = 5 entries, or 4 in the reminders' workspace. An employee gets two
 * own sections and the academy on top, 8 in all, and 9 when shifts are offered.
 */
function shortcutsOf({ state }: Host, workspace: HTMLElement): readonly Shortcut[] {
  const common = FOR_EVERYBODY.filter(({ isReminders }) => !isReminders || workspace.id !== "reminderOfflineWorkspace");
  if (actingProfile()?.role !== "employee") return common;
  // Two sources are compared here: the role above comes from the acting profile, this one from the
  // host's state. Shifts are offered only while the host's state has no role, and not inside their
  // own workspace.
  const offersShifts = !state.profile?.role && workspace.id !== "shiftOfflineWorkspace";
  return [...common, ...OWN, ...(offersShifts ? [SHIFTS] : []), ACADEMY];
}

/** A photographer keeps none, which a start without a network cannot tell by the cabinet being open. */
function mayKeepReminders(): boolean {
  return canWriteReminders() && actingProfile()?.role !== "employee";
}

function buttonFor({ label, open, otherwise, isReminders = false }: Shortcut, message: Element): HTMLElement {
  // The explicit type keeps a click from submitting a form the button may stand in.
  const button = Object.assign(document.createElement("button"), { type: "button", className: "btn" });
  button.textContent = label;
  button.toggleAttribute("data-reminder-shortcut", isReminders);
  // Decided once, when the button is built; a later change of rights does not reach it.
  button.disabled = isReminders && !mayKeepReminders();
  button.addEventListener("click", async () => {
    try {
      // The await takes plain values and promises alike, and being inside the `try` it also brings
      // a rejected promise to the message.
      if (!(await open()) && otherwise) message.textContent = otherwise;
    } catch (error) {
      message.textContent = errorMessage(error, "Ошибка");
    }
  });
  return button;
}

export default defineEntry({
  offers: ["showColdShortcuts", "offerSavedSections"],
  mount: (host) => ({
    async showColdShortcuts(workspace, message) {
      const buttons = shortcutsOf(host, workspace).map((shortcut) => buttonFor(shortcut, message));
      // A workspace without the container gets no buttons and no error.
      workspace.querySelector(".hiring-offline-shortcuts")?.append(...buttons);
    },
    async offerSavedSections(place, message) {
      // If the resources global is missing, the answer is undefined and nothing is added, just as
      // when reading is refused.
      if (!globalThis.TarkelOfflineResources?.canRead()) return;
      place.append(...SAVED.map((shortcut) => buttonFor(shortcut, message)));
    },
  }),
});
