import type { ToastKind } from "../../contracts/globals/shell";
import { say } from "../../lib/dom/say";
import { safelyRunTarkelMotion } from "../kit/motion/start";
import { handsRestFor } from "../live/live-refresh";
import { elements, state } from "../state";
import { placeToast } from "./toast-place";

const SHOWN_MS: Record<ToastKind, number> = {
  info: 2200,
  news: 2200,
  cheer: 2200,
  success: 2200,
  warn: 3500,
  error: 5000,
};

/** A refusal may name what a colleague has changed. */
const READING_MS_PER_LETTER = 60;

/** Nobody reads news in the middle of a sum, and a message that opens there holds up the next key. */
const TYPING_PAUSE_MS = 700;

let hideTimer: ReturnType<typeof setTimeout> | undefined;
let newsTimer: ReturnType<typeof setTimeout> | undefined;
let waitingNews: string | undefined;
const waitingCheers: string[] = [];
let lastMessage = "";

function isPhotographersHome(): boolean {
  return state.portalMode && globalThis.TarkelPortalHomeBeta?.isEnabled() === true;
}

function tellNext(): void {
  const cheer = elements.toast?.matches(".visible") ? undefined : waitingCheers.shift();
  if (cheer) {
    showToast(cheer, "cheer");
    return;
  }
  const news = waitingNews;
  waitingNews = undefined;
  if (news) showToast(news, "news");
}

function hideToast(): void {
  clearTimeout(hideTimer);
  elements.toast?.classList.remove("visible");
  elements.toast?.togglePopover?.(false);
  tellNext();
}

/** Takes back a message that is no longer true. Any other stays. */
export function withdrawToast(message: string): void {
  if (message === lastMessage) hideToast();
}

function show(toast: HTMLElement): void {
  toast.togglePopover?.(true);
  requestAnimationFrame(() => placeToast(toast));
}

/** Entering the top layer anew puts the message above whatever has opened since. */
function bringToFront(toast: HTMLElement): void {
  toast.togglePopover?.(false);
  show(toast);
}

/** Another screen has other controls. A message that stands on one of them makes way. */
export function clearWayOfToast(): void {
  const { toast } = elements;
  if (toast?.matches(".visible")) requestAnimationFrame(() => placeToast(toast, true));
}

/** A message often says why the dialog behind it opens, such as a plan that is missing for the day's closing. */
document.addEventListener(
  "toggle",
  ({ target }) => {
    const { toast } = elements;
    if (!(target instanceof HTMLDialogElement) || !toast?.matches(".visible")) return;
    if (target.open) bringToFront(toast);
    else clearWayOfToast();
  },
  { capture: true },
);

/** One message at a time. On the photographer's home good news never covers a lost receipt. */
export function showToast(message: string, requested: ToastKind = "info"): void {
  const { toast } = elements;
  if (!toast) return;
  const kind = requested in SHOWN_MS ? requested : "info";
  if (kind === "cheer" && toast.matches(".visible")) {
    waitingCheers.push(message);
    return;
  }
  if (kind === "news" && toast.matches(".visible:is(.toast--warn, .toast--error)")) {
    waitingNews = message;
    return;
  }
  clearTimeout(newsTimer);
  if (kind === "news" && !handsRestFor(TYPING_PAUSE_MS)) {
    waitingNews = message;
    newsTimer = setTimeout(tellNext, TYPING_PAUSE_MS);
    return;
  }
  const onHome = isPhotographersHome();
  if (onHome && kind !== "error" && kind !== "warn" && toast.matches(".visible.toast--error")) return;

  lastMessage = message;
  const look = kind === "cheer" ? "success" : kind;
  toast.textContent = message;
  say(message);
  for (const tone of ["success", "warn", "error"]) toast.classList.toggle(`toast--${tone}`, tone === look);
  toast.classList.add("visible");
  // Few browsers from before 2025 tell that a dialog has opened. News comes too often to be raised each time.
  if (kind === "news") show(toast);
  else bringToFront(toast);
  toast.addEventListener("click", hideToast);
  if (kind === "success" && !onHome) safelyRunTarkelMotion((motion) => motion.acknowledgeSuccess(toast));

  clearTimeout(hideTimer);
  const readingMs = kind === "error" ? message.length * READING_MS_PER_LETTER : 0;
  hideTimer = setTimeout(hideToast, kind === "success" && onHome ? 3000 : Math.max(SHOWN_MS[kind], readingMs));
}
