import type { OfflineTask, ResourceListKind } from "../../../contracts/offline-resources";
import { warnOnFailure } from "../../../lib/async";
import { isUntouched } from "../../../lib/dom/patch-fields";
import { errorMessage } from "../../../lib/parse";
import { type Field, isField } from "../../../lib/screen/form-fields";
import { guard, personalScope } from "../operations/host";
import { LEASE_MS, lifetimeUntil } from "../operations/leases";
import { liveRows, type ScopedRow, transact } from "../resources/rows";
import type { Visit } from "./visit";

/** What is typed or chosen in the dialog, until it is queued: a row for each field, so that typing never copies files. */

interface FieldDraft extends ScopedRow {
  /** A task's id, or the form's name. */
  record: string;
  name: string;
  value: string | boolean | readonly File[];
  /** The task as it stood when its edit was begun: what a colleague has changed since is not overwritten unseen. */
  basis?: OfflineTask;
}

interface Keeping {
  record: string;
  basis?: OfflineTask;
  /** Files that are in the outbox already. */
  isQueued(file: File): boolean;
  /** What is kept though nobody has touched it. */
  isPinned?(field: Field): boolean;
}

function typedIn(field: Field, { isQueued, isPinned }: Keeping): FieldDraft["value"] | undefined {
  if (field instanceof HTMLInputElement && field.type === "file") {
    const files = [...(field.files ?? [])].filter((file) => !isQueued(file));
    return files.length ? files : undefined;
  }
  if (isUntouched(field) && !isPinned?.(field)) return undefined;
  return field.type === "checkbox" ? field.matches(":checked") : field.value;
}

function putBack(field: Field, value: FieldDraft["value"]): void {
  if (typeof value === "string") field.value = value;
  else if (!(field instanceof HTMLInputElement)) return;
  else if (typeof value === "boolean") field.checked = value;
  else {
    const chosen = new DataTransfer();
    for (const file of value) chosen.items.add(file);
    field.files = chosen.files;
  }
}

/** Shows a draft in its drawn field, and unfolds what holds that. */
export function restore(place: Element | null, { name, value }: FieldDraft): void {
  const field = place?.querySelector(`form [name="${name}"]`);
  if (!isField(field)) return;
  putBack(field, value);
  for (let fold = field.closest("details"); fold; fold = fold.parentElement?.closest("details") ?? null) {
    fold.open = true;
  }
}

/** `keepingOf` tells whose form it is. Everything stays with the person who opened the dialog, whoever acts later. */
export function createDrafts(
  visit: Visit,
  kind: ResourceListKind,
  place: HTMLElement,
  keepingOf: (form: HTMLFormElement) => Keeping | undefined,
) {
  const holds = guard();
  const resourceScope = personalScope();
  const prefix = `resource-draft|${resourceScope}|${kind}|`;

  async function keep(field: Field): Promise<void> {
    const keeping = field.form && keepingOf(field.form);
    if (!field.name || !keeping) return;
    const { record, basis } = keeping;
    const { name } = field;
    const id = `${prefix}${record}|${name}`;
    const value = typedIn(field, keeping);
    await transact("readwrite", (store) => {
      if (value === undefined) store.delete(id);
      else if (holds())
        store.put({ id, resourceScope, record, name, value, basis, ...lifetimeUntil(Date.now() + LEASE_MS) });
    });
  }

  async function typed({ type, target }: Event): Promise<void> {
    // Browsers report a choice of files under both names.
    if (!isField(target) || !target.name || !target.form || (target.type === "file") !== (type === "change")) return;
    try {
      await Promise.all([...new Set([target, ...target.form.querySelectorAll("select")])].map(keep));
      if (visit.current()) visit.message("Черновик сохранён на устройстве", false);
    } catch (error) {
      if (visit.current()) visit.message(`${errorMessage(error)} · ввод остаётся в форме`);
    }
  }

  for (const type of ["input", "change"]) place.addEventListener(type, typed, { signal: visit.signal });

  return {
    read: () => liveRows<FieldDraft>(prefix),
    /** After the fields were changed by other than typing: sent, emptied or drawn anew. */
    keepAll(container: Element): void {
      const fields = [...container.querySelectorAll("[name]")];
      warnOnFailure("[offline] drafts were not brought up to date", () =>
        Promise.all(fields.filter(isField).map(keep)),
      );
    },
  };
}
