/*
 * Turns the SMS settings, the cities and the log into HTML and text for the pane, keeping no state
 * and reading nothing itself. Several texts describe a ladder of stages, where the first condition
 * that holds wins, so the order of the checks is part of their meaning. What is loading or has
 * failed comes from the caller as `Loading`. Message lengths are measured on the text as it is
 * passed in, so the caller has to fill in the markers first.
 */
import type { HiringSmsCity, HiringSmsConfig } from "../../../../contracts/hiring-sms";
import type { Html } from "../../../../contracts/html";
import { dotted } from "../../../../lib/dom/dotted";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { marksHtml } from "../../../../lib/dom/marks";
import { formatNumber } from "../../../../lib/domain/money";
import { smsSegments } from "../../../../lib/domain/sms-text";
import { chipHtml } from "../../../../lib/screen/look/controls";
import { stripHtml } from "../../../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../../../lib/screen/look/tone";
import type { LogItem, SmsSettings } from "./settings";

const KINDS: Readonly<Record<string, string>> = {
  confirmation: "Подтверждение",
  reminder: "Напоминание",
  manual: "Вручную",
  test: "Тест",
};

/**
 * A state not listed here still gets a row in the log, with its bare code as label and no tone.
 */
const STATES: Readonly<Record<string, { label: string; tone: Tone; icon?: string }>> = {
  queued: { label: "В очереди", tone: "muted" },
  sending: { label: "Отправляется", tone: "info" },
  retry: { label: "Повтор", tone: "warn" },
  sent: { label: "Отправлено", tone: "info" },
  delivered: { label: "Доставлено", tone: "good", icon: "check-check" },
  failed: { label: "Ошибка", tone: "bad", icon: "triangle-alert" },
  cancelled: { label: "Отменено", tone: "muted" },
};

/** What the pane knows of its read. */
interface Loading {
  /**
   * In the chip and the log it outweighs `error`, so a retry shows as loading and not as the old
   * failure.
   */
  isLoading: boolean;
  error: string;
}

/**
 * The no-break space keeps the sign on the same line as the number.
 */
export const roubles = (amount: number) => `${formatNumber(amount)}\u00a0₽`;

/**
 * Goes from working down to nothing set up. With a token but no name, and none of the three flags,
 * it asks for the name; with a name but no token, for the token.
 */
function providerText({ naming, active, providerReady, apiReady, tokenConfigured }: HiringSmsConfig): string {
  const sender = naming || "МТС";
  if (active) return `${sender} · SMS работают`;
  if (providerReady) return `${sender} проверен · автоматика выключена`;
  if (apiReady) return `${sender} · API доступен, отправь тест`;
  if (naming) return tokenConfigured ? `${naming} · проверь API` : `${naming} · добавь API-токен`;
  return tokenConfigured ? "API подключён · укажи имя" : "Добавь API-токен и имя";
}

/**
 * The good tone follows `providerReady` and not `active`, so a proven connection is green even
 * while the automatic sending is off.
 */
export function providerChipHtml(config: HiringSmsConfig, { isLoading, error }: Loading): Html {
  if (isLoading) return chipHtml("Загрузка…");
  if (error) return chipHtml("Ошибка подключения", "bad");
  return chipHtml(providerText(config), config.providerReady ? "good" : "muted");
}

/**
 * The short form for the summary. Here `active` counts only once the provider is ready, whereas
 * `providerText` looks at it first.
 */
function connectionText({ naming, active, providerReady, apiReady }: HiringSmsConfig): string {
  const sender = naming || "МТС";
  if (providerReady) return active ? `${sender} · работает` : `${sender} · проверено`;
  if (apiReady) return `${sender} · ждёт доставленного теста`;
  return naming ? `${naming} · не проверено` : "Не подключено";
}

export function summaryHtml({ config, cities }: SmsSettings): Html {
  const { lastBalance, lowBalanceRub } = config;
  // An unknown balance must not count as low, and JavaScript would compare `null` as 0. The limit
  // itself is still enough: with a limit of 100, a balance of 100 is fine and 99 is low.
  const isLow = lastBalance !== null && lastBalance < lowBalanceRub;
  const balance = html`<span class="${toneClass(isLow && "warn")}">${lastBalance === null ? "—" : roubles(lastBalance)}</span>`;
  const enabled = cities.filter((city) => city.enabled).length;
  return stripHtml(
    [
      { caption: "Подключение", icon: "radio-tower", figure: connectionText(config) },
      { caption: "Баланс", icon: isLow ? "triangle-alert" : "wallet", figure: balance },
      { caption: "Города", icon: "map-pin", figure: `${enabled} из ${cities.length} включено` },
    ],
    { isCompact: true },
  );
}

