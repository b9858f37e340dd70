// How far the connection of a city has come: shown by its passport and by the wizard.

import type { CityAutomation, CityIssueHelp, CityProvision, CityVk, ProvisionStage } from "../../contracts/cities";
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { globals } from "../../lib/globals";
import { serverNow } from "../../lib/net/server-clock";
import { chipHtml } from "../../lib/screen/look/controls";
import { factsHtml, meterHtml } from "../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../lib/screen/look/tone";
import { cityCreateFriendlyError, cityCreateLocalHelp } from "./help";
import "./progress.css";

/**
 * Only this many leading stages count towards progress. It is also the total shown before any
 * stage is known.
 */
const INFRASTRUCTURE = 9;

interface ProgressStats {
  percent: number;
  ready: number;
  total: number;
  current: string;
}

/**
 * The percentage includes partly done stages, while ready counts finished ones. With nine stages,
 * four ready and a fifth at 5 of 10, the score is 4.5, which gives 50 percent beside "4/9". An
 * archived stage scores in full but is not counted as ready.
 */
export function cityCreateProgressStats(all: readonly ProvisionStage[] = [], overall = "waiting"): ProgressStats {
  const stages = all.slice(0, INFRASTRUCTURE);
  const isReady = overall === "ready";
  if (!stages.length) {
    return { percent: isReady ? 100 : 0, ready: 0, total: INFRASTRUCTURE, current: "Ставим город в очередь" };
  }
  // A total of zero scores 0 and avoids a division by zero. The limits keep odd counters within
  // one stage: 12 of 10 scores 1, and a negative done scores 0.
  const scoreOf = ({ status, done, total }: ProvisionStage) =>
    status === "ready" || status === "archived" ? 1 : total > 0 ? Math.min(1, Math.max(0, done) / total) : 0;
  const score = stages.reduce((sum, stage) => sum + scoreOf(stage), 0);
  // 100 is kept for an overall state of "ready": nine ready stages under "running" stop at 99. In
  // turn, an overall "ready" shows 100 whatever the stages say.
  return {
    percent: isReady ? 100 : Math.min(99, Math.max(0, Math.round((score * 100) / stages.length))),
    ready: stages.filter(({ status }) => status === "ready").length,
    total: stages.length,
    current: stages.find(({ status }) => status !== "ready")?.label ?? "Финальная проверка",
  };
}

/**
 * The same percentage feeds the ARIA value, the printed figure and the bar, so they stay equal.
 */
export function progressMeterHtml(stages: readonly ProvisionStage[], overall: string): Html {
  const { percent, ready, total, current } = cityCreateProgressStats(stages, overall);
  const tone: Tone = overall === "ready" ? "good" : overall === "error" || overall === "paused" ? "bad" : "info";
  return html`<div class="stack city-meter" role="progressbar" aria-label="Создание города" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${percent}">
    <div class="toolbar"><strong class="title">${percent}%</strong><span class="note push">${ready}/${total} этапов инфраструктуры</span></div>
    ${meterHtml({ value: percent, of: 100, tone })}
    <p class="note">Сейчас: ${current}</p>
  </div>`;
}

/**
 * The default now is the server clock, so a wrong clock on the device does not shift the
 * countdown; passing now makes the result repeatable.
 */
export function cityCreateRetryLabel(nextAttemptAt: string, now = serverNow()): string {
  const moment = Date.parse(nextAttemptAt);
  if (Number.isNaN(moment)) return "Повторим автоматически";
  // Rounding up keeps a last fraction of a second at 1. A moment already past becomes 0 and reads
  // as starting.
  const left = Math.max(0, Math.ceil((moment - now) / 1000));
  if (!left) return "Следующая попытка запускается";
  // 93 784 seconds give 1 day, 2 hours and 3 minutes, shown as "1 д 2 ч 3 мин". Seconds are added
  // only below one hour, where 120 reads "2 мин 0 сек".
  const [days, hours, minutes] = [Math.floor(left / 86_400), Math.floor(left / 3600) % 24, Math.floor(left / 60) % 60];
  const parts = [
    days > 0 && `${days} д`,
    hours > 0 && `${hours} ч`,
    minutes > 0 && `${minutes} мин`,
    !days && !hours && `${left % 60} сек`,
  ];
  return `Повтор через ${parts.filter(Boolean).join(" ")}`;
}

/**
 * canStart wins over any date. An empty or unreadable date is taken to mean that the start still
 * depends on a block being lifted.
 */
export function cityQueueStartLabel(value: string, canStart = false): string {
  if (canStart) return "Запускается сейчас";
  const moment = new Date(value);
  if (!value || Number.isNaN(moment.getTime())) return "После устранения блокировки";
  return moment.toLocaleString(globals.currentCityLocale(), {
    day: "2-digit",
    month: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
  });
}

/**
 * Gives false when the city has no place in the queue or its status makes the place meaningless.
 */
export function queueHtml(provision: CityProvision): Html | false {
  const { status, queuePosition, queueSize, blockedBy, canStart, estimatedStartAt, telegramCooldownSec } = provision;
  if (!queuePosition || ["ready", "archived", "not_queued"].includes(status)) return false;
  const place = queuePosition === 1 ? "Первый в очереди" : `${queuePosition} из ${queueSize}`;
  // Seconds become whole minutes, so 600 gives 10. Anything under 30 rounds to 0 and falls back to
  // 15, as a missing value does.
  const pause = Math.round(telegramCooldownSec / 60) || 15;
  return factsHtml([
    ["Очередь", blockedBy ? `Приостановлена городом ${blockedBy}` : place],
    ["Расчётный старт", cityQueueStartLabel(estimatedStartAt, canStart)],
    ["Защита Telegram", `1 город за запуск · пауза ${pause} мин`],
  ]);
}

