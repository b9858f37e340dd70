/*
 * Asks the server for records that match the typed text and keeps the one view that the palette
 * shows. Scheduling drops the earlier search, sets a loading view and starts a timer; when it
 * fires, the answer replaces the view and repaint is called. Reading the view first compares the
 * account and rights with those noted at scheduling. Only an arriving answer repaints, so a caller
 * that schedules must paint by itself.
 */
import type { SearchReply } from "../../contracts/search";
import { asRecord, firstText, isRecord, numbersIn } from "../../lib/parse";
import { currentCity } from "../city-shell/current-city";
import { rights } from "../screen-access";
import { state } from "../state";

/** What the server's search adds to the list. */
export interface ContentView extends Pick<SearchReply, "results" | "more"> {
  loading: boolean;
  error: string;
}

/**
 * Shared by all views as their base, so it is spread into new objects and must not be changed in
 * place.
 */
const IDLE: ContentView = { results: [], loading: false, error: "" };
const LEAST_QUERY_LENGTH = 2;
/**
 * Each new query restarts this wait, so letters typed less than 150 ms apart end in one request.
 */
const TYPING_PAUSE_MS = 150;

/** Who searches, and with which rights. Empty when the profile names nobody. */
function searchContext(): string {
  const profile = asRecord(state.profile);
  const account = firstText(profile.account_id, profile.accountId, profile.aid);
  const user = firstText(profile.telegram_user_id, profile.uid, profile.id, profile.user_id);
  const employee = firstText(profile.employee_id, profile.employeeId);
  // One valid identifier is enough: 32 lowercase hex digits, a positive whole number without a
  // leading zero, or any employee text. A user of "0" does not count.
  if (!/^[0-9a-f]{32}$/.test(account) && !/^[1-9]\d*$/.test(user) && !employee) return "";
  const flags = Object.keys(profile).filter((name) => /^(can_|is_|read_only)/.test(name));
  // Contexts are compared as strings. Flags are sorted so that the profile's key order makes no
  // difference, but order inside the listed arrays does.
  return JSON.stringify([
    [account, user, employee, profile.actorRef, profile.role],
    flags.sort().map((name) => [name, profile[name]]),
    [profile.cities, profile.denied_cities, profile.grants, profile.permissions, profile.city_roles],
    [state.cities.map(({ code }) => code), currentCity(), state.portalMode],
    rights(),
  ]);
}

function failureText(error: unknown): string {
  const { status, name } = asRecord(error);
  if (status === 401) return "Сессия истекла. Войдите и повторите поиск.";
  if (status === 403) return "Нет доступа к поиску. Проверьте права и повторите поиск.";
  if (name === "AbortError") return "Поиск отменён. Можно повторить.";
  // Also reached by a 200 reply with an unusable body, since search attaches the status to its
  // error either way.
  if (status) return "Сервер не выполнил поиск. Повторите запрос.";
  return "Не удалось загрузить результаты. Проверьте соединение и повторите поиск.";
}

/** A refusal rejects with an error that carries the reply's `status`. */
async function search(query: string, signal: AbortSignal): Promise<Pick<SearchReply, "results" | "more">> {
  const init = { headers: { Accept: "application/json" }, cache: "no-store", signal } as const;
  const response = await fetch(`/api/search?q=${encodeURIComponent(query)}&city=${currentCity()}`, init);
  // A body that is not JSON becomes null instead of rejecting, so the status still reaches the
  // error below.
  const { ok, results, more } = asRecord(await response.json().catch(() => null));
  if (response.ok && ok === true && Array.isArray(results))
    return { results: results.filter(isRecord), more: numbersIn(more) };
  throw Object.assign(new Error("Search request failed"), { status: response.status });
}

/**
 * Turns a failed search into a view with an error text, so ask needs no catch.
 */
async function fetchContent(query: string, signal: AbortSignal): Promise<ContentView> {
  try {
    return { ...IDLE, ...(await search(query, signal)) };
  } catch (error) {
    return { ...IDLE, error: failureText(error) };
  }
}

/** At most one search is alive: a new query ends the one before. */
export function createContentSearch(repaint: () => void) {
  let view = IDLE;
  // Stays set after the answer has come, so that results already shown are still checked against
  // the present identity.
  let alive: { context: string; request: AbortController; timer: ReturnType<typeof setTimeout> } | undefined;

  function invalidate(): void {
    clearTimeout(alive?.timer);
    alive?.request.abort();
    alive = undefined;
    view = IDLE;
  }

  /** What was found for one person, or under other rights, is neither shown nor opened. */
  function identityChanged(): boolean {
    return alive !== undefined && alive.context !== searchContext();
  }

  async function ask(query: string, signal: AbortSignal): Promise<void> {
    const answer = identityChanged() ? IDLE : await fetchContent(query, signal);
    // Aborting cannot stop code that has already resumed, so an outdated answer is dropped here
    // before it can overwrite the newer view.
    if (signal.aborted) return;
    view = answer;
    repaint();
  }

  function schedule(query: string): void {
    // Runs before the length check, so shortening the query to one letter also clears the old
    // results.
    invalidate();
    if (query.length < LEAST_QUERY_LENGTH) return;
    const context = searchContext();
    if (!context) {
      view = { ...IDLE, error: "Не удалось подтвердить аккаунт. Обновите профиль и повторите поиск." };
      return;
    }
    const request = new AbortController();
    view = { ...IDLE, loading: true };
    alive = { context, request, timer: setTimeout(ask, TYPING_PAUSE_MS, query, request.signal) };
  }

  function present(): ContentView {
    if (identityChanged()) {
      // Must come before the message is set, because it resets the view. It also clears alive, so
      // later calls keep returning the message.
      invalidate();
      view = { ...IDLE, error: "Аккаунт или права изменились. Повторите поиск." };
    }
    return view;
  }

  return { schedule, identityChanged, present };
}
