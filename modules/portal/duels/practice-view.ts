// Practice: half an hour for the larger number of checks, without money. The server says what may be done.

import type { PracticeMatch } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import type { ArenaPracticeReply, PracticeOpponent } from "../../../contracts/portal-duels";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { pluralChecks } from "../../../lib/domain/checks";
import { minutesText } from "../../../lib/domain/counts";
import { cityWallClock, parseTimestamp } from "../../../lib/domain/dates";
import { levelOfCode } from "../../../lib/domain/levels";
import { matchHtml, matchStatusHtml } from "../../../lib/screen/look/contest";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { fmtRub, portalTz } from "../cabinet";

/**
 * Caps the recommended rivals shown openly. One beyond the cap is still listed in the fold,
 * provided that the full list of opponents holds it too.
 */
const PROPOSED = 3;

/** `label` stands on the card, `consent` on the button of the review. */
export const PRACTICE_ACTIONS = [
  { action: "accept", flag: "canAccept", label: "Принять условия", consent: "Принять и начать", kind: "main" },
  { action: "decline", flag: "canDecline", label: "Отказаться", consent: "Отказаться", kind: undefined },
  {
    action: "cancel",
    flag: "canCancel",
    label: "Отменить приглашение",
    consent: "Отменить приглашение",
    kind: undefined,
  },
  { action: "finish", flag: "canFinish", label: "Зафиксировать итог", consent: "Зафиксировать итог", kind: "main" },
] as const;

/**
 * Each status gives its words and the tone of the badge. practiceCardHtml falls back to the raw
 * status in a muted tone for one that has no entry here.
 */
const STATUSES = {
  pending: ["Приглашение", "warn"],
  active: ["Матч идёт", "good"],
  finished: ["Результат сохранён", "muted"],
  declined: ["Соперник отказался", "muted"],
  cancelled: ["Приглашение отменено", "muted"],
  expired: ["Время приглашения истекло", "muted"],
} as const;

/**
 * Until the match has started there are no clock times to show, only its length. Afterwards both
 * ends are given in the reply's timezone, or in the portal's when that is empty. The review in
 * practice.ts shows this same text, so the card and the terms agree.
 */
export function practiceWindow(match: PracticeMatch, { timezone }: ArenaPracticeReply): string {
  if (!match.startedAt) return `${minutesText(match.durationMinutes)} после принятия соперником`;
  // Each end is parsed on its own, so one unreadable timestamp costs only its half: a start of
  // 14:00 with a bad end reads "14:00–—".
  const [start, end] = [match.startedAt, match.scheduledEndsAt]
    .map(parseTimestamp)
    .map((moment) => (moment ? cityWallClock(timezone || portalTz(), moment).time : "—"));
  return `${start}–${end} · время города`;
}

/**
 * Finds a rival only if both the reply as a whole and that person are available. An undefined id
 * matches nobody. The rematch button and the invite command both rely on this one rule, so a
 * button offered here passes the same check when pressed, unless the data has changed.
 */
export function freeOpponent(reply: ArenaPracticeReply, id: string | undefined): PracticeOpponent | undefined {
  return reply.opponents.find(({ employeeId, available }) => reply.available && available && employeeId === id);
}

function resultHtml(match: PracticeMatch, reply: ArenaPracticeReply, selfId: string): Html {
  const me = match.participants.find(({ employeeId }) => employeeId === selfId);
  // The rival is the first participant who is not the viewer's own record, compared by identity.
  // The rematch is offered only if that person is free now, not merely because the match took
  // place.
  const again = freeOpponent(reply, match.participants.find((person) => person !== me)?.employeeId);
  // Anything but a win gets the neutral wording, so the card does not speak of a defeat. A draw
  // overrides this text in the template below.
  const outcome = match.winnerEmployeeId === selfId ? "Победа в тренировке" : "Тренировка завершена";
  // This is tested as text, not as a number: a score of 0 still gives a non-empty string and keeps
  // its sentence. Only a viewer who is not among the participants loses it.
  const checks = me && `${me.score} ${pluralChecks(me.score)}`;
  // The closing advice does test the number, so a score of 0 gets the tip for the next match,
  // while 1 or more gets the praise for what worked.
  const sentences = [
    checks && `У тебя ${checks} за ${match.durationMinutes} минут.`,
    "Денежных удержаний нет.",
    me?.score
      ? "Сохрани удачный приём общения с клиентом для следующей смены."
      : "В следующем матче попробуй начать с короткого предложения показать фотографии.",
  ];
  return html`<div class="duel-block" data-arena-result-view="${match.id}" data-arena-result-mode="practice">
    <b>${match.isDraw ? "Равный результат" : outcome}</b>
    <p class="caption">${sentences.map((sentence) => sentence && html`<span>${sentence}</span> `)}</p>
    ${again && buttonHtml({ label: "Ещё 30 минут с этим соперником", marks: { "data-practice-create": again.employeeId, "data-requires-write": true } })}
  </div>`;
}

function refreshHtml(): Html {
  return buttonHtml({ label: "Обновить", icon: "refresh-cw", kind: "quiet", marks: { "data-practice-refresh": true } });
}

/**
 * An active match that can already be finished gets no hint, because its button says enough. The
 * other statuses give false, which leaves the terms empty.
 */
function hintOf({ status, canFinish }: PracticeMatch): HtmlValue {
  if (status === "pending")
    return "Считаются новые чеки в общем окне после принятия. Приглашение действует 15 минут; отказ не влияет на зарплату.";
  return (
    status === "active" &&
    !canFinish &&
    "Результат можно зафиксировать после окончания времени. Обновление — кнопкой ниже."
  );
}

