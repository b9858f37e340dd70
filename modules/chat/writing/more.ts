/*
 * Builds the composer's extra menu entries and their dialogs: marking the draft as important,
 * sending a poll, planning text for later and resuming stopped sends. A poll goes through the
 * device's queue like other messages, while text for later is sent to the server at once as a
 * command and waits there. Each dialog keeps its state in local variables of the function that
 * opened it, and its content function reads them again at every repaint, so a change shows only
 * once repaint is called. Work that outlasts a request first captures whether its dialog is still
 * shown, and then acts on the dialog or falls back to a notice.
 */
import type { ChatScheduledReply } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { HOUR_MS } from "../../../lib/durations";
import { serverNow } from "../../../lib/net/server-clock";
import { errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { securityWhen } from "../../../lib/screen/security-when";
import { CHAT_API, isLacking } from "../service/requests";
import type { ComposerAddition } from "./additions";
import type { Composer } from "./composer";
import { NO_SPACE, type QueuedMessage } from "./entries";

const MOST_OPTIONS = 10;

/** In the form that fields for a date and a time take, in the device's zone. */
function fieldTime(moment: Date): string {
  // toISOString prints UTC, so the moment is first shifted by the zone's offset to make the UTC
  // digits read as local ones. At UTC+3 the offset is -180 minutes: 09:30 UTC becomes 12:30 and
  // prints as "T12:30". The cut at 16 characters drops seconds and the zone mark.
  return new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000).toISOString().slice(0, 16);
}

