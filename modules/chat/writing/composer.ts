/*
 * The writing area for a room or a thread: one text field that serves either the draft or the edit
 * of a sent message. No text is kept here; typing goes to `drafts` or `edits`, and `paint` brings
 * the field back in line with them. What stands around the field comes partly from the additions,
 * which report flags, give markup and get the button names and keys first or last in turn.
 * `stateOf` gathers all this into one snapshot for painting, sending and the menu. When an edit is
 * open it goes before the draft throughout.
 */
import type { ChatReply } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { MEANT_MS, showNotTaken } from "../../../lib/dom/not-taken";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import type { ChatView, ViewPart } from "../view/context";
import { previewHtml } from "../view/words";
import { type ComposerAddition, createAdditions } from "./additions";
import { type Draft, type DraftPlace, hasContent, isSamePlace } from "./draft";
import { MOST } from "./entries";
import { sendDraft, sendText } from "./sending";
import "./writing.css";

const TALLEST_PX = 140;

/** What the composer is doing, for the additions to show themselves by. */
export interface ComposerState {
  /**
   * The room or thread for which this snapshot was taken.
   */
  readonly place: DraftPlace;
  /**
   * The draft even during an edit, whose text is not in here.
   */
  readonly draft: Draft;
  /** There is something that "send" would send. */
  readonly hasContent: boolean;
  readonly isEditing: boolean;
  readonly isUploading: boolean;
  readonly isRecording: boolean;
  /** A recording waits to be heard and sent. */
  readonly hasVoice: boolean;
}

/** The writing area under a conversation or a thread. */
export interface Composer extends ViewPart {
  readonly view: ChatView;
  /** The open room or thread. */
  place(): DraftPlace | undefined;
  draft(): Draft;
  /**
   * Changes the draft only, also while an edit is open; does nothing when no place is open.
   */
  change(fields: Partial<Draft>): void;
  /** Answers the message, with the next one that is sent. */
  reply(message: ChatReply): void;
  /**
   * Puts a text where the caret stands, in place of the selection or of so many characters before it. False when the
   * message would become too long.
   */
  insert(text: string, replaced?: number): boolean;
  /** What stands before the caret; empty while the field is not in use. */
  beforeCaret(): string;
  focus(): void;
  /** After every change of what an addition shows or reports. */
  paint(): void;
}

interface ComposerOptions {
  host: HTMLElement;
  place(): DraftPlace | undefined;
  placeholder?: string;
}

/** Whoever has only an on-screen one wants a new line of its Enter, not to send half a message, and has it cover half the chat. */
export const hasKeyboard = () => matchMedia("(hover: hover) and (pointer: fine)").matches;

/**
 * The composer is bound to `host` for the life of the view, while `place` is asked at each use. So
 * one instance goes from room to room without being made again, and after any change of place it
 * has to be painted.
 */
