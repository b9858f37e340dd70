// The name and the photo.
import { asRecord, asText } from "../../../lib/parse";
import { fieldOf, isAccepted, isSending, sendForm, showProblem } from "../settings-form";
import { amendProfile, type ProfileBridge, post } from "./bridge";
import { renderProfileChip } from "./identity";
import { paintAvatar, storedPhoto } from "../../../lib/screen/own-avatar";

const PHOTO_SIDE = 256;

export function createPersonalForm(bridge: ProfileBridge) {
  const state = bridge.getState();
  const elements = bridge.getElements();
  /** A data URL that is not saved yet; null for a photo that is to be removed. */
  let pendingAvatar: string | null | undefined;
  let newestChoice = 0;

  const isReadOnly = () => globalThis.TarkelObserverMode?.isReadOnly() === true;

  function renderAvatarPreview(): void {
    const photo = pendingAvatar === undefined ? storedPhoto(state.profile) : pendingAvatar;
    paintAvatar(state.profile, elements.avatarPreview, photo);
    elements.avatarRemoveButton?.toggleAttribute("hidden", !photo);
    elements.avatarPending?.toggleAttribute("hidden", pendingAvatar === undefined);
  }

  /** Only the field's default is set, so a name that is being typed stays. */
  function show(): void {
    const form = elements.profileForm;
    if (!form) return;
    Object.assign(fieldOf(form, "full_name"), { defaultValue: state.profile?.full_name ?? "", readOnly: isReadOnly() });
    for (const part of form.querySelectorAll("[data-writers-only]")) part.toggleAttribute("hidden", isReadOnly());
    form.querySelector("[data-observers-only]")?.toggleAttribute("hidden", !isReadOnly());
    renderProfileChip(bridge);
    renderAvatarPreview();
    bridge.updateSidebarUser();
  }

  async function handleAvatarFile({ target }: { target: unknown }): Promise<void> {
    const input = asRecord(target);
    const [file] = input.files instanceof FileList || Array.isArray(input.files) ? input.files : [];
    if (!(file instanceof Blob) || isReadOnly()) return;
    const choice = ++newestChoice;
    try {
      const photo = await bridge.resizeImage(file, PHOTO_SIDE);
      if (choice !== newestChoice) return;
      pendingAvatar = photo;
      renderAvatarPreview();
    } catch {
      bridge.showToast("Не удалось обработать фото", "error");
    } finally {
      input.value = "";
    }
  }

  function removeAvatar(): void {
    newestChoice++;
    pendingAvatar = storedPhoto(state.profile) ? null : undefined;
    renderAvatarPreview();
    elements.avatarPickButton?.focus();
  }

  async function submitProfile(event?: Event): Promise<void> {
    event?.preventDefault();
    const form = elements.profileForm;
    if (!form || isSending(form) || isReadOnly()) return;
    const nameField = fieldOf(form, "full_name");
    const sent = { full_name: nameField.value, avatar: pendingAvatar };
    if (!sent.full_name.trim()) return showProblem(form, "Укажи имя и фамилию", "full_name");

    const answer = await sendForm(form, () => post(bridge, "/api/profile", sent));
    if (!answer) return showProblem(form, "Сервер не ответил. Проверь подключение и сохрани ещё раз");
    if (!isAccepted(answer)) return showProblem(form, answer.reply.error || "Не удалось сохранить профиль");

    const user = asRecord(answer.reply.user);
    amendProfile(bridge, { full_name: asText(user.full_name), avatar_version: asText(user.avatar_version) });
    if (pendingAvatar === sent.avatar) pendingAvatar = undefined;
    if (nameField.value === sent.full_name) form.reset();
    show();
    bridge.showToast("Профиль сохранён", "success");
  }

  return { show, renderAvatarPreview, handleAvatarFile, removeAvatar, submitProfile };
}
