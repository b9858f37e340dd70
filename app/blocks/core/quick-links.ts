/*
 * Links the quick links module to the page and publishes its operations as globals in three
 * groups, effects, rights and texts, with the names in each group separated by spaces or line
 * breaks.
 */
import { linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf } from "../untyped";

export function startQuickLinks(): void {
  const links = linkModule({
    name: "TarkelQuickLinks",
    file: "quick-links",
    load: "start",
    publishReady: true,
    bridge: forwardWords("getState ensureCities readJsonSafe escapeHtml showToast askPrompt"),
  });
  exposeUntyped(
    operationsOf(links, {
      effects: `loadQuickLinks syncQuickLinksForDocuments renderQuickLinks onQuickLinkClick saveCustomLinks
        addCustomLink editCustomLink shareQuickLinks editQuickLink`,
      rights: "canManageQuickLinks",
      texts: "quickLinkSlot quickLinkCurrentValue",
    }),
  );
}
