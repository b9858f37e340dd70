/**
 * The full-screen page of one section without a network: heading, time of the copy, ways to the other sections, a line
 * that says how things stand, the section's own form, and what waits on the device.
 *
 *   const workspace = openColdWorkspace({
 *     id: "ownOfflineWorkspace", title: "Профиль без связи", savedAt: saved.savedAt,
 *     isAccessOn, isValid: saved.valid, leave: drafts.settled,
 *   });
 *   if (!workspace) return false;
 *   patch(workspace.body, profileHtml());
 *   followQueue(workspace.waiting, workspace.signal);
 *
 * Do all waiting before the call: it answers nothing when the person, their access or the copy has ended meanwhile, or
 * when the workspace is open already. It ends by itself as soon as `isValid` says no.
 */
import type { StillCurrent } from "../../../contracts/globals/shell";
import { isBooting, showPage } from "../../dom/first-frame";
import { html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { paint, paintText } from "../../dom/paint";
import { globals } from "../../globals";
import { errorMessage } from "../../parse";
import "./workspace.css";

export interface ColdOptions {
  id: string;
  title: string;
  /** When the server last confirmed what is shown. */
  savedAt: number;
  /** `TarkelOfflineAccess.capture()`, taken before the opener's first wait. Once it says no, the form is frozen. */
  isAccessOn: StillCurrent;
  /** The same person is acting, and their saved access and the copy are younger than 24 hours. */
  isValid: StillCurrent;
  /** Shows the buttons that lead to the other sections. */
  hasShortcuts?: boolean;
  /** What stands in its place once somebody else acts, where the app itself has not started. */
  endedText?: string;
  /** Settles what is typed before the person leaves. What it throws is said, and the workspace stays. */
  leave?(): unknown;
}

export interface ColdWorkspace {
  readonly element: HTMLElement;
  /** For the section's own content. */
  readonly body: HTMLElement;
  /** For the cards of what waits; hidden while it is empty. */
  readonly waiting: HTMLElement;
  /** Fires when the workspace ends, however it does. */
  readonly signal: AbortSignal;
  /** To be asked after every wait: what comes later must change nothing here. */
  isCurrent(): boolean;
  say(text: string): void;
  close(): void;
}

const RECHECK_MS = 1000;
const ENDINGS = ["tarkel:offline-access-paused", "tarkel:offline-reads-invalidated"];
const ENDED = "Локальные записи сохранены. Войдите в тот же аккаунт с интернетом для продолжения";

const openWorkspaces = () => [...document.querySelectorAll<HTMLElement>(".cold-workspace")];

/** Only the workspace on top can be reached. Dialogs stand above them all. */
function coverPage(): void {
  const stack = openWorkspaces();
  for (const part of document.querySelectorAll<HTMLElement>("body > :is(.app-shell, #portalRoot)"))
    part.inert = stack.length > 0;
  for (const element of stack) element.inert = element !== stack.at(-1);
}

/** Takes the place of the start-up that did not come about, and lets what waits on the device leave later. */
function finishColdStart(): void {
  if (!isBooting()) return;
  globalThis.TarkelPWA?.startOutbox();
  TarkelBootGuard?.finish();
  showPage();
}

function frameHtml({ id, title, savedAt, hasShortcuts }: ColdOptions, isBottom: boolean) {
  const time = new Date(savedAt).toLocaleString("ru-RU", { dateStyle: "short", timeStyle: "short" });
  const exit = isBottom
    ? html`<button class="btn" type="button" data-online>${icon("refresh-cw")}Повторить вход</button>`
    : html`<button class="btn" type="button" data-back>${icon("arrow-left")}Вернуться</button>`;
  return html`<header class="cold-head">
      <h1 id="${id}Title" class="title" tabindex="-1">${title}</h1>
      ${exit}
      <p class="caption"><span>Сохранено ${time}</span> · <span>локальный доступ до 24 часов</span></p>
      <p class="cold-status" role="status" aria-live="polite"></p>
    </header>
    <div class="cold-content stack">
      ${hasShortcuts && html`<nav class="hiring-offline-shortcuts" aria-label="Другие разделы без связи"></nav>`}
      <div class="stack" data-cold-body></div>
      <section class="cold-waiting" aria-label="Ожидают отправки" data-cold-waiting></section>
    </div>`;
}

function partOf(element: HTMLElement, selector: string): HTMLElement {
  const part = element.querySelector<HTMLElement>(selector);
  if (!part) throw new Error(`The offline workspace has no ${selector}`);
  return part;
}

export function openColdWorkspace(options: ColdOptions): ColdWorkspace | undefined {
  const { id, isAccessOn, isValid } = options;
  if (!isAccessOn() || !isValid() || document.getElementById(id)) return undefined;
  const over = new AbortController();
  const { signal } = over;
  /** Nothing lies beneath: the app itself has not started. */
  const isBottom = !globals.state.profile?.role && !openWorkspaces().length;
  const focusedBefore = document.activeElement;
  const element = Object.assign(document.createElement("main"), {
    id,
    className: "cold-workspace hiring-offline-workspace",
  });
  element.setAttribute("aria-labelledby", `${id}Title`);
  paint(element, frameHtml(options, isBottom));
  const status = partOf(element, ".cold-status");
  const exit = partOf(element, "[data-back], [data-online]") as HTMLButtonElement;

  const say = (text: string): void => void paintText(status, text);
  const isCurrent = () => isAccessOn() && isValid() && element.isConnected && !signal.aborted;

  function close(): void {
    over.abort();
    element.remove();
    coverPage();
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
  }

  /** Somebody else is here, or the day is over. Drafts and what waits stay on the device. */
  function end(): void {
    if (!isBottom) {
      close();
      return;
    }
    over.abort();
    paint(
      element,
      html`<div class="cold-content stack">
        <p>${options.endedText ?? ENDED}</p>
        <div><button class="btn btn-main" type="button" data-online>Повторить вход</button></div>
      </div>`,
    );
    element.querySelector("button")?.addEventListener("click", () => location.reload());
  }

  async function leave(): Promise<void> {
    exit.disabled = true;
    try {
      // What has ended has nothing left to settle, and must never hold anybody.
      if (isCurrent()) await options.leave?.();
      if (isBottom) location.reload();
      else close();
    } catch (error) {
      say(errorMessage(error, "Ошибка"));
      exit.disabled = false;
    }
  }

  exit.addEventListener("click", leave);
  for (const type of ENDINGS) addEventListener(type, end, { signal });
  const timer = setInterval(() => isValid() || end(), RECHECK_MS);
  signal.addEventListener("abort", () => clearInterval(timer));

  document.body.append(element);
  coverPage();
  finishColdStart();
  globalThis.TarkelPWA?.offerWorkspacePreference(element, isAccessOn);
  if (options.hasShortcuts) {
    void globals.showColdShortcuts(element, status);
    if (isBottom) globalThis.TarkelOfflineReads?.mountEntry(element.querySelector(".hiring-offline-shortcuts"));
  }
  partOf(element, "h1").focus({ preventScroll: true });

  return {
    element,
    signal,
    isCurrent,
    say,
    close,
    body: partOf(element, "[data-cold-body]"),
    waiting: partOf(element, "[data-cold-waiting]"),
  };
}

/** A screen's own part stands in the workspace for as long as that is open, and then where it was. */
export function borrowPart({ body, signal }: ColdWorkspace, part: HTMLElement): void {
  const { hidden } = part;
  const place = document.createComment("");
  part.replaceWith(place);
  part.hidden = false;
  body.append(part);
  signal.addEventListener("abort", () => {
    part.hidden = hidden;
    place.replaceWith(part);
  });
}
