// One change in full, beside the feed.

import type { AuditEvent } from "../../contracts/history";
import type { Html } from "../../contracts/html";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { type Cities, cityMoney, levelText } from "../../lib/domain/audit/display";
import type { ShownEvent } from "../../lib/domain/audit/merge";
import { severityOf } from "../../lib/domain/audit/rank";
import { changeRows, changeVerdict } from "../../lib/domain/audit/rows";
import { actionIcon, businessDateOf, dateText, zoneOf } from "../../lib/domain/audit/subject";
import { cleanText } from "../../lib/domain/audit/values";
import { exactCityTime, inCityTime } from "../../lib/domain/audit/when";
import { checksText } from "../../lib/domain/counts";
import { cityWallClock, parseTimestamp } from "../../lib/domain/dates";
import { asNumber, asRecord } from "../../lib/parse";
import { buttonHtml, chipHtml } from "../../lib/screen/look/controls";
import { type Fact, factsHtml } from "../../lib/screen/look/figures";
import { inspectorHtml, sectionHtml } from "../../lib/screen/look/inspector";
import { timelineHtml } from "../../lib/screen/look/timeline";
import { comparisonHtml, previewHtml, reasonHtml } from "./changes";
import { authorHtml } from "./person";
import { cityNameOf, headlineHtml, keyOf, savesText, timeHtml } from "./row";
import { openLabelOf, recordLabelOf, sourceOf } from "./wording";

const SEVERITY_TONES = { critical: "bad", review: "warn", normal: "muted" } as const;

/**
 * Gives an empty text when the timestamp can't be parsed, and `factsOf` then drops the whole row.
 */
function changedAt(event: AuditEvent, cities: Cities): HtmlValue {
  const moment = parseTimestamp(event.ts);
  if (!moment) return "";
  const zone = zoneOf(event, cities);
  const [{ date, time }, exact] = [cityWallClock(zone, moment), exactCityTime(moment, zone)];
  // The short form is enough while the working date is also the calendar date in the city. A shift
  // of 16 July that is changed at 01:30 on 17 July gets the exact form, as the time alone would
  // point to the wrong day. The title holds the exact form in both cases.
  return html`<time title="${exact}">${businessDateOf(event, cities) === date ? inCityTime(time, moment, zone) : exact}</time>`;
}

function factsOf(event: AuditEvent, cities: Cities): Fact[] {
  const facts: Fact[] = [
    ["Автор", authorHtml(event, cities)],
    ["Изменено", changedAt(event, cities)],
    ["Рабочая дата", dateText(businessDateOf(event, cities))],
    ["Город", cityNameOf(event, cities)],
    ["Источник", sourceOf(event)],
  ];
  // A fact with an empty value goes together with its label, so no bare label is left.
  return facts.filter(([, value]) => value);
}

/** The shift that the record belongs to, as it was then. */
function passportHtml(event: AuditEvent, cities: Cities): Html | false {
  const passport = asRecord(event.passport);
  // Both spellings of the field are read. With `??` a count of 0 stands and doesn't fall through
  // to the other spelling; the receipt item is then left out below.
  const count = asNumber(passport.checksCount ?? passport.checks_count);
  // The sum is kept in hundredths: 785000 becomes 7850 before it is formatted.
  const sum = cityMoney(asNumber(passport.checksMinor ?? passport.checks_minor) / 100, event, cities);
  // With one end missing the other stands alone, without a dash: "10:00", but "10:00–22:00" when
  // both are known.
  const times = [passport.startTime, passport.endTime].map((time) => cleanText(time)).filter(Boolean);
  // Here `||` is used for the name and the level, so that an empty text also gives way to the
  // second source.
  const items: [string, string][] = [
    ["user", cleanText(passport.employeeName || asRecord(passport.employee).name)],
    ["map-pin", cleanText(passport.location)],
    ["clock", times.join("–")],
    ["award", levelText(passport.levelCode || passport.level)],
    ["camera", cleanText(passport.camera)],
    ["receipt", count ? `${checksText(count)} · ${sum}` : ""],
  ];
  // With nothing known the result is false, and `detailsHtml` leaves out the section with its
  // heading.
  const known = items.filter(([, text]) => text);
  return (
    known.length > 0 &&
    html`<ul class="history-passport" aria-label="Паспорт записи">${known.map(([name, text]) => html`<li>${icon(name)}<span>${text}</span></li>`)}</ul>`
  );
}

function savesHtml({ _rawEvents }: ShownEvent, cities: Cities): Html {
  // Copied first, because `reverse` turns an array in place and the undo counts on `_rawEvents`
  // running from oldest to newest. A save without a preview gets a note instead, so that its place
  // in the timeline isn't blank.
  const saves = [..._rawEvents].reverse().map((save) => ({
    key: String(save.id),
    icon: actionIcon(save.action),
    action: timeHtml(save, cities) || "Без даты",
    body: html`${previewHtml(save, cities) || html`<p class="note">Промежуточное сохранение</p>`}${reasonHtml(save)}`,
  }));
  return timelineHtml(saves);
}

/**
 * The caller decides these; here they only switch a chip and two buttons on or off, independently
 * of each other.
 */
interface Decisions {
  mayReview: boolean;
  /** A decision is on its way to the server. */
  isWaiting: boolean;
  mayUndo: boolean;
}

export function detailsHtml(event: ShownEvent, cities: Cities, { mayReview, isWaiting, mayUndo }: Decisions): Html {
  // The rows are worked out once and serve both the verdict and the comparison, so the sentence
  // and the table under it speak of the same changes.
  const [severity, rows] = [severityOf(event), changeRows(event, cities)];
  const verdict = changeVerdict(event, rows);
  // Each of these may be empty, and its part of the panel is then left out.
  const [passport, saves, record] = [passportHtml(event, cities), savesText(event), recordLabelOf(event)];
  // The buttons carry the event's id in `data-history-*` marks and have no handlers of their own
  // here. Whoever listens must know the same mark names, so rename them in both places.
  return inspectorHtml({
    key: keyOf(event),
    eyebrow: record && typed(record),
    title: headlineHtml(event, cities),
    close: { "data-history-close": true },
    status: html`${chipHtml(severity.label, SEVERITY_TONES[severity.key], severity.icon)}
      ${event.review?.resolved && chipHtml("Проверено", "good", "shield-check")}
      ${isWaiting && chipHtml("Ждёт подтверждения сервера", "local", "clock")}<span class="note">${severity.reason}</span>`,
    actions: html`${buttonHtml({
      label: openLabelOf(event),
      icon: "arrow-up-right",
      kind: "main",
      marks: { "data-history-goto": event.id },
    })}${
      mayReview &&
      buttonHtml({ label: "Отметить проверенным", icon: "check-check", marks: { "data-history-review": event.id } })
    }${
      mayUndo &&
      buttonHtml({
        label: "Отменить изменение",
        icon: "undo-2",
        marks: { "data-history-undo": event.id, title: "Отменить только если запись больше не менялась" },
      })
    }`,
    sections: html`${factsHtml(factsOf(event, cities))}${reasonHtml(event)}
      <div class="change-sections"><p class="note">${verdict.text}</p>${comparisonHtml(rows)}</div>
      ${passport && sectionHtml("Контекст записи", passport)}
      ${saves && html`<details class="history-saves" open><summary>${saves}${icon("chevron-down", "fold-mark")}</summary>${savesHtml(event, cities)}</details>`}`,
  });
}
