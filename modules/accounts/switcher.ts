// Who is signed in on this device, and the way from one to the other. The page only knows the accounts' keys.
import type { AccountSwitchItem } from "../../contracts/device-accounts";
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { actingProfile } from "../../lib/acting-profile";
import { sleep, waitAtMost } from "../../lib/async";
import { canonicalJson } from "../../lib/canonical-json";
import { forgetCopies, forgetCopiesOfOthers } from "../../lib/device-copies";
import { closest } from "../../lib/dom/dom";
import { MODAL_DIALOG } from "../../lib/dom/modal-dialog";
import { paint, paintText } from "../../lib/dom/paint";
import { actorOf } from "../../lib/domain/offline-actor";
import { globals } from "../../lib/globals";
import { othersHaveStopped, stopOtherTabs, stopWriting } from "../../lib/net/account-change";
import { exchange } from "../../lib/net/api";
import { asRecords, asText, errorMessage } from "../../lib/parse";
import { accountsHtml, PORTAL_POPOVER, PROFILE_SECTION } from "./markup";

/**
 * Handed to every exchange made through `ask`, the loading of the list included.
 */
const ACTION_LIMIT_MS = 15_000;
const ASK_AGAIN_MS = 10_000;
/** A stuck storage must not keep anybody here. */
const WIPE_PATIENCE_MS = 2000;
/**
 * Shown when a reply came but is marked `receiptUnknown`; the next text is for a request that ran
 * out of time. Both leave open whether the account has changed.
 */
const UNREADABLE = "Ответ сервера не подтверждён. Обновите страницу для проверки аккаунта.";
const UNANSWERED = "Ответ не подтверждён. Обновите страницу для проверки текущего аккаунта.";

/**
 * The first match in the order of the document wins, not in the order of this selector. In the
 * current account's row the switch button is disabled, so the match there is its removal button.
 */
const FIRST_CONTROL = "[data-account-switch]:enabled, .account-switcher-add, [data-account-forget]:enabled";

function containers(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(".account-switcher")];
}

/**
 * A row without a key could be neither switched to nor removed, so it is left out. The other
 * fields are not checked here.
 */
function isAccount(item: Record<string, unknown>): item is Record<string, unknown> & AccountSwitchItem {
  return asText(item.key) !== "";
}

/** What the ids of this person's rows in the device's store are told by. */
function ownMarks(): string[] {
  // Both globals are optional; what cannot be asked of them becomes an empty string.
  const [device, resources] = [globalThis.TarkelPWA, globalThis.TarkelOfflineResources];
  const [actorRef, scope] = [device?.actingRef(), resources?.scope() ?? ""];
  const actor = actorOf(actingProfile() ?? {});
  // The same actor in two spellings: as canonical JSON of the object, and as a plain JSON array of
  // its values.
  const files = [canonicalJson(actor), JSON.stringify(Object.values(actor))];
  return [actorRef ? `${actorRef}|` : "", scope, encodeURIComponent(scope), device?.ownScope() ?? "", ...files];
}

/** Nothing of the old account may leave once this has run. Its last change of the layout goes out just before. */
function pauseAccountWrites(): void {
  globals.sendWaitingPrefs();
  stopWriting();
}

/**
 * Listeners are bound at once and live until `signal` aborts, but nothing is loaded or painted
 * before `start` is called. `items` and `enabled` mirror the last load, and `busy` is both the
 * lock on actions and the reason that buttons are drawn disabled. `navigating` is never reset,
 * since the page is on its way out by then.
 */
