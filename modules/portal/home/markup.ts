/*
 * Turns the board's state into markup and keeps none of its own. Once there are figures, boardHtml
 * draws the head, the shift, the dock with its buttons, the tiles, the month, the signals and the
 * trainees; before that waitingHtml draws the same frame around a placeholder or an error. Buttons
 * have no handlers here: marksOf translates an action into data attributes, and what has no marks
 * is left out, drawn as plain text or replaced. Besides its arguments the markup depends on the
 * network state, the clock and the available tabs, so the same figures can be drawn differently
 * later.
 */
import type { Html } from "../../../contracts/html";
import type { PortalHomeShift, PortalMenteeItem, PortalWeekStats } from "../../../contracts/portal-today";
import { cityClock } from "../../../lib/dom/clock";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { checksText } from "../../../lib/domain/counts";
import { cityOperationalDateIso } from "../../../lib/domain/dates";
import { avatarHue } from "../../../lib/domain/people";
import { planPercent } from "../../../lib/domain/plan-percent";
import { onServerClock, serverNow } from "../../../lib/net/server-clock";
import { fmtRub, portalTz } from "../cabinet";
import { barHtml, clampPercent, dayDuelHtml, openDaysHtml, toneOfPlan } from "../figures";
import { portalTabAvailable } from "../frame/tab-table";
import { quickChecksHtml } from "../quick-sums";
import { personalPlanHtml } from "../today/personal-plan";
import { type BoardAction, buildAttention, type Home, type Signal, type Status, statusMeta } from "./model";
import "./home.css";

/**
 * The board's reader replaces this object with each accepted reply, but changes isSaved and the
 * mark for failed sections in place, so it must not be treated as frozen.
 */
export interface Shown {
  home: Home;
  /** When the figures were last known to be true. */
  at: number;
  /** They come from the device's own copy. */
  isSaved: boolean;
}

type MainButton = Pick<Status, "action" | "actionLabel" | "icon">;

/**
 * Stands in wherever the status offers no usable way, and before any status is known.
 */
const CHECK_BUTTON: MainButton = { action: "check", actionLabel: "Пробить чек", icon: "zap" };
/**
 * The actions that lead to a tab, with the tab's name. The other actions open a dialog and are
 * handled before this table is read.
 */
const TABS = { shifts: "slots", galleries: "photos", stats: "stats", checks: "checks" };
const SHOWN_TRAINEES = 3;

/** Nothing for an action that leads to a hidden tab. */
function marksOf(action: BoardAction | undefined, task = ""): Marks | undefined {
  if (!action) return undefined;
  // The empty value means a check without a preset sum; the quick buttons carry theirs, such as
  // 500.
  if (action === "check") return { "data-check-add": "", "aria-haspopup": "dialog" };
  if (action === "addon") return { "data-addon-open": "" };
  if (action === "tasks") return { "data-tasks-open": task };
  return portalTabAvailable(TABS[action]) ? { "data-portal-tab": TABS[action] } : undefined;
}

function isOfToday({ at }: Shown): boolean {
  // The moment is put into a date of the cabinet's time zone, so the device's own zone does not
  // decide which day it is.
  const dateOf = (moment: number) => cityOperationalDateIso(portalTz(), new Date(moment));
  // The time was taken from the device's clock and is moved to the server's before the comparison.
  // A board left open into the next day stops being today's as well, not only a saved copy.
  return dateOf(onServerClock(at)) === dateOf(serverNow());
}

/** Yesterday's copy must not pass for today's. */
function timeOf(moment: number): string {
  // Corrected like the date above, so a wrong device clock does not show a wrong time.
  const then = cityClock(portalTz(), new Date(onServerClock(moment)));
  // For figures of the same day the time is enough, as in 18:42; for others the day comes first,
  // as in 15.07 18:42.
  return then.day === cityClock(portalTz()).day ? then.time : `${then.day} ${then.time}`;
}

/**
 * Without an argument the status line stays empty, since there are no figures yet whose age could
 * be told.
 */
function headHtml(shown?: Shown): Html {
  // Any one of the three is enough. Offline counts even for figures that came from the server a
  // moment ago, since they can no longer be renewed.
  const isStale = shown && (!navigator.onLine || shown.isSaved || shown.home.hasFailedSections);
  const reason = navigator.onLine ? "обновление задерживается" : "нет сети";
  const label = isStale ? ["Последние данные", timeOf(shown.at), reason] : ["Данные актуальны"];
  return html`<header class="home-head">
    <span class="caption">Личный кабинет</span>
    <h2>Пульт смены<span class="home-mark">BETA</span></h2>
    <div class="home-sync" role="status">${shown && [icon(isStale ? "cloud-off" : "circle-check"), dotted(label)]}</div>
  </header>`;
}

/**
 * Missing parts drop out together with their separators: a shift with only a start shows that time
 * and no dash. A count of 0 is kept, and only an unknown one is left out.
 */
