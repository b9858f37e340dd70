// The name and the photo.
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { isUntouched } from "../../../lib/dom/patch-fields";
import { globals } from "../../../lib/globals";
import { asRecord, asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { readDataUrl } from "../../../lib/screen/files/content";
import { bindPastedPictures, chooseInto } from "../../../lib/screen/files/intake";
import { holdForm } from "../../../lib/screen/files/making";
import { shrinkPicture } from "../../../lib/screen/files/picture";
import { createForm } from "../../../lib/screen/form";
import { fieldOf } from "../../../lib/screen/form-fields";
import { paintAvatar, storedPhoto } from "../../../lib/screen/own-avatar";
import { keepProfileGround } from "../offline-ground";
import { amendProfile } from "./amend-profile";
import { paintProfileRole } from "./identity";

/**
 * The side handed to `shrinkPicture`, which is asked for a square.
 */
const PHOTO_SIDE = 256;

/**
 * Binds the form once. Picking and removing a photo only change `pendingAvatar` and the preview;
 * the choice goes to the server with the name, when the form is sent.
 */
export function createPersonalForm(host: Host) {
  const { state } = host;
  const {
    profileDialog,
    profileForm: form,
    profileRole,
    avatarPreview,
    avatarPending,
    avatarInput,
    avatarPickButton,
    avatarRemoveButton,
  } = findElements({
    profileDialog: "element",
    profileForm: "form",
    profileRole: "element",
    avatarPreview: "element",
    avatarPending: "element",
    avatarInput: "input",
    avatarPickButton: "button",
    avatarRemoveButton: "button",
  });
  /** A data URL that is not saved yet; null for a photo that is to be removed. */
  let pendingAvatar: string | null | undefined;
  // Goes up with each picked photo and each removal, so that slow processing can't bring back an
  // outdated one. If photo 1 is ready after photo 2 was picked, it compares 1 with 2 and is
  // dropped.
  let newestChoice = 0;

  // Asked anew at each use, not once at the start. Where no observer mode is present, the form can
  // be written.
  const isReadOnly = () => globalThis.TarkelObserverMode?.isReadOnly() === true;

  function renderAvatarPreview(): void {
    // `undefined` falls back to the stored photo, while `null` must stay `null`: with `??` here a
    // removed photo would show again until it is saved.
    const photo = pendingAvatar === undefined ? storedPhoto(state.profile) : pendingAvatar;
    paintAvatar(state.profile, avatarPreview, photo);
    avatarRemoveButton.hidden = !photo;
    avatarPending.hidden = pendingAvatar === undefined;
  }

  /** Only the field's default is set, so a name that is being typed stays. */
  function show(): void {
    Object.assign(fieldOf(form, "full_name"), { defaultValue: state.profile?.full_name ?? "", readOnly: isReadOnly() });
    for (const part of form.querySelectorAll("[data-writers-only]")) part.toggleAttribute("hidden", isReadOnly());
    form.querySelector("[data-observers-only]")?.toggleAttribute("hidden", !isReadOnly());
    paintProfileRole(profileRole, state);
    renderAvatarPreview();
    globals.updateSidebarUser();
  }

  async function takeChosenPhoto(): Promise<void> {
    const [file] = avatarInput.files ?? [];
    if (!file || isReadOnly()) return;
    const choice = ++newestChoice;
    try {
      const photo = await readDataUrl(await shrinkPicture(file, { side: PHOTO_SIDE, square: true }));
      if (choice !== newestChoice) return;
      pendingAvatar = photo;
      renderAvatarPreview();
    } catch {
      host.toast("Не удалось обработать фото", "error");
    } finally {
      // An emptied input reports a change even when the same file is picked again.
      avatarInput.value = "";
    }
  }

  function removeAvatar(): void {
    newestChoice++;
    // Without a stored photo there is nothing to remove on the server, so dropping a fresh choice
    // goes back to "no change" and not to `null`.
    pendingAvatar = storedPhoto(state.profile) ? null : undefined;
    renderAvatarPreview();
    // The preview has just hidden the remove button, which would leave the keyboard focus nowhere.
    avatarPickButton.focus();
  }

  const save = createCommand(host, {
    keyField: false,
    failure: "Не удалось сохранить профиль",
    unanswered: "Сервер не ответил. Проверь подключение и сохрани ещё раз",
  });
  createForm(host, form, {
    read(fields) {
      fields.text("full_name", "Укажи имя и фамилию");
      const name = fieldOf(form, "full_name");
      // Whoever changes only the photo here may have changed the name on another device.
      const before = isUntouched(name) ? {} : { full_name: state.profile?.full_name ?? "" };
      return { full_name: fields.exact("full_name"), avatar: pendingAvatar, before };
    },
    send: async (body) => (isReadOnly() ? undefined : save.send({ path: "/api/profile", body })),
    success: "Профиль сохранён",
    done(outcome, { values: sent }) {
      // After any other outcome the pending photo and the typed name are left as they are, for
      // another try.
      if (outcome.kind !== "accepted") return;
      // Some servers say no more than that it is done.
      const avatar = sent.avatar === undefined ? state.profile?.avatar_version : sent.avatar && Date.now();
      // A field that the reply leaves out takes the value worked out here: the name as sent, and
      // for the photo the old version if it was untouched, `null` if it was removed, or the
      // present time if it is new.
      const { full_name = sent.full_name, avatar_version = avatar } = asRecord(outcome.reply.user);
      amendProfile(host, { full_name: asText(full_name), avatar_version: asText(avatar_version) });
      // A photo picked while the save was running differs from the sent one and stays pending.
      if (pendingAvatar === sent.avatar) pendingAvatar = undefined;
      // The name too is reset only if nobody typed on meanwhile. The reset has to come before
      // `show`, which sets just the default: a field that was edited would not follow it.
      if (fieldOf(form, "full_name").value === sent.full_name) form.reset();
      show();
      keepProfileGround(host);
    },
  });

  avatarInput.addEventListener("change", () => holdForm(form, takeChosenPhoto()));
  bindPastedPictures(host, profileDialog, { take: (pictures) => chooseInto(avatarInput, pictures) });
  avatarPickButton.addEventListener("click", () => avatarInput.click());
  avatarRemoveButton.addEventListener("click", removeAvatar);

  return { show };
}
