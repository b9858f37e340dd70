/*
 * Draws the month's salary transfers as markup and keeps no state of its own: what appears follows
 * from the regional record and the view handed in. The page runs from the region down to the
 * single payout: a strip of sums for each currency, then a board for each city, which picks its
 * rows out of one list shared by the whole region. A payout's notes, toggle and buttons depend on
 * the reader's rights, and its buttons on whether the figures are stale as well. No handler is
 * bound here; the buttons carry data marks that name the action and the payout's place.
 */
import type { Html } from "../../../contracts/html";
import type { RegionalCity, RegionalRecord, RegionalSalaryTransfer } from "../../../contracts/regional";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { cityDot } from "../../../lib/domain/city";
import { dottedDate } from "../../../lib/domain/dates";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { monthRestHtml } from "../../../lib/screen/payments/month-rest";
import { money, payrollCityCaption, percent } from "../format";
import { kindOf } from "../payments/lookups";
import { needsReceipt, type PaymentRights, paidBeforeHtml, paidToggleHtml, payoutPlace } from "../payments/marks";

interface TransfersView {
  /** "YYYY-MM" */
  month: string;
  /** The figures are older than the last try to read them. */
  isStale: boolean;
  rights: PaymentRights;
}

/** A strip for each currency, for they have no common sum. */
function payrollStrips(regional: RegionalRecord): Html[] {
  // A record without buckets gives an empty list, so the page goes on to the cities with no strip
  // at all.
  return (regional.currencyBuckets ?? []).map((bucket) => {
    // The three main sums are wrapped as live figures, while the director's share below stays
    // plain text, for it ends up inside a note.
    const amount = (value: number) => html`<span data-live>${money(value, bucket.currencyCode)}</span>`;
    const director = money(bucket.regionalDirectorSalary ?? 0, bucket.currencyCode);
    const tiles: Tile[] = [
      {
        caption: "Начислено",
        icon: "hand-coins",
        tone: "violet",
        figure: amount(bucket.salary),
        note: dotted([payrollCityCaption(regional, bucket), `включая Рег дир ${director}`]),
        noteFolds: true,
      },
      {
        caption: "Отмечено в CRM",
        icon: "circle-check-big",
        tone: "good",
        figure: amount(bucket.paid),
        note: "Суммы сохранённых отметок",
        noteFolds: true,
      },
      {
        caption: "Остаток по отметкам",
        icon: "clock-3",
        tone: "warn",
        figure: amount(bucket.balance),
        note: bucket.paidTotalsKnown ? "Расчётный, не подтверждение задолженности" : "Отметки требуют проверки",
        noteFolds: bucket.paidTotalsKnown,
      },
    ];
    return html`<div data-key="${bucket.currencyCode}">${stripHtml(tiles)}</div>`;
  });
}

/**
 * Tells from which percentage the city's share comes. Just an explicit false counts as assigned
 * elsewhere; an absent flag reads as assigned. The city's own salaryPct goes before the fallback
 * by ??, so a stored 0 holds: salaryPct 0 with adminPct 10 is shown as 0, not 10.
 */
function sourceText({ regionalAssigned, salaryMode, opening, salaryPct, adminPct, regionalPct }: RegionalCity): string {
  if (regionalAssigned === false) return "Региональная доля закреплена за другим получателем";
  return salaryMode === "opening_admin" || opening
    ? `Источник: открытие · ${percent(salaryPct ?? adminPct)} от чистой`
    : `Источник: региональный процент · ${percent(salaryPct ?? regionalPct)} от чистой`;
}

/**
 * Chooses the row's buttons by the first case that fits: stale figures, then no receipt, then
 * receipts to open. The result is false when there is no receipt and the reader may not mark the
 * salary; receiptNote fills that gap with words.
 */
function actionsHtml(payout: RegionalSalaryTransfer, { isStale, rights }: TransfersView): Html | false {
  const place = payoutPlace(payout);
  // The action's name becomes a key of the marks, next to the payout's place, so a handler learns
  // both what to do and for which payout. The bare form takes the same options and differs in the
  // helper that draws it.
  const button = (label: string, iconName: string, mark: string, isBare = false) =>
    (isBare ? iconButtonHtml : buttonHtml)({ label, icon: iconName, isSmall: true, marks: { [mark]: true, ...place } });
  const removal = { "data-reg-salary-receipt-delete": true, "data-requires-write": true, ...place };
  const remove = { label: "Удалить чек", icon: "trash-2", isSmall: true, marks: removal };
  // This comes before the rights are looked at: on stale figures even somebody with every right
  // gets the refresh alone, and can't attach or delete a receipt from an outdated row.
  if (isStale) return button("Обновить данные", "refresh-cw", "data-reg-proof-refresh");
  if (!payout.receipt)
    return rights.marksSalary && button("Прикрепить чек", "paperclip", "data-reg-salary-receipt-attach");
  // Opening the receipts asks for no right here, while deleting and adding each depend on their
  // own. A missing right yields false in the template instead of a button.
  return html`${button(`Чеки · ${payout.receipt.count}`, "file", "data-reg-salary-receipt-open")}
    <span class="region-receipts folds">${rights.deletesSalaryReceipts && iconButtonHtml(remove)}
    ${rights.marksSalary && button("Добавить чеки", "paperclip", "data-reg-salary-receipt-attach", true)}</span>`;
}

