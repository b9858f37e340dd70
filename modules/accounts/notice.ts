import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { topDialog } from "../../lib/dom/modal-dialog";
import { ACCOUNT_CHANGING, isAccountChanging } from "../../lib/net/account-change";

/** The tab that changes the account is on its way to a new page. Only if it stays is there something to explain. */
const OWN_CHANGE_MS = 3000;

/** Nothing behind an open dialog can be pressed. */
function place(notice: HTMLElement): void {
  const dialog = topDialog();
  const home = dialog ?? document.body;
  if (notice.parentElement === home) return;
  if (dialog) dialog.prepend(notice);
  else home.append(notice);
}

function showNotice(): void {
  if (document.getElementById("accountChanged")) return;
  const notice = html`<div id="accountChanged" class="account-changed" role="alert">
    ${icon("users")}
    <p><strong>Аккаунт на этом устройстве меняется</strong> <span>Эта вкладка больше ничего не отправляет. Обнови её, чтобы продолжить</span></p>
    <button type="button" class="btn btn-main">Обновить страницу</button>
  </div>`;
  document.body.insertAdjacentHTML("beforeend", notice.markup);
  const shown = document.getElementById("accountChanged");
  if (!shown) return;
  place(shown);
  globalThis.TarkelIcons?.hydrate(shown);
  shown.querySelector("button")?.addEventListener("click", () => location.reload());
  for (const change of ["toggle", "close"]) document.addEventListener(change, () => place(shown), { capture: true });
}

/** Tells every tab why it no longer saves. */
export function warnOfChange(signal: AbortSignal): void {
  addEventListener("storage", ({ key }) => key === ACCOUNT_CHANGING && showNotice(), { signal });
  addEventListener(ACCOUNT_CHANGING, () => setTimeout(showNotice, OWN_CHANGE_MS), { signal });
  if (isAccountChanging()) showNotice();
}
