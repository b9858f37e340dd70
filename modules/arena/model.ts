// What the arena's views paint from. They are pure: this record in, markup out.
import type {
  ArenaMetricsReply,
  ArenaNetworkReply,
  CityDuel,
  CityDuelsReply,
  DuelCandidatesReply,
  ManagerPracticeReply,
  PhotographerDuel,
} from "../../contracts/arena";
import type {
  CityLeagueReply,
  DuelArchiveReply,
  DuelChampionsReply,
  DuelHistoryReply,
  DuelLeagueReply,
  DuelSeasonsReply,
  DuelTemplatesReply,
  DuelTowerReply,
} from "../../contracts/arena-league";
import type { WorkDayReply } from "../../contracts/workday-api";

export type Duel = PhotographerDuel | CityDuel;

export function isCityDuel(duel: Duel): duel is CityDuel {
  return duel.kind.startsWith("city");
}

/** One read. Its data stays while it is read again, and after that has failed. */
export interface Loaded<Data> {
  data: Data | undefined;
  /** Never true for the live refresh, so a tick changes no markup. */
  isLoading: boolean;
  /** Empty unless the last read failed. */
  error: string;
}

/** What a person has chosen on the page. */
export interface ArenaChoices {
  section: "arena" | "create" | "league" | "history";
  /** Whose creation form is shown. */
  kind: "photographers" | "cities";
  filter: "all" | "photo" | "city" | "mine" | "actions";
  leagueKind: "all" | "photo" | "city";
  historyFilter: "all" | "photo" | "city" | "settled" | "cancelled";
  towerScope: "city" | "network";
  /** Both as typed. */
  search: string;
  historySearch: string;
  /** Empty leaves the choice to the management read. */
  seasonId: string;
}

/** The seasons and what belongs to the shown one. Each of the last three is missing when its own read failed. */
export interface Management {
  seasons: DuelSeasonsReply;
  /** The chosen season, else the active one, else the newest finished one; empty when there is none. */
  seasonId: string;
  champions: DuelChampionsReply | undefined;
  archive: DuelArchiveReply | undefined;
  league: DuelLeagueReply | undefined;
  leagueWarning: string;
}

export interface Insights {
  photo: DuelHistoryReply;
  cities: CityLeagueReply;
}

export interface ArenaModel {
  choices: ArenaChoices;
  city: { code: string; title: string; currency: string };
  date: string;
  isObserver: boolean;
  /** The network is away, and the duels are what the device held. */
  isSaved: boolean;
  /** Opens the season controls and the rematch buttons. */
  canManage: boolean;
  workspace: Loaded<WorkDayReply>;
  cityDuels: Loaded<CityDuelsReply>;
  network: Loaded<ArenaNetworkReply>;
  practice: Loaded<ManagerPracticeReply>;
  metrics: Loaded<ArenaMetricsReply>;
  candidates: Loaded<DuelCandidatesReply>;
  templates: Loaded<DuelTemplatesReply>;
  management: Loaded<Management>;
  insights: Loaded<Insights>;
  tower: Loaded<DuelTowerReply>;
}
