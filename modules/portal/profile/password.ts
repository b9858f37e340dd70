import type { Host } from "../../../contracts/host";
import type { CabinetAccount } from "../../../contracts/portal-profile";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import { myUrl, portalProfileReadOnly, refusesInPreview } from "../cabinet";
import { lockInPreview, onSubmit } from "./forms";
import { parseAccount } from "./record";
import { statusLine } from "./status-line";

const SHORTEST_PASSWORD = 8;

/** A new password ends the other sessions, so `onChanged` reads their list again. */
export function createPassword(host: Host, onChanged: () => Promise<unknown>) {
  const page = findElements({
    portalPasswordForm: "form",
    profilePasswordLogin: "element",
    profilePasswordHint: "element",
    profilePasswordNew: "input",
    profilePasswordRepeat: "input",
    profilePasswordSave: "button",
    profilePasswordStatus: "element",
    profileTelegramRecoveryState: "element",
    profileRecoverPassword: "a",
  });
  const command = createCommand(host, { failure: "Не удалось сохранить пароль", keyField: false });
  const say = statusLine(page.profilePasswordStatus);
  let account = parseAccount(undefined);

  function renderMyPasswordAccount(next: CabinetAccount): void {
    account = next;
    const { username, has_password, telegram_verified } = account;
    const hint = has_password
      ? "Пароль уже установлен. Новый пароль заменит текущий."
      : "Создай пароль, чтобы входить в кабинет даже без Telegram.";
    const recovery = telegram_verified
      ? "Telegram подтверждён — можно безопасно сменить пароль"
      : "Сначала подтверди Telegram через карточку сотрудника";
    paint(page.profilePasswordLogin, html`${username ? typed(`@${username}`) : "Сначала сохрани Telegram"}`);
    paintText(page.profilePasswordHint, hint);
    paintText(page.profileTelegramRecoveryState, recovery);
    page.profileRecoverPassword.hidden = !telegram_verified || portalProfileReadOnly();
  }

  function refuse(field: HTMLInputElement, reason: string): void {
    say(reason, "is-err");
    field.focus();
  }

  async function saveMyPassword(): Promise<void> {
    if (refusesInPreview(host) || command.isSending()) return;
    const body = { password: page.profilePasswordNew.value, password_repeat: page.profilePasswordRepeat.value };
    if (body.password.length < SHORTEST_PASSWORD) return refuse(page.profilePasswordNew, "Минимум 8 символов");
    if (body.password !== body.password_repeat) return refuse(page.profilePasswordRepeat, "Пароли не совпадают");
    say("Сохраняю…");
    const outcome = await command.send({ path: myUrl("/api/my/password"), body, control: page.profilePasswordSave });
    if (isFailed(outcome)) return say(outcome.message, "is-err");
    if (outcome.kind !== "accepted") return;
    renderMyPasswordAccount(parseAccount(outcome.reply.account ?? { ...account, has_password: true }));
    page.portalPasswordForm.reset();
    say("Пароль сохранён ✓", "is-ok");
    host.toast("Пароль кабинета обновлён", "success");
    await onChanged();
  }

  onSubmit(host, page.portalPasswordForm, saveMyPassword);
  return { open: () => lockInPreview(page.portalPasswordForm.elements), paint: renderMyPasswordAccount };
}
