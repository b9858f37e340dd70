// The galleries to show. In the own cabinet they come from the device, which adds what has not reached the server yet.
import type { Host } from "../../../contracts/host";
import { warnOnFailure } from "../../../lib/async";
import { galleryOfPhotoPath, isLocalGallery, SECTION_IS_UPDATING } from "../../../lib/domain/own-writes";
import { errorMessage } from "../../../lib/parse";
import { createRead } from "../../../lib/screen/read";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { myUrl } from "../cabinet";
import { GALLERIES_PATH, type Gallery, keyOf, LIST_FAILURE, parseGalleries, parseGallery } from "./record";

/** The outbox, while a photographer acts as themselves. */
export function ownOutbox() {
  return globalThis.TarkelPWA?.canWriteOwn() ? globalThis.TarkelPWA : undefined;
}

/** Ids rise, and what has none yet is newer than all. */
const ageOf = ({ id }: Gallery) => (isLocalGallery(id) ? Number.MAX_SAFE_INTEGER : Number(id));

/** Nothing while this device cannot queue: its copy is missing or too old. */
async function galleriesOnDevice(): Promise<Gallery[] | undefined> {
  const outbox = ownOutbox();
  if (!outbox) return undefined;
  const snapshot = await outbox.savedOwn("galleries");
  const rows = await outbox.ownGalleries();
  const { pending } = await outbox.ownRows();
  if (!snapshot?.valid()) return undefined;
  const galleries = rows.map((row) => {
    const key = keyOf(row);
    const waitingPhotos = pending.filter(({ path }) => [row.id, key].includes(galleryOfPhotoPath(path))).length;
    return parseGallery({ ...row }, waitingPhotos);
  });
  return galleries.reverse().sort((one, other) => ageOf(other) - ageOf(one));
}

export function createGalleryList(host: Host, notice: Element, repaint: () => void) {
  let onDevice: Gallery[] | undefined;
  let lastLook = Promise.resolve();
  /** A newer list has been stored since the last look. */
  let isOutdated = false;

  /** One after the other, so that an older look never paints over a newer one. */
  function lookAtDevice(): Promise<void> {
    lastLook = lastLook.then(async () => {
      isOutdated = false;
      onDevice = await galleriesOnDevice().catch(() => undefined);
      repaint();
    });
    return lastLook;
  }

  async function request(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    try {
      return await (ownOutbox()?.readOwn("galleries", init) ?? host.transport.request(input, init));
    } catch (error) {
      // Each arriving photo starts a read. That one renews the device's copy; this one only needs an answer.
      if (errorMessage(error) === SECTION_IS_UPDATING) return host.transport.request(input, init);
      throw error;
    }
  }

  const read = createRead(
    { ...host, transport: { ...host.transport, request } },
    {
      url: () => myUrl(GALLERIES_PATH),
      complete: (reply) => lookAtDevice().then(() => reply),
      parse: parseGalleries,
      paint: repaint,
      onStatus: followStored,
      notice: () => notice,
      failure: LIST_FAILURE,
    },
  );

  const follow = () => read.data && warnOnFailure("[galleries] the list was not repainted", lookAtDevice);

  /** A read that is under way looks by itself once it has its reply, and mostly it is the one that has stored the list. */
  function followStored({ loading }: Pick<ReadStatus, "loading">): void {
    if (isOutdated && !loading) follow();
  }

  addEventListener("tarkel:offline-actions-outbox-changed", follow, { signal: host.signal });
  const noteStored = () => {
    isOutdated = true;
    followStored(read.status);
  };
  addEventListener("tarkel:own-offline-snapshot-changed", noteStored, { signal: host.signal });

  const canQueue = () => Boolean(onDevice && ownOutbox() && globalThis.TarkelOfflineAccess?.isEnabled());
  const shown = () => read.data && (canQueue() ? onDevice : read.data);
  return {
    read,
    canQueue,
    lookAtDevice,
    shown,
    find: (id: string) => shown()?.find((gallery) => gallery.id === id),
  };
}

export type GalleryList = ReturnType<typeof createGalleryList>;
