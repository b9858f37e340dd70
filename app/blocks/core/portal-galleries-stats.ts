import { sleep } from "../../../lib/async";
import { createIcons } from "../bridge";
import { linkModule } from "../link";
import { exposeUntyped, forwardTo, forwardWords, operationsOf } from "../untyped";

export function startPortalGalleriesStats(): void {
  const shared = {
    ...forwardWords("getDocument getState withPortalAs skeletonHtml readJsonSafe escapeHtml"),
    request: forwardTo("fetchScoped"),
    createIcons,
  };
  const galleries = linkModule({
    name: "TarkelPortalGalleries",
    file: "portal-galleries",
    load: "use",
    publishReady: true,
    failureToast: "Галереи: раздел не загрузился. Проверь соединение и открой его ещё раз",
    bridge: {
      ...shared,
      ...forwardWords("showToast pluralize cssAttrEscape askConfirm renderQrToCanvas"),
      formatRub: forwardTo("fmtRub"),
      reduceMotion: forwardTo("gamifReduceMotion"),
      setTimer: forwardTo("setTimeout"),
      writeClipboard: (text: string) => navigator.clipboard.writeText(text),
      createFileReader: () => new FileReader(),
      createImage: () => new Image(),
      createCanvas: () => document.createElement("canvas"),
      sleep,
      locationOrigin: () => location.origin,
    },
  });
  const stats = linkModule({
    name: "TarkelPortalStats",
    file: "portal-stats",
    load: "use",
    publishReady: true,
    failureToast: "Статистика: раздел не загрузился. Проверь соединение и открой его ещё раз",
    bridge: {
      ...shared,
      ...forwardWords("portalMonthLabel portalTodayIso portalRange portalDayLabel formatMoney betaHue betaInitials"),
    },
  });
  exposeUntyped({
    ensurePortalGalleriesModule: galleries.load,
    ensurePortalStatsModule: stats.load,
    bindPortalGalleries: galleries.binder("setup"),
    ...operationsOf(galleries, {
      effects: `loadMyGalleries renderGalleries submitCreateGallery deleteGallery compressImageFile uploadGalleryPhotos
        retryGalleryPhotos openGalleryShare`,
    }),
    ...operationsOf(stats, {
      effects: "renderPortalPeriodBar loadMyTop renderMyTop loadMyStats renderMyStats",
      values: "ptopRange",
    }),
  });
}
