// For tests of saved tasks, documents and files: just enough of their routes, over the real offline mechanism.
// Stays Russian: no person ever sees these texts.
import { asRecord, asRecords, asText } from "../../lib/parse";
import type { Domain } from "../domains";
import { sha256Of } from "../ground/bytes";
import type { Call } from "../ground/call";
import { fileResponse, MEGABYTE } from "../ground/files";
import { documentLeaseOf, leaseOf, taskLeaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import {
  digestOf,
  documentReceipt,
  newTasksReceipt,
  replyAsReceipt,
  taskFileReceipt,
  taskReceipt,
} from "../ground/offline/receipts";
import { newId, recordById } from "../ground/records";
import { cityByCode, namedCity, noCity, isSignedIn as who } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";

/**
 * Serves tasks, documents and files from memory, with the leases, digests and manifests that an
 * offline client needs to keep copies of them. Reads describe the current state, and `taskCommand`
 * changes a task and answers with its new baseline. Listings and downloads draw on the same
 * arrays, so a listed hash fits the downloaded content unless a file sets `served`. Each call of
 * `createResourcesDomain` has its own state and returns it live. The records belong to this city;
 * lookups for another one get an empty list.
 */
export const HOME = "severogorsk";
export const FOLDER_ID = "f".repeat(32);
export const [CONTRACT_ID, MEMO_ID] = ["a".repeat(32), "b".repeat(32)];

const ACTIONS = ["take", "check", "submit", "comment", "edit", "reassign", "upload"];
const GALLERY_PHOTOS = "/api/g/0123456789abcdef/photo";

interface Task {
  id: number;
  title: string;
  checklist: { text: string; done: boolean }[];
  history: string[];
  photos: unknown[];
}

type Located = { city: City; record: Task };

const fileOf = (text: string, type: string) =>
  fileResponse({ name: "файл", type, content: new TextEncoder().encode(text) });

export function createResourcesDomain() {
  const tasks: Task[] = [
    { id: 7, title: "Стенд", checklist: [{ text: "Свет", done: false }], history: [], photos: [] },
  ];
  const documents = [
    { id: CONTRACT_ID, text: "contract" },
    { id: MEMO_ID, text: "memo" },
  ];
  /** Item files and gallery photos alike. `served` is what a download gives in place of the listed content. */
  const files: { id: string; text: string; mime: string; served?: string }[] = [];
  /** Every application, in order. */
  const applied: string[] = [];

  function inHome<Item extends { id: string | number }>(items: Item[], call: Call) {
    return recordById(call, ({ code }) => (code === HOME ? items : []), "Запись не найдена");
  }
  // For routes whose request names no city: they always work in HOME.
  const home = ({ world }: Call) => ({ city: cityByCode(world, HOME) });
  const entity: Entity<Located> = {
    entityKey: ({ record }) => String(record.id),
    // Covers the whole record, history included, so every applied command outdates the earlier
    // baseline, even one that changes no title or checklist.
    baseline: ({ record }) => digestOf(record),
    conflictCode: "TASK_CONFLICT",
  };
  const creation = { entityKey: () => /./, baseline: null, conflictCode: "DESTINATION_CHANGED" };
  const stamps = { city: HOME, offlineProtocol: 2, offlineActions: ACTIONS, offlineTaskExtensions: 3 };
  // The digest is taken of the bare task, without the stamps, so that it equals what `entity`
  // computes for the same state.
  const shown = (task: Task) => ({ ...task, ...stamps, offlineBaseline: digestOf(task) });

  function done<Members extends object>(what: string, members: Members) {
    applied.push(what);
    return { ok: true, ...members } as const;
  }

  // Gives two routes the same handling under two operation names: the common "task.command" and
  // the route's own, such as "task.edit-full" for PATCH. Both share one key and baseline.
  const taskCommand = (extension: string) => ({
    who,
    find: (call: Call) => inHome(tasks, call),
    offline: [
      { ...entity, name: "task.command", protocol: 2 as const, receipt: taskReceipt },
      { ...entity, name: extension, receipt: taskReceipt },
    ],
    apply({ input }: Call, { record }: Located) {
      // Without an index `Number` gives NaN, no item is found and the checklist stays as it is.
      const item = record.checklist[Number(input.index)];
      // Only a literal true ticks the item; any other value, or none, unticks it.
      if (item) item.done = input.done === true;
      // An empty title keeps the old one.
      record.title = asText(input.title) || record.title;
      // Takes one id, a list or nothing: 5 adds 5, [5, 6] adds both, and a missing value adds
      // none.
      record.photos.push(...[input.photo_ids ?? []].flat());
      record.history.push(asText(input.action));
      // `shown` has to run after the changes above, history included, or the reply would carry an
      // outdated baseline.
      return done(asText(input.action), { task: shown(record) });
    },
  });

  // Picks out of the document lease what the manifests and the capabilities reply repeat at their
  // top level.
  function grant(call: Call) {
    const { actor, expiresAt } = documentLeaseOf(call);
    return { ok: true, offlineProtocol: 1, actor, expiresAt } as const;
  }

  // The size is `text.length`, which equals the byte count only for ASCII text: "contract" gives
  // 8. Keep document texts ASCII, as the download is encoded in UTF-8.
  const manifestOf = (call: Call, { id, text }: { id: string; text: string }) => ({
    ...grant(call),
    id,
    version: digestOf(text),
    contentSha256: sha256Of(text),
    sizeBytes: text.length,
    downloadUrl: `/api/documents/${id}/download`,
  });

  // Describes the listed `text`, never `served`. As above, the length is the byte count for ASCII
  // text only.
  const factsOf = ({ text, mime }: { text: string; mime: string }) => ({
    mime,
    sha256: sha256Of(text),
    bytes: text.length,
  });

  const routes = [
    ...(["/api/tasks", "/api/my/tasks"] as const).map((path) =>
      read(`GET ${path}`, {
        who,
        find: noCity,
        reply: (call) => ({ ok: true, tasks: tasks.map(shown), offlineTask: taskLeaseOf(call) }),
      }),
    ),
    read("GET /api/tasks/assignees", {
      who,
      find: noCity,
      reply: (call) => ({
        ok: true,
        offlineCreateProtocol: 1,
        offlineCreateFilesProtocol: 3,
        offlineActor: grant(call).actor,
        offlineExpiresAt: grant(call).expiresAt,
        targets: [{ id: 4, name: "Вера", city: HOME }],
      }),
    }),
    read("GET /api/tasks/:id/events", { who, find: noCity, reply: () => ({ ok: true, events: [] }) }),
    write("POST /api/tasks/photo", {
      who,
      // The lookup goes by `id`, but an upload sends `taskId`, so the input is rewritten in a copy
      // of the call.
      find: (call) => inHome(tasks, { ...call, input: { id: call.input.taskId } }),
      offline: { ...entity, name: "task.upload", protocol: 2, receipt: taskFileReceipt },
      // The photo is not attached here, and the task's baseline stays valid. A later command
      // attaches it by sending `photo_ids`.
      apply: ({ world, input }) => done(`upload ${input.name}`, { id: newId(world) }),
    }),
    write("POST /api/tasks/:id/action", taskCommand("task.reassign-city")),
    write("PATCH /api/tasks/:id", taskCommand("task.edit-full")),
    write("POST /api/tasks", {
      who,
      find: noCity,
      offline: [
        { ...creation, name: "task.create-files", receipt: newTasksReceipt },
        { ...creation, name: "task.create", protocol: 1, receipt: replyAsReceipt },
      ],
      // The new task is not added to `tasks`; the answer is id 8 whatever was sent.
      apply: ({ input }) => done(`task with ${asRecords(input.files).length}`, { ids: [8] }),
    }),

    read("GET /api/documents", {
      who,
      find: noCity,
      reply: (call) => ({ ok: true, documents, offlineDocuments: documentLeaseOf(call) }),
    }),
    read("GET /api/documents/offline-capabilities", {
      who,
      find: namedCity,
      // `folderVersion` is the digest of a constant, so the destination stays the same even when
      // documents change. The folder manifest's version does follow the documents.
      reply: (call, { city }) => ({
        ...grant(call),
        uploadAllowed: true,
        destination: { city: city.code, folderId: FOLDER_ID, folderVersion: digestOf(FOLDER_ID) },
        expectedEmployee: null,
        maxBytes: MEGABYTE,
      }),
    }),
    write("POST /api/documents", {
      who,
      find: namedCity,
      offline: { ...creation, name: "document.upload", protocol: 1, receipt: documentReceipt },
      // The label names the city from the requested destination, so a test can tell where the
      // upload was headed. `documents` does not grow.
      apply: ({ input }) =>
        done(`document in ${asRecord(input.destination).city}`, { id: "d".repeat(32), size: input.sizeBytes }),
    }),
    read("GET /api/documents/:id/offline-manifest", {
      who,
      find: (call: Call) => inHome(documents, call),
      reply: (call, { record }) => manifestOf(call, record),
    }),
    read("GET /api/documents/:id/download", {
      who,
      find: (call: Call) => inHome(documents, call),
      reply: (_call, { record }) => fileOf(record.text, "text/plain"),
    }),
    read("GET /api/document-folders/:id/offline-manifest", {
      who,
      find: home,
      // Count and total follow the live array: "contract" and "memo" give 2 files and 8 + 4 = 12
      // bytes. Each text doubles as the file's name inside the folder.
      reply: (call) => ({
        ...grant(call),
        id: FOLDER_ID,
        complete: true,
        version: digestOf(documents),
        city: HOME,
        name: "Папка.zip",
        directories: ["Папка/"],
        files: documents.map((each) => ({ ...manifestOf(call, each), path: `Папка/${each.text}`, mime: "text/plain" })),
        fileCount: documents.length,
        totalBytes: documents.reduce((sum, { text }) => sum + text.length, 0),
      }),
    }),

    read("GET /api/inventory/5/files", {
      who,
      find: home,
      // The files take actor and expiry from the operations lease, so both parts of the reply name
      // the same person and end together.
      reply(call, { city }) {
        const offlineOperations = leaseOf(call, city);
        const { actor, expiresAt } = offlineOperations;
        const readPath = "/api/inventory/5/files";
        const owner = {
          domain: "inventory",
          kind: "item-file",
          ownerItemId: "5",
          city: HOME,
          actor,
          expiresAt,
          readPath,
        };
        // `version` and the hash come from the listed text, while `url` leads to the download
        // route at the end, which may give `served` instead.
        const binaryFiles = files.map((file) => ({
          ...owner,
          ...factsOf(file),
          fileId: file.id,
          version: digestOf(file.text),
          url: `${readPath}/${file.id}`,
        }));
        return { ok: true, offlineOperations, binaryFiles };
      },
    }),
    read("GET /api/my/galleries/3/review", {
      who,
      find: home,
      reply: (call, { city }) => ({
        ok: true,
        offlineOperations: leaseOf(call, city),
        photos: files.map((file) => {
          // The key joins gallery and photo id, as in "gallery-photo:3:12" for photo 12; the 3
          // must match the gallery in the route.
          const names = { resourceKey: `gallery-photo:3:${file.id}`, galleryId: "3", photoId: file.id };
          return { offlineMedia: { schema: 1, ...names, ...factsOf(file), url: `${GALLERY_PHOTOS}/${file.id}` } };
        }),
      }),
    }),
    ...(["/api/inventory/5/files", GALLERY_PHOTOS, "/assets/lessons"] as const).map((folder) =>
      read(`GET ${folder}/:id`, {
        who,
        // The three folders share one list, so a file's id answers under each of them.
        find: (call: Call) => inHome(files, call),
        // With `served` set, the download no longer fits the listed hash, which lets a test play a
        // corrupted or changed file. An empty `served` counts as set.
        reply: (_call, { record }) => fileOf(record.served ?? record.text, record.mime),
      }),
    ),
  ];

  // `files` starts empty; a test pushes its own into the returned array, and the routes see them
  // at once.
  return { extra: { routes } satisfies Domain, tasks, documents, files, applied };
}
