import type { Host } from "../../../contracts/host";
import { whileDisabled } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { paint } from "../../../lib/dom/paint";
import { asText, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { readDataUrl } from "../../../lib/screen/files/content";
import { shrinkPicture } from "../../../lib/screen/files/picture";
import { avatarHtml } from "../../../lib/screen/look/person";
import { isFailed } from "../../../lib/screen/outcome";
import { myUrl, portalPerson, refusesInPreview } from "../cabinet";
import { lockInPreview } from "./forms";
import { followQueued } from "./queued";
import { canQueue, type Profile } from "./record";
import { statusLine } from "./status-line";

const AVATAR_PATH = "/api/my/avatar";
const OPERATION = "employee.self-avatar";
const LARGEST_FILE_BYTES = 12 * 1024 * 1024;
const WAITING = "Фото сохранено на устройстве · ожидает подтверждения сервера";

async function prepare(file: File): Promise<string> {
  try {
    return await readDataUrl(await shrinkPicture(file, { side: 720, square: true }));
  } catch (cause) {
    throw new Error("Не удалось прочитать фото", { cause });
  }
}

export function createPhoto(host: Host, reload: () => Promise<unknown>) {
  const { profileAvatarPreview, profileAvatarInput, profileAvatarChoose, profileAvatarRemove, profileAvatarStatus } =
    findElements({
      profileAvatarPreview: "element",
      profileAvatarInput: "input",
      profileAvatarChoose: "button",
      profileAvatarRemove: "button",
      profileAvatarStatus: "element",
    });
  const controls = [profileAvatarInput, profileAvatarChoose, profileAvatarRemove];
  const command = createCommand(host, { failure: "Не удалось сохранить фото" });
  const say = statusLine(profileAvatarStatus);
  let context: Profile["context"];

  const queued = followQueued(host, {
    where: (body) => body.offlineOperation === OPERATION,
    say,
    texts: { waiting: WAITING, confirmed: "Фото сохранено на сервере ✓" },
    onChange: (hasEnded) => hasEnded && void reload(),
  });

  function renderMyProfileAvatar(): void {
    const { full_name, has_avatar, avatar_version } = portalPerson();
    const photo = has_avatar ? myUrl(AVATAR_PATH, { v: asText(avatar_version || Date.now()) }) : "";
    paint(profileAvatarPreview, avatarHtml({ name: full_name || "Фотограф", photo, size: "lg" }));
    profileAvatarRemove.hidden = !has_avatar;
  }

  async function send(file: File | undefined): Promise<void> {
    say(file ? "Готовлю фото…" : "Удаляю…");
    const body = { avatar: file ? await prepare(file) : null };
    const offline =
      context && (await canQueue()) ? { ...context, operation: OPERATION, title: "Мой аватар" } : undefined;
    await queued.replaceRefused();
    say("Сохраняю…");
    const outcome = await command.send({ path: myUrl(AVATAR_PATH), body, offline });
    if (isFailed(outcome)) return say(outcome.message, "is-err");
    if (outcome.kind === "queued") return say(WAITING);
    say(file ? "Фото обновлено ✓" : "Фото удалено ✓", "is-ok");
    host.toast(file ? "Аватар обновлён" : "Аватар удалён", "success");
    await reload();
  }

  /** Without a file it removes the photo. */
  async function saveMyAvatar(file?: File): Promise<void> {
    if (refusesInPreview(host)) return;
    try {
      if (file && file.size > LARGEST_FILE_BYTES) return say("Файл больше 12 МБ", "is-err");
      await whileDisabled(controls, () => send(file));
    } catch (error) {
      say(errorMessage(error, "Не удалось прочитать фото"), "is-err");
    } finally {
      profileAvatarInput.value = "";
    }
  }

  function onPicked(): void {
    const file = profileAvatarInput.files?.[0];
    if (file) void saveMyAvatar(file);
  }

  profileAvatarInput.addEventListener("change", onPicked, { signal: host.signal });
  bindActions(host, profileAvatarChoose, { click: { "avatar-choose": () => profileAvatarInput.click() } });
  bindActions(host, profileAvatarRemove, { click: { "avatar-remove": () => saveMyAvatar() } });

  return {
    open(): void {
      lockInPreview(controls);
      renderMyProfileAvatar();
    },
    paint(profile: Profile | undefined): void {
      context = profile?.context;
      renderMyProfileAvatar();
    },
  };
}
