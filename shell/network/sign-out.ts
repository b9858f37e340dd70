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

/** It comes once all that was typed is sent, and another question may be open by then. */
const ask = withFreeHands(askConfirm);

/** The copies are revoked at once; only their wiping is waited for, and a stuck storage must not keep anybody in. */
const WIPE_PATIENCE_MS = 2000;

const ANSWER_PATIENCE_MS = 8000;

/** Online, what has just been entered is about to be taken. */
const SENDING_PATIENCE_MS = 3000;

/** Longer than this a press must not seem to do nothing. */
const SILENCE_MS = 700;

/** Only the server ends a sign-in. The browser's own error page would look like its end, and the next person be this one. */
async function isServerThere(): Promise<boolean> {
  const ask = (signal: AbortSignal) => fetch(PROFILE_PATH, { cache: "no-store", signal });
  const answer =
    navigator.onLine && (await withinLimit(ANSWER_PATIENCE_MS, undefined, ask).catch(() => false as const));
  return answer && !isGatewayFailure(answer.status) && !answer.headers.has("X-Tarkel-Offline");
}

/** What is typed into the workday enters the outbox a moment later, and not at all while it needs its author. */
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

/** It leaves only under the account that made it. Nobody may learn that from a check that was never paid. */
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

/** Once: a reload asks no more. */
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