export function stateLineHtml({ active, providerWarning }: HiringSmsConfig, { error }: Loading): Html {
  const usual = active
    ? "Автоматика включена: в 09:00 по времени города уйдут Telegram и SMS. Требуется согласие в карточке собеседования."
    : "Сохранено без отправки. Сначала дождись согласования имени, проверь МТС и отправь один тест.";
  // The pane's own error goes before the provider's warning, and either replaces the usual line.
  const problem = error || providerWarning;
  return html`<span class="${toneClass(problem ? "bad" : active && "good")}">${problem || usual}</span>`;
}

const CITY_STAGES = {
  active: { inList: "Работает", inEditor: "SMS работают", tone: "good" },
  waiting: { inList: "Ждёт МТС", inEditor: "Ожидает подключения МТС", tone: "muted" },
  off: { inList: "Выключен", inEditor: "Выключено", tone: "muted" },
  unset: { inList: "Настроить", inEditor: "Не настроено", tone: "bad" },
} as const;

export function cityChipHtml({ active, configured, enabled }: HiringSmsCity, place: "inList" | "inEditor"): Html {
  // Matters only for a configured city that is not active. One that is enabled but not configured
  // still shows as not set up.
  const ready = enabled ? CITY_STAGES.waiting : CITY_STAGES.off;
  const stage = active ? CITY_STAGES.active : configured ? ready : CITY_STAGES.unset;
  return chipHtml(stage[place], stage.tone);
}

export function cityListHtml(cities: readonly HiringSmsCity[], search: string, selected: string): Html {
  // A blank search becomes an empty needle, which each title contains, so the whole list stays.
  const needle = search.trim().toLocaleLowerCase("ru");
  const found = cities.filter(({ title }) => title.toLocaleLowerCase("ru").includes(needle));
  if (found.length === 0) return html`<p class="note">Город не найден.</p>`;
  return html`${found.map(
    (city) => html`<button class="sms-city" type="button" data-key="${city.code}" data-sms-city="${city.code}"
      aria-pressed="${String(city.code === selected)}">
      <span><b>${city.title}</b><span class="note">${city.managerName || "Руководитель не указан"}</span></span>
      ${cityChipHtml(city, "inList")}
    </button>`,
  )}`;
}

export function cityOptionsHtml(cities: readonly HiringSmsCity[], chosen: string): Html {
  return html`${cities.map(
    ({ code, title }) => html`<option value="${code}"${marksHtml({ selected: code === chosen })}>${title}</option>`,
  )}`;
}

/**
 * `length` counts UTF-16 units, so one emoji counts as two or more. The warning depends on the
 * segments, not on that number.
 */
export function fieldCounterHtml(text: string): Html {
  const segments = smsSegments(text);
  const count = `${text.length} знаков после подстановки · ${segments} SMS`;
  return segments > 1 ? html`<span class="tone-warn">${dotted([count, "сократи текст"])}</span>` : html`${count}`;
}

export const lengthOf = (text: string) => `${text.length} знаков · ${smsSegments(text)} SMS`;

/**
 * A text of 79 Cyrillic letters takes two segments, so the last line warns and asks to shorten it.
 * An empty text gets a prompt in the bubble instead.
 */
export function previewHtml(title: string, kind: string, text: string): Html {
  const isLong = smsSegments(text) > 1;
  return html`<p class="caption">${dotted([title, kind === "reminder" ? "напоминание" : "подтверждение"])}</p>
    ${text ? html`<p class="sms-bubble" data-i18n-skip>${text}</p>` : html`<p class="sms-bubble">Заполни текст сообщения.</p>`}
    <p class="note"><span class="${toneClass(isLong ? "warn" : "good")}">${dotted([lengthOf(text), isLong ? "сократи текст" : "один сегмент"])}</span></p>`;
}

function logRowHtml({ id, candidate, city, phone, kind, state, error }: LogItem): Html {
  const look = STATES[state];
  return html`<div class="sms-log-row" data-key="${id}">
    ${icon(look?.icon ?? (kind === "test" ? "flask-conical" : "message-square-text"))}
    <div>
      <b>${candidate || "Кандидат"}</b>
      <span class="note">${dotted([city, phone, KINDS[kind] ?? kind])}</span>
      ${error && html`<span class="field-error">${error}</span>`}
    </div>
    ${chipHtml(look?.label ?? state, look?.tone)}
  </div>`;
}

/**
 * Any message takes the place of the rows, so items already held are hidden during loading and
 * after an error. `empty` is `false` when there are items, which lets the rows through.
 */
export function logHtml(items: readonly LogItem[], { isLoading, error }: Loading): Html {
  const empty = items.length === 0 && "По выбранным фильтрам отправок нет.";
  const message = isLoading ? "Загружаем журнал…" : error || empty;
  return message ? html`<p class="caption sms-log-row">${message}</p>` : html`${items.map(logRowHtml)}`;
}
