// New duels, rematches, and what is done to a running one.
import type { DuelSideKind } from "../../../contracts/arena";
import { bindActions } from "../../../lib/screen/actions";
import { confirmArenaTerms } from "../../../lib/screen/arena-review";
import type { Order, Sender } from "../../../lib/screen/arena-sender";
import type { Editor } from "../composer/editor";
import type { Arena } from "../context";
import { arenaNetworkDuels } from "../network";
import { CITY_DUELS, DUELS } from "../reads/addresses";
import { duelAuditRows } from "../views/history";
import { cityProposal, type Proposal, photoProposal, placeOf, rematchProposal } from "./proposals";
import { askAbout, askToCancelFinal } from "./questions";
import { reviewOf } from "./review";
import { actionStanding, creationStanding, type Sources, sourcesOf } from "./sources";

const operation = "arena.command";

/** Each takes its baseline before its first dialog: a command refers to what the person saw, not to a later read. */
export function bindDuelCommands({ host, page, model }: Arena, editor: Editor, sender: Sender): void {
  // The offline part is worked out before the dialog opens, so a read that arrives during the
  // review cannot move the baseline. A declined review gives no order.
  async function reviewed({ path, body, creation, terms }: Proposal, sources: Sources): Promise<Order | undefined> {
    const offline = { operation, ...creationStanding(sources, creation) };
    return (await confirmArenaTerms(host, reviewOf(terms))) ? { path, body, offline } : undefined;
  }

  async function create(kind: DuelSideKind): Promise<Order | undefined> {
    const shown = sourcesOf(model());
    // The days frozen by the editor are spread last, so for a key found in both they replace the
    // model's. The duel is then proposed for the days the form was filled in on, even if the model
    // has moved on.
    const sources = { ...shown, days: new Map([...shown.days, ...editor.frozenDays()]) };
    const propose = kind === "city" ? cityProposal : photoProposal;
    const order = await reviewed(propose(editor.composition(), placeOf(model(), sources)), sources);
    // The order's key is handed back to the editor together with the kind, which ties the sent
    // request to the form it came from.
    return order && { ...order, onKey: (key) => editor.noteSent(kind, key) };
  }

  async function rematch(id: string): Promise<Order | undefined> {
    const final = duelAuditRows(model()).find((entry) => entry.id === id);
    // The proposal is built from the original's days and kind, so a row without them cannot be
    // repeated.
    if (!final?._offlineCurrent) throw new Error("Сначала загрузите оригинал матча для повтора");
    const sources = sourcesOf(model());
    return reviewed(rematchProposal(final, placeOf(model(), sources)), sources);
  }

  /** From the history, where the duels of earlier days are. */
  async function cancelFinal(id: string): Promise<Order | undefined> {
    const final = duelAuditRows(model()).find((entry) => entry.id === id);
    // The empty fallback lets a missing row be destructured, and the next line then rejects it
    // together with a row that lacks its baseline or lease.
    const { _offlineCurrent: current, _offlineOperations: lease } = final ?? {};
    if (!final || !current || !lease) throw new Error("Сначала загрузите исходный матч. Предложение сохранено");
    const body = await askToCancelFinal(host);
    const path = `${final.kind === "city" ? CITY_DUELS : DUELS}/${encodeURIComponent(id)}/action`;
    const offline = { operation, city: lease.city, current, entityKey: `arena:${current.kind}:${id}` };
    return body && { path, body, offline };
  }

  async function act(kind: DuelSideKind, action: string, id = "", winner = ""): Promise<Order | undefined> {
    // A duel that is no longer among the shown ones of its kind gives no order and opens no
    // dialog.
    const duel = arenaNetworkDuels(model())[kind].find((each) => each.id === id);
    if (!duel) return undefined;
    // Taken before the question, as the person still sees this state. If the duel changes while
    // the dialog is open, the server can notice and refuse.
    const offline = { operation, ...actionStanding(sourcesOf(model()), duel) };
    const body = await askAbout(host, duel, action, winner);
    return body && { path: `${kind === "city" ? CITY_DUELS : DUELS}/${encodeURIComponent(id)}/action`, body, offline };
  }

  // A handler's first argument is the value of the button's attribute: the duel's id for a rematch
  // or a cancelled final, the action's name for the others, which carry the ids in their dataset.
  bindActions(host, page, {
    click: {
      "duel-create": (_, button) => sender.run(button, () => create("photo")),
      "city-duel-create": (_, button) => sender.run(button, () => create("city")),
      "duel-rematch": (id, button) => sender.run(button, () => rematch(id)),
      "duel-cancel-final": (id, button) => sender.run(button, () => cancelFinal(id)),
      "duel-action": (action, button) =>
        sender.run(button, () => act("photo", action, button.dataset.duelId, button.dataset.winnerId)),
      "city-duel-action": (action, button) =>
        sender.run(button, () => act("city", action, button.dataset.cityDuelId, button.dataset.cityDuelWinner)),
    },
  });
}
