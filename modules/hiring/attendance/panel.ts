// Who answers for the city's interviews. The lists only say so; the choice is made in «Команда и доступы».
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { findInSight } from "../../../lib/dom/in-sight";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import type { Commands } from "./commands";
import { controlHtml, createPainter, unconfirmedHtml } from "./controls";
import type { Desk, Editor } from "./desk";
import type { Reads } from "./reads";
import type { CityDuty } from "./replies";

const SETTINGS_SECTION = "#teamAccessRegionalSection";

function panelHost({ state }: Host): Element | null {
  const within = state.route === "settings" ? `${SETTINGS_SECTION}:not([hidden])` : ".hiring-page:not([hidden])";
  // Gives null when no host is in sight, which `render` treats as a screen without the panel.
  const [place = null] = findInSight(`${within} [data-hiring-attendance-host]`);
  return place;
}

function holderHtml({ assignment, cityTitle }: CityDuty): Html {
  const { responsibleName, responsiblePrincipal, status, enforcementStatus } = assignment;
  return html`<div class="ha-holder">
    <h2 class="caption">Ответственный за собеседования</h2>
    <p>
      <strong>${responsibleName || responsiblePrincipal || "Не назначен"}</strong> · <span>${cityTitle}</span>
      ${status === "requires_attention" && html`· <span class="ha-attention">Требует внимания</span>`}
      ${enforcementStatus === "pending_policy" && html`· <span>Контроль ещё не включён</span>`}
    </p>
  </div>`;
}

function optionsHtml({ draft, options }: Editor): Html[] {
  // Right after «Изменить» the options are empty while the draft already names the present holder.
  // The extra entry keeps that choice visible in the select, but `canSave` refuses it until the
  // loaded list contains it.
  const isListed = !draft || options.some(({ principal }) => principal === draft);
  return [
    { principal: "", displayName: "Не назначен" },
    ...options,
    ...(isListed ? [] : [{ principal: draft, displayName: "Текущий выбор — требуется проверка списка" }]),
  ].map(
    ({ principal, displayName }) =>
      html`<option data-key="is-${principal}" value="${principal}" ${principal === draft && "selected"}>${displayName}</option>`,
  );
}

/**
 * One section element serves every screen: `render` moves it to the host in sight and patches its
 * content, so the handlers bound once below stay valid. Presses change the desk's state or call
 * the reads and commands.
 */
