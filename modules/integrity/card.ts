// One discrepancy: what changed, its evidence once it is opened, and exactly the actions that the person has.
import type { CityRecord } from "../../contracts/city";
import type { Html } from "../../contracts/html";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import type { ChangeRow } from "../../lib/domain/audit/rows";
import { cityDot, cityTimezoneByCode, cityTitleByCode } from "../../lib/domain/city";
import { dottedDate } from "../../lib/domain/dates";
import { type Button, buttonHtml, chipHtml, proofLinkHtml } from "../../lib/screen/look/controls";
import { type Fact, factsHtml } from "../../lib/screen/look/figures";
import { sectionHtml } from "../../lib/screen/look/inspector";
import { avatarHtml } from "../../lib/screen/look/person";
import { queueCardHtml } from "../../lib/screen/look/queue-card";
import { beforeAfterHtml } from "../../lib/screen/look/timeline";
import { OWNERS } from "../../lib/settings";
import { type Centre, mayReview, type ReviewKind } from "./centre";
import { changedText, issueRows, minorMoney, momentText } from "./changes";
import { type Issue, type IssueReview, isClosed, recordNameOf } from "./issue";
import type { ReviewMark } from "./reviews";
import { openLabel, ruleLabel, sourceLabel } from "./words";

/**
 * What a card needs besides its issue. The same context goes down to the evidence and the actions,
 * so both judge rights and progress from the same values.
 */
export interface CardContext {
  centre: Centre;
  cities: readonly CityRecord[];
  isApprover: boolean;
  canGiveTask: boolean;
  /**
   * What the person has unfolded. It is not enough alone: cardHtml() also requires the right to
   * view evidence.
   */
  isExpanded(id: string): boolean;
  markOf(issue: Issue): ReviewMark | undefined;
  /**
   * The one review being sent, if there is one. Its id locks the other decisions of that card, and
   * its kind picks the button that shows progress.
   */
  running: { id: string; kind: ReviewKind } | undefined;
}

/**
 * Two keys are severities and two are statuses. cardHtml() lets the status win, so a resolved
 * critical case looks resolved.
 */
const LOOKS = {
  critical: { label: "Критично", icon: "siren", tone: "bad" },
  review: { label: "Проверить", icon: "eye", tone: "warn" },
  resolved: { label: "Решено", icon: "circle-check", tone: "good" },
  auto_hidden: { label: "Скрыто системой", icon: "eye-off", tone: "muted" },
} as const;

/**
 * `busy` replaces `label` while this kind of review is running for the card.
 */
const BUTTONS: Readonly<Record<ReviewKind, { label: string; busy: string; icon: string; title?: string }>> = {
  resolve: { label: "Зафиксировать решение", busy: "Сохраняем…", icon: "shield-check" },
  quick: {
    label: "Всё верно",
    busy: "Сохраняем…",
    icon: "check",
    title: "Отметить изменение как корректное с обязательной причиной",
  },
  submit: { label: "Отправить разбор", busy: "Отправляем…", icon: "send" },
  reopen: { label: "Вернуть в работу", busy: "Возвращаем…", icon: "rotate-ccw" },
};

function titleOf(issue: Issue): HtmlValue {
  const [title, about] = [issue.title, recordNameOf(issue)];
  return about ? html`<span>${title}</span>: ${typed(about)}` : title;
}

export function changeHtml({ label, before, after }: ChangeRow): Html {
  return beforeAfterHtml(html`<span>${label}</span>:`, before, after);
}

function mainChangeHtml(issue: Issue, rows: readonly ChangeRow[], cities: readonly CityRecord[]): HtmlValue {
  const [main] = rows;
  const { deltaMinor } = issue;
  // Without rows the whole block is left out, along with the amount chip, even if the issue has a
  // delta.
  if (!main) return undefined;
  // The first row stands for the change, and the others are counted here and listed in the
  // evidence: three rows give «ещё 2». A zero or absent delta makes no chip. The plus is added by
  // hand, while a negative amount is left to minorMoney().
  return html`<div class="integrity-change" role="group" aria-label="Главное изменение">
    ${changeHtml(main)}
    ${deltaMinor ? chipHtml(`${deltaMinor > 0 ? "+" : ""}${minorMoney(deltaMinor, issue, cities)}`, deltaMinor < 0 ? "bad" : "good") : ""}
    ${rows.length > 1 && html`<span class="note">ещё ${rows.length - 1}</span>`}
  </div>`;
}

