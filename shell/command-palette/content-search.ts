import type { SearchResult } from "../../contracts/search";
import { asRecord, firstText, isRecord } from "../../lib/parse";
import { bridge } from "./bridge";

/** What the server's search adds to the list. */
export interface ContentView {
  results: readonly SearchResult[];
  loading: boolean;
  error: string;
}

const IDLE: ContentView = { results: [], loading: false, error: "" };
const LEAST_QUERY_LENGTH = 2;
const TYPING_PAUSE_MS = 150;

/** Who searches, and with which rights. Empty when the profile names nobody. */
function searchContext(): string {
  const state = bridge.getState?.();
  const profile = asRecord(state?.profile);
  const account = firstText(profile.account_id, profile.accountId, profile.aid);
  const user = firstText(profile.telegram_user_id, profile.uid, profile.id, profile.user_id);
  const employee = firstText(profile.employee_id, profile.employeeId);
  if (!/^[0-9a-f]{32}$/.test(account) && !/^[1-9]\d*$/.test(user) && !employee) return "";
  const flags = Object.keys(profile).filter((name) => /^(can_|is_|read_only)/.test(name));
  return JSON.stringify([
    [account, user, employee, profile.actorRef, profile.role],
    flags.sort().map((name) => [name, profile[name]]),
    [profile.cities, profile.denied_cities, profile.grants, profile.permissions, profile.city_roles],
    [state?.cities.map(({ code }) => code), bridge.currentCity?.(), state?.portalMode],
    [bridge.canApprove?.(), bridge.canSeeDir?.(), bridge.canSeeHistory?.()],
  ]);
}

function failureText(error: unknown): string {
  const { status, name } = asRecord(error);
  if (status === 401) return "Сессия истекла. Войдите и повторите поиск.";
  if (status === 403) return "Нет доступа к поиску. Проверьте права и повторите поиск.";
  if (name === "AbortError") return "Поиск отменён. Можно повторить.";
  if (status) return "Сервер не выполнил поиск. Повторите запрос.";
  return "Не удалось загрузить результаты. Проверьте соединение и повторите поиск.";
}

async function fetchContent(query: string, signal: AbortSignal): Promise<ContentView> {
  try {
    const results = await bridge.search?.(query, { signal });
    if (!results) throw new TypeError("TarkelCommandPalette: the search gave no list");
    return { ...IDLE, results: results.filter(isRecord) };
  } catch (error) {
    return { ...IDLE, error: failureText(error) };
  }
}

/** At most one search is alive: a new query, closing and binding each end the one before. */
export function createContentSearch(repaint: () => void) {
  let view = IDLE;
  let alive: { context: string; request: AbortController; timer: number | undefined } | undefined;

  function invalidate(): void {
    if (alive) bridge.clearTimer?.(alive.timer);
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
    if (signal.aborted) return;
    view = answer;
    repaint();
  }

  function schedule(query: string): void {
    invalidate();
    if (query.length < LEAST_QUERY_LENGTH) return;
    const context = searchContext();
    if (!context) {
      view = { ...IDLE, error: "Не удалось подтвердить аккаунт. Обновите профиль и повторите поиск." };
      return;
    }
    const request = new AbortController();
    view = { ...IDLE, loading: true };
    alive = { context, request, timer: bridge.setTimer?.(() => ask(query, request.signal), TYPING_PAUSE_MS) };
  }

  function present(): ContentView {
    if (identityChanged()) {
      invalidate();
      view = { ...IDLE, error: "Аккаунт или права изменились. Повторите поиск." };
    }
    return view;
  }

  return { schedule, invalidate, identityChanged, present };
}
