// «Аналитика»: thirteen panels over what the board has read, and under them the audit of the cities' management.
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import type { Director, Part } from "../context";
import { createArrangement } from "./layout/arrangement";
import type { Analytics } from "./model";
import { PANELS } from "./panels/list";
import "./analytics.css";

/**
 * Wires the analytics view to the director's reads and to the board's clicks. The callback given
 * to the arrangement builds a new model on each call and renders every panel from it, so panels
 * show the data as it stands then. News on the history or audits topics repaints only while this
 * view is shown. A press on a report button is checked against the audits now held before the
 * report is opened.
 */
function analyticsOf({ host, reads: { data }, month, summary }: Director): Analytics {
  return {
    month: month(),
    today: host.city.businessDate(),
    summary: summary(),
    earlier: data.dirPrevSummary,
    money: data.dirMoney,
    adRoi: data.dirAdRoi,
    audits: data.dirAudits,
    auditsRead: data._dirAuditsRead,
  };
}

export function createAnalytics(director: Director): Part {
  const { host, board, reads } = director;
  const { paint, stopEditing } = createArrangement(host, () => {
    const model = analyticsOf(director);
    return PANELS.map((panel) => ({ ...panel, content: panel.render(model) }));
  });

  for (const topic of ["history", "audits"] as const) reads.on(topic, () => director.shows("analytics") && paint());

  /** A report is opened only by a row that still stands as it was pressed. */
  async function openReport(auditId: string, launcher: HTMLElement): Promise<unknown> {
    const { dirAudits: audits, _dirAuditsRead: read } = reads.data;
    const { inventoryCity, inventoryMonth = "" } = launcher.dataset;
    // The read must have succeeded, still be current and match the director's month; otherwise the
    // pressed row may describe data that has since been replaced.
    const isFresh = read?.status === "ready" && read.current() && audits?.month === director.month();
    if (!isFresh) {
      // The report is not opened after the reload. The user is asked to choose again, and only if
      // the reload gave a truthy result.
      return (await reads.loadDirectorAudits({ force: true })) && host.toast("Обзор обновлён. Выберите отчёт заново.");
    }
    // The id arrives from the page as text, so audit_id is turned into a string before comparing.
    // City and status must agree as well.
    const row = audits.cities.find(
      ({ city, status, audit_id }) => status === "done" && city === inventoryCity && String(audit_id) === auditId,
    );
    if (!row || audits.month !== inventoryMonth) return false;
    const target = { auditId: Number(auditId), city: row.city, month: inventoryMonth, title: row.city_title };
    // Handed over as a function, so it answers for the moment it is called, even if the user has
    // changed month or view by then.
    const isSameMonth = () => director.shows("analytics") && director.month() === inventoryMonth;
    return globals.openInventoryReport(target, isSameMonth, launcher);
  }

  bindActions(host, board, {
    click: { "dir-audits-retry": () => reads.loadDirectorAudits(), "inventory-report": openReport },
  });
  return { views: ["analytics"], paint, leave: stopEditing };
}
