// A photographer's name and Telegram without a network.
import type { Host } from "../../../../contracts/host";
import type { OwnContacts } from "../../../../contracts/own-offline";
import { html, typed } from "../../../../lib/dom/html";
import { paint } from "../../../../lib/dom/paint";
import { asRecord, asText, isRecord } from "../../../../lib/parse";
import { bindActions } from "../../../../lib/screen/actions";
import { fieldOf } from "../../../../lib/screen/form-fields";
import { enqueue } from "../enqueue";
import { readInBackground } from "../read";
import { keyOf, rows } from "../snapshots";
import { isContacts, ownValue } from "../values";
import { openOwnPage } from "./page";

/**
 * The browser's own checks are off, so a name that will not do is refused on submit and explained
 * in the status line. The comparison starts hidden and is shown once the server has answered.
 */
const FORM = html`<form class="form card" novalidate>
    <label class="field">
      <span class="field-label">Фамилия и имя</span>
      <input class="input" name="full_name" maxlength="120" autocomplete="off" required>
    </label>
    <label class="field">
      <span class="field-label">Telegram</span>
      <input class="input" name="telegram" maxlength="80" autocomplete="off" autocapitalize="off" spellcheck="false">
    </label>
    <p class="note">Пустое поле Telegram сохраняет текущий контакт. Для изменения VK, пароля и аватара нужен интернет.</p>
    <div class="conflict" data-own-compared hidden>
      <p></p>
      <div><button class="btn" type="button" data-own-apply>Применить мой вариант к этой версии</button></div>
    </div>
    <div class="actions">
      <button class="btn" type="button" data-own-compare>Сверить с сервером</button>
      <button class="btn btn-main" type="submit">Сохранить на телефоне</button>
    </div>
  </form>`;

/** Only a live answer says what the server holds: the device's own copy would confirm itself. */
async function readContacts(): Promise<OwnContacts | undefined> {
  // A broken line becomes undefined here, which the caller turns into its own message; any other
  // error goes on with its text.
  const response = await readInBackground("profile").catch((error) => {
    // The browser's own words for a line that breaks or never answers are not for the person.
    if (error instanceof DOMException || error instanceof TypeError) return undefined;
    throw error;
  });
  // A body that is not JSON is treated like a reply without fields, and fails the next check.
  const reply = asRecord(await response?.json().catch(() => undefined));
  // The offlineSavedAt field marks an answer that came from a kept copy. It may look complete, yet
  // says nothing about the server now.
  if (!response?.ok || reply.ok !== true || "offlineSavedAt" in reply) return undefined;
  return ownValue("profile", reply)?.offlineProfile.expectedCurrent;
}

/**
 * Opens the shared page and keeps the typed contacts together with the version they were based on.
 * That pair goes into the draft and into the queue, and so lets an edit made on outdated contacts
 * be recognised.
 */