function passportFacts(issue: Issue, cities: readonly CityRecord[]): Fact[] {
  const { location, startTime, endTime, levelCode, camera, checksCount, checksMinor } = issue.passport;
  // An empty string marks a fact to be dropped at the end. A lone start time stands without a
  // dash, and no checks means no checks row; a count without a sum is shown with a zero amount.
  const facts: (readonly [string, string])[] = [
    ["Точка", location ?? ""],
    ["Время", [startTime, endTime].filter(Boolean).join("–")],
    ["Уровень", levelCode ?? ""],
    ["Камера", camera ?? ""],
    ["По чекам", checksCount ? `${checksCount} шт. · ${minorMoney(checksMinor ?? 0, issue, cities)}` : ""],
  ];
  return facts.filter(([, value]) => value);
}

export function shortIdHtml(label: string, id: string): Html {
  // Up to eight characters are shown whole; from nine on, the first eight and an ellipsis. The
  // title keeps the full id for looking the record up.
  return html`<span title="${id}"><b>${label}:</b> #${id.length > 8 ? `${id.slice(0, 8)}…` : id}</span>`;
}

/** Which record it is, for somebody who has to find it by hand. */
function identityHtml({ target, passport, subject, businessDate }: Issue): HtmlValue {
  const date = businessDate && dottedDate(businessDate);
  const { employeeName, startTime, endTime } = passport;
  // The subject stands in when the passport has no employee name. `joined` then skips gaps, so a
  // missing date or time leaves no stray separator.
  const name = employeeName || subject;
  const joined = (...parts: string[]) => parts.filter(Boolean).join(" · ");
  // The order goes from the most readable to the least: a ready label, then a shift, then a check,
  // and bare ids last. The first that is present hides the rest.
  if (target.recordLabel) return typed(target.recordLabel);
  if (target.shiftId) return html`Выход: ${typed(joined(name, date, [startTime, endTime].filter(Boolean).join("–")))}`;
  if (target.checkId) return html`Чек: ${typed(joined(name, date))}`;
  // An expense and a sale may both be present. An absent id leaves a plain value in the array, and
  // the type test keeps just the built fragments.
  const ids = [
    target.expenseId && shortIdHtml("Расход", target.expenseId),
    target.saleId && shortIdHtml("Допродажа", target.saleId),
  ].filter((id) => typeof id === "object");
  // False when there is no id at all, which lets evidenceHtml() drop the paragraph with its icon.
  // The separator goes before each item but the first.
  return ids.length > 0 && ids.map((id, index) => [index > 0 && " · ", id]);
}

/**
 * Shared by a submitted analysis and a final decision. `unnamed` replaces a missing name both in
 * the avatar and in the text, so the two agree.
 */
function reviewHtml(review: IssueReview, title: string, text: HtmlValue, unnamed: string, zone: string): Html {
  const { actor, occurredAt, fileUrl } = review;
  return sectionHtml(
    title,
    html`<p>${text}</p>
      <p class="integrity-by note">
        ${avatarHtml({ ...actor, name: actor.name || unnamed, size: "sm" })}
        <span>${actor.name ? typed(actor.name) : unnamed}</span>${occurredAt && html`<span>${momentText(occurredAt, zone)}</span>`}
        ${fileUrl && proofLinkHtml(fileUrl)}
      </p>`,
  );
}

