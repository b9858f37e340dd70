// An interview's contacts, corrected on the device: as a leased card's command, or as an edit on the card's state.
import type { HiringCard } from "../../../contracts/hiring";
import type { Host } from "../../../contracts/host";
import { warnOnFailure } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { paintStatus, paintText } from "../../../lib/dom/paint";
import { AGES } from "../../../lib/domain/hiring-fields";
import { newClientKey } from "../../../lib/net/client-key";
import { asText, errorMessage, isRecord } from "../../../lib/parse";
import { answerTo } from "../../../lib/screen/answer";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import { isFailed } from "../../../lib/screen/outcome";
import { readPhone } from "../../../lib/screen/phone-field";
import { isWholeIn } from "../outbox/domain-rules";
import { clearDeviceDraft, listDeviceDrafts, saveDeviceDraft } from "../outbox/drafts";
import { accessFence, actingProfile } from "../outbox/fence";
import { canWriteCity } from "../outbox/rights";
import { enqueueHiringEdit } from "../outbox/scoped-enqueue";
import { enqueueHiringCommand, isHiringCommandPending } from "./commands";

/**
 * These names are the form's fields and also the keys of the baseline and the draft, so a further
 * field is neither filled nor kept until `NAMES` lists it.
 */
const DRAFTS = "interview-edits";
const QUEUED = "Предложение сохранено на телефоне. Применится после связи и проверки сервера.";
const NAMES = ["name", "phone", "telegram", "age", "comment"];

/**
 * One opening of the dialog. `baseline` is the card's state that the correction starts from and
 * that an edit names as `expectedCurrent`; `key` serves the device draft and the sent write alike.
 */
interface Opening {
  card: HiringCard;
  baseline: Record<string, unknown>;
  key: string;
  /** The draft as it was last handed to the device. */
  typed: Record<string, unknown> | undefined;
}

function readContacts(fields: Fields, phone: string) {
  // An empty age becomes null and skips the range check, while text that is no number becomes NaN
  // and goes through it. The message spells out 14 and 80, so it has to change together with
  // `AGES`.
  const age = fields.text("age") ? Number(fields.text("age")) : null;
  if (age !== null && !isWholeIn(age, AGES.least, AGES.most)) fields.refuse("Укажи возраст от 14 до 80 лет", "age");
  return {
    name: fields.text("name"),
    phone,
    telegram: fields.text("telegram"),
    age,
    comment: fields.text("comment"),
  };
}

export function createContactsDialog(host: Host): (card: HiringCard) => Promise<void> {
  const elements = findElements({
    offlineHiringEditDialog: "dialog",
    offlineHiringEditForm: "form",
    offlineHiringEditName: "element",
    offlineHiringEditState: "element",
  });
  const { offlineHiringEditForm: form, offlineHiringEditState: state } = elements;
  const saveContacts = createCommand(host, { failure: "Не удалось сохранить" });

  const dialog = createFormDialog<Opening, ReturnType<typeof readContacts>>(host, elements.offlineHiringEditDialog, {
    guard: false,
    fill({ card, baseline, typed }) {
      paintText(elements.offlineHiringEditName, card.name || `№${card.id}`);
      paintStatus(state, typed ? "Черновик восстановлен" : "", true);
      // The draft is taken whole: a field that was cleared in it stays empty instead of falling
      // back to the baseline.
      for (const name of NAMES) fieldOf(form, name).value = asText((typed ?? baseline)[name]);
    },
    read: (fields, { card }) => readContacts(fields, readPhone(fields, host.state.cities, card.cityCode)),
    async send(body, { card, baseline, key, typed }) {
      const path = `/api/interviews/${encodeURIComponent(card.id)}`;
      const edit = { action: "contact", city: card.cityCode, expectedCurrent: baseline };
      // The card's `offlineCommandState` decides the route. For an edit, `edit` is spread last, so
      // its action, city and baseline win over fields of the same name in the body.
      const enqueue = (keyed: Record<string, unknown>) =>
        card.offlineCommandState
          ? enqueueHiringCommand("interview", card, "edit", keyed)
          : enqueueHiringEdit(path, { ...keyed, ...edit }, "interview");
      const outcome = await answerTo(host, await saveContacts.send({ path, body, key, enqueue }));
      // A failed send keeps the draft, so nothing typed is lost. `typed` was read when the send
      // began, so input during the wait does not change the version passed here.
      if (!isFailed(outcome))
        warnOnFailure("[hiring] a sent draft was not cleared", () =>
          clearDeviceDraft(DRAFTS, card.cityCode, key, typed),
        );
      return outcome;
    },
    present({ reply }, { card }) {
      if (reply.current === null) return "gone";
      if (!isRecord(reply.current)) return undefined;
      const baseline = reply.current;
      // The new state goes back under the field that the old one came from, since `send` picks its
      // route by that field. The key is new as well: the old one stood for a write against the
      // previous baseline.
      const state = card.offlineCommandState ? { offlineCommandState: baseline } : { offlineEditState: baseline };
      return { subject: { card: { ...card, ...state }, baseline, key: newClientKey(), typed: undefined } };
    },
    success: false,
    done: ({ kind }) => host.toast(kind === "accepted" ? "Сохранено" : QUEUED, "success"),
  });

  async function keepDraft(): Promise<void> {
    const opening = dialog.subject;
    if (!opening) return;
    const { card, baseline, key } = opening;
    const values = Object.fromEntries(NAMES.map((name) => [name, fieldOf(form, name).value]));
    // Set before the save is awaited, so a send that starts meanwhile already has it. The values
    // are raw: an age of 200 is kept although `readContacts` would refuse it. The baseline is
    // stored as JSON text because a later opening finds the draft by comparing that text.
    opening.typed = { ...values, entityId: card.id, expectedCurrent: JSON.stringify(baseline) };
    const trouble = await saveDeviceDraft(DRAFTS, card.cityCode, opening.typed, key).then(
      () => "",
      (error) => `Черновик не сохранён: ${errorMessage(error)}`,
    );
    // By now the dialog may show another card, whose status line must not tell of this draft.
    if (dialog.subject === opening) paintStatus(state, trouble || "Черновик сохранён на телефоне", trouble !== "");
  }

  form.addEventListener("input", keepDraft, { signal: host.signal });

  return async (card) => {
    const baseline = card.offlineCommandState ?? card.offlineEditState;
    const fence = accessFence();
    if (!baseline || !fence.holds() || !canWriteCity(actingProfile(), card.cityCode))
      throw new Error("Для правки сначала откройте карточку с интернетом");
    const [drafts, isPending] = await Promise.all([
      listDeviceDrafts(DRAFTS, card.cityCode),
      isHiringCommandPending("interview", card.id, card.cityCode),
    ]);
    // The account can change during the two reads, so the fence taken before them is asked again.
    if (!fence.holds()) throw new Error("Аккаунт изменился");
    if (isPending) throw new Error("Правка этой карточки уже ожидает отправки");
    // A draft of an older state would put back what a colleague has changed since.
    const draft = drafts.find(
      ({ fields }) => fields.entityId === card.id && fields.expectedCurrent === JSON.stringify(baseline),
    );
    // A restored draft keeps its key, so further input is saved under it and a successful send
    // clears that same draft.
    dialog.open({ card, baseline, key: draft?.clientKey ?? newClientKey(), typed: draft?.fields });
  };
}
