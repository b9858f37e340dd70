import {
  type BridgeOf,
  delegate,
  field,
  isActivationKey,
  isOnControl,
  marked,
  repainting,
} from "../../lib/dom/delegate";
import { closest, whileDisabled } from "../../lib/dom/dom";
import { accepted, sendJson, UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { asNumber, errorMessage } from "../../lib/parse";
import { chooseView } from "../../lib/screen/remembered-views";

export const TEAM_CALLS = [
  "getState",
  "currentCity",
  "fetchScoped",
  "readJsonSafe",
  "showToast",
  "frontendApiFunction",
  "canSeeAnalytics",
  "resizeEmployeeAvatar",
  "loadTeam",
  "renderTeamBeta",
  "openEmployeeDialog",
  "openEmployeeAnalytics",
  "handleTeamAction",
  "tmbCopyPhones",
] as const;

type TeamBridge = BridgeOf<typeof TEAM_CALLS>;

const RANK_METRICS = ["score", "plan", "reliability", "efficiency", "quality", "battle", "growth"];

/** The server fetches at most this many photos at a time. */
const AVATAR_BATCH = 60;

async function fetchTelegramAvatars(bridge: TeamBridge): Promise<void> {
  const server = { request: bridge.fetchScoped, readJsonSafe: bridge.readJsonSafe };
  const body = { city: bridge.currentCity() };
  const reply = accepted(
    await sendJson(server, "POST", "/api/employees/sync-tg-avatars", body, UPLOAD_LIMIT_MS),
    "Ошибка",
  );
  globalThis.TarkelWorkdayDirectoryFields?.invalidateEmployeeRoster();
  const [loaded, withoutPhoto, unknown] = [reply.updated, reply.no_photo, reply.no_id].map((count) => asNumber(count));
  const report = `Фото из Telegram: +${loaded} загружено · без фото/приват ${withoutPhoto} · не в боте ${unknown}`;
  bridge.showToast(asNumber(reply.batch) >= AVATAR_BATCH ? `${report} · повтори для следующей партии` : report);
  await bridge.loadTeam();
}

function emptySearchField(): HTMLElement | null {
  const search = document.querySelector<HTMLInputElement>("#tmbSearch");
  if (search) search.value = "";
  return search;
}

export function bindTeamEvents(bridge: TeamBridge): void {
  const state = bridge.getState();
  const change = repainting(state, () => bridge.renderTeamBeta());

  function chooseMode(value: string): void {
    const mode = value === "rank" ? "rank" : "dir";
    state.teamViewMode ??= "dir";
    if (chooseView(state, "teamViewMode", mode)) bridge.renderTeamBeta();
  }

  function chooseMetric(metric: string): void {
    if (RANK_METRICS.includes(metric) && chooseView(state, "teamRankMetric", metric)) bridge.renderTeamBeta();
  }

  function resetFilters(): void {
    emptySearchField();
    change({ teamFilter: "all", tmbLevelFilter: "all", teamSearch: "" });
  }

  function clearSearch(): void {
    emptySearchField()?.focus();
    change({ teamSearch: "" });
  }

  function analyseByKey({ dataset }: HTMLElement, event: KeyboardEvent): void {
    if (!isActivationKey(event) || isOnControl(event) || closest(event, "[data-team-action]")) return;
    event.preventDefault();
    const employee = state.employees.find(({ id }) => String(id) === dataset.empId);
    if (employee && bridge.canSeeAnalytics()) bridge.openEmployeeAnalytics(employee);
  }

  async function syncAvatars(button: HTMLElement): Promise<void> {
    const label = button.querySelector("span") ?? button;
    const caption = [...label.childNodes];
    label.replaceChildren("Загрузка…");
    await whileDisabled([button], () => fetchTelegramAvatars(bridge)).catch((error) =>
      bridge.showToast(errorMessage(error, "Ошибка"), "error"),
    );
    label.replaceChildren(...caption);
  }

  function chooseAvatar(input: HTMLInputElement): void {
    const file = input.files?.[0];
    if (file) void bridge.resizeEmployeeAvatar(file);
    // Otherwise choosing the same file again would be no change.
    input.value = "";
  }

  delegate("click", "#teamPage", [
    marked("data-team-page", (_page, _button, event) =>
      bridge.frontendApiFunction("TarkelTeam", "changeTeamPage")?.(event),
    ),
    marked("data-tmb-mode", chooseMode),
    marked("data-tmb-rankmetric", chooseMetric),
    marked("data-tmb-filter", (teamFilter) => change({ teamFilter })),
    marked("data-tmb-lvl", (level) => change({ tmbLevelFilter: state.tmbLevelFilter === level ? "all" : level })),
    marked("data-tmb-reset", resetFilters),
    marked("data-tmb-clearsearch", clearSearch),
    marked("data-tmb-add", () => bridge.openEmployeeDialog()),
    marked("data-tmb-copyphones", () => bridge.tmbCopyPhones()),
    marked("data-tmb-today", () => location.assign("#today")),
    marked("data-tmb-rating-retry", () => change({ _tmbRatingKey: null, _tmbRatingError: "" })),
    ["#syncTgAvatarsButton", syncAvatars],
    // The browser opens a card's overflow menu itself.
    [".tmb-more-sum", (_menu, event) => !closest(event, "[data-team-action]")],
    ["#teamPage", (_page, event) => bridge.handleTeamAction(event)],
  ]);
  delegate("keydown", "#teamPage", [[".team-card.analyzable[data-emp-id]", analyseByKey]]);
  delegate("change", "#empAvaInput", [field("input", chooseAvatar)]);
}
