import type { ToastKind } from "../../contracts/globals/shell";
import { pressedPlace, wasTooSoon } from "../../lib/dom/not-taken";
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

/** From the last change of the page until a message makes way for what has come under it. */
const SETTLES_MS = 120;

let hideTimer: ReturnType<typeof setTimeout> | undefined;
let shownMs = 0;
let settleTimer: ReturnType<typeof setTimeout> | undefined;
let newsTimer: ReturnType<typeof setTimeout> | undefined;
let waitingNews: string | undefined;
const waitingCheers: string[] = [];
let lastMessage = "";
/** When the message came to where it stands. */
let cameAt = Number.NEGATIVE_INFINITY;

function place(toast: HTMLElement, isStanding?: boolean): void {
  if (placeToast(toast, isStanding)) cameAt = performance.now();
}

/** Another screen has other controls, and so has a list that was scrolled or painted anew; a key may lead under it. */
function makeWay(): void {
  const { toast } = elements;
  if (!toast?.matches(".visible")) return;
  clearTimeout(settleTimer);
  settleTimer = setTimeout(place, SETTLES_MS, toast, true);
}

const changes = new MutationObserver(makeWay);
for (const type of ["scroll", "focusin"]) document.addEventListener(type, makeWay, { capture: true, passive: true });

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
  clearTimeout(settleTimer);
  changes.disconnect();
  elements.toast?.classList.remove("visible");
  elements.toast?.togglePopover?.(false);
  tellNext();
}

/** What has failed while the phone was in a pocket is read once it is out again. */
function hideInTime(): void {
  clearTimeout(hideTimer);
  const isUnread = document.hidden && elements.toast?.matches(".toast--error");
  if (!isUnread) hideTimer = setTimeout(hideToast, shownMs);
}

document.addEventListener("visibilitychange", () => {
  if (elements.toast?.matches(".visible.toast--error")) hideInTime();
});

/** Takes back a message that is no longer true. Any other stays. */
export function withdrawToast(message: string): void {
  if (message === lastMessage) hideToast();
}

/** A finger that was on its way when the message came presses what it was meant for. */
function takeTap(event: MouseEvent): void {
  const under = wasTooSoon(cameAt) ? pressedPlace(event) : undefined;
  const control = under instanceof Element && under.closest<HTMLElement>("a, button, summary");
  hideToast();
  if (control) control.click();
}

function show(toast: HTMLElement): void {
  toast.togglePopover?.(true);
  requestAnimationFrame(() => place(toast));
  changes.observe(document.body, { subtree: true, childList: true, attributeFilter: ["hidden", "open"] });
}

/** Entering the top layer anew puts the message above whatever has opened since. */
function bringToFront(toast: HTMLElement): void {
  toast.togglePopover?.(false);
  show(toast);
}

/** A message often says why the dialog behind it opens, such as a plan that is missing for the day's closing. */
document.addEventListener(
  "toggle",
  ({ target }) => {
    const { toast } = elements;
    if (target instanceof HTMLDialogElement && target.open && toast?.matches(".visible")) bringToFront(toast);
  },
  { capture: true },
);

/** One message at a time. On the photographer's home, or while nobody looks, good news never covers a lost receipt. */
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
  const isGood = kind !== "error" && kind !== "warn";
  if ((onHome || document.hidden) && isGood && toast.matches(".visible.toast--error")) return;

  lastMessage = message;
  const look = kind === "cheer" ? "success" : kind;
  toast.textContent = message;
  say(message);
  for (const tone of ["success", "warn", "error"]) toast.classList.toggle(`toast--${tone}`, tone === look);
  // Whoever presses where another message has stood means to put that away.
  if (!toast.matches(".visible")) cameAt = performance.now();
  toast.classList.add("visible");
  // Few browsers from before 2025 tell that a dialog has opened. News comes too often to be raised each time.
  if (kind === "news") show(toast);
  else bringToFront(toast);
  toast.addEventListener("click", takeTap);
  if (kind === "success" && !onHome) safelyRunTarkelMotion((motion) => motion.acknowledgeSuccess(toast));

  const readingMs = kind === "error" ? message.length * READING_MS_PER_LETTER : 0;
  shownMs = kind === "success" && onHome ? 3000 : Math.max(SHOWN_MS[kind], readingMs);
  hideInTime();
}
