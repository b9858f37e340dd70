import type { Html } from "../../../contracts/html";
import type { NetworkBusinessRole } from "../../../contracts/network-today";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { cityDot } from "../../../lib/domain/city";
import { isIsoDate } from "../../../lib/domain/dates";
import { planReached } from "../../../lib/domain/verdicts";
import { chipHtml, iconButtonHtml, wayHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { type Card, type City, cityLevel, hasPlan, isFuturePlan, type Plan, type Reason, reasonsFor } from "../cities";
import { clockText, dateText, formatCount, money } from "../format";

/** What the cards have to know of the read that brought them. */
interface Observation {
  generatedAt: string;
  /** One fresh answer of the server: approvals and interviews are shown as they stand now. */
  isConfirmed: boolean;
}

const APPROVAL_LABELS: Readonly<Record<string, string>> = {
  changed: "Нужно одобрить заново",
  pending: "На проверке",
  unrecorded: "В истории не отмечено",
};

const APPROVAL_HINT = "Одобрение суммы и состава плана регионалом. После изменений требуется новое одобрение.";

function approvalHtml(plan: Plan | undefined, isStale: boolean): Html {
  const approval = plan?.approval;
  const isApproved = !isStale && approval?.isApproved === true;
  const label = isStale
    ? "Статус обновляется"
    : isApproved
      ? "Одобрено"
      : (APPROVAL_LABELS[approval?.state ?? ""] ?? "Статус недоступен");
  const signed = ["Одобрено регионалом", approval?.by && `пользователь ${approval.by}`, approval?.at];
  const title = isApproved ? signed.filter(Boolean).join(" · ") : APPROVAL_HINT;
  const chip = chipHtml(label, isApproved ? "good" : "muted", isApproved ? "check-check" : "circle-dashed");
  return html`<span class="network-approval folds" title="${title}">${chip}</span>`;
}

function roleText({ source, label, pct }: NetworkBusinessRole): string {
  const name = source === "opening_admin_override" ? "Админская доля при открытии" : label || "Роль";
  return `${name} · ${pct === null ? "процент не назначен" : `${formatCount(pct * 100)}%`}`;
}

/** Who answers for the city, where the cards of several people stand together. */
function ownerHtml({ owner }: Card): Html | false {
  if (owner === undefined) return false;
  const { uid = "", displayName } = owner ?? {};
  const name = owner ? displayName || "Руководитель" : "Назначение не подтверждено";
  return html`<p class="caption"${uid && html` title="Telegram ID: ${uid}"`} data-network-owner="${uid || "unassigned"}">${name}</p>`;
}

function identityHtml(card: Card, { generatedAt, isConfirmed }: Observation): Html {
  const owners = card.owner ? [card.owner] : card.owners;
  const roles = owners.flatMap(({ businessRoles }) => businessRoles.map(roleText)).join(" · ");
  const worksHere = card.scopeKind === "working" || card.owner?.workingAdministrator;
  const time = card.timezone ? clockText(generatedAt, card.timezone) : "—";
  return html`<p class="note folds"><span>${isFuturePlan(card) ? "План на завтра" : "Рабочий день"}</span>: <span>${dateText(card.planDate)}</span> · <span>${
    time === "—" ? "Время недоступно" : `${time} в городе`
  }</span></p>
    ${ownerHtml(card)}<p class="note folds">${roles || "Зарплатное назначение не подтверждено"}</p>
    ${worksHere && html`<p class="note folds">Работает здесь · администратор города</p>`}
    ${approvalHtml(card.plan, !isConfirmed || card.plan?.isStale === true)}`;
}

function figureHtml(kind: "plan" | "actual", label: Html, text: string, minor: number | null, currency: string): Html {
  const marks = { "data-network-money": kind, "data-amount-minor": minor ?? "", "data-currency": currency };
  return html`<div><span class="note">${label}</span><strong class="${classes("figure", minor === null && "is-unknown")}"${marksHtml(marks)}>${text}</strong></div>`;
}

export function moneyHtml(city: City): Html {
  const { plan, takings, addons, currency, businessDate } = city;
  const isFuture = isFuturePlan(city);
  const goal = hasPlan(city) ? (plan?.amount ?? null) : null;
  const hasPercent = !isFuture && goal !== null && goal > 0 && takings !== null;
  const percent = hasPercent ? (planReached(takings, goal) ?? 0) : 0;
  const actual = isFuture
    ? html`<span>Сбор</span> · <span>${dateText(businessDate)}</span>`
    : html`<span>Сейчас</span>${hasPercent && html` · <b>${percent}%</b>`}`;
  const goalText = goal === null && plan ? "Не задан" : money(goal, currency);
  return html`<div class="network-money">
      ${figureHtml("actual", actual, money(takings, currency), takings, currency)}
      ${figureHtml("plan", html`${isFuture ? "План на завтра" : "План"}`, goalText, goal, currency)}
    </div>
    ${
      hasPercent
        ? html`<div role="img" aria-label="Выполнено ${percent}% плана">${meterHtml({
            value: takings,
            of: goal,
            tone: percent >= 100 ? "good" : percent >= 50 ? "info" : "copper",
          })}</div>`
        : meterHtml({ value: 0, of: 0 })
    }${hasPercent && addons !== 0 && html`<p class="note">Вместе с допродажами ${money(addons, currency)}</p>`}`;
}

function peopleHtml(card: Card, { isConfirmed }: Observation): Html {
  const { plan, staff } = card;
  const [label, people] = isFuturePlan(card)
    ? ["Людей в плане", formatCount(plan?.people)]
    : ["В выходах / план", `${formatCount(staff.worked)} / ${formatCount(plan?.people)}`];
  const isStale = !isConfirmed || plan?.isStale === true;
  const interviews = plan?.interviews ?? null;
  const count = interviews === null ? "недоступно" : formatCount(interviews);
  const name = `Собеседования, ${dateText(card.planDate, true)}: ${count}${isStale ? ", устаревший снимок" : ""}`;
  return html`<p class="network-line"><span class="note">${label}</span><b>${people}</b></p>
    <p class="network-line"><span class="note">ПД</span><b>${formatCount(plan?.firstDay.count)}</b></p>
    <p class="${classes("network-line", isStale && "is-stale")}" title="${name}"><span class="note">Собеседования</span><b>${count}${isStale && html` <small>устарело</small>`}</b></p>`;
}

/** What is about an earlier day leads there. */
export function reasonTextHtml({ key }: Card, { text, openDate }: Reason): HtmlValue {
  return openDate ? wayHtml(text, { "data-network-open-date": openDate, "data-card": key }) : text;
}

function reasonHtml(city: Card): Html {
  const [first, ...others] = reasonsFor(city);
  if (!first) return html`${icon("check", "tone-good")}<span>План задан · замечаний нет</span>`;
  const isUnknown = cityLevel(city) === "insufficient_data";
  return html`${icon(isUnknown ? "circle-help" : "circle-alert")}<span>${reasonTextHtml(city, first)}${
    others.length > 0 && html` <small>+${others.length}</small>`
  }</span>`;
}

export function cardHtml(card: Card, seen: Observation, isOpen: boolean): Html {
  const day = `${card.title}, ${dateText(card.planDate)}`;
  const toggle = {
    "data-network-toggle": card.key,
    "aria-haspopup": "dialog",
    "aria-expanded": String(isOpen),
    "aria-label": `Подробнее о плане — ${day}`,
  };
  const edit = iconButtonHtml({
    label: `План — ${day}`,
    icon: "square-pen",
    kind: "quiet",
    marks: { "data-network-plan": card.key, disabled: !isIsoDate(card.businessDate) },
  });
  return html`<article class="card network-card is-${cityLevel(card)}" data-key="${card.key}" data-network-row="${card.key}"${rowName(day)}>
    <div class="network-identity">
      <header><button class="network-toggle" type="button"${marksHtml(toggle)}>${cityDot(card.code)}<b>${card.title}</b>${icon("chevron-right")}</button>${edit}</header>
      ${identityHtml(card, seen)}
    </div>
    <div class="network-sums">${moneyHtml(card)}</div>
    <div class="network-people folds">${peopleHtml(card, seen)}</div>
    <p class="${classes("network-reason", reasonsFor(card).length === 0 && "folds")}">${reasonHtml(card)}</p>
  </article>`;
}