export async function openProfileWorkspace(host: Host): Promise<boolean> {
  const page = await openOwnPage(host, {
    section: "profile",
    title: "Профиль без связи",
    draftTrouble: "Черновик не сохранён. Текст остаётся в поле",
    // One edit at a time: while one waits, the form is locked.
    isHeld: ({ pending }) => pending.length > 0,
    recovered: (fields) => restore(fields),
  });
  if (!page) return false;
  const { workspace, saved: copy, run, keepDraft } = page;
  const { say, isCurrent, signal } = workspace;
  paint(page.fields, FORM);
  const form = page.fields.querySelector("form") as HTMLFormElement;
  const comparison = form.querySelector("[data-own-compared]") as HTMLElement;
  /** The contacts that the edit stands on. */
  let expected = copy.value.offlineProfile.expectedCurrent;
  // What the last comparison read. It becomes the base of the edit only when the person applies
  // it.
  let compared: OwnContacts | undefined;
  // True from the first input until the edit is queued; it keeps a background refresh from
  // replacing the text.
  let isDirty = false;
  let isRefreshing = false;
  // Client key of the edit sent last from this page, by which its confirmation is told from
  // others.
  let sentKey = "";

  const texts = () => ({ full_name: fieldOf(form, "full_name").value, telegram: fieldOf(form, "telegram").value });
  // Reads the base at the moment of the call, so a draft written after apply carries the new one.
  const draft = () => ({ ...texts(), expectedCurrent: expected });

  // Setting values from code fires no input event, so showing contacts neither marks the form as
  // edited nor writes a draft.
  function show({ full_name, telegram }: Record<string, unknown> | OwnContacts): void {
    fieldOf(form, "full_name").value = asText(full_name);
    fieldOf(form, "telegram").value = asText(telegram);
  }

  // Puts a draft back, from an earlier visit or from the queue. Its own base comes with it when it
  // has one; taking the newer contacts instead would hide that they changed since. An earlier
  // comparison no longer fits and is hidden.
  function restore(fields: Record<string, unknown>): void {
    if (isRecord(fields.expectedCurrent)) expected = fields.expectedCurrent as unknown as OwnContacts;
    isDirty = true;
    comparison.hidden = true;
    show(fields);
  }

  const compare = () =>
    run(async () => {
      if (!navigator.onLine) throw new Error("Для сверки текущих контактов нужен интернет. Ваш текст сохранён");
      // The text is kept before the network is asked, as the answer may take long. A full phone
      // does not stop the comparison, since keepDraft reports its failure without throwing.
      await keepDraft(draft());
      compared = await readContacts();
      if (!isCurrent()) return;
      // By now compared is undefined, so a failed comparison also takes the earlier answer away
      // from apply.
      if (!compared) throw new Error("Текущая версия профиля не подтверждена");
      const { full_name, telegram } = compared;
      paint(
        comparison.querySelector("p"),
        html`<span>Сейчас на сервере:</span> ${typed(full_name || "—")} · Telegram: ${typed(telegram || "—")}. <span>Ваш вариант остаётся в полях выше.</span>`,
      );
      comparison.hidden = false;
      say("Проверьте текущие контакты. Применение версии сохранит черновик; отправка — отдельной кнопкой");
    });

  // Changes the base and not the fields. With "Анна Морская" typed and "Анна Лесная" on the
  // server, the edit now says: replace "Анна Лесная" by "Анна Морская". Nothing is sent until the
  // form is submitted.
  const apply = () =>
    run(async () => {
      if (!compared) return;
      expected = compared;
      isDirty = true;
      await keepDraft(draft());
      comparison.hidden = true;
      say("Черновик сверён с показанной версией. Можно сохранить правку в очередь");
    });

  const submit = () =>
    run(async () => {
      // Kept before the queue is tried: if enqueue refuses the contacts, the text stays in the
      // fields and in the draft.
      await keepDraft(draft());
      // The key has to be known before the confirmation comes, or followSent could not recognise
      // the edit.
      sentKey = keyOf(await enqueue("profile-edit", draft()));
      isDirty = false;
      // Cleared after the queue has taken the edit, so there is no moment at which the text is
      // stored nowhere.
      await keepDraft(null);
      say("Сохранено на телефоне · отправим после проверки исходного аккаунта");
    });

  /** What is typed behind the form's own edit stands on it, also before the contacts are read again. */
  function followSent({ detail }: WindowEventMap["tarkel:offline-actions-confirmed"]): void {
    const { full_name, telegram, vk_user_id } = asRecord(detail.receipt.employee);
    const contacts = { full_name, telegram, vk_user_id };
    // Moves the base and leaves the fields alone. After "Анна Первая" is confirmed, a quickly
    // typed "Анна Вторая" stands on "Анна Первая" and not on the name before it. A receipt without
    // proper contacts changes nothing.
    if (sentKey && detail.clientKey === sentKey && isContacts(contacts)) expected = contacts;
  }

  /** An edit has left the queue: the server's contacts take its place, unless somebody is typing. */
  async function refresh(): Promise<void> {
    // Focus anywhere in the form counts as typing, even before the first letter.
    const isFree = () => !page?.isBusy() && !isDirty && isCurrent() && !form.contains(document.activeElement);
    if (!navigator.onLine || isRefreshing || !isFree()) return;
    isRefreshing = true;
    try {
      const before = JSON.stringify(texts());
      const { pending } = await rows();
      // With another edit still waiting, the server's contacts are not yet the ones to show.
      if (pending.some(({ meta }) => meta.kind === "profile-edit")) return;
      const contacts = await readContacts();
      // Asked again after the reads, which may have taken seconds. The comparison of texts also
      // catches a change that left no other trace.
      if (!contacts || !isFree() || JSON.stringify(texts()) !== before) return;
      expected = contacts;
      show(contacts);
    } catch {
      // What is shown stays, and still says what it stands on.
    } finally {
      isRefreshing = false;
    }
  }

  // The draft wins field by field; what it lacks is filled from the saved contacts.
  if (page.draft) restore({ ...expected, ...page.draft });
  else show(expected);
  // Each input writes a draft with the base beside the text. The writes are queued by the page, so
  // none has to be awaited here.
  form.addEventListener("input", () => {
    isDirty = true;
    void keepDraft(draft());
  });
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    void submit();
  });
  bindActions({ ...host, signal }, form, { click: { "own-compare": compare, "own-apply": apply } });
  // The confirmation carries the receipt, so the base can move at once, without a request; the
  // refresh below needs one and may be put off.
  addEventListener("tarkel:offline-actions-confirmed", followSent, { signal });
  addEventListener(
    "tarkel:offline-actions-outbox-changed",
    ({ detail }) => detail?.kind === "profile-edit" && void refresh(),
    { signal },
  );
  // The first paint comes when form and listeners are ready; it draws the cards and locks the
  // fields if an edit already waits.
  await page.paint();
  return true;
}
