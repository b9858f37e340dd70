// The wizard's last step: how far the new city is.
import type { AdminCity, CityManager } from "../../../contracts/cities";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { chipHtml } from "../../../lib/screen/look/controls";
import { cityCreateFriendlyError, cityCreateLocalHelp } from "../help";
import {
  cityCreateIssueHelp,
  cityCreateRetryLabel,
  cityQueueStartLabel,
  guidanceHtml,
  progressMeterHtml,
  queueHtml,
  stagesHtml,
  vkHtml,
} from "../progress";
import { type Summary, summaryHtml } from "./summary";

/**
 * Only the parts of a city that the view reads, so a caller can show a copy with a changed status
 * without building a whole city.
 */
export type Connection = Pick<AdminCity, "automation" | "provision" | "managers">;

export type Standing =
  | { kind: "starting" }
  /** On the device, not yet on the server. */
  | { kind: "queued" }
  /** There is no city, or nobody knows: then the same creation may be sent again. */
  | { kind: "failed"; message: string; isUnknown?: boolean }
  /** `interruption` is why the last look failed. */
  | { kind: "followed"; connection: Connection; interruption?: string };

const ERROR = { tone: "bad", icon: "circle-alert" } as const;
const ACCOUNT_BUTTON = html`<button class="btn btn-main" type="button" data-city-create="account">${icon("user-plus")}Создать аккаунт</button>`;
/**
 * An empty list of stages counts as 12: `stagesText(0)` gives "0/12", while `stagesText(3, 10)`
 * gives "3/10".
 */
const stagesText = (ready: number, all = 0) => `${ready}/${all || 12} этапов готово`;

/**
 * Decides whether the wizard offers a repeat. Either status may say `paused` or `error`, but a
 * ready whole outweighs both. In `retry_wait` another attempt is already due, so overall `error`
 * with provision `retry_wait` gives false.
 */
export function isStopped({ automation, provision }: Connection): boolean {
  const isHeldUp = [automation.overall, provision.status].some((status) => status === "paused" || status === "error");
  return isHeldUp && automation.overall !== "ready" && provision.status !== "retry_wait";
}

/** Somebody of its team may be its manager already. A protected account has the whole network. */
function lacksManager(managers: readonly CityManager[]): boolean {
  // An empty list lacks a manager too. A protected `city_lead` does not count.
  return !managers.some(({ role, protected: isOfNetwork }) => role === "city_lead" && !isOfNetwork);
}

/**
 * The first branch that matches wins, so their order is a rule. `server_pending` hides even an
 * overall `ready`, and `retry_wait` comes before the queue and before the stop, so a pause with a
 * next attempt is not shown as an error.
 */
function summaryOf(connection: Connection): Summary {
  const { automation, provision, managers } = connection;
  const { overall, stages, currentStage, stageAgeMinutes } = automation;
  const waiting = { tone: "info", icon: "clock" } as const;
  if (provision.status === "server_pending") {
    const detail = provision.lastError || "Сервер принял запрос. Внешние этапы ещё не подтверждены";
    return { title: "Ожидает серверной очереди", detail, ...waiting };
  }
  if (overall === "ready") {
    const isMissing = lacksManager(managers);
    const next = isMissing && "Руководителю города нужен аккаунт";
    // `filter(Boolean)` drops a `false` second part, so the full stop between the two appears only
    // when a manager is lacking.
    const detail = ["Инфраструктура подключена", next].filter(Boolean).join(". ");
    const action = isMissing && ACCOUNT_BUTTON;
    return { title: "Город готов", detail, tone: "good", icon: "circle-check-big", action };
  }
  const help = cityCreateIssueHelp(automation, provision);
  if (provision.status === "retry_wait") {
    const detail = cityCreateRetryLabel(automation.nextAttemptAt || provision.nextAttemptAt);
    return { title: help?.title ?? "Telegram попросил паузу", detail, tone: "info", icon: "timer-reset" };
  }
  const { queuePosition, canStart, estimatedStartAt } = provision;
  // Place 3 names the place. Place 1 shows a wait only while the city may not start and a start
  // time is known. Place 1 with `canStart`, or place 0, falls through to the branches below.
  if (queuePosition > 1 || (queuePosition === 1 && !canStart && estimatedStartAt)) {
    const title = queuePosition > 1 ? `Город в очереди · место ${queuePosition}` : "Ожидаем безопасный запуск";
    return { title, detail: `Расчётный старт: ${cityQueueStartLabel(estimatedStartAt)}`, ...waiting };
  }
  if (isStopped(connection)) {
    // The matched help speaks first. Without it the text comes from the automation's error, and
    // from the provision's only when that one is empty.
    const detail = help?.summary ?? cityCreateFriendlyError(automation.lastError || provision.lastError);
    return { title: help?.title ?? "Нужна повторная попытка", detail, ...ERROR };
  }
  if (provision.status === "waiting_vk") {
    return { title: "Telegram готов", detail: "Подключаем ВКонтакте", tone: "info", icon: "loader-circle" };
  }
  const ready = stages.filter(({ status }) => status === "ready").length;
  // Parts that are missing leave no separator behind. With 3 of 12 stages ready and an age of 0,
  // only the count and the current label are joined.
  const parts = [
    stagesText(ready, stages.length),
    currentStage?.label,
    stageAgeMinutes > 0 && `${stageAgeMinutes} мин`,
  ];
  return { title: "Город создаётся", detail: parts.filter(Boolean).join(" · "), tone: "info", icon: "loader-circle" };
}

