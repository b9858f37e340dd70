/*
 * Watches the start-up with two timers, one for the current stage and one for the whole boot, and
 * puts a failure screen into the splash when either runs out or a caller reports a failure.
 * `stage` restarts only the first timer; `fail` and `finish` end both. The failure screen offers a
 * reload, a new sign-in and, once a handler is set, the saved start-up.
 */
import { html } from "../../lib/dom/html";

const STAGE_LABELS = {
  modules: "Загрузка интерфейса",
  profile: "Проверка входа",
  preferences: "Личные настройки",
  portal: "Кабинет фотографа",
  data: "Загрузка городов",
  render: "Открытие интерфейса",
};

type BootStage = keyof typeof STAGE_LABELS;

/** Answers true when it opened the saved start-up, or a text that says why not. */
type OfflineHandler = () => unknown;

interface BootFailure {
  title: string;
  detail: string;
}

const NOT_LOADED: BootFailure = {
  title: "Не удалось загрузить CRM",
  detail: "Проверь подключение и повтори загрузку. Повторная загрузка не очищает очередь чеков.",
};

export interface BootGuard {
  stage(code: BootStage, timeoutMs?: number): void;
  fail(reason?: BootFailure): void;
  /** Ends the timers. The splash stays: the caller takes it away when its interface is ready. */
  finish(): void;
  setOfflineHandler(handler: OfflineHandler | null): void;
}

/**
 * No stage prolongs this limit, so a start-up that keeps reporting new stages still ends.
 */
const WHOLE_BOOT_MS = 90_000;

function failureScreen(stage: BootStage, { title, detail }: BootFailure) {
  return html`<div class="boot-failure" role="alert">
    <svg class="boot-failure-mark" viewBox="0 0 32 32" aria-hidden="true"><use href="#tarkelLogo"/></svg>
    <svg class="boot-failure-icon" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.75"
      stroke-linecap="round" aria-hidden="true">
      <path d="m2 2 20 20M5.8 5.8A7 7 0 0 0 9 19h9.5M10 5.1a7 7 0 0 1 5.7 4.9h1.8a4.5 4.5 0 0 1 4 6.5"/>
    </svg>
    <h1>${title}</h1>
    <p>${detail}</p>
    <button type="button" id="tarkelBootRetry">Повторить</button>
    <button type="button" id="tarkelBootOffline">Офлайн-режим</button>
    <a href="/login">Войти заново</a>
    <p data-boot-phase="${stage}">${STAGE_LABELS[stage]}</p>
  </div>`;
}

export function createBootGuard(reload: () => void): BootGuard {
  let current: BootStage = "modules";
  let finished = false;
  let failed = false;
  let reloading = false;
  // A page that starts without a network counts as having lost it, so the first `online` event is
  // already a return.
  let sawOffline = !navigator.onLine;
  let reconnected = false;
  let offlineHandler: OfflineHandler | null = null;
  let openingOffline = false;
  // The timer passes no argument, so `fail` falls back to `NOT_LOADED`.
  let stageTimer = setTimeout(fail, 20_000);
  const bootTimer = setTimeout(fail, WHOLE_BOOT_MS);

  function stage(code: BootStage, timeoutMs = 20_000): void {
    // A late report after the finish must not set a timer that nobody would clear.
    if (finished) return;
    // The type does not bind callers at run time, and an unknown code would have no label on the
    // failure screen.
    current = code in STAGE_LABELS ? code : "modules";
    clearTimeout(stageTimer);
    // Kept between 1 and 45 s: 60 000 becomes 45 000, and 200 becomes 1000.
    stageTimer = setTimeout(fail, Math.min(45_000, Math.max(1000, timeoutMs)));
  }

  function fail(reason = NOT_LOADED): void {
    const splash = document.getElementById("bootSplash");
    if (finished || !splash) return;
    // Or the time that is up a moment later would say that the network is to blame.
    endTimers();
    splash.removeAttribute("aria-hidden");
    splash.innerHTML = failureScreen(current, reason).markup;
    // The markup has just made new buttons, so the listeners are attached and the disabled state
    // is set after it, at each failure.
    document.getElementById("tarkelBootRetry")?.addEventListener("click", reload);
    document.getElementById("tarkelBootOffline")?.addEventListener("click", openOffline);
    syncOfflineButton();
    failed = true;
    // The network may have come back before the failure. No further `online` event would follow
    // then, so the check is made here too, after `failed` is set.
    reloadAfterReconnect();
  }

  function endTimers(): void {
    clearTimeout(stageTimer);
    clearTimeout(bootTimer);
  }

  function finish(): void {
    finished = true;
    endTimers();
  }

  function setOfflineHandler(handler: OfflineHandler | null): void {
    offlineHandler = typeof handler === "function" ? handler : null;
    // The handler may come before or after the failure screen. Without a button this does nothing,
    // and `fail` syncs the button that it makes.
    syncOfflineButton();
  }

  function syncOfflineButton(): void {
    document.getElementById("tarkelBootOffline")?.toggleAttribute("disabled", !offlineHandler || openingOffline);
  }

  function say(message: string): void {
    const phase = document.querySelector("[data-boot-phase]");
    // The start-up may have finished while the handler was still at work; its outcome is then of
    // no interest.
    if (phase && !finished) phase.textContent = message;
  }

  async function openOffline(): Promise<void> {
    // The flag is set before the first `await`, so a second click finds it and the handler does
    // not run twice.
    if (!offlineHandler || openingOffline || finished) return;
    openingOffline = true;
    syncOfflineButton();
    try {
      const outcome = await offlineHandler();
      if (typeof outcome === "string") say(outcome);
      else if (outcome !== true) say("Нет действующего сохранённого доступа. Подключись к интернету и повтори.");
    } catch {
      say("Не удалось открыть сохранённую CRM. Подключись к интернету и повтори.");
    }
    // Reached after every outcome, a thrown error included, so the person can try again.
    openingOffline = false;
    syncOfflineButton();
  }

  /** Only a sign-in check that failed for want of a network repeats by itself; other failures wait for the person. */
  function reloadAfterReconnect(): void {
    if (finished || !failed || reloading || current !== "profile" || !reconnected || !navigator.onLine) return;
    reloading = true;
    reload();
  }

  addEventListener("offline", () => {
    sawOffline = true;
  });
  addEventListener("online", () => {
    // An `online` event with no loss before it is not a return.
    reconnected = sawOffline;
    reloadAfterReconnect();
  });

  return { stage, fail, finish, setOfflineHandler };
}
