// The best leader of a city and the trailing one, above the podium. A read that fails only leaves them out.
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import type { Reply } from "../../contracts/reply";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { withQuery } from "../../lib/net/api";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { leaderboardMemes } from "../../lib/screen/memes/memes";
import { createRead } from "../../lib/screen/read";
import { exitsText, moneyIn } from "./pieces";
import { parseSlots } from "./reply";

/**
 * Order matters here: managerMemeStrip pairs each place with the reply row of the same index, so
 * row 0 gets the leader's card and row 1 the trailing one. The kind also picks the meme, while
 * hint words the meme's own title.
 */
const PLACES = [
  { kind: "leader", title: "Лучший руководитель", hint: (name: string) => `Лучший руководитель: ${name}` },
  { kind: "last", title: "Догоняющий руководитель", hint: (name: string) => `Догоняющий руководитель: ${name}` },
] as const;

function parseManagers(reply: Reply) {
  // Only the fields that a card uses are read, so these rows are not full leaderboard rows and
  // carry no id, rank or streak.
  const rows = asRecords(reply.awardRows).map(({ employee, citiesCount, exits, revenue }) => ({
    employee: asText(employee),
    citiesCount: asNumber(citiesCount),
    exits: asNumber(exits),
    revenue: asNumber(revenue),
  }));
  return { period: asText(reply.period), currencyCode: asText(reply.currencyCode), slots: parseSlots(reply), rows };
}

function managerMemeStrip({ period, currencyCode, slots, rows }: ReturnType<typeof parseManagers>): Html {
  // The walk goes over the places, not the rows. With a single row the second card is undefined
  // rather than an empty panel, and a third row would be ignored.
  const cards = PLACES.map(({ kind, title, hint }, index) => {
    const row = rows[index];
    return (
      row &&
      html`<div class="panel leaders-manager">
        ${leaderboardMemes.previewHtml({ period, kind, slots, title: hint(row.employee) })}
        <span class="game-words">
          <span class="caption">${title}</span><b>${typed(row.employee)}</b>
        </span>
        <span class="leaders-value"><b class="amount">${moneyIn(currencyCode)(row.revenue)}</b><span class="note">${dotted([`${row.citiesCount} гор.`, exitsText(row.exits)])}</span></span>
      </div>`
    );
  });
  return html`${rows.length > 0 && html`<section class="leaders-managers" aria-label="Руководители">${cards}</section>`}`;
}

export function createManagers(host: Host, period: () => string) {
  const { lbbManagers } = findElements({ lbbManagers: "element" });
  return createRead(host, {
    // The period comes as a function, so each url is built from the filter as it stands then, not
    // as it was at mount.
    url: () => withQuery("/api/gamification/managers", { period: period() }),
    parse: parseManagers,
    // Without data the strip is patched to nothing, which also clears cards painted earlier.
    paint(data) {
      patch(lbbManagers, data ? managerMemeStrip(data) : html``);
      // Hydration has to follow the patch, because the previews it looks for are in the element
      // only from then on.
      leaderboardMemes.hydrate(lbbManagers);
    },
    failure: "Ошибка",
  });
}
