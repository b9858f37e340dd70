// «Галереи»: the photographers' client galleries, as managers go through them.
import type { ManagerGallery } from "../../contracts/galleries";
import { defineScreen } from "../../lib/define-entry";
import { copyText } from "../../lib/dom/clipboard";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { cityFacts } from "../../lib/domain/city";
import { cityWallClock } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import { bindActions } from "../../lib/screen/actions";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createRead } from "../../lib/screen/read";
import { type ReadStatus, showReadNotice } from "../../lib/screen/read-notice";
import { pluralize } from "../../lib/text";
import { createAnalytics } from "./analytics";
import { cityOptionsHtml, figuresHtml, gridHtml, quickFiltersHtml } from "./cards";
import {
  ALL,
  citiesOf,
  isActive,
  isCut,
  LIST_FAILURE,
  LIST_PATH,
  parseGalleries,
  publicUrl,
  shownGalleries,
} from "./record";
import { askForDeletion } from "./review/actions";
import { createGalleryReview } from "./review/index";
import { createGalleryWrites, galleryApi } from "./writes";

/** Nothing may be older than 15 s, and on a phone the live refresh looks every 5. */
const REFRESH_MS = 10_000;
/** A check that ends before that is not told: the words would come and go at every refresh. */
const UNTOLD_MS = 1000;

/**
 * What the page shows follows from two things, the last list reply and the view chosen over it,
 * and paint derives everything from them. Controls change the view through look, while new data
 * comes through list. Changes to a gallery go through writes, which asks for fresh reads once the
 * server has answered.
 */
