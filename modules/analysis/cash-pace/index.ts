// «Темп кассы»: what every city has taken by now, against its usual takings and its part of the network's target.
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { createPaceControls } from "../../../lib/screen/cash-pace/controls";
import { cashPaceUrl, readCashPacePrefs } from "../../../lib/screen/cash-pace/prefs";
import { normalizeHomeCashPace } from "../../../lib/screen/cash-pace/record";
import { createRead } from "../../../lib/screen/read";
import { readStored, writeStored } from "../../../lib/storage";
import type { Analysis, Tab } from "../context";
import { isPaceSort, type PaceSort } from "./sort";
import { paceHtml } from "./view";
import "./cash-pace.css";

/**
 * The chosen order is kept under this key. What is read back is only a string, so it has to pass
 * isPaceSort before it is used.
 */
const SORT_KEY = "tq:cash-pace:sort";

function place(className = ""): HTMLElement {
  const element = document.createElement("div");
  element.className = className;
  return element;
}

export function createCashPaceTab(analysis: Analysis): Tab {
  const { host } = analysis;
  const [head, controlsPlace, notice, content] = [
    place("panel analysis-pace-head folds"),
    place(),
    place(),
    place("stack"),
  ];
  // The text is written once, before controlsPlace is appended. Patching head again later would
  // compare it with markup that knows nothing of the controls inside it.
  patch(
    head,
    html`<h3 class="sr-only">Темп кассы · доступные города</h3>
      <p class="note">Факт против истории и цели; выбранный город подсвечен</p>`,
  );
  head.append(controlsPlace);

  const stored = readStored(SORT_KEY) ?? "";
  let sort: PaceSort = isPaceSort(stored) ? stored : "delta";

  // A function, not a value: the address and the parsing each read the preferences from host.state
  // at the moment they need them.
  const prefs = () => readCashPacePrefs(host.state);
  const read = createRead(host, {
    // read and controls refer to each other, and controls is declared further down. This callback
    // must therefore not run until createPaceControls has returned.
    url: () => cashPaceUrl(prefs(), controls.triedTarget()),
    bare: true,
    parse: (reply) => normalizeHomeCashPace(reply, prefs()),
    paint: analysis.repaint,
    onStatus({ loading, failure }) {
      // The controls get the record only once loading has ended without a failure. The repaint
      // below follows every change of status.
      if (read.data && !loading && !failure) controls.show(read.data);
      analysis.repaint();
    },
    notice: () => notice,
    skeletonLines: 8,
    failure: "Темп кассы не загрузился",
  });
  const controls = createPaceControls(host, controlsPlace, { scope: "analysis", reload: () => read.reload() });

  bindActions(host, content, {
    click: {
      "pace-sort"(key) {
        // The key comes from the markup as plain text. An unknown one is dropped before it can
        // reach the sort or the storage.
        if (!isPaceSort(key)) return;
        sort = key;
        writeStored(SORT_KEY, key);
        analysis.repaint();
      },
    },
  });

  return {
    id: "cash-pace",
    label: "Темп кассы",
    hasNoMonth: true,
    hasMore: true,
    liveCity: () => "",
    reset: controls.reset,
    paint(tab) {
      // The places go in only when the tab is empty. Later paints patch content alone, so the
      // element that bindActions listens on stays the same.
      if (!tab.firstChild) tab.append(head, notice, content);
      const record = read.data;
      const view = { sort, city: host.city.code(), triedTarget: controls.triedTarget() };
      patch(content, record ? paceHtml(record, view) : html``);
    },
    read,
  };
}
