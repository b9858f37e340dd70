/*
 * Shows a transcript block under audio attachments and fetches the text once somebody presses its
 * button. The click goes through act to ask, which records each step in the chat's transcripts by
 * way of set. That repaints the view, and transcriptHtml chooses the markup from the recorded
 * state. While the server reports that it is still working, ask sets a timer to run itself again.
 * The timers belong to this view and end with it, while the transcripts map is the chat's and is
 * not cleared here.
 */
import type { ChatAttachment, ChatMessage, ChatTranscript, ChatTranscriptReply } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import type { MessageAddition } from "../reading/additions";
import { audioTime, playFrom } from "../reading/audio";
import type { ChatView } from "../view/context";

const ASK_AGAIN_MS = 4000;
const NOTHING_HEARD = "В записи не удалось различить речь.";

/** The text of a voice note, as far as it is known. */
export interface Transcript extends Partial<ChatTranscript> {
  roomId: string;
  /**
   * True only during a request made before the server had reported work in progress; repeated
   * questions leave it false.
   */
  isBusy?: boolean;
  isFolded?: boolean;
}

function buttonHtml(act: string, label: string): Html {
  return html`<button class="btn btn-quiet btn-sm" type="button" data-daily="${act}">${label}</button>`;
}

function readyHtml({ isFolded = false, segments = [], text }: Transcript): Html {
  const piece = ({ start = 0, text: words }: { start?: number; text: string }) =>
    html`<button class="tq-transcript-segment" type="button" data-daily="transcript-seek" data-seek="${Math.max(0, start)}"><span class="note">${audioTime(start)}</span> ${typed(words)} </button>`;
  // Timed segments come first, then the plain text. A ready transcript with neither says that no
  // speech was made out.
  const words = segments.length
    ? html`${segments.map(piece)}`
    : text
      ? html`<p>${typed(text)}</p>`
      : html`<p>${NOTHING_HEARD}</p>`;
  return html`<button class="btn btn-quiet btn-sm" type="button" data-daily="transcript-toggle" aria-expanded="${String(!isFolded)}">${isFolded ? "Показать текст" : "Скрыть текст"}</button>
    <div class="tq-transcript-text"${isFolded && html` hidden`}>${words}${buttonHtml("transcript-copy", "Копировать текст")}
    <span class="note">Автоматическая расшифровка · возможны ошибки</span></div>`;
}

function transcriptHtml(transcript: Transcript | undefined): Html {
  const { status, isBusy, error } = transcript ?? {};
  if (transcript && status === "ready") return readyHtml(transcript);
  // Tested before the status, because a retry leaves the status at "error" until the reply is in,
  // and the retry button would otherwise stay in place of the progress note.
  if (isBusy) return html`<span class="note" role="status">Подключаю расшифровку…</span>`;
  if (status === "queued" || status === "processing")
    return html`<span class="note" role="status">Расшифровываю на сервере…</span>${buttonHtml("transcript", "Обновить результат")}`;
  const failure = error || (status === "unavailable" && "Расшифровка пока недоступна на сервере.");
  return html`${buttonHtml("transcript", status === "error" ? "Повторить расшифровку" : "Показать текст")}${
    failure && html`<span class="note" role="status">${failure}</span>`
  }`;
}

