// Pictures and papers of a single row, and the one photo that shows a model in every city.
import type { InventoryBaseline, ItemFilesReply } from "../../contracts/inventory";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { fileFacts, fileResponse, MEGABYTE, readUpload, type StoredFile, storeFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Operation } from "../ground/offline/operation";
import { isManagement, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { binariesOf } from "./binaries";
import { CONFLICT, itemTrail, namedItem } from "./items";
import { modelKeyOf, modelPhotoOf, modelPhotosOf, modelPhotosReply } from "./models";
import type { InCity, Item } from "./records";
import { mayWrite } from "./stock";

/**
 * Counted per row of the inventory. Model photos are kept elsewhere and don't use it up.
 */
const MOST_FILES = 50;
const MAX_BYTES = 20 * MEGABYTE;
const PHOTOS = ["image/png", "image/jpeg"];
const NOT_FOUND = "Файл не найден";

/**
 * A row also takes papers, hence PDF; a model photo is limited to the two picture types.
 */
const ITEM_FILE = {
  maxBytes: MAX_BYTES,
  only: { types: [...PHOTOS, "application/pdf"], refusal: "Поддерживаются PNG, JPEG и PDF" },
};
const MODEL_PHOTO = { maxBytes: MAX_BYTES, only: { types: PHOTOS, refusal: "Фото модели должно быть PNG или JPEG" } };

/**
 * Only the row's identity, without its list of files. The offline operations and `offlineCurrent`
 * in the reply share this function, so that both describe the row alike.
 */
const filesBaseline = ({ record }: InCity<Item>): InventoryBaseline => ({
  item: { id: record.id, name: record.name },
});

/** A file is added or taken away whatever else has changed: the empty marks leave nothing to compare. */
const files: Omit<Operation<InCity<Item>>, "name"> = {
  // One key per row, shared by uploading and deleting.
  entityKey: ({ record }) => `inventory-files:${record.id}`,
  baseline: filesBaseline,
  conflictCode: CONFLICT,
  marks: () => ({}),
};

/**
 * `items` lists the row's own files, while `binaryFiles` may add the model's photo to them. A
 * client can't take the two lists for the same.
 */
function filesReply(call: RequestCall, found: InCity<Item>): ItemFilesReply {
  const { city, record } = found;
  const readPath = `/api/inventory/${record.id}/files`;
  const photo = modelPhotoOf(call.world, record);
  const kept = record.files.map((file) => ({
    file,
    url: `${readPath}/${file.id}`,
    owner: { kind: "item-file" as const, readPath, ownerItemId: record.id },
  }));
  // The address is that of the shared photo, but the owner is this row: `readPath` and
  // `ownerItemId` point to where the device came across it. Without a photo this is falsy and is
  // left out below.
  const shared = photo && {
    file: photo,
    url: `/api/inventory/model-files/${photo.id}`,
    owner: { kind: "model-photo" as const, readPath, ownerItemId: record.id },
  };
  // For an account that may not write, the two `…Current` fields are absent rather than null.
  return {
    ok: true,
    items: record.files.map(({ id, name, type }) => ({ id, name, mime: type })),
    offlineOperations: leaseOf(call, city),
    ...(mayWrite(call.account) && {
      offlineCurrent: filesBaseline(found),
      modelOfflineCurrent: modelPhotosReply(call.world, record),
    }),
    binaryFiles: binariesOf(call, city, shared ? [...kept, shared] : kept),
  };
}

/**
 * Searches this row only, so the id of another row's file is a 404 here.
 */
function fileOf(found: InCity<Item>, id: unknown): StoredFile {
  const file = found.record.files.find((each) => each.id === asText(id));
  if (!file) throw new Refusal(404, NOT_FOUND);
  return file;
}

/**
 * Puts a new array in place of the old one. Callers build `next` without touching `record.files`,
 * so the list from before the change stays intact.
 */
function changeFiles(call: Call, found: InCity<Item>, next: StoredFile[]): void {
  itemTrail.changed(call, found, { action: "inventory.upsert" }, () => Object.assign(found.record, { files: next }));
}

/**
 * A model is shared between cities, so its entry has no city and its id is the model's key.
 */
const modelTrail = auditTrail<{ key: string; name: string; photos: readonly StoredFile[] }>({
  entity: "inventory_model",
  right: isManagement,
  describe: ({ key, name, photos }) => ({
    id: key,
    city: null,
    fields: { name, photos: photos.map(fileFacts) },
    target: { route: "inventory", recordLabel: name },
  }),
});

export const itemFileRoutes = [
  read("GET /api/inventory/:id/files", { who: isManagement, find: namedItem, reply: filesReply }),
  read("GET /api/inventory/:id/files/:fileId", {
    who: isManagement,
    find: namedItem,
    reply: ({ input }, found) => fileResponse(fileOf(found, input.fileId)),
  }),
  read("GET /api/inventory/model-files/:fileId", {
    who: isManagement,
    find: noCity,
    reply({ world, input }) {
      // The photos are grouped by model and the address names only the file, so all the groups are
      // searched.
      const photo = [...modelPhotosOf(world).values()].flat().find(({ id }) => id === input.fileId);
      if (!photo) throw new Refusal(404, NOT_FOUND);
      return fileResponse(photo);
    },
  }),
  write("POST /api/inventory/:id/files", {
    who: isManagement,
    find: namedItem,
    // Reads and checks the file first; its result reaches `apply` as `upload`.
    prepare: ({ input }) => readUpload(input.name, input.data, ITEM_FILE),
    apply(call, found, upload) {
      // Checked before storing, so a refused file leaves nothing behind. With 49 files one more is
      // taken; with 50 it is not.
      if (found.record.files.length >= MOST_FILES) throw new Refusal(422, `Лимит ${MOST_FILES} файлов на позицию`);
      const file = storeFile(call.world, upload);
      changeFiles(call, found, [...found.record.files, file]);
      return { ok: true, id: file.id };
    },
    offline: { ...files, name: "inventory.file_upload" },
  }),
  write("POST /api/inventory/:id/files/:fileId/delete", {
    who: isManagement,
    find: namedItem,
    apply(call, found) {
      const gone = fileOf(found, call.input.fileId);
      // Compared as objects: `gone` comes from this very array, so exactly that file is dropped.
      changeFiles(
        call,
        found,
        found.record.files.filter((file) => file !== gone),
      );
      return { ok: true, id: gone.id };
    },
    offline: { ...files, name: "inventory.file_delete" },
  }),
  write("POST /api/inventory/:id/model-photo", {
    who: isManagement,
    find: namedItem,
    prepare: ({ input }) => readUpload(input.name, input.data, MODEL_PHOTO),
    // Any row of the model will do for the upload: the photo is filed under the model's key, and
    // the row only lends its name to the audit entry.
    apply(call, { record }, upload) {
      const key = modelKeyOf(record);
      // A row without a model key has nowhere to file the photo, so it is refused before anything
      // is stored.
      if (!key) throw new Refusal(422, "Фото модели бывает у камер, объективов и повербанков");
      const photos = modelPhotosOf(call.world).get(key) ?? [];
      const photo = storeFile(call.world, upload);
      // The photo is pushed inside the callback because `describe` reads this same array: pushed
      // earlier, it would already be in the state before the change. `set` matters for a model's
      // first photo, whose array is not in the map yet.
      modelTrail.changed(call, { key, name: record.name, photos }, { action: "inventory.model_photo" }, () => {
        photos.push(photo);
        modelPhotosOf(call.world).set(key, photos);
      });
      return { ok: true, id: photo.id };
    },
    offline: {
      name: "inventory.model_photo_upload",
      // Holds the row's id beside the model's key, so two rows of one model have different keys. A
      // row without a model leaves the middle part empty.
      entityKey: ({ record }) => `inventory-model:${modelKeyOf(record) ?? ""}:${record.id}`,
      // The same source as `modelOfflineCurrent` in the files reply, with null where there is
      // nothing to describe.
      baseline: ({ city, record }) => modelPhotosReply(city.world, record) ?? null,
      conflictCode: CONFLICT,
      marks: () => ({}),
    },
  }),
];
