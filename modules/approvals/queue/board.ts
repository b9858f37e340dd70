// The board's filter, selection and cursor, which last as long as the page, and what its controls and keys do.
import { createStillList, isAtWork } from "../../../lib/dom/at-work";
import { closest } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { MEANT_MS, showNotTaken } from "../../../lib/dom/not-taken";
import { patch } from "../../../lib/dom/patch";
import { cityFacts } from "../../../lib/domain/city";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import type { Approvals } from "../context";
import { canApproveCity } from "../rights";
import { boardHtml } from "./board-view";
import { removeWithMotion } from "./card-exit";
import type { Decisions } from "./decisions";
import { type Hotkey, hotkeyOf } from "./hotkeys";
import {
  apvbMatchKind,
  byCity,
  type CityGroup,
  matching,
  NO_FILTER,
  oldestFirst,
  type QueueFilter,
  type QueueItem,
} from "./items";
import { onDecisionClick } from "./pieces";
import type { Decision, Queue } from "./store";
import { createUndo } from "./undo";

export function createBoard(approvals: Approvals, root: HTMLElement, queue: Queue, decisions: Decisions) {
  const { host, receipts, repaint } = approvals;
  const undo = createUndo(host, decisions.returnToQueue);
  const picked = new Set<string>();
  let filter = NO_FILTER;
  /** The outlined card. The keys decide about it once it has the focus, too. */
  let activeId: string | undefined;
  /** After a decision the next card stands at its place. */
  let cursor = 0;
  /** When it did so last: a key that comes at once was meant for the former. */
  let steppedAt = -MEANT_MS;
  let isShown = false;
  /** The cities as they were drawn. The one with the oldest expense comes first, but none moves under the person's hand. */
  let cityOrder: string[] = [];
  const still = createStillList<QueueItem>(root, ({ id }) => id, repaint);

  /** In the board's order. What has come since is not among them, until the cards may move. */
  function drawn(): QueueItem[] {
    const groups = byCity(oldestFirst(queue.all()));
    const order = [...cityOrder, ...groups.map(({ city }) => city)];
    groups.sort((first, second) => order.indexOf(first.city) - order.indexOf(second.city));
    const cards = groups.flatMap(({ items }) => items);
    return still.hold(cards, JSON.stringify(filter)).map(({ row }) => row);
  }

  const groups = (): CityGroup[] => byCity(matching(drawn(), filter));
  const waiting = () => drawn().filter(({ id }) => !queue.progressOf(id));

  const isLeaving = (id: string) => (queue.progressOf(id) ?? "sending") !== "sending";
  const cardIds = () => groups().flatMap(({ items }) => items.map(({ id }) => id).filter((id) => !isLeaving(id)));
  const cardOf = (id = "") => root.querySelector<HTMLElement>(`[data-id="${CSS.escape(id)}"]`) ?? undefined;
  const focusedId = () => root.querySelector<HTMLElement>("[data-id]:focus-within")?.dataset.id;
  const selected = () => oldestFirst(queue.waiting()).filter(({ id }) => picked.has(id));

  function paint(): void {
    isShown = true;
    cityOrder = groups().map(({ city }) => city);
    const ids = cardIds();
    const hadFocus = activeId !== undefined && activeId === focusedId();
    if (activeId && !ids.includes(activeId)) {
      steppedAt = performance.now();
      activeId = undefined;
    }
    cursor = activeId ? ids.indexOf(activeId) : Math.max(0, Math.min(cursor, ids.length - 1));
    activeId = ids[cursor];
    for (const id of picked) if (!queue.all().some((item) => item.id === id)) picked.delete(id);
    const board = boardHtml({
      waiting: waiting(),
      groups: groups(),
      isQueueEmpty: !queue.all().length,
      filter,
      cityTitle: cityFacts(host.state.cities, filter.city).title,
      selected: selected(),
      activeId: globals.canApprove() ? activeId : undefined,
      mayDecide: globals.canApprove(),
      mayDecideCity: (city) => canApproveCity(host, city),
      isBusy: decisions.isBusy,
      progressOf: queue.progressOf,
      decisionOf: (id) => queue.decided.get(id),
      receipts,
    });
    patch(root, queue.read.data ? board : html``);
    if (hadFocus && focusedId() !== activeId) comeTo(cardOf(activeId));
  }

  /** Whoever decides by key goes on with the next card, and has to see it. Under a pointer nothing moves. */
  function comeTo(card: HTMLElement | undefined): void {
    card?.focus({ preventScroll: true });
    if (card?.matches(":focus-visible")) card.scrollIntoView({ block: "nearest" });
  }

  /** Never right after a decision on a card: the next press of A would meet a card that the person has not seen. */
  function dropEmptyFilter(): void {
    const kind = queue.all().some((item) => apvbMatchKind(item, filter.kind)) ? filter.kind : "";
    filter = { kind, city: queue.all().some(({ city }) => city === filter.city) ? filter.city : "" };
  }

  function narrow(change: Partial<QueueFilter>): void {
    filter = { ...filter, ...change };
    [cursor, activeId] = [0, undefined];
    cityOrder = [];
    repaint();
    root.querySelector("[data-apvb-fcity][aria-pressed=true]")?.scrollIntoView({ block: "nearest", inline: "center" });
  }

  function togglePick(id: string): void {
    if (!picked.delete(id)) picked.add(id);
    repaint();
  }

  function moveCursor(step: number): void {
    const ids = cardIds();
    steppedAt = -MEANT_MS;
    // The first press only comes into the queue.
    const place = focusedId() ? cursor + step : cursor;
    activeId = ids[Math.max(0, Math.min(place, ids.length - 1))];
    const card = cardOf(activeId);
    card?.focus({ preventScroll: true });
    repaint();
    card?.scrollIntoView({ block: "nearest", behavior: gamifReduceMotion() ? "auto" : "smooth" });
  }

  async function apvbActOnCard(id: string, decision: Decision): Promise<void> {
    const deciding = decisions.decideApproval(id, decision, () => {
      if (isAtWork(root)) return queue.remove(id);
      queue.mark(id, decision);
      return removeWithMotion(cardOf(id), () => queue.remove(id));
    });
    await undo.offer(
      deciding.then((item) => (isShown ? item : undefined)),
      decision,
    );
  }

  async function apvbActOnSelected(decision: Decision): Promise<void> {
    await decisions.decideSelected(selected(), decision);
    dropEmptyFilter();
    repaint();
  }

  const onActiveCard: Record<Exclude<Hotkey, "reset" | "undo">, (id: string) => unknown> = {
    next: () => moveCursor(1),
    previous: () => moveCursor(-1),
    approve: (id) => apvbActOnCard(id, "approved"),
    reject: (id) => apvbActOnCard(id, "rejected"),
    pick: togglePick,
  };

  function handleHotkeys(event: KeyboardEvent): void {
    const hotkey = isShown && globals.canApprove() && hotkeyOf(event);
    if (!hotkey) return;
    if (hotkey === "reset") narrow(NO_FILTER);
    if (hotkey === "undo") return void undo.last();
    const id = activeId;
    if (hotkey === "reset" || !id) return;
    const isStep = hotkey === "next" || hotkey === "previous";
    if (!isStep && focusedId() !== id) return;
    event.preventDefault();
    // A button in the card loses the focus once the decision is on its way.
    if (!isStep) cardOf(id)?.focus({ preventScroll: true });
    if (isStep || event.timeStamp - steppedAt > MEANT_MS) onActiveCard[hotkey](id);
    else showNotTaken(cardOf(id));
  }

  function rest(): void {
    isShown = false;
    undo.clear();
  }

  function pointAt(id: string): void {
    if (cardIds().includes(id)) activeId = id;
    repaint();
  }

  function followFocus(event: FocusEvent): void {
    const { id } = closest(event, "[data-id]")?.dataset ?? {};
    if (id && id !== activeId) pointAt(id);
  }

  // On the window, so that whatever else wants the key has had it first.
  addEventListener("keydown", handleHotkeys, { signal: host.signal });
  root.addEventListener("focusin", followFocus, { signal: host.signal });
  bindActions(host, root, {
    click: {
      id: pointAt,
      "approval-action": onDecisionClick(apvbActOnCard),
      "apvb-pick": togglePick,
      "apvb-unpick": togglePick,
      "apvb-sel-approve": () => apvbActOnSelected("approved"),
      "apvb-sel-reject": () => apvbActOnSelected("rejected"),
      "apvb-sel-clear"() {
        picked.clear();
        repaint();
      },
      "apvb-city": (city) => decisions.approveCityApprovals(city, waiting()),
      "apvb-reset": () => narrow(NO_FILTER),
      "apvb-fkind": (kind) => narrow({ kind }),
      "apvb-fcity": (city) => narrow({ city }),
    },
    change: {
      "apvb-mobile-kind": (_, { value }) => narrow({ kind: value }),
      "apvb-mobile-city": (_, { value }) => narrow({ city: value }),
    },
  });

  return {
    paint,
    waiting,
    dropEmptyFilter,
    /** A new visit, or a refresh that the person asked for. */
    startAfresh(): void {
      still.letGo();
      dropEmptyFilter();
      cityOrder = [];
    },
    /** Brings the expense's card on screen, under the cursor. */
    show(id: string): void {
      still.letGo();
      if (!cardIds().includes(id)) filter = NO_FILTER;
      pointAt(id);
    },
    /** The cards stay: to draw them anew at every visit costs more than to show them. */
    rest,
    /** The list is shown in its place. */
    hide(): void {
      rest();
      patch(root, html``);
    },
  };
}
