// One photo shows a model in all cities. Its key is Latin, since it names the entity of queued commands.
import type { ModelPhotos } from "../../contracts/inventory";
import { normalizedModelName } from "../../lib/domain/model-names";
import { sha256Of } from "../ground/bytes";
import type { StoredFile } from "../ground/files";
import { worldRecords } from "../ground/records";
import { timestamp, type World } from "../ground/world";
import type { Item } from "./records";

const PHOTOGRAPHED = ["camera", "lens", "power"];

/** By model. The newest is shown; the ones that it replaced stay. */
export const modelPhotosOf = worldRecords("inventory.modelPhotos", () => new Map<string, StoredFile[]>());

/** Nothing for what has no model photo. */
export function modelKeyOf({ category, name }: Item): string | undefined {
  const model = normalizedModelName(name);
  return PHOTOGRAPHED.includes(category) && model ? `${category}-${sha256Of(model).slice(0, 16)}` : undefined;
}

export function modelPhotoOf(world: World, item: Item): StoredFile | undefined {
  const key = modelKeyOf(item);
  return key ? modelPhotosOf(world).get(key)?.at(-1) : undefined;
}

export function modelPhotosReply(world: World, item: Item): ModelPhotos | undefined {
  const modelKey = modelKeyOf(item);
  if (!modelKey) return undefined;
  const photos = modelPhotosOf(world).get(modelKey) ?? [];
  const files = photos.map((photo) => ({
    id: photo.id,
    name: `model:${modelKey}:${photo.name}`,
    created_at: timestamp(photo.storedAt),
    available: photo === photos.at(-1),
  }));
  return { modelKey, files };
}
