// The cabinet's galleries: photos for a client behind a link, and the manager's review of them.
import type { PortalTab } from "../../../contracts/portal";
import { warnOnFailure } from "../../../lib/async";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { bindPastedPictures, chooseInto } from "../../../lib/screen/files/intake";
import { cabinetHost } from "../cabinet";
import { galleriesHtml } from "./cards";
import { bindCreation, createGalleryChanges } from "./lifecycle";
import { createGalleryList } from "./list";
import { createReview } from "./review";
import { createShareDialog } from "./share";
import { createGalleryUploads } from "./upload";

/**
 * The list is made first because uploads, changes and the creation form all work on it. Each part
 * gets the host that cabinetHost returns, not the appHost that mount was given.
 */
export default defineEntry({
  offers: ["portalPhotosTab"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const { galleryList, galleryNotice } = findElements({ galleryList: "div", galleryNotice: "div" });
    // renderGalleries can be passed before its declaration because function declarations are
    // hoisted. Its body reads list and uploads, though, so a repaint before both constants are set
    // would throw.
    const list = createGalleryList(host, galleryNotice, renderGalleries);
    const uploads = createGalleryUploads(host, list, renderGalleries);
    const changes = createGalleryChanges(host, list);
    const review = createReview(host);
    const share = createShareDialog(host);

    function renderGalleries(): void {
      const galleries = list.shown();
      // Without data from the read, shown() gives undefined and the container is emptied. An empty
      // array is a loaded list and still goes through galleriesHtml.
      patch(galleryList, galleries ? galleriesHtml(galleries, uploads.progress) : html``);
    }

    bindCreation(host, list, share);
    bindActions(host, galleryList, {
      click: {
        "gallery-review": review.open,
        "gallery-share": (token, button) => share(token, button.dataset.galleryTitle ?? ""),
        "gallery-extend": changes.extendGallery,
        "gallery-del": changes.deleteGallery,
        "gallery-retry": uploads.retry,
      },
      change: {
        "gallery-upload": (id, input) =>
          input instanceof HTMLInputElement && uploads.start(id, [...(input.files ?? [])], input),
      },
    });

    bindPastedPictures(host, galleryList, {
      places: ".gallery-card",
      // An expired one takes nothing more.
      alone: '.gallery-upload[aria-disabled="false"]',
      // Pasted pictures are handed to the file input of the card they belong to, not straight to
      // uploads.
      take: (pictures, card) => chooseInto(card.querySelector("input"), pictures),
    });

    // This event reaches every tab, whichever of them sent the command.
    addEventListener(
      "tarkel:offline-actions-confirmed",
      ({ detail }) =>
        asText(detail.body.offlineOperation).startsWith("gallery.") &&
        Promise.all([list.read.reload(), review.reload()]),
      { signal: host.signal },
    );

    const tab: PortalTab = {
      async open(visit) {
        // The review closes with the visit that it was opened in, so every open adds its own
        // listener to that visit's signal.
        visit.signal.addEventListener("abort", review.close);
        const isLoaded = await list.read.load(visit);
        // Leftover photos are taken up once the load has settled, even if it returned false. They
        // are not awaited, so they neither delay nor change the result of open.
        warnOnFailure("[galleries] photos of an earlier page are left", uploads.goOn);
        return isLoaded;
      },
      async refresh(context) {
        const results = await Promise.all([list.read.refresh(context), review.refresh(context)]);
        // The time that is left moves without the server.
        renderGalleries();
        // One failed half makes the whole refresh count as failed, although both were started
        // together.
        return results.every(Boolean);
      },
    };
    return { portalPhotosTab: () => tab };
  },
});