export function createPanel(host: Host, desk: Desk, reads: Reads, commands: Commands) {
  const { state } = desk;
  const panel = Object.assign(document.createElement("section"), { className: "panel ha-duty" });
  const draw = createPainter(panel);

  function editorHtml(editor: Editor, { assignment, canManageDuty }: CityDuty): Html {
    const isIdle = !state.flight;
    return html`<div class="ha-editor">
      ${assignment.enforcementStatus === "pending_policy" && html`<p class="caption">После назначения — собеседования с начала сегодняшнего дня по времени города и дальше. Старые неотмеченные записи не добавятся.</p>`}
      <label class="field">
        <span class="field-label">Ответственный за город</span>
        <select class="input" data-ha-control="select" ${!(isIdle && canManageDuty) && "disabled"}>${optionsHtml(editor)}</select>
      </label>
      ${editor.nextOffset !== undefined && controlHtml("more", "Загрузить ещё", isIdle && desk.isUsable("cityLease"))}
      ${controlHtml("cancel", "Отмена", isIdle)}
      ${controlHtml("save", "Сохранить", commands.canSave(), "btn-main")}
    </div>`;
  }

  /** From the lists «Изменить» only leads to the settings. The read that comes every minute need not hold it up, nor fade it. */
  const isReadBehindList = () => state.flight?.kind === "duty" && !panel.closest(SETTINGS_SECTION);

  function panelHtml(city: CityDuty): Html {
    const { editor, error, flight } = state;
    // What is on its way is not yet a problem.
    const held = flight?.kind === "write" ? undefined : desk.heldResponsible(city.city);
    // An expired lease counts as stale only when nothing is under way, since a running read may be
    // about to renew it.
    const isStale = error || (!flight && !desk.isUsable("cityLease"));
    return html`${holderHtml(city)}
      ${city.canManageDuty && !editor && controlHtml("edit", "Изменить", !flight || isReadBehindList(), "btn-sm")}
      ${editor && editorHtml(editor, city)}
      ${held && controlHtml("retry", "Повторить ту же отправку", commands.canSend(held), "btn-sm")}
      ${isStale && controlHtml("refresh", "Обновить", !flight, "btn-sm")}
      <p class="caption ha-status is-problem" role="status">${(error || held) && unconfirmedHtml(error)}</p>`;
  }

  function render(): void {
    globals.syncTeamAccessHiring();
    const place = panelHost(host);
    // An editor that was left behind on another screen or tab would keep every question back.
    if (!place?.closest(SETTINGS_SECTION) || place.closest("[hidden]")) state.editor = undefined;
    // Without a city there is nothing to show, for instance after a change of context or a
    // withdrawn right.
    if (!state.city) return void panel.remove();
    // On a screen without it, it waits where it stands for whoever comes back.
    if (!place) return;
    // Moved only when the host is a different one: putting the same element in again would take
    // the focus from its controls.
    if (panel.parentElement !== place) place.replaceChildren(panel);
    draw(panelHtml(state.city));
  }

  async function leadToSettings(city: string): Promise<void> {
    // An unconfirmed assignment has to be repeated first. While it is held `canSave` is false, so
    // an editor opened for this city could not save anything.
    if (desk.heldResponsible(city))
      return host.toast("Сначала подтвердите прежнее назначение кнопкой «Повторить ту же отправку».", "warn");
    await globals
      .openTeamAccessCity(city, { section: "hiring" })
      .catch(() => host.toast("Не удалось открыть «Команду и доступы». Повторите переход.", "warn"));
  }

  function edit({ city, assignment }: CityDuty): unknown {
    // A city read too long ago is not edited but read again, and the person presses once more.
    // From a list a read under way does not matter, because the press only leads to the settings.
    if (!desk.isUsable("cityLease") && !isReadBehindList()) return reads.refresh();
    if (!panel.closest(SETTINGS_SECTION)) return leadToSettings(city);
    // The revision is fixed here and not updated by later reads, which lets `canSave` notice that
    // somebody else has changed the assignment meanwhile. The list starts empty at offset 0 and is
    // filled by the call below.
    state.editor = {
      draft: assignment.responsiblePrincipal ?? "",
      revision: assignment.revision,
      options: [],
      nextOffset: 0,
    };
    return reads.loadCandidates();
  }

  function cancel(): void {
    state.editor = undefined;
    // After an error the leases are gone, so closing the editor alone would leave a panel that can
    // do nothing; a new read is started instead.
    if (state.error) return void reads.refresh();
    desk.render();
    // An open editor keeps questions back, so the reads get their turn once it is closed.
    reads.pump();
  }

  function retry({ city }: CityDuty): unknown {
    const held = desk.heldResponsible(city);
    // Sends the held intent itself, with its old key, and not a new one built from the editor.
    return held && commands.send(held);
  }

  function choose(draft: string): void {
    if (state.editor) state.editor.draft = draft;
    // Drawn again at once, because whether «Сохранить» is enabled depends on the draft.
    desk.render();
  }

  const presses: Record<string, (city: CityDuty) => unknown> = {
    edit,
    cancel,
    retry,
    more: reads.loadCandidates,
    save: commands.saveAssignment,
    // Wrapped so that the city handed to every press does not reach `refresh` as an argument.
    refresh: () => reads.refresh(),
  };
  bindActions(host, panel, {
    click: { "ha-control": (control) => state.city && presses[control]?.(state.city) },
    change: { "ha-control": (_control, { value }) => choose(value) },
  });
  return { render };
}