/** Whether there is a receipt is said by the row's buttons. Who has none learns here who attaches it. */
function receiptNote({ receipt }: RegionalSalaryTransfer, { marksSalary }: PaymentRights): string[] {
  // An array, and not a string or nothing, so that payoutHtml can spread it among the notes
  // without leaving an empty entry.
  return receipt || marksSalary ? [] : ["Прикрепляет назначенный получатель или уполномоченный руководитель"];
}

/** Money of before the city changed hands must not go to whoever has it now. */
function recipientOf({ recipient }: RegionalSalaryTransfer): Html[] {
  // An absent field and an empty one differ: undefined gives no line, while null or an empty text
  // says that nobody is assigned.
  if (recipient === undefined) return [];
  return [html`<b>${recipient ? html`<span>Получатель:</span> ${typed(recipient)}` : "Получатель не назначен"}</b>`];
}

function payoutHtml(payout: RegionalSalaryTransfer, view: TransfersView): Html {
  const { city, date, amount, currencyCode, paid, receipt, invalidated, periodLabel } = payout;
  const kind = kindOf(payout);
  const isDirector = kind === "director";
  // Each condition spreads either its entries or an empty array, so the notes keep this order and
  // have no holes between the dots. When none applies, the length check below passes false as the
  // note.
  const notes = [
    ...(isDirector ? ["Чек выплаты РегДиру", `Дата выплаты: ${dottedDate(date)}`] : []),
    ...recipientOf(payout),
    ...(needsReceipt(payout) ? ["Нужен скрин перевода"] : []),
    ...receiptNote(payout, view.rights),
    ...(invalidated
      ? [
          html`<span class="tone-warn"><span>Начисление изменилось — нужна сверка</span>${paidBeforeHtml(payout)}</span>`,
        ]
      : []),
  ];
  // The kind keeps the regional's and the director's payouts of one city and day apart. The same
  // text serves as the row's key and its mark, so two payouts alike in all three parts would share
  // both.
  const key = `${city}:${date}:${kind}`;
  const what = isDirector ? "Чек выплаты РегДиру" : "Чек выплаты регионалу";
  return boardRowHtml({
    key,
    lead: icon("paperclip", receipt ? "tone-good" : "muted"),
    title: isDirector
      ? `Период ${periodLabel || "не указан"} · ${monthLabelRu(date.slice(0, 7))}`
      : `За ${dottedDate(date)}`,
    name: [what, dottedDate(date)],
    note: notes.length > 0 && dotted(notes),
    cells: [
      html`<span class="region-paid"><b class="amount" data-live>${money(amount, currencyCode)}</b>${!paid && html`<small class="note folds">Выплата не отмечена</small>`}</span>`,
      paidToggleHtml(payout, view.rights, { hasLabel: true }),
      html`<span class="region-receipts">${actionsHtml(payout, view)}</span>`,
    ],
    marks: { "data-reg-salary-row": key },
  });
}

/**
 * One city's board: its head goes into the board's filters slot, its payouts into the rows.
 */
function cityHtml(city: RegionalCity, payouts: readonly RegionalSalaryTransfer[], view: TransfersView): Html {
  const { code, title, currencyCode, salary, regionalDirectorAssigned, regionalDirectorPct, regionalDirectorSalary } =
    city;
  // The list covers the region, so each city filters it anew and keeps its order. A payout whose
  // city is not among the record's cities gets no row anywhere.
  const own = payouts.filter((payout) => payout.city === code);
  // The source note may fold away, except when the share is assigned to somebody else: then it
  // loses the folds class, since it explains why the city looks different.
  const head = html`<div class="region-city-head" data-reg-salary-city="${code}">
    <h3>${cityDot(code)}${typed(title)}</h3>
    <p class="${classes("note", city.regionalAssigned !== false && "folds")}">${sourceText(city)}</p>
    ${
      regionalDirectorAssigned &&
      html`<p class="note">Регдир: ${percent(regionalDirectorPct)} от чистой · начислено к ЗП ${money(regionalDirectorSalary, currencyCode)}</p>`
    }
    <strong class="figure amount" data-live>${money(salary, currencyCode)}</strong>
  </div>`;
  return html`<div data-key="${code}">${boardHtml({
    label: title,
    columns: "9rem 11rem 12rem",
    filters: head,
    rows: own.length
      ? own.map((payout) => payoutHtml(payout, view))
      : html`<p class="note region-none">Начислений пока нет.</p>`,
  })}</div>`;
}

/**
 * Missing transfers count as an empty list, so each city still gets its board, with the line that
 * nothing has been accrued yet.
 */
export function transfersHtml(regional: RegionalRecord, view: TransfersView): Html {
  return html`<header class="region-head folds">
      <span class="note">Переводы региональной ЗП</span><h2 class="title">${monthLabelRu(view.month)}</h2>
      <p class="note">Отметки о получении необязательны. Неотмеченная выплата не означает долг.</p>
    </header>
    ${monthRestHtml(regional.earlierRest, (sum) => `выплаты регионалу не отмечены на ${sum}`)}
    ${payrollStrips(regional)}
    ${regional.cities.map((city) => cityHtml(city, regional.salaryTransfers ?? [], view))}`;
}
