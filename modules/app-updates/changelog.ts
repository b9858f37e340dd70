/*
 * Reads the version history from a JSON asset and paints it as a card with one tab for the web
 * interface and one for the app. load fetches both lists at once and repaints when it ends; show
 * only switches the tab and repaints. The entries, the running read and the chosen tab live in the
 * closure of createChangelog, so they outlast each repaint.
 */
import type { ChangelogEntry } from "../../contracts/app-updates";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { exchange } from "../../lib/net/api";
import { asRecords, asText } from "../../lib/parse";
import { segmentsHtml } from "../../lib/screen/look/controls";
import { panelHtml } from "../../lib/screen/look/panels";

type Tab = "web" | "apk";
type Entry = Record<keyof ChangelogEntry, string>;

/**
 * Turns each field into text, so the templates need no checks of their own. The order of the file
 * is kept; nothing is sorted.
 */
function entriesOf(list: unknown): Entry[] {
  return asRecords(list).map(({ v, date, time, text }) => ({
    v: asText(v),
    date: asText(date),
    time: asText(time),
    text: asText(text),
  }));
}

/** Read once for the page's life; after a failure the next opening asks again. */
export function createChangelog({ transport }: Host, repaint: () => void) {
  // Undefined until a read succeeds, which differs from an empty list: the first shows as
  // unavailable, the second as empty.
  let entries: Record<Tab, Entry[]> | undefined;
  let reading: Promise<void> | undefined;
  let tab: Tab = "web";

  async function read(): Promise<void> {
    const path = `/assets/changelog.json?t=${Date.now()}`;
    // A failed request becomes undefined, so load does not reject because of it and entries stays
    // unset for another try.
    const answer = await exchange(transport, path, { cache: "no-store" }).catch(() => undefined);
    if (answer?.response.ok && !answer.reply.receiptUnknown) {
      entries = { web: entriesOf(answer.reply.web), apk: entriesOf(answer.reply.apk) };
    }
  }

  function listHtml(): Html {
    // Without entries, a read under way means loading, and none means that the last one failed or
    // has not begun.
    if (!entries) return html`<p class="caption">${reading ? "Загружаю…" : "История недоступна"}</p>`;
    if (!entries[tab].length) return html`<p class="caption">Пусто</p>`;
    return html`${entries[tab].map(
      ({ v, date, time, text }) => html`<article class="about-version">
        <header><strong>${typed(tab === "web" ? `v${v}` : v)}</strong><span class="note">${typed([date, time].filter(Boolean).join(" · "))}</span></header>
        <p>${text}</p>
      </article>`,
    )}`;
  }

  return {
    // Gives nothing back once the entries are held. Calls made during a read share its promise, so
    // the file is not asked for twice at once.
    load(): Promise<void> | undefined {
      if (entries) return undefined;
      // Only the end of the read repaints; the caller paints after calling load to show that it is
      // loading.
      reading ??= read().finally(() => {
        reading = undefined;
        repaint();
      });
      return reading;
    },
    // Any value other than "apk" selects the web tab, so tab is always a valid key of entries.
    show(wanted: string): void {
      tab = wanted === "apk" ? "apk" : "web";
      repaint();
    },
    cardHtml: (): Html =>
      panelHtml({
        title: "📜 История версий",
        note: segmentsHtml({
          label: "Чья история",
          mark: "data-hist-tab",
          chosen: tab,
          choices: [
            { value: "web", label: "Веб" },
            { value: "apk", label: "Приложение" },
          ],
        }),
        body: html`<div id="aboutHistList" class="about-versions">${listHtml()}</div>`,
      }),
  };
}
