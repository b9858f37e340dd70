// The settings' tab «Напоминания»: what a person wants to be reminded of, and when.
import type { ReminderKind as ReminderWrite } from "../../contracts/outbox";
import type { ReminderRecord, RemindersReply } from "../../contracts/reminders";
import type { Reply } from "../../contracts/reply";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { AT_ONCE_MS } from "../../lib/net/waited-writes";
import { asRecord, asRecords, errorMessage } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { answerTo, areSettled } from "../../lib/screen/answer";
import { borrowPart, openColdWorkspace } from "../../lib/screen/cold/workspace";
import { createCommand } from "../../lib/screen/command";
import { createForm } from "../../lib/screen/form";
import { fieldOf } from "../../lib/screen/form-fields";
import { mayDiscard } from "../../lib/screen/modal";
import { isFailed, type Outcome, report } from "../../lib/screen/outcome";
import { createRead } from "../../lib/screen/read";
import { prepareReminders } from "./cold";
import { createDrafts } from "./drafts";
import {
  directBody,
  draftOf,
  type Edit,
  FIELD_NAMES,
  fromDraft,
  readRecord,
  readReminder,
  type Typed,
  typedOf,
} from "./values";
import { remindersHtml } from "./view";

declare global {
  interface Globals {
    loadReminders(): Promise<unknown>;
    refreshReminders(context: { canContinue?: () => boolean }): Promise<boolean> | undefined;
    /** The same list and form over the whole page, from what the device keeps. Answers whether it opened. */
    openRemindersOffline?(): Promise<boolean | undefined>;
  }
}

const PATH = "/api/reminders";
const UNREAD = "Сначала обновите напоминания";
const STILL_WAITS = "Ожидает подтверждения предыдущего изменения";

/**
 * Protocol 1 means changes go through the device's queue and 0 means they are sent directly;
 * demandProtocol refuses other values.
 */
type List = Pick<RemindersReply, "items"> & { protocol: number };

/**
 * Serves the list's replies, the device's copy and a single confirmed receipt alike. A reply
 * without offlineWriteProtocol counts as protocol 0.
 */
function parseList({ items, offlineWriteProtocol }: Reply): List {
  return {
    items: asRecords(items).map(readRecord),
    protocol: Number(offlineWriteProtocol ?? 0),
  };
}

