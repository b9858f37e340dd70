// The employee's card as a dialog. It needs nothing of the team's screen, so every screen can open it.
import { defineEntry } from "../../../lib/define-entry";
import { createEmployeeDialog } from "./dialog";
import { createFinder } from "./find";
import "../../../lib/screen/look/editor.css";
import "../form.css";

export default defineEntry({
  offers: ["openEmployeeDialog", "openEmpCardForRow", "openEmpCardByName"],
  mount: (host) => createFinder(host, createEmployeeDialog(host).open),
});
