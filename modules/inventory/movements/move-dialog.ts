// «Переместить»: pieces of a row, or one camera body, go to another city.
import type { MoveBody, MoveDestinationsReply, MoveReply } from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { withQuery } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { chipHtml } from "../../../lib/screen/look/controls";
import { report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import type { Inventory, StockRow } from "../context";
import { stockPath } from "../frame/reads";
import { bodiesText } from "../stock/cards";
import { statusOf } from "../stock/marks";
import { isSingleCamera, serialTitle } from "../stock/projection";

/** Rows as they were when the dialog was opened: a repeat after a lost reply must be the same command. */
interface Subject {
  /**
   * The city at the time of opening; the command and its read path use this one, even if the
   * screen has since moved to another.
   */
  city: string;
  /**
   * At least one row by type, so rows[0] needs no check.
   */
  rows: readonly [StockRow, ...StockRow[]];
}

/**
 * What the form yields: the row itself stands in for its id and expected state, which are taken
 * from it on sending.
 */
interface Chosen extends Omit<MoveBody, "itemId" | "expectedCurrent"> {
  row: StockRow;
}

const BADGES: Readonly<Record<string, string>> = {
  working: "рабочая",
  repair: "в ремонте",
  broken: "сломана",
  reserve: "резерв",
  lost: "потеряна",
};

const TIME_LIMIT_MS = 15_000;
const ONE_BODY = "Переедет один выбранный серийник. Остальные корпуса останутся в текущем городе.";
const PIECES = "Техника сразу уйдёт в выбранный город. Если там уже есть такая же позиция — дольётся к ней.";

/**
 * The first body is checked from the start, so a group has a choice before anyone touches it.
 */
function unitHtml(row: StockRow, place: number) {
  const { label } = statusOf(row.status);
  return html`<label class="choice" data-key="${row.id}">
    <input class="check" type="radio" name="unit" value="${row.id}" ${place === 0 && "checked"}>
    <span><b>${serialTitle(row)}</b><small class="note"><span>${label}</span>${row.repair_note && html` · ${typed(row.repair_note)}`}</small></span>
  </label>`;
}

export function createMoveDialog(inventory: Inventory) {
  const { host } = inventory;
  const elements = findElements({
    invMoveDialog: "dialog",
    invMoveItem: "element",
    invMoveNotice: "element",
    invMoveCity: "select",
    invMoveAmount: "element",
    invMoveQty: "input",
    invMoveHint: "element",
    invMoveConfirm: "button",
  });
  const { invMoveCity, invMoveQty } = elements;

  const cities = createRead(host, {
    url: () => withQuery("/api/inventory/move-destinations", { city: host.city.code() }),
    // A reply for another city counts as a failed load, so its list is not offered here. Entries
    // without a code or title are dropped, and so is the current city, since a move there would go
    // nowhere.
    parse({ city, cities: listed }: Reply): MoveDestinationsReply["cities"] {
      if (city !== host.city.code() || !Array.isArray(listed))
        throw new Error("Список городов изменился. Повторите загрузку");
      const named = asRecords(listed).map(({ code, title }) => ({ code: asText(code), title: asText(title) }));
      return named.filter(({ code, title }) => code && title && code !== city);
    },
    paint: paintCities,
    onStatus: paintCities,
    notice: () => elements.invMoveNotice,
    skeletonLines: 0,
    limitMs: TIME_LIMIT_MS,
    timeoutText: "Загрузка заняла слишком много времени. Повторите попытку.",
    failure: "Не удалось загрузить города",
  });

  // Runs for new data, for a change of status and on opening, so it must cope with no data yet, a
  // failure, an empty list and a full one.
  function paintCities(): void {
    const { data, status } = cities;
    const awaited = status.failure ? "Города не загружены" : "Загрузка городов…";
    const empty = data?.length === 0 ? "Нет доступных городов для перемещения." : "Выберите город назначения";
    const options = data?.map(({ code, title }) => html`<option value="${code}" data-i18n-skip>${title}</option>`);
    patch(invMoveCity, html`<option value="">${data ? empty : awaited}</option>${options}`);
    invMoveCity.disabled = !data?.length;
    // Repainting the options can change what is selected, so the button is set anew.
    syncConfirm();
  }

  function syncConfirm(): void {
    // The first option has no value, which keeps the button off until a real city is chosen.
    elements.invMoveConfirm.disabled = !invMoveCity.value;
  }

  /** To a whole number that the row can give. */
  function setQuantity(wanted: number): void {
    // A missing or zero maximum still leaves room for 1.
    const most = Math.max(1, Number(invMoveQty.max));
    // With a maximum of 5, 2.9 becomes 2, 7 becomes 5, and -3 or text that is no number becomes 1.
    invMoveQty.value = String(Math.min(Math.max(Math.trunc(wanted) || 1, 1), most));
  }

  function paintItem({ rows }: Subject): void {
    const [row] = rows;
    const isGroup = rows.length > 1;
    // A group also moves one piece at a time: the body whose serial is picked.
    const isOne = isGroup || isSingleCamera(row);
    const here = html`<span>Сейчас в</span> «${typed(host.city.title())}»:`;
    const { tone } = statusOf(row.status);
    const badge = isGroup ? chipHtml("выбери серийник") : chipHtml(BADGES[row.status] ?? row.status, tone);
    const count = isGroup ? bodiesText(rows.length) : html`${row.qty} <span>шт</span>`;
    const body = !isGroup && isOne && html`<p class="note"><span>Серийник:</span> ${serialTitle(row)}</p>`;
    patch(
      elements.invMoveItem,
      html`<div class="inv-card-foot"><b>${typed(row.name || "Фотоаппарат")}</b>${badge}</div>
        <p class="note">${here} ${count}</p>${body}${isGroup && html`<div class="stack" role="radiogroup" aria-label="Серийник">${rows.map(unitHtml)}</div>`}`,
    );
    elements.invMoveAmount.hidden = isOne;
    // The maximum has to be set before setQuantity, which reads it. An amount of 7 kept from
    // before then shrinks to 5 on a row of 5.
    invMoveQty.max = String(isOne ? 1 : row.qty);
    setQuantity(Number(invMoveQty.value));
    paintText(elements.invMoveHint, isOne ? ONE_BODY : PIECES);
  }

  const dialog = createFormDialog<Subject, Chosen>(host, elements.invMoveDialog, {
    guard: false,
    fill: paintItem,
    read(fields, { rows }) {
      const toCity = fields.text("toCity", "Выбери город назначения из загруженного списка");
      // The radio buttons exist only for a group; a single row is found through the fallback to
      // rows[0].
      const chosen = rows.length > 1 ? fields.text("unit") : "";
      const qty = Number(fields.text("qty", "Укажи количество"));
      return { toCity, qty, row: rows.find(({ id }) => id === chosen) ?? rows[0] };
    },
    // Row and city come from the subject, not from the current list, so pressing again after a
    // lost reply sends the same expected state as before.
    send({ row, toCity, qty }, { city }) {
      return inventory.send({
        operation: "inventory.move",
        path: "/api/inventory/move",
        city,
        entityKey: row.id,
        title: row.name,
        current: row._offlineCurrent,
        readPath: stockPath(city),
        body: { itemId: row.id, toCity, qty },
      });
    },
    success: false,
    done(outcome, { values: { toCity, qty } }) {
      const title = cities.data?.find(({ code }) => code === toCity)?.title ?? toCity;
      // A queued move has no count from the server yet, so the amount asked for is shown.
      const moved = outcome.kind === "queued" ? qty : (outcome.reply as unknown as MoveReply).moved;
      const waits = "Перемещение сохранено на устройстве · ожидает отправки";
      report(host, outcome, `Перемещено ${moved} шт → ${title}`, waits);
      return inventory.reload();
    },
    /** Only a refusal settles that nothing has moved; then the next try stands on the newest rows. */
    async failed({ kind }, { isLate }) {
      const { subject } = dialog;
      // After a missing answer the old rows must stay: with newer ones the repeat would be a
      // different command, and the pieces could go twice. Nothing is replaced either when the
      // reload fails or the outcome comes late.
      if (kind === "unanswered" || !subject || !(await inventory.reload()) || isLate) return;
      // A row that is no longer in the list keeps its old copy, so the dialog still has something
      // to show.
      const [first, ...others] = subject.rows.map((row) => inventory.find(row.id) ?? row);
      if (!first) return;
      const next: Subject = { ...subject, rows: [first, ...others] };
      dialog.adopt(next);
      // Shows the newest quantity and fits the amount to it: if the row went from 5 to 3 and 4 was
      // asked for, the field falls to 3.
      paintItem(next);
    },
  });

  // Steps, the button for everything and typed amounts all pass through setQuantity, so a step
  // beyond either end stays at the limit.
  bindActions(host, elements.invMoveDialog, {
    click: {
      "inv-move-step": (step) => setQuantity(Number(invMoveQty.value) + Number(step)),
      "inv-move-all": () => setQuantity(Number(invMoveQty.max)),
    },
    change: {
      "inv-move-qty": () => setQuantity(Number(invMoveQty.value)),
      "inv-move-city": syncConfirm,
    },
  });

  return {
    close: dialog.close,
    /** One row, or the bodies of a serial group. */
    open([first, ...others]: readonly StockRow[]): void {
      if (!first) return;
      if (first.qty <= 0) {
        host.toast("Нечего перемещать — в этой позиции 0 шт", "info");
        return;
      }
      // If the dialog did not open, the cities are neither painted nor loaded.
      if (!dialog.open({ city: host.city.code(), rows: [first, ...others] })) return;
      // Painted before the load so that the list shows cities read earlier, or the waiting text,
      // instead of staying blank until the reply.
      paintCities();
      void cities.load();
    },
  };
}
