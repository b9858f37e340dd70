/*
 * Draws the arena's top bar and the one section that is chosen below it. The same model feeds
 * both: the bar takes the section, the live count and whether the person is an observer, and the
 * section picks its view by the same choice. Until one of the day's three reads has data, the bar
 * shows a dash for the count and the section of matches shows loading or a failure. After that the
 * dashboard takes over and reports the gaps of single reads itself.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { buttonHtml, tabsHtml } from "../../../lib/screen/look/controls";
import { viewBarHtml } from "../../../lib/screen/look/view-bar";
import type { Composition } from "../composer/composition";
import { duelCreateSectionHtml } from "../composer/section";
import type { ArenaModel } from "../model";
import type { NetworkDuels } from "../network";
import { duelAuditHistoryHtml } from "../views/history";
import { duelLeagueHtml } from "../views/league";
import { liveWords } from "../views/records";
import { duelArenaLoadingHtml, duelSectionErrorHtml } from "../views/states";
import { duelArenaDashboardHtml } from "./dashboard";

const SECTIONS = [
  { value: "arena", label: "Матчи и входящие" },
  { value: "create", label: "Денежный матч" },
  { value: "league", label: "Лига" },
  { value: "history", label: "История" },
];

/**
 * One of the three is enough to show something useful, so this holds only while all of them are
 * without data.
 */
const isUnread = ({ workspace, cityDuels, network }: ArenaModel) => !workspace.data && !cityDuels.data && !network.data;

export function arenaBarHtml(model: ArenaModel, liveCount: number): Html {
  const { choices, isObserver } = model;
  const start = tabsHtml({
    label: "Раздел арены",
    mark: "data-duels-section",
    chosen: choices.section,
    choices: SECTIONS,
  });
  // Those two begin with a head that has the «…», which must not move when it is pressed.
  const isList = choices.section === "league" || choices.section === "history";
  // A dash stands for "not known yet"; a zero here would claim that nobody is playing.
  const total = html`<p class="arena-total"><span>Сейчас в игре</span> <b data-duels-live-total>${isUnread(model) ? "—" : liveCount}</b> <span>${liveWords(liveCount)}</span></p>`;
  // Unlike the buttons of the empty halves, this one names no kind. An observer does not get it.
  const create = buttonHtml({ label: "Денежный матч", icon: "swords", marks: { "data-duels-new": true } });
  const end = html`<div class="${classes("arena-bar-end", isList && "is-aside")}">${total}${!isObserver && create}</div>`;
  return viewBarHtml({ start, end });
}

function matchesHtml(model: ArenaModel, duels: NetworkDuels, composition: Composition): Html {
  const { workspace, cityDuels } = model;
  const isCold = isUnread(model);
  // The whole section fails only when both of the city's reads have failed and the network has
  // brought nothing. The text shown is that of the workday.
  if (isCold && workspace.error && cityDuels.error)
    return duelSectionErrorHtml("Не удалось открыть арену", workspace.error);
  // If just one of the two has failed, the dashboard is drawn even without data, since its halves
  // have their own messages for loading and failure. With no failure yet, the section shows
  // loading.
  return isCold && !workspace.error && !cityDuels.error
    ? duelArenaLoadingHtml()
    : duelArenaDashboardHtml(model, duels, composition);
}

export function arenaSectionHtml(model: ArenaModel, duels: NetworkDuels, composition: Composition): Html {
  const { section } = model.choices;
  // Held as functions so that only the chosen view is built. The others may lack their data,
  // because their reads run where they are shown.
  const views = {
    arena: () => matchesHtml(model, duels, composition),
    create: () => duelCreateSectionHtml(model, composition),
    league: () => duelLeagueHtml(model),
    history: () => duelAuditHistoryHtml(model),
  };
  return html`<div class="stack" data-key="${section}">${views[section]()}</div>`;
}
