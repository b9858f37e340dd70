import { waitAtMost } from "../../lib/async";
import { closest } from "../../lib/dom/dom";
import { expose, globals } from "../../lib/globals";
import { ASK_TO_LEAVE } from "../../lib/net/account-change";
import { endPushes } from "../../lib/net/browser-push";
import { PROFILE_PATH } from "../../lib/net/early-reads";
import { keptDrafts } from "../../lib/net/kept-drafts";
import { latePage } from "../../lib/net/late-page";
import { isGatewayFailure, withinLimit } from "../../lib/net/request";
import { withFreeHands } from "../../lib/screen/free-hands";
import { askConfirm } from "../kit/safety-dialogs/confirm";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { forgetSavedAccess } from "./session-guard";

const WORDS = {
  leave: { noServer: "Нет связи с сервером. Выйти можно, когда она появится.", okLabel: "Всё равно выйти" },
  change: {
    noServer: "Нет связи с сервером. Сменить аккаунт можно, когда она появится.",
    okLabel: "Всё равно сменить",
  },
};

/** The question comes after a wait, when another one may be open. */
const ask = withFreeHands(askConfirm);

/** How long signing out waits for the saved copies to be deleted. They are invalid at once, even if the storage hangs. */
const WIPE_PATIENCE_MS = 2000;

const ANSWER_PATIENCE_MS = 8000;

/** How long signing out waits for what was just entered to be sent. */
const SENDING_PATIENCE_MS = 3000;

/** After this time a message says what the page is waiting for. */
const SILENCE_MS = 700;

/** Only the server can sign out. Without it the browser shows an error page, and whoever takes the device next is still signed in. */
async function isServerThere(): Promise<boolean> {
  const ask = (signal: AbortSignal) => fetch(PROFILE_PATH, { cache: "no-store", signal });
  const answer =
    navigator.onLine && (await withinLimit(ANSWER_PATIENCE_MS, undefined, ask).catch(() => false as const));
  return answer && !isGatewayFailure(answer.status) && !answer.headers.has("X-Tarkel-Offline");
}

/** Edits of the workday that are not in the outbox yet: they get there a moment after typing, or once a conflict is settled. */
const hasUnsentEdits = () => state.route === "today" && globals.hasPendingWorkdayWrites() === true;

async function countWaiting(): Promise<number> {
  const entries = (await globalThis.TarkelPWA?.queuedEntries().catch(() => undefined)) ?? [];
  return entries.filter(({ status }) => status === "pending").length + keptDrafts().length;
}

async function untilAllIsSent(): Promise<void> {
  await globals.flushWorkdayPending();
  while (await countWaiting()) {
    await new Promise((resolve) => addEventListener("tarkel:outbox-status", resolve, { once: true }));
  }
}

/** Unsent writes are sent only when the same person signs in here again. They must hear that now, not from a check that is missing. */
async function mayLeaveWork(isOwnWish: boolean, okLabel: string): Promise<boolean> {
  const count = (await waitAtMost(countWaiting(), WIPE_PATIENCE_MS)) || Number(hasUnsentEdits());
  if (!count) return isOwnWish || ask("Выйти из всех аккаунтов на этом устройстве?", { okLabel: "Выйти" });
  const question = `Не отправлено записей: ${count}. Они останутся на этом устройстве и уйдут, когда снова войдёшь здесь под этим аккаунтом.`;
  return ask(question, { okLabel });
}

async function maySignOut(isOwnWish: boolean, { noServer, okLabel } = WORDS.leave): Promise<boolean> {
  const notice = setTimeout(() => showToast("Проверяю, всё ли отправлено…"), SILENCE_MS);
  const isThere = await isServerThere();
  if (isThere) await waitAtMost(untilAllIsSent(), SENDING_PATIENCE_MS);
  clearTimeout(notice);
  if (isThere) return mayLeaveWork(isOwnWish, okLabel);
  showToast(noServer, "warn");
  return false;
}

/** True once: the mark is taken out of the address, so that a reload does not ask again. */
function isAskedFromElsewhere(): boolean {
  const address = new URL(location.href);
  const isAsked = address.searchParams.has(ASK_TO_LEAVE);
  address.searchParams.delete(ASK_TO_LEAVE);
  if (isAsked) history.replaceState(history.state, "", address);
  return isAsked;
}

/** Whoever takes the device next must not be able to open this person's figures without a network. */
export function forgetOnSignOut(): void {
  let isAsking = false;

  async function leave(isOwnWish: boolean): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    const isAllowed = await maySignOut(isOwnWish);
    isAsking = false;
    if (!isAllowed) return;
    state.bootHalted = true;
    await waitAtMost(Promise.allSettled([forgetSavedAccess(), endPushes()]), WIPE_PATIENCE_MS);
    location.assign("/logout");
  }

  document.addEventListener("click", (event) => {
    if (!closest(event, 'a[href="/logout"]') || event.defaultPrevented) return;
    event.preventDefault();
    void leave(true);
  });
  if (isAskedFromElsewhere()) void latePage.then(() => leave(false));
}

expose({ mayChangeAccount: () => maySignOut(true, WORDS.change) });
