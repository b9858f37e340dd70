/*
 * Mounts the settings screen for two logins in turn, in both orders, to show that the second mount
 * keeps neither the markup nor the name of the first.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { mountScreen } from "./mount-screen";

test.each([
  ["manager", "owner"],
  ["owner", "manager"],
])("a mount shows %s's own screen and leaves nothing of it to %s", async (...logins) => {
  for (const login of logins) {
    const { server } = await mountScreen("settings", login);
    expect(document.querySelectorAll("[data-route-page=settings]")).toHaveLength(1);
    await expect
      .element(page.getByLabelText("Имя", { exact: false }).first())
      .toHaveValue(server.account(login).fullName);
  }
});
