import type { Host } from "../../../contracts/host";
import type { OutboxEntry } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import type { EmployeeFields, EmployeePrefill, RosterEmployee } from "../../../contracts/team";
import { waitAtMost } from "../../../lib/async";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { formatPhone } from "../../../lib/domain/phone";
import { EMP_STATUS_MAP } from "../../../lib/domain/staff-tables";
import { globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { tellDone, tellEnding } from "../../../lib/screen/ending";
import { bindPastedPictures, chooseInto } from "../../../lib/screen/files/intake";
import { holdForm } from "../../../lib/screen/files/making";
import { type FollowedWrite, followWrites, presentWrites, standingOf, writeKeyOf } from "../../../lib/screen/follow";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { fieldOf, fieldsOf } from "../../../lib/screen/form-fields";
import { avatarHtml } from "../../../lib/screen/look/person";
import { type Accepted, isFailed, type Outcome, type Queued, report } from "../../../lib/screen/outcome";
import { replaceRefused } from "../../../lib/screen/refused-writes";
import { changeIn, refusalIn } from "../../../lib/screen/theirs";
import { mayEditTeam } from "../access";
import { announceHire, rosterChanged } from "../changes";
import { photoOf } from "../format";
import { parseRosterEmployee } from "../replies";
import { fillFields, fillUntouched, readFields } from "./fields";
import { findCard, findTwin, readCard } from "./find";
import { holdingsText } from "./holdings";
import { createPhotoSender } from "./photo";
import { closesAccess, createSaver, type Standing } from "./save";
import { createSections } from "./sections";
import { missingLoginText, signInHtml } from "./sign-in";

/** One opening of the dialog. */
interface Opening extends Standing {
  card: EmployeePrefill;
  /** Chosen and not yet sent, as a data address. */
  picture: string;
  /** The picture that a waiting write will bring. */
  queuedPicture: string;
  /** The keys of the writes made here, and what still stands of this card in the outbox. */
  ownKeys: Set<string>;
  unsettled: FollowedWrite[];
  /** The refused write after which the card was read again. */
  answeredRefusal?: string;
  /** The one whose twin was asked about. Another time the twin may be the very person whom the first press has made. */
  acceptedPhone?: string;
  /** The colleague's card is being read, and will show beside what was typed. */
  facing?: Promise<void>;
  adoptedReceipt?: string;
  /** Under way or done: the list that the card was opened from may be older than an edit that has arrived since. */
  renewal?: Promise<void>;
  ended: AbortController;
}

const EDITS = { operation: "employee" };
const OUTBOX_PATIENCE_MS = 3000;
const PHOTO_SIDE = 256;
/** A save is refused with this code once its card is merged into another one, which the refusal names. */
const MERGED = "EMPLOYEE_MERGED";
const SAVED = "Сотрудник сохранён";
const CONFIRMED = "Карточка подтверждена сервером.";

/** The checks of somebody who was moved in mid-shift go on coming in where it runs: in the new city nobody finds them. */
const confirmedText = ({ finishesIn }: Reply) =>
  finishesIn
    ? `Карточка подтверждена сервером. Смена ещё идёт: ${finishesIn}. До её конца чеки записываются там.`
    : CONFIRMED;
const WAITS = "Карточка сохранена на устройстве — ждёт подтверждения сервера.";

export function createEmployeeDialog(host: Host) {
  const {
    employeeDialog: root,
    employeeForm: form,
    ...elements
  } = findElements({
    employeeDialog: "dialog",
    employeeForm: "form",
    employeeTitle: "element",
    employeeFields: "fieldset",
    employeeSections: "element",
    employeeCaption: "element",
    employeeSubmit: "button",
    empAvaPreview: "element",
    empAvaInput: "input",
    empOpenAnalyticsBtn: "button",
    empRevokeAccessBtn: "button",
    employeeSignIn: "element",
  });
  const sections = createSections(host, elements.employeeSections);
  const saveEmployee = createSaver(host);
  // A kept key would have a later press, after the access was opened again, taken for a repeat.
  const revoke = createCommand(host, { failure: "Сервер не подтвердил изменение доступа", keyField: false });
  const openAccess = createCommand(host, { failure: "Сервер не подтвердил изменение доступа", keyField: false });
  const photos = createPhotoSender(host, (lost) => {
    // A picture that was lost on its way goes along with the next save.
    if (present?.queuedPicture === lost) present.queuedPicture = "";
  });
  let present: Opening | undefined;

  const isWaiting = ({ unsettled }: Opening) => unsettled.some(({ state }) => state === "waiting");

  /** Other versions of the card don't say when its person began. */
  function fill(card: EmployeePrefill & { city: string }, { first_shift_date }: EmployeePrefill): void {
    fillFields(form, { ...card, first_shift_date }, host.state.cities, host.city.businessDate());
  }

  function showCaption(text: string, state = ""): void {
    paintText(elements.employeeCaption, text);
    elements.employeeCaption.dataset.state = state;
  }

  function holdBack(reason: string): undefined {
    showCaption(reason, "refused");
    host.toast(reason, "error");
  }

  function paintCard({ id, card, picture }: Opening): void {
    const name = card.full_name ?? "";
    root.dataset.empId = id;
    patch(elements.employeeTitle, id ? typed(name) : html`Новый сотрудник`);
    patch(elements.empAvaPreview, avatarHtml({ name, photo: picture || photoOf(card), size: "lg" }));
    elements.employeeFields.disabled = !mayEditTeam(host);
    elements.employeeSubmit.hidden = !mayEditTeam(host);
    const signIn = id ? signInHtml(host, card) : undefined;
    elements.employeeSignIn.hidden = !signIn;
    patch(elements.employeeSignIn, signIn ?? html``);
    elements.empRevokeAccessBtn.hidden = !id || !mayEditTeam(host) || signIn !== undefined;
    elements.empOpenAnalyticsBtn.hidden = !id || !globals.canSeeAnalytics();
  }

  function attachSections(opening?: Opening): void {
    for (const section of sections) section.attach(opening?.id ? { id: opening.id, city: opening.city } : undefined);
  }

  /** The dialog stays open on what the server has now, so that the next save edits this person and makes no other. */
  function adopt(opening: Opening, id: string, baseline: unknown): void {
    const rows = asRecord(asRecord(baseline).rows);
    const city = asText(rows.city) || opening.city;
    const isSamePlace = id === opening.id && city === opening.city;
    Object.assign(opening, { id, city, baseline, card: { ...opening.card, ...rows, id } });
    paintCard(opening);
    if (!isSamePlace) attachSections(opening);
  }

  /** The roster still has the values from before it, and a save of those would take it back. */
  function continueWaitingEdit(opening: Opening): void {
    const edit = opening.unsettled.findLast(({ state }) => state === "waiting");
    if (!edit || opening.ownKeys.has(edit.key)) return;
    opening.ownKeys.add(edit.key);
    const card = parseRosterEmployee(edit.body, opening.city);
    if (dialog.isDirty()) fillUntouched(form, { ...opening.card, city: opening.city }, card);
    else {
      fill(card, opening.card);
      dialog.markClean();
    }
  }

  /** One that was refused after the dialog had closed. The next save takes its place, so its text comes back first. */
  function resumeRefusedEdit(opening: Opening): void {
    const edit = opening.unsettled.find(({ state }) => state === "refused");
    if (
      edit?.state !== "refused" ||
      !opening.id ||
      opening.ownKeys.has(edit.key) ||
      isWaiting(opening) ||
      dialog.isDirty()
    )
      return;
    opening.ownKeys.add(edit.key);
    opening.answeredRefusal = edit.key;
    const stoodOn = asRecord(asRecord(edit.body.expectedCurrent).rows);
    dialog.resume({
      key: edit.key,
      ...changeIn(asRecord(edit.entry.conflict)),
      before: { ...opening, card: parseRosterEmployee(stoodOn, opening.city) },
      type: () => fill(parseRosterEmployee(edit.body, opening.city), opening.card),
      now: opening,
    });
  }

  /** The server takes a save after an own earlier edit for the same chain, and would let old values undo that edit. */
  function renewAfterEarlierEdit(opening: Opening, own: readonly FollowedWrite[]): void {
    const isEarlier = ({ key, state, body }: FollowedWrite) =>
      state === "confirmed" && !opening.ownKeys.has(key) && isCanonicallyEqual(body.expectedCurrent, opening.baseline);
    if (opening.id && own.some(isEarlier)) opening.renewal ??= renew(opening);
  }

  function standOn(opening: Opening, card: RosterEmployee): Opening {
    const isMoved = card.city !== opening.city;
    Object.assign(opening, { card, city: card.city, baseline: card._offlineCurrent });
    paintCard(opening);
    if (isMoved) attachSections(opening);
    return opening;
  }

  /** The person's own earlier edit has arrived since the card was read. */
  async function renew(opening: Opening): Promise<void> {
    const card = await readCard(host, opening.city, opening.id).catch(() => undefined);
    if (!card || opening !== present) return;
    const isTyped = dialog.isDirty();
    fillUntouched(form, { ...opening.card, city: opening.city }, card);
    standOn(opening, card);
    if (!isTyped) dialog.markClean();
  }

  /** The card that a refused save was about. */
  async function presentCard(opening: Opening) {
    if (!opening.id) return undefined;
    const [found] = await Promise.allSettled([findCard(host, opening.id, opening.city)]);
    if (found.status === "rejected" || opening !== present) return undefined;
    return found.value ? { subject: standOn(opening, found.value) } : "gone";
  }

  async function faceColleague(opening: Opening, { conflict }: OutboxEntry): Promise<void> {
    if (conflict?.code === MERGED) return dialog.refuse(conflict.message ?? "");
    const found = await presentCard(opening);
    if (found === "gone") dialog.refuse("", found);
    else if (found) dialog.meet({ ...found, ...changeIn(asRecord(conflict)) });
  }

  function hearWrites(opening: Opening, writes: readonly FollowedWrite[]): void {
    const own = writes.filter(
      ({ key, body }) => opening.ownKeys.has(key) || (opening.id && body.entityKey === opening.id),
    );
    const wasWaiting = isWaiting(opening);
    opening.unsettled = own.filter(({ state }) => state === "waiting" || state === "refused");
    continueWaitingEdit(opening);
    resumeRefusedEdit(opening);
    renewAfterEarlierEdit(opening, own);
    // Only receipts of what the fields show: any other change must meet the next save as a conflict.
    const receipt = own.findLast(({ state, key }) => state === "confirmed" && opening.ownKeys.has(key));
    // A receipt is adopted once: a colleague may have changed the card since, and the next save stands on that.
    if (receipt?.state === "confirmed" && receipt.key !== opening.adoptedReceipt) {
      opening.adoptedReceipt = receipt.key;
      adopt(opening, receipt.id, receipt.baseline);
    }
    const confirmed = receipt?.state === "confirmed" ? confirmedText(receipt.reply) : "";
    if (receipt && wasWaiting && !opening.unsettled.length) tellDone(host, receipt.key, confirmed);
    const refusal = opening.unsettled.find(({ key, state }) => state === "refused" && opening.ownKeys.has(key));
    if (refusal?.state === "refused" && refusal.key !== opening.answeredRefusal) {
      opening.answeredRefusal = refusal.key;
      // The picture was to follow it, and is unsaved again.
      opening.queuedPicture = "";
      opening.facing = faceColleague(opening, refusal.entry).finally(() => {
        opening.facing = undefined;
        if (opening === present) paintStanding(opening);
      });
    }
    if (!opening.facing) paintStanding(opening, confirmed);
  }

  function paintStanding({ unsettled }: Opening, confirmed = ""): void {
    const standing = standingOf(unsettled);
    if (standing) showCaption(standing.state === "refused" ? refusalIn(form, standing) : WAITS, standing.state);
    else showCaption(dialog.isDirty() ? "" : confirmed, "confirmed");
  }

  /** Listens to the card's writes, anew after each save: its receipt may be here before its key is. */
  function follow(opening: Opening): void {
    opening.ended.abort();
    opening.ended = new AbortController();
    const signal = AbortSignal.any([opening.ended.signal, host.signal]);
    followWrites(host, EDITS, (writes) => hearWrites(opening, writes), signal);
  }

  /** What was heard of the outbox may be seconds behind it. */
  async function showsPresentCard(opening: Opening, fields: EmployeeFields): Promise<boolean> {
    const { facing, answeredRefusal } = opening;
    const heard = globalThis.TarkelPWA && (await waitAtMost(presentWrites(host, EDITS), OUTBOX_PATIENCE_MS));
    if (heard && opening === present) hearWrites(opening, heard);
    await opening.renewal;
    await opening.facing;
    // Whoever pressed before a colleague's values showed has not seen them.
    if (facing || opening.answeredRefusal !== answeredRefusal) return opening !== present;
    // Back closes the dialog also while it sends, and the form may hold somebody else by now.
    return opening !== present || isCanonicallyEqual(readFields(fieldsOf(form), host.state.cities, opening), fields);
  }

  /** The dialog goes on as that person's card. Whatever was filled in stays, but for the name, which would rename all their past. */
  async function continueAs(twin: RosterEmployee, opening: Opening): Promise<void> {
    const card = await readCard(host, twin.city, twin.id).catch(() => undefined);
    if (opening !== present) return;
    if (!card) return void host.toast("Карточка не загрузилась вовремя. Попробуй ещё раз", "error");
    const { level_code, status } = opening.card;
    fillUntouched(form, { level_code, status, city: opening.city }, { ...card, status: "active" });
    fieldOf(form, "full_name").value = card.full_name;
    standOn(Object.assign(opening, { id: card.id }), card);
    attachSections(opening);
    showCaption("Это прежняя карточка. Проверь её и сохрани");
  }

  /** Two managers may hire one person, or somebody comes back who has a card from before. */
  async function acceptsTwin(opening: Opening, fields: EmployeeFields): Promise<boolean> {
    if (opening.acceptedPhone === fields.phone) return true;
    const search = findTwin(host, fields).catch(() => undefined);
    const { card: twin, sharesPhone } = (await waitAtMost(search, OUTBOX_PATIENCE_MS)) ?? {};
    if (opening !== present) return false;
    const facts = [
      twin?.full_name,
      !sharesPhone && formatPhone(twin?.phone ?? ""),
      EMP_STATUS_MAP[twin?.status ?? ""]?.label,
    ];
    const named = facts.filter(Boolean).join(" · ");
    const question = sharesPhone
      ? `Сотрудник с таким телефоном уже есть: ${named}. Всё равно создать вторую карточку?`
      : `Сотрудник с таким именем уже есть: ${named}. Всё равно создать вторую карточку?`;
    let isFirstWanted = false;
    const declined = () => {
      isFirstWanted = true;
    };
    if (twin && !(await host.confirm(question, { cancelLabel: "Открыть прежнюю", declined }))) {
      if (isFirstWanted) await continueAs(twin, opening);
      return false;
    }
    opening.acceptedPhone = fields.phone;
    return opening === present;
  }

  async function send(fields: EmployeeFields, opening: Opening): Promise<Outcome | undefined> {
    if (!opening.id && !(await acceptsTwin(opening, fields))) return;
    if (opening.id && !(await showsPresentCard(opening, fields)))
      return void host.toast("Карточка обновилась. Проверь её и сохрани ещё раз", "warn");
    const needsReview = closesAccess(opening, fields);
    if (needsReview) {
      if (isWaiting(opening))
        return holdBack("Исходное предложение сохранено в очереди. Нужна ручная сверка при подключении.");
      if (!navigator.onLine)
        return holdBack(
          "Предложение осталось в открытой форме. Изменение статуса требует подключения и подтверждения.",
        );
      const question = "Этот статус закроет доступ сотрудника к CRM. Подтвердить изменение при подключении?";
      const holdings = await holdingsText(host, opening.id, opening.city);
      if (opening !== present || !(await host.confirm(`${question}\n${fields.full_name}. ${holdings}`))) return;
    }
    // This save takes the place of the refused one, whose reason stands in the caption.
    if (opening.unsettled.some(({ state }) => state === "refused")) {
      const keys = new Set(opening.unsettled.map(({ key }) => key));
      await replaceRefused(({ body }) => keys.has(writeKeyOf(body)));
      opening.creationKey = newClientKey();
    }
    if (!opening.id) opening.queuedPicture = "";
    const outcome = await saveEmployee(opening, fields);
    if (outcome.kind === "queued") {
      if (opening.picture !== opening.queuedPicture) photos.sendOnReceipt(outcome.key, opening.picture);
      opening.queuedPicture = opening.picture;
    }
    if (needsReview && isFailed(outcome))
      return holdBack(`Подтверждение сервера не получено. Предложение осталось в открытой форме: ${outcome.message}`);
    return outcome;
  }

  function awaitReceipt(opening: Opening, { key }: Queued): void {
    opening.ownKeys.add(key);
    opening.unsettled = [{ key, state: "waiting", delay: "", path: "", body: {}, isNews: false }];
    void tellEnding(host, key, { waits: WAITS });
    if (opening !== present) return;
    showCaption(WAITS, "waiting");
    follow(opening);
  }

  async function finish(opening: Opening, { key, reply }: Accepted): Promise<void> {
    const id = asText(asRecord(reply.employee).id ?? reply.id) || opening.id;
    const { sign_in: signIn } = parseRosterEmployee(asRecord(reply.employee), opening.city);
    const isComplete = opening.picture === opening.queuedPicture || (await photos.send(id, opening.picture));
    const isHired = opening.interviewId !== "" && reply.hiringLink !== undefined;
    const done = isHired ? "Сотрудник оформлен из собеседования" : SAVED;
    const isToGetLogin = !opening.id && signIn?.state === "none";
    // In one message: a second one would cover the first.
    if (isComplete) tellDone(host, key, isToGetLogin ? `${done} · ${missingLoginText(host, signIn)}` : done);
    if (isHired) announceHire(opening.city, opening.interviewId);
    void rosterChanged();
  }

  const dialog = createFormDialog(host, root, {
    fill: ({ card, city }: Opening) => fill({ ...card, city }, card),
    read: (fields, opening) => readFields(fields, host.state.cities, opening),
    send,
    present: ({ code }, opening) => (code === MERGED ? undefined : presentCard(opening)),
    success: false,
    adds: ({ id }) => !id,
    staysOpen: ({ kind }) => kind === "queued",
    done: (outcome, _, opening) =>
      outcome.kind === "queued" ? awaitReceipt(opening, outcome) : finish(opening, outcome),
    guard: () => present?.picture !== present?.queuedPicture,
    closed() {
      present?.ended.abort();
      present = undefined;
      attachSections();
    },
  });

  async function choosePhoto(file: File): Promise<void> {
    const opening = present;
    const picture = await globals.resizeImage(file, PHOTO_SIDE).catch(() => "");
    if (!picture) host.toast("Не удалось обработать фото", "error");
    if (!picture || !opening || opening !== present || !mayEditTeam(host)) return;
    opening.picture = picture;
    paintCard(opening);
  }

  async function revokeEmployeeAccess(_value: string, control: HTMLElement): Promise<void> {
    const opening = present;
    if (!opening?.id || isWaiting(opening) || !navigator.onLine)
      return host.toast("Изменение доступа требует подключения", "error");
    if (
      !(await host.confirm("Закрыть доступ сотрудника к CRM? Это действие подтвердит сервер.")) ||
      opening !== present
    )
      return;
    const { id, city } = opening;
    const outcome = await revoke.send({
      path: `/api/employees/${encodeURIComponent(id)}/revoke-access`,
      body: { city, id },
      control,
    });
    if (!report(host, outcome, "Доступ закрыт сервером")) return;
    if (opening === present) dialog.close();
    await rosterChanged();
  }

  async function reopenAccess(_value: string, control: HTMLElement): Promise<void> {
    const opening = present;
    if (!opening) return;
    const { id, city } = opening;
    const path = `/api/employees/${encodeURIComponent(id)}/open-access`;
    const outcome = await openAccess.send({ path, body: { city, id }, control });
    if (!report(host, outcome, "Вход открыт")) return;
    opening.card = { ...opening.card, sign_in: { state: "open", by: [] } };
    if (opening === present) paintCard(opening);
    await rosterChanged();
  }

  function giveLogin(): void {
    if (dialog.isDirty()) host.toast("Сначала сохрани карточку", "warn");
    else if (present) {
      const { id, city } = present;
      dialog.close();
      void globals.openTeamAccessCity(city, { section: "access", employeeId: id });
    }
  }

  bindActions(host, root, {
    click: {
      "employee-login": giveLogin,
      "employee-open-access": reopenAccess,
      "employee-photo": () => elements.empAvaInput.click(),
      "employee-revoke": revokeEmployeeAccess,
      "employee-analytics": () => present && globals.openEmployeeAnalytics(present.card, { city: present.city }),
    },
    change: {
      "employee-photo-file"() {
        const [file] = elements.empAvaInput.files ?? [];
        // Otherwise choosing the same file again would be no change.
        elements.empAvaInput.value = "";
        if (file) holdForm(root, choosePhoto(file));
      },
    },
  });

  /** Green above a number that was typed since would say that the server has that one. */
  function outdateCaption(): void {
    if (elements.employeeCaption.dataset.state === "confirmed") showCaption("");
  }
  form.addEventListener("input", outdateCaption, { signal: host.signal });

  bindPastedPictures(host, root, { take: (pictures) => chooseInto(elements.empAvaInput, pictures) });

  /** Over a card in which something is typed, as from the chat that stands in it, only once that may go. */
  async function open(card: EmployeePrefill = {}): Promise<void> {
    if (dialog.isOpen() && !(await dialog.dismiss())) return;
    const opening: Opening = {
      card,
      id: asText(card.id).trim(),
      city: card.city || card.cityCode || host.city.code(),
      baseline: structuredClone(card._offlineCurrent),
      interviewId: asText(card._hiringInterviewId),
      creationKey: newClientKey(),
      picture: "",
      queuedPicture: "",
      ownKeys: new Set(),
      unsettled: [],
      ended: new AbortController(),
    };
    if (!dialog.open(opening)) return;
    present?.ended.abort();
    present = opening;
    showCaption("");
    paintCard(opening);
    attachSections(opening);
    follow(opening);
  }

  return { open };
}
