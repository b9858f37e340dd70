// The name and the photo.

import { findElements } from "../../../lib/dom/elements";
import { asRecord, asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { readDataUrl } from "../../../lib/screen/files/content";
import { shrinkPicture } from "../../../lib/screen/files/picture";
import { createForm } from "../../../lib/screen/form";
import { fieldOf } from "../../../lib/screen/form-fields";
import { paintAvatar, storedPhoto } from "../../../lib/screen/own-avatar";
import { keepProfileGround } from "../offline-ground";
import { amendProfile, type ProfileBridge } from "./bridge";
import { renderProfileChip } from "./identity";

const PHOTO_SIDE = 256;

export function createPersonalForm(bridge: ProfileBridge) {
  const state = bridge.getState();
  const elements = bridge.getElements();
  const { profileForm: form } = findElements({ profileForm: "form" });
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
    Object.assign(fieldOf(form, "full_name"), { defaultValue: state.profile?.full_name ?? "", readOnly: isReadOnly() });
    for (const part of form.querySelectorAll("[data-writers-only]")) part.toggleAttribute("hidden", isReadOnly());
    form.querySelector("[data-observers-only]")?.toggleAttribute("hidden", !isReadOnly());
    renderProfileChip(bridge);
    renderAvatarPreview();
    bridge.updateSidebarUser();
  }

  async function takeChosenPhoto(input: HTMLInputElement): Promise<void> {
    const [file] = input.files ?? [];
    if (!file || isReadOnly()) return;
    const choice = ++newestChoice;
    try {
      const photo = await readDataUrl(await shrinkPicture(file, { side: PHOTO_SIDE, square: true }));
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

  const save = createCommand(bridge.host, {
    keyField: false,
    failure: "Не удалось сохранить профиль",
    unanswered: "Сервер не ответил. Проверь подключение и сохрани ещё раз",
  });
  createForm(bridge.host, form, {
    read(fields) {
      fields.text("full_name", "Укажи имя и фамилию");
      return { full_name: fields.exact("full_name"), avatar: pendingAvatar };
    },
    send: async (body) => (isReadOnly() ? undefined : save.send({ path: "/api/profile", body })),
    success: "Профиль сохранён",
    done(outcome, { values: sent }) {
      if (outcome.kind !== "accepted") return;
      // Some servers say no more than that it is done.
      const avatar = sent.avatar === undefined ? state.profile?.avatar_version : sent.avatar && Date.now();
      const { full_name = sent.full_name, avatar_version = avatar } = asRecord(outcome.reply.user);
      amendProfile(bridge, { full_name: asText(full_name), avatar_version: asText(avatar_version) });
      if (pendingAvatar === sent.avatar) pendingAvatar = undefined;
      if (fieldOf(form, "full_name").value === sent.full_name) form.reset();
      show();
      keepProfileGround(bridge.host);
    },
  });

  return { show, renderAvatarPreview, takeChosenPhoto, removeAvatar };
}
