/*
 * Mounts the shortcuts screen in a browser for two logins and checks the number of buttons, the
 * state of the reminder button and the text shown when no chats are saved.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { globals } from "../../lib/globals";
import { mountScreen } from "../../tests/support/mount-screen";

test.each([
  ["manager", 5],
  ["photographer", 8],
])("%s gets %i shortcuts, and is told why one opens nothing", async (login, count) => {
  await mountScreen("offline.shortcuts", login);
  // As in a start without a network, which opens no cabinet.
  globals.state.portalMode = false;
  // The workspace has no id, so no shortcut is dropped for leading to itself: 5 common ones, and 5
  // + 2 + 1 for the photographer.
  const workspace = document.createElement("div");
  document.querySelector("main")?.prepend(workspace);
  workspace.innerHTML = '<div class="hiring-offline-shortcuts"></div>';
  const message = workspace.appendChild(document.createElement("p"));
  await globals.showColdShortcuts(workspace, message);
  expect(workspace.querySelectorAll("button")).toHaveLength(count);
  expect(workspace.querySelector("[data-reminder-shortcut]")?.matches(":disabled")).toBe(login === "photographer");
  await page.getByRole("button", { name: "Чаты без связи" }).click();
  await expect.element(message).toHaveTextContent("Нет сохранённых переписок");
  workspace.remove();
});
