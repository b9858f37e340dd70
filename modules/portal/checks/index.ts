// The checks tab and the check dialog, which every tab can open.
import type { Host } from "../../../contracts/host";
import type { OutboxChange, WriteEnding } from "../../../contracts/outbox";
import type { PortalTab } from "../../../contracts/portal";
import type { Reply } from "../../../contracts/reply";
import { paced } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { globals } from "../../../lib/globals";
import { asNumber, asRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { announceShiftMoney, onShiftMoneyChanged } from "../cabinet";
import { askGame, receiptSoundScope } from "../game-feedback";
import { CHECK_PATH, checkIntent, SALE_PATH, saleIntent } from "../writes/intents";
import { presentOwner } from "../writes/owner";
import { resumeWrites } from "../writes/resume";
import "./checks.css";
import { createCorrection } from "./correction";
import { createDayChecks } from "./day";
import { createCheckDialog } from "./dialog";
import { createCheckHistory } from "./history";
import { createNewCheck, RESTORED } from "./new-check";
import { stillWaiting } from "./record";
import { createWaitingChecks } from "./waiting";

/**
 * Builds the parts around one shared dialog and ties them to the page's events. start and the
 * handlers use newCheck and correction, which are declared further down, so none of them may run
 * before this function has reached its end.
 */
export function createChecks(host: Host) {
  const { state, signal } = host;
  // Begun at once and shared: acknowledge, start and the new check all wait for it before they
  // touch an intent.
  const restored = Promise.all([checkIntent.restore(), saleIntent.restore()]);
  const waiting = createWaitingChecks(host);
  const day = createDayChecks(host, waiting);
  const history = createCheckHistory(host);
  const dialog = createCheckDialog(host);
  // Without a game, or without an answer from it, the screen counts as lively; an explicit true
  // alone makes it quiet.
  const isLively = () => askGame((game) => game.isQuietGame?.()) !== true;

  // The day and the game profile are read on whichever tab is open, the history and the extras
  // just while the checks tab is shown.
  function readAgain(): Promise<unknown> {
    const reads: unknown[] = [day.refresh(), globals.loadGamifProfile()];
    if (state.portalTab === "checks") reads.push(history.refresh(), globals.loadCheckExtras?.({ animate: isLively() }));
    return Promise.all(reads);
  }

  /** A shift's queue delivers hundreds, and these reads cost more than sending them. */
  const moneyDelivered = paced("[portal] money was not read again", announceShiftMoney);

  // If the receipt cannot be shown, the error goes on to the caller and the money is not
  // announced; the new check catches it and still says that the check is saved.
  function present(receipt: Reply, key: string): void {
    day.applyReceipt(receipt, key, isLively());
    void announceShiftMoney();
  }

  // A receipt marked dedup is for a check the server already had, so a repeat is not celebrated
  // twice. The sound is asked for apart from this, through receiptSoundAck.
  function celebrate(receipt: Reply): void {
    if (receipt.dedup) return;
    const game = asRecord(receipt.game);
    globals.celebrateCheck(asNumber(asRecord(receipt.check).amount), game, { sound: false });
    if (game.milestone) globals.celebrateMilestone(game.milestone);
  }

  /** The outbox announces a delivery only with a receipt that it has tested against the write. */
  async function acknowledge({ receipt, actorRef, clientKey, path }: OutboxChange): Promise<void> {
    if (receipt?.ok !== true || !actorRef || !clientKey || (path !== CHECK_PATH && path !== SALE_PATH)) return;
    await restored;
    // Confirmed under the actor who made the write, before asking who is present now: a delivery
    // for the previous person must still settle their intent, though it must not touch this
    // person's screen.
    (path === CHECK_PATH ? checkIntent : saleIntent).confirm(actorRef, clientKey);
    if (actorRef !== presentOwner()?.expected_actor) return;
    // A sale has no row in the day's checks and no receipt sound, but it does change the money, so
    // it goes on to the last step.
    if (path === CHECK_PATH) {
      askGame((game) => game.receiptSoundAck?.(receipt, receiptSoundScope(), true));
      day.takeDelivered(receipt, clientKey);
    }
    moneyDelivered();
  }

  /** The person has taken a refused write out of the outbox; the dialog must not offer it again. */
  function forgetRemoved({ kind, actorRef, clientKey }: WriteEnding): void {
    if (kind === "check") checkIntent.clear(actorRef, clientKey);
    if (kind === "addon-sale") saleIntent.clear(actorRef, clientKey);
  }

  /** On whichever tab the cabinet opens: the list is then on the device when the network goes. */
  async function start(): Promise<void> {
    // The order matters: intents first, then the writes left from before, and then the look at
    // what still waits, so that a check sent just now is not reported as stranded.
    await restored;
    // Not waited for, since it may open the dialog with a sum typed before, and the rest must not
    // depend on that.
    void newCheck.resume();
    await resumeWrites(host);
    await Promise.all([waiting.look(), day.held() || day.load()]);
    // Needs both reads above: the waiting checks are held against the day's list before any is
    // said to need a repeat.
    const isStranded = stillWaiting(waiting.list(), day.held()?.checks).some(({ needsRepeat }) => needsRepeat);
    if (isStranded && !signal.aborted) host.toast(RESTORED, "warn");
    correction.tellRefused();
  }

  // While no day is held the answer is false, so an unconfirmed check is not taken for a listed
  // one.
  const isListed = (key: string) => day.held()?.checks.some(({ client_key }) => client_key === key) === true;
  const newCheck = createNewCheck(host, {
    dialog,
    waiting,
    restored,
    isListed,
    readList: day.refresh,
    present,
    celebrate,
  });
  const correction = createCorrection(host, { dialog, day, moneyChanged: announceShiftMoney });

  const tab: PortalTab = {
    open() {
      void Promise.all([day.load(), history.load(), waiting.look()]);
      void globals.loadCheckExtras?.();
    },
    async refresh(context) {
      // The day comes first, and if it fails nothing else is read. After that the history's
      // failure decides the answer; the extras are waited for, but their result is not looked at.
      if (!(await day.refresh(context))) return false;
      await Promise.all([history.refresh(context), globals.refreshCheckExtras?.(context)]);
      return !history.status.failure;
    },
  };

  onShiftMoneyChanged(host, readAgain);
  addEventListener("tarkel:pwa-outbox-changed", ({ detail }) => acknowledge(detail), { signal });
  addEventListener("tarkel:offline-actions-removed", ({ detail }) => forgetRemoved(detail), { signal });
  // Both kinds of check use the same dialog, so a correction first lets newCheck make room, in
  // case a new check still keeps it busy.
  bindActions(host, findElements({ portalRoot: "element" }).portalRoot, {
    click: {
      "check-add": (amount) => newCheck.open(asNumber(amount)),
      "check-retry": waiting.retry,
      "edit-check": (id) => newCheck.makeRoom().then(() => correction.openEditCheck(id)),
      "check-refusal-read": correction.noteRead,
      "addon-open": () => globals.openAddonSaleDialog(),
    },
  });

  return { tab, start, openCheckDialogForToday: newCheck.open };
}