/** For a city that waits for another attempt or stands still: the same error means either, so the status decides. */
export function cityCreateIssueHelp(automation: CityAutomation, provision: CityProvision): CityIssueHelp | undefined {
  const { status } = provision;
  // The error of the last run comes first; the one kept with the queue is used only when that is
  // empty.
  const error = automation.lastError || provision.lastError;
  const help = cityCreateLocalHelp(error, { status });
  // A scheduled repeat gets help that promises one. With no error the flood wait is explained, and
  // a recognised error keeps its own help with autoRetry forced on. An unknown error borrows the
  // temporary help but keeps its own summary.
  if (status === "retry_wait") {
    if (!error) return cityCreateLocalHelp("", { retryKind: "telegram_flood_wait", status });
    if (help.kind !== "unknown") return { ...help, autoRetry: true };
    const again = cityCreateLocalHelp("", { retryKind: "temporary", status });
    return { ...again, title: "Этап повторится автоматически", summary: help.summary };
  }
  // One of the two being paused or in error is enough. Otherwise there is no help, even if an old
  // error is still recorded.
  if (![status, automation.overall].some((state) => state === "paused" || state === "error")) return undefined;
  if (!help.autoRetry) return help;
  // Help that promises a repeat would mislead for a city standing still. Its title stays, but the
  // steps come from the help for no error and autoRetry is switched off, so no countdown is shown.
  const { steps } = cityCreateLocalHelp("", { status });
  const summary = "Процесс поставлен на паузу, выполненные этапы сохранены.";
  return { ...help, autoRetry: false, summary, steps };
}

export function guidanceHtml(help: CityIssueHelp | undefined, nextAttemptAt = ""): Html | false {
  if (!help?.title) return false;
  // With autoRetry the footer is the countdown, or a general promise when the time cannot be read.
  // Without it, a footer appears only if the help says the window may be closed.
  const footer = help.autoRetry
    ? cityCreateRetryLabel(nextAttemptAt)
    : help.safeToClose && "Прогресс сохранён. Окно можно закрыть.";
  return html`<section class="panel city-guidance" data-kind="${help.kind}">
    <h3>${icon(help.autoRetry ? "timer-reset" : "wrench")}${help.title}</h3>
    <p>${help.summary}</p>
    ${help.steps.length > 0 && html`<ol>${help.steps.map((step) => html`<li>${step}</li>`)}</ol>`}
    ${footer && html`<p class="note">${footer}</p>`}
  </section>`;
}

/**
 * A status not listed here is drawn as work in progress, so add an entry for any new status that
 * means something else.
 */
const STAGE_LOOK: Record<string, readonly [label: string, tone: Tone, icon: string]> = {
  ready: ["Готово", "good", "circle-check"],
  archived: ["Архив", "muted", "archive"],
  error: ["Ошибка", "bad", "circle-alert"],
  paused: ["Пауза", "warn", "clock"],
  waiting: ["Ожидает", "muted", "clock"],
  pending: ["Ожидает", "muted", "clock"],
};

export function stagesHtml(stages: readonly ProvisionStage[], help?: CityIssueHelp): Html {
  // The counter is left out when total is 0, since "0/0" says nothing. The autoRetry of the shared
  // help is passed along with each stage error, so the wording can agree with the guidance.
  return html`<ul class="city-stages">${stages.map(({ id, label, status, detail, done, total, error }) => {
    const [word, tone, name] = STAGE_LOOK[status] ?? (["В работе", "info", "loader-circle"] as const);
    const told = dotted([detail, total > 0 && `${done}/${total}`].filter(Boolean) as string[]);
    const problem = error && html`<p class="field-error">${cityCreateFriendlyError(error, help?.autoRetry)}</p>`;
    return html`<li class="status-${status || "pending"}" data-key="${id}" data-stage-id="${id}"><div><b>${label || id}</b><p class="note">${told}</p>${problem}</div>${chipHtml(word, tone, name)}</li>`;
  })}</ul>`;
}

/**
 * parseVk returns an object even for a city without VK data, so the content is tested too: flags
 * alone, with no summary, peer or issue, draw nothing.
 */
export function vkHtml(vk: CityVk | undefined): Html | false {
  if (!vk || !(vk.summary || vk.peerId || vk.issues.length)) return false;
  const { summary, peerId, actualReady, ready, inviteLink, avatarActual, avatarPending, teamActualReady, issues } = vk;
  // actualReady outranks ready: confirmed is good, ready alone is still pending, and neither is a
  // warning.
  const [tone, name] = actualReady
    ? (["good", "circle-check"] as const)
    : ready
      ? (["info", "clock"] as const)
      : (["warn", "triangle-alert"] as const);
  // At most four issues are drawn; further ones do not appear here.
  return html`<section class="panel city-vk">
    <h3>${icon(name, toneClass(tone))}VK · приём чеков</h3><p class="note">${summary}</p>
    ${factsHtml([
      ["peer", peerId || "не найден"],
      ["ссылка", inviteLink ? "готова" : "нет"],
      ["аватар", avatarActual ? "готов" : avatarPending ? "в очереди" : "нет"],
      ["команда", teamActualReady ? "подтверждена" : "не вся в чате"],
    ])}
    ${issues.slice(0, 4).map(({ title, detail, fix }) => html`<p><b>${title || "Проблема VK"}</b> ${detail} ${fix}</p>`)}
  </section>`;
}
