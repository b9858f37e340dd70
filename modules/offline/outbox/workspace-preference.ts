const CONTROLS = ":is(input, textarea, select, button):not([data-back], [data-close], [data-online], [data-open-crm])";

/** Freezes an open offline workspace when the preference changes under it. What was typed stays, as do the ways out. */
export function offerWorkspacePreference(workspace: HTMLElement, offlineCurrent: () => boolean): void {
  function check(): void {
    if (!workspace.isConnected) removeEventListener("tarkel:offline-preference-changed", check);
    if (!workspace.isConnected || offlineCurrent()) return;
    for (const control of workspace.querySelectorAll(CONTROLS)) control.setAttribute("disabled", "");
    if (workspace.querySelector("[data-offline-preference-status]")) return;
    const status = document.createElement("p");
    status.dataset.offlinePreferenceStatus = "";
    status.setAttribute("role", "status");
    status.textContent =
      "Офлайн-доступ изменён. Введённый текст остаётся в форме. Откройте раздел заново для продолжения";
    workspace.prepend(status);
  }
  addEventListener("tarkel:offline-preference-changed", check);
  check();
}
