// What the centre knows of a record, shown on the record's own screen where the record itself cannot be.
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch } from "../../lib/dom/patch";
import { cityTitleByCode } from "../../lib/domain/city";
import { formatBusinessDate } from "../../lib/domain/dates";
import { bindActions } from "../../lib/screen/actions";
import { buttonHtml, iconButtonHtml } from "../../lib/screen/look/controls";
import { type Fact, factsHtml } from "../../lib/screen/look/figures";
import { changeHtml, shortIdHtml } from "./card";
import { issueRows } from "./changes";
import type { Issue } from "./issue";

/**
 * Applied after the issue's rows are worked out, so the panel shows the first eight and says
 * nothing of the others.
 */
const MOST_ROWS = 8;
/**
 * The panel can outlast a change of screen by about this long, since it is looked at and not told.
 */
const LOOK_EVERY_MS = 250;
const ID = "integrityTargetSnapshot";

function snapshotHtml(issue: Issue, isDeleted: boolean, { state: { cities } }: Host): Html {
  const { city, businessDate, target, passport, title, reason } = issue;
  const ids = [
    ["Выход", target.shiftId],
    ["Чек", target.checkId],
    ["Расход", target.expenseId],
    ["Допродажа", target.saleId],
  ] as const;
  // Missing parts come out falsy and are dropped before `dotted` joins the others, so no separator
  // stands beside an empty place.
  const facts = [
    city && typed(cityTitleByCode(cities, city)),
    businessDate && `Рабочая дата ${formatBusinessDate(businessDate)}`,
    ...ids.map(([label, id]) => id && shortIdHtml(label, id)),
  ].filter(Boolean);
  // A fact keeps its row even with no value, and the filter below takes it out. The time is joined
  // from what there is: 10:00 and 18:00 give «10:00–18:00», a start alone gives «10:00», neither
  // gives an empty string.
  const record: Fact[] = [
    ["Сотрудник", passport.employeeName && typed(passport.employeeName)],
    ["Точка", passport.location && typed(passport.location)],
    ["Время", [passport.startTime, passport.endTime].filter(Boolean).join("–")],
    ["Уровень", passport.levelCode],
    ["Камера", passport.camera && typed(passport.camera)],
  ];
  const known = record.filter(([, value]) => value);
  return html`<header>
      ${icon(isDeleted ? "archive" : "search")}
      <div><p class="note">${isDeleted ? "Исходная запись уже удалена" : "Контекст расхождения"}</p><h2 class="title">${title}</h2></div>
      ${iconButtonHtml({ label: "Скрыть контекст", icon: "x", kind: "quiet", marks: { "data-snapshot-close": true } })}
    </header>
    ${facts.length > 0 && html`<p class="note">${dotted(facts)}</p>`}
    <div class="integrity-known">${known.length > 0 && factsHtml(known)}<div><p>${reason ? html`<span class="muted">Причина:</span> ${typed(reason)}` : "Причина не указана"}</p>${issueRows(
      issue,
      cities,
    )
      .slice(0, MOST_ROWS)
      .map(changeHtml)}</div></div>
    <div class="toolbar">${buttonHtml({ label: "Вернуться в Центр", icon: "arrow-left", isSmall: true, marks: { "data-snapshot-back": true } })}</div>`;
}

/** At the top of the open screen, one at a time. */
export function showSnapshot(host: Host, issue: Issue, isDeleted: boolean): void {
  // The screen holds one panel at most. The old panel's timer is not stopped here: its next look
  // finds the panel disconnected and clears itself.
  document.getElementById(ID)?.remove();
  const panel = Object.assign(document.createElement("section"), { id: ID, className: "panel integrity-snapshot" });
  panel.role = "status";
  patch(panel, snapshotHtml(issue, isDeleted, host));
  // With no visible page the panel stays detached, and the first look of the timer ends it.
  document.querySelector("[data-route-page]:not([hidden])")?.prepend(panel);
  bindActions(host, panel, {
    click: { "snapshot-close": () => panel.remove(), "snapshot-back": () => host.navigate("integrity") },
  });
  panel.scrollIntoView({ block: "nearest" });
  // It speaks of this city, day and screen, and is not to stand over another.
  const isHere = host.capture();
  // Both ways out meet here. The close button only removes the panel, and the next look then stops
  // the timer; when `isHere` turns false first, the same look removes the panel too.
  const watch = setInterval(() => {
    if (panel.isConnected && isHere()) return;
    clearInterval(watch);
    panel.remove();
  }, LOOK_EVERY_MS);
}