export function createComposer(view: ChatView, options: ComposerOptions): Composer {
  const { chat, signal } = view;
  const { drafts, edits } = chat;
  const { host, place, placeholder = "Сообщение" } = options;
  // Filled at the very end, because each addition is made with the finished composer. Until then a
  // paint shows the bare field.
  let additions: readonly ComposerAddition[] = [];
  // Time stamp of the last send. At minus infinity the distance to any event is infinite, so no
  // press is taken for a repeated one.
  let sentAt = Number.NEGATIVE_INFINITY;

  const field = () => host.querySelector<HTMLTextAreaElement>("textarea");
  const draft = () => drafts.of(place() ?? { roomId: "" });
  const editing = () => edits.of(place());

  // Taken afresh at each call, because the flags of the additions can change between a paint and
  // the press that follows it.
  function stateOf(own: DraftPlace): ComposerState {
    const flags = additions.map((addition) => addition.flags?.() ?? {});
    const edit = edits.of(own);
    const has = (flag: keyof (typeof flags)[number]) => flags.some((each) => each[flag]);
    const hasVoice = has("hasVoice");
    // An edit counts by its own text alone, so a waiting voice note does not make a blank edit
    // ready to save. Without an edit a running upload is enough: with an empty draft and one file
    // on its way "send" is already shown.
    const isFilled = edit ? edit.text.trim() !== "" : hasContent(draft()) || hasVoice || has("isUploading");
    return {
      place: own,
      draft: draft(),
      hasVoice,
      hasContent: isFilled,
      isEditing: edit !== undefined,
      isUploading: has("isUploading"),
      isRecording: has("isRecording"),
    };
  }

  function contextHtml(): Html | false {
    const edit = editing();
    // The edited message takes the row before the one being answered, so a reply in the draft
    // stays hidden while the edit lasts.
    const message = edit?.message ?? draft().reply;
    if (!message) return false;
    const title = edit ? "Редактирование" : message.author.name ? typed(message.author.name) : "Ответ";
    return html`<div class="tq-compose-context">${icon(edit ? "pencil" : "reply")}
      <p><b>${title}</b><span class="note">${previewHtml(message)}</span></p>
      <button class="btn btn-quiet btn-icon" type="button" aria-label="Отменить" data-act="cancel-context">${icon("x")}</button>
    </div>`;
  }

  function importantHtml(): Html | false {
    if (editing() || !draft().requireAcknowledgement) return false;
    return html`<div class="tq-compose-options">${icon("badge-check")}<span>Важное сообщение · запрос «Ознакомился»</span>
      <button class="btn btn-quiet btn-icon" type="button" aria-label="Убрать подтверждение" data-act="require-ack">${icon("x")}</button>
    </div>`;
  }

  function conflictHtml(own: DraftPlace): Html | false {
    const other = drafts.conflictOf(own);
    if (!other) return false;
    return html`<div class="tq-compose-conflict" role="alert">
      <p>Черновик изменён и на другом устройстве:</p>
      <blockquote>${other.body ? typed(other.body) : html`<span>Черновик пуст</span>`}</blockquote>
      <div><button class="btn btn-sm" type="button" data-act="draft-own">Оставить этот</button>
      <button class="btn btn-sm" type="button" data-act="draft-other">Взять другой</button></div>
    </div>`;
  }

  function refusedEditHtml(own: DraftPlace): Html | false {
    // Held back while another edit is open, since taking the refused text back needs the same
    // field.
    const refused = !editing() && edits.refusedIn(own);
    if (!refused) return false;
    return html`<div class="tq-compose-conflict" role="alert">
      <p>Сообщение не изменено. ${refused.refusal}</p>
      <blockquote>${typed(refused.text)}</blockquote>
      <div><button class="btn btn-sm" type="button" data-act="edit-again">Вернуть в поле</button>
      <button class="btn btn-quiet btn-sm" type="button" data-act="edit-drop">Убрать</button></div>
    </div>`;
  }

  function unsavedHtml(own: DraftPlace): Html | false {
    const error = drafts.errorOf(own);
    // Says nothing where the conflict row already speaks about the draft, or where the draft is
    // empty and there is nothing to lose.
    if (!error || editing() || drafts.conflictOf(own) || !hasContent(draft())) return false;
    return html`<p class="note tq-compose-unsaved" title="${error}">Черновик пока только на этом устройстве</p>`;
  }

  function sendHtml(state: ComposerState): Html | false {
    const { hasContent: isFilled, isEditing, isRecording } = state;
    // A blank draft has no button at all. A blank edit keeps it, but disabled: the person sees
    // that saving is what comes next, once there is text. A running recording disables it in both
    // cases.
    if (!isFilled && !isEditing) return false;
    const isDisabled = !isFilled || isRecording;
    const label = isEditing ? "Сохранить изменения" : "Отправить сообщение";
    return html`<button class="btn btn-main btn-icon tq-send" type="button" data-act="send" aria-label="${label}"${
      isDisabled && html` disabled`
    }>${icon(isEditing ? "check" : "arrow-up")}</button>`;
  }

  function textOnlyHtml({ draft: { body }, isUploading, isEditing, isRecording, hasVoice }: ComposerState) {
    // Offered only while files hold the message up and the text could go without them. An edit, a
    // recording or a waiting voice note rules it out.
    const isOffered = isUploading && body.trim() !== "" && !isEditing && !isRecording && !hasVoice;
    return (
      isOffered &&
      html`<button class="btn btn-sm" type="button" data-act="send-text-only">Отправить только текст</button>`
    );
  }

  // Makes the field as tall as its text, up to the limit. It runs after each paint and after the
  // frame has been moved, as another width breaks the lines differently.
  function fit(): void {
    const text = field();
    if (!text) return;
    // Measured within a fixed height: a composer that shrinks for a moment makes the feed above it lose its place.
    host.style.height = `${host.offsetHeight}px`;
    // Cleared before measuring: `scrollHeight` is never less than the present height, so the field
    // would grow but not shrink again.
    text.style.height = "";
    // `scrollHeight` leaves out the borders; offset minus client height adds them. With 60, 42 and
    // 40 the field gets 62 px; with 180 in place of 60 it would be 182 and is held at 140.
    text.style.height = `${Math.min(text.scrollHeight + text.offsetHeight - text.clientHeight, TALLEST_PX)}px`;
    host.style.height = "";
  }

  function paint(): void {
    const own = place();
    // Without a place, or where writing is not allowed, the host is emptied. `field()` then finds
    // nothing, so `focus` does nothing and `insert` returns false. A room that is not known yet
    // does not count as forbidden: only an explicit false does.
    if (!own || chat.isReadOnly() || view.room()?.canWrite === false) return void patch(host, html``);
    const state = stateOf(own);
    const parts = (name: "strip" | "tools" | "ending") => additions.map((addition) => addition[name]?.(state));
    patch(
      host,
      html`${contextHtml()}${importantHtml()}${conflictHtml(own)}${refusedEditHtml(own)}<div class="tq-compose-strips">${parts("strip")}${textOnlyHtml(state)}${unsavedHtml(own)}</div>
      <div class="tq-write">
        <div class="tq-compose-tools">${!state.isEditing && html`<button class="btn btn-quiet btn-icon" type="button" aria-label="Прикрепить" aria-haspopup="menu" data-act="attach">${icon("paperclip")}</button>`}${parts("tools")}</div>
        <textarea class="input" rows="1" maxlength="${MOST.text}" placeholder="${placeholder}" aria-label="${placeholder}" data-compose-text></textarea>
        <div class="tq-compose-end">${parts("ending")}${sendHtml(state)}</div>
      </div>`,
    );
    const text = field();
    const shown = editing()?.text ?? state.draft.body;
    // The markup carries no text, so the value is set here. It is set only when it differs,
    // because assigning it moves the caret, which would jump at a paint in the middle of typing.
    if (text && text.value !== shown) text.value = shown;
    fit();
  }

  function change(fields: Partial<Draft>): void {
    const own = place();
    if (own) drafts.change(own, fields);
  }

  // Saves the edit if there is one, otherwise sends the draft. A recording stops both with a
  // notice, which matters for Enter, since the disabled button cannot hold back a key.
  function send({ timeStamp }: Event): unknown {
    const own = place();
    if (!own) return undefined;
    const { isRecording, isEditing } = stateOf(own);
    if (isRecording) return view.notice("Останови запись перед отправкой.", true);
    // Also beside a voice note, which waits on.
    if (isEditing) void edits.save(own);
    // Noted for an edit at once, without waiting for the save, and for a draft only if `sendDraft`
    // accepted it. A refused draft can thus be sent again immediately.
    if (isEditing || sendDraft(chat, own)) sentAt = timeStamp;
    return undefined;
  }

  /**
   * The second tap of an impatient finger: by then "send" has given its place to the microphone, or the draft has come back
   * after an edit. Whoever has typed or pressed something else since means what they press.
   */
  const isOneTooMany = ({ timeStamp }: Event) => timeStamp - sentAt < MEANT_MS;

  function cancelContext(): void {
    const own = place();
    // One press undoes one thing: the reply is cleared only when no edit is open.
    if (own && editing()) edits.end(own);
    else change({ reply: null });
    focus();
  }

  function focus(): void {
    field()?.focus();
  }

  // Every new text comes through here, typed or inserted. It also forgets the last send, so a
  // quick short message right after another is not mistaken for a double press.
  function type(text: string): void {
    const own = place();
    sentAt = Number.NEGATIVE_INFINITY;
    if (own && editing()) edits.type(own, text);
    else change({ body: text });
  }

  function beforeCaret(): string {
    const area = field();
    // With a selection this is the text before its start.
    return area && area === document.activeElement ? area.value.slice(0, area.selectionStart) : "";
  }

  // False also when there is no field. The selection is always replaced, `replaced` only widens it
  // to the left.
  function insert(text: string, replaced = 0): boolean {
    const area = field();
    if (!area) return false;
    const [start, end] = [area.selectionStart - replaced, area.selectionEnd];
    if (area.value.length - (end - start) + text.length > MOST.text) return false;
    area.setRangeText(text, start, end, "end");
    // `setRangeText` fires no input event, so the new value has to be handed on by hand or the
    // next paint would put the old one back.
    type(area.value);
    focus();
    return true;
  }

  function openMenu(anchor: HTMLElement): void {
    const own = place();
    if (!own) return;
    const state = stateOf(own);
    view.menu.open(
      anchor,
      additions.flatMap((addition) => addition.menu?.(state) ?? []),
    );
  }

  // Handles the composer's own names and passes the rest to every addition, which ignores what is
  // not its own.
  function act(name: string, control: HTMLElement, event: Event): unknown {
    const own = place();
    // Has to come before the reset below, which would let every second tap through. "voice" is
    // here too, as that button may appear under the finger where "send" was.
    if (["send", "voice"].includes(name) && isOneTooMany(event)) return showNotTaken(control);
    sentAt = Number.NEGATIVE_INFINITY;
    if (name === "attach") return openMenu(control);
    if (name === "send") return send(event);
    if (name === "send-text-only") return own && sendText(chat, own);
    if (name === "cancel-context") return cancelContext();
    if (name === "require-ack") return change({ requireAcknowledgement: !draft().requireAcknowledgement });
    if (own && (name === "draft-own" || name === "draft-other"))
      return drafts.choose(own, name === "draft-own" ? "own" : "other");
    if (own && (name === "edit-again" || name === "edit-drop")) {
      // Settled before the focus moves, so that the field already belongs to the edit that was
      // taken back or to the draft.
      edits.settle(own, name === "edit-again" ? "again" : "drop");
      return focus();
    }
    for (const addition of additions) addition.act?.(name);
    return undefined;
  }

  function onKey(event: KeyboardEvent): void {
    // During composition Enter confirms a word of the input method and must not send the message.
    if (event.target !== field() || event.isComposing) return;
    // The first addition that takes the key ends the round: later ones do not see it, and neither
    // does the composer.
    if (additions.some((addition) => addition.key?.(event))) {
      event.preventDefault();
      event.stopPropagation();
    } else if (event.key === "Escape" && (editing() || draft().reply)) {
      // Escape is used up here by the edit or the reply, so it does not also reach handlers
      // further up. With neither open it passes on.
      event.stopPropagation();
      cancelContext();
    } else if (event.key === "Enter" && !event.shiftKey && (hasKeyboard() || event.ctrlKey || event.metaKey)) {
      // Before the check below, so that a held or repeated Enter that sends nothing does not leave
      // a new line in the field either.
      event.preventDefault();
      if (!event.repeat && !isOneTooMany(event)) void send(event);
    }
  }

  /** A tap on a button keeps the phone's keyboard open. */
  function keepFocus(event: Event): void {
    if (document.activeElement === field() && event.target instanceof Element && event.target.closest("[data-act]"))
      event.preventDefault();
  }

  /** A long press or a right click on "send" offers to send later. */
  function offerLater(event: MouseEvent): void {
    if (!(event.target instanceof Element) || !event.target.closest("[data-act=send]")) return;
    event.preventDefault();
    // An edit cannot be put off, so nothing is offered then. The name goes straight to the
    // additions, past `act`, and leaves the time of the last send alone.
    if (!editing()) for (const addition of additions) addition.act?.("later");
  }

  // Other rooms and threads report their drafts here as well; only the one shown is worth a paint.
  chat.news.on("draft", (changed) => isSamePlace(changed, place()) && paint(), signal);
  chat.news.on("synced", () => void (place() && drafts.check(place() ?? { roomId: "" })), signal);
  bindActions(chat.host, host, { click: { act }, input: { "compose-text": (_, { value }) => type(value) } }, signal);
  host.addEventListener("keydown", onKey, { signal });
  host.addEventListener("contextmenu", offerLater, { signal });
  host.addEventListener("pointerdown", keepFocus, { signal });

  const composer: Composer = {
    view,
    place,
    draft,
    change,
    insert,
    beforeCaret,
    focus,
    paint,
    moved: fit,
    reply(message) {
      const own = place();
      // Ended first, because an open edit would hide the reply and keep taking the text that is
      // typed.
      if (own && editing()) edits.end(own);
      change({ reply: message });
      focus();
    },
    enter() {
      // What is at hand is shown at once. The check of the draft runs on without being awaited, so
      // it does not delay the opening of the room.
      paint();
      void drafts.check(place() ?? { roomId: "" });
    },
  };
  // Last, since the additions are given the composer itself and may call its methods while they
  // are being made.
  additions = createAdditions(composer);
  return composer;
}