/** What else the paper clip offers: important messages, polls, texts for later, and what was stopped. */
export function createMore(composer: Composer): ComposerAddition {
  const { view, draft, change } = composer;
  const { chat } = view;
  const { queue, recovery } = chat;
  const command = createCommand(chat.host, { failure: "Не удалось запланировать сообщение" });
  /** The text for later that was cancelled last. The same words may be planned anew. */
  let cancelled = "";

  function makePoll(): void {
    const place = composer.place();
    if (!place) return;
    let texts = ["", ""];
    let question = "";
    let failure = "";

    /** There is always one empty line to go on with. */
    function write(index: string, value: string): void {
      // The index comes from the markup as a string. The array is replaced by a copy, not changed
      // in place.
      texts = texts.with(Number(index), value);
      // Text in the last line adds a new blank one: ["", ""] with "Да" typed into the second
      // becomes ["", "Да", ""]. At ten lines nothing more is added.
      if (texts.at(-1)?.trim() && texts.length < MOST_OPTIONS) texts = [...texts, ""];
      view.dialog.repaint();
    }

    function send(): void {
      // Trimming comes before the set, so "Да" and " Да " count as one option. Blank lines, such
      // as the spare one at the end, drop out.
      const options = [...new Set(texts.map((text) => text.trim()).filter(Boolean))];
      const isComplete = question.trim() !== "" && options.length > 1;
      // The queue is asked only when the poll is complete. A failure with a complete poll
      // therefore means that the device did not store it, and the text below is chosen by that.
      if (isComplete && place && queue.send({ ...place, poll: { question: question.trim(), options } })) {
        view.dialog.close();
      } else {
        failure = isComplete ? NO_SPACE : "Нужны вопрос и хотя бы два разных варианта";
        view.dialog.repaint();
      }
    }

    const dialog = view.dialog.show({
      title: "Опрос",
      isDirty: () => question.trim() !== "",
      content:
        () => html`<label class="field"><span class="field-label">Вопрос</span><input class="input" maxlength="300" data-poll-question></label>
        <div class="field"><span class="field-label">Варианты</span>${texts.map(
          (_, index) =>
            html`<input class="input" maxlength="300" aria-label="Вариант ${index + 1}" data-key="${index}" data-poll-option="${index}">`,
        )}</div><p class="field-error" role="alert">${failure}</p>
        <div class="actions"><button class="btn" type="button" data-dialog-dismiss>Отмена</button><button class="btn btn-main" type="button" data-poll-send data-requires-write>Отправить опрос</button></div>`,
      actions: {
        click: { "poll-send": send },
        input: {
          "poll-question": (_, { value }) => {
            // No repaint is needed, as no markup depends on the question; it is read when the poll
            // is sent.
            question = value;
          },
          "poll-option": (index, { value }) => write(index, value),
        },
      },
    });
    dialog.querySelector("input")?.focus();
  }

  function sendLater(): void {
    const place = composer.place();
    if (!place) return;
    const { roomId } = place;
    const path = `/rooms/${encodeURIComponent(roomId)}/scheduled`;
    const { body, uploads, cards } = draft();
    // Taken once, when the dialog opens. The preview, the request and the later comparison with
    // the draft all use this same text.
    const text = body.trim();
    // Uploads still listed for this place count too. This leads only to a warning: the text can be
    // planned without them.
    const leavesOut = uploads.length + cards.length + chat.uploads.of(place).length > 0;
    // The proposal is one hour ahead by the server's clock, shown in the device's zone and split
    // at "T" into the values of the two fields.
    const [day = "", time = ""] = fieldTime(new Date(serverNow() + HOUR_MS)).split("T");
    // Undefined until the first list has arrived, which the dialog shows differently from an empty
    // list.
    let waiting: ChatScheduledReply["items"] | undefined;
    let failure = "";
    let canPlan = text !== "";

    // Without a change it reads the list; with one it posts an empty body to that path, whose
    // answer also carries the list. The problem is an earlier failure to keep on screen after a
    // successful read.
    async function load(change?: string, problem = ""): Promise<void> {
      try {
        const reply = await chat.request<ChatScheduledReply>(change ?? path, change ? {} : undefined);
        [waiting, failure] = [reply.items, problem];
      } catch (error) {
        // It may have gone meanwhile: the list tells what still waits.
        if (change) return load(undefined, errorMessage(error));
        failure = problem || errorMessage(error);
        // Once false it stays false for this dialog, and the form and its button disappear at the
        // repaint.
        canPlan &&= !isLacking(error);
      }
      view.dialog.repaint();
    }

    async function save(control: Element): Promise<void> {
      // The fields are read in document order, so the date must stay before the time in the
      // markup.
      const [day, time] = [...dialog.querySelectorAll<HTMLInputElement>("[data-later]")].map(({ value }) => value);
      // A date and time without a zone is read in the device's zone, which undoes what fieldTime
      // did.
      const moment = new Date(`${day}T${time}`);
      // An empty field makes the date invalid and its time NaN. Every comparison with NaN is
      // false, so the negated form refuses it, where a plain "<=" would let it through to
      // toISOString, which throws.
      if (!(moment.getTime() > serverNow())) {
        failure = "Выбери время отправки в будущем";
        return view.dialog.repaint();
      }
      const mentionActorIds = draft().mentions.map(({ id }) => id);
      const body = { body: text, sendAt: moment.toISOString(), mentionActorIds, expectedActorId: chat.actor.id };
      // Captured before the request, since the person may close the dialog or open another while
      // it runs.
      const isShown = view.dialog.capture();
      const outcome = await command.send({ path: CHAT_API + path, body, control, about: cancelled });
      if (isFailed(outcome) && !isShown()) return view.notice(outcome.message, true);
      if (isFailed(outcome)) {
        // Shown at once, then handed to load as well, because a successful read would otherwise
        // clear it.
        failure = outcome.message;
        view.dialog.repaint();
        // It may be waiting already, and must show before it is planned for another time.
        return load(undefined, outcome.message);
      }
      // An outcome that is neither failed nor accepted leaves the draft and the dialog as they
      // are.
      if (outcome.kind !== "accepted") return;
      // The draft is emptied only if it still holds the planned words; anything typed meanwhile
      // stays. Files and cards are not touched, as they were not planned.
      if (chat.drafts.of(place ?? { roomId }).body.trim() === text)
        chat.drafts.change({ roomId }, { body: "", mentions: [] });
      if (isShown()) view.dialog.close();
      view.notice(`Сообщение уйдёт ${securityWhen(moment.toISOString())}`);
    }

    async function cancel(id: string): Promise<void> {
      await load(`${path}/${encodeURIComponent(id)}/cancel`);
      // If both the cancellation and the following read fail, the old list still holds the id, so
      // it is remembered only once it is gone from the list.
      if (!waiting?.some((text) => text.id === id)) cancelled = id;
    }

    function waitingHtml(): Html {
      // With a failure and no list, the error line stands alone without the loading note.
      if (!waiting) return html`${!failure && html`<p class="note">Загружаю…</p>`}`;
      return html`${waiting.map(
        ({ id, body, sendAt, error }) =>
          html`<div class="tq-later" data-record data-key="${id}"><p><b>${securityWhen(sendAt)}</b> ${typed(body)}${
            error && html`<span class="tone-bad">${error}</span>`
          }</p><button class="btn btn-sm" type="button" data-later-cancel="${id}">Отменить отправку</button></div>`,
      )}`;
    }

    const dialog = view.dialog.show({
      title: "Отправить позже",
      // Three cases: the form when planning is possible, a hint when there is no text, and neither
      // when there is text but the server cannot plan it. The waiting list follows in all three.
      content: () => html`${
        canPlan
          ? html`<blockquote class="tq-quote">${typed(text)}</blockquote><div class="form-row"><label class="field"><span class="field-label">Дата</span><input class="input" type="date" value="${day}" data-later></label>
            <label class="field"><span class="field-label">Время</span><input class="input" type="time" value="${time}" data-later></label></div>${
              leavesOut && html`<p class="tone-warn">Файлы и карточки отложить нельзя.</p>`
            }`
          : !text && html`<p class="dialog-text">Сначала напиши текст сообщения. Файлы и карточки отложить нельзя.</p>`
      }<p class="field-error" role="alert">${failure}</p>${waitingHtml()}
        <div class="actions"><button class="btn" type="button" data-dialog-dismiss>Закрыть</button>${
          canPlan &&
          html`<button class="btn btn-main" type="button" data-later-save data-requires-write>Запланировать</button>`
        }</div>`,
      actions: {
        click: {
          "later-save": (_, control) => save(control),
          "later-cancel": cancel,
        },
      },
    });
    // Asked for after the dialog is up, because load ends in a repaint. It runs without text too,
    // so that waiting messages can still be cancelled.
    void load();
  }

  function stoppedHtml({ roomId, payload }: QueuedMessage): Html {
    const title = chat.rooms.of(roomId)?.title;
    // A poll has no body of its own here, so its question stands in. With neither, the row is
    // labelled as a forwarded message.
    const text = payload.body || payload.poll?.question;
    return html`<button class="menu-item" type="button" data-key="${payload.clientKey}" data-resume="${payload.clientKey}"><span><b>${
      title ? typed(title) : "Переписка"
    }</b><br>${text ? typed(text) : "Пересланное сообщение"} · <span>Возобновить</span></span></button>`;
  }

  function showStopped(): void {
    view.dialog.show({
      title: "Остановленные отправки",
      content() {
        const rows = recovery.stopped();
        return html`<p class="dialog-text">Сохранены на этом устройстве. Возобновление использует прежний ключ отправки.</p>
          <div class="tq-picks">${rows.length ? rows.map(stoppedHtml) : html`<p class="note">Остановленных отправок нет.</p>`}</div>`;
      },
      actions: {
        click: {
          async resume(key) {
            // Looked up anew, since the record may have gone after the list was painted. Then
            // nothing is resumed, but the dialog still closes.
            const entry = recovery.stopped().find(({ payload }) => payload.clientKey === key);
            const isShown = view.dialog.capture();
            if (entry) await recovery.resume(entry);
            if (isShown()) view.dialog.close();
          },
        },
      },
    });
  }

  return {
    // A thread's answers cannot wait on the server.
    act: (name) => name === "later" && !composer.place()?.threadRootId && sendLater(),
    menu({ place, draft: { requireAcknowledgement } }) {
      const ask = {
        label: requireAcknowledgement ? "Убрать подтверждение" : "Важное сообщение",
        icon: "badge-check",
        run: () => change({ requireAcknowledgement: !requireAcknowledgement }),
      };
      const stopped = recovery.stopped().length > 0;
      // In a thread both the poll and the text for later are left out. The entry for stopped sends
      // appears only while there are some.
      return [
        ask,
        ...(place.threadRootId
          ? []
          : [
              { label: "Опрос", icon: "chart-bar", run: makePoll },
              { label: "Отправить позже", icon: "calendar-clock", run: sendLater },
            ]),
        ...(stopped ? [{ label: "Остановленные отправки", icon: "circle-pause", run: showStopped }] : []),
      ];
    },
  };
}
