// «Документы»: the network's shared drive, as a board of cards or as the classic list with its rail.
import type { RevealTarget, Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { isRendered } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { followWrites, isJustConfirmed } from "../../lib/screen/follow";
import { buttonHtml, iconButtonHtml } from "../../lib/screen/look/controls";
import { bindFoldMenus } from "../../lib/screen/look/fold-menu";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createPresentation } from "../../lib/screen/look/presentation";
import { closeViewMore } from "../../lib/screen/look/view-bar";
import { registerRail } from "../../lib/screen/rail-blocks";
import { type ReadStatus, showReadNotice } from "../../lib/screen/read-notice";
import { revealRow } from "../../lib/screen/reveal";
import { driveRights } from "./access";
import { boardHtml, categoriesHtml } from "./board/board";
import { createTiles } from "./board/tiles";
import { captionHtml, isSort } from "./caption";
import type { Look } from "./cards";
import { classicHtml } from "./classic/list";
import { DOCUMENT_BLOCKS } from "./classic/rail";
import type { Drive } from "./context";
import { crumbsHtml } from "./crumbs";
import { createUploading } from "./files/uploads";
import { createListing, driveTransport, inTurn, type Listing } from "./listing";
import { createOffers } from "./offers";
import { createParts } from "./parts";
import { createPicked } from "./picked";
import { resultsHtml } from "./results";
import { createTarget, type UploadTarget } from "./target";
import { isSearch, isWhole, type View } from "./view";
import "./documents.css";

const TYPING_PAUSE_MS = 250;
/** What these were about stays selected nowhere. */
const GONE_FROM_HERE: readonly unknown[] = ["document.delete", "document.move"];

