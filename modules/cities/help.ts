// What went wrong while a city was being connected, in words that help.
import type { CityIssueHelp } from "../../contracts/cities";

/**
 * The number has to follow the word directly: "FloodWait 30s" and "пауза 45 сек" give 30 and 45,
 * while "пауза на 45 сек" gives nothing. The `u` flag is needed for `\p{L}`, which takes any
 * ending of the Russian word.
 */
const WAIT = /(?:floodwait|пауз\p{L}*)\s+(\d+)\s*(?:s|сек)/iu;

/**
 * The first match wins, so order matters: a text with both "session" and "token" is explained as a
 * lost session.
 */
const READABLE: readonly [pattern: RegExp, text: string][] = [
  [
    /USER_DEACTIVATED|PHONE_NUMBER_BANNED|PEER_FLOOD|account is frozen|USER_RESTRICTED/i,
    "Telegram ограничил или заблокировал аккаунт автоматизации.",
  ],
  [/BOT_GROUPS_BLOCKED/i, "Telegram запретил этому боту вступать в группы."],
  [/not authorized|unauthorized|session/i, "Telegram-сессия мини-ПК требует повторного входа."],
  [/token/i, "Не удалось проверить сервисный ключ. Переподключите интеграцию."],
];

/**
 * Failures of the network or a gateway: 502, 503 and 504 count, while a plain 500 does not and is
 * shown in its own words.
 */
const SILENT = /timeout|timed out|connection|urlopen|50[234]|ssl/i;

/** Nobody may wait for an attempt that does not come: a check, a creation and a paused city are not repeated by themselves. */
export function cityCreateFriendlyError(value: string, isRepeated = true): string {
  const text = value.trim();
  // Looked for first, so a text that names both a wait and a lost connection still tells the
  // number of seconds.
  const seconds = WAIT.exec(text)?.[1];
  if (seconds) {
    return isRepeated
      ? `Telegram временно ограничил добавление участников. Повторим автоматически через ${seconds} сек.`
      : `Telegram временно ограничил добавление участников. Повторите через ${seconds} сек.`;
  }
  const known = READABLE.find(([pattern]) => pattern.test(text))?.[1];
  if (known) return known;
  // A text that nothing recognises is shown as it came; only an empty one gets the general
  // sentence.
  if (!SILENT.test(text)) return text || "Не удалось выполнить проверку";
  return isRepeated
    ? "Внешний сервис временно не ответил. Повторим автоматически."
    : "Внешний сервис временно не ответил.";
}

interface Guide {
  kind: string;
  /**
   * Tested against lower-cased text, so these patterns carry no `i` flag and must be written in
   * lower case.
   */
  texts: RegExp;
  /**
   * Matches the id of the failed check, whatever its text says.
   */
  checks?: RegExp;
  title: string;
  summary: string;
  steps: readonly string[];
  autoRetry?: true;
}

/**
 * Searched from the top, so a guide's place decides between several that fit: "vk api timeout"
 * gets the `vk` guide without automatic retry, not `temporary`. The pattern `(?!)` matches no
 * text, so `duplicate` is reached only through its check or its retry kind.
 */
const GUIDES: readonly Guide[] = [
  {
    kind: "timezone",
    checks: /^timezone$/,
    texts: /часов|timezone|таймзон/,
    title: "Уточните часовой пояс",
    summary: "Введите IANA-зону и повторите проверку.",
    steps: ["Для Минска: Europe/Minsk.", "Для других городов: Europe/… или Asia/…."],
  },
  {
    kind: "telegram_account_blocked",
    texts: /user_deactivated|phone_?number_?banned|peer_?flood|account is frozen|user_restricted/,
    title: "Telegram ограничил аккаунт автоматизации",
    summary: "Процесс поставлен на паузу, выполненные этапы сохранены.",
    steps: ["Снимите ограничение аккаунта Telegram.", "После восстановления нажмите «Повторить»."],
  },
  {
    kind: "telegram_bot_settings",
    texts: /bot_?groups_?blocked/,
    title: "Боту запрещено вступать в группы",
    summary: "Включите добавление бота в группы через @BotFather.",
    steps: ["Измените настройку бота в @BotFather.", "После этого нажмите «Повторить»."],
  },
  {
    kind: "telegram_auth",
    texts: /not authorized|unauthorized|auth_key|session_revoked/,
    title: "Telegram-сессия отключена",
    summary: "Повторно авторизуйте сервисную сессию на mini-PC.",
    steps: ["Восстановите Telegram-сессию.", "Вернитесь в паспорт и нажмите «Повторить»."],
  },
  {
    kind: "telegram_flood_wait",
    texts: /floodwait|попросил пауз|просит подождать|flood control/,
    title: "Telegram включил временную паузу",
    summary: "CRM продолжит автоматически после окончания таймера.",
    steps: ["Не нажимайте повтор до окончания таймера.", "Окно можно закрыть: очередь сохранена на mini-PC."],
    autoRetry: true,
  },
  {
    kind: "duplicate",
    checks: /^duplicates$/,
    texts: /(?!)/,
    title: "Уберите незавершённый дубль",
    summary: "Откройте существующий паспорт города.",
    steps: ["Дождитесь завершения старого запуска либо безопасно архивируйте его."],
  },
  {
    kind: "vk",
    checks: /vk/,
    texts: /вконтакте|vkontakte|vk api/,
    title: "Проверьте подключение ВКонтакте",
    summary: "VK API или ключ управления не ответил.",
    steps: ["Проверьте ключ VK.", "Нажмите «Проверить снова»."],
  },
  {
    kind: "temporary",
    texts: /timeout|timed out|connection|urlerror|50[234]|ssl/,
    title: "Внешний сервис временно недоступен",
    summary: "CRM сохранит этапы и повторит запрос автоматически.",
    steps: ["Можно закрыть окно.", "Если ошибка останется после таймера, нажмите «Повторить»."],
    autoRetry: true,
  },
];

export function cityCreateLocalHelp(
  value: string,
  { checkId = "", retryKind = "", status = "" }: { checkId?: string; retryKind?: string; status?: string } = {},
): CityIssueHelp {
  const text = value.toLowerCase();
  // One of the three signs is enough, but the order of the guides outranks the kind of sign: a
  // text about "timezone" wins over a `retryKind` of "vk". The empty defaults match no guide.
  const guide = GUIDES.find(
    ({ kind, texts, checks }) => checks?.test(checkId) || retryKind.toLowerCase() === kind || texts.test(text),
  );
  if (guide) {
    const { kind, title, summary, steps, autoRetry = false } = guide;
    // Each known problem may be closed; only the unknown one below asks to stay.
    return { kind, title, summary, steps, autoRetry, safeToClose: true, status };
  }
  // The summary can still be a readable one: a text about a "token" has no guide here but has its
  // sentence in `READABLE`.
  return {
    kind: "unknown",
    title: "Нужна проверка этапа",
    summary: cityCreateFriendlyError(value),
    steps: ["Проверьте отмеченный этап.", "После исправления нажмите «Повторить»."],
    autoRetry: false,
    safeToClose: false,
    status,
  };
}