function subLine({ startTime, endTime, level, checksCount }: PortalHomeShift): string[] {
  return [
    [startTime, endTime].filter(Boolean).join(" — "),
    level && `уровень ${level}`,
    checksCount === undefined ? "" : checksText(checksCount),
  ].filter(Boolean);
}

/**
 * Unknown earnings are named as not loaded, because a zero would tell the photographer that
 * nothing was earned.
 */
function moneyHtml({ shift, earned }: Home): Html {
  return html`<div class="home-money">
    <p><span class="caption">Собрано</span><b id="homeTakings">${fmtRub(shift.revenue)}</b></p>
    ${
      earned === undefined
        ? html`<p class="is-error"><span class="caption">Заработок</span><b>Не загружен</b></p>`
        : html`<p><span class="caption">Заработал</span><b id="homeEarned">${fmtRub(earned)}</b></p>`
    }
  </div>`;
}

function planHtml({ plan, revenue }: PortalHomeShift): Html {
  // Takings below zero would give a negative percentage; the figure and the bar stop at 0. The
  // missing sum still uses the real takings.
  const percent = Math.max(0, planPercent(revenue, plan));
  return html`<div class="portal-progress">
    <p class="portal-line"><span>План смены</span><b class="tone-${toneOfPlan(percent)}">${percent}%</b></p>
    ${barHtml(percent, toneOfPlan(percent))}
    <p>${revenue >= plan ? "План выполнен" : `Осталось ${fmtRub(plan - revenue)}`}</p>
  </div>`;
}

/**
 * The figures and the level need an existing shift, and the plan a sum above 0. The duel and the
 * personal plan are handed over in any case, so they can appear on a day without a shift.
 */
function shiftHtml(home: Home, status: Status): Html {
  const { shift } = home;
  const details = subLine(shift);
  return html`<article class="card home-shift" data-tone="${status.tone}">
    <p class="portal-line home-kicker"><span>${status.label}</span><span>${shift.date}</span></p>
    <div class="home-place">
      <div><h3>${status.title}</h3>${details.length > 0 && dotted(details)}</div>
      ${shift.exists && html`<span class="level" data-level="${shift.level}">${shift.level || "—"}</span>`}
    </div>
    ${shift.exists && moneyHtml(home)}${dayDuelHtml(home.duel)}${shift.plan > 0 && planHtml(shift)}${personalPlanHtml(home.personalPlan)}
  </article>`;
}

/** Where the status leads nowhere, the button takes a check: a first one opens the shift. */
function dockHtml(wanted: MainButton, hasQuickAmounts: boolean): Html {
  // Action, label and icon are replaced together. If the status leads to the galleries while their
  // tab is unavailable, the whole button becomes the one for a check.
  const main = marksOf(wanted.action) ? wanted : CHECK_BUTTON;
  return html`<div class="portal-dock">
    ${
      hasQuickAmounts &&
      html`<div class="portal-quick" role="group" aria-label="Быстрый чек">
        ${quickChecksHtml()}
      </div>`
    }
    <button class="btn btn-main btn-lg btn-block" type="button"${marksHtml(marksOf(main.action))}>${icon(main.icon)}${main.actionLabel}</button>
  </div>`;
}

/**
 * The icon's name doubles as the key of the entry, so two signals in one list should not share an
 * icon.
 */
function signalHtml({ tone, icon: name, title, text, action, task }: Signal): Html {
  const marks = marksOf(action, task);
  const content = html`${icon(name, `tone-${tone}`)}<span><b>${title}</b><span>${text}</span></span>`;
  // A signal that leads nowhere is still shown, but not as a button and without an arrow, so
  // nobody taps it in vain.
  return marks
    ? html`<button class="portal-entry" type="button" data-key="${name}"${marksHtml(marks)}>${content}${icon("chevron-right")}</button>`
    : html`<div class="portal-entry" data-key="${name}">${content}</div>`;
}

function attentionHtml(home: Home): Html {
  // Deadlines are measured against the server's clock, and the network state is read at each
  // drawing.
  const signals = buildAttention(home, { isOnline: navigator.onLine, now: serverNow() });
  const calm = html`<p class="home-calm">Можно спокойно работать — срочных сигналов нет.</p>`;
  return html`<section class="home-focus" aria-label="Фокус">
    <h3 class="portal-line"><span>${signals.length ? "Требует внимания" : "Всё спокойно"}</span><span>${signals.length}</span></h3>
    <div class="panel list">${signals.length ? signals.map(signalHtml) : calm}</div>
  </section>`;
}