export function createSwitcher({ transport, confirm, signal }: Host) {
  let items: AccountSwitchItem[] = [];
  let enabled = false;
  let busy = false;
  let navigating = false;
  // What opened the popover, so that focus can go back to it on closing.
  let opener: HTMLElement | undefined;

  function render(): void {
    for (const container of containers()) {
      container.hidden = !enabled;
      // The shell is painted only into an empty container. Later calls repaint the list alone,
      // which leaves the popover open and the status text in place.
      if (!container.childElementCount) {
        paint(container, container.id === "portalAccountSwitcher" ? PORTAL_POPOVER : PROFILE_SECTION);
      }
      paint(container.querySelector("[data-account-switcher-list]"), accountsHtml(items, busy));
    }
  }

  // Each call also settles the error class, so a plain message clears the look of an earlier
  // error.
  function setStatus(message: string, kind = ""): void {
    for (const line of document.querySelectorAll("[data-account-switcher-status]")) {
      paintText(line, message);
      line.classList.toggle("is-error", kind === "error");
    }
  }

  function setBusy(value: boolean): void {
    busy = value;
    render();
  }

  // Throws unless the request is known to have succeeded. A reply without an `ok` field passes
  // here, as long as the HTTP status is good.
  async function ask(path: string, init: RequestInit, failure: string): Promise<Reply> {
    const { response, reply } = await exchange(transport, path, init, ACTION_LIMIT_MS);
    // Tested before the status, because such a reply proves neither success nor failure.
    if (reply.receiptUnknown) throw new Error(UNREADABLE);
    if (!response.ok || reply.ok === false) throw new Error(reply.error || failure);
    return reply;
  }

  async function postAction(action: "switch" | "forget", key: string): Promise<Reply> {
    const headers = { "Content-Type": "application/json" };
    const init = { method: "POST", headers, body: JSON.stringify({ key }) };
    const failure = "Действие не выполнено";
    try {
      const reply = await ask(`/api/my/accounts/${action}`, init, failure);
      // Stricter than `ask`: an action counts as done only when the reply says `ok: true`.
      if (reply.ok !== true) throw new Error(failure);
      return reply;
    } catch (error) {
      // A request that timed out may still have been carried out, so it is reported as unconfirmed
      // and not as failed.
      throw error instanceof DOMException && error.name === "TimeoutError" ? new Error(UNANSWERED) : error;
    }
  }

  /** False when no answer came. */
  async function loadAccounts(): Promise<boolean> {
    let isAnswered = true;
    try {
      const reply = await ask("/api/my/accounts", { cache: "no-store" }, "Не удалось загрузить аккаунты");
      items = asRecords(reply.items).filter(isAccount);
      enabled = reply.enabled === true;
    } catch (error) {
      // After a failure the containers are hidden, as `render` follows `enabled`.
      items = [];
      enabled = false;
      // `fetch` rejects with a TypeError when the network fails and with a DOMException on a
      // timeout or abort. Other errors come from a reply, so asking again is not called for.
      isAnswered = !(error instanceof TypeError || error instanceof DOMException);
      // The request chain leads a lost sign-in to its page.
      if (isAnswered && !/auth required/i.test(errorMessage(error))) console.warn("[account-switcher]", error);
    }
    render();
    return isAnswered;
  }

  /** On a page that began without a network the list comes with it. */
  async function start(): Promise<void> {
    // Ends with the first answer, even a refusal; only silence is followed by another attempt.
    while (!signal.aborted && !(await loadAccounts())) await sleep(ASK_AGAIN_MS);
  }

  /** In place of the old account's page, so that "back" does not return to it. */
  function navigateOnce(path: string): void {
    // `location.replace` does not stop the running script, so a second call could otherwise change
    // the destination.
    if (navigating) return;
    navigating = true;
    location.replace(path);
  }

  /** One at a time. A failure leaves the page paused: the account may have changed all the same. */
  async function act(status: string, failure: string, work: () => Promise<void>): Promise<void> {
    // On success `busy` stays set, which keeps the buttons disabled until the next page. Work that
    // remains on this page has to release it itself, as removing another account does.
    setBusy(true);
    setStatus(status);
    try {
      await work();
    } catch (error) {
      setStatus(errorMessage(error, failure), "error");
      setBusy(false);
    }
  }

  /** After a yes nothing more of this account leaves here, so it is asked before anything is paused. */
  async function mayLeave(): Promise<boolean> {
    if (busy) return false;
    // Held while the question is open, so that a second press is turned away. It is released
    // afterwards because `act` takes it again.
    setBusy(true);
    const isAllowed = await globals.mayChangeAccount();
    setBusy(false);
    return isAllowed;
  }

  // Used when the account of this page itself is to change. The order matters: this tab stops
  // writing, the others are waited for, and only then is the request sent.
  async function changeAccount(action: "switch" | "forget", key: string): Promise<Reply> {
    pauseAccountWrites();
    await othersHaveStopped();
    try {
      // The `await` is needed: without it the `finally` block would run before the reply. That
      // block also runs after a failure, since an unanswered request may have changed the account.
      return await postAction(action, key);
    } finally {
      stopOtherTabs();
    }
  }

  async function switchAccount(key: string): Promise<void> {
    // The key is tested first, so a button without one raises no question about leaving.
    if (!key || !(await mayLeave())) return;
    await act("Переключаем аккаунт…", "Не удалось переключить аккаунт", async () => {
      await changeAccount("switch", key);
      navigateOnce("/");
    });
  }

  async function addAccount(address: string): Promise<void> {
    if (!(await mayLeave())) return;
    pauseAccountWrites();
    // Unlike `navigateOnce`, this keeps the present page in the history, so "back" can return from
    // the sign-in.
    location.assign(address);
  }

  // Removing the current account ends this page, while removing another one leaves it working.
  // `isOwn` picks between the two at each step below.
  async function forgetAccount(key: string, name: string): Promise<void> {
    if (!key || busy) return;
    const isOwn = items.some((item) => item.key === key && item.active);
    const question = [`Убрать «${name || "аккаунт"}» с этого устройства?`, isOwn && "Текущий аккаунт будет закрыт."];
    // `busy` is tested again because another action may have begun while the question was open.
    if (!(await confirm(question.filter(Boolean).join(" "))) || busy) return;
    if (isOwn && !(await mayLeave())) return;
    await act("Убираем аккаунт…", "Не удалось убрать аккаунт", async () => {
      // Only the own account needs the tabs paused; for another one the plain request is enough.
      const { nextKey } = await (isOwn ? changeAccount : postAction)("forget", key);
      // When somebody else is removed, the marks tell which rows belong to the person who stays.
      const wipe = isOwn ? forgetCopies() : forgetCopiesOfOthers(ownMarks());
      // The server has already confirmed the removal, so a failed wipe is swallowed and does not
      // turn it into an error.
      await waitAtMost(
        wipe.catch(() => undefined),
        WIPE_PATIENCE_MS,
      );
      // Without a next account the sign-in page is the only place left. Otherwise the own
      // account's page is replaced by the start page, and after removing another account the list
      // is loaded afresh.
      if (!nextKey) return navigateOnce("/login");
      if (isOwn) return navigateOnce("/");
      await loadAccounts();
      setStatus("");
      setBusy(false);
    });
  }

  const portal = () => document.getElementById("portalAccountSwitcher");
  const popover = () => portal()?.querySelector<HTMLElement>("[data-account-switcher-popover]");

  // Focus is returned after Escape or a press on the toggle. After a click elsewhere it is left
  // alone, as it belongs to what was clicked.
  function closePortalPopover(returnFocus: boolean): void {
    const toggle = portal()?.querySelector<HTMLElement>("[data-account-switcher-toggle]");
    const shown = popover();
    if (shown) shown.hidden = true;
    toggle?.setAttribute("aria-expanded", "false");
    if (returnFocus) (opener ?? toggle)?.focus({ preventScroll: true });
    opener = undefined;
  }

  function toggleAccounts(toggle: HTMLElement): void {
    const shown = popover();
    // Also true when there is no popover at all; closing then does no harm.
    if (!shown?.hidden) {
      closePortalPopover(true);
      return;
    }
    opener = toggle;
    shown.hidden = false;
    toggle.setAttribute("aria-expanded", "true");
    requestAnimationFrame(() => shown.querySelector<HTMLElement>(FIRST_CONTROL)?.focus({ preventScroll: true }));
  }

  function consume(event: Event): void {
    event.preventDefault();
    // Caught on the window in the capture phase, the event reaches no listener further down.
    event.stopImmediatePropagation();
  }

  // The first selector that matches wins. A press on the current account does nothing, yet the
  // click is still consumed.
  const controls: readonly [selector: string, press: (control: HTMLElement) => unknown][] = [
    ["[data-account-switch]", ({ dataset }) => dataset.active === "1" || switchAccount(asText(dataset.accountSwitch))],
    [
      "[data-account-forget]",
      ({ dataset }) => forgetAccount(asText(dataset.accountForget), asText(dataset.accountName)),
    ],
    ["[data-account-switcher-toggle]", toggleAccounts],
  ];

  function clicked(event: MouseEvent): void {
    for (const [selector, press] of controls) {
      const control = closest(event, selector);
      if (!control) continue;
      consume(event);
      press(control);
      return;
    }
    const add = closest<HTMLAnchorElement>(event, ".account-switcher-add");
    if (add) {
      consume(event);
      // Clicks inside the switcher or the confirmation dialog keep the popover open; others close
      // it and go on to their own target.
      void addAccount(add.href);
    } else if (!closest(event, "#portalAccountSwitcher, #confirmDialog")) closePortalPopover(false);
  }

  function pressed(event: KeyboardEvent): void {
    // Anything but an explicit `false` means that there is no open popover. An open modal dialog
    // has the first claim on Escape.
    if (event.key !== "Escape" || popover()?.hidden !== false || document.querySelector(MODAL_DIALOG)) return;
    consume(event);
    closePortalPopover(true);
  }

  function dropBrokenPhoto({ target }: Event): void {
    if (target instanceof HTMLImageElement && target.closest(".account-switcher")) target.remove();
  }

  // On the window, so that they come before every listener of the document, such as that of the external links.
  addEventListener("click", clicked, { signal, capture: true });
  addEventListener("keydown", pressed, { signal, capture: true });
  // The error events of images do not bubble, so only a capturing listener can hear them from
  // here.
  addEventListener("error", dropBrokenPhoto, { signal, capture: true });
  return { start };
}
