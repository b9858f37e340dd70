import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { OutboxEntry } from "../../../contracts/outbox";
import { copyText } from "../../../lib/dom/clipboard";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { cityFacts } from "../../../lib/domain/city";
import { formatAmount } from "../../../lib/domain/money";
import { changeSameCount } from "../../../lib/domain/offline-catalogue";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import type { KeptDraft } from "../../../lib/net/kept-drafts";
import { isUnseen } from "../../../lib/net/waited-writes";
import { asText, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { queueHtml } from "../../../lib/screen/look/queue-card";
import { chainedTo, lineWithout } from "../outbox/bodies";
import { discardRejected, retryEntry } from "../outbox/failed-entries";
import { accessFence, offlineEpoch } from "../outbox/fence";
import { shownEntries } from "../outbox/queue";
import { cardHtml, draftCardHtml } from "./cards";
import { amountOf, detailsOf, isEntry, joined, kindOf, type QueueRow, titleOf } from "./describe";
import { isShownHere, openerOf } from "./place";
import { typedValues } from "./typed-values";
import "./panel.css";

const UNREADABLE = "Не удалось прочитать локальную очередь. Записи не удалены.";

/** For what goes along with an entry. */
const ofSameCount = (entry: OutboxEntry) => (row: OutboxEntry) => changeSameCount(entry.body, row.body);

const isRefusedTask = (entry: OutboxEntry) =>
  entry.status === "failed" && ["task-create", "task-create-files"].includes(kindOf(entry));

interface PanelSource {
  rows(): Promise<QueueRow[]>;
  removed?(entry: OutboxEntry): void;
  /** A record is about to be shown. */
  opening?(): void;
  /** The list stands where such writes are made, maybe without any screen behind it: nothing leads to their records. */
  isBesideForms?: boolean;
  /** The list stands on the screen of its records. */
  isOnScreen?: boolean;
  /** What is not in the outbox yet. */
  drafts?(): readonly KeptDraft[];
  /** Further buttons of an entry's card; whoever gives them hears their clicks. */
  actions?(entry: OutboxEntry): Html | false;
}

export interface Panel {
  element: HTMLElement;
  /** Never rejects: a queue that cannot be read is said so in the panel. */
  draw(): Promise<void>;
}

/** Puts a list of writes at the top of `place`. It is hidden while it is empty. */
export function createPanel(host: Host, place: HTMLElement, source: PanelSource): Panel {
  const element = Object.assign(document.createElement("section"), { className: "hiring-offline-queue", hidden: true });
  element.dataset.offlineActions = "";
  element.setAttribute("aria-live", "polite");
  place.prepend(element);

  const busy = new Set<string>();
  let draws = 0;
  let shown: { rows: QueueRow[]; actor: string; epoch: number } | undefined;

  function moneyOf(row: QueueRow): string {
    const code = asText(row.body.expectedCity ?? row.body.city);
    const { currency, locale } = host.state.cities.some((city) => city.code === code)
      ? cityFacts(host.state.cities, code)
      : { currency: host.city.currency(), locale: host.city.locale() };
    return amountOf(row, (amount) => formatAmount(amount, currency, locale));
  }

  function isSaidAgain(entry: OutboxEntry, rows: QueueRow[]): boolean {
    const said = typedValues(entry.body, host.state.cities);
    const later = chainedTo(entry, rows.filter(isEntry)).filter(
      (row) => row.body.offlineOperation === entry.body.offlineOperation && !ofSameCount(entry)(row),
    );
    return later.some(({ body }) => typedValues(body, host.state.cities).some((text) => said.includes(text)));
  }

  function show(rows: QueueRow[], trouble: Record<string, string> = {}): void {
    const drafts = source.drafts?.() ?? [];
    element.hidden = !rows.length && !drafts.length;
    const cards = rows.map((row) => {
      const actions = isEntry(row) && source.actions?.(row);
      const isHere = isEntry(row) && source.isOnScreen === true && isShownHere(host, row);
      const canOpen = isEntry(row) && !source.isBesideForms && !isHere && openerOf(host, row) !== undefined;
      const canEdit = isEntry(row) && !source.isBesideForms && isRefusedTask(row) && mayGiveTasks(host.state);
      const may = { canOpen, canEdit, isSaidAgain: isEntry(row) && isSaidAgain(row, rows) };
      return cardHtml(row, { amount: moneyOf(row), trouble: trouble[row.id], ...may, actions });
    });
    patch(element, queueHtml([...cards, ...drafts.map(draftCardHtml)]));
  }

  async function draw(): Promise<void> {
    const turn = ++draws;
    const [fence, epoch] = [accessFence(), offlineEpoch()];
    const rows = await source.rows().catch(() => undefined);
    if (turn !== draws || !element.isConnected || !fence.holds()) return;
    shown = rows && { rows, actor: fence.actor, epoch };
    if (rows) return show(rows);
    element.hidden = false;
    patch(element, html`<p class="queue-unreadable" role="alert">${UNREADABLE}</p>`);
  }

  /** It may be the only record of a sum, so the person sees all that goes. */
  async function confirmRemoval(entry: OutboxEntry): Promise<boolean> {
    const line = (row: QueueRow) => joined([titleOf(row), moneyOf(row), detailsOf(row)]);
    const [, ...leaving] = lineWithout(entry, await shownEntries(), ofSameCount(entry)).leaving;
    const chained = leaving.map((row) => `• ${line(row)}`);
    const lines = [
      isUnseen(entry) ? "Не отправлять и убрать с устройства?" : "Убрать отклонённое предложение?",
      line(entry),
      ...(chained.length ? ["", "Вместе с ним уберутся связанные записи:", ...chained] : []),
    ];
    return host.confirm(lines.join("\n"), { danger: true, okLabel: "Убрать" });
  }

  async function open(entry: OutboxEntry): Promise<void> {
    source.opening?.();
    await openerOf(host, entry)?.();
  }

  function edit(entry: OutboxEntry): unknown {
    source.opening?.();
    return globals.openRefusedTask(entry);
  }

  async function copy(entry: OutboxEntry): Promise<void> {
    const isCopied = await copyText(joined([titleOf(entry), moneyOf(entry), detailsOf(entry)]));
    host.toast(isCopied ? "Текст скопирован" : "Не удалось скопировать", isCopied ? undefined : "error");
  }

  async function remove(entry: OutboxEntry, actor: string, epoch: number): Promise<void> {
    if (!(await confirmRemoval(entry))) return;
    if (await discardRejected(entry, { actor, epoch, isMeant: ofSameCount(entry) })) source.removed?.(entry);
    else if (isUnseen(entry)) host.toast("Уже отправлено. Исправь запись в её разделе", "warn");
  }

  /** Under the person and the access for which the card was drawn, or not at all. */
  const onEntry = (act: (entry: OutboxEntry, actor: string, epoch: number) => unknown) => async (id: string) => {
    if (!shown || busy.has(id)) return;
    const { rows, actor, epoch } = shown;
    const entry = rows.filter(isEntry).find((row) => row.id === id);
    if (!entry || !accessFence(actor, epoch).holds()) return;
    busy.add(id);
    try {
      await act(entry, actor, epoch);
      await draw();
    } catch (error) {
      show(shown?.rows ?? rows, { [id]: errorMessage(error, "Не удалось убрать предложение") });
    } finally {
      busy.delete(id);
    }
  };

  bindActions(host, element, {
    click: {
      "queue-retry": onEntry(retryEntry),
      "queue-remove": onEntry(remove),
      "queue-open": onEntry(open),
      "queue-edit": onEntry(edit),
      "queue-copy": onEntry(copy),
      "queue-draft"(key) {
        const draft = source.drafts?.().find((kept) => kept.key === key);
        source.opening?.();
        return draft?.open();
      },
    },
  });
  return { element, draw };
}
