// «Объединить дубли». The server decides everything; a merge sends back exactly what its preview allowed.
import type { DuplicateGroup } from "../../../contracts/duplicates";
import type { Html } from "../../../contracts/html";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { cityFacts } from "../../../lib/domain/city";
import { formatAmount } from "../../../lib/domain/money";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createModal } from "../../../lib/screen/modal";
import { isFailed, report } from "../../../lib/screen/outcome";
import { errorStateHtml, skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import { rosterChanged } from "../changes";
import { canUseDupMerge, dupActorScope } from "./access";
import { createFilters } from "./filters";
import { dupMergeResultHtml, groupHtml } from "./list-view";
import type { Panel } from "./preview-view";
import { type MergeResult, parseGroups, parsePreview, parseResult } from "./replies";
import "../../../lib/screen/look/editor.css";

/**
 * Runs the duplicates dialog from reading the groups to merging one of them. Opening reads the
 * list, a press on a group asks the server for a preview, and the preview's token and the person's
 * answers go back with the merge. One open panel per group lives in a map keyed by the main card's
 * id, and render draws the dialog anew from that map, the list, the notice and the filters. A
 * merge needs a preview first, and after it the roster is refreshed before the list is read again.
 */
const cardsOf = ({ keepId, members }: DuplicateGroup) => ({
  keepId,
  dropIds: members.filter(({ isKeep }) => !isKeep).map(({ id }) => id),
});

/**
 * Used for both the preview and the merge. A fresh panel has no preview and no consent, so a
 * preview request can carry the one-person answer but not photoGamif; that joins at the merge,
 * when there is a plan and its box is ticked.
 */
const resolutionsOf = ({ preview, hasConsent, isOnePerson }: Panel) => ({
  ...(preview?.gamificationPlan && hasConsent && { photoGamif: "combine" }),
  ...(isOnePerson && { person: "one" }),
});

export default defineEntry({
  offers: ["openDupMerge"],
  mount(host) {
    const { state } = host;
    const { dupMergeDialog, dupMergeList } = findElements({ dupMergeDialog: "dialog", dupMergeList: "element" });
    /** By the main card's id. A token lives only here, and goes with its panel. */
    const panels = new Map<string, Panel>();
    // What dupActorScope answered at the last readList. listHtml compares it with the present
    // answer and shows a note instead of groups once the two differ.
    let scope = "";
    let notice: MergeResult | undefined;
    let isMerging = false;

    const modal = createModal(host, dupMergeDialog);
    const merging = createCommand(host, { failure: "Не удалось", keyField: false });
    const list = createRead(host, {
      url: () => "/api/employees/duplicates",
      parse: parseGroups,
      onStatus: render,
      failure: "Ошибка",
      tries: 3,
    });
    // A changed search or city closes the open panels, and their previews, tokens and consents go
    // with them.
    const filters = createFilters(host, () => {
      panels.clear();
      render();
    });

    function moneyOf({ city: code }: DuplicateGroup) {
      const { currency, locale } = cityFacts(state.cities, code);
      return (amount: number) => formatAmount(amount, currency, locale);
    }

    function listHtml(): Html {
      const isOwn = scope === dupActorScope(state) && canUseDupMerge(state);
      // Called before the early returns below because it also paints the filter controls. Without
      // data it gets undefined, which disables them while the list is being read or belongs to
      // another scope.
      const visible = filters.narrow(isOwn ? list.data : undefined, isMerging);
      const { failure } = list.status;
      if (!isOwn) return html`<p class="note">Аккаунт или доступ изменился. Откройте поиск дублей заново.</p>`;
      if (failure) return errorStateHtml("Не удалось загрузить данные", { detail: failure.message });
      if (!list.data) return html`<p class="note">Ищу совпадения в доступных городах…</p>${skeletonHtml()}`;
      const groups = visible.map((group) => groupHtml(group, panels.get(group.keepId), moneyOf(group)));
      return html`${notice && dupMergeResultHtml(notice)}${groups.length ? groups : emptyHtml({ icon: "users", title: filters.emptyText() })}`;
    }

    function render(): void {
      patch(dupMergeList, listHtml());
    }

    async function readList(result?: MergeResult): Promise<void> {
      // Compared before scope is overwritten on the next line. A reload under the same scope, such
      // as the one after a merge, thus keeps the search and the city.
      if (scope !== dupActorScope(state)) filters.reset();
      scope = dupActorScope(state);
      notice = result;
      panels.clear();
      list.clear();
      await list.load();
    }

    async function previewDupGroup(group: DuplicateGroup, { isOnePerson }: Panel = {}): Promise<void> {
      // A new object, so an earlier preview, error or consent does not carry over. The reply is
      // written into this object, and a late one for a panel that was closed or replaced since
      // does not show.
      const panel: Panel = { isOnePerson };
      const body = { ...cardsOf(group), conflictResolutions: resolutionsOf(panel) };
      panels.set(group.keepId, panel);
      render();
      // A command of its own: a preview that is still on its way for a panel that is gone must not stand in for this one.
      const checking = createCommand(host, { failure: "Не удалось проверить объединение", keyField: false });
      const outcome = await checking.send({ path: "/api/employees/merge/preview", body });
      if (outcome.kind === "accepted") panel.preview = parsePreview(outcome.reply, body.dropIds.length);
      if (isFailed(outcome)) panel.error = outcome.message;
      render();
    }

    async function mergeDupGroup(group: DuplicateGroup, panel?: Panel): Promise<void> {
      // isMerging is shared by the groups: while one merge runs, a press in another group does
      // nothing either.
      if (!panel?.preview || isMerging) return;
      const { previewToken } = panel.preview;
      isMerging = true;
      panel.merge = { state: "running" };
      render();
      try {
        const outcome = await merging.send({
          path: "/api/employees/merge",
          body: { ...cardsOf(group), previewToken, conflictResolutions: resolutionsOf(panel) },
        });
        if (isFailed(outcome)) panel.merge = { state: "failed", message: outcome.message };
        // After a failure the panel keeps its preview and token, so the next press can send the
        // same merge again without a new check.
        if (!report(host, outcome) || outcome.kind !== "accepted") return;
        const result = parseResult(outcome.reply);
        panel.merge = { state: "done" };
        render();
        host.toast(
          `Объединено: ${result.merged} ${pluralize(result.merged, "дубль", "дубля", "дублей")} · перенесено связей: ${result.refsMoved}`,
          result.conflictsLeft ? "warn" : "success",
        );
        // The panel says it is done while the roster refreshes. readList then drops the panels and
        // shows the result as a notice above the new list.
        await rosterChanged();
        await readList(result);
      } finally {
        // Runs after the early return and after a throw too. The render is needed because the
        // filter controls were last painted while isMerging was still true and would stay
        // disabled.
        isMerging = false;
        render();
      }
    }

    function onGroup(act: (group: DuplicateGroup, panel: Panel | undefined, control: HTMLElement) => unknown) {
      return (_value: string, control: HTMLElement) => {
        // The group is looked up in the current list by the id on its article, so a control whose
        // group is no longer listed does nothing.
        const id = control.closest<HTMLElement>("[data-dup-keep]")?.dataset.dupKeep;
        const group = list.data?.find(({ keepId }) => keepId === id);
        return group && act(group, panels.get(group.keepId), control);
      };
    }

    // In dup-preview, delete answers true if a panel was open, so the same button closes it or
    // starts a check. The retry is handed the failed panel and takes over its one-person answer,
    // while dup-one-person sets that answer and checks again.
    bindActions(host, dupMergeList, {
      click: {
        "error-retry": () => readList(notice),
        "dup-preview": onGroup((group) => (panels.delete(group.keepId) ? render() : previewDupGroup(group))),
        "dup-preview-retry": onGroup(previewDupGroup),
        "dup-one-person": onGroup((group) => previewDupGroup(group, { isOnePerson: true })),
        "dup-confirm": onGroup(mergeDupGroup),
      },
      change: {
        "dup-resolution-confirm": onGroup((_group, panel, box) => {
          // Kept in the panel because the repaint draws both the box and the merge button's
          // disabled state from it.
          if (panel) panel.hasConsent = box.matches(":checked");
          render();
        }),
      },
    });

    async function openDupMerge(): Promise<void> {
      if (!canUseDupMerge(state))
        return host.toast("Объединение доступно руководителям в назначенных городах", "error");
      modal.open();
      await readList();
    }

    return { openDupMerge };
  },
});
