import { EMP_LEVEL_MAP } from "../../../lib/domain/staff-tables";
import { exposeLive, globals } from "../../../lib/globals";
import { exposeFacades, linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf } from "../untyped";

const EMPTY_TABLES = {
  WORKDAY_EXACT_EGGS: new Map(),
  GAMIF_BADGE_TIERS: {},
  GAMIF_MEDAL: {},
  GAMIF_PERIOD_LABEL: {},
  LBB_PERIODS: [],
  LBB_METRICS: {},
  LBB_POD_CLS: {},
};

/** The facades exist from the start: a stored receipt must never look failed because its celebration is missing. */
export function startGamificationLive(): void {
  const game = linkModule({
    name: "TarkelGamificationLive",
    file: "gamification-live",
    load: "start",
    publishReady: true,
    bridge: {
      ...forwardWords(`getState getElements applyLeaderboardAccess canSeeAnalytics currentCity ensureCities betaHue
        betaInitials initialsOf cityTitleOf escapeHtml fmtRub formatHours formatMoney liveRenderGate liveSig pluralDays
        pluralize readJsonSafe showToast layoutSweep renderErrorState skeletonHtml withPortalAs`),
      getEmpLevelMap: () => EMP_LEVEL_MAP,
      getLiveSyncQuiet: () => globals.liveSyncQuiet,
    },
  });
  exposeFacades(
    "gamification-live",
    operationsOf(game, {
      effects: `celebrateWorkdayGame fillLeaderboardCities syncLeaderboardPeriodTabs loadLeaderboard renderLeaderboard
        animateCountUp staggerReveal confettiBurst handleLeaderboardOpen openGamifDrawer gamifDrawerEsc closeGamifDrawer
        renderLeaderboardBeta lbbToggleRow lbbBoardClick lbbBoardKeydown lbbBoardChange renderGamifCard
        syncPortalGamifPeriod loadMyGamif loadGamifProfile renderGamifProfile renderGamifQuests renderGamifLeague
        renderGamifBattle renderGamifFame gamifCelebrations gamifLevelUpPop celebrateCheck spawnEasterEgg spawnFlyNumber
        spawnEmotionPop spawnRankUp spawnXpGain spawnLevelUp spawnBadgeUnlock spawnRecordBeat setGamifSound
        syncGamifSoundToggle playGamifSound celebrateMilestone`,
      rights: "gamifReduceMotion gamifSoundEnabled",
      texts: `lbCityTitle lbRankClass gamifBadgeChip gamifBadgeStrip gamifLevelMini gamifPodiumCard gamifOpenAttrs
        gamifRow gamifCardRow lbbMetricKey lbbFmtVal lbbRowKey lbbDayLabel lbbAvatarHtml lbbBarHtml lbbKpisHtml
        lbbPodMeta lbbDeltaHtml lbbPodiumCard lbbDetailHtml lbbRowHtml lbbBodyHtml lbbSkeletonHtml _fmtXp _gmRub
        _gmShortName _gmUnitWord _gmQuestCard`,
    }),
  );
  for (const [name, empty] of Object.entries(EMPTY_TABLES)) exposeLive(name, () => game.bound()?.[name] ?? empty);
  exposeUntyped({
    gamificationLiveCall: (name: string, args: unknown[] = []) => game.effects(name)[name]?.(...args),
  });
}
