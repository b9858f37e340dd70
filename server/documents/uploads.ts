/*
 * Takes a file into the drive, whether it is sent at once or has waited on a device.
 * `uploadCapability` tells the client beforehand where the file would go, how large it may be and
 * until when the answer holds. A delayed upload sends that destination back, and `store` compares
 * it with the present one before it adds anything. Both sides are built by `destination`, so a
 * change to its shape makes the destinations that devices already hold count as changed.
 */
import type { DocumentUploadReply, UploadCapabilityReply } from "../../contracts/documents";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { asText } from "../../lib/parse";
import type { Call, RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readText } from "../ground/fields";
import { MEGABYTE, readUpload, type Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import { documentLeaseOf } from "../ground/offline/leases";
import { documentReceipt } from "../ground/offline/receipts";
import { isManagement, seesCity } from "../ground/rights";
import { write } from "../ground/route";
import type { World } from "../ground/world";
import { mainIdOf } from "../team/aliases";
import { addDocument } from "./changes";
import { namedPlace, type Scope } from "./listing";
import { cityCode, folderVersionOf, newDriveId } from "./records";
import { documentRecord, ownerNameOf } from "./views";

/** As base 64 it still fits into a request. */
const MAX_BYTES = 60 * MEGABYTE;
/**
 * Stands for content that was not recognised, the one case in which the client's claim is listened
 * to.
 */
const UNKNOWN_TYPE = "application/octet-stream";
/** What these are is known from their first bytes, so a claim without them is false. */
const KNOWN_BY_CONTENT = /^(image\/(?!svg)|audio\/|video\/|application\/pdf$)/;

/**
 * What was found in the content wins over the claim. With unknown content, "text/csv" is accepted,
 * while "image/png" is not and the type stays unknown.
 */
function typeOf({ type }: Upload, claimed: string): string {
  // The first pattern wants a bare type and subtype: "text/plain; charset=utf-8" fails it because
  // of the semicolon and the space.
  const isUsable = /^[\w.+-]+\/[\w.+-]+$/.test(claimed) && !KNOWN_BY_CONTENT.test(claimed);
  return type === UNKNOWN_TYPE && isUsable ? claimed : type;
}

/** By the card that counts now, where two have been merged. */
function employeeNamed(world: World, value: unknown) {
  const id = mainIdOf(world, asText(value));
  // The home is the city whose list holds the card now, so somebody who has moved is found in the
  // new city.
  const home = world.cities.find(({ employees }) => employees.some((card) => card.id === id));
  return home && { id, home };
}

/**
 * Gives the id of the card that counts, or an empty string when no owner was named. An owner who
 * was named but does not fit is an error and is not silently dropped.
 */
function readEmployee({ world, account }: Call, { city }: Scope, value: unknown): string {
  if (!value) return "";
  const employee = employeeNamed(world, value);
  // A card that does not exist and one in a city hidden from the caller get the same answer, so
  // the reply does not reveal which it was.
  if (!employee || !seesCity(account, employee.home)) throw new Refusal(422, "Сотрудник не найден");
  // A common place has no city, so there an employee of any city the caller sees is accepted.
  if (city && employee.home !== city) throw new Refusal(422, "Сотрудник работает в другом городе. Выбери его заново");
  return employee.id;
}

function destination({ city, folder }: Scope): UploadCapabilityReply["destination"] {
  // The version makes a folder that was changed differ from the one the client saw, even though
  // its id is the same.
  return { city: cityCode(city), folderId: folder?.id ?? "", folderVersion: folderVersionOf(city, folder) };
}

export function uploadCapability(call: Call, place: Scope): UploadCapabilityReply {
  const { actor, expiresAt } = documentLeaseOf(call);
  const employee = readEmployee(call, place, call.input.employee);
  // `expectedEmployee` repeats the id as the client sent it, while the owner's name is taken from
  // the card that counts, which after a merge may have another id.
  return {
    ok: true,
    offlineProtocol: 1,
    actor,
    expiresAt,
    maxBytes: MAX_BYTES,
    uploadAllowed: !call.account.rights.read_only_admin,
    destination: destination(place),
    expectedEmployee: employee ? { id: asText(call.input.employee) } : null,
    ownerName: ownerNameOf(call.world, employee),
  };
}

function store(call: RequestCall, place: Scope, upload: Upload): DocumentUploadReply {
  const { input } = call;
  // An upload sent at once has no destination and skips this check. The comparison comes before
  // `addDocument`, so a refused file leaves nothing behind.
  if (input.destination !== undefined && !isCanonicallyEqual(input.destination, destination(place)))
    throw conflict("Папка изменилась. Выбери место заново", { code: "DESTINATION_CHANGED" });
  // The upload is spread first so that the name and type below replace its own. Slashes and
  // control characters become underscores, "a/b.pdf" turning into "a_b.pdf", and an empty name
  // becomes a default one.
  const record = addDocument(call, {
    ...upload,
    id: newDriveId(),
    name: upload.name.replace(/[\p{Cc}/\\]/gu, "_") || "файл",
    type: typeOf(upload, asText(input.type)),
    title: readText(input.title, "Название", 255).trim(),
    category: readText(input.category, "Категория", 255).trim(),
    city: place.city,
    folderId: place.folder?.id ?? "",
    // Whoever has moved or left while the file waited on the device must not keep it there.
    employeeId: input.destination
      ? (employeeNamed(call.world, input.owner_id)?.id ?? "")
      : readEmployee(call, place, input.owner_id),
    expiresAt: "",
    isNote: false,
  });
  return { ok: true, id: record.id, size: record.content.length, document: documentRecord(record) };
}

/**
 * The conflict code here is the one `store` throws for a changed destination; the two have to stay
 * equal.
 */
export const uploadRoute = write("POST /api/documents", {
  who: isManagement,
  find: namedPlace,
  offline: {
    name: "document.upload",
    protocol: 1,
    entityKey: () => /./,
    baseline: null,
    conflictCode: "DESTINATION_CHANGED",
    receipt: documentReceipt,
  },
  // Yields the `Upload` that `store` receives as its third argument, already held to the same
  // limit that `uploadCapability` announces.
  prepare: ({ input }) => readUpload(input.name, input.dataBase64, { maxBytes: MAX_BYTES }),
  apply: store,
});