export default defineScreen({
  routes: ["galleries"],
  firstReads: ["/api/galleries/active?limit=200", "/api/galleries/analytics"],
  mount(host) {
    const elements = findElements({
      galleriesPage: "element",
      galleriesNotice: "element",
      galleriesShell: "element",
      galleriesSearch: "input",
      galleriesCity: "select",
      galleriesStatus: "element",
      galleriesFigures: "element",
      galleriesPills: "element",
      galleriesAnalytics: "element",
      galleriesCount: "element",
      galleriesGrid: "element",
    });
    // ALL is imported and shared, so the view is replaced by a copy at each change and not altered
    // in place. The reset and the folds toggles below rely on these defaults staying as they are.
    let view = ALL;
    let telling = 0;

    const list = createRead(host, {
      url: () => LIST_PATH,
      bare: true,
      parse: parseGalleries,
      paint: () => paint(),
      onStatus: showStatus,
      failure: LIST_FAILURE,
    });
    // These callbacks name review and analytics, which are declared further down, while
    // createGalleryReview in turn needs writes. It works because the names are looked up when a
    // callback runs, so none of them may be called before mount has passed those lines.
    const writes = createGalleryWrites(host, {
      refused: (id, commands) => review.keepRefused(id, commands),
      changed: () => review.commandsChanged(),
      settled() {
        void list.refresh();
        void analytics.refresh();
        void review.refresh();
      },
    });
    const review = createGalleryReview(host, { writes, rows: () => list.data ?? [], copyLink: copyClientLink });
    const analytics = createAnalytics(host, elements.galleriesAnalytics);

    const active = () => (list.data ?? []).filter(isActive);

    function priceOf({ amount, city }: ManagerGallery): string {
      const { currency, locale } = cityFacts(host.state.cities, city);
      return formatAmount(amount, currency, locale);
    }

    function paint(): void {
      const galleries = active();
      // The chosen city can drop out when a refresh no longer brings an active gallery there.
      // Without the step back to "all" the grid would stay filtered by a city that no gallery has.
      if (!citiesOf(galleries).some(([code]) => code === view.city)) view = { ...view, city: "all" };
      const shown = shownGalleries(galleries, view);
      elements.galleriesShell.hidden = !list.data;
      patch(elements.galleriesCity, cityOptionsHtml(galleries, view.city));
      elements.galleriesCity.classList.toggle("folds", view.city === ALL.city);
      elements.galleriesPills.classList.toggle("folds", view.filter === ALL.filter);
      patch(elements.galleriesFigures, figuresHtml(galleries));
      patch(elements.galleriesPills, quickFiltersHtml(view.filter));
      const count = `${shown.length} ${pluralize(shown.length, "галерея", "галереи", "галерей")}`;
      const isPart = isCut(list.data ?? []);
      paintText(elements.galleriesCount, isPart ? `${count} · показаны не все активные` : count);
      patch(elements.galleriesGrid, list.data ? gridHtml(shown, view, priceOf) : html``);
    }

    function statusText({ loading, failure, savedAt }: ReadStatus): string {
      if (loading) return "Проверяем обновления";
      if (failure || savedAt !== undefined) return "Связь потеряна · данные сохранены на экране";
      return `Обновлено ${cityWallClock(host.city.timezone()).time}`;
    }

    function showStatus(status: ReadStatus): void {
      const { hasData, failure, loading } = status;
      const isMissing = failure?.status === 404 || failure?.status === 501;
      const title = isMissing ? "Источник галерей ещё не подключён" : (failure?.message ?? LIST_FAILURE);
      const message = isMissing
        ? `Экран готов. Нужен read-only список GET ${LIST_PATH}, уже ограниченный доступными пользователю городами.`
        : "Проверь соединение и попробуй ещё раз. Никакие данные на экране не изменялись.";
      // Once there is data the failure is blanked out for the notice, and the status line tells of
      // it instead. The longer message is for a screen that has nothing to show yet.
      showReadNotice(
        elements.galleriesNotice,
        { ...status, failure: failure && !hasData ? { ...failure, message } : undefined },
        { title, lines: 6, retry: list.reload },
      );
      const tell = () => {
        elements.galleriesStatus.classList.toggle("folds", !failure && status.savedAt === undefined);
        paintText(elements.galleriesStatus, statusText(status));
      };
      // Each status cancels the words still waiting from the one before. If a refresh starts at 0
      // ms and its reply comes at 300, the timer is cleared and only the result is told. Without
      // this the words of the check would be painted over the result at 1000 ms.
      clearTimeout(telling);
      if (hasData && loading) telling = window.setTimeout(tell, UNTOLD_MS);
      else tell();
      // An unchanged reply paints nothing, yet the time left runs on.
      if (hasData && !loading) paint();
    }

    function look(change: Partial<typeof view>): void {
      view = { ...view, ...change };
      paint();
    }

    async function copyClientLink(id: string): Promise<void> {
      const gallery = list.data?.find((row) => row.id === id);
      if (!gallery?.url) return;
      if (await copyText(publicUrl(gallery))) host.toast("Ссылка на галерею скопирована", "success");
      else host.toast("Не удалось скопировать ссылку", "error");
    }

    async function remove(id: string): Promise<void> {
      const gallery = list.data?.find((row) => row.id === id);
      // The right to write is checked before the questions, so that an observer gets the toast of
      // mayWrite and is not asked for a reason that could not be sent.
      if (!gallery || !writes.mayWrite()) return;
      const question = `Удалить галерею «${gallery.title}» целиком?`;
      const reason = await askForDeletion(host, "Причина удаления галереи", "Создана по ошибке", question);
      if (!reason) return;
      // The baseline belongs to the row found before the dialog opened, even if the list has been
      // refreshed meanwhile. A row without one is turned down by send, with a toast and an
      // "ignored" outcome.
      await writes.send({
        operation: "delete",
        method: "DELETE",
        path: galleryApi(id),
        body: () => ({ reason }),
        baseline: gallery.offlineState,
        title: gallery.title,
        readPath: LIST_PATH,
        done: "Галерея удалена",
      });
    }

    // Image errors do not bubble, so the listener has to catch them on the way down. Sitting on
    // the grid, it also covers pictures that a later patch brings in.
    elements.galleriesGrid.addEventListener(
      "error",
      ({ target }) => target instanceof HTMLImageElement && target.classList.add("is-broken"),
      { capture: true, signal: host.signal },
    );
    bindLook(elements.galleriesPage, host.signal);
    bindActions(host, elements.galleriesPage, {
      click: {
        "gm-filter": (filter) => look({ filter }),
        "gm-open": (id) => review.open(id),
        "gm-answer": (photo, { dataset }) => review.open(dataset.gallery ?? "", photo),
        "gm-copy": copyClientLink,
        "gm-delete": remove,
        "gm-reset"() {
          // paint does not write to the search field, so it has to be emptied by hand here. The
          // sort order survives the reset.
          elements.galleriesSearch.value = "";
          look({ ...ALL, sort: view.sort });
        },
      },
    });
    elements.galleriesSearch.addEventListener("input", () => look({ search: elements.galleriesSearch.value }), {
      signal: host.signal,
    });
    elements.galleriesPage.addEventListener(
      "change",
      ({ target }) => {
        // A text field fires change too when it is left, and is passed over here. A select other
        // than the city's is taken for the sort order, so one more select on this page would need
        // its own case.
        if (!(target instanceof HTMLSelectElement)) return;
        look(target === elements.galleriesCity ? { city: target.value } : { sort: target.value });
      },
      { signal: host.signal },
    );

    return {
      open(visit) {
        void analytics.load(visit);
        return list.load(visit);
      },
      async reload(context) {
        void analytics.refresh(context);
        // The review is refreshed after the list because its rows come from list.data. The answer
        // is the list's alone: a late review changes only the status line, until the list's next
        // status is painted over it.
        const isFresh = await list.refresh(context);
        if (!(await review.refresh(context.canContinue)))
          paintText(elements.galleriesStatus, "Обновление разбора задерживается");
        return isFresh;
      },
      close: review.close,
      mergesEveryMs: REFRESH_MS,
    };
  },
});