function evidenceHtml(issue: Issue, rows: readonly ChangeRow[], { cities }: CardContext): Html {
  const { riskMinor, responsible, recommendedAction, duplicateCount, review, submission, status } = issue;
  // The first row is already on the card as the main change, so the evidence lists the remaining
  // ones.
  const rest = rows.slice(1);
  const zone = cityTimezoneByCode(cities, issue.city);
  const passport = passportFacts(issue, cities);
  const identity = identityHtml(issue);
  // A condition that fails leaves false, removed when the facts are drawn. A risk of exactly zero
  // is still listed here, though the card's headline amount omits it. Similar cases count from
  // two, as a count of one adds nothing.
  const facts: (Fact | false)[] = [
    riskMinor !== undefined && ["Сумма риска", minorMoney(Math.abs(riskMinor), issue, cities)],
    Boolean(responsible) && ["Ответственный", typed(responsible)],
    Boolean(recommendedAction) && ["Что сделать", recommendedAction],
    duplicateCount > 1 && ["Похожие случаи", duplicateCount],
    ["Почему показано", ruleLabel(issue)],
    ["Источник", sourceLabel(issue.source)],
  ];
  // The submission and the decision blocks depend on the status and cannot appear together. An
  // action with no rows gets its own note, so an empty change list does not look like an event
  // that never happened.
  return html`<div class="integrity-evidence" data-key="evidence">
    <div class="stack">
      ${identity && html`<p class="integrity-identity">${icon("fingerprint")}<span>${identity}</span></p>`}
      ${issue.reason && html`<p><span class="muted">Причина:</span> ${typed(issue.reason)} ${issue.reasonFileUrl && proofLinkHtml(issue.reasonFileUrl)}</p>`}
      ${rest.length > 0 && sectionHtml("Что изменилось", html`${rest.map(changeHtml)}`)}
      ${issue.action && !rows.length && html`<p class="note">Событие записано, но изменённые поля не сохранились</p>`}
      ${
        status === "submitted" &&
        reviewHtml(
          submission,
          `Отправлено ${OWNERS.toBoth}`,
          html`Разбор получен и ожидает решения.${submission.reason && html` <q>${typed(submission.reason)}</q>`}`,
          "Региональный руководитель",
          zone,
        )
      }
      ${
        status === "resolved" &&
        reviewHtml(
          review,
          "Результат разбора",
          review.reason ? typed(review.reason) : "Решение зафиксировано, событие перенесено в архив.",
          "Проверено администратором",
          zone,
        )
      }
    </div>
    <div class="stack">
      ${factsHtml(facts.filter((fact) => fact !== false))}
      ${passport.length > 0 && sectionHtml("Паспорт записи", factsHtml(passport.map(([label, value]) => [label, value])))}
    </div>
  </div>`;
}

function noteInstead(issue: Issue, { state }: Centre): string {
  // Data that does not allow actions is named before the status, because a refresh may bring the
  // buttons back. A closed issue skips this: its note does not depend on fresh data.
  if (!state.actionable && !isClosed(issue)) return "Обновите данные для действий";
  return issue.status === "submitted" ? "Ожидает решения" : "Только просмотр";
}

function actionsHtml(issue: Issue, context: CardContext, isOpen: boolean): HtmlValue {
  const { centre, isApprover, canGiveTask, running } = context;
  const { id, target } = issue;
  const showsEvidence = centre.access.canViewEvidence;
  // A proposal kept on the device hides the decisions, so that a second one is not made for the
  // same issue; markHtml() says what is going on instead.
  const isWaiting = context.markOf(issue)?.state === "waiting";
  // The button's name serves as its key and as part of its data attribute, which carries the issue
  // id. Renaming a button therefore changes the attribute that its handler has to look for. Marks
  // passed in last override both.
  const button = (name: string, look: Omit<Button, "marks">, marks: Button["marks"] = {}) =>
    buttonHtml({ ...look, marks: { "data-key": name, [`data-integrity-${name}`]: id, ...marks } });

  // The array order is the order on screen, and the first kind allowed becomes the main button. If
  // resolve and quick are both allowed, resolve is main and quick is plain.
  const kinds = (["resolve", "submit", "reopen", "quick"] as const).filter((kind) =>
    mayReview(issue, kind, centre, isApprover),
  );
  const decisions = kinds.map((kind, index) => {
    const { label, busy, icon: name, title } = BUTTONS[kind];
    // Both id and kind must match. The running button shows its busy text and stays enabled with
    // aria-busy, while the other decisions of this issue are disabled; cards with another id are
    // not affected.
    const isBusy = running?.id === id && running.kind === kind;
    const look = { label: isBusy ? busy : label, icon: name, ...(index === 0 && { kind: "main" as const }) };
    return button(kind, look, { title, disabled: running?.id === id && !isBusy, "aria-busy": isBusy && "true" });
  });
  // Decisions wait until the evidence is open. Someone without access to evidence has no toggle to
  // open it with, so the card counts as unfolded from the start.
  const isUnfolded = isOpen || !showsEvidence;
  const openText = isClosed(issue) ? openLabel(issue.action, target.route) : "Исправить в источнике";
  // The link to the source needs only a route, so it stays on a folded card and beside a waiting
  // proposal. The note appears when the card is unfolded, nothing is waiting and no decision is
  // allowed.
  return [
    showsEvidence &&
      button(
        "toggle",
        isOpen ? { label: "Свернуть", icon: "chevron-up" } : { label: "Проверить", icon: "chevron-down", kind: "main" },
        { "aria-expanded": String(isOpen) },
      ),
    isUnfolded && !isWaiting && decisions,
    target.route && button("open", { label: openText, icon: "arrow-up-right" }),
    isUnfolded && canGiveTask && button("task", { label: "Назначить задачу", icon: "list-plus" }),
    isUnfolded &&
      !isWaiting &&
      !kinds.length &&
      html`<span class="note integrity-none">${noteInstead(issue, centre)}</span>`,
  ];
}

