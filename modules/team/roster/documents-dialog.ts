// A contract, an act or a permission as a file. What is typed here goes into that file and nowhere else.
import type { Host } from "../../../contracts/host";
import type { RosterEmployee } from "../../../contracts/team";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { fetchFile, saveFile } from "../../../lib/screen/files/download";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import type { Fields } from "../../../lib/screen/form-fields";
import type { Accepted } from "../../../lib/screen/outcome";
import { mayEditTeam } from "../access";

/**
 * Each word is both the name of a form field and the key sent to the server, so the two must be
 * changed together.
 */
const DETAILS =
  "birth_date passport passport_issued registration address guardian_phone inn bank_details role_label".split(" ");

/**
 * Empty details are left out of the request instead of being sent as empty strings; the type is
 * always present and is "gph" when none is chosen.
 */
function readDetails(fields: Fields) {
  const filled = DETAILS.filter((name) => fields.text(name)).map((name) => [name, fields.text(name)]);
  return { type: fields.text("docType") || "gph", ...Object.fromEntries(filled) };
}

export function createDocumentsDialog(host: Host) {
  const elements = findElements({
    empDocsDialog: "dialog",
    empDocsForm: "form",
    empDocsTitle: "element",
    empDocsFields: "fieldset",
    empDocsSubmit: "button",
  });

  // The answer is a file rather than the usual reply, so an accepted outcome is built by hand for
  // the form dialog. If fetching throws, nothing is saved and no success is returned.
  async function send(details: object, { id }: RosterEmployee): Promise<Accepted> {
    const init = { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(details) };
    const file = await fetchFile(host, `/api/employees/${encodeURIComponent(id)}/document`, undefined, init);
    // A name without the .docx ending, such as "contract", is replaced whole by "document.docx".
    saveFile(file, file.name.endsWith(".docx") ? file.name : "document.docx");
    return { kind: "accepted", key: "", reply: { ok: true } };
  }

  const dialog = createFormDialog(host, elements.empDocsDialog, {
    fill({ full_name }: RosterEmployee) {
      patch(
        elements.empDocsTitle,
        html`<span>Документы</span> — ${full_name ? typed(full_name) : html`<span>сотрудник</span>`}`,
      );
      // The right is checked at each opening, not once at creation. Disabling the fieldset
      // disables all the controls inside it.
      elements.empDocsFields.disabled = !mayEditTeam(host);
      elements.empDocsSubmit.hidden = !mayEditTeam(host);
    },
    read: readDetails,
    send,
    success: "Документ сформирован",
    // fill sets only the title and the access, so without this reset the passport and bank details
    // typed for one person would still be there for the next.
    closed: () => elements.empDocsForm.reset(),
  });
  // The opener takes the employee directly, which lets card-actions use it as an action as it
  // stands.
  return dialog.open;
}
