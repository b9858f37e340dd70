// Name, Telegram and VK. A change waits in the outbox also when online; only a new VK id goes out directly.
import type { Host } from "../../../contracts/host";
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { OwnContacts } from "../../../contracts/own-offline";
import { warnOnFailure } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { loadSecurityOffline } from "../../../lib/net/security-offline";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { endingOf } from "../../../lib/screen/answer";
import { createCommand, type Write } from "../../../lib/screen/command";
import { tellEnding } from "../../../lib/screen/ending";
import { isFailed } from "../../../lib/screen/outcome";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { createSharedFields } from "../../../lib/screen/shared-fields";
import { type Change, changeIn } from "../../../lib/screen/theirs";
import { myUrl, portalProfileReadOnly, refusesInPreview } from "../cabinet";
import { onSubmit } from "./forms";
import { followQueued } from "./queued";
import { canQueue, PROFILE_PATH, type Profile } from "./record";
import { type Say, statusLine } from "./status-line";

const OPERATION = "employee.self-profile";
const KEYS = ["full_name", "telegram", "vk_user_id"] as const;

type Texts = Record<keyof OwnContacts, string>;

/** Also from a pasted link. */
function normalizeTelegramHandle(text: string): string {
  const handle = text
    .replace(/\s/g, "")
    .replace(/^(https?:\/\/)?t\.me\//i, "")
    .replace(/^@+/, "");
  return handle && `@${handle}`;
}

/** A blank handle in a write keeps the present one. */
function textsOf(contacts: OwnContacts | undefined, unsettled: WriteBody = {}): Texts {
  return {
    full_name: asText(unsettled.full_name || contacts?.full_name),
    telegram: asText(unsettled.telegram || contacts?.telegram),
    vk_user_id: asText(contacts?.vk_user_id),
  };
}

/** What the server compares, so that nobody takes back unseen what somebody else has corrected. */
const seenIn = ({ employee: { full_name, telegram, vk_user_id } }: Pick<Profile, "employee">): OwnContacts => ({
  full_name,
  telegram,
  vk_user_id,
});

function savedCopyText(savedAt: number): string {
  return `Сохранённые контакты · ${new Date(savedAt).toLocaleString("ru-RU")} · VK изменяется онлайн`;
}

export function createContacts(host: Host, reload: () => Promise<unknown>) {
  const page = findElements({
    portalProfileForm: "form",
    profileFullName: "input",
    profileTelegram: "input",
    profileVk: "input",
    profileSaveBtn: "button",
    profileRetryBtn: "button",
    profileStatus: "element",
  });
  const fields = { full_name: page.profileFullName, telegram: page.profileTelegram, vk_user_id: page.profileVk };
  const command = createCommand(host, { failure: "Не удалось сохранить" });
  const proposal = createCommand(host, { failure: "Не удалось сохранить предложение" });
  const paintStatus = statusLine(page.profileStatus);

  let latest: Profile | undefined;
  /** The profile that the person saw when they began to type. Against a newer one they would overwrite it unseen. */
  let base: Profile | undefined;
  /** The texts that were last put into the fields or sent from them. */
  let marks = textsOf(undefined);
  let readStatus: ReadStatus | undefined;
  /** What the last save came to. It stands before what the read has to say. */
  let said: Parameters<Say> = [""];
  /** After a refusal the next read shows beside what is typed what somebody else has changed. Saving again stands on that. */
  let facesNext: Change | undefined;
  /** The refused write that the read is to show, whoever has heard of it first. */
  let facing: { id: string; read: Promise<unknown> } | undefined;
  /** The refused write whose text stands in the fields beside what the server holds. */
  let faced: string | undefined;
  const shared = createSharedFields(page.portalProfileForm, host.signal);

  function showStatus(): void {
    const { failure, savedAt } = readStatus ?? {};
    if (said[0]) paintStatus(...said);
    else if (failure) paintStatus(failure.message, "is-err");
    else paintStatus(savedAt === undefined ? "" : savedCopyText(savedAt));
    page.profileRetryBtn.hidden = !failure;
    for (const control of [fields.full_name, fields.telegram, page.profileSaveBtn])
      control.disabled = portalProfileReadOnly();
    fields.vk_user_id.disabled =
      portalProfileReadOnly() || (!base?.context && (savedAt !== undefined || !navigator.onLine));
  }

  const say: Say = (...status) => {
    said = status;
    showStatus();
  };

  const queued = followQueued(host, {
    where: (body) => body.offlineOperation === OPERATION || "expectedAccountPrincipal" in body,
    say,
    texts: {
      waiting: "Сохранено на устройстве · ожидает подтверждения сервера",
      confirmed: "Отправленные контакты подтверждены сервером ✓",
    },
    onChange(hasEnded) {
      const refused = queued.refused();
      if (!refused) facing = undefined;
      if (!hasEnded) return fill();
      if (refused) return void faceRefusal(refused);
      facesNext = undefined;
      void reload();
    },
  });

  function faceRefusal({ id, conflict }: OutboxEntry): Promise<unknown> {
    if (facing?.id === id) return facing.read;
    facesNext = changeIn(asRecord(conflict));
    facing = { id, read: reload() };
    return facing.read;
  }

  function write(texts: Texts): void {
    for (const key of KEYS) if (fields[key].value !== texts[key]) fields[key].value = texts[key];
  }

  function face(change: Change): void {
    faced = queued.refused()?.id;
    marks = textsOf(latest?.employee);
    base = latest;
    shared.meet(() => write(marks), change);
  }

  /** One that was refused before this page: its text comes back over what it stood on. */
  function resume({ body, conflict }: OutboxEntry): void {
    const stoodOn = asRecord(body.expectedCurrent);
    write(textsOf({ ...latest?.employee, ...asRecord(stoodOn.facts ?? stoodOn) } as OwnContacts));
    shared.begin();
    write(textsOf(latest?.employee, body));
    face(changeIn(asRecord(conflict)));
  }

  function fill(): void {
    const next = textsOf(latest?.employee, queued.unsettled());
    const isFree = (key: keyof Texts) =>
      fields[key].value === next[key] ||
      (fields[key].value === marks[key] && (!marks[key] || fields[key] !== document.activeElement));
    if (!KEYS.every(isFree)) return;
    const refused = latest && queued.refused();
    if (refused) {
      if (refused.id !== faced) resume(refused);
      return;
    }
    write(next);
    marks = next;
    base = latest;
    // What waits is not the server's yet.
    if (!queued.unsettled()) shared.begin();
  }

  function normalizeFields(): Texts {
    const texts = {
      full_name: fields.full_name.value.trim().replace(/\s+/g, " "),
      telegram: normalizeTelegramHandle(fields.telegram.value),
      vk_user_id: fields.vk_user_id.value.replace(/\D/g, ""),
    };
    for (const key of KEYS) fields[key].value = texts[key];
    return texts;
  }

  /** Whatever else is typed or pasted leaves at once; the caret keeps its place. */
  function keepVkDigits(): void {
    const field = fields.vk_user_id;
    const digitsOf = (text: string) => text.replace(/\D/g, "");
    const digits = digitsOf(field.value);
    if (digits === field.value) return;
    const caret = digitsOf(field.value.slice(0, field.selectionStart ?? undefined)).length;
    field.value = digits;
    field.setSelectionRange(caret, caret);
  }

  async function refuseVkOffline(vkUserId: string): Promise<never> {
    if (!base?.context || !vkUserId) throw new Error("VK изменяется только онлайн. Текст формы сохранён.");
    await (await loadSecurityOffline()).intent("vk-bind", false, { vkUserId });
    throw new Error(
      "ID VK сохранён как намерение. Проверьте и повторите привязку в карточке после подключения. Контакты остаются в форме.",
    );
  }

  const forgetVk = async () => (await loadSecurityOffline()).intent("vk-bind", true);

  /** An id that was typed without a network comes back into its field. Only the person's press sends it. */
  async function recallVk(): Promise<void> {
    const vkUserId = (await (await loadSecurityOffline()).pendingIntent("vk-bind"))?.vkUserId;
    const field = fields.vk_user_id;
    const isUntouched = field.value === marks.vk_user_id || field.value === vkUserId;
    if (!vkUserId || !navigator.onLine || vkUserId === marks.vk_user_id || !isUntouched) return;
    field.value = vkUserId;
    say("Этот ID VK введён без сети. Проверь и сохрани его");
  }

  function queuedWrite({ employee, context }: Profile, { full_name, telegram }: Texts): Write {
    const body = { full_name, telegram, vk_user_id: employee.vk_user_id };
    if (context)
      return { path: PROFILE_PATH, body, offline: { ...context, operation: OPERATION, title: "Мои контакты" } };
    const expectedCurrent = seenIn({ employee });
    return {
      path: PROFILE_PATH,
      body,
      async enqueue(_body, clientKey) {
        const entry = await globalThis.TarkelPWA?.enqueueOwn("profile-edit", {
          ...body,
          expectedCurrent,
          clientKey,
        });
        if (!entry) throw new Error("Не удалось сохранить на устройстве");
        return entry;
      },
    };
  }

  async function writeOf(texts: Texts): Promise<Write> {
    const changesVk = base !== undefined && texts.vk_user_id !== asText(base.employee.vk_user_id);
    if (changesVk && !navigator.onLine) return refuseVkOffline(texts.vk_user_id);
    const mayQueue = await canQueue();
    if (!mayQueue && !navigator.onLine)
      throw new Error("Нет подтверждённой сохранённой копии профиля. Текст формы сохранён.");
    // Unread, the form's empty VK field would erase the id.
    if (!base) throw new Error("Обнови собственный профиль перед редактированием. Текст формы сохранён.");
    if (mayQueue && !changesVk) return queuedWrite(base, texts);
    const { full_name, telegram, vk_user_id } = texts;
    return {
      path: myUrl(PROFILE_PATH),
      body: { full_name, vk_user_id: vk_user_id || null, ...(telegram && { telegram }), before: seenIn(base) },
    };
  }

  /** A colleague's changes show, and none of them is of a field that was changed here, too. */
  const standsBeside = () => !facesNext && !page.portalProfileForm.querySelector("[data-take-theirs]");

  async function send(texts: Texts, isRepeat = false): Promise<void> {
    const write = await writeOf(texts);
    await queued.replaceRefused();
    say("Сохраняю…");
    const sent = shared.texts();
    const outcome = await (write.offline ? proposal : command).send(write);
    shared.settle(sent, outcome.kind);
    if (isFailed(outcome)) {
      const change = changeIn(outcome.reply);
      if (outcome.kind === "conflict") {
        facesNext = change;
        await reload();
        if (standsBeside() && !isRepeat) return send(normalizeFields(), true);
      }
      throw new Error(change.inShort || outcome.message);
    }
    marks = texts;
    // Whoever saves beside a network has seen which id stands there.
    if (base?.context && navigator.onLine) warnOnFailure("[profile] the VK id stays remembered", forgetVk);
    if (outcome.kind === "queued") {
      say("Сохранено на устройстве · ожидает подтверждения сервера");
      if (!write.offline) void tellEnding(host, outcome.key, { waits: "Контакты сохранены на устройстве" });
      // A new VK id goes out directly, and would overtake what is on its way.
      const ending = navigator.onLine ? await endingOf(host, outcome.key) : undefined;
      if (ending?.state !== "refused" || !ending.entry.conflict || isRepeat) return;
      await faceRefusal(ending.entry);
      if (standsBeside()) await send(normalizeFields(), true);
    } else {
      say("Сохранено на сервере ✓", "is-ok");
      host.toast("Профиль сохранён", "success");
      facesNext = {};
      await reload();
    }
  }

  async function saveMyProfile(): Promise<void> {
    if (refusesInPreview(host) || page.profileSaveBtn.ariaBusy) return;
    const texts = normalizeFields();
    if (!texts.full_name.includes(" ")) {
      say("Укажи фамилию и имя", "is-err");
      return fields.full_name.focus();
    }
    page.profileSaveBtn.ariaBusy = "true";
    await send(texts).catch((error) => say(errorMessage(error, "Не удалось сохранить"), "is-err"));
    page.profileSaveBtn.ariaBusy = null;
  }

  /** The refused save is over once the fields hold what the server does. */
  function dropTaken(): void {
    if (faced && faced === queued.refused()?.id && KEYS.every((key) => fields[key].value === marks[key]))
      warnOnFailure("[profile] a refused save stays in the queue", queued.replaceRefused);
  }

  onSubmit(host, page.portalProfileForm, saveMyProfile);
  fields.vk_user_id.addEventListener("input", keepVkDigits, { signal: host.signal });
  page.portalProfileForm.addEventListener("input", () => queued.unsettled() || say(""), { signal: host.signal });
  page.portalProfileForm.addEventListener("change", dropTaken, { signal: host.signal });

  return {
    recallVk,
    open(): void {
      if (!queued.unsettled()) say("");
    },
    paint(profile: Profile | undefined): void {
      latest = profile;
      base ??= profile;
      if (facesNext && profile) face(facesNext);
      else fill();
      if (profile) facesNext = undefined;
    },
    onStatus(status: ReadStatus): void {
      readStatus = status;
      showStatus();
    },
  };
}
