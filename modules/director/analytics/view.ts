// «Аналитика»: thirteen panels over what the board has read, and under them the audit of the cities' management.
import { bindActions } from "../../../lib/screen/actions";
import type { Director, Part } from "../context";
import { createArrangement } from "./layout/arrangement";
import type { Analytics } from "./model";
import { PANELS } from "./panels/list";
import "./analytics.css";

function analyticsOf({ host, reads: { data }, month, summary }: Director): Analytics {
  return {
    month: month(),
    today: host.city.today(),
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
  bindActions(host, board, { click: { "dir-audits-retry": () => reads.loadDirectorAudits() } });
  return { views: ["analytics"], paint, leave: stopEditing };
}