function markHtml(mark: ReviewMark | undefined): HtmlValue {
  // Waiting is announced politely as a status; a mark in another state is an alert and carries its
  // own message.
  if (mark?.state === "waiting")
    return html`<p class="integrity-mark" role="status">${icon("cloud-upload")}<span>Предложение сохранено на устройстве. Ожидает проверки сервером.</span></p>`;
  return (
    mark &&
    html`<p class="integrity-mark tone-bad" role="alert">${icon("circle-alert")}<span><span>Решение не принято:</span> ${mark.message}</span></p>`
  );
}

export function cardHtml(issue: Issue, context: CardContext): Html {
  const { cities, centre } = context;
  const { id, severity, status, city, actor, businessDate, riskMinor } = issue;
  // The status is tested before the severity, which matters only while the issue is neither
  // resolved nor hidden by the system.
  const look = LOOKS[status === "resolved" ? "resolved" : status === "auto_hidden" ? "auto_hidden" : severity];
  // Access is tested again at drawing, so an unfolded card closes if the right to view evidence is
  // gone.
  const isOpen = centre.access.canViewEvidence && context.isExpanded(id);
  const rows = issueRows(issue, cities);
  // A refusal is dropped once the issue is closed, because there is no decision left to retry. A
  // waiting mark is kept even then, since the device still holds the proposal.
  const mark = isClosed(issue) && context.markOf(issue)?.state === "refused" ? undefined : context.markOf(issue);
  // The amount is shown without its sign and left out when the risk is zero or unknown. A mark
  // also sets the state of the card: waiting is local, anything else is failed.
  return queueCardHtml({
    key: id,
    face: { icon: look.icon, tone: look.tone },
    title: html`${titleOf(issue)} ${chipHtml(look.label, look.tone)}`,
    name: [titleOf(issue), cityTitleByCode(cities, city), changedText(issue, cities)],
    reason: html`<span class="integrity-facts">
      ${city && html`<span>${cityDot(city)}${typed(cityTitleByCode(cities, city))}</span>`}
      <span>${icon(actor.name ? "user" : "bot")}${actor.name ? typed(actor.name) : "Система"}</span>
      ${businessDate && html`<span>Рабочая дата ${dottedDate(businessDate)}</span>`}
      <span>${changedText(issue, cities)}</span>
    </span>`,
    ...(riskMinor && { amount: minorMoney(Math.abs(riskMinor), issue, cities) }),
    body: html`${mainChangeHtml(issue, rows, cities)}${isOpen && evidenceHtml(issue, rows, context)}${markHtml(mark)}`,
    actions: html`${actionsHtml(issue, context, isOpen)}`,
    ...(mark && { state: mark.state === "waiting" ? ("local" as const) : ("failed" as const) }),
    marks: { "data-integrity-issue": id, "data-severity": severity },
  });
}
