/*
 * Checks that the cabinet's chats tab puts up a notice instead of the chat while a manager views
 * somebody else's cabinet.
 */
import { expect, test } from "vitest";
import { globals } from "../../lib/globals";
import { find } from "../../page/page.fixture";
import { mountScreen } from "../../tests/support/mount-screen";

test("a manager who looks at a photographer's cabinet is not shown their own letters there", async () => {
  document.body.insertAdjacentHTML("beforeend", '<div id="portalViews"></div>');
  await mountScreen("chat.tab", "manager");
  // The tab reads this when it opens, so it has to be set before open.
  globals.state.portalAs = "101";
  const tab = await globals.portalChatsTab?.();
  await tab?.open({ signal: new AbortController().signal });
  expect(find("#portalTeamChatRoot").textContent).toContain("Личная переписка недоступна");
});