/** A voice note can be read: the server writes it down when somebody asks for it. */
export function createTranscripts(view: ChatView): MessageAddition {
  const { chat, root, signal } = view;
  const { transcripts } = chat;
  const timers = new Map<string, ReturnType<typeof setTimeout>>();

  // Merges into what is known, so that a reply does not lose isFolded. After the view has ended
  // the result is still recorded, only not painted.
  function set(id: string, changes: Partial<Transcript> & Pick<Transcript, "roomId">): void {
    transcripts.set(id, { ...transcripts.get(id), ...changes });
    if (!signal.aborted) view.repaint();
  }

  async function ask(id: string, roomId: string): Promise<void> {
    if (transcripts.get(id)?.isBusy) return;
    // Asking again about queued or processing work must not raise isBusy: the line about the
    // server would give way to the connecting note every four seconds.
    const wasWorking = ["queued", "processing"].includes(transcripts.get(id)?.status ?? "");
    set(id, { roomId, isBusy: !wasWorking, error: "" });
    try {
      const path = `/rooms/${encodeURIComponent(roomId)}/attachments/${encodeURIComponent(id)}/transcript`;
      const { transcript } = await chat.request<ChatTranscriptReply>(path);
      set(id, { roomId, ...transcript, isBusy: false });
    } catch (error) {
      // The status "error" also stops the repeated asking, since only the two working states set a
      // timer below.
      set(id, { roomId, status: "error", error: errorMessage(error), isBusy: false });
    }
    const { status } = transcripts.get(id) ?? {};
    const isWorking = status === "queued" || status === "processing";
    // The refresh button can be pressed while a timer is pending. Clearing that one first leaves a
    // single timer for this id.
    clearTimeout(timers.get(id));
    if (isWorking && !signal.aborted) timers.set(id, setTimeout(ask, ASK_AGAIN_MS, id, roomId));
  }

  async function copy({ roomId, text, segments = [] }: Transcript): Promise<void> {
    // Unlike the display, copying prefers the whole text; without it, segments "one" and "two"
    // become "one two".
    const words = (text || segments.map((segment) => segment.text).join(" ")).trim();
    if (!words) return view.notice(NOTHING_HEARD);
    try {
      await navigator.clipboard.writeText(words);
      // Writing to the clipboard takes time, so the notice appears only if the recording's room is
      // still the open one.
      if (view.stay()?.roomId === roomId) view.notice("Текст расшифровки скопирован");
    } catch {
      // The browser may refuse clipboard access. The words are then put into a read-only field and
      // selected, ready for copying by hand.
      const dialog = view.dialog.show({
        title: "Текст расшифровки",
        content: () =>
          html`<label class="field"><span class="field-label">Текст для копирования</span><textarea class="input" rows="7" readonly data-i18n-skip>${words}</textarea></label>
          <p class="note">Браузер не разрешил автоматическое копирование. Текст выделен — выбери «Копировать» в меню или нажми Ctrl / ⌘ + C.</p>`,
      });
      dialog.querySelector("textarea")?.select();
    }
    return undefined;
  }

  function act(name: string, control: HTMLElement): unknown {
    const block = control.closest<HTMLElement>("[data-transcript]");
    const { transcript: id = "", room: roomId = "" } = block?.dataset ?? {};
    const known = transcripts.get(id);
    // Must stand before the check for "ready", as this is the request that leads there. The other
    // actions need a finished text and do nothing without one.
    if (name === "transcript") return ask(id, roomId);
    if (known?.status !== "ready") return undefined;
    if (name === "transcript-toggle") return set(id, { roomId, isFolded: !known.isFolded });
    if (name === "transcript-copy") return copy(known);
    // The player is looked up beside this block, by attachment id. The id is escaped because it
    // becomes part of a selector.
    const player = block?.parentElement?.querySelector(`[data-attachment-id="${CSS.escape(id)}"]`);
    return name === "transcript-seek" && player ? playFrom(player, Number(control.dataset.seek)) : undefined;
  }

  signal.addEventListener("abort", () => timers.forEach(clearTimeout));
  bindActions(chat.host, root, { click: { daily: act } }, signal);
  return {
    // Any other kind of file yields false instead of a block. The two data attributes are what act
    // later reads the ids from.
    underFile: ({ id, mime }: ChatAttachment, { roomId }: ChatMessage) =>
      mime.startsWith("audio/") &&
      html`<div class="tq-transcript" data-key="text ${id}" data-transcript="${id}" data-room="${roomId}">${transcriptHtml(transcripts.get(id))}</div>`,
  };
}