export default defineScreen({
  routes: ["documents"],
  offers: ["docsUploadFiles"],
  firstReads: ["/api/documents/browse?pageSize=60&sort=date", "/api/quick-links", "/api/employees?city={city}"],
  companions: ["offline.resources"],
  mount(host) {
    const elements = findElements({
      documentsPage: "element",
      docsSearch: "input",
      docsFilterCity: "select",
      docsTiles: "element",
      docsEditor: "element",
      docsView: "element",
      docsTools: "element",
      docsTarget: "element",
      docsCitySelect: "select",
      docsEmployeeSelect: "select",
      docsCategoryInput: "input",
      docsCategoryList: "datalist",
      docsBetaBoard: "element",
      docbCats: "element",
      docsCrumbs: "element",
      docsNotice: "element",
      docbList: "element",
      docbCaption: "element",
      docsClassic: "element",
      docsGrid: "element",
    });
    const page = elements.documentsPage;
    const view: View = { city: "", folder: "", category: "", sort: "date", search: "" };
    const presentation = createPresentation({ screen: "documents" });
    const picked = createPicked();
    const target = createTarget(host, view, elements);
    const listing = createListing(host, { view, onStatus: showStatus, onNews: renew });
    let stay: Visit | undefined;
    let shownCity: string | undefined;
    let figures: Listing | undefined;
    let runningWorks = 0;
    let typing = 0;

    const drive: Drive = {
      host,
      page,
      transport: driveTransport(host),
      view,
      picked,
      rights: () => driveRights(host),
      visit: () => stay,
      listing: () => listing.data,
      target: uploadTarget,
      commandOn: (operation, { id, city, _offlineCurrent }) => ({
        operation,
        city: city || "common",
        current: _offlineCurrent,
        entityKey: `${operation.startsWith("document.folder.") ? "folder" : "document"}:${id}`,
      }),
      creationOf: (operation, entityKey) => ({
        operation,
        city: listing.data?.scope ?? "common",
        current: listing.data?.offlineCurrent,
        entityKey,
      }),
      reload: () => listing.reload(),
      repaint,
      goTo,
      async during(work) {
        runningWorks += 1;
        try {
          return await work;
        } finally {
          runningWorks -= 1;
        }
      },
    };
    const readAgain = inTurn(listing.reload);
    const uploading = createUploading(drive);
    const parts = [uploading.part, ...createParts(drive)];
    const offers = createOffers(drive, parts);
    const paintTiles = createTiles();

    /** The form binds only while it is seen. Otherwise a file goes to what the person looks at, or to the city at hand. */
    function uploadTarget(): UploadTarget {
      if (isRendered(elements.docsTarget)) return target.read();
      const { city, folder } = isRendered(page) ? view : { city: "", folder: "" };
      return { city: city || host.city.code(), folder, ownerId: "", category: "" };
    }

    function look(): Look {
      const { loading, isWaitedFor, failure, pageFailure } = listing.status;
      return {
        host,
        view,
        listing: listing.data,
        picked,
        isLoading: isWaitedFor,
        isPaging: loading === "more",
        failure: (failure?.mode === "quiet" ? undefined : failure?.message) ?? pageFailure ?? "",
        offers,
        chipsOf: (id) => parts.map((part) => part.chipsOf?.(id)),
      };
    }

    function renew(): void {
      picked.renew(listing.data?.documents ?? []);
      repaint();
    }

    function paintTools(isBoard: boolean): void {
      const cities = host.state.cities.map(
        ({ code, title }) =>
          html`<option value="${code}" data-key="${code}" ${code === view.city && "selected"}>${title}</option>`,
      );
      patch(elements.docsFilterCity, html`<option value="" data-key="">Все города</option>${cities}`);
      elements.docsFilterCity.classList.toggle("folds", !view.city);
      patch(elements.docsView, presentation.html());
      const mark = (action: string) => ({ "data-docs-drive": action });
      patch(
        elements.docsTools,
        html`${offers.drive("newFolder") && iconButtonHtml({ label: "Новая папка", icon: "folder-plus", marks: mark("newFolder") })}
          ${offers.drive("newNote") && iconButtonHtml({ label: "Новая заметка", icon: "sticky-note", marks: mark("newNote") })}
          ${offers.drive("upload") && buttonHtml({ label: "Загрузить", icon: "upload", kind: "main", marks: mark("upload") })}`,
      );
      elements.docsTiles.toggleAttribute("hidden", !isBoard);
      elements.docsEditor.toggleAttribute("hidden", isBoard);
      elements.docsTarget.toggleAttribute("hidden", isBoard || !offers.drive("upload"));
    }

    function repaint(): void {
      const [isBoard, now, found] = [presentation.isBoard(), look(), isWhole(view)];
      paintTools(isBoard);
      target.paint([...(now.listing?.categories.keys() ?? [])], now.listing?.folder?.city === "");
      patch(elements.docsCrumbs, found ? html`` : crumbsHtml(now));
      elements.docsCrumbs.toggleAttribute("hidden", found || !view.folder);
      // Until the next level has come, the last one's figures keep their room.
      if (now.listing || !now.isLoading) figures = now.listing;
      elements.docsBetaBoard.toggleAttribute("hidden", !isBoard || !figures);
      elements.docbList.toggleAttribute("hidden", !isBoard);
      elements.docbCaption.toggleAttribute("hidden", !isBoard || !now.listing);
      elements.docsClassic.toggleAttribute("hidden", isBoard || !now.listing);
      if (isBoard) {
        patch(elements.docbCats, categoriesHtml({ ...now, listing: figures }));
        if (now.listing) paintTiles({ totals: now.listing.totals, inFolder: view.folder !== "" && !found });
        patch(elements.docbList, found ? resultsHtml(now) : boardHtml(now));
        // By itself, for it changes with every read, and the cards do not.
        patch(elements.docbCaption, captionHtml(now));
      } else {
        patch(elements.docsGrid, classicHtml(now));
        globals.layoutSweep("documents");
      }
      for (const part of parts) part.paint?.();
    }

    function showStatus(status: ReadStatus): void {
      // Somebody has deleted the folder meanwhile.
      if (status.failure?.status === 404 && view.folder) return void goTo("");
      // Over a list that stays, the line at its end says it and offers the retry.
      const shown = status.hasData && status.failure ? { ...status, failure: undefined } : status;
      showReadNotice(elements.docsNotice, shown, {
        title: "Не удалось загрузить документы",
        lines: 4,
        retry: listing.reload,
      });
    }

    function show(change: Partial<View>): Promise<boolean> {
      clearTimeout(typing);
      Object.assign(view, change);
      const loaded = listing.load();
      repaint();
      return loaded;
    }

    /** A selection never crosses folders. */
    function goTo(folder: string): Promise<boolean> {
      picked.clear();
      closeViewMore(page);
      elements.docsSearch.value = "";
      return show({ folder, search: "", ...(isWhole(view) && { category: "" }) });
    }

    /** A folder belongs to its city, so another one begins at the root. Uploads follow what the person looks at. */
    function chooseCity(city: string): Promise<boolean> {
      picked.clear();
      target.setCity(city || host.city.code());
      return show({ city, folder: "", category: "" });
    }

    function search(text: string): void {
      clearTimeout(typing);
      if (isSearch({ search: text })) typing = window.setTimeout(() => void show({ search: text }), TYPING_PAUSE_MS);
      else void show({ search: text });
    }

    function pick(id: string, isPicked: boolean): void {
      const document = listing.data?.documents.find((shown) => shown.id === id);
      if (isPicked && document) picked.pick([document]);
      else picked.drop([id]);
      repaint();
    }

    async function reveal({ kind, id }: RevealTarget): Promise<boolean> {
      if (kind !== "document") return false;
      const card = () => page.querySelector(`[data-id="${CSS.escape(String(id))}"]`);
      if (!card() && (view.search || view.category)) {
        elements.docsSearch.value = "";
        await show({ search: "", category: "" });
      }
      revealRow(card());
      return card() !== null;
    }

    registerRail("documents", "Блоки документов", DOCUMENT_BLOCKS, () => ({
      documents: listing.data?.documents ?? [],
      cities: host.state.cities,
      now: Date.now(),
    }));
    bindLook(page, host.signal);
    bindFoldMenus(page, host.signal);
    presentation.bind(page, repaint, host.signal);
    // Uploads, files and notes; then folders. Also those that another tab has sent.
    for (const path of ["/api/documents", "/api/document-folders"]) {
      followWrites(host, { path }, (writes) => {
        const confirmed = writes.filter(isJustConfirmed);
        const gone = confirmed.filter(({ body }) => GONE_FROM_HERE.includes(body.offlineOperation));
        picked.drop(gone.map((write) => write.path.split("/")[3] ?? ""));
        if (confirmed.length && stay && !stay.signal.aborted) void readAgain();
      });
    }
    bindActions(host, page, {
      click: {
        "docs-go": goTo,
        "docs-category": (category) => show({ category }),
        "docs-more": () =>
          listing.status.failure?.mode === "load" || !listing.hasMore ? listing.reload() : listing.more(),
        "docs-unpick"() {
          picked.clear();
          repaint();
        },
      },
      change: {
        "docs-city": (_, { value }) => chooseCity(value),
        "docs-category-select": (_, { value }) => show({ category: value }),
        "docs-sort": (_, { value }) => isSort(value) && show({ sort: value }),
        "docb-select": (id, box) => pick(id, box instanceof HTMLInputElement && box.checked),
      },
      input: { "docs-search": (_, { value }) => search(value) },
    });

    /** Files can be handed over before the screen was ever opened, or in a city in which it was not. */
    function followCity(): void {
      const city = host.city.code();
      if (shownCity === city) return;
      // What is filtered by a city, or lies in its folder, is left with it.
      const isElsewhere = shownCity !== undefined && (view.city !== "" || listing.data?.folder?.city);
      shownCity = city;
      picked.clear();
      target.setCity(city);
      if (isElsewhere) Object.assign(view, { city: view.city && city, folder: "", category: "" });
    }

    return {
      open(visit) {
        stay = visit;
        presentation.enter();
        followCity();
        repaint();
        return Promise.all([listing.load(visit), ...parts.map((part) => part.open?.(visit))]);
      },
      reload: listing.refresh,
      edits: "#docsTarget :is(input, select)",
      isEditing: () => runningWorks > 0,
      async mayLeave() {
        for (const part of parts) if ((await part.mayLeave?.()) === false) return false;
        return true;
      },
      reveal,
      docsUploadFiles(files) {
        followCity();
        return uploading.upload(files);
      },
    };
  },
});
