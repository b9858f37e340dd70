// One person's month, from the shifts that the screen already holds.
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import { currencySign } from "../../../lib/screen/money-field";
import type { Analysis } from "../context";
import { dossierHtml } from "./view";

/** Opens it by the key of the person. Any tab's control with `data-dossier` does. */
export function createDossier(analysis: Analysis, filterBy: (key: string) => void): (key: string) => void {
  const { host } = analysis;
  // Looked up once, so the dialog must be in the page before `createDossier` is called.
  const elements = findElements({ ajEmpDossier: "dialog", ajDossierName: "element", ajDossierBody: "element" });
  const modal = createModal(host, elements.ajEmpDossier);
  bindActions(host, elements.ajEmpDossier, {
    click: {
      "dossier-filter"(key) {
        // The dialog closes first, so the filtered tab is not left behind it.
        modal.close();
        filterBy(key);
      },
    },
  });

  // The sheets are read at each opening, so the dossier follows the month now chosen and no data
  // is kept between openings.
  return (key) => {
    const sheet = analysis.sheet();
    if (!sheet) return host.toast("Смены месяца ещё загружаются — секунду", "info");
    const ownOf = ({ employeeKey }: { employeeKey: string }) => employeeKey === key;
    // Whole shifts decide whether there is anything to open; the point shifts feed the list of
    // points.
    const shifts = (sheet.shifts ?? []).filter(ownOf);
    const [first] = shifts;
    if (!first) return host.toast("В этом месяце у него нет выходов", "info");
    // If the month before is not loaded, `previous` is empty and the dossier shows no comparison.
    const month = {
      shifts,
      pointShifts: (sheet.pointShifts ?? []).filter(ownOf),
      previous: (analysis.previousSheet()?.shifts ?? []).filter(ownOf),
    };
    paintText(elements.ajDossierName, first.employeeName || "Без ФИО");
    // The key goes along for the filter button, whose press brings it back to the action above.
    patch(elements.ajDossierBody, dossierHtml(month, key, currencySign(host.city.currency())));
    modal.open();
  };
}
