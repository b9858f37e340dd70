// The dialog's content: how many changes weigh how much, and each of them with both values.

import type { AuditEvent } from "../../../contracts/history";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { actionLabel } from "../../../lib/domain/audit/actions";
import type { Cities } from "../../../lib/domain/audit/display";
import type { ShownEvent } from "../../../lib/domain/audit/merge";
import { type AuditSeverity, severityOf } from "../../../lib/domain/audit/rank";
import { changeRows, changeVerdict } from "../../../lib/domain/audit/rows";
import { actionIcon, actionTone } from "../../../lib/domain/audit/subject";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { stripHtml } from "../../../lib/screen/look/figures";
import { toneClass } from "../../../lib/screen/look/tone";
import { comparisonHtml, reasonHtml } from "../changes";
import { authorOf } from "../person";
import { cityNameOf, headlineHtml, timeHtml } from "../row";
import { openLabelOf } from "../wording";

/**
 * Limits the cards that are drawn, not the events that are counted.
 */
const MOST_CARDS = 120;
/**
 * Has an entry for each severity key and no fallback, so a new key in `AuditSeverity` needs its
 * tone here too.
 */
const TONES = { critical: "bad", review: "warn", normal: "muted" } as const;

/**
 * Passed in by the dialog, so the cards need to know neither who is signed in nor how a review is
 * sent.
 */
interface Decisions {
  canReview: boolean;
  isWaiting(id: AuditEvent["id"]): boolean;
}

function overviewHtml(events: readonly ShownEvent[], saves: number): Html {
  // Resolved events leave the count by severity and form a figure of their own. Of 10 events with
  // 3 resolved, the 7 open ones may split into 2 critical, 1 to check and 4 normal, and the fourth
  // figure is 10 − 7 = 3.
  const open = events.filter(({ review }) => !review?.resolved).map((event) => severityOf(event).key);
  const count = (key: AuditSeverity["key"]) => open.filter((each) => each === key).length;
  // How many saves vanished into others: 14 saves shown as 10 events give 4. With nothing merged
  // the note is left out.
  const merged = saves - events.length;
  return html`${stripHtml(
    [
      { caption: "критичных", icon: "siren", tone: "bad", figure: count("critical") },
      { caption: "проверить", icon: "eye", tone: "warn", figure: count("review") },
      { caption: "обычных", icon: "info", figure: count("normal") },
      { caption: "разобрано", icon: "check-check", tone: "good", figure: events.length - open.length },
    ],
    { isCompact: true },
  )}${merged > 0 && html`<p class="note">Объединено технических сохранений: ${merged}, исходный журнал сохранён полностью</p>`}`;
}

/**
 * The order of the questions matters. A resolved event shows its chip whatever else is true, then
 * a review on its way hides the button so that it is not sent twice, and only then does the right
 * to review count. Whoever lacks that right gets no button but still sees both chips.
 */
function decisionHtml({ id, review }: ShownEvent, { canReview, isWaiting }: Decisions): Html | false {
  if (review?.resolved) return chipHtml("Проверено", "good", "shield-check");
  if (isWaiting(id)) return chipHtml("Ждёт подтверждения сервера", "local", "clock");
  return (
    canReview &&
    buttonHtml({
      label: "Отметить проверенным",
      icon: "check-check",
      isSmall: true,
      marks: { "data-audit-event-resolve": id },
    })
  );
}

function cardHtml(event: ShownEvent, cities: Cities, decisions: Decisions): Html {
  const [severity, rows] = [severityOf(event), changeRows(event, cities)];
  const verdict = changeVerdict(event, rows);
  // Changes two words only: the label of a change to check, and the button that leads to the
  // record. Tone and icon still follow the severity.
  const inventory = event.target?.route === "inventory";
  const label = severity.key === "review" && inventory ? "Требует проверки" : severity.label;
  const author = html`<span>Автор</span>: ${typed(authorOf(event).name)}`;
  // One raw event means that nothing was merged, and the note about it stays away.
  const saves = event._rawEvents.length;
  return html`<article class="card change-card" data-key="${event.id}"${rowName(headlineHtml(event, cities))}>
    <header>
      <span class="timeline-node ${toneClass(actionTone(event))}">${icon(actionIcon(event.action))}</span>
      <div><h3>${headlineHtml(event, cities)}</h3>
        <p class="note">${dotted([author, cityNameOf(event, cities), timeHtml(event, cities)].filter(Boolean))}</p></div>
      ${chipHtml(label, TONES[severity.key], severity.icon)}
    </header>
    <p class="note">${dotted([verdict.label, severity.reason, saves > 1 && `объединено сохранений: ${saves}`].filter(Boolean))}</p>
    ${reasonHtml(event)}
    <div class="change-sections">${comparisonHtml(rows)}</div>
    <footer class="toolbar">${decisionHtml(event, decisions)}${buttonHtml({
      label: inventory ? "Открыть инвентарь" : openLabelOf(event),
      icon: "arrow-up-right",
      isSmall: true,
      marks: { "data-audit-goto-event": event.id },
    })}</footer>
  </article>`;
}

/** An event of a shape that nobody foresaw must not empty the dialog. */
function safeCardHtml(event: ShownEvent, cities: Cities, decisions: Decisions): Html {
  // Covers the whole card, from working out the rows to the buttons, so one bad event costs its
  // own card and not the others.
  try {
    return cardHtml(event, cities, decisions);
  } catch (error) {
    console.error("audit-card-render", event.id, error);
    // Built from the id and the action alone, as anything else in the event may be what threw. It
    // therefore offers neither the review nor the way to the record.
    return html`<article class="card change-card" data-record data-key="${event.id}">
      <header><span class="timeline-node">${icon("info")}</span><h3>${actionLabel(event.action)}</h3>${chipHtml("Старый журнал")}</header>
      <p class="note">Полного снимка было/стало нет, показываю сохранённые поля.</p>
    </article>`;
  }
}

/**
 * The figures on top cover all events, also those past the limit. With 150 events the overview
 * counts 150, 120 cards follow, and the closing note says 120 из 150. `saves` comes from the
 * caller, as it cannot be told from the number of events.
 */
export function cardsHtml(events: readonly ShownEvent[], saves: number, cities: Cities, decisions: Decisions): Html {
  const shown = events.slice(0, MOST_CARDS);
  return html`${overviewHtml(events, saves)}${shown.map((event) => safeCardHtml(event, cities, decisions))}${
    shown.length < events.length &&
    html`<p class="note">Показаны первые ${shown.length} из ${events.length}. Уточни фильтры в Истории.</p>`
  }`;
}
