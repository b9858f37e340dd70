// Answers whose reply never came stay in sight on every screen, also after a reload.
import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { bindActions } from "../../../lib/screen/actions";
import type { Commands } from "./commands";
import { controlHtml, createPainter } from "./controls";
import type { Desk } from "./desk";
import type { Reads } from "./reads";

/**
 * Keeps one section for the life of the host and puts it into the page only while unconfirmed
 * marks exist. Sending again is left to the person: render only draws, and press is what calls
 * commands.send.
 */
export function createRecovery(host: Host, desk: Desk, reads: Reads, commands: Commands) {
  const { state } = desk;
  const view = Object.assign(document.createElement("section"), { className: "ha-duty ha-pending" });
  const draw = createPainter(view);

  function render(): void {
    const marks = state.pending.filter(({ kind }) => kind === "mark");
    if (!marks.length) return void view.remove();
    // Every answer is in the journal while it travels; that alone is nothing to show.
    if (!view.isConnected && state.flight?.kind === "write") return;
    // Only the first appearance waits for a command to end; a section already in the page is
    // redrawn during one as well.
    if (!view.isConnected) document.body.append(view);
    const buttons = marks.map((intent, place) => {
      const isUnderOwnRights = intent.scopeKey === state.context?.scopeKey;
      const label = isUnderOwnRights ? `Проверить отправку ${place + 1}` : "Права изменились — отправка сохранена";
      // The client key doubles as the control's name, which is how press finds the intent again.
      return controlHtml(intent.body.clientKey, label, commands.canSend(intent), "btn-sm");
    });
    draw(html`<p role="status">${`Отправок без подтверждения: ${marks.length}. Ответы не потеряны; автоматического повтора нет.`}</p>
      ${buttons}${controlHtml("refresh", "Обновить права", !state.flight, "btn-sm btn-quiet")}`);
  }

  function press(key: string): unknown {
    // "refresh" matches no client key and so falls through to a read. A button whose intent has
    // left the journal in the meantime does the same.
    const intent = state.pending.find(({ body }) => body.clientKey === key);
    return intent ? commands.send(intent) : reads.refresh();
  }

  bindActions(host, view, { click: { "ha-control": press } });
  host.signal.addEventListener("abort", () => view.remove());
  return { render };
}
