// A new check: stored on the device, and sent under one key however often. Proof, a refusal or the outbox releases it.
import type { Host } from "../../../contracts/host";
import type { PortalCheckEnvelope } from "../../../contracts/portal-checks";
import type { Reply } from "../../../contracts/reply";
import { dayAndMonth } from "../../../lib/domain/calendar";
import { globals } from "../../../lib/globals";
import { isAccountChanging } from "../../../lib/net/account-change";
import { newClientKey } from "../../../lib/net/client-key";
import { asNumber, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { fmtRub, refusesInPreview } from "../cabinet";
import { askGame, receiptSoundScope } from "../game-feedback";
import { CHECK_PATH, checkIntent } from "../writes/intents";
import { isStillOwner, portalWriteActor, presentOwner } from "../writes/owner";
import { createDelivery, type Delivery, earlierDayOf } from "../writes/send";
import type { CheckDialog, DialogUse } from "./dialog";
import { keepTypedSum, takeTypedSum } from "./typed-sum";
import type { WaitingChecks } from "./waiting";

export const RESTORED = "Восстановлен неподтверждённый чек. Повтор использует исходный ключ.";
const ANOTHER_AMOUNT =
  "Предыдущий чек ещё не подтверждён. Повтори исходную сумму или сверь её с сервером перед новым чеком.";
const ANOTHER_CITY = "Исходный город старого чека не подтверждён. Нужна ручная сверка; сумма и ключ сохранены";
const SETTLE = "Сначала сверь его сумму с руководителем. Убрать его с устройства?";
const GIVE_UP = `Чек из прежнего города отправить нельзя. ${SETTLE}`;
const UNPROVEN = "Подтверждение чека не удалось проверить. Исходная сумма и ключ сохранены для повтора";
const QUEUED = "Чек ожидает подтверждения · сохранён на устройстве";
const ALREADY_SAVED = "Прежний чек уже сохранён. Следующий пробей отдельно.";
const EARLIER_WAITS = "Прежний чек ждёт отправки. Следующий пробей отдельно.";

const TYPED_BEFORE = "Эту сумму ты набирал, когда страница обновилась. Проверь её и нажми «Пробить».";

const refusedText = (amount: number, reason: string) =>
  `Чек на ${fmtRub(amount)} не принят и ждёт в «Чеках». ${reason}`;

const typedEarlier = (day: string) =>
  `Сумма введена ${day}. Ещё раз «Пробить» запишет её в тот день. Для сегодняшнего чека введи её заново.`;

interface NewCheckParts {
  dialog: CheckDialog;
  waiting: WaitingChecks;
  /** The stored intent has been brought back from the device's database. */
  restored: Promise<unknown>;
  /** Whether the server's list of the day has the check. */
  isListed(key: string): boolean;
  /** Nobody knows whether the server has the last one. */
  readList(): unknown;
  /** Shows a proven receipt. It may throw; the check is stored all the same. */
  present(receipt: Reply, key: string): void;
  /** Only once the person knows that the check is saved. */
  celebrate(receipt: Reply): void;
}

export function createNewCheck(
  host: Host,
  { dialog, waiting, restored, isListed, readList, present, celebrate }: NewCheckParts,
) {
  let opening: DialogUse | undefined;
  /** What a quick button has asked for. An unconfirmed check may stand in the field instead. */
  let wanted = 0;
  /** The intent that the person sees in the dialog. Only this one is ever sent again. */
  let shown: PortalCheckEnvelope | undefined;
  let lastFailure = "";
  /** Once the account or its rights have changed, the page no longer knows. */
  let typist: string | undefined;
  const delivery = createDelivery(host);

  /** Of an earlier day it must not be taken for a check of today. */
  function restoredText(intent: PortalCheckEnvelope): string {
    const date = earlierDayOf(host, intent);
    if (!date) return RESTORED;
    return `Восстановлен неподтверждённый чек за ${dayAndMonth(date)}. Для сегодняшнего нажми «Другой новый чек».`;
  }

  const storedIntent = () => checkIntent.read(portalWriteActor().expected_actor);

  function show(intent: PortalCheckEnvelope | undefined, warning = ""): void {
    shown = intent;
    if (dialog.shows(opening)) dialog.showIntent(Boolean(intent), warning);
  }

  function askToGiveUp({ amount }: Record<string, unknown>): Promise<boolean> {
    const sum = asNumber(amount);
    return host.confirm(
      sum > 0 ? `Старый чек на ${fmtRub(sum)} отправить нельзя. ${SETTLE}` : `Старый чек отправить нельзя. ${SETTLE}`,
    );
  }

  /** What the outbox holds is over for the form: offered again, it would take the place of the next customer's. */
  function release(envelope: PortalCheckEnvelope): void {
    void waiting.take(envelope);
    checkIntent.clear(envelope.expected_actor, envelope.client_key);
  }

  /** Whoever opens the dialog anew does not wait for the last check's answer. */
  async function makeRoom(): Promise<void> {
    if (!(await delivery.makeRoom()) || !shown) return;
    release(shown);
    dialog.setBusy(false);
  }

  async function open(amount = 0): Promise<void> {
    if (refusesInPreview(host)) return;
    await restored;
    try {
      await makeRoom();
      await checkIntent.offerToDropInvalid(portalWriteActor().expected_actor, askToGiveUp);
      const intent = storedIntent();
      wanted = amount;
      typist = presentOwner()?.expected_actor;
      opening = { mode: "new", amount: intent?.amount ?? amount, submit: submitCheck };
      dialog.open(opening);
      if (!intent) return show(undefined);
      show(intent, restoredText(intent));
      host.toast(restoredText(intent), "warn");
    } catch (error) {
      host.toast(errorMessage(error), "warn");
    }
  }

  function keepTyped(): void {
    const amount = dialog.typedAmount();
    const isPutOut = isAccountChanging() || host.state.bootHalted;
    if (!isPutOut || !typist || shown || !amount || !dialog.shows(opening)) return;
    keepTypedSum(typist, { amount, enteredAt: dialog.entryTime.enteredAt() });
  }

  async function resume(): Promise<void> {
    const owner = presentOwner();
    const typed = owner && takeTypedSum(owner.expected_actor);
    if (!typed) return;
    await open(typed.amount);
    if (shown) return;
    dialog.entryTime.touch(typed.enteredAt);
    host.toast(TYPED_BEFORE, "warn");
  }

  /** The dialog no longer holds an earlier check. Left in the field, its sum would be entered anew. */
  function offerNext(earlier = shown): void {
    if (dialog.typedAmount() === earlier?.amount) dialog.setAmount(wanted);
    show(undefined);
    dialog.showError("");
  }

  async function startAnother(): Promise<void> {
    if (!shown || dialog.isBusy()) return;
    const intent = shown;
    const { expected_actor: actor, client_key: key } = intent;
    const isStored = storedIntent()?.client_key === key;
    if (isStored && !isListed(key)) {
      if (intent.expected_city === host.state.profile?.city)
        throw new Error("Сначала сверь или повтори предыдущий чек. Его подтверждение ещё не получено.");
      // After a move it can never be repeated, and would hold up every later check of this device.
      if (!(await host.confirm(GIVE_UP))) return;
    }
    if (!isStillOwner(intent) || dialog.isBusy() || shown !== intent) return;
    checkIntent.clear(actor, key);
    offerNext();
    // Also in place of a sum that was typed over the earlier one.
    dialog.setAmount(wanted);
    void waiting.look();
  }

  function envelopeFor(amount: number): PortalCheckEnvelope {
    const owner = portalWriteActor();
    const stored = storedIntent();
    const city = host.state.profile?.city;
    if (!city || city === "all") throw new Error("Исходный город не подтверждён. Обнови профиль перед записью");
    if (stored && stored.client_key !== shown?.client_key) {
      // Another tab stored it after this dialog opened. The person must say whether an equal sum is the same check.
      show(stored, restoredText(stored));
      throw new Error(stored.amount === amount ? restoredText(stored) : ANOTHER_AMOUNT);
    }
    if (stored && stored.amount !== amount) throw new Error(ANOTHER_AMOUNT);
    // Also when another tab has settled it meanwhile: what the person takes for a repeat must stay one.
    if (shown?.amount === amount) return stored ?? shown;
    return {
      amount,
      client_key: newClientKey(),
      ...owner,
      expected_city: city,
      source_event_at: new Date(dialog.entryTime.moment()).toISOString(),
    };
  }

  /** On the board an error outlasts good news: under the last attempt's, a saved check would be entered again. */
  function saySaved({ amount }: PortalCheckEnvelope): void {
    globals.withdrawToast(lastFailure);
    host.toast(`Чек сохранён: ${fmtRub(amount)}`, "success");
  }

  function showReceipt(receipt: Reply, sent: PortalCheckEnvelope, say = saySaved): void {
    try {
      present(receipt, sent.client_key);
      say(sent);
      celebrate(receipt);
    } catch (error) {
      console.error("[portal] a saved check was not shown", error);
      host.toast("Чек сохранён. Обновление экрана не удалось — обнови список чеков.", "warn");
    }
  }

  /** The person may have meant the next customer's equal sum. Told only that it is saved, they would not enter it. */
  function sayAlreadySaved(): void {
    globals.withdrawToast(lastFailure);
    if (dialog.shows(opening)) dialog.showError(ALREADY_SAVED);
    else host.toast(ALREADY_SAVED, "warn");
  }

  function report(ending: Delivery, sent: PortalCheckEnvelope, sentFrom: DialogUse | undefined): void {
    // The dialog may have been closed meanwhile, and opened for a correction or for the next customer.
    const isOnScreen = dialog.shows(opening);
    const isForNext = isOnScreen && opening !== sentFrom;
    if (ending.kind === "wrong" || ending.kind === "unsettled") {
      if (isOnScreen) dialog.showError(ending.message);
      show(shown);
      lastFailure = ending.message;
      return void host.toast(ending.message, "error");
    }
    // Whoever has pressed for the next customer meanwhile, on the busy button, would take theirs for saved.
    const staysOpen = isForNext || ending.isRepeat;
    if (isOnScreen && staysOpen) offerNext(sent);
    if (isOnScreen && !staysOpen) dialog.close();
    if (isOnScreen && !staysOpen && host.state.portalTab === "checks") scrollTo(0, 0);
    if (ending.kind === "proven") showReceipt(ending.reply, sent, staysOpen ? sayAlreadySaved : saySaved);
    else if (ending.kind === "refused") host.toast(refusedText(sent.amount, ending.message), "error");
    else if (isOnScreen && staysOpen) dialog.showError(EARLIER_WAITS);
    else host.toast(QUEUED, "warn");
  }

  async function prepare(amount: number): Promise<PortalCheckEnvelope | undefined> {
    try {
      const envelope = envelopeFor(amount);
      const keeping = checkIntent.keep(envelope.expected_actor, envelope);
      waiting.repaint();
      await keeping;
      return envelope;
    } catch (error) {
      host.toast(`${errorMessage(error)} Чек не отправлен.`, "warn");
      return undefined;
    }
  }

  async function send(envelope: PortalCheckEnvelope): Promise<void> {
    const { expected_actor: actor, client_key: key } = envelope;
    const [soundScope, isRepeat, sentFrom] = [receiptSoundScope(), key === shown?.client_key, opening];
    shown = envelope;

    function conclude(ending: Delivery): void {
      if (ending.kind === "proven") checkIntent.clear(actor, key);
      if (ending.kind === "queued" || ending.kind === "refused") release(envelope);
      if (ending.kind === "wrong") {
        checkIntent.clear(actor, key);
        shown = undefined;
      }
      if (!isStillOwner(envelope) || host.signal.aborted) return;
      if (ending.kind === "proven") askGame((game) => game.receiptSoundAck?.(ending.reply, soundScope, isRepeat));
      report(ending, envelope, sentFrom);
      dialog.setBusy(false);
      if (ending.kind !== "unsettled") return;
      checkIntent.markTold(actor, key);
      void readList();
    }

    if (envelope.expected_city !== host.state.profile?.city)
      return conclude({ kind: "unsettled", message: ANOTHER_CITY });
    const holds = (reply: Reply) => globalThis.TarkelPWA?.isCheckAcknowledged(reply, { ...envelope }) === true;
    const meta = { kind: "check", amount: envelope.amount } as const;
    const proof = { holds, missing: UNPROVEN };
    await delivery.run({ path: CHECK_PATH, envelope, meta, isRepeat, proof }, conclude);
  }

  async function submitCheck(amount: number): Promise<void> {
    const earlierDay = shown ? undefined : dialog.entryTime.earlierDayToTell();
    if (earlierDay) return dialog.showError(typedEarlier(earlierDay));
    dialog.setBusy(true);
    const envelope = await prepare(amount);
    if (envelope) await send(envelope);
    else dialog.setBusy(false);
    if (!dialog.isBusy()) waiting.repaint();
  }

  /** The outbox has delivered what the dialog offers for a repeat. */
  function dropDelivered(key: string): void {
    if (shown?.client_key !== key || dialog.isBusy() || !dialog.shows(opening)) return;
    const delivered = shown;
    const isNextTyped = dialog.typedAmount() !== delivered.amount;
    offerNext();
    if (isNextTyped) sayAlreadySaved();
    else saySaved(delivered);
  }

  checkIntent.onConfirmed(host.signal, dropDelivered);
  addEventListener("pagehide", keepTyped, { signal: host.signal });
  bindActions(host, dialog.form, {
    click: { "new-check-intent": () => startAnother().catch((error) => host.toast(errorMessage(error), "warn")) },
  });

  return { open, makeRoom, resume };
}
