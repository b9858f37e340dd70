// «Чаты без связи»: texts for the rooms that the person had when the server last answered.
import type { Host } from "../../../contracts/host";
import type { ColdChatCatalog } from "../../../contracts/saved-reads";
import { isPauseOver } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { restoreDurable } from "../../../lib/durable-storage";
import { globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import { type ColdWorkspace, openColdWorkspace } from "../../../lib/screen/cold/workspace";
import { DISCARD_QUESTION } from "../../../lib/screen/modal";
import { queuePrefix } from "../writing/entries";
import { coldChatCatalog } from "./catalogue";
import { DRAFT_PREFIX, readDraft, saveDraft } from "./draft";
import { formHtml, historyHtml, waitingHtml } from "./markup";
import { coldTexts, hasUnreadable } from "./waiting";
import "./cold.css";

/**
 * Shared by the opening and by `isChatWorkspaceOpen`, which knows the workspace only by this
 * element.
 */
const ID = "chatOfflineWorkspace";
const LOOK_MS = 5000;
const RECONNECT_MS = 15_000;
const NOT_SAVED = "Не удалось сохранить черновик на устройстве. Текст остаётся в поле";

/** Lets the texts go where that is possible, and answers whether any are on their way. */
type Resume = () => Promise<boolean>;

export const isChatWorkspaceOpen = () => document.getElementById(ID) !== null;

/** Answers how to keep what is typed, which says whether the device took it. */
function startWriting(workspace: ColdWorkspace, catalogue: ColdChatCatalog, resume: Resume): () => boolean {
  const { signal, isCurrent } = workspace;
  // The form has to be on the page before its elements are looked up below.
  patch(workspace.body, formHtml(catalogue));
  const { coldChatRoom, coldChatHistory, coldChatForm, coldChatText, coldChatStatus, coldChatSend } = findElements({
    coldChatRoom: "select",
    coldChatHistory: "element",
    coldChatForm: "form",
    coldChatText: "textarea",
    coldChatStatus: "element",
    coldChatSend: "button",
  });
  // The room that the typed text belongs to. It trails the select until `enterRoom` has kept the
  // draft, so the two differ for a moment.
  let roomId = coldChatRoom.value;
  // Empty until the text is first queued. It survives a failed attempt, so that the retry is the
  // same message and not a second one.
  let clientKey = "";
  /** In this tab. What another one has typed here since is not to be replaced by an untouched field. */
  let isTyped = false;
  let isBusy = false;
  let isReconnecting = false;
  let triedAt = 0;

  const say = (text: string) => void paintText(coldChatStatus, text);

  function keepDraft(): boolean {
    // An untouched field has nothing to keep and answers true without writing. A typed field that
    // is now empty removes the stored draft.
    return isCurrent() && (!isTyped || saveDraft(catalogue, roomId, { body: coldChatText.value, clientKey }));
  }

  function restoreDraft(): void {
    const draft = readDraft(catalogue, roomId);
    // Restored text counts as untouched, so a newer draft from another tab may still replace it.
    [coldChatText.value, clientKey, isTyped] = [draft.body, draft.clientKey, false];
  }

  function followOtherTab({ key }: StorageEvent): void {
    // A change to any room's draft leads to a fresh read of this room's, which is harmless while
    // nothing has been typed here. A cleared storage reports a null key and is passed over.
    if (key?.startsWith(DRAFT_PREFIX) && !isTyped && !isBusy) restoreDraft();
  }

  function paintWaiting(): void {
    patch(workspace.waiting, waitingHtml(coldTexts(catalogue).filter((text) => text.roomId === roomId)));
    if (hasUnreadable(catalogue)) say("Не удалось прочитать очередь. Сохранённые сообщения не удалены");
  }

  async function paintHistory(): Promise<void> {
    // Remembers which room was asked for: an answer that comes after a change of room would
    // otherwise be drawn under the wrong one.
    const shown = roomId;
    paint(coldChatHistory, html``);
    const path = `/api/team-chat/rooms/${encodeURIComponent(shown)}/messages?limit=50`;
    const saved = await globalThis.TarkelOfflineReads?.getSavedEntry(path);
    if (!isCurrent() || roomId !== shown) return;
    paint(coldChatHistory, historyHtml(saved));
    coldChatHistory.scrollTop = coldChatHistory.scrollHeight;
  }

  async function reconnect(): Promise<void> {
    // The timer, the online event and a sent text can all call this at once; one attempt runs at a
    // time.
    if (isReconnecting || !navigator.onLine || !isCurrent()) return;
    isReconnecting = true;
    triedAt = Date.now();
    try {
      if ((await resume()) && isCurrent()) say("Связь восстановлена · очередь отправляется после проверки сервера");
    } catch (error) {
      if (isCurrent()) say(errorMessage(error));
    } finally {
      isReconnecting = false;
      // Repaints after failure too, since the attempt may have changed what waits or marked it as
      // blocked.
      if (!signal.aborted) paintWaiting();
    }
  }

  function enterRoom(): void {
    if (!keepDraft()) {
      // The text exists only in the field now, and entering another room would overwrite it, so
      // the select goes back to the old room.
      coldChatRoom.value = roomId;
      say(NOT_SAVED);
      return;
    }
    roomId = coldChatRoom.value;
    // Cleared before `paintWaiting`, which may put its warning about an unreadable queue on the
    // same line.
    say("");
    restoreDraft();
    paintWaiting();
    void paintHistory();
  }

  async function queueText(): Promise<void> {
    if (!coldChatText.value.trim()) throw new Error("Напиши сообщение");
    // The key is stored with the draft before queueing starts, so a retry after a reload finds the
    // same one.
    clientKey ||= newClientKey();
    // Makes `keepDraft` write even a restored text that nobody has touched, for its key may be
    // new.
    isTyped = true;
    if (!keepDraft()) throw new Error("Не удалось сохранить черновик. Текст остаётся в поле");
    // Read anew, because the person, the access or the list of rooms may have changed since the
    // workspace opened. On a mismatch the draft is already stored.
    const present = await coldChatCatalog();
    const isSame = present?.scope === catalogue.scope && present.actorId === catalogue.actorId;
    if (!isSame || !isCurrent() || !present.rooms.some(({ id }) => id === roomId))
      throw new Error("Доступ к переписке изменился. Текст сохранён");
    const { actorId, scope } = catalogue;
    const { sessionPrincipal } = present;
    const valid = () => isCurrent() && present.valid();
    await globals.queueOfflineText({
      actorId,
      scope,
      sessionPrincipal,
      roomId,
      clientKey,
      valid,
      body: coldChatText.value,
    });
    // Reached only once the queue has accepted the text. The emptied field then makes `keepDraft`
    // delete the stored draft.
    [coldChatText.value, clientKey] = ["", ""];
    // If the deletion fails, the field stays marked as typed, so the next `keepDraft` tries again.
    isTyped = !keepDraft();
  }

  async function send(): Promise<void> {
    if (isBusy || !isCurrent()) return;
    const controls = [coldChatSend, coldChatText, coldChatRoom];
    const setBusy = (busy: boolean) => {
      isBusy = busy;
      for (const control of controls) control.disabled = busy;
    };
    setBusy(true);
    try {
      await queueText();
      say("Сообщение сохранено на телефоне");
      paintWaiting();
      // Not awaited: the controls come back without waiting for the server.
      void reconnect();
    } catch (error) {
      say(errorMessage(error));
    } finally {
      // Frozen controls stay so: the device's switch was turned meanwhile.
      if (isCurrent()) setBusy(false);
    }
  }

  function look(): void {
    // Validity can lapse with time alone, without any event, so the timer has to notice it.
    if (!isCurrent()) {
      workspace.close();
      return;
    }
    paintWaiting();
    // The pause counts from the start of the last attempt. Attempts turned away at the guard, as
    // when offline, do not move it.
    if (isPauseOver(triedAt + RECONNECT_MS, RECONNECT_MS)) void reconnect();
  }

  coldChatText.addEventListener("input", () => {
    // A changed text is a new message. Under the old key it could be taken for the one already
    // queued.
    clientKey = "";
    isTyped = true;
    if (!keepDraft()) say(NOT_SAVED);
  });
  coldChatRoom.addEventListener("change", enterRoom);
  coldChatForm.addEventListener("submit", (event) => {
    event.preventDefault();
    void send();
  });
  addEventListener("online", reconnect, { signal });
  // A page that is closed or put away gets one more chance to store what was typed.
  addEventListener("pagehide", keepDraft, { signal });
  addEventListener("storage", followOtherTab, { signal });
  const timer = setInterval(look, LOOK_MS);
  // Listeners go with the signal, but an interval takes none and has to be stopped by hand.
  signal.addEventListener("abort", () => clearInterval(timer));

  restoreDraft();
  paintWaiting();
  void paintHistory();
  void reconnect();
  coldChatText.focus();
  return keepDraft;
}

export async function openChatWorkspace(host: Host, resume: Resume): Promise<boolean> {
  // Taken before the first wait, so that a switch turned during the reads below can still be
  // noticed. Where there is no such switch, access counts as on.
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const catalogue = isAccessOn() ? await coldChatCatalog() : undefined;
  if (!catalogue?.rooms.length) return false;
  // A killed browser may have lost what local storage alone held.
  await Promise.all([DRAFT_PREFIX, queuePrefix(catalogue.actorId)].map(restoreDurable));
  // Stands in until `startWriting` returns the real one: `leave` needs something to call, and
  // nothing has been typed yet.
  let keepDraft = () => true;
  const workspace = openColdWorkspace({
    id: ID,
    title: "Чаты без связи",
    savedAt: catalogue.savedAt,
    isAccessOn,
    isValid: catalogue.valid,
    async leave() {
      // A full phone keeps no draft, and nobody here.
      if (!keepDraft() && !(await host.confirm(DISCARD_QUESTION))) throw new Error(NOT_SAVED);
    },
  });
  // No workspace was opened, for example because one is already there, and then no second set of
  // listeners and timers may start.
  if (!workspace) return false;
  keepDraft = startWriting(workspace, catalogue, resume);
  return true;
}
