import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import type { ArenaModel } from "../model";

export function duelAuditHistoryHtml({ management }: ArenaModel): Html {
  return html`<section>${management.error}</section>`;
}