export default defineEntry({
  offers: ["loadReminders"],
  offersQuietly: ["openRemindersOffline"],
  ifLoaded: ["refreshReminders"],
  // The protocol of the last list read steers everything below: drafts, edits and queued sends
  // need protocol 1, so the list has to be loaded before the form or the buttons can do their
  // work.
  mount(host) {
    const {
      remContent,
      reminderForm,
      remFormTitle,
      remHint,
      remCancelEdit,
      remSubmit,
      remNotice,
      remList,
      remOfflineActions,
    } = findElements({
      remContent: "element",
      reminderForm: "form",
      remFormTitle: "element",
      remHint: "element",
      remCancelEdit: "button",
      remSubmit: "button",
      remNotice: "element",
      remList: "element",
      remOfflineActions: "element",
    });
    // Undefined while the form creates a new reminder; otherwise the reminder's id and the server
    // state the change is based on.
    let edit: Edit | undefined;
    let isDraftAsked = false;
    let kept: List | undefined;
    // Tail of the chain of changes. It must not reject, or the changes chained after it would not
    // run.
    let lastChange: Promise<unknown> = Promise.resolve();

    const list = createRead<List>(
      {
        ...host,
        transport: {
          ...host.transport,
          // The offline reader is looked up anew at each read, with the host's transport as the
          // fallback. Whichever is chosen gets called without its object, so it cannot rely on
          // "this".
          request: async (input, init) =>
            ((await globals.reminderOffline?.())?.readReminders ?? host.transport.request)(String(input), init),
        },
      },
      {
        url: () => PATH,
        parse: parseList,
        readAhead: () => kept,
        paint: (data) => patch(remList, data ? remindersHtml(data.items, isChangeable) : html``),
        notice: () => remNotice,
        skeletonLines: 4,
        failure: "Не удалось загрузить напоминания",
      },
    );
    const command = createCommand(host, { failure: "Не удалось" });
    const drafts = createDrafts((error) => paintText(remHint, errorMessage(error)));

    // Also false while the list is unread, so a caller that has to tell "unread" from "direct"
    // calls demandProtocol first.
    const isQueued = () => list.data?.protocol === 1;
    const isChangeable = ({ offlineState }: ReminderRecord) => isQueued() && Boolean(offlineState);
    const reminderOf = (id: string) => list.data?.items.find((item) => item.id === id);

    /** Until the list is read nobody knows how the server takes a change. */
    function demandProtocol(): void {
      if (!list.data) throw new Error(UNREAD);
      // A protocol of 2, say, would make isQueued false and pass for direct sending, so it is
      // refused here before a body is built.
      if (![0, 1].includes(list.data.protocol)) throw new Error("Обновите приложение перед отправкой");
    }

    /** The next change stands on what the last one has made of the reminder. */
    const isSettled = (id: string) => areSettled(host, { path: `${PATH}/${encodeURIComponent(id)}` });

    /** One after the other, whichever buttons they were pressed with. */
    function sendChange(id: string, action: "edit" | "toggle" | "delete", bodyOf: () => object): Promise<Outcome> {
      // The body is built only when its turn comes, after the earlier change has been sent and the
      // wait in isSettled is over. Built at the press, it would carry an expectedCurrent that the
      // earlier change may have outdated.
      const sending = lastChange.then(async () => {
        if (isQueued()) await isSettled(id);
        return send(`${PATH}/${encodeURIComponent(id)}/${action}`, bodyOf(), `reminder-${action}`, id);
      });
      // Only the stored tail swallows a failure; the caller still gets it from the returned
      // promise.
      lastChange = sending.catch(() => undefined);
      return sending;
    }

    function send(path: string, body: object, kind: ReminderWrite, about?: string): Promise<Outcome> {
      if (!isQueued()) return command.send({ path, body, about });
      return command.send({
        path,
        body,
        about,
        async enqueue(stamped) {
          const offline = await globals.reminderOffline?.();
          // Under protocol 1 a missing offline module is an error; the change does not fall back
          // to a direct send.
          if (!offline) throw new Error("Раздел не загрузился. Попробуй ещё раз");
          return offline.enqueueReminder(path, stamped, kind);
        },
      });
    }

    const typed = () =>
      Object.fromEntries(FIELD_NAMES.map((name) => [name, fieldOf(reminderForm, name).value])) as Typed;
    // Does nothing while the list is unread or the protocol is 0. The draft holds the edit too, so
    // a restored one can go on as a change of the same reminder.
    const keepDraft = () => isQueued() && drafts.save(draftOf(typed(), edit));

    // data-rem-kinds is a list separated by spaces: a part marked "daily weekly" shows for either
    // kind and hides for others. An empty kind counts as "daily".
    function showKind(): void {
      const kind = fieldOf(reminderForm, "kind").value || "daily";
      for (const part of reminderForm.querySelectorAll<HTMLElement>("[data-rem-kinds]"))
        part.hidden = !part.dataset.remKinds?.split(" ").includes(kind);
    }

    // Changes the mode and its labels but no field, so what is typed outlives a switch from
    // changing to creating.
    function setEdit(next: Edit | undefined): void {
      edit = next;
      remCancelEdit.hidden = !edit;
      paintText(remFormTitle, edit ? "Изменить напоминание" : "Новое напоминание");
      paintText(remSubmit, edit ? "Сохранить изменения" : "Создать");
    }

    function write(values: Typed): void {
      for (const name of FIELD_NAMES) {
        const field = fieldOf(reminderForm, name);
        // What another kind needs keeps its usual value, so that the kind can be changed at once.
        if (values[name] || name === "text" || name === "count") field.value = values[name];
      }
      // Setting a value from script fires no change event, so the parts have to be matched to the
      // kind by hand.
      showKind();
    }

    function show(next: Edit): void {
      write(typedOf(next.expectedCurrent));
      setEdit(next);
      form.begin();
    }

    const form = createForm(host, reminderForm, {
      read(fields) {
        demandProtocol();
        // An edit can begin only under protocol 1, but a later read of the list may bring 0 while
        // the form is still open.
        if (edit && !isQueued()) fields.refuse("Сначала обновите напоминания перед изменением");
        // Shown and draft are snapshots of the submitted fields; done needs them because the
        // person may type on before the answer comes.
        return { reminder: readReminder(fields, edit), edit, shown: typed(), draft: draftOf(typed(), edit) };
      },
      send({ reminder, edit: changed }) {
        if (!isQueued()) return send(PATH, directBody(reminder), "reminder-create");
        if (!changed) return send(PATH, reminder, "reminder-create");
        const { id } = changed;
        // Asked when the change's turn comes. If this reminder is still open in the form, adopt
        // may have renewed its state meanwhile; if the edit was cancelled or moved to another
        // reminder, the state captured at submit is used.
        const current = () => (edit?.id === id ? edit : changed).expectedCurrent;
        return sendChange(id, "edit", () => ({ ...reminder, expectedCurrent: current() }));
      },
      success: false,
      async done(outcome, { values: { shown, draft, edit: edited } }) {
        const wasQueued = outcome.kind === "queued";
        const done = edited ? "Напоминание изменено" : "Напоминание создано";
        report(host, outcome, done, "Сохранено на устройстве. Подтверждение сервера — в очереди");
        // Has to run before forgetKey: without a key, sent would clear nothing. A failure here is
        // only logged, since the reminder itself is already queued.
        if (wasQueued) await drafts.sent(draft).catch((error) => console.warn("[reminders] the draft stays", error));
        // Whoever has typed on meanwhile keeps the text.
        if (FIELD_NAMES.every((name) => typed()[name] === shown[name])) {
          drafts.forgetKey();
          setEdit(undefined);
          fieldOf(reminderForm, "text").value = "";
          paintText(remHint, "");
          form.begin();
        }
        // A queued change has nothing new to read yet; follow reloads the list once it is
        // confirmed or removed.
        if (!wasQueued) await list.reload();
      },
    });

    async function restoreDraft(): Promise<void> {
      if (isDraftAsked || !isQueued()) return;
      // Set before the first await, so that two loads at once don't both restore. Under protocol 0
      // the line is not reached, and a later load may still ask.
      isDraftAsked = true;
      const draft = await drafts.restore().catch(() => undefined);
      // Text typed while the draft was being read wins over it.
      if (!draft || fieldOf(reminderForm, "text").value) return;
      const { typed: values, edit: edited } = fromDraft(draft);
      // The order matters: show fills in the state the edit is based on, then the draft's values
      // go over it. Reversed, the draft would be lost from the form.
      if (edited) show(edited);
      write(values);
      paintText(remHint, "Черновик восстановлен на устройстве");
    }

    async function loadReminders(): Promise<void> {
      // Must finish first, because restoreDraft asks isQueued, which needs the list's protocol.
      await list.load();
      await Promise.all([restoreDraft(), globals.renderWaitingActions(remOfflineActions)]);
    }

    /** The device's copy shows at once: a line that only seems to be there would hold the list up. */
    async function openRemindersOffline(): Promise<boolean> {
      const opening = await prepareReminders();
      if (!opening) return false;
      // Has to be set before loadReminders, as the list takes it through readAhead.
      kept = parseList(opening.reply);
      const workspace = openColdWorkspace(opening);
      if (!workspace) return false;
      borrowPart(workspace, remContent);
      void loadReminders();
      return true;
    }

    async function startEdit(id: string): Promise<void> {
      // Waits before reading offlineState, so that the edit starts from what the previous change
      // left behind.
      if (isQueued() && !(await isSettled(id))) throw new Error(STILL_WAITS);
      const expectedCurrent = reminderOf(id)?.offlineState;
      if (!expectedCurrent || !isQueued()) throw new Error(UNREAD);
      if (!(await mayDiscard(host, form))) return;
      show({ id, expectedCurrent });
      // Filling the fields from script fires no input event, so the new edit is stored here
      // explicitly.
      keepDraft();
      fieldOf(reminderForm, "text").focus();
    }

    function cancelEdit(): void {
      setEdit(undefined);
      keepDraft();
    }

    async function change(
      id: string,
      action: "toggle" | "delete",
      own: object,
      done: string,
      waits: string,
    ): Promise<void> {
      demandProtocol();
      // Under protocol 1 switching on sends { enabled: true, expectedCurrent }, under 0 just {
      // enabled: true }. A reminder gone from the list by then makes the queued change reject.
      const sent = await sendChange(id, action, () => {
        const expectedCurrent = reminderOf(id)?.offlineState;
        if (isQueued() && !expectedCurrent) throw new Error(UNREAD);
        return isQueued() ? { ...own, expectedCurrent } : own;
      });
      const outcome = await answerTo(host, sent, AT_ONCE_MS);
      report(host, outcome, done, waits);
      // After a refusal the next press stands on what is there now.
      if (outcome.kind === "accepted" || isFailed(outcome)) await list.reload();
    }

    bindActions(host, reminderForm, {
      click: { "rem-cancel": cancelEdit },
    });
    // data-rem-on names the state to switch to, not the present one: "1" sends enabled: true,
    // anything else false.
    bindActions(host, remList, {
      click: {
        "rem-edit": startEdit,
        "rem-toggle": (id, { dataset }) =>
          change(
            id,
            "toggle",
            { enabled: dataset.remOn === "1" },
            dataset.remOn === "1" ? "Напоминание включено" : "Напоминание выключено",
            "Изменение сохранено на устройстве; ожидает подтверждения",
          ),
        async "rem-del"(id) {
          const question = `Удалить напоминание «${reminderOf(id)?.text ?? ""}»?`;
          if (!(await host.confirm(question, { danger: true, okLabel: "Удалить" }))) return;
          await change(
            id,
            "delete",
            {},
            "Напоминание удалено",
            "Удаление сохранено на устройстве; ожидает подтверждения",
          );
        },
      },
    });
    const { signal } = host;
    reminderForm.addEventListener("input", keepDraft, { signal });
    fieldOf(reminderForm, "kind").addEventListener("change", showKind, { signal });
    /** The next change stands on what this one has made of the reminder, also before the list is read again. */
    function adopt({ detail: { kind, receipt } }: WindowEventMap["tarkel:offline-actions-confirmed"]): void {
      if (!kind?.startsWith("reminder-")) return;
      // The id comes from the receipt, so the item can be found even when no reminder is left in
      // the answer.
      const { reminderId } = asRecord(receipt.offlineReceipt);
      const { items: present } = parseList({ items: [receipt.reminder] });
      const expectedCurrent = present[0]?.offlineState;
      // Only the base state is renewed; the typed fields stay untouched.
      if (edit && edit.id === reminderId && expectedCurrent) edit = { id: edit.id, expectedCurrent };
      // An empty present drops the item from the list. A newly created reminder matches no held
      // item, so it appears only with the reload in follow.
      list.amend((held) => ({
        ...held,
        items: held.items.flatMap((item) => (item.id === reminderId ? present : item)),
      }));
    }
    // The list holds what a confirmed change has made of it, and after a refused one the state to begin anew from.
    const follow = ({ detail }: CustomEvent<{ kind?: string }>) =>
      detail.kind?.startsWith("reminder-") && list.reload().then(() => globals.renderWaitingActions(remOfflineActions));
    // Listeners run in the order they were added, so adopt renews the edit and the list before
    // follow starts the reload.
    addEventListener("tarkel:offline-actions-confirmed", adopt, { signal });
    addEventListener("tarkel:offline-actions-confirmed", follow, { signal });
    addEventListener("tarkel:offline-actions-removed", follow, { signal });
    // Matches the visible parts to the form's initial kind before anyone changes it.
    showKind();

    return { loadReminders, openRemindersOffline, refreshReminders: (context) => list.refresh(context) };
  },
});