function practiceCardHtml(match: PracticeMatch, reply: ArenaPracticeReply, selfId: string): Html {
  const [status, tone] = STATUSES[match.status] ?? [match.status, "muted"];
  // A blank name is replaced by a general word, so that a score does not stand without an owner.
  const scores = match.participants.map(
    ({ name, score }) =>
      html`<p>${typed(name || "Фотограф")}<strong class="figure">${`${score} ${pluralChecks(score)}`}</strong></p>`,
  );
  // The buttons follow the flags of the match, not its status: with canAccept and canDecline set,
  // exactly those two appear, in the order of PRACTICE_ACTIONS. The mark names the action and the
  // match, and act in practice.ts looks both up again.
  const actions = PRACTICE_ACTIONS.filter(({ flag }) => match[flag]).map(({ action, label, kind }) =>
    buttonHtml({
      label,
      kind,
      marks: {
        "data-key": action,
        "data-practice-action": action,
        "data-practice-id": match.id,
        "data-requires-write": true,
      },
    }),
  );
  // An active match that allows no action gets the refresh button in their place, which the hint
  // about updating refers to. Any other status without actions has none.
  return matchHtml({
    key: match.id,
    title: `Тренировка · ${fmtRub(0)}`,
    icon: "timer",
    status: matchStatusHtml(status, tone),
    body: html`<div class="practice-score">${scores}</div>
      <div class="caption">${dotted(`${practiceWindow(match, reply)} · больше чеков — выше результат`)}</div>
      ${match.status === "finished" && resultHtml(match, reply, selfId)}`,
    terms: hintOf(match),
    actions: actions.length > 0 ? actions : match.status === "active" && refreshHtml(),
    marks: { "data-practice-status": match.status },
  });
}

/**
 * A rival with no reasons still gets a line saying that there is little to compare, so the absence
 * is not read as a recommendation.
 */
function opponentHtml({ employeeId, name, level, location, reasons }: PracticeOpponent): Html {
  const place = dotted([level && levelOfCode(level), location && typed(location)].filter(Boolean));
  const note = html`${place}${dotted(reasons.length ? reasons : ["Данных для сравнения пока мало"])}`;
  return html`<div class="rival-row" data-key="${employeeId}"${rowName(name)}>
    ${personHtml({ name, note })}${buttonHtml({ label: "Выбрать", marks: { "data-practice-create": employeeId, "data-requires-write": true } })}
  </div>`;
}

function foldSummaryHtml(title: string, className = ""): Html {
  return html`<summary class="rival-row ${className}"><span class="rival-text">${title}</span>${icon("chevron-down", "fold-mark")}</summary>`;
}

function opponentsHtml({ recommendedOpponents, opponents }: ArenaPracticeReply): Html {
  // The filter comes before the cut, so an unavailable person does not use up a place. If the
  // first of five recommended is unavailable and the rest are free, the second to fourth are
  // shown.
  const proposed = recommendedOpponents.filter(({ available }) => available).slice(0, PROPOSED);
  // Only those actually shown above are removed here, not everyone recommended; otherwise a fourth
  // recommended rival would vanish from both lists.
  const others = opponents.filter(
    ({ available, employeeId }) => available && !proposed.some((first) => first.employeeId === employeeId),
  );
  // Both lists must be empty for the apology, since free rivals may exist without any being
  // recommended.
  const isEmpty = proposed.length + others.length === 0;
  return panelHtml({
    title: "Выбери соперника",
    body: html`<div class="list">
      <p class="rival-row note">Одинаковая длительность не гарантирует одинаковый поток клиентов. Причины ниже помогают сравнить доступные условия.</p>
      ${proposed.map(opponentHtml)}
      ${isEmpty && html`<p class="rival-row caption">Свободных соперников пока нет. Они появятся после начала смены.</p>`}
      ${others.length > 0 && html`<details class="list">${foldSummaryHtml(`Все доступные соперники · ${others.length}`)}${others.map(opponentHtml)}</details>`}
    </div>`,
    isFlush: true,
    marks: { "data-key": "opponents" },
  });
}

export function practiceHtml(reply: ArenaPracticeReply, selfId: string): Html {
  // A null current turns into an empty array, which flat() removes. The map holds one card for
  // each id: a match found both as current and in pending keeps the first place but takes the
  // later record, the one from pending.
  const open = new Map([reply.current ?? [], reply.pending].flat().map((match) => [match.id, match]));
  // A match that is still open above is not repeated among the results, so the same id does not
  // get two cards, and the count in the fold leaves it out.
  const results = reply.results.filter(({ id }) => !open.has(id));
  const cardOf = (match: PracticeMatch) => practiceCardHtml(match, reply, selfId);
  // Used only when the reply is not available. The server's own reason goes first, and the general
  // sentence covers an empty one.
  const hint = reply.reason || "Новый матч будет доступен после завершения текущего.";
  return html`<header class="rival-caption">
      <div class="rival-text"><span class="note">Добровольная тренировка</span><h2 class="title">${open.size ? "Мой матч и входящие" : "Матч на 30 минут"}</h2></div>
      ${refreshHtml()}
    </header>
    ${[...open.values()].map(cardOf)}
    ${reply.available ? opponentsHtml(reply) : html`<p class="card caption">${hint}</p>`}
    ${
      results.length > 0 &&
      html`<details class="rival-fold">${foldSummaryHtml(`Мои результаты · ${results.length}`, "panel")}<div class="stack">${results.map(cardOf)}</div></details>`
    }`;
}
