// What the pane says of the server's figures. An unknown state counts as one that needs attention.
import type { Html } from "../../contracts/html";
import type { HealthState, SystemHealthComponent } from "../../contracts/system-health";
import { html } from "../../lib/dom/html";
import { filesText } from "../../lib/domain/counts";
import type { Tone } from "../../lib/screen/look/tone";
import { pluralize, twoDigits } from "../../lib/text";

/**
 * The record is keyed by HealthState, so a state added to that type will not compile until it has
 * a label, an icon and a tone here.
 */
export const STATES: Readonly<Record<HealthState, { label: string; icon: string; tone: Tone }>> = {
  ok: { label: "Работает", icon: "check-circle-2", tone: "good" },
  degraded: { label: "Нужно внимание", icon: "triangle-alert", tone: "warn" },
  error: { label: "Ошибка", icon: "circle-x", tone: "bad" },
  running: { label: "Выполняется", icon: "loader-circle", tone: "info" },
};

/**
 * Applies only to a stamp that momentText cannot read and therefore shows as it came.
 */
const LONGEST_UNREADABLE_DATE = 40;

export function ageText(seconds: unknown): string {
  // Number turns both null and an empty string into 0, which would read as «только что», so they
  // become NaN first. An undefined value becomes NaN by itself, and a numeric string is accepted.
  const age = seconds === null || seconds === "" ? Number.NaN : Number(seconds);
  if (!Number.isFinite(age) || age < 0) return "нет сигнала";
  if (age < 5) return "только что";
  if (age < 60) return `${Math.round(age)} сек назад`;
  // The unit is chosen from the raw seconds and rounding follows: 90 is 1.5 minutes and reads «2
  // мин назад», 7200 reads «2 ч назад».
  if (age < 3600) return `${Math.round(age / 60)} мин назад`;
  if (age < 86_400) return `${Math.round(age / 3600)} ч назад`;
  return `${Math.round(age / 86_400)} дн назад`;
}

/** «14.07, 18:42», with the year when it is not this one. A time without a zone is shown as it was written. */
export function momentText(stamp: string, now = new Date()): string {
  if (!stamp) return "—";
  // Matches only a stamp without a zone, with seconds optional. Its digits are printed as captured
  // and never go through Date, so the device's zone cannot shift them: 2025-07-14T18:42:10 gives
  // «14.07, 18:42» during 2025.
  const bare = /^(\d{4})-(\d\d)-(\d\d)[ T](\d\d:\d\d)(?::\d\d(?:\.\d+)?)?$/.exec(stamp);
  const moment = new Date(stamp);
  // A bare stamp passes even if Date rejects it, because its captured digits are enough.
  if (!bare && Number.isNaN(moment.getTime())) return stamp.slice(0, LONGEST_UNREADABLE_DATE);
  // Both branches yield four strings in the same order. A stamp with a zone is turned into the
  // device's local time, and getMonth counts from 0, hence the added 1.
  const [year, month, day, time] = bare
    ? bare.slice(1)
    : [
        String(moment.getFullYear()),
        twoDigits(moment.getMonth() + 1),
        twoDigits(moment.getDate()),
        `${twoDigits(moment.getHours())}:${twoDigits(moment.getMinutes())}`,
      ];
  return `${day}.${month}${year === String(now.getFullYear()) ? "" : `.${year}`}, ${time}`;
}

const eventsText = (count: number) => `${count} ${pluralize(count, "событие", "события", "событий")}`;

type Counts = Readonly<Record<string, number | undefined>>;

/**
 * Keyed by component id. Each teller gets a counter that reads a missing figure as 0, and the raw
 * metrics for ages, where missing and 0 must stay apart: ageText answers «нет сигнала» for
 * undefined but «только что» for 0.
 */
const METRICS: Readonly<Record<string, (count: (name: string) => number, metrics: Counts) => string>> = {
  delivery(count) {
    // Events that need a hand come before those in progress: attention 2 of total 5 gives «2
    // вручную · 5 всего», and the total alone is told only when attention is 0.
    if (count("attention") > 0) return `${count("attention")} вручную · ${count("total")} всего`;
    return count("total") > 0 ? `${count("total")} доставляются` : "0 тех. событий";
  },
  cities: (count) => `${count("ready")}/${count("total")} готовы`,
  full_restore: (count) => `${filesText(count("files"))} · ${count("databases")} БД`,
  drive_daily: (count) => `${count("databases")} БД`,
  kerno: (_count, { snapshotAgeSec }) => `heartbeat ${ageText(snapshotAgeSec)}`,
  telegram: (_count, { stateAgeSec }) => `статус ${ageText(stateAgeSec)}`,
  vk(count, { pollAgeSec, gapAgeSec, receiveToProcessSec }) {
    // Leaves the part out for null and undefined alike, while a measured 0 is still shown as
    // «обработка 0с».
    const processing = (receiveToProcessSec ?? null) === null ? "" : ` · обработка ${count("receiveToProcessSec")}с`;
    return `опрос ${ageText(pollAgeSec)} · gap ${ageText(gapAgeSec)}${processing}`;
  },
  max: (count) => `${count("active")}/${count("total")} чатов`,
  crm: (count) => `последних чеков: ${count("recentChecks")}`,
};

/**
 * An absent or non-numeric figure becomes NaN and then 0, so the tellers can compare and print
 * without checks of their own.
 */
const counterOf = (metrics: Counts) => (name: string) => Number(metrics[name]) || 0;

