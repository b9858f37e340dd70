// The reports that the server makes as files. It starts for every manager: a request may wait from an earlier visit,
// and signing out must take the files away.
import { warnOnFailure } from "../../lib/async";
import { defineEntry } from "../../lib/define-entry";
import { closest } from "../../lib/dom/dom";
import { createDownloads } from "./download";
import { createFilesCard } from "./files-card";
import { forgetExports } from "./store";

declare global {
  interface Globals {
    /** Says the outcome in a toast, and never rejects. */
    downloadExactExport(url: string, fileName: string): Promise<void>;
    /** The dialog of the files on this device. Answers whether it opened. */
    openSavedExports(): Promise<boolean | undefined>;
  }
}

export default defineEntry({
  offers: ["downloadExactExport", "openSavedExports"],
  startsFor: ["manager"],
  mount(host) {
    const { signal } = host;
    const { renderExports, withdraw, openSavedExports } = createFilesCard(host, () => resumeExports());
    const { downloadExactExport, resumeExports } = createDownloads(host, renderExports);

    function forget(): void {
      withdraw();
      warnOnFailure("[exports] the files were not erased", forgetExports);
    }

    addEventListener("online", resumeExports, { signal });
    addEventListener("tarkel:account-changing", forget, { signal });
    // Before the link acts: afterwards nobody is signed in whose files could be named.
    addEventListener("click", (event) => closest(event, 'a[href="/logout"]') && forget(), { signal, capture: true });
    addEventListener("tarkel:offline-access-paused", withdraw, { signal });
    addEventListener("tarkel:offline-reads-invalidated", withdraw, { signal });
    addEventListener("tarkel:offline-preference-changed", renderExports, { signal });
    return { start: resumeExports, downloadExactExport, openSavedExports };
  },
});