function lonelyStageHtml(label: string, detail: string, chip: Html): Html {
  return html`<ul class="city-stages"><li><div><b>${label}</b><p class="note">${detail}</p></div>${chip}</li></ul>`;
}

const unconfirmedHtml = () =>
  lonelyStageHtml(
    "Ожидает выполнения",
    "Готовность Telegram, VK и файлов пока не подтверждена",
    chipHtml("Ожидает", "local", "clock"),
  );

const beginningHtml = () =>
  lonelyStageHtml(
    "Запускаем цепочку",
    "CRM сохраняет город и готовит очередь мини-ПК",
    chipHtml("В работе", "info", "loader-circle"),
  );

function followedHtml(connection: Connection, interruption?: string): Html {
  const { automation, provision } = connection;
  const { overall, stages, nextAttemptAt, vk } = automation;
  // After a failed look the help is about the connection, not the city. The queue, the meter and
  // the stages below still come from the last connection that was heard.
  const help = interruption
    ? cityCreateLocalHelp(interruption, { retryKind: "temporary", status: "retry_wait" })
    : cityCreateIssueHelp(automation, provision);
  const summary: Summary = interruption
    ? { title: "Связь прервалась", detail: cityCreateFriendlyError(interruption), tone: "warn", icon: "wifi-off" }
    : summaryOf(connection);
  // The time of the next attempt belongs to the city's own trouble, so it is left out beside help
  // about a lost connection.
  const attempt = interruption ? "" : nextAttemptAt || provision.nextAttemptAt;
  // `server_pending` goes first: even stages that are already listed stay hidden until the status
  // changes. An empty list shows the beginning instead of an empty row of stages.
  return html`${summaryHtml(summary)}${queueHtml(provision)}${progressMeterHtml(stages, overall)}${guidanceHtml(help, attempt)}${vkHtml(vk)}${
    provision.status === "server_pending"
      ? unconfirmedHtml()
      : stages.length
        ? stagesHtml(stages, help)
        : beginningHtml()
  }`;
}

export function progressHtml(standing: Standing): Html {
  if (standing.kind === "followed") return followedHtml(standing.connection, standing.interruption);
  if (standing.kind === "failed") {
    const { message, isUnknown } = standing;
    const help = cityCreateLocalHelp(message, { status: "error" });
    const title = isUnknown ? "Связь прервалась" : "Создание не запущено";
    // Help of an unknown kind is left out, and so is help marked `autoRetry`: a failed creation
    // here waits for the user to press the button.
    const isGuided = help.kind !== "unknown" && !help.autoRetry;
    return html`${summaryHtml({ title, detail: cityCreateFriendlyError(message, false), ...ERROR })}${isGuided && guidanceHtml(help)}`;
  }
  if (standing.kind === "queued") {
    const detail = "Ожидает подтверждения сервера. Telegram, VK и файлы ещё не подготовлены";
    return html`${summaryHtml({ title: "Предложение сохранено на устройстве", detail, tone: "info", icon: "clock" })}${unconfirmedHtml()}`;
  }
  // What is left is `starting`: no stages exist yet, so the count reads 0/12 and the meter gets an
  // empty list.
  return html`${summaryHtml({ title: "Город создаётся", detail: stagesText(0), tone: "info", icon: "loader-circle" })}${progressMeterHtml([], "waiting")}${beginningHtml()}`;
}