function quickHtml({ addon, galleries, tasks }: Home): Html {
  // Answers false for an empty list, so that the tile's own text takes over; two galleries read "2
  // активн.".
  const active = ({ length }: readonly unknown[]) => length > 0 && `${length} активн.`;
  // The constant assertion keeps each action as its exact name, which marksOf requires; a plain
  // string would not fit.
  const tiles = [
    {
      action: "addon",
      icon: "shopping-bag",
      title: "Допродажа",
      text: addon.canSell ? "Можно добавить" : addon.reason || "Открыть раздел",
    },
    { action: "galleries", icon: "images", title: "Галереи", text: active(galleries) || "Создать для клиента" },
    { action: "shifts", icon: "calendar-days", title: "Смены", text: "Расписание и запись" },
    { action: "tasks", icon: "list-checks", title: "Задачи", text: active(tasks) || "Поручений нет" },
  ] as const;
  // A tile whose tab is unavailable disappears. Those for sales and tasks open dialogs and stay,
  // also when nothing can be sold: the reason is then their text.
  return html`<nav class="home-tiles" aria-label="Быстрые действия">${tiles.map((tile) => {
    const marks = marksOf(tile.action);
    return (
      marks &&
      html`<button class="panel portal-entry" type="button"${marksHtml(marks)}>${icon(tile.icon)}<span><b>${tile.title}</b><span>${tile.text}</span></span></button>`
    );
  })}</nav>`;
}

function weekHtml({ month, goal }: PortalWeekStats): Html {
  // Without a goal, or with one of 0, there is no percentage and no bar, which also avoids a
  // division by zero. With 30 000 done of 120 000 it is 25.
  const percent = goal?.monthly ? clampPercent((goal.doneMonth * 100) / goal.monthly) : undefined;
  return html`<section class="card home-month">
    <header class="portal-line">
      <h3><span class="caption">Темп</span>Этот месяц</h3>
      <button class="btn btn-quiet btn-sm" type="button" data-portal-tab="stats">Подробнее${icon("chevron-right")}</button>
    </header>
    <div class="portal-figures">
      <p><span class="caption">Сбор</span><b>${fmtRub(month?.revenue)}</b></p>
      <p><span class="caption">Заработок</span><b>${fmtRub(month?.earned)}</b></p>
      <p><span class="caption">Дней</span><b>${month?.daysWorked ?? 0}</b></p>
    </div>
    ${month && openDaysHtml(month)}
    ${
      percent !== undefined &&
      html`<div class="portal-progress"><p class="portal-line"><span>Цель месяца</span><b>${percent}%</b></p>${barHtml(percent, toneOfPlan(percent))}</div>`
    }
  </section>`;
}

function menteeHtml({ name, location, revenue, checksCount }: PortalMenteeItem): Html {
  // Spreading the name takes its first whole character, also one stored as two code units. An
  // empty name gives the letter "П".
  return html`<div class="portal-person">
    <span class="avatar" style="--hue:${avatarHue(name)}" aria-hidden="true" data-i18n-skip>${([...name][0] ?? "П").toUpperCase()}</span>
    <p><b>${name ? typed(name) : "ПД"}</b><span class="note">${location ? typed(location) : "Точка не указана"}</span></p>
    <p><b>${fmtRub(revenue)}</b><span class="note">${checksCount} чек.</span></p>
  </div>`;
}

function menteesHtml(mentees: readonly PortalMenteeItem[]): Html {
  return html`<section class="card home-mentees">
    <h3><span class="caption">Наставник</span>Мои ПД сегодня</h3>
    ${mentees.slice(0, SHOWN_TRAINEES).map(menteeHtml)}
  </section>`;
}

/**
 * The dock sits right after the card in the markup, so the button for a check comes before the
 * tiles and the month.
 */
function columnsHtml(card: Html, dock: Html, main?: Html, side?: Html): Html {
  return html`<div class="home-columns">
    <div class="home-main"><div class="home-lead">${card}${dock}</div>${main}</div>
    <div class="home-side">${side}</div>
  </div>`;
}

export function boardHtml(shown: Shown): Html {
  const { home } = shown;
  const status = statusMeta(home);
  // A closed day takes no quick sums, and a day without a shift has only the main button.
  const takesQuickChecks = home.shift.exists && home.shift.state !== "closed";
  return html`${headHtml(shown)}${columnsHtml(
    shiftHtml(home, status),
    // A copy of an earlier day does not say what there is to do today.
    isOfToday(shown) ? dockHtml(status, takesQuickChecks) : dockHtml(CHECK_BUTTON, true),
    html`${quickHtml(home)}${home.week && weekHtml(home.week)}`,
    html`${attentionHtml(home)}${home.mentees.length > 0 && menteesHtml(home.mentees)}`,
  )}`;
}

/** The customer does not wait for the board: a check can be entered while it loads, and when it cannot. */
export function waitingHtml(failure: string): Html {
  // An empty text means that the first read is still under way. The dock below is the same in both
  // cases.
  const card = failure
    ? html`<div class="card empty" role="alert">
        ${icon("cloud-off")}<strong>Пульт не загрузился</strong><p>${failure}</p>
        <button class="btn" type="button" data-portal-tab="checks">Открыть обычные чеки</button>
      </div>`
    : html`<div class="card empty home-loading"><span aria-hidden="true"><i></i><i></i><i></i></span><p>Собираем пульт смены…</p></div>`;
  return html`${headHtml()}${columnsHtml(card, dockHtml(CHECK_BUTTON, true))}`;
}