/**
 * The server's own label wins, then the teller for this id, and a component without either is
 * described by the age of its signal.
 */
export function metricText({ id, metrics = {}, metricLabel, ageSec }: SystemHealthComponent): string {
  if (metricLabel) return metricLabel;
  // The own-property check matters because the id comes with the data: a plain lookup of
  // «constructor» would find a function inherited from Object.prototype and call it.
  const tell = Object.hasOwn(METRICS, id) ? METRICS[id] : undefined;
  return tell ? tell(counterOf(metrics), metrics) : ageText(ageSec);
}

type Advice = string | ((count: (name: string) => number) => Html | string);

/**
 * Keyed by reasonCode. An entry is a function where the advice quotes figures from the metrics,
 * and a plain string otherwise.
 */
const ADVICE: Readonly<Record<string, Advice>> = {
  delivery_attention(count) {
    const [paused, conflict, quarantine] = [count("paused"), count("conflict"), count("quarantine")];
    // A zero count leaves false in the list, which the filter drops: paused 1, conflict 2,
    // quarantine 0 leaves «1 приостановлено» and «2 конфликта».
    const parts = [
      paused > 0 && `${paused} приостановлено`,
      conflict > 0 && `${conflict} ${pluralize(conflict, "конфликт", "конфликта", "конфликтов")}`,
      quarantine > 0 && `${quarantine} в карантине`,
    ].filter(Boolean);
    // Without a breakdown by cause the advice falls back to the overall attention count, so the
    // sentence never ends in an empty list.
    const told = parts.length ? parts : [eventsText(count("attention"))];
    // The separator is put in front of every part except the first, so one part stands without a
    // comma.
    return html`<span>Открыть очередь «Требует разбора»:</span> ${told.map((part, place) => html`${place > 0 && ", "}<span>${part}</span>`)}.`;
  },
  delivery_in_progress: (count) =>
    `Проверить повторную доставку, если очередь не опустеет автоматически: ${eventsText(count("retrying"))}.`,
  max_token_missing: "Задать токен MAX-бота в окружении Kerno и перезапустить адаптер.",
  max_city_bindings_pending: (count) => `Привязать городские чаты командой /город: ${count("pending")}.`,
  max_registry_unavailable: "Проверить доступ CRM к реестру MAX-чатов и его базе.",
  city_attention: (count) => `Открыть паспорта городов: ${count("attention")} не прошли все этапы.`,
  database_read_failed: "Открыть CRM и проверить чтение рабочей SQLite: список чеков и рабочий день.",
  snapshot_stale: "Проверить, запущен ли Kerno и обновляется ли его heartbeat-файл.",
  kerno_snapshot_unavailable: "Проверить процесс Kerno и доступ CRM к свежему техническому снимку.",
  telegram_error: "Проверить Telegram polling: сеть/VPN, токен бота и отсутствие второго получателя обновлений.",
  telegram_signal_stale: "Проверить, получает ли Kerno новые Telegram updates и обновляет ли heartbeat.",
  vk_long_poll_error: "Проверить VK Long Poll, ключ сообщества и доступ бота к городской беседе.",
  vk_starting: "Подождать запуск VK Long Poll; если статус не сменится — проверить токен и соединение.",
  vk_heartbeat_stale: "Проверить VK Long Poll и gap replay: доступ к истории беседы и свежесть heartbeat.",
  delivery_db_unavailable: "Проверить shadow_checks.db, права чтения и процесс доставки чеков.",
  daily_backup_unverified: "Проверить последнюю локальную копию баз и подтверждение её загрузки в Google Drive.",
  full_restore_unverified: "Запустить контроль полного архива: скачать, распаковать и проверить integrity всех БД.",
  project_restore_unverified: "Проверить свежесть архива проекта, восстановление его БД и вложений.",
  installation_failed:
    "Перезагрузить страницу. Если не поможет — проверить, отдаёт ли сервер все файлы сборки и есть ли на устройстве место.",
  city_status_unavailable: "Открыть «Города» и проверить, загружаются ли паспорта и этапы автоматизации.",
};

export function adviceOf({ title, detail, reasonCode = "", metrics = {} }: SystemHealthComponent): Html | string {
  // As in metricText, only own keys count. An unknown or missing code leaves advice undefined, and
  // the general sentence below, made of title and detail, takes its place.
  const advice = Object.hasOwn(ADVICE, reasonCode) ? ADVICE[reasonCode] : undefined;
  if (typeof advice === "string") return advice;
  return (
    advice?.(counterOf(metrics)) ??
    `Проверить контур «${title || "без названия"}»: ${detail || "нет диагностического сигнала"}.`
  );
}

interface Queue {
  attention: number;
  retrying: number;
  /** 0 when the server did not say. */
  total: number;
}

/**
 * The first matching case decides the chip, so tasks for a person hide those that are merely being
 * retried, and the green text needs both counts at 0.
 */
export function queueChip({ attention, retrying, total }: Queue): { text: string; tone: Tone } {
  // An unstated total is replaced by the sum of the known counts: attention 2, retrying 3 and
  // total 0 read as 5 events.
  const all = total || attention + retrying;
  if (attention > 0)
    return {
      text: `${attention} ${pluralize(attention, "требует", "требуют", "требуют")} ручной проверки · ${all} тех. событий`,
      tone: "warn",
    };
  if (retrying > 0) return { text: `${retrying} тех. событий доставляются`, tone: "info" };
  return { text: "техническая очередь пуста", tone: "good" };
}
