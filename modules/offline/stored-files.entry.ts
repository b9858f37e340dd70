// Verified copies of inventory files, gallery photos and lesson media, loaded by the screens that show them.
import type { AcademyMediaOffline, InventoryOfflineFiles } from "../../contracts/stored-files";
import { defineEntry } from "../../lib/define-entry";
import { publish } from "../../lib/publish";
import { galleryMedia, inventoryFiles, watchInventoryCopies } from "./stored-files/inventory";
import { lessonMedia, watchLessonCopies } from "./stored-files/lesson-media";

export default defineEntry({
  offers: ["galleryOfflineMedia"],
  // Whatever names a file looks by itself whether there is a copy.
  offersQuietly: ["inventoryOfflineFiles", "academyMediaOffline"],
  mount({ signal }) {
    watchInventoryCopies(signal);
    watchLessonCopies(signal);
    const inventory = publish<InventoryOfflineFiles>("TarkelInventoryOfflineFiles", inventoryFiles);
    const academy = publish<AcademyMediaOffline>("TarkelAcademyMediaOffline", lessonMedia);
    return {
      inventoryOfflineFiles: async () => inventory,
      galleryOfflineMedia: async () => galleryMedia,
      academyMediaOffline: async () => academy,
    };
  },
});
