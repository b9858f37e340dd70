// The settings tab in which the catalogue's categories are added, renamed and switched off.
import type { Host } from "../../../contracts/host";
import { defineEntry } from "../../../lib/define-entry";
import { closest } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { saveField } from "../../../lib/screen/mine-or-theirs";
import { isFailed, type Outcome, report } from "../../../lib/screen/outcome";
import { type Catalogue, loadExpenseCategories } from "./catalogue";
import { categoryRowsHtml } from "./rows";

const PATH = "/api/expense-categories";

/**
 * Wires the tab once and returns the function that opens it; nothing is read until that is called.
 * The catalogue shown, the busy flag and the names seen are shared by all the steps below.
 */
function createEditor(host: Host): () => Promise<boolean> {
  const elements = findElements({
    expenseCategoryDialog: "section",
    expenseCategoryControls: "fieldset",
    expenseCategoryCount: "element",
    expenseCategoryRows: "element",
    expenseCategoryAdd: "element",
    expenseCategoryNew: "input",
    expenseCategoryStatus: "element",
    expenseCategoryRetry: "button",
  });
  const { expenseCategoryControls: controls, expenseCategoryRows: rows, expenseCategoryNew: newName } = elements;
  const command = createCommand(host, { failure: "Не удалось сохранить категорию" });
  // Undefined until a first load succeeds, which also keeps the controls disabled whenever
  // `setBusy` runs.
  let shown: Catalogue | undefined;
  let isBusy = false;
  /** By category, the name over which the field's text was typed. */
  const seenNames = new Map<string, string>();

  // The id is escaped because it stands inside a quoted selector. Gives null when the category has
  // no row.
  const nameField = (id: string) => rows.querySelector<HTMLInputElement>(`[data-key="${CSS.escape(id)}"] input`);

  function setStatus(text: string, failed = false): void {
    paintText(elements.expenseCategoryStatus, text);
    elements.expenseCategoryStatus.dataset.state = failed ? "error" : "";
    elements.expenseCategoryRetry.hidden = !failed;
  }

  // Being free is not enough to enable the controls: the loaded catalogue must also allow changes.
  function setBusy(busy: boolean): void {
    isBusy = busy;
    controls.disabled = busy || !shown?.canManage;
  }

  /** Names that were typed and not saved stay in their fields. */
  async function load(savedId = ""): Promise<boolean> {
    const catalogue = await loadExpenseCategories(host, { includeInactive: true });
    // A failed read leaves the rows and whatever was typed in them untouched.
    if (!catalogue.ok) return false;
    const unsaved = new Map<string, string>();
    // Gathered before the rows are repainted, by comparing each field with the name last shown.
    // The category just saved is left out, so its field takes the server's spelling.
    for (const { id, name } of shown?.items ?? []) {
      const typed = nameField(id)?.value ?? name;
      if (typed !== name && id !== savedId) unsaved.set(id, typed);
    }
    shown = catalogue;
    patch(rows, categoryRowsHtml(catalogue.items));
    for (const { id, name } of catalogue.items) {
      // Set as a property, since an input that was typed in no longer follows its `value`
      // attribute.
      Object.assign(nameField(id) ?? {}, { value: unsaved.get(id) ?? name });
      // Skipped for unsaved text. If "Еда" was being edited while a colleague renamed it
      // "Питание", "Еда" stays recorded as seen, and saving can still tell that the name has
      // changed since.
      if (!unsaved.has(id)) seenNames.set(id, name);
    }
    const active = catalogue.items.filter((item) => item.active).length;
    paintText(elements.expenseCategoryCount, `Активных: ${active} · Отключённых: ${catalogue.items.length - active}`);
    elements.expenseCategoryAdd.hidden = !catalogue.canManage;
    // Applies the rights just read without ending a change that is still under way.
    setBusy(isBusy);
    return true;
  }

  async function open(): Promise<boolean> {
    if (isBusy) return false;
    if (!host.state.profile?.can_manage_users) {
      setStatus("Нет права на изменение справочника.");
      return false;
    }
    setStatus("Загружаем справочник…");
    const isLoaded = await load();
    if (!isLoaded) setStatus("Не удалось загрузить категории. Попробуйте ещё раз.", true);
    else if (!shown?.canManage) setStatus("Справочник доступен только для просмотра.");
    else setStatus("Сохраняйте названия отдельно. Отключение категории сохраняет историю расходов.");
    return isLoaded;
  }

  // Runs one change at a time: send, read the catalogue again, then enable the controls. A failed
  // change skips the read, so the typed text stays for another try.
  async function mutate(send: () => Promise<Outcome | undefined>, savedId = ""): Promise<boolean> {
    if (isBusy || !shown?.canManage) return false;
    // Noted before the controls are disabled, because that takes the focus away.
    const focused = document.activeElement;
    setBusy(true);
    setStatus("Сохраняем…");
    const outcome = await send();
    if (outcome && isFailed(outcome)) setStatus(outcome.message);
    // Whoever has closed the question undecided still has their text.
    else if (await load(outcome?.kind === "ignored" ? "" : savedId)) {
      setStatus("Справочник обновлён. Несохранённые названия других категорий сохранены в полях.");
    } else setStatus("Изменение сохранено. Не удалось обновить список — повторите загрузку.", true);
    setBusy(false);
    // A disabled control has dropped the focus.
    if (focused instanceof HTMLElement && document.activeElement === document.body) focused.focus();
    // No outcome counts as false, so callers do not take it for a completed change.
    return outcome !== undefined && report(host, outcome, "Справочник обновлён");
  }

  const update = (id: string, body: object) =>
    command.send({ path: `${PATH}/${encodeURIComponent(id)}`, method: "PATCH", body });

  function rename(id: string): Promise<boolean> {
    const texts = { mine: nameField(id)?.value ?? "", seen: seenNames.get(id) ?? "" };
    return mutate(() => saveField(host, "name", texts, (body) => update(id, body)), id);
  }

  async function add(): Promise<void> {
    // The field is emptied only after success; a refused name stays there to be corrected.
    if (newName.value.trim() && (await mutate(() => command.send({ path: PATH, body: { name: newName.value } }))))
      newName.value = "";
  }

  function pressOnEnter(event: KeyboardEvent): void {
    // Presses the first button of the nearest row or footer around the input, so Enter does the
    // same as a click there.
    if (event.key === "Enter") closest(event, "input")?.closest("div, footer")?.querySelector("button")?.click();
  }

  controls.addEventListener("keydown", pressOnEnter, { signal: host.signal });
  // The toggle sends the opposite of the state last shown: `active` becomes true only for a
  // category known to be switched off.
  bindActions(host, elements.expenseCategoryDialog, {
    click: {
      "expense-category-retry": open,
      "expense-category-add": add,
      "expense-category-save": rename,
      "expense-category-toggle": (id) =>
        mutate(() => update(id, { active: shown?.items.find((item) => item.id === id)?.active === false })),
    },
  });
  return open;
}

export default defineEntry({
  offers: ["openExpenseCategoryEditor"],
  mount: (host) => ({ openExpenseCategoryEditor: createEditor(host) }),
});
