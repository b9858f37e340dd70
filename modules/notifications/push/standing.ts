/*
 * Turns the facts about this device's pushes into a yes or no and into one line of text for the
 * person. Nothing here reads the browser or storage: the switch gathers a PushStanding and passes
 * it in, so both functions depend on their argument alone.
 */
import { HOSTS } from "../../../lib/settings";

interface PushStanding {
  permission: NotificationPermission;
  isOptedOut: boolean;
  isSubscribed: boolean;
  /** In the Android app's older form, which opens the site in the phone's browser. */
  isApp: boolean;
  userAgent: string;
}

const SITE = new URL(HOSTS.primaryOrigin).host;
const OTHER_ENGINES = /SamsungBrowser|MiuiBrowser|HuaweiBrowser|YaBrowser|Firefox/i;

export const BLOCKED_HINT = `Заблокировано в Chrome. Chrome → ⋮ → Настройки → Настройки сайтов → Уведомления → ${SITE} → Разрешить, потом перезапусти приложение.`;

export function isPushOn({ permission, isOptedOut, isSubscribed }: PushStanding): boolean {
  return permission === "granted" && isSubscribed && !isOptedOut;
}

/** What stands in the way, and what the person can do about it. */
export function standingText(standing: PushStanding): string {
  const { permission, isOptedOut, isSubscribed, isApp, userAgent } = standing;
  // Comes first, as the advice below speaks of Chrome and would not help in another engine. Pushes
  // that work all the same are not warned about.
  if (isApp && OTHER_ENGINES.test(userAgent) && !isPushOn(standing))
    return "⚠️ Приложение открылось не через Chrome — пуши тут не работают. Обнови приложение до 1.0.5 (Настройки → Обновления) — оно само будет открываться в Chrome. Либо сделай Chrome браузером по умолчанию и перезапусти приложение.";
  if (isOptedOut) return "Выключено на этом устройстве.";
  if (permission === "denied")
    return `⛔ Заблокировано. Открой Chrome → ⋮ → Настройки → Настройки сайтов → Уведомления → ${SITE} → Разрешить, затем перезапусти приложение. (Разрешение в настройках самого приложения не помогает — в приложении сайт живёт через Chrome.)`;
  // "denied" is answered above, so this leaves "default".
  if (permission !== "granted") return "Разрешение ещё не запрошено — включи тумблер.";
  // For instance after the browser has dropped its subscription while the permission stayed.
  if (!isSubscribed) return "Разрешение есть, подписки нет — включи тумблер заново.";
  return "✅ Подписка активна на этом устройстве.";
}
